#pragma once

#include <string>

class CPlotListView;

// Opening and saving the job of an editor window. The model is changed only after a file was read whole.

/// The first load of a window, empty for a new job. False: the operator has been told and the window closes.
bool LoadDocument(CPlotListView& view, const std::string& path);
/// Takes the place of the shown job, without asking. False: the shown job stays.
bool OpenJobPath(CPlotListView& view, const std::string& path);
/// The Save command. False when the job was not saved, also after Cancel.
bool SaveJob(CPlotListView& view);
/// The Save As command, as SaveJob.
bool SaveJobAs(CPlotListView& view);
/// The path of a ticket with the job as it is now; empty when it could not be written.
std::string SaveTemporaryCopy(CPlotListView& view);
