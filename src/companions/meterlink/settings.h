#pragma once

#include <string>

#include "platform/paths.h"

/// All settings of the service; they are read anew wherever they count.
inline std::string MeterSettingsFile() { return JoinPath({SiteFolder(), "meterlink.ini"}); }
inline std::string MeterLogFile() { return JoinPath({SiteFolder(), "meterlink.log"}); }
