#include "windows/editor/sheet_changes.h"

#include <unordered_map>

#include "jobs/overlay_places.h"

namespace {

/// Files and their records as they are to be.
using Layouts = std::unordered_map<JobRowId, CJobFileDef>;

void TakeLayouts(JobModel& model, const Layouts& layouts) {
    std::vector<JobRowId> rows;
    std::vector<const _tagJobFileInfo*> records;
    const auto add = [&](JobRowId row, const CJobFileDef& file) {
        rows.push_back(row);
        records.push_back(file.record.get());
    };
    for (const auto& [row, file] : layouts) {
        add(row, file);
        const std::vector<JobRowId> overlays = model.OverlaysOf(row);
        for (size_t i = 0; i < overlays.size(); ++i) add(overlays[i], *file.overlays[i]);
    }
    auto next = records.begin();
    model.Change(rows, [&next](_tagJobFileInfo& record) { record = **next++; });
}

}  // namespace

std::vector<JobRowId> SheetsInScope(const JobModel& model, int scope) {
    std::vector<JobRowId> files;
    for (const JobRowId row : model.RowsInScope(scope, true)) {
        const JobRowId file = model.IsOverlay(row) ? model.ParentOf(row) : row;
        if (model.Record(file)->enabled != 0 && (files.empty() || files.back() != file)) files.push_back(file);
    }
    return files;
}

void ChangeSheets(JobModel& model, int scope, const SheetChange& change) {
    ChangeDrawings(model, SheetsInScope(model, scope), change);
    model.ChangeScope(scope, [](FileSettings&) {});  // marks the job as every setting does
}

void ChangeDrawings(JobModel& model, const std::vector<JobRowId>& rows, const SheetChange& change) {
    const StampRules rules;
    Layouts layouts;
    for (const JobRowId row : rows) {
        const JobRowPlace place = model.PlaceOf(row);
        const JobRowId file = model.FileAt(place.file);
        if (file == kNoRow) continue;
        CJobFileDef& sheet = layouts.try_emplace(file, *model.Find(file)).first->second;
        if (place.overlay < 0) ChangeSheet(sheet, change, rules);
        else ChangeOverlay(sheet, *sheet.overlays[static_cast<size_t>(place.overlay)]->record, change);
    }
    TakeLayouts(model, layouts);
}

void ChangeDrawings(JobModel& model, int scope, const SheetChange& change) {
    ChangeDrawings(model, model.Topmost(model.RowsInScope(scope)), change);
    model.ChangeScope(scope, [](FileSettings&) {});
}

_tagJobFileInfo AsOnSheetOf(const JobModel& model, JobRowId row, JobRowId other, const StampRules& rules) {
    _tagJobFileInfo record = *model.Record(row);
    if (model.IsOverlay(row) && model.IsOverlay(other))
        MoveToSheet(record, *model.Record(model.ParentOf(row)), *model.Record(model.ParentOf(other)), rules);
    return record;
}

bool MayGivePlace(const JobModel& model, JobRowId row, JobRowId other) {
    const auto isStamp = [&model](JobRowId id) { return model.Record(id)->fileType == kFileStamp; };
    return !model.IsOverlay(row) || !model.IsOverlay(other) || isStamp(row) == isStamp(other);
}

void TakeLayout(JobModel& model, JobRowId row, const CJobFileDef& file) { TakeLayouts(model, {{row, file}}); }
