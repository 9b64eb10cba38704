#pragma once

#include <string>

class CPlotListView;
class DeviceContext;

/// To a job editor that opens in a program started for scanning.
inline constexpr int kMessageScanStation = 3368;

/// Gives the context the picture of a scanned file in half its size. For scanner plug-ins, on their thread.
bool RenderScanPreview(const std::string& path, DeviceContext& context);

/// Shows a scanned file in a small window beside the job. Returns at once.
void ShowScan(CPlotListView& view, const std::string& path);

/// The Stop Scan command. What was scanned is in the job afterwards.
void StopScan(CPlotListView& view);
/// Ends the scan of a job that is closed.
void EndScan(CPlotListView& view);
