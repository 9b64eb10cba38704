#include "jobs/file_pages.h"

#include <gtest/gtest.h>

#include "platform/text.h"

/// They don't say whose their sheets are, and may be turned otherwise than they are printed.
TEST(SheetFollower, PagesInJobsOfEarlierVersionsKeepTheirOwnSheets) {
    CJobFileDef page;
    page.record = std::make_unique<_tagJobFileInfo>();
    _tagJobFileInfo& record = *page.record;
    WriteField(record.drawingSize, "24x36");
    WriteField(record.paperSize, "12x18");
    record.zoom = 50;
    record.orientation = kJobOrientationLandscape;
    const SheetFollower sheets(record, {});
    WriteField(record.drawingSize, "36x48");
    sheets.Lay(page);
    const Sides sheet = SheetOf(record);
    EXPECT_TRUE(IsSame(sheet, {24, 18})) << sheet.width << " x " << sheet.height;
}
