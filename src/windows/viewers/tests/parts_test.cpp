/*
 * Exercises the parts behind a viewer window by calling them directly: the undo history, the ruler
 * steps, the status texts and the printing of a layer. The history, ruler and text tests compare
 * plain return values. The printing tests go from a saved plot through the pipeline onto a one-bit
 * page and measure where the black pixels landed. The display unit is state shared beyond the
 * settings object, so the test that changes it puts it back.
 */
#include <QColor>

#include "core/settings.h"
#include "platform/gdi/device_context.h"
#include "render/view/image_source_plot.h"
#include "render/view/tests/sheet_test.h"
#include "windows/viewers/command_history.h"
#include "windows/viewers/layer_printing.h"
#include "windows/viewers/rulers.h"
#include "windows/viewers/status_texts.h"

namespace {

TEST(CommandHistory, KeepsFiveStates) {
    CImageCommandHistory history;
    const auto push = [&](int number) {
        CImageCommandHistory::Snapshot snapshot(1);
        snapshot.front().anchor = number;
        history.Push(std::move(snapshot));
    };
    const auto shown = [](const CImageCommandHistory::Snapshot* snapshot) {
        return snapshot ? snapshot->front().anchor : -1;
    };
    push(0);
    EXPECT_EQ(shown(history.Undo()), -1);
    EXPECT_EQ(shown(history.Redo()), -1);
    for (int i = 1; i <= 6; ++i) push(i);
    // Seven states were pushed and the newest five, 2 to 6, are kept. From 6, four undos reach 2;
    // the fifth returns null and leaves the position there, which is why the next redo gives 3.
    for (const int expected : {5, 4, 3, 2, -1}) EXPECT_EQ(shown(history.Undo()), expected);
    EXPECT_EQ(shown(history.Redo()), 3);
    // A push in mid-history drops what could be redone: 4, 5 and 6 go, and 7 follows 3.
    push(7);
    EXPECT_EQ(shown(history.Redo()), -1);
    EXPECT_EQ(shown(history.Undo()), 3);
    EXPECT_EQ(shown(history.Redo()), 7);
}

TEST(Rulers, StepsFollowTheScale) {
    struct Case { double scale; bool metric; double step; };
    // Scale times step gives the distance between marks, here from about 41 (0.02 x 2048) to 120
    // (6000 x 0.02). Beyond the limits the step is 0: 10000 still has one, 10001 has none.
    for (const Case& c : {Case{72, false, 1},
                          {400, false, 0.2},
                          {0.019, false, 0},
                          {0.02, false, 2048},
                          {100, false, 1},
                          {10000, false, 0.01},
                          {10001, false, 0},
                          {10 / 25.4, true, 200},
                          {0.0025, true, 0},
                          {6000, true, 0.02},
                          {6001, true, 0}}) {
        SCOPED_TRACE(c.scale);
        EXPECT_EQ(RulerStep(c.scale, c.metric), c.step);
    }
}

TEST(StatusTexts, MillimetresAreThoseOfTheSheet) {
    const CSettingsManager settings;
    EXPECT_EQ(SizeInDisplayUnit(36, 24), "36.00x24.00 in");
    settings.SetUnits(1);
    // 36 x 25.4 is 914.4 and 24 x 25.4 is 609.6, so millimetres are rounded to the nearest whole
    // number, not cut off.
    EXPECT_EQ(SizeInDisplayUnit(36, 24), "914 x 610 mm");
    EXPECT_EQ(SizeInDisplayUnit(5, 50), "127 x 1270 mm");
    EXPECT_EQ(SizeInDisplayUnit(33.11, 23.39), "841 x 594 mm");
    settings.SetUnits(0);
}

TEST(StatusTexts, ThePenUnderTheMouse) {
    CImageSourcePlot drawing(kFileHpgl2);
    drawing.m_penSet.defaultPen.flags = 0;
    for (PenEntry& pen : drawing.m_penSet.pens) pen.enabled = 0;
    PenEntry& pen = drawing.m_penSet.pens[3];
    pen.enabled = 1, pen.colour = Rgb(200, 10, 40), pen.width = 5, pen.widthUnit = 2;
    // Each channel is 8 away from the pen's colour and still matches; the red of 209 in the next
    // check is 9 away and gives a dash.
    EXPECT_EQ(PenInformation(drawing, QColor(208, 2, 48)), "Pen 3, Width: 0.50 mm.");
    EXPECT_EQ(PenInformation(drawing, QColor(209, 10, 40)), "-");
    EXPECT_EQ(PenInformation(drawing, Qt::white), "");
}

TEST_F(SheetTest, ThePenOfTheDrawingHasItsWidth) {
    CImageSourcePlot drawing(kFileHpgl2);
    drawing.SetFileName(SavePlot());
    ASSERT_TRUE(drawing.Load());
    EXPECT_EQ(PenInformation(drawing, Qt::red), "Pen 1, Width: 0.50 mm.");
}

class LayerPrinting : public SheetTest {
protected:
    /// The place of the ink on a page of that size at 100 dpi.
    IntRect Print(const std::string& sheet, int width, int height, int placement = 0) {
        const auto file = MakeFile(SavePlot(), kFileHpgl2, sheet);
        file->record->placement = placement;
        CAVGraphicsPipeline pipeline;
        pipeline.SetViewSize({500, 500});
        pipeline.Rebuild(StatesOfSheet(*file));
        auto page = CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = 1});
        page.Value().SetDeviceCaps({width, height, width, height, 0, 0, 100, 100});
        EXPECT_TRUE(PrintLayer(*pipeline.FindCurrentDrawState(), page.Value()));
        const DeviceBitmap& bits = *page.Value().GetCurrentBitmap();
        // The box starts inside out, so the first black pixel sets all four sides. A page without
        // ink returns it unchanged.
        IntRect ink{width, height, 0, 0};
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (bits.ColorOf(bits.GetPixelValue(x, y)) == kBlack)
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                           std::max(ink.bottom, y + 1)};
        return ink;
    }
    static void ExpectNear(const IntRect& found, const IntRect& expected) {
        EXPECT_NEAR(found.left, expected.left, 4);
        EXPECT_NEAR(found.top, expected.top, 4);
        EXPECT_NEAR(found.right, expected.right, 4);
        EXPECT_NEAR(found.bottom, expected.bottom, 4);
    }
};

// At full size the ink measures about 302 x 202 pixels. The 10x8 sheet is turned to fit the
// upright page, so its ink is 202 wide and begins at 1100 - 302 = 798.
TEST_F(LayerPrinting, TurnsShrinksAndClips) {
    ExpectNear(Print("8x10", 850, 1100), {0, 0, 302, 202});            // never enlarged
    ExpectNear(Print("10x8", 850, 1100), {0, 798, 202, 1100});         // stands on the lower edge
    ExpectNear(Print("22x17", 1100, 850), {0, 0, 151, 101});           // half the size
    ExpectNear(Print("2x2.5", 850, 1100), {0, 0, 200, 202});           // what lies beside the sheet isn't printed
    // The placement counts from the edges of the 800 x 1000 sheet, not from those of the page: 800
    // - 302 = 498 and 1000 - 202 = 798.
    ExpectNear(Print("8x10", 850, 1100, 8), {498, 798, 800, 1000});    // lower right
}

}  // namespace
