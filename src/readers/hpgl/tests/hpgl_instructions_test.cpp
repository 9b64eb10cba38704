/*
 * Checks instruction by instruction what the reader makes of a short HP-GL/2 text. Where the shape
 * matters, ExpectDrawn compares the first page, as Describe writes it, with the expected strokes.
 * Where the settings matter, a table sets them, a line or rectangle is added to carry them, and
 * Attributes fetches what that last node was given. Each case loads a drawing of its own, so no
 * setting passes from one case to the next.
 */
#include <cstring>

#include "hpgl_drawing.h"

namespace {

// One text and what Describe should say of it, in plotter units rounded to a tenth.
struct Case {
    const char* text;
    const char* drawn;
};

// Looks at the first page only, and wants the text to be accepted even where nothing is drawn from
// it.
void ExpectDrawn(std::initializer_list<Case> cases) {
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        const HpglDrawing drawing(c.text);
        EXPECT_TRUE(drawing.loaded);
        EXPECT_EQ(Describe(drawing), c.drawn);
    }
}

// The settings of what was drawn last, or null if that is no path. Callers use the result
// unchecked, so their text must end with a line or a fill. With a temporary drawing the result has
// to be read within the same expression.
const PlotPathAttributes* Attributes(const HpglDrawing& drawing) {
    const _tagPlotPage* const page = drawing.Plot().LastPage();
    const PlotPathNode* const node = AsPath(page->lastNode);
    return node ? node->attributes : nullptr;
}

// Names may be in small letters, split by blanks or unknown, and numbers need no comma between
// them: 1.25.5,3 is read as 1.25, .5 and 3, of which the 3 lacks a partner and is dropped. Numbers
// too large are held at the limit, here -8388608. An E followed by digits belongs to the number,
// but in 25e-1EA1,1 the second E begins the instruction EA.
TEST(HpglInstructions, AreFoundInCarelessText) {
    // In the raster case the 4 before W counts the bytes to skip, which are "PD9;"; reading goes
    // on at SP1.
    ExpectDrawn({
        {"SP1;PU10,10;PD20,20;", "1: 10,10 20,20"},
        {"sp1pu10,10pd20,20", "1: 10,10 20,20"},
        {"SP1 P U 10 10 P\r\nD20 20", "1: 10,10 20,20"},
        {"SP1;XY1,2;PU10,10;ZZPD+20,-.5", "1: 10,10 20,-0.5"},
        {"SP1;PD10,10,20;", "1: 0,0 10,10"},  // half a point is dropped
        {"SP1;PD10,0;AA10,10;PD20,0;CI;PD20,5",
         "1: 0,0 10,0 20,0 20,5"},  // what lacks parameters is left out, nothing else
        {"SP1;PD1.25.5,3", "1: 0,0 1.3,0.5"},
        {"SP1;PD12\r\n34,5", "1: 0,0 1234,5"},  // a number may be cut by the end of a line
        {"SP1;CO\"PD9,9;\";PD1,1", "1: 0,0 1,1"},
        {"SP1;MG\"PD9,9;PG\";PD1,1", "1: 0,0 1,1"},  // the text of an instruction that does nothing here
        {"SP1;MG\"no end;PD1,1", "1: 0,0 1,1"},
        {"SP1;CO old style PD9,9;PD1,1", "1: 0,0 1,1"},
        {"\033.(;\033.I81;;17:\033.YSP1;PD1,1", "1: 0,0 1,1"},  // plotter control
        {"\033ESP1;PD1,1", "1: 0,0 1,1"},
        {"\033*b4WPD9;SP1;PD1,1", "1: 0,0 1,1"},  // a raster row isn't text
        {"SP1;LBPD9,9;\003PU0,0PD1,1", "'PD9,9;' | 1: 0,0 1,1"},
        {"", ""},
        {"PD-9999999999999999999999999,5;", "0: 0,0 -8388608,5"},
        {"SP1;PD1.5E+1,25e-1EA1,1", "1: 0,0 15,2.5; 15,2.5 1,2.5 1,1 15,1 z"},  // exponents, which plotters don't know
    });
}

// The points of BR count from the start of their own curve, not from the point before: from 9,9
// the first curve ends at 12,9, and the second adds 4, 5 and 6 to that, which gives 16, 17 and 18.
// With the pen up a curve just moves the pen to its end.
TEST(HpglInstructions, MoveThePen) {
    ExpectDrawn({
        {"SP1;PU5,5;PD;PU", "1: 5,5 5,5"},                              // a dot
        {"SP1;PU5,5;PD;PA9,5;PU", "1: 5,5 9,5"},
        {"SP1;PU10,10;PR;PD5,0,0,5;PA;PD0,0", "1: 10,10 15,10 15,15 0,0"},
        {"SP1;PA10,10;PR5,5;PD1,1", "1: 15,15 16,16"},
        {"SP1;PD1,0;PU5,5;PD6,5;SP2;PD7,5", "1: 0,0 1,0; 5,5 6,5 | 2: 6,5 7,5"},  // strokes of one pen share a node
        {"SP1;PD;BZ1,1,2,2,3,3", "1: 0,0 c0,0 1,1 2,2 3,3"},
        {"SP1;PU9,9;PD;BR1,0,2,0,3,0,4,0,5,0,6,0", "1: 9,9 c9,9 10,9 11,9 12,9 c12,9 16,9 17,9 18,9"},
        {"SP1;BZ1,1,2,2,3,3;PD4,4", "1: 3,3 4,4"},
    });
}

// An arc becomes chords, and the last angle is the step: 90 degrees in steps of 45 pass 7.1,7.1 on
// the way to 0,10. In AT the middle point decides the direction and so whether the arc goes the
// long way round.
TEST(HpglInstructions, DrawArcs) {
    // In AT40,10,30,10 the middle point lies on the line beyond the end. No circle fits, so the
    // way leads off the page on one side and comes back from the far edge at 48768.
    ExpectDrawn({
        {"SP1;PU10,0;PD;AA0,0,90,45;PD0,0", "1: 10,0 7.1,7.1 0,10 0,0"},
        {"SP1;PU10,0;AA0,0,90;PD0,0", "1: 0,10 0,0"},                   // with the pen up it only moves
        {"SP1;PU10,0;PD;AR-10,0,-90,45", "1: 10,0 7.1,-7.1 0,-10"},
        {"SP1;PU10,0;PD;AA0,0,0.3", "1: 10,0 10,0.1"},
        {"SP1;PU10,0;PD;AT7.071,7.071,0,10,45", "1: 10,0 7.1,7.1 0,10"},
        {"SP1;PU10,0;PD;AT7.071,-7.071,0,-10,45", "1: 10,0 7.1,-7.1 0,-10"},
        {"SP1;PU10,0;PD;AT0,-10,0,10,90", "1: 10,0 0,-10 -10,0 0,10"},  // the long way round
        {"SP1;PU10,0;PD;RT-10,10,-20,0,90", "1: 10,0 0,10 -10,0"},
        {"SP1;PU10,0;PD;AT20,0,30,0", "1: 10,0 30,0"},
        {"SP1;PU10,0;PD;AT10,0,10,0", "1: 10,0 10,0"},
        {"SP1;PU10,0;PD;AT-10,0,10,0,90", "1: 10,0 0,10 -10,0 0,-10 10,0"},
        {"SP1;PU10,10;PD;AT40,10,30,10", "1: 10,10 0,10; 48768,10 30,10"},
        {"SP1;PU5,5;CI10,90;PD6,6", "1: 15,5 5,15 -5,5 5,-5 15,5 z; 5,5 6,6"},
        {"SP1;CT1;CI10,10", "1: 10,0 -10,0 10,0 z"},                    // a deviation of the whole radius
    });
    // The number of chords is the sweep divided by the step: 90 / 5 = 18, and 90 / 7 = 12.9 gives
    // 13. A step of 0.1 is raised to 0.5, hence 10 / 0.5 = 20, and a sweep of 40000 is cut to one
    // turn, 360 / 10 = 36. After CT1 the value is the distance between chord and arc: 1 at a
    // radius of 100 means about 16.2 degrees, so 22 chords.
    const struct {
        const char* text;
        int lines;
    } counts[] = {{"PU100,0;PD;AA0,0,90,5", 18}, {"PU100,0;PD;AA0,0,90,7", 13},     {"PU100,0;PD;AA0,0,10,0.1", 20},
                  {"CI100,400", 72},             {"CT1;CI100,1", 22},               {"CT1;CI100,0", 3600},
                  {"CT1;CI0,5", 1},           {"PU100,0;PD;AA0,0,40000,10", 36}};
    for (const auto& [text, lines] : counts) {
        SCOPED_TRACE(text);
        const HpglDrawing drawing(text);
        int found = 0;
        // These texts leave nothing but paths on the page, so AsPath is used without a check.
        for (_tagPlotNode* node = drawing.Plot().GetPage(0)->firstNode; node; node = node->next) {
            PathWalker walker(AsPath(node)->Path());
            for (PathStep step; walker.Next(step);) found += step.command == PathCommand::LineTo;
        }
        EXPECT_EQ(found, lines);
    }
}

// The polygon stays stored after use: FP and EP can both draw it, each with the pen chosen at that
// time. A second PM1 in a row adds no empty figure. EP leaves out the pen-up stretches, and a full
// circle from EW has no lines to the centre, while WG still starts there.
TEST(HpglInstructions, FillAndEdgePolygons) {
    ExpectDrawn({
        {"SP1;PM0;PD9,0,9,9;PM2;FP;SP2;EP", "fill 1: 0,0 9,0 9,9 z | 2: 0,0 9,0 9,9 z"},
        {"SP1;PM0;PD9,0,9,9;PM1;PM1;PU1,1;PD2,1,2,2;PM2;FP", "fill 1: 0,0 9,0 9,9 z; 1,1 2,1 2,2 z"},
        {"SP1;PM0;PD9,0;PU9,9;PM2;EP", "1: 0,0 9,0 ~9,9"},              // ends with the pen up: stays open
        {"SP1;PM;PU5,5;CI5,90;PM2;FP", "fill 1: 10,5 5,10 0,5 5,0 10,5 z"},
        {"SP1;PD;PM0;PA9,0,9,9;PM2;EP;PD0,5", "1: 0,0 0,0; 0,0 9,0 9,9 z; 0,0 0,5"},  // the pen is back where it was
        {"SP1;PM0;PD9,9;SP3;PM2;EP", "1: 0,0 9,9 z"},                   // settings wait for the end of the polygon
        {"SP1;PM0;PD9,0,9,9;IN;SP1;PD1,1", "1: 0,0 1,1"},               // a new plot ends what was never finished
        {"SP1;RA4,3", "fill 1: 0,0 4,0 4,3 0,3 z"},
        {"SP1;PU1,1;ER0,3", "1: 1,1 2,1 2,4 1,4 z"},
        {"SP1;PU1,1;PD;EA2,2;PD9,9", "1: 1,1 1,1; 1,1 2,1 2,2 1,2 z; 1,1 9,9"},
        {"SP1;ER5;RR4,3", "fill 1: 0,0 4,0 4,3 0,3 z"},
        {"SP1;EW10,0,90,45", "1: 0,0 10,0 7.1,7.1 0,10 z"},
        {"SP1;EW10,0,360,90", "1: 10,0 0,10 -10,0 0,-10 10,0 z"},
        {"SP1;WG10,0,360,90", "fill 1: 0,0 10,0 0,10 -10,0 0,-10 10,0 z"},
        {"FP;EP;PM2;PM1", ""},
    });
}

// The flag '=' holds for one pair: the first pair is the place 5,5, the next is a move by 2,1 and
// ends at 7,6. With two bits of fraction the bytes that gave 5 give 5 / 4 = 1.25, printed as 1.3.
TEST(HpglInstructions, ReadEncodedPolylines) {
    // After a damaged byte everything up to the semicolon is skipped, so PD9,9 draws nothing and
    // PD1,1 does. An escape sequence ends the data as well, and the next section goes on from 5,5.
    ExpectDrawn({
        {"SP1;PE<=\xC9\xC9\xC3\xC1;PD0,0", "1: 5,5 7,6 0,0"},
        {"SP1;PE7<=\x69\x69\x63\x61;", "1: 5,5 7,6"},                   // seven bits
        {"SP1;PE=\x40\xC0\xBF;", "1: 0,0 -32,0"},                       // two digits, the lower one first
        {"SP1;PE>\xC3\xC9\xC9;", "1: 0,0 1.3,1.3"},                     // two bits of fraction
        {"SP1;PE:\xC5\xC9\xC9;", "3: 0,0 5,5"},
        {"SP1;PR;PE\xC9\xC9;PD1,1", "1: 0,0 5,5 6,6"},                  // and relative moves go on after it
        {"SP1;PD5,5;PE<;PA9,9", "1: 0,0 5,5"},
        {"SP1;PE9=\xC3\xC3\xC9\xC9;", "fill 1: 2,2 7,2 7,7 2,7 z"},
        {"SP1;PE\xC9\xC9\xA9PD9,9;PD1,1", "1: 0,0 5,5 1,1"},            // damaged data isn't taken for instructions
        {"SP1;PE\xC9\xC9 \r\n;PD1,1", "1: 0,0 5,5 1,1"},
        {"SP1;PE\xC9\xC9\033%0A\033%0BPD1,1", "1: 0,0 5,5 | 1: 5,5 1,1"},
    });
}

// Pen numbers too high wrap round, but never to pen 0: with 8 pens, 300 becomes (300 - 1) % 7 + 1
// = 6. NP5 is rounded up to 8 pens, so 9 becomes 2.
TEST(HpglInstructions, SetPens) {
    // Widths are in millimetres. P1 and P2 at 0,0 and 3000,4000 are 5000 units apart, which is 125
    // mm, so one percent is 1.25.
    const struct {
        const char* text;
        int pen;
        float width;
    } cases[] = {{"NP8;SP300;", 6, 0.354f},
                 {"SP-3;", 0, 0.354f},
                 {"SP2;SP;", 0, 0.354f},
                 {"NP5;SP9;", 2, 0.354f},
                 {"NP0;SP200;", 200, 0.354f},
                 {"IN;DF;SP7;", 7, 0.354f},
                 {"SP1;PW0;", 1, 0.0635f},
                 {"SP1;PW1000;", 1, 819.1f},
                 {"SP1;PW0.5,300;", 1, 0.354f},
                 {"SP2;PW0.5,2;PW0.7,1;", 2, 0.5f},
                 {"SP1;PW2;WU7;", 1, 0.354f},
                 {"SP1;PW2;WU1;", 1, 2},
                 {"SP1;IP0,0,3000,4000;WU1;PW1;", 1, 1.25f},  // percent of the diagonal
                 {"SP1;IP0,0,3000,4000;WU1;PW;", 1, 0.125f}};
    for (const auto& [text, pen, width] : cases) {
        SCOPED_TRACE(text);
        // A setting shows only in something drawn with it, so a line is added.
        const HpglDrawing drawing(std::string(text) + "PD9,9");
        EXPECT_EQ(Attributes(drawing)->pen, pen);
        EXPECT_FLOAT_EQ(Attributes(drawing)->width, width);
    }
    // Red is in the lowest byte. With colours that run to 100, the 50 of PC9,50,100,0 becomes 0x7F
    // for red and the 100 becomes 0xFF for green.
    const struct {
        const char* text;
        uint32_t colour;
    } colours[] = {{"SP7;", 0}, {"PC7,255,255,255;SP7;", 0xFFFFFF}, {"SP1;", 0x0000FF}, {"NP2;PC1;SP1;", 0},
                   {"NP16;PC9,128,128,128;SP9;", 0x808080},
                   {"NP16;CR0,100,100,0,0,100;PC9,50,100,0;SP9;", 0x00FF7F}, {"PC;SP3;", 0x030303}, {"PC3;SP3;", 0},
                   {"RA9,9;", 0}, {"SP0;", 0}, {"SP0;RA9,9;", 0xFFFFFF}, {"PC0,0,0,0;SP0;RA9,9;", 0}};
    for (const auto& [text, colour] : colours) {
        SCOPED_TRACE(text);
        // Texts with RA draw a rectangle already. Pen 0 fills in white only after SP0 has chosen
        // it, and in black before that.
        EXPECT_EQ(Attributes(HpglDrawing(text + std::string(std::strstr(text, "RA") ? "" : "PD9,9")))->colour, colour);
    }
}

TEST(HpglInstructions, SetLineTypesAndEnds) {
    // The corners are 5000 units apart. The default pattern of 4 percent is thus 200, and 10
    // percent is 500; with unit 1 the length is kept in millimetres as given. LT99 brings back the
    // type that LT switched off, together with its length, and an unknown type such as 12 changes
    // nothing.
    const struct {
        const char* text;
        int present, number;
        float length;
        int unit;
    } types[] = {{"LT3;", 1, 3, 200, 0},         {"LT3,10;", 1, 3, 500, 0},       {"LT-3,10,1;", 1, -3, 10, 1},
                 {"LT3,10;LT;LT99;", 1, 3, 500, 0}, {"LT3;LT;", 0, 3, 200, 0},    {"LT3,10;LT12;", 1, 3, 500, 0},
                 {"LT3,10;LT4;", 1, 4, 500, 0},  {"LT3,0,1;", 1, 3, 5, 1},  {"LT3,10,1;LT99;", 1, 3, 10, 1},
                 {"LT3,10,1;DF;LT2;", 1, 2, 200, 0}};
    for (const auto& [text, present, number, length, unit] : types) {
        SCOPED_TRACE(text);
        const HpglDrawing drawing(std::string("IP0,0,3000,4000;") + text + "PD9,9");
        const PlotPathAttributes& a = *Attributes(drawing);
        EXPECT_EQ(a.hasLineType, present);
        EXPECT_EQ(a.lineType, number);
        EXPECT_FLOAT_EQ(a.patternLength, length);
        EXPECT_EQ(a.patternUnit, unit);
    }
    // LA takes pairs of kind and value: 1 for the ends, 2 for the joins, 3 for the miter limit.
    const HpglDrawing ends("LA1,4,2,4,3,7;PD9,9");
    EXPECT_EQ(Attributes(ends)->lineCap, 0);
    EXPECT_EQ(Attributes(ends)->lineJoin, 0);
    EXPECT_EQ(Attributes(ends)->miterLimit, 7);
    // A positive number defines its negative twin too, with the pattern moved so that it starts
    // and ends in half a dash: 50 50 becomes 25 50 25. In 70 10 20 both outer parts are dashes, so
    // they are joined and halved, (70 + 20) / 2 = 45.
    ExpectDrawn({
        {"SP1;PD1,1;UL2,50,50;PD2,2", "1: 0,0 1,1 | type 2: 50 50 | type -2: 25 50 25 | 1: 1,1 2,2"},
        {"UL2,70,10,20", "type 2: 70 10 20 | type -2: 45 10 45"},
        {"UL2,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,4",
         "type 2: 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 4 | type -2: 0.5 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 0.5"},
        {"UL-3,5,5;UL-3", "type -3: 5 5 | type -3: 35 30 35"},
        {"UL0,1;UL9,1", ""},
    });
}

TEST(HpglInstructions, SetFills) {
    // Without a value the spacing is one percent of the 5000 units between the corners, 50. Each
    // type keeps its own value: FT4 doesn't take over the 100 of FT3. In the last case one user
    // unit is 3000 / 10 = 300 units, and SC afterwards doesn't change it.
    const struct {
        const char* text;
        int type;
        float first, second;
    } cases[] = {{"FT3;", 3, 50, 0},         {"FT3,100,45;FT4;", 4, 50, 0}, {"FT3,100;FT3;", 3, 100, 0},
                 {"FT21,9;", 21, 1, 0},      {"FT11,5,2;", 11, 5, 0},       {"FT10;", 10, 50, 0},
                 {"FT10,30;FT10;", 10, 30, 0}, {"FT99;", 1, 0, 0},
                 {"SC0,10,0,20;FT3,1;FT3;SC;", 3, 300, 0}};  // in user units, kept as it lies on the page
    for (const auto& [text, type, first, second] : cases) {
        SCOPED_TRACE(text);
        const HpglDrawing drawing(std::string("IP0,0,3000,4000;") + text + "RA9,9");
        EXPECT_EQ(Attributes(drawing)->fillType, type);
        EXPECT_FLOAT_EQ(Attributes(drawing)->fillSpacing, first);
    }
    // A pattern of the drawing's own; who draws none takes the shade of its density.
    const struct {
        const char* text;
        float density;
        uint32_t colour;
    } patterns[] = {{"RF2,2,2,0,1,0,0;FT11,2;", 25, 0x0000FF},
                    {"RF2,4,8,1,1;FT11,2;", 6.25f, 0x0000FF},
                    {"PC2,255,0,0;PC3,0,0,255;RF1,2,2,2,3,0,0;FT11,1;", 50, 0x7F007F},
                    {"PC2,255,0,0;SP2;RF1,1,2,0,1;FT11,1,1;", 50, 0x0000FF},
                    {"RF1,2,1,0,0;FT11,1;", 0, 0}};
    for (const auto& [text, density, colour] : patterns) {
        SCOPED_TRACE(text);
        const HpglDrawing drawing(std::string(text) + "RA9,9");
        EXPECT_EQ(Attributes(drawing)->fillType, 10);
        EXPECT_FLOAT_EQ(Attributes(drawing)->fillSpacing, density);
        EXPECT_EQ(Attributes(drawing)->colour, colour);
    }
    EXPECT_EQ(Attributes(HpglDrawing("RF1,2,1,0,1;RF;FT11,1;RA9,9"))->fillType, 11) << "solid again";
    // It turns with the drawing: its first row, read along x, runs down the page.
    const HpglDrawing turned("INRF1,3,2,1,0,0,1,1,2;FT11,1;RA9,9");
    const PlotFillPattern* const pattern = turned.Plot().FillPattern(Attributes(turned)->pattern);
    // Stops here if there is no pattern; the lines below would follow a null pointer.
    ASSERT_TRUE(pattern);
    EXPECT_EQ(pattern->width, 2);
    // Three dots wide and two high becomes two wide and three high. The first row 1 0 0 is now the
    // right column from the top down, the second row 1 1 2 the left one.
    EXPECT_EQ(pattern->dots, (std::vector<uint8_t>{1, 1, 1, 0, 2, 0}));
    EXPECT_EQ(pattern->inks.size(), 2u);
    EXPECT_FALSE(pattern->opaque);
    // Hatching turns with the drawing: what runs along x runs down the page.
    EXPECT_NEAR(std::abs(Attributes(HpglDrawing("FT3,100,0;RA9,9"))->fillAngle), 90, 0.01);
    // 30 - 90 = -60. Above the sign doesn't matter, because hatching at 90 and at -90 degrees is
    // the same.
    EXPECT_NEAR(Attributes(HpglDrawing("FT3,100,30;RA9,9"))->fillAngle, -60, 0.01);
}

// Letters alone don't make a drawing, even if pairs of them could be read as names. An empty text,
// or one whose instructions draw nothing, is still accepted.
TEST(HpglInstructions, OtherFilesFail) {
    for (const char* text :
         {"Dear reader, this is a letter.", "0\nSECTION\n2\nENTITIES\n0\nVERTEX\n8\nDOORS\n10\n12.5"})
        EXPECT_NE(HpglDrawing(text).Failure().find("no HP-GL/2"), std::string::npos) << text;
    for (const char* text : {"", "IN;SP0;PG;", "IN;XX;PU0,0;PG;"}) EXPECT_TRUE(HpglDrawing(text).loaded) << text;
}

// A code given with MC is kept whether merging is on or off. Without one, MC1 takes 168, and a bad
// value such as 5 puts back the default of 252.
TEST(HpglInstructions, SetMerging) {
    const struct {
        const char* text;
        int opcode, flag;
    } cases[] = {{"", 252, 0}, {"MC1;", 168, 1}, {"MC1,90;", 90, 1}, {"MC0,90;", 90, 0}, {"MC1;MC5;", 252, 0}};
    for (const auto& [text, opcode, flag] : cases) {
        SCOPED_TRACE(text);
        const HpglDrawing drawing(std::string(text) + "PD9,9");
        EXPECT_EQ(Attributes(drawing)->mergeMode, opcode);
        EXPECT_EQ(Attributes(drawing)->mergeFlag, flag);
    }
}

}  // namespace
