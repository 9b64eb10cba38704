#pragma once

#include <string>

class QWidget;
struct ApplicationServices;

enum class JobAnswer { Cancelled, Saved, Held, Submit };

// The windows in which the operator looks through one job and decides.
JobAnswer ShowJobDetails(const std::string& path, QWidget* owner);
JobAnswer ShowWorkOrderDetails(ApplicationServices& services, const std::string& path, QWidget* owner);
