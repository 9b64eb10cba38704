// Draws every kind of pen, dash, hatch and text on one sheet: dc_sheet [picture.png [bits per pixel]]

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include <QImage>

#include "platform/gdi/device_context.h"
#include "platform/text.h"

namespace {

// Leaves its font and black text selected, so whoever draws other text afterwards must select a
// font again.
void Caption(DeviceContext& dc, int x, int y, const std::string& text) {
    dc.SelectFont({.height = -11, .faceName = "Arial"});
    dc.SetTextColor(kBlack);
    dc.TextOut(x, y, ToUtf16(text));
}

// Draws with the pen the caller selected. The corners are a sharp, a blunt and a right angle,
// where joins differ most, and the open ends show the caps.
void Zigzag(DeviceContext& dc, int x, int y) {
    const IntPoint points[] = {{x, y + 40}, {x + 35, y}, {x + 45, y + 40}, {x + 90, y + 40}, {x + 90, y + 5}};
    dc.Polyline(points);
}

void PensAndJoins(DeviceContext& dc, int y) {
    // Each array of names follows the order of the array before it; a change in one needs the same
    // in the other.
    const PenCap caps[] = {PenCap::Round, PenCap::Square, PenCap::Flat};
    const char* capNames[] = {"round", "square", "flat"};
    const PenJoin joins[] = {PenJoin::Round, PenJoin::Bevel, PenJoin::Miter};
    const char* joinNames[] = {"round", "bevel", "miter"};
    // Nine columns for all pairs: i / 3 picks the cap and i % 3 the join. Column 5 is square with
    // miter, at x = 645.
    for (int i = 0; i < 9; ++i) {
        const int x = 20 + i * 125;
        dc.SelectPen(
            {.width = 14, .cap = caps[i / 3], .join = joins[i % 3], .ink = DeviceBrush::Solid(Rgb(40, 90, 200))});
        Zigzag(dc, x, y + 24);
        // A thin white line over the same points shows the true path inside the wide stroke, and
        // so how far caps and joins reach beyond it.
        dc.SelectPen(DevicePen::Create(PenStyle::Solid, 0, kWhite));
        Zigzag(dc, x, y + 24);
        Caption(dc, x, y, std::string("cap ") + capNames[i / 3] + ", join " + joinNames[i % 3]);
    }
}

void Widths(DeviceContext& dc, int y) {
    Caption(dc, 20, y, "widths 0 to 9; a fan of thin and of 2 pixel lines; a thin and a wide arc; dots");
    // Every width is drawn level and slanting, 12 pixels apart, so that even the width of 9 leaves
    // a gap between the level lines.
    for (int width = 0; width < 10; ++width) {
        dc.SelectPen({.width = width, .cap = PenCap::Flat});
        dc.MoveTo(20, y + 24 + width * 12);
        dc.LineTo(180, y + 24 + width * 12);
        dc.MoveTo(190 + width * 12, y + 24);
        dc.LineTo(230 + width * 12, y + 140);
    }
    // Two fans of 36 rays, one every 10 degrees. The centres are 130 apart and the radius is 60,
    // so they don't touch.
    for (int width : {0, 2})
        for (int angle = 0; angle < 360; angle += 10) {
            const int x = width ? 540 : 410, radius = 60;
            dc.SelectPen({.width = width});
            dc.MoveTo(x, y + 84);
            // The factor turns degrees into radians. Rounding keeps the ends on the circle: at 30
            // degrees 51.96 becomes 52, where cutting off would give 51. As y grows downwards, the
            // angles run clockwise.
            dc.LineTo(x + int(std::lround(radius * std::cos(angle * 0.0174533))),
                      y + 84 + int(std::lround(radius * std::sin(angle * 0.0174533))));
        }
    // The step of 13 per width puts the boxes at 620, 633 and 737: the two thin arcs overlap, the
    // wide one stands apart.
    for (int width : {0, 1, 9}) {
        const int x = 620 + width * 13;
        dc.SelectPen({.width = width, .cap = PenCap::Flat, .ink = DeviceBrush::Solid(Rgb(200, 0, 0))});
        // Start and end are the same for all three, right and bottom. Clockwise that is a quarter,
        // the other way round three quarters.
        dc.SetArcDirection(width == 1 ? ArcDirection::Clockwise : ArcDirection::CounterClockwise);
        // Starts where the arc starts, as ArcTo first draws a line from the current position to
        // that point.
        dc.MoveTo(x + 90, y + 84);
        dc.ArcTo({x, y + 34, x + 90, y + 134}, {x + 90.0, y + 84.0}, {x + 45.0, y + 134.0});
    }
    for (int i = 0; i < 6; ++i) {
        // Lines without length, so only the caps can be seen: dots of 2, 6, 10, 14, 18 and 22
        // pixels, round and square by turns.
        dc.SelectPen({.width = 4 * i + 2, .cap = i % 2 ? PenCap::Square : PenCap::Round});
        dc.MoveTo(870 + i * 30, y + 60);
        dc.LineTo(870 + i * 30, y + 60);
    }
    dc.SelectPen({.width = 1});
    // Stays selected for all the closed figures below, the star included.
    dc.SelectBrush(DeviceBrush::Solid(Rgb(255, 230, 120)));
    dc.Rectangle({870, y + 90, 930, y + 130});
    dc.Ellipse({940, y + 90, 1000, y + 130});
    dc.SelectPen({.width = 5, .join = PenJoin::Miter});
    dc.Rectangle({1012, y + 92, 1070, y + 128});
    // The outline crosses itself, so the middle of the star shows which fill rule is at work.
    const IntPoint star[] = {{1110, y + 85}, {1132, y + 140}, {1080, y + 105}, {1140, y + 105}, {1088, y + 140}};
    dc.SelectPen({.width = 1});
    dc.Polygon(star);
}

void Dashes(DeviceContext& dc, int y) {
    // Indexed by the value of the style, so the order must match the enumeration. The empty
    // entries only hold places, to keep the last caption at index 7.
    const char* names[] = {"solid", "dash", "dot", "dash dot", "dash dot dot", "", "", "user 30 8 0 8"};
    int column = 0;
    for (PenStyle style : {PenStyle::Dash, PenStyle::Dot, PenStyle::DashDot, PenStyle::DashDotDot, PenStyle::User}) {
        const int x = 20 + column++ * 230;
        Caption(dc, x, y, names[int(style)]);
        int row = 0;
        for (int width : {0, 3, 8}) {
            for (PenCap cap : {PenCap::Flat, PenCap::Round}) {
                // The dash of length 0 tests the caps: a round cap makes a dot of it, while a flat
                // one adds nothing to be seen.
                dc.SelectPen({.style = style, .width = width, .cap = cap, .dashes = {30, 8, 0, 8}});
                dc.MoveTo(x + 5, y + 26 + row * 13);
                // The row advances here, after both ends of the line have used it: six rows per
                // style, 13 pixels apart.
                dc.LineTo(x + 120, y + 26 + row++ * 13);
            }
        }
        dc.SelectPen({.style = style, .width = 3, .cap = PenCap::Flat, .dashes = {12, 4}});
        // Outlines only; the yellow brush left by Widths would otherwise fill them.
        dc.SelectBrush(DeviceBrush::Null());
        dc.Ellipse({x + 135, y + 20, x + 205, y + 90});
        dc.SelectPen({.style = style, .width = 0, .dashes = {12, 4}});
        dc.Rectangle({x + 150, y + 35, x + 190, y + 75});
    }
}

void Hatches(DeviceContext& dc, int y) {
    Caption(dc, 20, y, "hatches, a pattern, a patterned pen, a clip path, raster operations 1 to 16");
    dc.SelectPen(DevicePen::Create(PenStyle::Solid, 1, kBlack));
    // The gaps between hatch lines then show the sheet and not a background colour.
    dc.SetBkTransparent(true);
    for (int i = 0; i < 6; ++i) {
        dc.SelectBrush(DeviceBrush::Hatch(HatchStyle(i), Rgb(0, 120, 0)));
        dc.Rectangle({20 + i * 60, y + 24, 70 + i * 60, y + 84});
    }
    std::array<uint8_t, 128> grey;
    // Four bytes of 0x11 and four of 0x44 by turns. In both one bit in four is set, but shifted by
    // two places, which gives an even grey.
    for (size_t i = 0; i < grey.size(); ++i) grey[i] = i / 4 % 2 ? 0x44 : 0x11;
    const DeviceBrush pattern = DeviceBrush::Pattern(grey);
    dc.SelectBrush(pattern);
    dc.Ellipse({380, y + 24, 440, y + 84});
    // The same pattern as ink, to compare a patterned stroke with the patterned fill beside it.
    dc.SelectPen({.width = 16, .ink = pattern});
    dc.MoveTo(460, y + 74);
    dc.LineTo(520, y + 34);

    // The clip region set below must not outlast the word; RestoreDC takes it away again, with the
    // font and pen chosen meanwhile.
    const int state = dc.SaveDC();
    // Until EndPath the text goes into the path and isn't drawn on the sheet.
    dc.BeginPath();
    dc.SelectFont({.height = 80, .weight = 700, .faceName = "Times New Roman"});
    dc.TextOut(540, y + 14, u"Clip");
    dc.EndPath();
    dc.SelectClipPath(CombineMode::Copy);
    // A row of slanting lines from blue to red, wider than the word. Only what falls inside the
    // letters appears.
    for (int i = 0; i < 40; ++i) {
        dc.SelectPen({.width = 3, .ink = DeviceBrush::Solid(Rgb(i * 6, 80, 255 - i * 6))});
        dc.MoveTo(530 + i * 5, y + 10);
        dc.LineTo(510 + i * 5, y + 100);
    }
    dc.RestoreDC(state);

    // The orange boxes must be there first, since raster operations combine with what lies
    // beneath. The blue ones overlap them down to y + 54 and then lie on bare sheet, so each
    // operation shows on two grounds.
    for (int i = 0; i < 16; ++i) dc.FillSolidRect({740 + i * 26, y + 24, 762 + i * 26, y + 54}, Rgb(255, 160, 0));
    // Without an outline, which would be combined as well and blur the comparison.
    dc.SelectPen(DevicePen::Null());
    dc.SelectBrush(DeviceBrush::Solid(Rgb(0, 100, 255)));
    for (int i = 0; i < 16; ++i) {
        dc.SetROP2(i + 1);
        dc.Rectangle({742 + i * 26, y + 40, 761 + i * 26, y + 84});
    }
    // Otherwise the last of the 16 operations would apply to everything drawn later.
    dc.SetROP2(kRop2CopyPen);
}

void Texts(DeviceContext& dc, int y) {
    dc.SetBkTransparent(true);
    dc.SetTextAlign(TextAlign::BaselineLeft);
    // Angles are in tenths of a degree, so this makes twelve texts 30 degrees apart. All turn
    // about one baseline point, and the leading blanks keep the words clear of the crowded centre.
    for (int angle = 0; angle < 3600; angle += 300) {
        dc.SelectFont({.height = 18, .escapement = angle, .faceName = "Arial"});
        dc.SetTextColor(angle == 0 ? Rgb(200, 0, 0) : kBlack);
        dc.TextOut(140, y + 125, u"      Angle " + ToUtf16(std::to_string(angle / 10)));
    }
    // The samples and the later captions count on the top left corner as their origin.
    dc.SetTextAlign(TextAlign::TopLeft);
    dc.SetTextColor(kBlack);
    struct Sample { LogFont font; const char16_t* text; };
    // A positive height is that of the whole cell, a negative one that of the letters' em, so the
    // first two differ in size though both say 24.
    const Sample samples[] = {
        {{.height = 24, .faceName = "Arial"}, u"Arial cell 24: Hamburgefönstiv Ø ± °"},
        {{.height = -24, .faceName = "Arial"}, u"Arial em 24: Hamburgefönstiv"},
        {{.height = 24, .width = 16, .faceName = "Arial"}, u"Arial width 16"},
        {{.height = 24, .width = 6, .faceName = "Arial"}, u"Arial width 6: Hamburgefönstiv"},
        {{.height = 24, .weight = 700, .italic = true, .underline = true, .faceName = "Times New Roman"},
         u"Times bold italic underlined"},
        {{.height = 24, .strikeOut = true, .faceName = "Courier New"}, u"Courier New struck out"},
        {{.height = 24, .charSet = 134, .faceName = "SimSun"}, u"SimSun 图纸 比例 1:100 设计"},
        {{.height = 24, .weight = 700, .charSet = 134, .faceName = "SimHei"}, u"SimHei 图纸 比例 bold"},
        {{.height = 24, .faceName = "No Such Face"}, u"Unknown face with Ω Ж 図 and ⌀"},
        {{.height = 12, .faceName = "Arial"},
         u"Small text of 12 pixels: The quick brown fox jumps over the lazy dog 0123456789"},
    };
    int line = 0;
    for (const Sample& sample : samples) {
        dc.SelectFont(sample.font);
        // Two columns of five: sample 7 stands at x = 750, top = y + 102.
        const int x = 300 + line / 5 * 450, top = y + 10 + line % 5 * 46;
        // Measured with the font just selected. The frame shows whether the measured size agrees
        // with the text drawn.
        const IntSize size = dc.GetTextExtent(sample.text);
        dc.FrameRect({x, top, x + size.cx, top + size.cy}, DeviceBrush::Solid(Rgb(180, 210, 255)));
        dc.TextOut(x, top, sample.text);
        ++line;
    }
    dc.SelectFont({.height = 30, .charSet = kSymbolCharSet, .faceName = "Symbol"});
    // Byte text, unlike the samples: which characters appear depends on the char set of the font.
    dc.TextOut(300, y + 236, std::string_view("abcDW\xB0\xB1"));
    dc.SelectFont({.height = 30, .charSet = 204, .faceName = "Arial"});
    dc.TextOut(470, y + 236, std::string_view("\xCF\xEB\xE0\xED 1251"));
    dc.SetTextCharacterExtra(10);
    dc.TextOut(640, y + 236, u"Extra 10");
    dc.SetTextCharacterExtra(0);
}

// Uses the upper 320 rows of the sheet as its picture, so those must be drawn before. 600 by 320
// shrinks to 150 by 80, a quarter each way.
void Blits(DeviceContext& dc, int y) {
    Caption(
        dc, 20, y,
        "the sheet's top: halftone 1:4, picked 1:4, through 1 bit, through 1 bit halftoned, mirrored, inverted, white transparent");
    Result<DeviceContext> top = CreateBitmapContext({.width = 600, .height = 320, .bitsPerPixel = 24});
    Result<DeviceContext> bits = CreateBitmapContext({.width = 600, .height = 320, .bitsPerPixel = 1});
    Result<DeviceContext> dots = CreateBitmapContext({.width = 150, .height = 80, .bitsPerPixel = 1});
    // Without its helper bitmaps only the caption of this row appears; the rest of the sheet is
    // still of use.
    if (!top || !bits || !dots) return;
    top.Value().BitBlt(0, 0, 600, 320, &dc, 0, 0, kSrcCopy);
    bits.Value().BitBlt(0, 0, 600, 320, &dc, 0, 0, kSrcCopy);
    dots.Value().SetStretchBltMode(StretchMode::Halftone);
    // Shrinks and reduces to 1 bit in one step, whereas the copy above first loses its greys and
    // is shrunk later.
    dots.Value().StretchBlt(0, 0, 150, 80, &dc, 0, 0, 600, 320, kSrcCopy);
    dc.SetStretchBltMode(StretchMode::Halftone);
    dc.StretchBlt(20, y + 20, 150, 80, &top.Value(), 0, 0, 600, 320, kSrcCopy);
    dc.SetStretchBltMode(StretchMode::ColorOnColor);
    dc.StretchBlt(180, y + 20, 150, 80, &top.Value(), 0, 0, 600, 320, kSrcCopy);
    dc.SetStretchBltMode(StretchMode::Halftone);
    dc.StretchBlt(340, y + 20, 150, 80, &bits.Value(), 0, 0, 600, 320, kSrcCopy);
    dc.BitBlt(500, y + 20, 150, 80, &dots.Value(), 0, 0, kSrcCopy);
    // A negative width mirrors and counts leftwards from 810, so the picture covers 660 to 810.
    dc.StretchBlt(810, y + 20, -150, 80, &top.Value(), 0, 0, 600, 320, kSrcCopy);
    dc.StretchBlt(820, y + 20, 150, 80, &top.Value(), 0, 0, 600, 320, kNotSrcCopy);
    // A coloured ground, to show where the white pixels of the next copy are left out.
    dc.FillSolidRect({980, y + 20, 1130, y + 100}, Rgb(255, 255, 160));
    // Picks pixels instead of mixing them; mixed edges would no longer be exactly white and would
    // not be left out.
    dc.SetStretchBltMode(StretchMode::ColorOnColor);
    dc.TransparentBlt(980, y + 20, 150, 80, &top.Value(), 0, 0, 600, 320, kWhite);
}

}  // namespace

int main(int argc, char** argv) {
    const std::string path = argc > 1 ? argv[1] : "dc_sheet.png";
    Result<DeviceContext> sheet =
        CreateBitmapContext({.width = 1200, .height = 900, .bitsPerPixel = argc > 2 ? std::atoi(argv[2]) : 24});
    if (!sheet) {
        std::fprintf(stderr, "%s\n", sheet.Failure().text.c_str());
        return 1;
    }
    DeviceContext& dc = sheet.Value();
    dc.SetBkTransparent(true);
    // Each part gets the top of its own band. Blits must be last, as it copies what the first ones
    // drew.
    PensAndJoins(dc, 10);
    Widths(dc, 100);
    Dashes(dc, 260);
    Hatches(dc, 380);
    Texts(dc, 490);
    Blits(dc, 790);

    const DeviceBitmap& bitmap = *dc.GetCurrentBitmap();
    QImage image(bitmap.Width(), bitmap.Height(), QImage::Format_RGB32);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x) {
            // The raw value depends on the depth of the sheet, so the bitmap turns it into a
            // colour; thus every depth can be saved as a 32 bit image.
            const ColorRef color = bitmap.ColorOf(bitmap.GetPixelValue(x, y));
            image.setPixel(x, y, qRgb(RedOf(color), GreenOf(color), BlueOf(color)));
        }
    // The ending of the path decides the picture format, and a failed save shows in the exit
    // status.
    return image.save(QString::fromStdString(path)) ? 0 : 1;
}
