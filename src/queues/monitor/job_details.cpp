#include "queues/monitor/job_details.h"

std::optional<JobAnswer> ShowJobDetails(const std::string&, QWidget*) { return std::nullopt; }
std::optional<JobAnswer> ShowWorkOrderDetails(const std::string&, QWidget*) { return std::nullopt; }
