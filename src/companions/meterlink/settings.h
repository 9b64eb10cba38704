#pragma once

#include <cstdlib>
#include <string>

#include "platform/paths.h"

/// All settings of the service; they are read anew wherever they count.
inline std::string MeterSettingsFile() { return JoinPath({SiteFolder(), "meterlink.ini"}); }
/// The machine's service may not write to the folder of the site: it has one of its own.
inline std::string MeterLogFile() {
    const char* own = std::getenv("STATE_DIRECTORY");
    return JoinPath({own ? own : SiteFolder(), "meterlink.log"});
}
