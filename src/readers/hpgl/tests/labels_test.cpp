/*
 * Checks where labels stand, which way they run and which font they get. DescribeLabels puts a
 * fixed letter size and a start at 1000,1000 before the instructions of a case, then lists each
 * label with its place and angle. A PD at the end of a case leaves a dot, which shows where the
 * pen went after the text. Later tests look at the extents, the font or the strokes directly, with
 * drawings of their own.
 */
#include "hpgl_drawing.h"

namespace {

/// The labels of a drawing with their places: "AB 100,200" is upright, "AB 100,200 90" runs upwards. The last line
/// drawn tells where the pen went.
std::string DescribeLabels(const std::string& instructions) {
    // Letters of 100 x 150 units: their cells are 150 wide, lines 300 apart.
    const HpglDrawing drawing("IN;SP1;SI.25,.375;PU1000,1000;" + instructions);
    std::string text;
    for (_tagPlotNode* node = drawing.Plot().GetPage(0)->firstNode; node; node = node->next) {
        if (!text.empty()) text += "; ";
        if (const PlotTextNode* label = AsText(node)) {
            // The page is turned by a quarter.
            text += std::string(label->text) + " " + Number(label->y) + "," + Number(label->x);
            // The angle is in tenths of a degree, and the turned page makes an upright label -900.
            // Adding 900 gives 0, which isn't printed. Parts of a degree are cut off.
            if (const int angle = (label->font.escapement + 900) % 3600 / 10) text += " " + std::to_string(angle);
        } else if (const PlotPathNode* path = AsPath(node)) {
            PathWalker walker(path->Path());
            PathStep step;
            // Only the first step is read: the place where the path begins.
            walker.Next(step);
            text += "pen " + Number(step.Point().y) + "," + Number(step.Point().x);
        }
    }
    return text;
}

struct Case {
    const char* instructions;
    const char* labels;
};

void ExpectLabels(std::initializer_list<Case> cases) {
    for (const Case& c : cases) EXPECT_EQ(DescribeLabels(c.instructions), c.labels) << c.instructions;
}

// Four cells are 600 wide and a letter is 150 high. LO5 centres both ways, which moves the start
// by 300 and 75 to 700,925; LO7 moves it by the full 600. The origin turns with the text, so DI0,1
// takes the 600 from y.
TEST(Labels, StandAtTheirOrigin) {
    ExpectLabels({
        {"LBABCD\3", "ABCD 1000,1000"},
        {"LO2;LBABCD\3", "ABCD 1000,925"},
        {"LO3;LBABCD\3", "ABCD 1000,850"},
        {"LO5;LBABCD\3", "ABCD 700,925"},
        {"LO7;LBABCD\3", "ABCD 400,1000"},
        {"LO9;LBABCD\3", "ABCD 400,850"},
        {"LO11;LBABCD\3", "ABCD 1038,1056"},
        {"LO15;LBABCD\3", "ABCD 700,925"},
        {"LO19;LBABCD\3", "ABCD 363,794"},
        {"LO21;LBABCD\3", "ABCD 1000,1000"},
        {"LO25;LBABCD\3", "ABCD 1000,1000"},
        {"LO7;LO;LBABCD\3", "ABCD 400,1000"},
        {"DI0,1;LO7;LBABCD\3", "ABCD 1000,400 90"},
        {"SM*;PU2000,2000;SM;", "* 1925,1925"},
    });
}

// In DR1,1 one percent of the sheet is 487.68 by 365.76 units, an angle of 36.87 degrees, printed
// as 36. ES.5,1 doubles the distance of lines, so C is 600 lower.
TEST(Labels, RunAlongTheirPath) {
    ExpectLabels({
        {"DI-1,0;LBAB\3PD", "AB 1000,1000 180; pen 700,1000"},
        {"DR1,1;LBAB\3", "AB 1000,1000 36"},                      // percents of the sheet's sides
        {"DV1;LBAB\3PD", "A 1000,1000; B 1000,700; pen 1000,400"},
        {"DV2;LBAB\3PD", "A 1000,1000; B 850,1000; pen 700,1000"},
        {"DV3;LBAB\3PD", "A 1000,1000; B 1000,1300; pen 1000,1600"},
        {"DV1;LO5;LBAB\3", "A 925,1075; B 925,775"},
        {"SI-.25,-.375;LBAB\3", "AB 1000,1000 180"},
        {"ES.5,1;LBAB\3CP;LBC\3", "AB 1000,1000; C 1000,400"},
    });
}

// A label is split where the pen doesn't simply go on. After ABC two steps back lead from 1450 to
// 1150, where DE begins; one more step back from 1450 puts F at 1300. For LO7 the width is that of
// the whole line, not of each piece: A, B and C in two fonts are 450 wide and start at 550.
TEST(Labels, ObeyControlCharacters) {
    ExpectLabels({
        {"LBAB\bC\3", "AB 1000,1000; C 1150,1000"},                    // one over the other
        {"LBABC\b\bDE\bF\3PD", "ABC 1000,1000; DE 1150,1000; F 1300,1000; pen 1450,1000"},
        {"LBA\b\3LBB\3PD", "A 1000,1000; B 1000,1000; pen 1150,1000"},
        {"DV1;LBAB\bC\3", "A 1000,1000; B 1000,700; C 1000,700"},
        {"LO7;LBAB\b/\3", "AB 700,1000; / 850,1000"},
        {"LBA\tB\3", "A       B 1000,1000"},
        {"LBA\r\nB\3PD", "A 1000,1000; B 1000,700; pen 1150,700"},
        {"LBAB\rC\3", "AB 1000,1000; C 1000,1000"},
        {"LO7;LBA\016B\017C\3", "A 550,1000; B 700,1000; C 850,1000"},  // another font, and back
        {"DT$;LBA;B$LBC$", "A;B 1000,1000; C 1450,1000"},
        {"DT$,0;LBA$", "A$ 1000,1000"},
        {"LO5;DI0,1;IN;PU1000,1000;LBA\3", "A 1000,1000"},
        {"BLA\3CP1,1;LBB\3", "A 1000,1000; B 1300,1300"},
        {"CP-1,0;LBB\3", "B 850,1000"},
        {"CP2;LBB\3", "B 1000,1000"},
        // Without terminators a text ends with its line or its instruction, and never beyond its section.
        {"LBAB;PU2000,2000;LBCD\r\nPD", "AB 1000,1000; CD 2000,2000; pen 2300,2000"},
        {"LBAB\033%0A\033%0BLO1;LBCD\3", "AB 1000,1000; CD 1300,1000"},
        // Symbol sets: Roman-8, PC-850, and Windows where none is named.
        {"SD1,277;SI.25,.375;LB\xCC\3", "\xE4 1000,1000"},
        {"SD1,405;SI.25,.375;LB\x84\3", "\xE4 1000,1000"},
        {"LB\xE4\3", "\xE4 1000,1000"},
    });
}

TEST(Labels, HaveRoomForTheirTails) {
    const HpglDrawing drawing("IN;SP1;SI.25,.375;PU1000,1000;LBgap\3");
    const PlotBox& box = drawing.Plot().GetPage(0)->extents;  // y runs along x here
    // One and a half times the letter height of 150, which leaves space for the tails below the
    // line.
    EXPECT_NEAR(box.x2 - box.x1, 225, 1);
    EXPECT_LT(box.x1, 1000 - 30);
}

TEST(Labels, KeepTheirPlaceInScaledDrawings) {
    // The sheet in units of 10,000: whole numbers would not do for places.
    EXPECT_EQ(DescribeLabels("IP0,0,10000,10000;SC0,1,0,1;PU.25,.5;LBA\3CP;LBB\3"), "A 2500,5000; B 2500,4700");
}

TEST(Labels, TakeTheFontThatIsDefined) {
    // Returns a copy, because the drawing ends with the call.
    const auto fontOf = [](const std::string& instructions) {
        const HpglDrawing drawing("IN;SP1;" + instructions + "LBA\3");
        return AsText(drawing.Plot().GetPage(0)->firstNode)->font;
    };
    PlotFont font = fontOf("SD1,21,2,1,4,12,5,1,6,3,7,5;");
    EXPECT_STREQ(font.faceName, "Times New Roman");
    // A height of 12 points is 12 / 72 inch, 169 units at 1016 to the inch.
    EXPECT_EQ(std::tuple(font.charSet, font.height, font.width, font.italic, font.weight, font.pitchAndFamily),
              std::tuple(0, 169, 0, 1, 700, 18));
    font = fontOf("SD3,10,4,12;SI;");
    // Ten characters to the inch make 1016 / 10 = 102 units for each.
    EXPECT_EQ(std::pair(font.height, font.width), std::pair(169, 102));
    font = fontOf("AD7,4;SD7,3;SA;");
    EXPECT_STREQ(font.faceName, "Helvetica");
    font = fontOf("SD7,4148;");        // with the maker's number
    EXPECT_STREQ(font.faceName, "Univers");
    font = fontOf("SD7,3,6,99,7,5;");  // what comes before a fault holds
    EXPECT_STREQ(font.faceName, "Courier New");
    font = fontOf("IP0,0,10000,10000;SR;");
    // By default SR takes 1.5 percent of the height and 0.75 of the width, 150 and 75 units. The
    // font is half as large again.
    EXPECT_EQ(std::pair(font.height, font.width), std::pair(225, 113));
}

TEST(Labels, DrawDownloadedCharacters) {
    // Defines the character 65, an A, as two strokes; -128 lifts the pen between them.
    const std::string one = "IN;SP1;SI.25,.375;SD1,531;DL65,0,0,9,9,-128,0,9,9,0;";
    const HpglDrawing drawing(one + "PU100,100;LBAxA\3");
    // Nine steps become 90 units across and 135 up. The x isn't defined: it draws nothing and
    // takes no room, so the second A follows one cell of 150 after the first.
    EXPECT_EQ(Describe(drawing), "1: 100,100 190,235; 100,235 190,100 | 1: 250,100 340,235; 250,235 340,100");
    // DL with a number alone removes the character again.
    EXPECT_EQ(Describe(HpglDrawing(one + "DL65;LBA\3")), "");
}

}  // namespace
