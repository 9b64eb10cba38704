#pragma once

class CPlotListView;

/// Measures what is drawn in every enabled file that was not looked at yet, and gives each page a row of its own.
void ProcessFiles(CPlotListView& view);
