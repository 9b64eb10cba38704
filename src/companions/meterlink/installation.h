#pragma once

#include <string>

#include "platform/result.h"

/// The service among those of the machine: it starts with it, as a user of its own. Needs the rights of the
/// administrator.
inline constexpr char kServiceName[] = "BrenlowHelperService";

/// When it exists already it is started from this program from now on.
Status InstallService(const std::string& program);
/// Stops it first.
Status RemoveService();
/// True in the process that the machine's service manager started.
bool IsRunningAsService();

/// The description that the service manager reads. The service reads the site's folder as its group may, 0 for none,
/// and writes nothing there but jobs.
std::string ServiceUnit(const std::string& program, const std::string& site, const std::string& jobs, unsigned group);
