#pragma once

#include <string>
#include <vector>

#include "devices/device_interface.h"

/// The printer's jobs, in one of its forms: lines, or records of 112 or 113 bytes. Empty when the file can't be read.
std::vector<_tagJobInfo> ReadRozJobList(const std::string& path);
/// Fills the folder fields from what the printer tells of its folding unit, in one of three forms; leaves them when it
/// has none.
void ReadRozFoldPresets(const std::string& path, CDeviceInfo& device);
