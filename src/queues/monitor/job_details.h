#pragma once

#include <optional>
#include <string>

class QWidget;
struct ApplicationServices;

enum class JobAnswer { Cancelled, Saved, Submit };

/// The window in which the operator looks through one job, corrects it and decides. Nothing: there is no such window yet.
std::optional<JobAnswer> ShowJobDetails(const std::string& ticket, QWidget* owner);
/// The same for a work order, which is printed or put on hold.
std::optional<JobAnswer> ShowWorkOrderDetails(ApplicationServices& services, const std::string& workOrder, QWidget* owner);
