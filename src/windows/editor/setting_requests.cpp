#include "windows/editor/setting_requests.h"

#include <algorithm>

#include "core/window_messages.h"
#include "jobs/file_crop.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/color_copies.h"
#include "windows/editor/file_properties.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/sheet_changes.h"
#include "windows/jobsettings/job_properties.h"

namespace {

using Record = _tagJobFileInfo;

/// The record was changed through its pointer.
void TakeChange(CPlotListView& view, JobRowId row) {
    JobModel& model = view.Model();
    model.Change({row}, [](Record&) {});
    model.SetModified(true);
}

void SetJobColor(JobModel& model, bool color) {
    const int mode = color ? kJobColorColor : kJobColorDefault;
    const JobModel::Bulk bulk(model);
    model.Select({model.FileAt(0)});
    model.Settings().colorMode = static_cast<uint8_t>(mode);
    SetFilesColorMode(model, mode, kScopeAll);
    model.SetModified(true);
}

/// After it was renamed in a viewer, that one shows the next file.
void RenameShownFile(CPlotListView& view, const JobSettingRequest& request) {
    const bool inFront = view.Frame().Documents().ActiveView() == &view;
    if (view.Model().FirstSelected() != request.file) return;
    if (RenameSheet(view, request.value, inFront) && !inFront) view.Frame().RunCommand(kCmdNextFile);
}

}  // namespace

std::vector<JobRowId> RowsFrom(const JobModel& model, JobRowId row) {
    const JobRowPlace from = model.PlaceOf(row);
    std::vector<JobRowId> rows;
    for (int file = std::max(from.file, 0); file < model.FileCount(); ++file) {
        if (from.overlay < 0) {
            rows.push_back(model.FileAt(file));
            continue;
        }
        for (const JobRowId overlay : model.OverlaysOf(model.FileAt(file)))
            if (model.PlaceOf(overlay) > from) rows.push_back(overlay);
    }
    return rows;
}

std::vector<JobRowId> RowsForCopies(const JobModel& model, JobRowId source, bool downward) {
    if (source == kNoRow || model.FirstSelected() != source) return {};
    std::vector<JobRowId> rows = downward ? RowsFrom(model, source) : model.RowsInScope(kScopeAll);
    std::erase_if(rows, [&model](JobRowId row) { return model.Record(row)->enabled == 0; });
    return rows;
}

void ApplySettingToFiles(JobModel& model, JobRowId source, const std::string& name, bool downward) {
    if (name.size() == 1) return CopyColorsToFiles(model, source, name[0], downward);
    const auto setting = std::ranges::find_if(
        JobProperties(), [&name](const JobProperty& known) { return SameNoCase(known.name, name); });
    const std::vector<JobRowId> rows = RowsForCopies(model, source, downward);
    if (setting == JobProperties().end() || !setting->copy || rows.empty()) return;
    const StampRules rules;
    const JobModel::Bulk bulk(model);
    for (const JobRowId row : rows)
        model.Change({row}, [&, from = AsOnSheetOf(model, source, row, rules)](Record& to) {
            const Record before = to;
            setting->copy(from, to);
            CarryCrop(before, to);
        });
}

void RunSettingRequest(CPlotListView& view, const WindowMessage& message) {
    const auto* request = message.Value<JobSettingRequest>();
    switch (message.wParam) {
        case kRequestApplyDown:
        case kRequestApplyAll:
            if (request)
                ApplySettingToFiles(view.Model(), request->file, request->name, message.wParam == kRequestApplyDown);
            break;
        case kRequestSettingChanged: TakeChange(view, request ? request->file : view.Model().FirstSelected()); break;
        case kRequestRename:
            if (request) RenameShownFile(view, *request);
            break;
        case kRequestJobColor: SetJobColor(view.Model(), message.lParam == 1); break;
        default: break;
    }
}
