#pragma once

class CPlotListView;

/// Asks for a new window whether the engine of HP PageWide printers prepares its job, when there is such a printer and
/// the engine.
void CheckPageWidePreflight(CPlotListView& view);
/// A job that the engine prepares is in colour, and its window says so.
void ShowPageWidePreflight(CPlotListView& view);
