/*
 * Keeps the set of selected rows and derives from it the rows on which a command works. m_selected
 * has no order, so callers get their rows through SelectedRows, which restores the order of the
 * list. Select lets in only ids that m_rows knows, and the queries rely on that.
 */
#include <algorithm>

#include "windows/editor/job_model.h"

std::vector<JobRowId> JobModel::SelectedRows() const {
    std::vector<JobRowId> rows(m_selected.begin(), m_selected.end());
    if (rows.size() < 2) return rows;
    // With 80 rows the limit is 10: ten selected rows are sorted by place, eleven are filtered out
    // of the whole list.
    if (rows.size() > m_rows.size() / 8) {  // many: walking the list is shorter than sorting
        rows = AllRows();
        std::erase_if(rows, [this](JobRowId row) { return !IsSelected(row); });
        return rows;
    }
    std::ranges::sort(rows, {}, [this](JobRowId row) { return PlaceOf(row); });
    return rows;
}

JobRowId JobModel::FirstSelected() const {
    if (m_selected.empty()) return kNoRow;
    // A few rows are quickly sorted; for more, the walk below stops at the first hit.
    if (m_selected.size() < 16) return SelectedRows().front();
    for (const auto& file : m_job.files) {
        if (IsSelected(file->runtimeId)) return file->runtimeId;
        for (const auto& overlay : file->overlays)
            if (IsSelected(overlay->runtimeId)) return overlay->runtimeId;
    }
    return kNoRow;
}

void JobModel::Select(const std::vector<JobRowId>& rows) {
    std::unordered_set<JobRowId> selected;
    for (const JobRowId row : rows)
        if (m_rows.contains(row)) selected.insert(row);
    // An unchanged selection causes no notification.
    if (selected == m_selected) return;
    m_selected = std::move(selected);
    SelectionChanged();
}

void JobModel::SelectAllFiles() {
    // Adds to the selection: overlays that were selected stay so.
    for (const auto& file : m_job.files) m_selected.insert(file->runtimeId);
    SelectionChanged();
}

// Keeps the order of the input and drops unknown ids, repeated ones and rows whose parent is in
// the list too. kNoRow must not be in the list: as the parent of files it would drop them all.
std::vector<JobRowId> JobModel::Topmost(const std::vector<JobRowId>& rows) const {
    const std::unordered_set<JobRowId> all(rows.begin(), rows.end());
    std::unordered_set<JobRowId> met;
    std::vector<JobRowId> topmost;
    for (const JobRowId row : rows)
        if (m_rows.contains(row) && !all.contains(ParentOf(row)) && met.insert(row).second) topmost.push_back(row);
    return topmost;
}

std::vector<JobRowId> JobModel::RowsInScope(int scope, bool withDisabled) const {
    std::vector<JobRowId> rows;
    if (scope == kScopeSelected) rows = SelectedRows();
    else if (scope == kScopeDown || scope == kScopeAll || scope == kScopeAllFiles) {
        const JobRowId first = FirstSelected();
        const bool overlays = !m_wholeJob && IsOverlay(first);
        const int selectedFile = std::max(PlaceOf(first).file, 0);
        // With the file at index 2 selected, "down" starts at file 3. With one of its overlays
        // selected it starts at file 2 and lists the overlays of that file and of those after it.
        const int from = scope != kScopeDown ? 0 : overlays ? selectedFile : selectedFile + 1;
        for (int file = from; file < FileCount(); ++file) {
            const JobRowId id = FileAt(file);
            if (overlays) std::ranges::copy(OverlaysOf(id), std::back_inserter(rows));
            else rows.push_back(id);
        }
    }
    if (!withDisabled) std::erase_if(rows, [this](JobRowId row) { return Record(row)->enabled == 0; });
    return rows;
}

std::vector<JobRowId> JobModel::CommandRows() const {
    // For the whole job only files are listed, not their overlays.
    if (!m_wholeJob) return SelectedRows();
    std::vector<JobRowId> rows;
    for (const auto& file : m_job.files) rows.push_back(file->runtimeId);
    return rows;
}
