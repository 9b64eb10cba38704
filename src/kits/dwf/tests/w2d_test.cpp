#include <gtest/gtest.h>

#include "kits/dwf/dwf_package.h"
#include "kits/dwf/w2d_reader.h"
#include "kits/dwf/w2d_writer.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

using namespace std::string_literals;

std::string Number(double value) { return Format("%g", value); }
std::string Text(W2dPoint point) { return " " + std::to_string(point.x) + "," + std::to_string(point.y); }
std::string Text(const W2dRgba& c) { return Format(" #%02X%02X%02X%02X", c.red, c.green, c.blue, c.alpha); }
std::string Text(const std::vector<W2dPoint>& points) {
    std::string text;
    for (const W2dPoint& point : points) text += Text(point);
    return text;
}

/// Every object as a line.
struct Listing : W2dHandler {
    using W2dHandler::On;
    std::string lines;
    void Line(const std::string& text) { (lines += text) += '\n'; }

    void On(const W2dColour& o) override {
        Line("colour" + (o.index < 0 ? Text(o.colour) : " " + std::to_string(o.index)));
    }
    void On(const W2dBackground& o) override {
        Line("background" + (o.index < 0 ? Text(o.colour) : " " + std::to_string(o.index)));
    }
    void On(const W2dColourMap& o) override {
        std::string text = "map";
        for (const W2dRgba& c : o.entries) text += Text(c);
        Line(text);
    }
    void On(const W2dVisibility& o) override { Line(o.visible ? "shown" : "hidden"); }
    void On(const W2dLineWeight& o) override { Line("weight " + std::to_string(o.weight)); }
    void On(const W2dLinePattern& o) override { Line("pattern " + std::to_string(o.number)); }
    void On(const W2dDashPattern& o) override {
        Line("dashes " + std::to_string(o.number) + "/" + std::to_string(o.lengths.size()));
    }
    void On(const W2dLineStyle& o) override {
        Line(Format("style %d %g join %d caps %d %d %d %d miter %d %d", o.adaptPatterns, o.patternScale, o.join,
                    o.startCap, o.endCap, o.dashStartCap, o.dashEndCap, o.miterAngle, o.miterLength));
    }
    void On(const W2dFillPattern& o) override {
        Line("fill pattern " + std::to_string(o.number) + " " + Number(o.scale));
    }
    void On(const W2dMergeControl& o) override { Line("merge " + std::to_string(o.value)); }
    void On(const W2dFont& o) override {
        Line(Format("font %s %d %d %d %d height %d turn %d width %d spacing %d slant %d", ToUtf8(o.name).c_str(),
                    o.charSet, o.pitch, o.family, o.style, o.height, o.rotation, o.widthScale, o.spacing, o.oblique));
    }
    void On(const W2dTextAlignment& o) override { Line("align " + std::to_string(o.place)); }
    void On(const W2dOrigin& o) override { Line("origin" + Text(o.point)); }
    void On(const W2dView& o) override { Line("view" + Text(o.low) + Text(o.high)); }
    void On(const W2dUnits& o) override {
        Line("units " + ToUtf8(o.name) + " " + Number(o.matrix[0]) + " " + Number(o.matrix[12]));
    }
    void On(const W2dPlotInfo& o) override {
        Line(Format("paper %d %d %d %g x %g from %g,%g to %g,%g scale %g move %g,%g", o.show, o.rotation, o.inches,
                    o.width, o.height, o.left, o.bottom, o.right, o.top, o.toPaper[0], o.toPaper[6], o.toPaper[7]));
    }
    void On(const W2dViewport& o) override {
        Line("clip " + ToUtf8(o.name) + (o.contours ? Text(o.contours->points) : ""));
    }
    void On(const W2dContours& o) override { Line("contours " + std::to_string(o.counts.size()) + Text(o.points)); }
    void On(const W2dPolyline& o) override { Line((o.filled ? "area" : "line") + Text(o.points)); }
    void On(const W2dTriangles& o) override { Line("triangles" + Text(o.points)); }
    void On(const W2dMarkers& o) override { Line("markers" + Text(o.points)); }
    void On(const W2dShadedLine& o) override { Line("shaded line" + Text(o.points) + Text(o.colours.back())); }
    void On(const W2dShadedTriangles& o) override {
        Line("shaded triangles" + Text(o.points) + Text(o.colours.back()));
    }
    void On(const W2dEllipse& o) override {
        Line((o.filled ? "disc" : "ellipse") + Text(o.centre) +
             Format(" %u,%u from %u to %u tilt %u", o.major, o.minor, o.start, o.end, o.tilt));
    }
    void On(const W2dText& o) override {
        Line("text" + Text(o.position) + " " + ToUtf8(o.text) +
             (o.bounds ? Text({o.bounds->begin(), o.bounds->end()}) : ""));
    }
    void On(const W2dImage& o) override {
        Line(Format("image %d %dx%d", o.format, o.columns, o.rows) + Text(o.low) + Text(o.high) + " " +
             std::to_string(o.colours.size()) + " colours " + std::to_string(o.data.size()) + " bytes");
    }
    void On(const W2dEmbeddedFont& o) override { Line("embedded " + o.typeface + "/" + o.logfont + "/" + o.data); }
};

std::span<const uint8_t> BytesOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string List(const std::string& stream, W2dEnd expected = W2dEnd::Complete) {
    Listing listing;
    EXPECT_EQ(ReadW2d(StreamOf(BytesOf(stream)), listing), expected) << listing.lines;
    return listing.lines;
}
std::string Drawing(const std::string& objects, const char* version = "06.00") {
    return "(W2D V"s + version + ")" + objects + "(EndOfDWF)\r\n";
}

std::string Hex(std::string_view digits) {
    std::string bytes;
    for (size_t i = 0; i + 1 < digits.size(); i += 3)
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

std::string SampleStream() {
    auto package = DwfPackage::Open(SAMPLES_FOLDER "/small-sheet.dwf");
    EXPECT_TRUE(package);
    return package ? package.Value()->ReadFile("com.autodesk.dwf.ePlot_P1\\G1.w2d").Value() : "";
}

TEST(W2dReader, GivesTheObjectsOfASheet) {
    EXPECT_EQ(List(SampleStream()),
              "view 0,-1016 2032,0\n"
              "clip Clip 50,-950 1950,-950 1950,-50 50,-50\n"
              "colour #FF0000FF\n"
              "weight 20\n"
              "line 100,-100 300,-100 300,-300\n"
              "origin 1000,-500\n"
              "area 1000,-500 1500,-500 1500,-200\n"
              "contours 2 1600,-400 1600,-100 1900,-100 1900,-400 1700,-300 1800,-300 1750,-200\n"
              "ellipse 600,-700 150,150 from 0 to 16384 tilt 0\n"
              "font Arial 1 2 16 0 height 80 turn 0 width 1024 spacing 1024 slant 0\n"
              "text 100,-900 A\u00E9\n"
              "align 2\n");
}

TEST(W2dReader, UnderstandsEveryFormOfAnObject) {
    struct Case { const char* name; std::string objects, listed; const char* version = "06.00"; };
    const std::string line = "\x0C\1\0\2\0\3\0\4\0"s, lineListed = "line 1,2 4,6\n";
    const Case cases[] = {
        {"lines", "L 5,6 -7,+8 "s + line + "l\1\0\0\0\0\0\0\0\xFF\xFF\xFF\xFF\0\0\0\0"s,
         "line 5,6 -7,8\nline 1,2 4,6\nline 5,6 4,6\n"},
        {"a long count", "p\0\1\0"s + std::string(257 * 8, '\0') + "L 1,1 2,2",
         "line" +
             [] {
                 std::string s;
                 for (int i = 0; i < 257; ++i) s += " 0,0";
                 return s;
             }() +
             "\nline 1,1 2,2\n"},
        {"polygons", "FP 3 1,1 2,2 3,1 fP 2 1,1 2,2", "area 1,1 2,2 3,1\nline 1,1 2,2\n"},
        {"lines are never filled", "FL 1,1 2,2", "line 1,1 2,2\n"},
        {"triangles", "T 3 1,1 2,2 3,1", "triangles 1,1 2,2 3,1\n"},
        {"shaded",
         "(Gouraud 3 1,1 1,2,3,4 2,2 1,2,3,4 3,1 5,6,7,8)(GourLine 2 1,1 1,2,3,4 2,2 9,9,9,9)\x11\1\1\0\1\0\1\2\3\4"s,
         "shaded triangles 1,1 2,2 3,1 #05060708\nshaded line 1,1 2,2 #09090909\nshaded line 1,1 #01020304\n"},
        {"circles", "R 5,5 10 (Circle 1,2 3 16384,0)E 1,1 5,3 (Ellipse 1,1 5,3 0,32768 99)F\x12\1\0\1\0\xFF\xFF"s,
         "ellipse 5,5 10,10 from 0 to 65536 tilt 0\nellipse 1,2 3,3 from 16384 to 65536 tilt 0\nellipse 1,1 5,3 from 0 to 65536 tilt 0\n"
         "ellipse 1,1 5,3 from 0 to 32768 tilt 99\ndisc 1,1 65535,65535 from 0 to 65536 tilt 0\n"},
        {"colours", "c\7C 300 (Color 1,2,3,4)(Background 5)(Background 1,2,3,255)",
         "colour 7\ncolour 300\ncolour #01020304\nbackground 5\nbackground #010203FF\n"},
        {"old colours are blue first", "\3\1\2\3\4", "colour #03020104\n", "00.32"},
        {"colour maps", "{\x08\0\0\0\1\0\1\1\2\3\4}(ColorMap 2 1,2,3,4 5,6,7,8)"s,
         "map #01020304\nmap #01020304 #05060708\n"},
        {"styles keep what they don't tell",
         "(LineStyle (LineStartCap round) (LineEndCap round) (LinePatternScale 2,5))(LineStyle (LineJoin bevel) (Strange (a) 'b)'))",
         "style 0 2.5 join 0 caps 2 2 0 0 miter 10 6\nstyle 0 2.5 join 1 caps 2 2 0 0 miter 10 6\n"},
        {"patterns",
         "\xCC\3(LinePattern ISO_Dash)(LinePattern '- -')(LinePattern 'what')(FillPattern 'Slant left' (FillPatternScale 1.5e+000))(FillPattern Solid)(DashPattern 36 5,3,5,3)",
         "pattern 3\npattern 18\npattern 2\npattern 1\nfill pattern 6 1.5\nfill pattern 1 1\ndashes 36/4\n"},
        {"overlap", "(LinesOverwrite transparent)(LinesOverwrite 'merge')", "merge 311\nmerge 310\n"},
        {"fonts keep what they don't tell",
         "(Font (Name 'Times New Roman') (Style bold italic) (Height 120))\6\x40\0\1\2"s,
         "font Times New Roman 1 2 16 3 height 120 turn 0 width 1024 spacing 1024 slant 0\n"
         "font Times New Roman 1 2 16 3 height 120 turn 513 width 1024 spacing 1024 slant 0\n"},
        {"texts",
         "(Text 1,2 'it\\'s (' (Underscore (1 0)) (Bounds 1,2 3,2 3,4 1,4))(Text 1,2 \"00E40042\")(Text 3,4 bare)(CodePage 1251)(Text 0,0 '\xC4')",
         "text 1,2 it's ( 1,2 3,2 3,4 1,4\ntext 1,2 \u00E4B\ntext 3,4 bare\ntext 0,0 \u0414\n"},
        {"texts with options",
         "\x18\1\0\0\0\1\0\0\0'T'\2\1\1\1\0\0\0\0\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0\xFF\xFF\xFF\xFF\0\0\0\0\3\5\7"s +
             line,
         "text 1,1 T 2,1 3,1 3,2 2,2\nline 3,4 6,8\n"},
        {"paper", "(PlotInfo show 90 mm 841 594 10 10 831.5 584 ((0.5 0 0)(0 0.5 0)(1e1 -2 1)))",
         "paper 1 90 0 841 x 594 from 10,10 to 831.5,584 scale 0.5 move 10,-2\n"},
        {"units", "(Units 'in' ((2 0 0 0) (0 2 0 0) (0 0 1 0) (7 8 0 1)))", "units in 2 7\n"},
        {"clips", "(Viewport a (Contour 1 3 0,0 5,0 5,5) (Units 'x' ((1 0)(0 1))))(Viewport)",
         "clip a 0,0 5,0 5,5\nclip \n"},
        {"old clips", "(Viewport a (Contour 3 0,0 5,0 5,5))", "clip a 0,0 5,0 5,5\n", "00.41"},
        {"images",
         "(Image 'mapped' 7 2,1 0,0 5,5 (ColorMap 2 0,0,0,255 9,9,9,255) (2 00 01))(Group4PNGImage 'PNG' 7 2,1 0,0 5,5 (3 1234 5 6))",
         "image 5 2x1 0,0 5,5 2 colours 2 bytes\nimage 12 2x1 0,0 5,5 0 colours 3 bytes\n"},
        {"text places", "(TextHAlign Center){\4\0\0\0\x73\1\2}"s, "align 1\nalign 2\n"},
        {"skipped",
         "N\1\2\3\4n\1\2\x0E\xAC\5(Odd {\2\0\0\0)(\1\1} ')' \\) (x)){\5\0\0\0\xFF\xEE}}}(Strange {\1\0\0\0(})"s + line,
         lineListed},
        {"patterns that tell too short a length", "{\4\0\0\0\x80\1.......}"s + line, lineListed},
        {"placed labels", "(Overpost all true false (" + line + "))L 1,1 2,2", lineListed + "line 1,1 2,2\n"},
        {"symbols", "(Macro 4 10 (" + line + "FP 3 0,0 9,0 9,9))G 4 S 20 M 2 100,100 200,200 P 2 1,1 2,2",
         "line 102,104 108,112\narea 100,100 118,100 118,118\nline 202,204 208,212\narea 200,200 218,200 218,218\nline 1,1 2,2\n",
         "06.01"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(List(Drawing(c.objects, c.version)), c.listed);
    }
}

TEST(W2dReader, BlocksTakeTheirPlaceInTheStream) {
    const std::string zlib = "{\0\0\0\0\x11\0"s +
                             Hex("78 F9 5C BC 15 B9 63 06 2D 4D E4 E1 62 E0 62 48 61 60 60 00 00 17 AB 02 86 ") + "}";
    // An object may begin in the block and end behind it; here the next one's code stands in front.
    EXPECT_EQ(List(Drawing(zlib + "\x0C\1\0\1\0\1\0\1\0"s)),
              "colour #0000FFFF\nline 10,10 110,10\nline 111,11 112,12\n");
    // Of the older kind: "L 1,1 2,2 " new, then the last 10 bytes again, then 20 spaces from one.
    const std::string lz = "{\0\0\0\0\x10\0\x7AL 1,1 2,2 \x09\0\xF1 \2\0\0\0}"s;
    EXPECT_EQ(List(Drawing(lz + "L 3,3 4,4", "00.36")), "line 1,1 2,2\nline 1,1 2,2\nline 3,3 4,4\n");
}

TEST(W2dReader, TellsHowAStreamEnds) {
    EXPECT_EQ(List("(W2D V06.00)L 1,1 2,2 ", W2dEnd::CutOff), "line 1,1 2,2\n");
    EXPECT_EQ(List("(W2D V06.00)L 1,1 2,2 \x01L 1,1 2,2", W2dEnd::Damaged), "line 1,1 2,2\n");
    for (const char* other : {"", "(W2D V06.00", "(W2D V6.000)(EndOfDWF)", "(XYZ V06.00)(EndOfDWF)"})
        EXPECT_EQ(List(other, W2dEnd::NoDrawing), "");
    // Counts and sizes that nothing stands behind.
    for (const std::string& objects :
         {"P 4000000000 1,1"s, "{\xFF\xFF\xFF\xFF\6\0\1\0\1\0"s + std::string(20, '\0') + "\xFF\xFF\xFF\x7F"s,
          "k\0\xFF\xFF"s + std::string(9, '\0'), "(Contour 4000000000 4000000000"s}) {
        const std::string stream = "(W2D V06.00)" + objects;
        Listing listing;
        EXPECT_NE(ReadW2d(StreamOf(BytesOf(stream)), listing), W2dEnd::Complete);
        EXPECT_EQ(listing.lines, "");
    }
}

/// Everything that the writer knows, once.
std::string Written(size_t many) {
    std::string bytes;
    W2dWriter writer([&](std::string_view part) {
        bytes += part;
        return Status();
    });
    W2dContours area{{4, 3}, {{0, 0}, {0, 9}, {9, 9}, {9, 0}, {1, 1}, {5, 1}, {5, 5}}};
    writer.Write(W2dView{{0, -100}, {200, 0}});
    writer.Write(W2dViewport{u"Image_Clip", area});
    writer.Write(W2dViewport{});
    for (int i = 0; i < 2; ++i) {  // what doesn't change is not written again
        writer.Write(W2dColour{{1, 2, 3, 255}});
        writer.Write(W2dLineWeight{20});
        writer.Write(W2dLinePattern{4});
        writer.Write(W2dLineStyle{true, 0.25, W2dLineStyle::Bevel, W2dLineStyle::Square, W2dLineStyle::RoundCap});
        writer.Write(W2dMergeControl{W2dMergeControl::Merge});
        writer.Write(W2dFont{.name = u"\u5B8B", .style = W2dFont::Bold, .height = 77, .rotation = 5});
    }
    writer.Write(area);
    writer.Write(W2dPolyline{{{1, 1}, {100000, 5}}});
    writer.Write(W2dPolyline{{{-900000, 1}, {-900001, 2}, {-900003, 5}}, true});
    writer.Write(W2dShadedLine{{{1, 1}, {2, 2}}, {{}, {1, 2, 3, 4}}});
    writer.Write(W2dShadedTriangles{{{{1, 1}, {2, 2}, {3, 1}}, {{}, {}, {5, 6, 7, 8}}}});
    writer.Write(W2dEllipse{.centre = {5, 5}, .major = 9, .minor = 7, .start = 100, .end = 65536 + 100, .tilt = 3});
    writer.Write(W2dText{{5, 5}, u"it's \\", {}});
    writer.Write(W2dText{{5, 5}, u"\u00E4", std::array<W2dPoint, 4>{{{5, 5}, {9, 5}, {9, 9}, {5, 9}}}});
    writer.Write(W2dImage{W2dImage::Mapped, 2, 1, {0, 0}, {5, 5}, 1, {{}, {}}, "\0\1"s});
    writer.Write(W2dImage{W2dImage::Jpeg, 2, 1, {0, 0}, {5, 5}, 1, {}, "JFIF"});
    writer.Write(W2dPolyline{std::vector<W2dPoint>(many, W2dPoint{1, 1})});
    EXPECT_TRUE(writer.Finish());
    return bytes;
}

TEST(W2dWriter, WritesWhatTheReaderGives) {
    EXPECT_EQ(List(Written(2)),
              "view 0,-100 200,0\n"
              "clip Image_Clip 0,0 0,9 9,9 9,0 1,1 5,1 5,5\n"
              "clip \n"
              "colour #010203FF\nweight 20\npattern 4\nstyle 1 0.25 join 1 caps 1 2 0 0 miter 10 6\nmerge 310\n"
              "font \u5B8B 1 2 16 1 height 77 turn 5 width 1024 spacing 1024 slant 0\n"
              "contours 2 0,0 0,9 9,9 9,0 1,1 5,1 5,5\n"
              "line 1,1 100000,5\n"
              "origin -900000,1\narea -900000,1 -900001,2 -900003,5\n"
              "shaded line 1,1 2,2 #01020304\nshaded triangles 1,1 2,2 3,1 #05060708\n"
              "ellipse 5,5 9,7 from 100 to 65636 tilt 3\n"
              "text 5,5 it's \\\ntext 5,5 \u00E4 5,5 9,5 9,9 5,9\n"
              "image 5 2x1 0,0 5,5 2 colours 2 bytes\nimage 8 2x1 0,0 5,5 0 colours 4 bytes\n"
              "line 1,1 1,1\n");
    // Longer lines than one object can hold go on where they were cut.
    struct Counter : W2dHandler {
        using W2dHandler::On;
        std::vector<size_t> lines;
        void On(const W2dPolyline& line) override { lines.push_back(line.points.size()); }
    } counter;
    const std::string bytes = Written(150'000);
    EXPECT_EQ(ReadW2d(StreamOf(BytesOf(bytes)), counter), W2dEnd::Complete);
    EXPECT_EQ(counter.lines, (std::vector<size_t>{2, 3, 65791, 65791, 18420}));
}

TEST(W2dWriter, TellsWhatCouldNotBeWritten) {
    W2dWriter full([](std::string_view) { return Status(Error{"The disk is full."}); });
    EXPECT_EQ(full.Finish().Failure().text, "The disk is full.");
    W2dWriter large([](std::string_view) { return Status(); });
    large.Write(W2dPolyline{std::vector<W2dPoint>(70'000), true});
    EXPECT_FALSE(large.Finish());
}

TEST(W2dReader, DamagedStreamsEndInAnAnswer) {
    const std::string block =
        "{\0\0\0\0\x11\0"s + Hex("78 F9 5C BC 15 B9 63 06 2D 4D E4 E1 62 E0 62 48 61 60 60 00 00 17 AB 02 86 ") + "}";
    for (const std::string& good : {SampleStream(), Written(2), Drawing(block),
                                    Drawing("(Macro 4 10 (P 2 0,0 9,9))G 4 S 20 M 2 1,1 2,2", "06.01"),
                                    Drawing("{\0\0\0\0\x10\0\x7AL 1,1 2,2 \x09\0\xF1 \2\0\0\0}"s, "00.36")}) {
        W2dHandler nobody;
        for (size_t i = 0; i < good.size(); ++i) {
            (void)ReadW2d(StreamOf(BytesOf(good).first(i)), nobody);
            for (const int change : {0xFF, 0x01, 0x80}) {
                std::string bad = good;
                bad[i] = static_cast<char>(bad[i] ^ change);
                (void)ReadW2d(StreamOf(BytesOf(bad)), nobody);
            }
        }
    }
}

}  // namespace
