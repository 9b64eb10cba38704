#pragma once

#include <vector>

#include "core/sheet_sizes.h"
#include "jobs/file_record.h"
#include "jobs/file_sizes.h"

// One row of a job may print all pages of its file, but its record describes the first page only. Pages differ in size,
// so each page gets a row of its own before anything is decided about its sheet.

/// The row stands for all pages of a file that has several.
bool PrintsAllPages(const _tagJobFileInfo& record);

/// Makes `file` the row of a single page, and gives a copy of that row for each later page. The copies aren't measured:
/// they still have the drawing size and the sheet of `file`. Does nothing for fewer than 2 pages.
JobFileList SplitIntoPages(CJobFileDef& file, int pageCount);

/// Whether the pages of the file have to be measured one by one. False only for a DWF file whose paper is ignored: one
/// that another program wrote, while "Process Paper & Bounds in DWF file" is off.
bool HavePagesOwnSizes(const _tagJobFileInfo& file);

/// Gives the further pages of a file their sheet, turn and zoom, as if each page had been given the commands that the
/// first one was given. It does the same for a revised drawing that has replaced a row's file.
///
/// A stored job doesn't say how a sheet came about. The record holds the result (sheet, turn, zoom) and the kind of
/// choice (`sheetChoice`; jobs of earlier versions lack even that), but not whether a turn or zoom was computed by the
/// fitting or set by hand, before or after it. A computed one has to be computed anew for each page; one that was set
/// by hand holds for all pages. So the constructor searches: it plays possible histories on the first page, the
/// simplest first, and keeps the first history that ends in the stored record. Lay plays that history on another page.
///
/// An example. Page 1 is 24 x 36 in, and its record says: fitted, sheet 18 x 12, turned by 90 degrees, 50 %. Fitting
/// the unturned page to that sheet gives just this, so turn and zoom were computed, and a page 2 of 18 x 12 in is
/// printed unturned at 100 %. If the record said 45 %, no fitting would end there. The search would go on to "fitted,
/// then zoomed by hand", and page 2 would be printed unturned at 45 %.
///
/// When no history fits, nothing fails. The sheet then counts as chosen by the operator: every page gets the sheet,
/// turn and zoom of the first one, and a page that is too large for that is cut, which the dispatcher tells. Only with
/// kJobSheetStandard each page still gets the smallest standard sheet that holds it at the first page's zoom.
class SheetFollower {
public:
    /// `first` is the record to follow. `standard` are the sheet sizes of the site, for drawings that get the smallest
    /// one that holds them; empty where no drawing does.
    SheetFollower(const _tagJobFileInfo& first, std::vector<SheetInfoPtr> standard);
    /// The sheet of `first` follows from the size of its drawing; false for a sheet that the operator chose.
    bool IsOwn() const { return m_isOwn; }
    /// Sets the page's sheet, turn and zoom, and moves its crop and overlays along. `page` is a copy of the first
    /// page's row that has been measured: only its drawing size differs.
    void Lay(CJobFileDef& page) const;

private:
    void FindHowItWasLaid();
    void Fit(_tagJobFileInfo& record) const;
    void ChangeAsSince(_tagJobFileInfo& record) const;
    Sides OwnSheet(const _tagJobFileInfo& record) const;

    const _tagJobFileInfo m_first;
    const std::vector<SheetInfoPtr> m_standard;
    const StampRules m_stamps;
    uint8_t m_choice;  // JobSheetChoice
    bool m_isOwn;
    // The history that was found.
    bool m_wasTurned = false, m_wasZoomed = false;  // the drawing had its turn or zoom already before the fitting
    bool m_isAsItLay = false;                       // the fitting zoomed the drawing, but didn't turn it
    bool m_isExact = false;  // an earlier version chose the standard sheet, with no tolerance for metric steps
    // What the operator did to the drawing after the fitting, and whether the paper was turned or zoomed along.
    bool m_isTurnedSince = false, m_isZoomedSince = false, m_isMovedSince = false;
    bool m_isPaperTurnedSince = false, m_isPaperZoomedSince = false;
};
/// The follower for the later pages of the row's file. A plot's own page is measured again for that.
SheetFollower SheetOfPages(const CJobFileDef& file, std::vector<SheetInfoPtr> standard);

/// SplitIntoPages, after which each new row is measured and gets its sheet: the later pages as they are printed.
JobFileList TakePages(CJobFileDef& file, int pageCount, const std::vector<SheetInfoPtr>& standard);
