#pragma once

#include <vector>

#include "core/sheet_sizes.h"
#include "jobs/file_record.h"
#include "jobs/file_sizes.h"

// Rows that print all pages of a file, as the operator may want them. What is decided for a sheet is decided for a page.

bool PrintsAllPages(const _tagJobFileInfo& record);

/// The rows of the pages after that of the file, with all that was chosen for the file, which prints one page from now
/// on. They still have the size and sheet of that page. Nothing for fewer than 2 pages.
JobFileList SplitIntoPages(CJobFileDef& file, int pageCount);

/// The pages of the file are measured one by one. DWF sheets count only where their paper does.
bool HavePagesOwnSizes(const _tagJobFileInfo& file);

/// Gives a file's other pages, or the drawing that took its place, what the choice of its sheet means for them.
class SheetFollower {
public:
    /// The sheets of the site, where new files get one of them.
    SheetFollower(const _tagJobFileInfo& first, std::vector<SheetInfoPtr> standard);
    /// The sheet is the drawing's own, not one that the operator chose.
    bool IsOwn() const { return m_isOwn; }
    /// The page has been measured.
    void Lay(CJobFileDef& page) const;

private:
    void FindHowItWasLaid();
    void Fit(_tagJobFileInfo& record) const;
    void ChangeAsSince(_tagJobFileInfo& record) const;
    Sides OwnSheet(const _tagJobFileInfo& record) const;

    const _tagJobFileInfo m_first;
    const std::vector<SheetInfoPtr> m_standard;
    const StampRules m_stamps;
    uint8_t m_choice;
    bool m_isOwn;
    bool m_wasTurned = false, m_wasZoomed = false;  // before it got its sheet
    bool m_isAsItLay = false;                       // it was zoomed to the sheet, but not turned
    // What the operator did to it then, and what of it took the paper along.
    bool m_isTurnedSince = false, m_isZoomedSince = false, m_isMovedSince = false;
    bool m_isPaperTurnedSince = false, m_isPaperZoomedSince = false;
};
/// For the pages after that of the file.
SheetFollower SheetOfPages(const CJobFileDef& file, std::vector<SheetInfoPtr> standard);

/// The file's further pages as they are printed: the work of SplitIntoPages, MeasurePages and SheetOfPages.
JobFileList TakePages(CJobFileDef& file, int pageCount, const std::vector<SheetInfoPtr>& standard);
