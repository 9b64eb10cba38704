#include <filesystem>

#include "hpgl_drawing.h"
#include "platform/files.h"

// What plot files wrap around a drawing, and the text of PCL.

namespace {

using namespace std::string_literals;

const std::string kPcl = "\033%-12345X@PJL ENTER LANGUAGE = PCL\r\n\033E\033*t300R";

std::string Word(int value) { return {static_cast<char>(value >> 8), static_cast<char>(value)}; }
std::string WithCount(const std::string& command, const std::string& data) {
    return command + std::to_string(data.size()) + "W" + data;
}

TEST(PclText, IsPrintedBehindACursorMove) {
    const HpglDrawing drawing(
        kPcl +
        "\033(s1p12v0s3b16602T\033*p300x300YOne\033*p0X\033(8U text of nothing\033*p300x600YTw\xF6\r\nThree\f"
        "\033*p300YFour");
    EXPECT_EQ(drawing.params.pages, 2);
    EXPECT_EQ(Describe(drawing), "'One' | 'Tw\x97' | 'Three'");
    EXPECT_EQ(Describe(drawing, 1), "'Four'");
    const PlotTextNode* const one = AsText(drawing.Plot().GetPage(0)->firstNode);
    EXPECT_EQ(std::tuple(one->x, one->y, one->font.height, one->font.weight, one->font.italic),
              std::tuple(1016, 1016, 169, 671, 0));
    EXPECT_STREQ(one->font.faceName, "Arial");
    const PlotTextNode* const three = AsText(one->next->next);
    EXPECT_EQ(std::pair(three->x, three->y), std::pair(0, 2032 + 169));
}

TEST(PclText, ThePageIsTheFrameOfADrawing) {
    // A text at the top, and a drawing that begins at the lower left corner: in y 0 is the top.
    const auto extents = [](const std::string& page, const std::string& frame = "") {
        const HpglDrawing drawing(kPcl + page + "\033*p0x300YOne" + frame + "\033%0BIN;SP1;PD1016,0;");
        EXPECT_EQ(AsText(drawing.Plot().GetPage(0)->firstNode)->font.height, 169) << "12 points";
        return drawing.Plot().GetPage(0)->lastNode->box;
    };
    EXPECT_EQ(extents(""), (PlotBox{0, 11176, 1016, 11176}));
    EXPECT_EQ(extents("\033&l0e27a1O"), (PlotBox{0, 11880, 1016, 11880}));
    EXPECT_EQ(extents("", "\033*c7200x3600Y"), (PlotBox{0, 5080, 1016, 5080})) << "across";
    EXPECT_EQ(extents("", "\033*c3600x3600Y"), (PlotBox{0, 5080, 1016, 5080}));
}

std::string FontHeader(int format, const std::string& name, int scale) {
    std::string header = Word(80) + static_cast<char>(format);
    header.resize(48);
    header += name;
    header.resize(64);
    header += Word(scale);
    header.resize(80);
    return header;
}

/// Two fonts of one letter each, and a text in each of them.
std::string DownloadedFonts() {
    // A letter of 8 x 2 dots that stands on the baseline, and a square of 500 units.
    const std::string bitmap = "\4\0\x0E\1\0\0"s + Word(1) + Word(2) + Word(8) + Word(2) + Word(40) + "\xFF\x81";
    const std::string square = "\x0F\0\2\x0F\0\0\0\0"s + Word(1) + Word(0) + Word(0) + Word(500) + Word(500) + Word(3) +
                               Word(0) + "\x31\x33\x35\x23"s + "\xFA\xFA\xFA"s;  // right by 250, up, and left
    return kPcl + "\033*c5D" + WithCount("\033)s", FontHeader(0, "Dots", 0)) + "\033*c65E" +
                              WithCount("\033(s", bitmap) + "\033(5X\033*p300x300YAxA" +                              //
                              "\033*c6D" + WithCount("\033)s", FontHeader(16, "Lines", 1000)) + "\033*c66E" +
                              WithCount("\033(s", square) + "\033(6X\033(s72V\033*p0x300YB";
}

TEST(PclText, UsesDownloadedFonts) {
    const HpglDrawing drawing(DownloadedFonts());
    const PlotImageNode* const first = AsImage(drawing.Plot().GetPage(0)->firstNode);
    ASSERT_TRUE(first);
    EXPECT_EQ(std::pair(first->image->width, first->image->height), std::pair(8, 2));
    EXPECT_EQ(first->image->bits[0], 0x81) << "the bottom row";
    const float dot = 1016 / 300.f;
    EXPECT_NEAR(first->destination.x1, 301 * dot, 0.01);
    EXPECT_NEAR(first->destination.y2, 300 * dot, 0.01);
    const PlotImageNode* const second = AsImage(first->next);
    ASSERT_TRUE(second);
    EXPECT_NEAR(second->destination.x1, 311 * dot, 0.01);
    ASSERT_TRUE(AsPath(second->next));
    EXPECT_EQ(AsPath(second->next)->operation, kPlotFill);
}

TEST(PclText, OutlinesFollowTheirPoints) {
    // A triangle whose last side is a curve: points of 0,0 and 200,0 and, off the curve, 200,200.
    const std::string shape = "\x0F\0\2\x0F\0\0\0\0"s + Word(1) + Word(0) + Word(0) + Word(200) + Word(200) + Word(2) +
                              Word(0) + "\x31\x33\x34"s + "\xC8"s + "\xC8"s;
    const HpglDrawing drawing(kPcl + "\033*c6D" + WithCount("\033)s", FontHeader(16, "Lines", 1016)) + "\033*c66E" +
                              WithCount("\033(s", shape) + "\033(6X\033(s72V\033*p0x300YB");
    EXPECT_EQ(Describe(drawing), "fill 0: 1016,0 1016,200 c1016,200 882.7,200 882.7,133.3 1016,0 z");
}

TEST(PlotFile, LanguagesFollowOneAnother) {
    const std::string exit = "\033%-12345X";
    struct Case {
        std::string text;
        const char* drawn;
        int pages;
        bool loaded = true;
    };
    for (const Case& c : {
             Case{exit + "@PJL SET RESOLUTION = 600\r\n@PJL ENTER LANGUAGE=HPGL2\r\nSP1;PD1,1;", "1: 0,0 1,1", 1},
             // Without a language the header's words are still no instructions.
             {exit + "@PJL SET PAPER=A1\r\n@PJL COMMENT PA PE\r\nSP1;PD1,1;", "1: 0,0 1,1", 1},
             {exit + "@PJL JOB\n\033%0BSP1;PD1,1;" + exit + "@PJL EOJ\r\n", "1: 0,0 1,1", 1},
             // What can't be read is no empty sheet; what was drawn before it stays.
             {exit + "@PJL ENTER LANGUAGE=PCLXL\r\nSP1;PD1,1;", "", 1, false},
             {exit + "@PJL ENTER LANGUAGE=TIFF6\r\nII*\0broken"s, "", 1, false},
             {"SP1;PD1,1;" + exit + "@PJL ENTER LANGUAGE=PCLXL\r\n", "1: 0,0 1,1", 1},
             {exit + "@PJL ENTER LANGUAGE=TIFF6\r\nII*\0broken"s + exit + "\033%0BSP1;PD1,1;", "", 2},
             {"BEGMF SP9;PD8,8; ENDMFSP1;BEGINMF PD9,9;ENDMFPD1,1;", "1: 0,0 1,1", 1},
             {"SP1;PD1,1;BEGMF without end", "1: 0,0 1,1", 1},
         }) {
        const HpglDrawing drawing(c.text);
        EXPECT_EQ(drawing.loaded, c.loaded) << c.text;
        EXPECT_EQ(Describe(drawing), c.drawn) << c.text;
        EXPECT_EQ(drawing.params.pages, c.pages) << c.text;
    }
}

TEST(PlotFile, EachSheetOfAPrinterIsAPage) {
    const std::string gui = "\033%-12345X@PJL ENTER LANGUAGE=PCL3GUI\r\n\033E\033*t300R\033*b0M";
    const std::string row = "\033*r1A\033*b1W\xFF", end = "\033*rC";
    struct Case {
        const char* name;
        std::string text;
    };
    for (const Case& c : {
             Case{"a form feed ends the raster", kPcl + row + "\f" + row + "\f"},
             {"in the other language", gui + row + "\f" + row + "\f"},
             {"a compression that is said once", kPcl + "\033*r1A\033*b2M\033*b2W\xF9\xFF\f\033*b2W\xF9\xFF\f"},
             {"a form feed behind a raster", gui + row + end + "\f" + row + end + "\f"},
             {"a reset", kPcl + row + end + "\033E" + row + end + "\033E\033&l0H"},
             {"the end of a job", kPcl + row + end + kPcl + row + end},
             {"a reset behind a form feed", kPcl + row + "\f\033E" + row + "\f\033E"},
             {"a reset before it", kPcl + row + end + "\033E\f" + row + end + "\033E\f"},
             {"a paper with a name", kPcl + "\033&n7WdBanner" + row + "\f" + row},
             {"commands of a printer's own", kPcl + "\033*o1d2Q" + row + "\f" + row},
         }) {
        SCOPED_TRACE(c.name);
        const HpglDrawing drawing(c.text);
        EXPECT_EQ(drawing.Missing(), "");
        EXPECT_EQ(drawing.params.pages, 2);
        for (int page = 0; page < drawing.Plot().PageCount(); ++page) {
            const PlotImageNode* const image = AsImage(drawing.Plot().GetPage(page)->firstNode);
            EXPECT_TRUE(image && !image->next && image->destination.y1 == 0 && image->image->bits[0] == 0xFF);
        }
    }
}

TEST(PlotFile, TextThatIsNotDrawnIsTold) {
    const HpglDrawing drawing(kPcl + "\033*p300x300YOne\033(8U and two\f");
    EXPECT_EQ(Describe(drawing), "'One'");
    EXPECT_EQ(drawing.Missing(), "a part of its text can't be read.");
}

TEST(PlotFile, EmbeddedTiffBecomesAPage) {
    const std::string tiff = ReadWholeFile(TEST_FOLDER "/rasters/square.tif").Value();  // 16 x 8, 200 dots per inch
    const std::string exit = "\033%-12345X";
    for (const std::string& text :
         {exit + "@PJL ENTER LANGUAGE=TIFF6\r\n" + tiff + exit + "@PJL ENTER LANGUAGE=HPGL2\r\nSP1;PD1,1;",
          "BEGMF metafile ENDMF  " + tiff}) {
        const HpglDrawing drawing(text);
        const PlotImageNode* const node = AsImage(drawing.Plot().GetPage(0)->firstNode);
        ASSERT_TRUE(node);
        EXPECT_EQ(std::tuple(node->image->width, node->image->height, node->image->bitsPerPixel), std::tuple(16, 8, 1));
        EXPECT_EQ(node->image->bits[0], 0xFF) << "the bottom row is black";
        EXPECT_NEAR(node->destination.x2, 16 * 1016 / 200.0, 0.01);
    }
}

/// Every beginning of the text, and every changed byte.
void ReadDamaged(const std::string& good) {
    for (size_t i = 0; i < good.size(); ++i) {
        EXPECT_GE(HpglDrawing(good.substr(0, i)).params.pages, 1);
        for (const char change : {'\xFF', '\1', '\x20'}) {
            std::string bad = good;
            bad[i] = static_cast<char>(bad[i] ^ change);
            EXPECT_GE(HpglDrawing(bad).params.pages, 1);
        }
    }
}

TEST(PlotFile, DamagedSamplesEndInAnAnswer) {
    ReadDamaged(DownloadedFonts());
    ReadDamaged("\033%0A\033*v6W\0\1\4\4\4\4\033*c8G\033*c9W\0\0\1\0\0\1\0\1\x80\033*b5m9W\0\0\1\7\3\0\1\0\5\033*rC"
                "\033*g20W\6\2\1\0\1\1\1\1\0\3\1\1\1\1\1\1\0\2\1\4\033*b0m1V\x88\033*b1W\x99\033*rC"s);
    ReadDamaged("SI.2,.3;DV1;LO15;LBa\016b\r\nc\3SD1,531DL97,0,0,9,9;LBa\3DI1,2;CP1,1;DT*;LBd*SM*;PU1,1"s);
    int samples = 0;
    for (const auto& entry : std::filesystem::directory_iterator(TEST_FOLDER "/rasters")) {
        if (entry.path().extension() == ".ppm" || entry.file_size() > 2000) continue;
        SCOPED_TRACE(entry.path());
        ++samples;
        ReadDamaged(entry.path().extension() == ".tif"
                        ? "\033%-12345X@PJL ENTER LANGUAGE=TIFF6\n" + ReadWholeFile(entry.path()).Value()
                        : ReadWholeFile(entry.path()).Value());
    }
    EXPECT_GE(samples, 9);
}

}  // namespace
