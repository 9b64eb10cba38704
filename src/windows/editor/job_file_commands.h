#pragma once

#include <memory>
#include <string>

class CPlotListView;
struct _tagMOSectionInfo;

// Opening and saving the job of an editor window. The model is changed only after a file was read whole.

/// Shows a new job without files.
void BeginJob(CPlotListView& view);
/// The first load of a window, empty for a new job. False: the operator has been told and the window closes.
bool LoadDocument(CPlotListView& view, const std::string& path);
/// Takes the place of the shown job, without asking. False: the shown job stays.
bool OpenJobPath(CPlotListView& view, const std::string& path);
/// The same, but unsaved changes are asked about first.
bool OpenJobInstead(CPlotListView& view, const std::string& path);
/// The Save command. False when the job was not saved, also after Cancel; true without files, when there is nothing to
/// save.
bool SaveJob(CPlotListView& view);
/// The Save As command: the job goes on with the new file. One that can't hold all settings is a copy, and what is
/// unsaved stays marked so. Answers as SaveJob.
bool SaveJobAs(CPlotListView& view);
/// Writes a ticket with the job as it is now, disabled files included: to the path, or where the last sent job is kept.
/// The path written; empty when it could not be.
std::string SaveTemporaryCopy(CPlotListView& view, const std::string& path = {});
/// Where the ticket of a work order's set belongs: a name in the temporary folder that no other one has.
std::string NewTicketPath(const std::string& name, const char* extension);
/// With the companion that was written beside it.
void RemoveTicket(const std::string& path);
/// Saves the job as the set's own ticket, hands the set to the work order and goes on with a new job. False, with the
/// job as it was, when one of the first two fails; the operator has been told.
bool SaveJobAsSet(CPlotListView& view, std::unique_ptr<_tagMOSectionInfo> set);
