/*
 * Lays out stamps and judges them mostly by what gets printed. Stamp builds a plain state that the
 * tests vary, Render expects it to succeed, and Print draws it on a sheet of one bit per pixel.
 * InkOf then measures where the ink lies, and Scan reads the barcodes back. Sizes, quiet zones and
 * messages are taken from the renderer directly, and stamps that must fail go straight to Create.
 */
#include "drawing/stamps/stamp_renderer.h"

#include <gtest/gtest.h>

#include <cmath>

#include "testing/read_barcodes.h"

namespace {

CStampState Stamp(std::vector<std::string> lines, int mode = CStampState::kCharacters, int angle = 0) {
    CStampState stamp;
    stamp.m_Lines = std::move(lines);
    stamp.m_nFontSize = 48;
    stamp.m_nPattern = 1;
    stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
    stamp.m_nRotationMode = mode;
    // Both angles are set; the mode decides which one counts.
    stamp.m_nCharRotation = stamp.m_nBaselineRotation = angle;
    stamp.m_strFaceName = "Arial";
    return stamp;
}

CStampRenderer Render(const CStampState& state) {
    auto stamp = CStampRenderer::Create(state);
    EXPECT_TRUE(stamp);
    return std::move(stamp.Value());
}

/// With white around it, the size that the stamp tells in the middle.
BitmapPtr Print(const CStampRenderer& stamp, double dpi, int margin) {
    const double scale = dpi / 96;
    // The margin lets ink that falls outside the canvas land on the sheet, where InkOf can find
    // it.
    auto sheet = CreateBitmapContext({.width = static_cast<int>(stamp.Canvas().width * scale) + 2 * margin,
                                      .height = static_cast<int>(stamp.Canvas().height * scale) + 2 * margin,
                                      .bitsPerPixel = 1});
    stamp.Draw(sheet.Value(), {double(margin), double(margin)}, scale);
    return sheet.Value().GetCurrentBitmap();
}

IntRect InkOf(const DeviceBitmap& sheet) {
    // Starts inside out so that the first inked pixel sets all sides. Right and bottom lie one
    // past the ink; a blank sheet leaves them at 0.
    IntRect ink{sheet.Width(), sheet.Height(), 0, 0};
    for (int y = 0; y < sheet.Height(); ++y)
        for (int x = 0; x < sheet.Width(); ++x)
            if (sheet.GetPixelValue(x, y))
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), y + 1};
    return ink;
}

std::vector<std::string> Scan(const DeviceBitmap& sheet) {
    return ReadBarcodes(sheet.Width(), sheet.Height(), [&](int x, int y) { return sheet.GetPixelValue(x, y) != 0; });
}

}  // namespace

TEST(StampRenderer, AllInkLiesOnTheCanvasAtEveryAngle) {
    const int margin = 60;
    for (const int mode : {CStampState::kCharacters, CStampState::kBaseline})
        for (const int angle : {0, 300, 900, 1200, 1800, 2500, 2700, 3300, 3600, -450}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", angle " << angle);
            const CStampRenderer stamp = Render(Stamp({"HEL", "<Barcode:Code39 AB 12> HIM", "g"}, mode, angle));
            const auto sheet = Print(stamp, 96, margin);
            const IntRect ink = InkOf(*sheet);
            // One pixel of tolerance on each side, for edges that don't fall on whole pixels.
            EXPECT_GE(ink.left, margin - 1);
            EXPECT_GE(ink.top, margin - 1);
            EXPECT_LE(ink.right, sheet->Width() - margin + 1);
            EXPECT_LE(ink.bottom, sheet->Height() - margin + 1);
            // A blank sheet would pass the four checks above, as its left is the sheet's width and
            // its right is 0.
            EXPECT_GT(ink.Width(), 100);
        }
}

TEST(StampRenderer, SizesFollowFontSpacingAndTurn) {
    const auto block = Render(Stamp({"AA", "A"})).Block();
    // Two lines of 48 units at normal spacing.
    EXPECT_DOUBLE_EQ(block.height, 96);
    CStampState wide = Stamp({"AA", "A"}, CStampState::kCharacters, 900);
    wide.m_fCharSpacing = 2;
    wide.m_fLineSpacing = 1.5;
    const CStampRenderer turned = Render(wide);
    EXPECT_NEAR(turned.Block().width, 2 * block.width, 1e-6);
    // A quarter turn swaps the sides: 2 lines * 48 * 1.5 = 144 is the block's height and becomes
    // the canvas width.
    EXPECT_NEAR(turned.Canvas().width, 144, 1e-6);
    EXPECT_NEAR(turned.Canvas().height, 2 * block.width, 1e-6);
}

TEST(StampRenderer, BarcodesAreReadFromThePrint) {
    struct Case { const char *markup, *data; };
    // The data read back can differ from the markup: blanks are dropped, and an Ean13 of 12 digits
    // comes back with its check digit, here 1.
    for (const Case& c : {Case{"<Barcode:Code128 A-101/b>", "A-101/b"}, {"<Barcode:Code39  AB 12>", "AB12"},
                          {"<Barcode:Ean13 400638133393>", "4006381333931"}, {"<Barcode:Ean8 96385074>", "96385074"},
                          {"<Barcode:Code93 PLAN7>", "PLAN7"}, {"<Barcode:Code25 12345678>", "12345678"}})
        for (const int mode : {CStampState::kCharacters, CStampState::kBaseline})
            for (const int angle : {0, 300, 900}) {
                SCOPED_TRACE(testing::Message() << c.markup << ", mode " << mode << ", angle " << angle);
                // Letters on both sides show that a barcode within a line is found and keeps its
                // distance from them.
                CStampState state = Stamp({std::string("No") + c.markup + "x"}, mode, angle);
                state.m_nFontSize = 74;  // high enough for a reader that only looks along rows and columns
                const CStampRenderer stamp = Render(state);
                EXPECT_EQ(stamp.Problem(), "");
                // A line height of 74 makes modules of 1 unit, which at 400 dpi become 4 whole
                // pixels.
                EXPECT_EQ(Scan(*Print(stamp, 400, 40)), std::vector<std::string>{c.data});
            }
}

TEST(StampRenderer, BarcodesHaveTheirQuietZone) {
    const CStampRenderer stamp = Render(Stamp({"No<Barcode:Code39 AB12>x"}));
    double left = 1e9, right = 0, module = 1e9;
    // At 10 pixels to the unit the modules need no cutting, so the bars have the widths that the
    // layout reckoned with.
    for (const CStampRenderer::Bar& bar : stamp.Bars(10)) {
        const auto [first, last] = std::ranges::minmax(bar, {}, &RealPoint::x);
        // The narrowest bar is taken as one module.
        left = std::min(left, first.x), right = std::max(right, last.x), module = std::min(module, last.x - first.x);
    }
    for (const PathPoint& p : stamp.Text())
        EXPECT_TRUE(p.x <= left - 9.9 * module || p.x >= right + 9.9 * module)
            << p.x << ": " << left << " to " << right;
}

TEST(StampRenderer, FaultyBarcodesAreToldAndTakeNoRoom) {
    // What "ab" takes without a barcode: a faulty one between the letters must not move the "b".
    const double width = Render(Stamp({"ab"})).Block().width;
    struct Case { const char *markup, *problem; };
    for (const Case& c : {Case{"<Barcode:Ean13 12A>", "Ean13"},
                          {"<Barcode:Ean8 96385075>", "Ean8"},
                          {"<Barcode:code39 1>", "Could not get barcode type"},
                          {"<Barcode:Code39>", ""},
                          {"<Barcode: 12>", ""}}) {
        SCOPED_TRACE(c.markup);
        const CStampRenderer stamp = Render(Stamp({std::string("a") + c.markup + "b"}));
        EXPECT_EQ(stamp.Problem().empty(), std::string(c.problem).empty()) << stamp.Problem();
        // For an empty text find gives 0, so the cases without a message pass here and are decided
        // by the check above.
        EXPECT_NE(stamp.Problem().find(c.problem), std::string::npos) << stamp.Problem();
        EXPECT_DOUBLE_EQ(stamp.Block().width, width);
    }
}

TEST(StampRenderer, FillsByPattern) {
    const auto share = [](int pattern) {
        CStampState state = Stamp({"\xE2\x96\x88\xE2\x96\x88"});  // full blocks
        state.m_nPattern = pattern;
        state.m_strFaceName = "DejaVu Sans";
        const auto sheet = Print(Render(state), 400, 0);
        int ink = 0;
        // A window of 64 x 64 pixels, the 4096 divided by below, that lies within the two full
        // blocks.
        for (int y = 70; y < 134; ++y)
            for (int x = 40; x < 104; ++x) ink += sheet->GetPixelValue(x, y) ? 1 : 0;
        return ink / 4096.0;
    };
    EXPECT_NEAR(share(0), 0.5, 0.01);
    EXPECT_EQ(share(1), 1);
    // Each step from pattern 1 on takes away a sixteenth of the ink: pattern 5 keeps 12 of 16 and
    // 17 keeps none. Pattern 0 prints like 9, one half.
    EXPECT_NEAR(share(5), 0.75, 0.01);
    EXPECT_EQ(share(17), 0);
}

TEST(StampRenderer, HostileStampsEndInAMessage) {
    // True when Create refuses the stamp. The change is made to a state that would otherwise
    // succeed.
    const auto fails = [](auto change) {
        CStampState state = Stamp({"text"});
        change(state);
        return !CStampRenderer::Create(state);
    };
    EXPECT_TRUE(fails([](CStampState& s) { s.m_nFontSize = 0; }));
    // The product with the spacing is worked out in double, so it exceeds the limit instead of
    // overflowing.
    EXPECT_TRUE(fails([](CStampState& s) { s.m_nFontSize = INT32_MAX; }));
    EXPECT_TRUE(fails([](CStampState& s) { s.m_fCharSpacing = NAN; }));
    // A barcode's module is cast to int from the line height, so this must be refused before the
    // layout starts.
    EXPECT_TRUE(fails([](CStampState& s) { s.m_fLineSpacing = 1e30f, s.m_Lines = {"<Barcode:Code39 1>"}; }));
    // 1,048,576 bytes against a limit of 50,000.
    EXPECT_TRUE(fails([](CStampState& s) { s.m_Lines[0].resize(1 << 20, 'x'); }));
    // No text is no error: the stamp is made and its canvas is empty.
    EXPECT_EQ(Render(Stamp({})).Canvas().width, 0);
}
