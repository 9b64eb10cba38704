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

/// Earlier versions chose a larger standard sheet for a metric drawing at half size.
TEST(SheetFollower, MetricPagesStayOnTheSheetsOfTheirJob) {
    std::vector<SheetInfoPtr> standard;
    for (const auto& [width, height] : {std::pair{12.f, 18.f}, {18.f, 24.f}, {11.69f, 16.53f}, {16.53f, 23.38f}}) {
        auto sheet = std::make_shared<_tagSheetInfo>();
        sheet->SheetSizeX = width, sheet->SheetSizeY = height;
        standard.push_back(sheet);
    }
    struct Case { const char* first; uint8_t choice; const char *next, *paper; };
    for (const Case& c : {Case{"18.00x12.00", kJobSheetStandard, "23.39x33.11", "18.00x12.00"},
                          {"18.00x12.00", kJobSheetStandard, "33.11x46.81", "24.00x18.00"},
                          {"18.00x12.00", kJobSheetNotSaid, "33.11x46.81", "24.00x18.00"},
                          {"16.53x11.69", kJobSheetStandard, "33.11x46.81", "23.38x16.53"}}) {
        SCOPED_TRACE(testing::Message() << c.first << ", " << c.next << ", " << int{c.choice});
        CJobFileDef page;
        page.record = std::make_unique<_tagJobFileInfo>();
        _tagJobFileInfo& record = *page.record;
        WriteField(record.drawingSize, "23.39x33.11");
        WriteField(record.paperSize, c.first);
        record.zoom = 50, record.rotation = 90, record.sheetChoice = c.choice;
        const SheetFollower sheets(record, standard);
        WriteField(record.drawingSize, c.next);
        sheets.Lay(page);
        EXPECT_EQ(ReadField(record.paperSize), c.paper);
    }
}
