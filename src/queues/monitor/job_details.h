#pragma once

#include <optional>
#include <string>

class QWidget;

enum class JobAnswer { Cancelled, Saved, Held, Submit };

// The windows in which the operator looks through one job, corrects it and decides. Nothing: there is no such window yet.
std::optional<JobAnswer> ShowJobDetails(const std::string& path, QWidget* owner);
std::optional<JobAnswer> ShowWorkOrderDetails(const std::string& workOrder, QWidget* owner);
