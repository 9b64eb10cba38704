#pragma once

#include <string>

class QWidget;
struct ApplicationServices;
struct FrameParts;

/// The device list as a window for adding, changing and connecting devices.
void ShowDeviceList(ApplicationServices& services, QWidget* owner);
/// The device list as a picker. The name of the device that the operator double-clicked; empty when he cancelled.
std::string ChooseDevice(ApplicationServices& services, QWidget* owner);
/// The wizard for a new device, which is then known and connected to. Its name; empty when the operator cancelled.
std::string AddNewDevice(ApplicationServices& services, QWidget* owner);

/// The commands of the main window that show the two.
void AddDeviceList(FrameParts& parts);
