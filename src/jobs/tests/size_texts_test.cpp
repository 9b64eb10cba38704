/*
 * Checks how sheet sizes and rotations are put into words, which sheet a drawing is fitted to and
 * where it lies on the sheet. Each test walks a table of rows, with SCOPED_TRACE naming the row
 * that failed. The fitting rows each get a fresh job record, which the fit changes in place.
 */
#include "jobs/size_texts.h"

#include <gtest/gtest.h>

#include "platform/text.h"
#include "records/job_values.h"

namespace {

TEST(SizeTexts, StandardSheetsHaveNames) {
    struct Case { const char* size; int units; const char* text; };
    // The order of the sides counts: 24x36 has a name, 36x24 has none. A sizes show millimetres
    // even for unit 0. Other sizes are rounded to whole millimetres: 10.5x7.25 is 266.7 by 184.15
    // and shows as 267 x 184.
    for (const Case& c : {Case{"24x36", 0, "ARCH-D 24 x 36 in"},
                          {"24x36", 1, "ARCH-D 24 x 36 in"},
                          {"36x24", 0, "36x24 in"},
                          {"36x24", 1, "914 x 610 mm"},
                          {"10.5x7.25", 1, "267 x 184 mm"},
                          {"23.39x33.11", 1, "A1 594 x 841 mm"},
                          {"16.54x23.39", 0, "A2 420 x 594 mm"},
                          {"33.11x23.39", 1, "841 x 594 mm"},
                          {"", 1, "0 x 0 mm"}}) {
        SCOPED_TRACE(c.size);
        EXPECT_EQ(FormatSizeText(c.size, c.units), c.text);
    }
    EXPECT_EQ(FormatSizeInUnits(1, 1, 0), "1.00 x 1.00 in");
    EXPECT_EQ(FormatSizeInUnits(1, 1, 1), "25 x 25 mm");
    EXPECT_EQ(GetRotationText(270, 0), "270°");
    EXPECT_EQ(GetRotationText(270, 2), "Landscape");
}

TEST(SizeTexts, SmallestSheetThatHoldsTheDrawing) {
    const auto sheets = [](std::vector<std::pair<float, float>> sizes) {
        std::vector<SheetInfoPtr> list;
        for (const auto& [width, height] : sizes) {
            auto sheet = std::make_shared<_tagSheetInfo>();
            sheet->SheetSizeX = width;
            sheet->SheetSizeY = height;
            list.push_back(sheet);
        }
        return list;
    };
    const auto ansi = std::vector<std::pair<float, float>>{{17, 22}, {22, 34}, {34, 44}};
    // Since 30x42 stands behind the larger 36x48, taking the first sheet that fits would fail the
    // 40x30 row.
    const auto arch = std::vector<std::pair<float, float>>{{24, 36}, {36, 48}, {30, 42}};
    const auto iso = std::vector<std::pair<float, float>>{{33.11f, 46.81f}, {23.38f, 33.11f}, {16.53f, 23.38f}};
    const auto mixed = std::vector<std::pair<float, float>>{{24, 36}, {12, 18}, {23.38f, 33.11f}, {11.69f, 16.53f}};
    struct Case { const char* drawing; float zoom; std::vector<SheetInfoPtr> sheets; const char* paper; int rotation; };
    // The drawing must fit after its rotation: 20x30 turned by 90 is 30x20, within 34x22. At zoom
    // 70.71 a side of 33.11 becomes 23.41, about 0.03 over the 23.38 sheet, and is accepted, yet
    // 16.56 is 0.03 over 16.53 and goes to the next size. One fixed allowance can't meet both
    // rows.
    for (const Case& c : {Case{"20x30", 100, sheets(ansi), "34.00x22.00", 90},
                          {"40x30", 100, sheets(arch), "30.00x42.00", 90},
                          {"20x30", 50, sheets(ansi), "22.00x17.00", 90},
                          {"40x50", 100, sheets(ansi), "1x1", 0},
                          {"36x24", 100, sheets(arch), "36.00x24.00", 0},
                          {"33.11x23.39", 100, sheets(iso), "33.11x23.38", 0},
                          {"16.54x23.39", 100, sheets(iso), "23.38x16.53", 90},
                          {"16.56x23.39", 100, sheets(iso), "33.11x23.38", 90},
                          {"23.39x33.11", 50, sheets(mixed), "16.53x11.69", 90},
                          {"33.11x23.39", 50, sheets(mixed), "16.53x11.69", 0},
                          {"33.11x46.81", 70.71f, sheets(mixed), "33.11x23.38", 90},
                          {"23.44x33.11", 50, sheets(mixed), "18.00x12.00", 90},  // may be the size of the ink
                          {"20x30", 100, {}, "1x1", 0}}) {
        SCOPED_TRACE(testing::Message() << c.drawing << " at " << c.zoom);
        const auto file = CreateJobFileDef("1.0");
        WriteField(file->record->drawingSize, c.drawing);
        // When no sheet is large enough, or the list is empty, this value must still be there
        // after the fit.
        WriteField(file->record->paperSize, "1x1");
        SplitZoomPercent(c.zoom, file->record->zoom, file->record->zoomFraction);
        FitFileToStandardSheet(*file->record, c.sheets);
        EXPECT_EQ(ReadField(file->record->paperSize), c.paper);
        EXPECT_EQ(file->record->rotation, c.rotation);
    }
}

TEST(SizeTexts, PlacementsOnTheSheet) {
    struct Case { int placement; float x, y; };
    // The free space is 4 by 6, and placements 0 to 8 go row by row in steps of half of it: 5
    // gives x 4, y 3. For 10 and -1 the starting values must remain.
    for (const Case& c : {Case{0, 0, 0}, {1, 2, 0}, {2, 4, 0}, {3, 0, 3}, {4, 2, 3}, {5, 4, 3}, {6, 0, 6}, {7, 2, 6},
                          {8, 4, 6}, {9, 2, 4}, {10, -1, -1}, {-1, -1, -1}}) {
        SCOPED_TRACE(c.placement);
        float x = -1, y = -1;
        GetAlignmentOffsets(20, 30, 24, 36, c.placement, x, y);
        EXPECT_EQ(std::pair(x, y), std::pair(c.x, c.y));
    }
    // The margin below a title block takes no room that the drawing needs.
    struct Fitted { float imageWidth, imageHeight, sheetHeight, y; };
    // With 1 free, the margin of 2 shrinks and y is 0. A height of 40 on 36 gives -4, and a
    // drawing wider than the sheet gets all 6, without a margin.
    for (const Fitted& c : {Fitted{20, 30, 31, 0}, {20, 30, 30, 0}, {20, 40, 36, -4}, {28, 30, 36, 6}}) {
        SCOPED_TRACE(testing::Message() << c.imageWidth << " x " << c.imageHeight << " on 24 x " << c.sheetHeight);
        float x = -1, y = -1;
        GetAlignmentOffsets(c.imageWidth, c.imageHeight, 24, c.sheetHeight, kJobPlaceTitleBlock, x, y);
        EXPECT_EQ(std::pair(x, y), std::pair((24 - c.imageWidth) / 2, c.y));
    }
}

}  // namespace
