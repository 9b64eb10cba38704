#include "jobs/file_pages.h"

#include <algorithm>
#include <limits>

#include "core/settings.h"
#include "jobs/file_crop.h"
#include "jobs/file_fitting.h"
#include "jobs/file_record.h"
#include "jobs/file_sizes.h"
#include "jobs/file_types.h"
#include "jobs/overlay_places.h"
#include "jobs/single_pages.h"
#include "jobs/size_texts.h"
#include "platform/text.h"
#include "readers/dwf/dwf_file.h"
#include "records/job_values.h"
#include "records/sheet_sizes.h"

namespace {

bool HasSameSheet(const _tagJobFileInfo& a, const _tagJobFileInfo& b) {
    return a.rotation == b.rotation && a.zoom == b.zoom && a.zoomFraction == b.zoomFraction &&
           IsSame(PaperOf(a), PaperOf(b));
}

/// The record with the turn and the paper that are printed. "Portrait" and "Landscape" override the stored ones.
_tagJobFileInfo AsPrinted(_tagJobFileInfo record) {
    if (record.orientation == kJobOrientationByRotation) return record;
    record.rotation = IsSideways(record) ? 90 : 0;
    SetPaper(record, SheetOf(record));
    return record;
}

/// The sheetChoice for a job of an earlier version, which stores none. A sheet that the drawing would get by itself
/// today counts as the drawing's own, any other as chosen by the operator.
uint8_t GuessChoice(_tagJobFileInfo record, const std::vector<SheetInfoPtr>& standard) {
    // With "Portrait" or "Landscape" the sheet is turned for printing, so the stored one may lie across its drawing.
    const bool turns = record.orientation != kJobOrientationByRotation;
    record.orientation = kJobOrientationByRotation;  // as those versions had their sheets made
    const Sides paper = PaperOf(record), drawing = DrawingOf(record), image = ImageOf(record);
    bool isOwn = IsSame(paper, drawing) || (turns && IsSame(paper, drawing.Turned())) || IsSame(paper, image);
    if (!isOwn && !standard.empty()) {
        _tagJobFileInfo again = record;
        isOwn = SetPaper(again, image);
        FitFileToStandardSheet(again, standard, kSheetTolerance);
        isOwn = isOwn && IsSame(paper, PaperOf(again));
    }
    return !isOwn ? kJobSheetChosen : standard.empty() ? kJobSheetByDrawing : kJobSheetStandard;
}

}  // namespace

bool PrintsAllPages(const _tagJobFileInfo& record) { return record.pageCount > 1 && !IsSinglePage(record); }

JobFileList SplitIntoPages(CJobFileDef& file, int pageCount) {
    if (pageCount < 2) return {};
    _tagJobFileInfo& record = *file.record;
    record.pageCount = static_cast<int16_t>(std::min<int>(pageCount, INT16_MAX));
    record.pagesExpanded = 1;
    JobFileList pages;
    for (int page = record.page + 1; page < record.pageCount; ++page) {
        pages.push_back(std::make_unique<CJobFileDef>(file));
        pages.back()->record->page = static_cast<int16_t>(page);
    }
    return pages;
}

bool HavePagesOwnSizes(const _tagJobFileInfo& file) {
    if (file.fileType != kFileDwf || CSettingsManager().GetDWFUsePaperSettings()) return true;
    const auto dwf = GetDwfFileInfo(GetFilePath(file), 0);
    return dwf && dwf.Value().isSheet;
}

SheetFollower::SheetFollower(const _tagJobFileInfo& first, std::vector<SheetInfoPtr> standard)
    : m_first(AsPrinted(first)),
      m_standard(std::move(standard)),
      m_choice(first.sheetChoice != kJobSheetNotSaid ? first.sheetChoice : GuessChoice(first, m_standard)) {
    const Sides paper = PaperOf(m_first), drawing = DrawingOf(m_first);
    m_isOwn = m_choice == kJobSheetStandard ||
              (m_choice == kJobSheetByDrawing &&
               (IsSame(paper, ImageOf(m_first)) || IsSame(paper, drawing) || IsSame(paper, drawing.Turned())));
    if (m_choice <= kJobSheetChosen) return;  // nothing was fitted
    FindHowItWasLaid();
    if (m_choice <= kJobSheetChosen) return;  // no history was found
    _tagJobFileInfo again = m_first;
    Fit(again);
    m_isMovedSince = again.shiftX != m_first.shiftX || again.shiftY != m_first.shiftY;
}

/// The search. It leaves the history in the members, or changes m_choice to kJobSheetChosen.
void SheetFollower::FindHowItWasLaid() {
    const bool isSaid = m_first.sheetChoice != kJobSheetNotSaid;
    // Sets one history, plays it on the first page, and tells whether it ends in the stored sheet, turn and zoom.
    const auto isReached = [this](bool turned, bool zoomed, bool changedSince = false) {
        m_wasTurned = turned, m_wasZoomed = zoomed;
        _tagJobFileInfo again = m_first;
        Fit(again);
        m_isTurnedSince = changedSince && again.rotation != m_first.rotation;
        m_isZoomedSince = changedSince && (again.zoom != m_first.zoom || again.zoomFraction != m_first.zoomFraction);
        ChangeAsSince(again);
        return HasSameSheet(again, m_first);
    };
    // Choosing the smallest standard sheet sets the turn anew, so a quarter turn can't be from before that choice.
    const bool mayHaveLain = !isSaid || m_choice != kJobSheetStandard || !IsSideways(m_first);
    // The values of m_isExact to try. Jobs without a sheetChoice are from earlier versions, which were always exact.
    const auto tolerances = isSaid ? std::vector{false, true} : std::vector{true};
    for (const bool isExact : tolerances) {
        m_isExact = isExact;
        if (isReached(false, true) || (mayHaveLain && isReached(true, true)) || isReached(false, false)) return;
    }
    if (isSaid) {
        m_isAsItLay = m_choice == kJobSheetFitted;
        if (m_isAsItLay && isReached(true, true)) return;
        m_isAsItLay = false;
        for (const bool isExact : tolerances)
            for (const bool zoomed : {false, true})
                // Histories in which the paper went along come first: that paper still holds the drawing.
                for (const auto& [turnsPaper, zoomsPaper] :
                     {std::pair(true, true), {true, false}, {false, true}, {false, false}}) {
                    m_isExact = isExact, m_isPaperTurnedSince = turnsPaper, m_isPaperZoomedSince = zoomsPaper;
                    if (isReached(false, zoomed, true)) return;
                }
        m_isTurnedSince = m_isZoomedSince = false;
    }
    // No history fits. With these two rules jobs of earlier versions print as they always did.
    if (m_choice == kJobSheetStandard) m_wasTurned = mayHaveLain, m_wasZoomed = true;
    else m_choice = kJobSheetChosen;
}

/// Fits the drawing to the chosen sheet or roll, or gives it the smallest standard sheet that holds it.
void SheetFollower::Fit(_tagJobFileInfo& record) const {
    if (!m_wasTurned) record.rotation = 0;
    if (!m_wasZoomed) record.zoom = 100, record.zoomFraction = 0;
    const Sides paper = PaperOf(m_first);
    switch (m_choice) {
        case kJobSheetStandard:
            SetPaper(record, ImageOf(record));  // stays when no standard sheet holds the drawing
            FitFileToStandardSheet(record, m_standard, m_isExact ? kSheetTolerance : EdgeToleranceOf(record));
            break;
        case kJobSheetOfRoll: FitToRoll(record, paper.width); break;
        default: m_isAsItLay ? FitToPage(record) : FitToSheet(record, paper.width, paper.height);
    }
    record.orientation = m_first.orientation;
    record = AsPrinted(record);
}

/// Repeats the turn and the zoom that the operator gave the first page after the fitting.
void SheetFollower::ChangeAsSince(_tagJobFileInfo& record) const {
    if (m_isTurnedSince) {
        if (m_isPaperTurnedSince && IsSideways(record) != IsSideways(m_first))
            SetPaper(record, PaperOf(record).Turned());
        record.rotation = m_first.rotation;
    }
    if (!m_isZoomedSince) return;
    const float factor =
        GetZoomPercent(m_first.zoom, m_first.zoomFraction) / GetZoomPercent(record.zoom, record.zoomFraction);
    const Sides paper = PaperOf(record);
    if (m_isPaperZoomedSince) SetPaper(record, {paper.width * factor, paper.height * factor});
    record.zoom = m_first.zoom, record.zoomFraction = m_first.zoomFraction;
}

void SheetFollower::Lay(CJobFileDef& page) const {
    _tagJobFileInfo& record = *page.record;
    record.sheetChoice = m_choice;
    if (m_choice == kJobSheetByDrawing) SetPaper(record, OwnSheet(record));
    if (m_choice > kJobSheetChosen) Fit(record);
    ChangeAsSince(record);
    if (m_isMovedSince) record.shiftX = m_first.shiftX, record.shiftY = m_first.shiftY;
    // Equal pages keep the very same crop, and a plot that tells no size may have equal pages.
    const bool isEqual = IsSame(DrawingOf(record), DrawingOf(m_first)) && HasSameSheet(AsPrinted(record), m_first);
    const bool isUnknown = IsPlot(m_first.fileType) && IsSame(DrawingOf(m_first), kUnknownDrawing);
    if (!isEqual && !isUnknown) CarryCrop(m_first, record);
    FollowSheet(page, m_first, m_stamps);
}

/// A sheet that lies around this page's drawing as the first page's sheet lies around the first drawing: turned or not,
/// for the zoomed or the original size, with the same borders. Of these readings the one with the least border counts.
Sides SheetFollower::OwnSheet(const _tagJobFileInfo& record) const {
    constexpr float kRounding = 0.06f;
    const Sides paper = PaperOf(m_first);
    Sides own = paper;
    float least = std::numeric_limits<float>::max();
    const auto consider = [&](Sides first, Sides page) {
        const float right = paper.width - first.width, below = paper.height - first.height;
        if (std::min(right, below) <= -kRounding || right + below >= least - kRounding) return;
        least = right + below;
        own = {page.width + (right < kRounding ? 0 : right), page.height + (below < kRounding ? 0 : below)};
    };
    for (const auto& [first, page] :
         {std::pair(ImageOf(m_first), ImageOf(record)), {DrawingOf(m_first), DrawingOf(record)}}) {
        consider(first, page);
        consider(first.Turned(), page.Turned());
    }
    return own;
}

SheetFollower SheetOfPages(const CJobFileDef& file, std::vector<SheetInfoPtr> standard) {
    if (!IsPlot(file.record->fileType)) return {*file.record, std::move(standard)};
    CJobFileDef measured(file);  // after a viewer the record may hold the size of the ink, not of the page
    MeasurePage(measured, GetFilePath(*file.record));
    return {*measured.record, std::move(standard)};
}

JobFileList TakePages(CJobFileDef& file, int pageCount, const std::vector<SheetInfoPtr>& standard) {
    JobFileList pages = SplitIntoPages(file, pageCount);
    if (pages.empty() || !HavePagesOwnSizes(*file.record)) return pages;
    MeasurePages(pages, GetFilePath(*file.record));
    const SheetFollower sheets = SheetOfPages(file, standard);
    for (const auto& page : pages) sheets.Lay(*page);
    return pages;
}
