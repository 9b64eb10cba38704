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
    struct Case { const char *first, *firstPaper; uint8_t choice; const char *next, *paper; int16_t rotation = 90; };
    for (const Case& c : {Case{"23.39x33.11", "18.00x12.00", kJobSheetStandard, "23.39x33.11", "18.00x12.00"},
                          {"23.39x33.11", "18.00x12.00", kJobSheetStandard, "33.11x46.81", "24.00x18.00"},
                          {"23.39x33.11", "18.00x12.00", kJobSheetNotSaid, "33.11x46.81", "24.00x18.00"},
                          {"24x36", "18.00x12.00", kJobSheetNotSaid, "23.39x33.11", "18.00x12.00"},
                          {"23.39x33.11", "12x18", kJobSheetStandard, "23.39x33.11", "12x18", 180},  // turned since
                          {"23.39x33.11", "16.53x11.69", kJobSheetStandard, "33.11x46.81", "23.38x16.53"}}) {
        SCOPED_TRACE(testing::Message() << c.first << " on " << c.firstPaper << ", then " << c.next);
        CJobFileDef page;
        page.record = std::make_unique<_tagJobFileInfo>();
        _tagJobFileInfo& record = *page.record;
        WriteField(record.drawingSize, c.first);
        WriteField(record.paperSize, c.firstPaper);
        record.zoom = 50, record.rotation = c.rotation, record.sheetChoice = c.choice;
        const SheetFollower sheets(record, standard);
        WriteField(record.drawingSize, c.next);
        sheets.Lay(page);
        EXPECT_EQ(ReadField(record.paperSize), c.paper);
    }
}
