#pragma once

class CPlotListView;

/// Asks once for a new job whether the engine of HP PageWide printers prepares it, when there is such a printer and the engine.
/// Shows a job that it prepares as such: in colour, and named in its window.
void CheckPageWidePreflight(CPlotListView& view);
