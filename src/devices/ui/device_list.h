#pragma once

#include <string>

class QWidget;
struct ApplicationServices;

/// The device list as a window for adding, changing and connecting devices.
void ShowDeviceList(ApplicationServices& services, QWidget* owner);
/// The device list as a picker. The name of the device that the operator double-clicked; empty when he cancelled.
std::string ChooseDevice(ApplicationServices& services, QWidget* owner);
