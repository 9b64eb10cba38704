#pragma once

#include <string>

class DeviceContext;

/// To a job editor that opens in a program started for scanning.
inline constexpr int kMessageScanStation = 3368;

/// Gives the context the picture of a scanned file in half its size. For scanner plug-ins, on their thread.
bool RenderScanPreview(const std::string& path, DeviceContext& context);
