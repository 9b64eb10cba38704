/*
 * Renders hand-made drawings onto bitmaps in memory and checks the pixels, with MDCAGE as the
 * target for one bit and MDCGDI for 8 and 24 bits. Some tests render the same drawing in two ways,
 * in strips, on threads or with windows, and want equal pictures; others probe single pixels whose
 * place follows from the plot coordinates. Draw makes a sheet and renders the whole page on it;
 * BitsOf, IsInked, CountInked and Difference read the result.
 */
#include <gtest/gtest.h>

#include <thread>

#include "readers/core/tests/hand_made_drawing.h"

namespace {

// With WholePage this makes 8 units a pixel. The pixel positions in the tests are worked out from
// it, so they have to change along with these sizes.
constexpr int kWidth = 750, kHeight = 500;

// Returns a copy, so the bytes can be taken from a temporary target and compared after it is gone.
std::vector<uint8_t> BitsOf(const MDC& target) {
    const DeviceBitmap& bitmap = *target.GetCurrentBitmap();
    return {bitmap.Bits(), bitmap.Bits() + bitmap.ByteCount()};
}

// Goes through ColorOf, so the same question works at each depth. Green or blue counts as ink just
// like black.
bool IsInked(const MDC& target, int x, int y) {
    const DeviceBitmap& bitmap = *target.GetCurrentBitmap();
    return bitmap.ColorOf(bitmap.GetPixelValue(x, y)) != kWhite;
}

// Right and bottom are left out: {250, 248, 251, 252} is the single column 250 over four rows.
int CountInked(const MDC& target, const IntRect& area) {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) count += IsInked(target, x, y);
    return count;
}

// The pen table is passed on as a pointer, so it has to live until the render is over. Without one
// the parameters hold null.
template <class Target>
std::unique_ptr<Target> Draw(HandMadeFile& file, int depth, const _tagStructPenSet* penSet = nullptr) {
    auto target = MakeSheet<Target>(kWidth, kHeight, depth);
    _tagRenderParams params = WholePage(kWidth, kHeight, depth);
    params.penSet = penSet;
    file.Render(params, *target);
    return target;
}

/// The first picture difference in words; empty for equal rows.
std::string Difference(const DeviceBitmap& a, int rowA, const DeviceBitmap& b, int rowB, int rows) {
    // Row y of one picture is compared with row y of the other, each counted from its own start.
    // The width is taken from a, so b must be at least as wide.
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < a.Width(); ++x)
            if (a.GetPixelValue(x, rowA + y) != b.GetPixelValue(x, rowB + y))
                return "at " + std::to_string(x) + ", " + std::to_string(rowA + y);
    return {};
}

}  // namespace

// Renders the page once as a whole and then strip by strip on low sheets. Hatches, dashes and
// patterns must keep their phase across the cuts, or the rows would differ.
TEST(Rendering, StripsOfASheetMeetWithoutASeam) {
    HandMadeFile file;
    DrawEverything(file);
    PlotPathAttributes area = Pen(0, 0.25f);
    area.pattern = file.AddPattern({3, 2, {1, 0, 2, 0, 1, 0}, {{1, 0}, {2, Rgb(0, 99, 200)}}});
    file.Add(CirclePath(700, 2600, 500), area, kPlotFill);
    // The target type travels as an empty type_identity value, so that the lambda's template
    // argument is deduced in a plain call.
    const auto check = [&]<class Target>(std::type_identity<Target>, int depth) {
        const auto whole = Draw<Target>(file, depth);
        // None of these heights divides 500, so the last strip is partly beyond the page: 7 strips
        // of 64 rows leave 52.
        for (const int rows : {64, 101, 333}) {
            SCOPED_TRACE(testing::Message() << depth << " bits, " << rows << " rows");
            for (int top = 0; top < kHeight; top += rows) {
                auto strip = MakeSheet<Target>(kWidth, rows, depth);
                _tagRenderParams params = WholePage(kWidth, kHeight, depth);
                // Row 0 of the strip shows row top of the page, while the page rectangle stays
                // that of the whole sheet and so keeps the scale.
                params.origin.y = top;
                file.Render(params, *strip);
                // Compares just the rows that the whole sheet has too; the last strip of 333
                // starts at row 333 and has 167 of them.
                EXPECT_EQ(Difference(*whole->GetCurrentBitmap(), top, *strip->GetCurrentBitmap(), 0,
                                     std::min(rows, kHeight - top)),
                          "");
            }
        }
    };
    check(std::type_identity<MDCGDI>(), 24);
    check(std::type_identity<MDCGDI>(), 8);
    check(std::type_identity<MDCAGE>(), 1);
}

TEST(Rendering, GreyStripsGiveTheSamePictureInEveryHeight) {
    HandMadeFile file;
    DrawEverything(file);
    for (const int16_t dither : {int16_t{1}, int16_t{2}, int16_t{3}})
        for (const int mode : {0, 2, 3}) {
            SCOPED_TRACE(testing::Message() << "dither " << dither << ", mode " << mode);
            _tagStructPenSet penSet;
            CreateEmptyPenTable(penSet).rasterDither = dither;
            const auto draw = [&](int rows) {
                auto target = MakeSheet<MDCAGE>(kWidth, kHeight, 1);
                _tagRenderParams params = WholePage(kWidth, kHeight, 1);
                params.penSet = &penSet;
                // Mode 0 stands for the one-bit path here; 2 and 3 go to the grey one as they are.
                EXPECT_TRUE(mode ? file.RenderGdiToGray(params, *target, mode, rows)
                                 : file.RenderGdiToMono(params, *target, rows));
                return BitsOf(*target);
            };
            // The picture made with rows = 0 is the one the other heights are measured against.
            const std::vector<uint8_t> whole = draw(0);
            // Without this, sheets left all zero would pass as equal.
            EXPECT_TRUE(std::ranges::any_of(whole, [](uint8_t byte) { return byte != 0; }));
            // Each height leaves a shorter last strip: 8 leaves 4 rows of 500, 61 leaves 12 and
            // 200 leaves 100.
            for (const int rows : {8, 61, 200}) EXPECT_TRUE(draw(rows) == whole) << rows;
        }
}

// Both threads render the same file object at once, so a render that left its state in the file
// would show up as a changed picture.
TEST(Rendering, ThreadsAndRepeatsGiveTheSamePicture) {
    HandMadeFile file;
    DrawEverything(file);
    const std::vector<uint8_t> mono = BitsOf(*Draw<MDCAGE>(file, 1)), colour = BitsOf(*Draw<MDCGDI>(file, 24));
    std::vector<uint8_t> again[2];
    // Each thread writes its own element, and the elements are read after both joins, so no lock
    // is needed.
    std::thread one([&] { again[0] = BitsOf(*Draw<MDCAGE>(file, 1)); }),
        two([&] { again[1] = BitsOf(*Draw<MDCGDI>(file, 24)); });
    one.join(), two.join();
    EXPECT_TRUE(again[0] == mono);
    EXPECT_TRUE(again[1] == colour);
}

// A black bar is drawn first, then a round clip with white paper, a line and a triangle inside it.
// All three reach beyond the circle, so outside it nothing but the bar may show.
TEST(Rendering, RoundClipsLeaveWhatLiesOutside) {
    for (const bool colour : {false, true})
        for (const float width : {0.1f, 30.0f}) {
            SCOPED_TRACE(testing::Message() << (colour ? "colour" : "one bit") << ", pen " << width);
            HandMadeFile file;
            file.Add(BoxPath(0, 0, 1500, 4000), Pen(0, 0), kPlotFill);
            file.Add(CirclePath(2000, 2000, 1000), Pen(0, 0), kPlotClip);
            PlotPathAttributes paper = Pen(0xFFFFFF, 0);
            file.Add(BoxPath(0, 0, 6000, 4000), paper, kPlotFill);
            PlotPathAttributes pen = Pen(0, width);
            file.Add(LinePath(0, 2000, 6000, 2000), pen);
            const PlotVertex corners[] = {{0, 0, 4000}, {0, 6000, 4000}, {0, 3000, 2400}};
            file.Page().AddShaded(PlotShadedNode::kTriangle, corners)->box = {0, 2400, 6000, 4000};
            file.EndClip();
            // Drawn after EndClip and from pixel 500 on, so the scan below, which stops at 480,
            // doesn't meet it.
            file.Add(LinePath(4000, 3500, 5500, 3500), Pen(0, 1));
            const auto target =
                colour ? std::unique_ptr<MDC>(Draw<MDCGDI>(file, 8)) : std::unique_ptr<MDC>(Draw<MDCAGE>(file, 1));
            // 8 units a pixel: the circle spans 125 to 375.
            int wrong = 0;
            // Looks at pixels at least about 2 outside the radius of 125. The bar ends at 1500 / 8
            // = 187.5, so column 187 is half covered and is left out; left of it there must be
            // ink, right of it none.
            for (int y = 0; y < kHeight - 1; ++y)
                for (int x = 0; x < 480; ++x)
                    if (std::hypot(x - 250, y - 250) > 127) wrong += x != 187 && IsInked(*target, x, y) != (x < 187);
            EXPECT_LE(wrong, 8) << "the edges of the bar";
            EXPECT_GT(CountInked(*target, {250, 248, 251, 252}), 0);
            // The probe moves up with the pen: 30 mm is 1200 units or 150 pixels, so the line's
            // upper edge is at 250 - 75 = 175 and the probe at 155.
            EXPECT_FALSE(IsInked(*target, 260, 230 - static_cast<int>(width * 2.5f)));
            // The line at y 3500 lies at 437.5 pixels.
            EXPECT_TRUE(IsInked(*target, 600, 437)) << "after the clip";
        }
}

// The line is far longer than the window, so ink beyond the window's place on the sheet means that
// it wasn't cut.
TEST(Rendering, OnlyTheWindowShows) {
    HandMadeFile file;
    file.Add(LinePath(0, 2000, 6000, 2000), Pen(0, 1));
    for (const int depth : {1, 24}) {
        auto target = depth == 1 ? std::unique_ptr<MDC>(MakeSheet<MDCAGE>(kWidth, kHeight, 1))
                                 : MakeSheet<MDCGDI>(kWidth, kHeight, 24);
        _tagRenderParams params = WholePage(kWidth, kHeight, depth);
        params.window = {1000, 1000, 3000, 3000};
        params.pageRect = {0, 0, 200, 200};
        // The window of 2000 units on 200 pixels makes 10 units a pixel. The negative origin moves
        // the page right by 50 and down by 20, so the line at y 2000 lands on row 100 + 20 = 120
        // and spans columns 50 to 250.
        params.origin = {-50, -20};
        file.Render(params, *target);
        EXPECT_TRUE(IsInked(*target, 52, 120));
        EXPECT_TRUE(IsInked(*target, 247, 120));
        // A few columns beside the window stay unchecked, as ink may spill slightly over its
        // edges.
        EXPECT_EQ(CountInked(*target, {0, 0, 47, kHeight}) + CountInked(*target, {254, 0, kWidth, kHeight}), 0);

        const std::vector<uint8_t> before = BitsOf(*target);
        // First a window without width, then one with a bound that isn't a number. Both must leave
        // the bytes as they were.
        params.window = {1000, 1000, 1000, 3000};
        file.Render(params, *target);
        params.window = {NAN, 1000, 3000, 3000};
        file.Render(params, *target);
        EXPECT_TRUE(BitsOf(*target) == before) << "an empty window draws nothing";
    }
}

// Each node carries its own window: 800 to 1600 units are columns 100 to 200, and 3200 is column
// 400.
TEST(Rendering, PathsAndTextsShowInTheirOwnWindowOnly) {
    HandMadeFile file;
    file.Write("MMMMMMMM", 0, 3800, 800).window = {800, 0, 1600, 4000};
    file.Add(LinePath(0, 2000, 6000, 2000), Pen(0, 1)).window = {800, 0, 1600, 4000};
    file.Add(BoxPath(2400, 400, 4000, 1200), Pen(0, 0), kPlotFill).window = {3200, 0, 6000, 4000};
    for (const int depth : {1, 24}) {
        const auto target =
            depth == 1 ? std::unique_ptr<MDC>(Draw<MDCAGE>(file, 1)) : std::unique_ptr<MDC>(Draw<MDCGDI>(file, 24));
        // The box itself starts at column 300, so 390 is within the box but outside its window,
        // and 410 is within both.
        for (const auto& [x, y, inked] : {std::tuple{95, 250, false},
                                          {105, 250, true},
                                          {195, 250, true},
                                          {205, 250, false},
                                          {390, 100, false},
                                          {410, 100, true}})
            EXPECT_EQ(IsInked(*target, x, y), inked) << depth << " bits, " << x;
        // The line is at row 250 and the box ends at row 150, so ink from row 380 on comes from
        // the text alone.
        EXPECT_GT(CountInked(*target, {100, 380, 200, kHeight}), 100);
        EXPECT_EQ(CountInked(*target, {0, 380, 99, kHeight}) + CountInked(*target, {202, 380, kWidth, kHeight}), 0);
    }
}

// The lines are the same in both files, and one file cuts them by a window. Cutting must not shift
// the steps of a slanted line, so the pixels inside have to agree exactly.
TEST(Rendering, WindowsDontChangeThinLines) {
    HandMadeFile plain, windowed;
    for (int i = 0; i < 40; ++i) {
        const auto at = static_cast<float>(100 * i);
        plain.Add(LinePath(0, at, 6000, 4000 - at), Pen(0, 0.1f));
        windowed.Add(LinePath(0, at, 6000, 4000 - at), Pen(0, 0.1f)).window = {400, 0, 5600, 4000};
    }
    const auto check = [](const MDC& whole, const MDC& cut) {
        int wrong = 0;
        // The window covers columns 50 to 700. Five columns at either edge are spared, where the
        // cut ends of the lines may differ.
        for (int y = 0; y < kHeight; ++y)
            for (int x = 55; x < 695; ++x) wrong += IsInked(whole, x, y) != IsInked(cut, x, y);
        EXPECT_EQ(wrong, 0);
        EXPECT_EQ(CountInked(cut, {0, 0, 45, kHeight}), 0);
    };
    check(*Draw<MDCAGE>(plain, 1), *Draw<MDCAGE>(windowed, 1));
    check(*Draw<MDCGDI>(plain, 24), *Draw<MDCGDI>(windowed, 24));
}

TEST(Rendering, TextsLieWhereTheLinesLie) {
    // A thumbnail: here the engine's transform is coarse.
    HandMadeFile file;
    // At 40000 / 600, about 67 units a pixel, the line lies on row 450 and the text's y, 31500, at
    // 472.5.
    file.Add(LinePath(0, 30000, 40000, 30000), Pen(0, 0));
    PlotTextNode& text = file.Write("\x97\x97\x97", 0, 31500, 6000);
    // In the ANSI character set 0x97 is an em dash, a level bar that can be held against the line.
    text.font.charSet = 0;
    auto target = MakeSheet<MDCAGE>(600, 500, 1);
    _tagRenderParams params;
    params.window = {0, 0, 40000, 33000};
    params.pageRect = {0, 0, 600, 495};
    file.Render(params, *target);
    int rows = 0;  // with ink at the left, from the dashes' middle to the line
    // Column 40 is about 2667 units in, so it crosses the first dash and the line.
    for (int y = 0; y < 500; ++y) rows += IsInked(*target, 40, y);
    EXPECT_GT(rows, 1);
    EXPECT_LE(rows, 12);
}

// A white fill covers the black one, unless the pen table turns white into black. A white outline,
// drawn here on blank paper, shows as ink.
TEST(Rendering, WhiteAreasHideWhatLiesBeneath) {
    struct Case { bool whiteAsBlack; PlotOperation operation; bool inked; };
    for (const Case& c : {Case{false, kPlotFill, false}, {true, kPlotFill, true}, {false, kPlotStroke, true}}) {
        HandMadeFile file;
        if (c.operation == kPlotFill) file.Add(BoxPath(0, 0, 4000, 4000), Pen(0, 0), kPlotFill);
        file.Add(BoxPath(1000, 1000, 3000, 3000), Pen(0xFFFFFF, 2), c.operation);
        _tagStructPenSet penSet;
        CreateEmptyPenTable(penSet).whiteAsBlack = c.whiteAsBlack;
        // Column 125 is the left edge of the inner box, 1000 / 8, so the probe meets the fill as
        // well as the outline.
        EXPECT_EQ(IsInked(*Draw<MDCAGE>(file, 1, &penSet), 125, 200), c.inked);
    }
}

// Damaged files hold anything; what can be drawn is drawn.
/// On this sheet a dot of the pattern is a pixel.
TEST(Rendering, FillsRepeatThePatternOfTheDrawing) {
    // Dots are 0 for no ink or the number of an ink counted from 1. The first value of an ink is
    // its pen.
    const PlotFillPattern pattern{3, 2, {1, 0, 2, 0, 1, 0}, {{1, Rgb(255, 0, 0)}, {2, Rgb(0, 0, 255)}}};
    for (const bool opaque : {false, true})
        for (const bool isSecondDrawn : {true, false}) {
            SCOPED_TRACE(testing::Message() << (opaque ? "opaque" : "") << (isSecondDrawn ? "" : ", one pen"));
            HandMadeFile file;
            // Green covers pixels 100 to 200 and the pattern 50 to 150, so the pattern lies partly
            // on paper and partly on green.
            file.Add(BoxPath(800, 800, 1600, 1600), Pen(Rgb(0, 255, 0), 0.25f), kPlotFill);
            PlotPathAttributes area = Pen(0, 0.25f);
            PlotFillPattern own = pattern;
            own.opaque = opaque;
            area.pattern = file.AddPattern(own);
            area.hatchAnchorX = area.hatchAnchorY = 84;  // within pixel 10
            file.Add(BoxPath(400, 400, 1200, 1200), area, kPlotFill);
            _tagStructPenSet pens;
            // The second ink uses pen 2, so switching that pen off must remove its dots and leave
            // the first ink's.
            CreateEmptyPenTable(pens).pens[2].drawn = isSecondDrawn;
            const auto colours = Draw<MDCGDI>(file, 24, &pens);
            const auto dots = Draw<MDCAGE>(file, 1, &pens);
            // Six by six pixels hold the 3 x 2 pattern several times, once on the paper and once
            // on the green.
            for (const auto& [from, beneath] : {std::pair{60, kWhite}, {110, Rgb(0, 255, 0)}})
                for (int y = from; y < from + 6; ++y)
                    for (int x = from; x < from + 6; ++x) {
                        // The anchor puts dot 0 at pixel 10, 10. For x = 61, y = 60 the index is
                        // 50 % 2 * 3 + 51 % 3 = 0, the first ink; for x = 60 it is 2, the second.
                        const uint8_t ink = pattern.dots[static_cast<size_t>((y - 10) % 2 * 3 + (x - 10) % 3)];
                        const bool inked = ink == 1 || (ink == 2 && isSecondDrawn);
                        const DeviceBitmap& bitmap = *colours->GetCurrentBitmap();
                        // A dot without ink, or with the ink of a pen that isn't drawn, is white
                        // if the pattern is opaque and otherwise shows what lies beneath. The
                        // index is evaluated for inked dots alone, so ink - 1 can't fall below 0.
                        EXPECT_EQ(bitmap.ColorOf(bitmap.GetPixelValue(x, y)), inked
                                                                                  ? pattern.inks[ink - size_t{1}].colour
                                                                              : opaque ? kWhite
                                                                                       : beneath);
                        // On one bit the green beneath counts as ink, so it shows through a
                        // pattern that isn't opaque.
                        EXPECT_EQ(IsInked(*dots, x, y), inked || (!opaque && beneath != kWhite));
                    }
        }
}

/// Printer drivers fill shapes so: XOR of the whole box, a black mask, XOR again.
TEST(Rendering, AreasJoinWhatLiesBeneathByTheirOperation) {
    // Outside the mask the two XORs cancel: white becomes cyan under red and white again. Inside
    // it the mask leaves black, and black XOR red is red.
    constexpr int kXor = 90, kMask = 160;
    for (const bool patterned : {false, true}) {
        SCOPED_TRACE(patterned);
        HandMadeFile file;
        file.Add(BoxPath(800, 800, 1600, 1600), Pen(Rgb(0, 255, 0), 0.25f), kPlotFill);
        PlotPathAttributes area = Pen(Rgb(255, 0, 0), 0), mask = Pen(0, 0);
        // Every other dot is white as the pattern is opaque; in the mask black XOR white is white,
        // which gives the stripes counted below.
        if (patterned) area.pattern = file.AddPattern({2, 1, {1, 0}, {{1, Rgb(255, 0, 0)}}, true});
        area.mergeFlag = mask.mergeFlag = 1, area.mergeMode = kXor, mask.mergeMode = kMask;
        file.Add(BoxPath(400, 400, 2000, 2000), area, kPlotFill);
        file.Add(BoxPath(1000, 1000, 1800, 1800), mask, kPlotFill);
        file.Add(BoxPath(400, 400, 2000, 2000), area, kPlotFill);
        PlotPathAttributes darkens = Pen(Rgb(255, 0, 0), 0);
        darkens.mergeFlag = 1, darkens.mergeMode = 168;
        // Red joined with green by this mode shares no channel with it, so black is left at pixel
        // 106.
        file.Add(BoxPath(800, 800, 900, 900), darkens, kPlotFill);
        PlotPathAttributes inverts = Pen(0, 4);
        inverts.mergeFlag = 1, inverts.mergeMode = kXor;
        file.Add(BoxPath(1900, 700, 1950, 750), inverts, kPlotFill);
        // Uses the very attributes of the area before it. Being an outline, it still has to be
        // stroked with its own width of 4 mm.
        file.Add(LinePath(1800, 500, 1950, 500), inverts);
        const auto colours = Draw<MDCGDI>(file, 24);
        const auto dots = Draw<MDCAGE>(file, 1);
        const auto colourAt = [&](int x, int y) {
            const DeviceBitmap& bitmap = *colours->GetCurrentBitmap();
            return bitmap.ColorOf(bitmap.GetPixelValue(x, y));
        };
        EXPECT_EQ(colourAt(60, 60), kWhite);
        // Pixel 115 is on the green and in the area, but before the mask, which starts at 125, so
        // the green has to come back.
        EXPECT_EQ(colourAt(115, 115), Rgb(0, 255, 0));
        EXPECT_EQ(colourAt(106, 106), kBlack) << "red on green";
        int red = 0, white = 0;
        // Twenty pixels within the mask: all red for the plain area, ten red and ten white for the
        // pattern of two dots.
        for (int x = 150; x < 170; ++x) {
            red += colourAt(x, 180) == Rgb(255, 0, 0);
            white += colourAt(x, 180) == kWhite;
        }
        EXPECT_EQ(red, patterned ? 10 : 20);
        EXPECT_EQ(white, 20 - red);
        EXPECT_FALSE(IsInked(*dots, 60, 60));
        EXPECT_TRUE(IsInked(*dots, 235, 62)) << "a line behind an area of the same pen";
        // The one-bit sheet has ink just where the other one is red.
        EXPECT_EQ(CountInked(*dots, {150, 180, 170, 181}), red);
    }
}

// Feeds huge, infinite and NaN values into strokes, fills, clips, texts, pictures and shades.
// These nodes are white where they have a colour, so the black line added last must show, whatever
// became of them.
TEST(Rendering, DamagedNodesDontSpoilTheSheet) {
    HandMadeFile file;
    for (const float far : {1e6f, 1e9f, 3e30f, INFINITY, NAN}) {
        const PlotBox everywhere = {-far, -far, far, far};
        for (const PlotOperation operation : {kPlotStroke, kPlotFill, kPlotClip}) {
            PlotPathAttributes pen = Pen(0xFFFFFF, far);
            file.Add(BoxPath(-far, -far, far, far), pen, operation).box = everywhere;
            pen.width = 1, pen.hasLineType = 1, pen.lineType = 5, pen.patternLength = far;
            pen.fillType = kFillHatch, pen.fillSpacing = far, pen.fillAngle = far, pen.hatchAnchorX = far;
            // Also puts the huge value into the pattern length, the hatch spacing, its angle and
            // its anchor, where steps and counts are derived from it.
            file.Add(LinePath(-far, 100, far, 200), pen, operation).box = everywhere;
        }
        // The last operation of the loop was a clip; ending it keeps the nodes below from being
        // cut by it.
        file.EndClip();
        PlotTextNode& text = file.Write("far", INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN);
        text.characterExtra = INT32_MIN;
        text.colour = 0xFFFFFF;
        text.box = everywhere;
        PlotImageNode& image = file.Page().AddImage(MakePhoto(3, 2));
        image.destination = image.box = everywhere;
        // White pixels, so a picture stretched over the whole sheet leaves no ink.
        image.image->bits.assign(image.image->bits.size(), 0xFF);
        const PlotVertex corners[] = {{0xFFFFFF, -far, -far}, {0xFFFFFF, far, 0}, {0xFFFFFF, 0, far}};
        for (const int shape : {PlotShadedNode::kTriangle, PlotShadedNode::kLineStrip})
            file.Page().AddShaded(shape, corners)->box = everywhere;
        // Redefines the type that the lines of the next round use, with a count of 20 and just
        // three lengths given.
        file.Page().AddLineType({5, 20, {far, -far, far}});
    }
    auto cut = std::make_shared<_tagPlotImage>(*MakePhoto(30, 30));
    // A picture of 30 x 30 has a stride of 92 and needs 2760 bytes; 50 don't even fill its first
    // row.
    cut->bits.resize(50);
    PlotImageNode& image = file.Page().AddImage(cut);
    image.destination = image.box = {0, 0, 6000, 4000};
    file.Add(LinePath(0, 2000, 6000, 2000), Pen(0, 1));
    for (const int depth : {1, 24}) {
        const auto target =
            depth == 1 ? std::unique_ptr<MDC>(Draw<MDCAGE>(file, 1)) : std::unique_ptr<MDC>(Draw<MDCGDI>(file, 24));
        // The line is 1 mm or 5 pixels wide around row 250, so row 249 lies well inside it.
        EXPECT_TRUE(IsInked(*target, 300, 249)) << depth;
    }
}
