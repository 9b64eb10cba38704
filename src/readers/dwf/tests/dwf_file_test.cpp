/*
 * Writes small packages and bare W2D streams into temporary folders, loads them and compares the
 * page with the expected text or boxes. Draw puts objects into a package of one sheet, and
 * Describe turns the resulting nodes into lines of text; tests that need another paper, matrix or
 * resource build their own package. The expected numbers rest on 1016 plot units to an inch, which
 * is 40 to a millimetre, with y upwards on the paper coming out negative. The last tests load
 * files that are foreign, cut short or changed.
 */
#include <QImage>

#include <cmath>
#include <fstream>

#include "kits/tiff_writer.h"
#include "readers/dwf/custom_stamps.h"
#include "readers/dwf/extents_pass.h"
#include "readers/dwf/group3x.h"
#include "readers/dwf/tests/packages.h"

namespace {

using namespace std::string_literals;

std::string Text(const PlotBox& box) { return Format("%g,%g %g,%g", box.x1, box.y1, box.x2, box.y2); }

/// Every node as a line: kind, colour, what is special, points.
std::string Describe(const _tagPlotPage& page) {
    std::string text;
    for (_tagPlotNode* node = page.firstNode; node; node = node->next) {
        if (const PlotPathNode* path = AsPath(node)) {
            const PlotPathAttributes& a = *path->attributes;
            text += path->operation == kPlotStroke ? "line" : path->operation == kPlotFill ? "area" : "clip";
            if (path->operation != kPlotClip) text += Format(" %06X", a.colour);
            if (path->operation == kPlotStroke) text += Format(" %.3g mm", a.width);
            if (a.hasLineType) text += Format(" type %d/%g", a.lineType, a.patternLength);
            // Fill type 1 and, below, merge mode 252 are what a plain object has. They are left
            // out, so an expected text names only what its case changes.
            if (path->operation == kPlotFill && a.fillType != 1)
                text += Format(" hatch %d/%g/%g", a.fillType, a.fillSpacing, a.fillAngle);
            if (a.mergeMode != 252) text += Format(" merge %d/%d", a.mergeMode, a.mergeFlag);
            PathWalker walker(path->Path());
            // Arcs are printed without their points. Other steps give their first point, rounded
            // to a tenth; rounding keeps the sign of a negated zero, which is why the expected
            // texts have "-0".
            for (PathStep step; walker.Next(step);) {
                if (step.command == PathCommand::CloseFigure) text += " closed";
                else if (step.command == PathCommand::ArcTo) text += " arc";
                else if (step.points)
                    text += Format(" %g,%g", std::round(step.Arg(0) * 10) / 10, std::round(step.Arg(1) * 10) / 10);
            }
        } else if (const PlotTextNode* words = AsText(node)) {
            text += Format("text %06X %d,%d height %d turn %d ", words->colour, words->x, words->y, words->font.height,
                           words->font.escapement) +
                    words->font.faceName + " " + ToUtf8(words->Characters());
        } else if (const PlotImageNode* image = AsImage(node)) {
            text += Format("image %dx%dx%d%s at ", image->image->width, image->image->height,
                           image->image->bitsPerPixel, image->opaque ? "" : " see-through") +
                    Text(image->destination);
        } else if (const PlotShadedNode* shaded = AsShaded(node)) {
            text += Format("shaded %d", shaded->shape);
            // The first component of a colour lies in the low byte, so 1,2,3 in a stream is
            // printed as 030201 and the 0,0,255 that Draw sets as FF0000.
            for (const PlotVertex& v : shaded->Vertices()) text += Format(" %06X@%g,%g", v.colour, v.x, v.y);
        }
        // A node of an unknown kind still leaves an empty line, so it can't go unnoticed in a
        // comparison.
        text += '\n';
    }
    return text;
}

/// A drawing in plot units on a sheet of 10 by 8 inches.
std::string Draw(const std::string& objects) {
    const Folder folder;
    // One drawing unit is 1/1016 inch, the same as one plot unit. Coordinates in the objects
    // therefore come back with the same numbers, and only y changes its sign.
    const std::string inches = "0.000984251968503937 0 0 0 0 0.000984251968503937 0 0 0 0 1 0 0 0 0 1";
    const LoadedSheet sheet(
        WritePackage(folder, "a.dwf",
                     {{.resources = {{"2d streaming graphics", Stream("(Color 0,0,255,255)" + objects), inches}}}}));
    // EXPECT, because ASSERT can't be used in a function that returns a value. A sheet that fails
    // to load is reported here and isn't mistaken for one on which nothing was drawn.
    EXPECT_TRUE(sheet.loaded) << sheet.file.Failure();
    return sheet.loaded ? Describe(sheet.Page()) : "";
}

// Each case is drawn on a sheet of its own, so no colour, pattern or clip is carried over to the
// next. Since the whole text is compared, a node too many fails as well as a missing one.
TEST(DwfFile, DrawsEveryObject) {
    struct Case { const char* name; std::string objects, drawn; };
    // In the clip case the box ends at x = 50 and the second line starts at 60, so IsInClip drops
    // it; the empty Viewport adds a clip node without points, and the same line is then drawn. In
    // the background case the same bytes stand on both sides of the Background, so only that can
    // turn 000000 into FFFFFF.
    for (
        const Case& c : {
            // A weight of 40 units is 40 / 1016 inch, or 1 mm. Three points stay open, while a
            // fourth that equals the first closes the figure. The line from 1,1 to 1,1 has no
            // length but is kept as a dot and isn't closed.
            Case{
                "lines close when they come back", "(LineWeight 40)P 3 0,0 9,0 9,9 P 4 0,0 9,0 9,9 0,0 L 1,1 1,1 ",
                "line FF0000 1 mm 0,-0 9,-0 9,-9\nline FF0000 1 mm 0,-0 9,-0 9,-9 0,-0 closed\nline FF0000 1 mm 1,-1 1,-1\n"},
            {"areas need three points", "FP 2 0,0 9,0 P 3 0,0 9,0 9,9 ", "area FF0000 0,-0 9,-0 9,-9 closed\n"},
            {"triangles", "T 4 0,0 9,0 9,9 0,9 ",
             "area FF0000 0,-0 9,-0 9,-9 closed\narea FF0000 9,-0 9,-9 0,-9 closed\n"},
            {"holes", "(Contour 2 3 3 0,0 9,0 9,9 1,1 2,1 2,2)",
             "area FF0000 0,-0 9,-0 9,-9 closed 1,-1 2,-1 2,-2 closed\n"},
            {"line patterns",
             "(LineWeight 40)(LineStyle (LinePatternScale 200))(LinePattern Dashed)L 0,0 9,0 (LineStyle (AdaptPatterns true) (LinePatternScale 0))L 0,0 9,0 ",
             "line FF0000 1 mm type 2/200 0,-0 9,-0\nline FF0000 1 mm type -2/101 0,-0 9,-0\n"},
            {"hatches",
             "(FillPattern 'Slant Left' (FillPatternScale 2))FP 3 0,0 9,0 9,9 (FillPattern Diamonds (FillPatternScale 0))P 3 0,0 9,0 9,9 "
             "(FillPattern Diamonds (FillPatternScale 1))P 3 0,0 9,0 9,9 ",
             "area FF0000 hatch 3/20.32/135 0,-0 9,-0 9,-9 closed\narea FF0000 0,-0 9,-0 9,-9 closed\n"
             "area FF0000 hatch 4/101.6/45 0,-0 9,-0 9,-9 closed\n"},
            {"overlap", "(LinesOverwrite merge)FP 3 0,0 9,0 9,9 (LinesOverwrite transparent)P 3 0,0 9,0 9,9 ",
             "area FF0000 merge 168/1 0,-0 9,-0 9,-9 closed\narea FF0000 merge 102/0 0,-0 9,-0 9,-9 closed\n"},
            {"what is hidden and what is transparent", "vL 0,0 9,0 V(Color 0,0,0,0)L 0,0 9,0 ", ""},
            {"shaded",
             "(Gouraud 3 0,0 255,0,0,255 9,0 0,255,0,255 9,9 0,0,255,255)(GourLine 2 0,0 255,0,0,255 9,0 1,2,3,255)",
             "shaded 3 0000FF@0,-0 00FF00@9,-0 FF0000@9,-9\nshaded 4 0000FF@0,-0 030201@9,-0\n"},
            {"clips", "(Viewport a (Contour 1 4 0,0 50,0 50,50 0,50))L 0,0 9,0 L 60,0 90,0 (Viewport)L 60,0 90,0 ",
             "clip 0,-0 50,-0 50,-50 0,-50 closed\nline FF0000 0.35 mm 0,-0 9,-0\nclip\nline FF0000 0.35 mm 60,-0 90,-0\n"},
            {"markers", "G 1 S 5 M 1 10,10 G 4 M 1 10,10 G 7 M 1 1,1 ",
             "line FF0000 0.132 mm 5,-10 15,-10 10,-5 10,-15\nline FF0000 0.132 mm 15,-10 arc\n"},
            {"a black background changes the colours with numbers",
             "c\x0Al:"s + std::string(15, '\0') + "(Background 0)c\x0Al:"s + std::string(15, '\0'),
             "line 000000 0.35 mm 58,-0 58,-0\nline FFFFFF 0.35 mm 116,-0 116,-0\n"},
        }) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(Draw(c.objects), c.drawn);
    }
}

TEST(DwfFile, EllipsesHaveAPointForEveryTwoDegrees) {
    // Each point is printed with one comma and nothing else in these lines has any, so counting
    // commas counts points.
    const auto points = [](const std::string& objects) { return std::ranges::count(Draw(objects), ','); };
    // 360 / 2 = 180 steps need 181 points, the last one back at the start.
    EXPECT_EQ(points("FR 500,500 100 "), 181);
    // Angles are parts of 65536 for a full turn, so 16384 is 90 degrees: 45 steps, 46 points.
    EXPECT_EQ(points("F(Circle 500,500 100 0,16384)"), 46 + 1);  // and the centre
    // 300 of 65536 is about 1.6 degrees, less than one step, and nothing is drawn.
    EXPECT_EQ(points("F(Circle 500,500 100 0,300)"), 0);
    EXPECT_EQ(points("R 500,500 1 "), 4);
    // The last number turns the ellipse by 90 degrees. Its arc starts at the end of the long axis,
    // which now points up to 500,600, and ends at that of the short axis, now at 450,500.
    const std::string quarter = Draw("(Ellipse 500,500 100,50 0,16384 16384)");
    EXPECT_NE(quarter.find(" 500,-600 "), quarter.npos) << quarter;
    EXPECT_TRUE(quarter.ends_with(" 450,-500\n")) << quarter;
}

TEST(DwfFile, TextsFillTheirBoxOrFollowTheirFont) {
    const std::string font = "(Font (Name 'Arial') (Height 100))";
    // The height comes out negative, which in a Windows font means the height of the characters
    // without the leading. Escapement counts tenths of a degree, so 16384 becomes 900. The string
    // in double quotes has four hex digits for each character.
    EXPECT_EQ(
        Draw(font + "(Text 500,500 'Ab')(Font (Rotation 16384))(Text 500,500 \"00C45B8B\")"),
        "text FF0000 500,-500 height -100 turn 0 Arial Ab\ntext FF0000 500,-500 height -100 turn 900 Arial \u00C4\u5B8B\n");
    const Folder folder;
    struct Case { const char* name; std::string objects; PlotBox box; int turn; };
    // With Bounds the box of the text is the given one, with y negated, and the turn follows from
    // the order of its corners: if the second lies above the first, the text runs upwards. Without
    // Bounds the alignment decides where 500 lies: in the middle of 433 to 567, or at the right
    // end of 366 to 500.
    for (const Case& c :
         {Case{
              "level", "(Text 500,500 'Width' (Bounds 500,500 1100,500 1100,700 500,700))", {500, -700, 1100, -500}, 0},
          {"upwards",
           "(Text 500,500 'Width' (Bounds 500,500 500,1100 300,1100 300,500))",
           {300, -1100, 500, -500},
           900},
          {"centred", "(TextHAlign Center)(Text 500,500 'AA')", {433, -590, 567, -479}, 0},
          {"to the right", "(TextHAlign Right)(Text 500,500 'AA')", {366, -590, 500, -479}, 0}}) {
        SCOPED_TRACE(c.name);
        const LoadedSheet sheet(
            WritePackage(folder, "a.dwf",
                         {{.paper = "units='in' width='2' height='2'",
                           .resources = {{"2d streaming graphics", Stream(font + c.objects),
                                          "0.000984251968503937 0 0 0 0 0.000984251968503937 0 0 0 0 1 0 0 0 0 1"}}}}));
        const PlotTextNode* const text = AsText(sheet.Page().firstNode);
        // Ends the test here, since the lines below would follow a null pointer.
        ASSERT_TRUE(text);
        EXPECT_EQ(text->font.escapement, c.turn);
        // Each side is a pointer to a member, so both boxes are read at the same side. The
        // tolerance of 4 units is 0.1 mm and leaves room for the measuring of letters.
        for (const auto side : {&PlotBox::x1, &PlotBox::y1, &PlotBox::x2, &PlotBox::y2})
            EXPECT_NEAR(text->box.*side, c.box.*side, 4) << Text(text->box);
    }
}

TEST(DwfFile, PicturesKeepTheirPlaceAndTheirTransparentParts) {
    // 2 x 2 pixels between (100, 100) and (300, 200).
    const auto image = [](int format, const std::string& rest) {
        // The second corner is relative to the first: 100 + 200 = 300 and 100 + 100 = 200.
        const std::string data = Little(static_cast<uint64_t>(format), 2) + Little(2, 2) + Little(2, 2) +
                                 Little(100, 4) + Little(100, 4) + Little(200, 4) + Little(100, 4) + Little(1, 4) +
                                 rest + "}";
        // The length in front counts everything behind it up to and including the brace. It is
        // taken from the data, so that a picture with too few pixels is still a well-formed
        // object.
        return "{" + Little(data.size(), 4) + data;
    };
    const std::string at = "at 100,-200 300,-100\n";
    // A count of 2, then two colours of four bytes, but the last byte is left off. Each case
    // appends it as the alpha of the second colour: FF keeps the picture opaque, 0 makes it
    // see-through.
    const std::string colours = "\2\1\2\3\xFF\xFF\xFF\xFF"s, clear = std::string(1, '\0');
    EXPECT_EQ(Draw(image(5, colours + '\xFF' + Little(4, 4) + "\0\1\1\0"s)), "image 2x2x8 " + at);
    EXPECT_EQ(Draw(image(5, colours + clear + Little(4, 4) + "\0\1\1\0"s)), "image 2x2x8 see-through " + at);
    EXPECT_EQ(Draw(image(6, Little(12, 4) + std::string(12, '\1'))), "image 2x2x24 " + at);
    // Four bytes for a pixel become three. An alpha of 1 isn't 0, so the picture stays opaque.
    EXPECT_EQ(Draw(image(7, Little(16, 4) + std::string(16, '\1'))), "image 2x2x24 " + at);
    EXPECT_EQ(Draw(image(2, colours + '\xFF' + Little(2, 4) + "\x80\x40")), "image 2x2x1 " + at);
    // 2 x 2 pixels of 3 bytes need 12, but only 3 are there. The picture is left out and the line
    // behind it must still be drawn, so a bad picture doesn't end the stream.
    EXPECT_EQ(Draw(image(6, Little(3, 4) + "\1\1\1") + "L 0,0 9,0 "), "line FF0000 0.35 mm 0,-0 9,-0\n")
        << "pixels are missing";
    EXPECT_EQ(Draw(image(8, Little(3, 4) + "\1\1\1") + "L 0,0 9,0 "), "line FF0000 0.35 mm 0,-0 9,-0\n")
        << "no JPEG file";
}

TEST(DwfFile, WholePictureFilesAreDrawnWithTheirColours) {
    const Folder folder;
    const auto image = [](int format, const std::string& colours, const std::string& data) {
        // One zero of 8 bytes stands for both coordinates of the first corner.
        const std::string body = Little(static_cast<uint64_t>(format), 2) + Little(8, 2) + Little(1, 2) + Little(0, 8) +
                                 Little(80, 4) + Little(10, 4) + Little(1, 4) + colours + Little(data.size(), 4) +
                                 data + "}";
        return Stream("{" + Little(body.size(), 4) + body);
    };
    const auto pixels = [&](const std::string& stream) {
        const LoadedSheet sheet(WritePackage(folder, "a.dwf", {{.resources = {{"2d streaming graphics", stream}}}}));
        PlotImageNode* const node = AsImage(sheet.Page().firstNode);
        // A picture that was left out gives a text that no case expects, instead of a null pointer
        // below.
        if (!node) return std::string("none");
        std::string text = node->opaque ? "opaque" : "see-through";
        const uint8_t* const bits = node->image->bits.data();
        // The first pixel is the top bit of the first byte and picks one of two palette entries.
        // Pictures with 24 bits have blue first in memory, so the bytes are printed backwards to
        // read as red, green, blue.
        if (node->image->bitsPerPixel == 1) text += Format(" %06X", node->image->palette[bits[0] >> 7]);
        else
            for (int i = 0; i < 2; ++i) text += Format(" %02X%02X%02X", bits[3 * i + 2], bits[3 * i + 1], bits[3 * i]);
        return text;
    };
    // A black line; colours are stored with blue in the low byte, so red is FF0000.
    const uint8_t black[] = {0x26, 0xA2, 0x80, 0x01, 0x00, 0x10};
    // The same packed line is stored with either meaning of zero. Both files must give the same
    // result, so the reader may not go by the stored bits alone.
    for (const uint16_t zeroIsBlack : {uint16_t{0}, uint16_t{1}}) {
        SCOPED_TRACE(zeroIsBlack);
        auto tiff = std::move(
            TiffWriter::Create(folder / "a.tif", {.width = 8, .height = 1, .photometric = zeroIsBlack}).Value());
        ASSERT_TRUE(tiff->WriteStrip(black));
        // The file has to be complete before it is read back below.
        ASSERT_TRUE(tiff->Finish());
        // The first colour is white with alpha 0, the second an opaque red. The black line must
        // take the second, and the clear first one makes the picture see-through.
        EXPECT_EQ(pixels(image(13, "\2\xFF\xFF\xFF"s + '\0' + "\xFF"s + std::string(2, '\0') + "\xFF",
                               ReadWholeFile(folder / "a.tif").Value())),
                  "see-through FF0000");
    }
    QImage png(8, 1, QImage::Format_ARGB32);
    png.fill(Qt::white);
    ASSERT_TRUE(png.save(QString::fromStdString(folder / "a.png")));
    // Opaque white comes out as FEFEFE, one step darker. FFFFFF is what a transparent pixel gets,
    // as the second picture shows, so white that should be seen can't be taken for it.
    EXPECT_EQ(pixels(image(12, "", ReadWholeFile(folder / "a.png").Value())), "opaque FEFEFE FEFEFE");
    png.setPixelColor(0, 0, Qt::transparent);
    ASSERT_TRUE(png.save(QString::fromStdString(folder / "a.png")));
    EXPECT_EQ(pixels(image(12, "", ReadWholeFile(folder / "a.png").Value())), "see-through FFFFFF FEFEFE");
}

TEST(Group3X, UnpacksItsThreeKindsOfRows) {
    const uint8_t data[] = {0x34, 0xDA, 0x34, 0x1A, 0x82, 0x55, 0x8B, 0x00};
    // Three rows of 16 pixels, 2 bytes each.
    std::vector<uint8_t> bits(6);
    EXPECT_TRUE(DecodeGroup3X(data, 16, 3, bits, 2));
    EXPECT_EQ(bits, (std::vector<uint8_t>{0x0F, 0xF0, 0x0F, 0xF1, 0x80, 0x01}));
    // With 3 of the 8 bytes the rows can't be completed, and the decoder must say so and not
    // return half a picture as a good one.
    EXPECT_FALSE(DecodeGroup3X(std::span(data).first(3), 16, 3, bits, 2));
}

TEST(DwfFile, EverySheetHasItsPaperAndItsDrawingInPlace) {
    const Folder folder;
    const std::string line = Stream("L 0,0 100,200 ");
    const std::string path =
        WritePackage(folder, "three.dwf",
                     {{.resources = {{"2d streaming graphics", line, "0.01 0 0 0 0 0.01 0 0 0 0 1 0 2 3 0 1"}}},
                      {.paper = "units='mm' width='841' height='594'",
                       .resources = {{"2d streaming graphics", line, "1 0 0 0 0 1 0 0 0 0 1 0 10 20 0 1"}}},
                      // Coordinates near the end of the range, with an offset to match; turned by a quarter.
                      {.resources = {{"2d streaming graphics", Stream("L 2000000000,1000000000 2000000100,1000000000 "),
                                      "0 0.01 0 0 -0.01 0 0 0 0 0 1 0 10000005 -19999999 0 1"},
                                     {"2d vector markup", line, "0.01 0 0 0 0 0.01 0 0 0 0 1 0 1 1 0 1"}}}});
    struct Case { PlotBox paper, drawn; };
    // Sheet 1: x from 0 to 100 times 0.01 plus 2 is 2 to 3 inches, or 2032 to 3048. Sheet 2 is in
    // millimetres: 10 to 110 times 40 is 400 to 4400. Sheet 3: x is 10000005 - 10000000 = 5 inches
    // and y is 20000000 - 19999999 = 1, up to 2; float has steps of 2 at that size, so the sum
    // needs double. Its box also takes in the markup, which starts at 1 inch.
    const Case cases[] = {{{0, 0, 10160, 8128}, {2032, -5080, 3048, -3048}},
                          {{0, 0, 33640, 23760}, {400, -8800, 4400, -800}},
                          {{0, 0, 10160, 8128}, {1016, -3048, 5080, -1016}}};
    for (int page = 0; page < 3; ++page) {
        SCOPED_TRACE(page);
        LoadedSheet sheet(path, page);
        ASSERT_TRUE(sheet.loaded) << sheet.file.Failure();
        EXPECT_EQ(sheet.params.pages, 3);
        _tagQueryPageParams query;
        sheet.file.QueryPage(query);
        // The paper is given with positive y while the drawing lies at negative y, so the two
        // boxes don't overlap by their numbers.
        for (const auto side : {&PlotBox::x1, &PlotBox::y1, &PlotBox::x2, &PlotBox::y2}) {
            EXPECT_NEAR(query.paper.*side, cases[page].paper.*side, 0.5);
            EXPECT_NEAR(query.extents.*side, cases[page].drawn.*side, 0.5) << Text(query.extents);
        }
    }
    // A sheet that isn't there fails, but the count of sheets is told all the same.
    const LoadedSheet missing(path, 5);
    EXPECT_FALSE(missing.loaded);
    EXPECT_EQ(missing.params.pages, 3);
}

TEST(DwfFile, ThePaperCanBeTheBounds) {
    const Folder folder;
    struct Case { const char* name; std::string objects, transform; PlotBox extents; };
    const std::string inch = "0.001 0 0 0 0 0.001 0 0 0 0 1 0 ";
    // With kUsePaperSettings the extents are at least the whole paper, 10 x 8 inches or 10160 x
    // 8128 units, even if nothing is drawn. The third drawing lies below zero together with its
    // view, so the paper moves there and its y becomes positive. In the last case the line ends at
    // 11 inches and widens the extents to 11176.
    for (const Case& c :
         {Case{"on the paper", "L 1000,1000 2000,2000 ", inch + "0 0 0 1", {0, -8128, 10160, 0}},
          {"nothing drawn", "", inch + "0 0 0 1", {0, -8128, 10160, 0}},
          {"beside its paper", "(View 0,-8000 10000,0)L 1000,-1000 2000,-2000 ", inch + "0 0 0 1", {0, 0, 10160, 8128}},
          {"wider than the paper", "L -1000,1000 11000,2000 ", inch + "0 0 0 1", {-1524, -8128, 11176, 0}}}) {
        SCOPED_TRACE(c.name);
        const LoadedSheet sheet(
            WritePackage(folder, "a.dwf", {{.resources = {{"2d streaming graphics", Stream(c.objects), c.transform}}}}),
            0, loadParamBlk_t::kUsePaperSettings);
        const PlotBox& extents = sheet.Page().extents;
        for (const auto side : {&PlotBox::x1, &PlotBox::y1, &PlotBox::x2, &PlotBox::y2})
            EXPECT_NEAR(extents.*side, c.extents.*side, 0.5) << Text(extents);
    }
}

TEST(DwfFile, OverlaysStampsAndPicturesComeTogether) {
    const Folder folder;
    const std::string inch = "0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1";
    // 400 x 200 pixels at 400 dots per inch.
    std::string cals = "srcdocid: x";
    for (const char* line : {"rtype: 1", "rorient: 000,270", "rpelcnt: 400,200", "rdensty: 0400"}) {
        // Fills up to the next multiple of 128, so that each entry starts a record of its own: 11
        // characters become 128, and the 136 after the next entry become 256.
        cals.resize((cals.size() + 127) / 128 * 128, ' ');
        cals += line;
    }
    // The header has a fixed length of 2048 bytes and the pixels start right behind it.
    cals.resize(2048, ' ');
    // The length is given because the data start with a zero byte, at which a plain C string would
    // end.
    cals += std::string("\x00\x10\x01", 3);
    // The symbol is 2 x 2 inches, and the scale of 0.5 makes it 1 x 1. Its middle goes to 4,2, so
    // it covers 3.5 to 4.5 and 1.5 to 2.5 inches. The turn by 270 degrees makes the level line
    // upright: it is the one that stays at x = 3556.
    const std::string stamp =
        "<CustomStamp Guid=\"{1}\" Scale=\"0.5\" Inch2Paper=\"1\" TranslationX=\"4\" TranslationY=\"2\" OriginalRotation=\"270\" W2dResGuid=\"S1\"></CustomStamp>";
    const LoadedSheet sheet(WritePackage(
        folder, "a.dwf",
        {{.paper = "units='in' width='10' height='8' color='0 0 0'",
          .resources = {
              {"2d streaming graphics", Stream("(Color 255,255,255,255)L 0,0 1000,0 "), inch},
              {"private symbol graphics", Stream("(Color 1,1,1,255)L 0,0 2,0 L 0,0 0,2 "), "", "objectId='S1'"},
              {"private symbol graphics", Stream("L 0,0 2,0 "), "", "objectId='nowhere'"},
              {"markup private", stamp, ""},
              {"raster overlay", cals, "1 0 0 0 0 1 0 0 0 0 1 0 1 2 0 1"},
              {"raster markup", cals, "0 1 0 0 -1 0 0 0 0 0 1 0 1 2 0 1"},
              {"thumbnail", "?"},
              {"2d vector overlay", "damaged", inch}}}}));
    ASSERT_TRUE(sheet.loaded) << sheet.file.Failure();
    // Pictures come before the lines although they stand behind them in the package, the later one
    // first. 400 pixels at 400 dots are 1 inch, or 1016 units. The symbol that no stamp names and
    // the thumbnail leave no node, and the damaged overlay doesn't keep the sheet from loading.
    EXPECT_EQ(Describe(sheet.Page()),
              "image 200x400x1 at 1016,-3048 1524,-2032\n"
              "image 400x200x1 at 1016,-2540 2032,-2032\n"
              "line 000000 0.35 mm 0,-0 1016,-0\n"  // white on black paper
              "line 010101 0.35 mm 3556,-2540 3556,-1524\nline 010101 0.35 mm 3556,-2540 4572,-2540\n");
}

TEST(DwfFile, TextsFindTheFontsOfThePackage) {
    const Folder folder;
    // A font with letters of equal width goes into the package under another name, so the widths
    // alone tell whether it is used.
    ASSERT_TRUE(WriteEmbeddedFont("Courier New", folder / "font.eot"));
    const std::string font = ReadWholeFile(folder / "font.eot").Value(),
                      names = "logfontName='House Letters' canonicalName='House Letters Bold'";
    const LoadedSheet sheet(
        WritePackage(folder, "a.dwf",
                     {{.resources = {{"2d streaming graphics", Stream("(Font (Name 'House Letters'))(Text 0,0 'il')")},
                                     {"font", font, "", names},
                                     {"font", "damaged", "", names}}}}));
    // The damaged font gets an entry too, and only its flag tells the difference.
    ASSERT_EQ(sheet.Page().embeddedFonts.size(), 2u);
    EXPECT_TRUE(sheet.Page().embeddedFonts[0].loaded);
    EXPECT_FALSE(sheet.Page().embeddedFonts[1].loaded);
    const PlotTextNode* const text = AsText(sheet.Page().firstNode);
    ASSERT_TRUE(text);
    const auto letters = TextFont::Make(sheet.Page().FontOf(*text));
    EXPECT_EQ(letters->CharWidth('i'), letters->CharWidth('W'));
    // The box was computed while loading. It fits only if the font was ready before the text was
    // read, though it stands behind the drawing in the package.
    EXPECT_NEAR(text->box.x2 - text->box.x1, letters->Width(u"il"), 1) << "measured in another font";
    // The same text on a page of another plot must not find the font: it belongs to its own page,
    // and the substitute has letters of different widths.
    CPlot other;
    const auto theirs = TextFont::Make(other.AddPage().FontOf(*text));
    EXPECT_NE(theirs->CharWidth('i'), theirs->CharWidth('W')) << "a drawing that is open beside it";
}

TEST(CustomStamps, MissingValuesKeepTheirDefaults) {
    // The second stamp has a Scale without a value and keeps the default of 1. The third breaks
    // off before its end and isn't counted.
    const auto stamps = ReadCustomStampProperties(
        "x <CustomStamp Guid='1' Scale=\"0.5\" W2dResGuid=\"{A}\" /CustomStamp> <CustomStamp Guid='2' Scale/CustomStamp \"7\"> <CustomStamp Guid=");
    ASSERT_EQ(stamps.size(), 2u);
    EXPECT_EQ(stamps[0].scale, 0.5f);
    EXPECT_EQ(stamps[0].resource, "{A}");
    EXPECT_EQ(stamps[1].scale, 1);
    EXPECT_EQ(stamps[1].resource, "");
}

TEST(W2dExtents, GiveTheMiddleOfWhatIsDrawn) {
    struct Case { std::string objects; RealPoint middle; };
    CPlot plot;
    FontShelf fonts(plot.AddPage());
    // The clip cuts x to 100 to 250, so the middle moves from 200 to 175. The marker reaches from
    // 30 to 50, and with the line from 0 the middle is 25. What is hidden, has too few points or
    // is too thin a slice counts for nothing, and without anything drawn the answer is 0,0.
    for (const Case& c : {Case{"L 100,200 300,600 ", {200, 400}},
                          {"(Viewport a (Contour 1 3 0,0 250,0 250,1000))L 100,200 300,600 ", {175, 400}},
                          {"", {0, 0}},
                          {"vFP 3 100,100 200,100 200,200 ", {0, 0}},
                          {"FP 2 100,100 200,100 ", {0, 0}},
                          {"G 1 S 10 M 1 40,40 L 0,0 1,1 ", {25, 25}},
                          {"F(Circle 50,50 10 0,300)", {0, 0}},
                          {"R 50,60 10 ", {50, 60}}}) {
        SCOPED_TRACE(c.objects);
        const std::string stream = Stream(c.objects);
        const RealPoint middle =
            ScanW2dExtents(StreamOf({reinterpret_cast<const uint8_t*>(stream.data()), stream.size()}), fonts);
        EXPECT_NEAR(middle.x, c.middle.x, 0.6);
        EXPECT_NEAR(middle.y, c.middle.y, 0.6);
    }
}

const std::string kMillimetres = "(PlotInfo show 0 mm 841 594 10 20 831 574 ((0.1 0 0) (0 0.1 0) (0 0 1)))";

TEST(DwfFile, BareStreamsFindTheirPaperThemselves) {
    const Folder folder;
    struct Case { const char* name; std::string objects; PlotBox drawn; };
    // The record wins over the view: 1000 units of 0.1 mm are 100 mm, and with the margin of 10 mm
    // x runs from 400 to 4400. With only a view the height is 17 inches and the width follows its
    // shape, 2 x 17 = 34 inches or 34544 units. A line far out is moved to the corner of the paper
    // and keeps its length.
    for (const Case& c : {Case{"by the record of the plot",
                               "(View 0,0 100,100)" + kMillimetres + "L 0,0 1000,1000 ",
                               {400, -4800, 4400, -800}},
                          {"by the view", "(View 0,0 2000,1000)L 0,0 2000,1000 ", {0, -17272, 34544, 0}},
                          {"far from everything", "L 900000000,900000000 900001000,900000000 ", {0, 0, 1000, 0}}}) {
        SCOPED_TRACE(c.name);
        ASSERT_TRUE(SaveWholeFile(folder / "a.w2d", Stream(c.objects)));
        const LoadedSheet sheet(folder / "a.w2d");
        ASSERT_TRUE(sheet.loaded) << sheet.file.Failure();
        EXPECT_EQ(sheet.params.pages, 1);
        const PlotBox& drawn = sheet.Page().extents;
        for (const auto side : {&PlotBox::x1, &PlotBox::y1, &PlotBox::x2, &PlotBox::y2})
            EXPECT_NEAR(drawn.*side, c.drawn.*side, 1) << Text(drawn);
    }
}

TEST(DwfFileInfo, TellsThePaperOfAPage) {
    const Folder folder;
    const std::string old = "<ePlot:Property category='hidden' name='_From_Classic' value='TRUE'/>";
    const std::string path =
        WritePackage(folder, "a.dwf",
                     {{.paper = "units='mm' width='420' height='297'"},
                      {.resources = {{"2d streaming graphics", Stream(kMillimetres, "00.55")}}, .properties = old},
                      {.paper = "units='in' width='0' height='0'"}});
    struct Case { int page; double width, height; };
    // 420 / 25.4 = 16.535 inches. The second sheet is expected to have the size from the plot
    // record in its stream, 841 / 25.4 = 33.11.
    for (const Case& c : {Case{0, 16.535, 11.693}, {1, 33.11, 23.386}}) {
        const auto info = GetDwfFileInfo(path, c.page);
        ASSERT_TRUE(info) << info.Failure().text;
        EXPECT_EQ(info.Value().pages, 3);
        EXPECT_NEAR(info.Value().width, c.width, 0.001);
        EXPECT_NEAR(info.Value().height, c.height, 0.001);
    }
    // -1 and 3 lie outside the three sheets; 2 exists, but its paper has no size.
    for (const int page : {-1, 2, 3}) EXPECT_FALSE(GetDwfFileInfo(path, page)) << page;
    // Both sides are below 100, so PaperSizeOf takes them as inches although the record says mm.
    ASSERT_TRUE(
        SaveWholeFile(folder / "a.w2d", Stream("(PlotInfo show 0 mm 36 24 0 0 36 24 ((1 0 0)(0 1 0)(0 0 1)))")));
    EXPECT_EQ(GetDwfFileInfo(folder / "a.w2d", 0).Value().width, 36);  // no sheet has 36 mm
}

TEST(DwfFile, OtherFilesFailWithTheirReason) {
    const Folder folder;
    struct Case { std::string content; const char* reason; };
    for (const Case& c : {Case{"(DWF V05.50)(EndOfDWF)", "before version 6.00"},
                          {"PK\3\4 and more of it", "zip archive"},
                          {"IN;SP1;PD0,0;", "no DWF file"},
                          {"(DWF V06.00)", ""},
                          {"(DWF V06.00)PK\3\4", ""},
                          {"", "no DWF file"}}) {
        SCOPED_TRACE(c.content);
        ASSERT_TRUE(SaveWholeFile(folder / "a.dwf", c.content));
        const LoadedSheet sheet(folder / "a.dwf");
        EXPECT_FALSE(sheet.loaded);
        // An empty reason is found in any text, so for those cases only the failure itself is
        // tested.
        EXPECT_NE(sheet.file.Failure().find(c.reason), std::string::npos) << sheet.file.Failure();
        EXPECT_FALSE(GetDwfFileInfo(folder / "a.dwf", 0));
    }
    EXPECT_NE(LoadedSheet(folder / "none.dwf").file.Failure().find("missing"), std::string::npos);
}

TEST(DwfFile, WhatIsMissingIsTold) {
    const Folder folder;
    const std::string line = Stream("L 0,0 900,900 ");
    struct Case {
        const char* name;
        std::string drawing;
        bool loaded;
        const char* missing;
    };
    for (const Case& c :
         {Case{"whole", line, true, ""},
          {"damaged behind a line", line.substr(0, line.size() - 12) + "(\x01\x02", true, "the drawing"},
          {"no drawing at all", "damaged", false, "the drawing"}}) {
        SCOPED_TRACE(c.name);
        CDwfFile file;
        loadParamBlk_t params;
        const std::string path = WritePackage(folder, "a.dwf", {{.resources = {{"2d streaming graphics", c.drawing}}}});
        EXPECT_EQ(file.LoadFile(path, params), c.loaded);
        // A sheet that loads tells its gaps by Missing, one that doesn't by Failure.
        const std::string& told = c.loaded ? file.Missing() : file.Failure();
        EXPECT_NE(told.find(c.missing), std::string::npos) << told;
        // Needed for the whole file, because an empty text is found in any message. The comparison
        // is with a std::string, since two char pointers would be compared by address.
        EXPECT_EQ(told.empty(), c.missing == std::string());
    }

    // A changed digit makes another drawing.
    std::string sample = ReadWholeFile(SAMPLES_FOLDER "/small-sheet.dwf").Value();
    EXPECT_EQ(LoadedSheet(SAMPLES_FOLDER "/small-sheet.dwf").file.Missing(), "");
    const size_t stream = sample.find("(W2D V", 20);
    ASSERT_NE(stream, std::string::npos);
    // Flipping the lowest bit turns a digit into its neighbour, such as 4 into 5, so it stays a
    // digit.
    sample[stream + 150] ^= 1;
    ASSERT_TRUE(SaveWholeFile(folder / "changed.dwf", sample));
    const LoadedSheet changed(folder / "changed.dwf");
    // The sheet may load with something missing or fail altogether; either will do, as long as it
    // is told.
    EXPECT_NE(changed.file.Missing() + changed.file.Failure(), "");
}

TEST(DwfFile, LoadingCanBeStopped) {
    const Folder folder;
    std::string lines;
    // 100,000 lines of 10 characters make a stream of about a million bytes, long enough for
    // progress to be called three times before the end.
    for (int i = 0; i < 100'000; ++i) lines += "L 0,0 1,1 ";
    const std::string path = WritePackage(folder, "a.dwf", {{.resources = {{"2d streaming graphics", Stream(lines)}}}});
    CDwfFile file;
    int calls = 0;
    file.progress = [&](int percent, int64_t, bool& cancel) { cancel = ++calls == 3 && percent < 100; };
    loadParamBlk_t params;
    EXPECT_FALSE(file.LoadFile(path, params));
    // No further call may come after the one that cancelled.
    EXPECT_EQ(calls, 3);
}

TEST(DwfFile, DamagedFilesEndInAnAnswer) {
    const Folder folder;
    const std::string good = ReadWholeFile(SAMPLES_FOLDER "/small-sheet.dwf").Value();
    const auto load = [&](const std::string& bytes) {
        std::filesystem::remove(folder / "bad.dwf");  // writing over a file waits for the disk
        // The temporary stream is closed at the end of this statement, so the file is complete
        // when it is loaded.
        std::ofstream(folder / "bad.dwf", std::ios::binary) << bytes;
        const LoadedSheet sheet(folder / "bad.dwf");
        // Loading may succeed, as some changes do no harm. What counts is that the call returns
        // and that a failure has a reason.
        if (!sheet.loaded) { EXPECT_NE(sheet.file.Failure(), ""); }
    };
    const std::string stream = good.substr(1500, 271);
    // Has many kinds of objects in a short stream, so that the cuts and changes below hit each of
    // them while the number of loads stays bearable.
    const std::string everything = Stream(
        "(View 0,0 900,900)(LinePattern Dashed)(LineStyle (LinePatternScale 9) (MiterAngle 20))L 0,0 9,9 (FillPattern Diamonds)FP 3 0,0 9,0 9,9 fR 5,5 9 "
        "(Ellipse 5,5 9,3 0,900 7)(Font (Height 9) (Spacing 2000))(Text 1,1 'ab' (Bounds 1,1 9,1 9,4 1,4))(Text 1,1 'c')G 3 S 5 M 2 1,1 9,9 "
        "(Gouraud 3 0,0 1,1,1,1 9,0 1,1,1,1 9,9 1,1,1,1)(Viewport a (Contour 1 3 0,0 5,0 5,5))" +
        kMillimetres +
        "(Image 'mapped' 7 2,1 0,0 5,5 (ColorMap 2 0,0,0,0 9,9,9,255) (2 00 01))(Image 'group 3X' 7 16,3 0,0 5,5 (ColorMap 2 0,0,0,0 9,9,9,255) "
        "(8 34DA341A82558B00))(Viewport)(TextHAlign Right)");
    // Pointers keep the list from copying the strings.
    for (const std::string* file : {&good, &stream, &everything})
        for (size_t i = 0; i < file->size(); ++i) {
            // Starts with an empty file and goes on to one that lacks just its last byte. With the
            // changed copy below, a file of n bytes is loaded 2n times.
            load(file->substr(0, i));
            std::string bad = *file;
            // All eight bits are turned over, so the byte is sure to differ. The operator yields
            // an int, hence the cast.
            bad[i] = static_cast<char>(~bad[i]);
            load(bad);
        }
}

}  // namespace
