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

/// The description that the service manager reads. The group may write in the site folder; 0 for none.
std::string ServiceUnit(const std::string& program, const std::string& site, unsigned group);
