#include <optional>

#include "jobs/file_fitting.h"
#include "jobs/file_record.h"
#include "jobs/file_sizes.h"
#include "jobs/file_types.h"
#include "records/job_values.h"
#include "windows/editor/add_file_commands.h"
#include "windows/editor/file_rotation.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/setting_requests.h"
#include "windows/editor/sheet_changes.h"

// How viewers walk the files of the job. Stepping passes over disabled and unrecognised rows ("usable" are the others).

namespace {

bool IsEnabled(const JobModel& model, JobRowId row) { return model.Record(row)->enabled != 0; }
bool IsUsable(const JobModel& model, JobRowId row) {
    return IsEnabled(model, row) && model.Record(row)->fileType != kFileUnknown;
}

void TakeLayout(WholeSheet& sheet, const _tagJobFileInfo& source) {
    std::ranges::copy(source.paperSize, sheet.paperSize);
    sheet.sheetChoice = source.sheetChoice;
    sheet.shiftX = source.shiftX;
    sheet.shiftY = source.shiftY;
    sheet.placement = source.placement;
    // An overlay of another size may have no room in that place.
    sheet.isPlaced = sheet.hasPaper || IsSame(DrawingOf(sheet), DrawingOf(source));
    sheet.rotation = source.rotation;
    sheet.orientation = source.orientation;  // tells what the rotation means
    sheet.marginLeft = source.marginLeft;
    sheet.marginTop = source.marginTop;
    sheet.marginRight = source.marginRight;
    sheet.marginBottom = source.marginBottom;
    sheet.negative = source.negative;
    sheet.mirror = source.mirror;
    sheet.zoom = source.zoom;
    sheet.zoomFraction = source.zoomFraction;
}

/// The drawing as its file tells it. A viewer has put the size of the ink into the record of a plot.
Sides PageOf(_tagJobFileInfo record) {
    _tagJobFileInfo* const pages[] = {&record};
    if (IsPlot(record.fileType)) MeasurePages(pages, GetFilePath(record));
    return DrawingOf(record);
}

/// A drawing of another size keeps its sheet, which is turned along as that of the source was, or to hold it.
void TakeAlignment(WholeSheet& record, const _tagJobFileInfo& source) {
    record.negative = source.negative;
    record.mirror = source.mirror;
    if (source.placement != kJobPlaceByOffset) record.placement = source.placement;
    if (source.orientation != kJobOrientationByRotation) {
        record.orientation = source.orientation;
        record.rotation = source.rotation;
        return;
    }
    constexpr float kRounding = 0.06f;
    const int rotation = DecodeRotationCode(source.rotation);
    WholeSheet turned = record;
    RotateSheet(turned, rotation, false);
    const Sides image = ImageOf(turned), paper = PaperOf(turned);
    const bool fits = image.width <= paper.width + kRounding && image.height <= paper.height + kRounding;
    const bool isAcross = image.IsWide() != paper.IsWide();
    const bool mayBeAcross = ImageOf(source).IsWide() != PaperOf(source).IsWide();
    RotateSheet(record, rotation, isAcross && !(mayBeAcross && fits));
}

}  // namespace

/// The file followed by those of its overlays that take part.
PlotListGroup CPlotListView::GroupOf(JobRowId file, bool (*takesPart)(const JobModel&, JobRowId)) {
    PlotListGroup group{ItemOf(file)};
    for (const JobRowId overlay : m_model.OverlaysOf(file))
        if (takesPart(m_model, overlay)) group.push_back(ItemOf(overlay));
    return group;
}

int CPlotListView::IndexInGroup(const PlotListGroup& group, JobRowId row) {
    const auto found = std::ranges::find(group, ItemOf(row));
    return found == group.end() ? 0 : static_cast<int>(found - group.begin());
}

/// The next (1) or previous (-1) usable row on the same level; kNoRow without one.
JobRowId CPlotListView::UsableSibling(JobRowId from, int direction) const {
    JobRowId row = m_model.Sibling(from, direction);
    while (row != kNoRow && !IsUsable(m_model, row)) row = m_model.Sibling(row, direction);
    return row;
}

int CPlotListView::CanMove(bool backward) {
    if (m_model.RowCount() == 0 || !m_model.Find(m_current)) return -99;
    const int index = m_model.ListIndex(m_current);
    if (backward) return index == 0 ? -1 : 0;
    return index + 1 == m_model.RowCount() ? 1 : 0;
}

void CPlotListView::UpdateItem(_tagPlotListItemData* item) { RefreshFileRow(RowOf(item)); }

int CPlotListView::GetCurrent(PlotListGroup& group, int& index) {
    if (!m_model.Find(m_current)) return 0;
    const JobRowId parent = m_model.ParentOf(m_current);
    group = parent == kNoRow ? PlotListGroup{ItemOf(m_current)} : GroupOf(parent, IsEnabled);
    index = IndexInGroup(group, m_current);
    return 0;
}

int CPlotListView::GetFirst(PlotListGroup& group, int& index) {
    if (m_model.FileCount() == 0) return 0;
    m_current = m_model.FileAt(0);
    return GetCurrent(group, index);
}

int CPlotListView::GetNext(PlotListGroup& group, int& index) {
    if (!m_model.Find(m_current)) return 0;
    const JobRowId parent = m_model.ParentOf(m_current);
    const JobRowId file = parent == kNoRow ? m_current : parent;
    // The next overlay that takes part, else the next file.
    const PlotListGroup overlays = GroupOf(file, IsUsable);
    const JobRowPlace place = m_model.PlaceOf(m_current);
    for (size_t i = 1; i < overlays.size(); ++i) {
        const JobRowId overlay = RowOf(overlays[i]);
        if (m_model.PlaceOf(overlay).overlay <= place.overlay) continue;
        m_current = overlay;
        group = overlays;
        index = static_cast<int>(i);
        return 0;
    }
    const JobRowId next = UsableSibling(file, 1);
    if (next == kNoRow) return 0;
    m_current = next;
    group = GroupOf(next, IsUsable);
    index = 0;
    return 0;
}

int CPlotListView::GetPrevious(PlotListGroup& group, int& index) {
    if (!m_model.Find(m_current)) return 0;
    const JobRowId parent = m_model.ParentOf(m_current);
    const JobRowId previous = UsableSibling(m_current, -1);
    if (previous == kNoRow && parent == kNoRow) return 0;
    m_current = previous == kNoRow ? parent : previous;
    group = parent != kNoRow && previous != kNoRow ? GroupOf(parent, IsUsable) : PlotListGroup{ItemOf(m_current)};
    index = IndexInGroup(group, m_current);
    return 0;
}

void CPlotListView::SetItemFlag(_tagPlotListItemData* item, int value) {
    if (RowOf(item) != kNoRow) item->flag = value;
}
void CPlotListView::ClearItemFlag(_tagPlotListItemData* item) { SetItemFlag(item, 0); }

int CPlotListView::GetFilesAt(int position, PlotListGroup& group) {
    const JobRowId file = m_model.FileAt(position);
    if (file != kNoRow && IsEnabled(m_model, file)) group = GroupOf(file, IsEnabled);
    return 0;
}

int CPlotListView::GetAllGroups(std::vector<PlotListGroup>& groups) {
    for (int file = 0; file < m_model.FileCount(); ++file)
        if (IsEnabled(m_model, m_model.FileAt(file))) groups.push_back(GroupOf(m_model.FileAt(file), IsEnabled));
    return 1;
}

void CPlotListView::SelectItem(_tagPlotListItemData* item) {
    const JobRowId row = RowOf(item);
    if (row == kNoRow) return;
    m_model.Select({row});
    m_list->EnsureVisible(row);
}

void CPlotListView::AddFile(_tagPlotListItemData* item, const std::string& path, bool asSibling) {
    const JobRowId row = RowOf(item);
    const JobRowId parent = asSibling ? m_model.ParentOf(row) : row;
    if (parent != kNoRow) ::AddFile(*this, path, parent);
}

void CPlotListView::ApplyToFollowing(_tagPlotListItemData* item) {
    const JobRowId row = RowOf(item);
    if (row == kNoRow) return;
    const _tagJobFileInfo source = *m_model.Record(row);
    std::vector<JobRowId> rows = RowsFrom(m_model, row);
    std::erase(rows, row);  // with an overlay beside it, its drawing would be shifted once more
    if (!m_model.IsOverlay(row))
        return ChangeDrawings(m_model, rows, [&source, page = std::optional<Sides>()](WholeSheet& sheet) mutable {
            if (!HasSizeOf(sheet, source)) return TakeAlignment(sheet, source);
            TakeLayout(sheet, source);
            // A larger drawing may have less room. Where the source was shifted over the edge, for binding, all are.
            const Sides drawing = DrawingOf(sheet);
            if (sheet.isShared || IsWholeOn(sheet, SheetOf(sheet)) || !IsWholeOn(source, SheetOf(source)) ||
                IsSame(drawing, DrawingOf(source)))
                return;
            if (!page) page = PageOf(source);  // a later page of a plot is found by reading all of it
            if (!IsSame(drawing, *page)) KeepOnSheet(sheet);
        });
    const StampRules rules;
    const JobModel::Bulk bulk(m_model);
    for (const JobRowId overlay : rows) {
        if (!MayGivePlace(m_model, row, overlay)) continue;
        ChangeDrawings(
            m_model, std::vector{overlay},
            [from = AsOnSheetOf(m_model, row, overlay, rules)](WholeSheet& sheet) { TakeLayout(sheet, from); });
    }
}
