/*
 * Checks where things come to lie on a page and how a text is divided into pages, sections and
 * nodes. The page is turned by a quarter: what the drawing calls x is y here, so expected points
 * and boxes have their axes swapped against the instructions. LastPoint follows the nodes of the
 * last page to the final point drawn, which lets one line test a whole chain of scaling, rotation
 * and paper size. The later tests cover windows, extents, long paths and loading that is stopped
 * or fails.
 */
#include <cmath>

#include "hpgl_drawing.h"

namespace {

/// Where the last point of the drawing lies on its page.
PlotPoint LastPoint(const HpglDrawing& drawing) {
    // Stays at -1,-1 if nothing was drawn. Steps that end or close a figure have no points and are
    // passed over.
    PlotPoint last{-1, -1};
    for (_tagPlotNode* node = drawing.Plot().LastPage()->firstNode; node; node = node->next) {
        const PlotPathNode* const path = AsPath(node);
        if (!path) continue;
        PathWalker walker(path->Path());
        for (PathStep step; walker.Next(step);)
            if (step.points) last = step.Point(step.points - 1);
    }
    return last;
}

// The default page is 36576 by 48768 units, so RO180 puts 100,200 at 36576 - 200 and 48768 - 100.
TEST(HpglPage, CoordinatesReachThePage) {
    struct Case {
        const char* text;
        PlotPoint at;
    };
    // With equal scales, 100 by 100 user units take 1000 of the 2000 units in height. The rest is
    // split in halves, so 10 lies at 500 + 100 = 600, or at 1000 + 100 when all of the rest goes
    // below. IP with one point shifts the second along, keeping the distance.
    for (const Case& c : std::initializer_list<Case>{
             {"PD100,200", {200, 100}},
             {"RO90;PD100,200", {100, 48568}},
             {"RO180;PD100,200", {36376, 48668}},
             {"RO270;PD100,200", {36476, 200}},
             {"RO45;PD100,200", {200, 100}},
             // Wider than long: three quarters further.
             {"PS1000,3000;PD100,200", {2900, 200}},
             {"PS1000,3000;RO90;PD100,200", {200, 100}},
             {"IP0,0,1000,2000;SC0,100,0,100;PD10,10", {200, 100}},
             {"IP0,0,1000,2000;SC0,100,0,100,1;PD10,10", {600, 100}},
             {"IP0,0,1000,2000;SC0,100,0,100,1,0,100;PD10,10", {1100, 100}},
             {"IP1000,2000;SC0,10,0,10,2;PD10,10", {2100, 1100}},
             {"SC0,100,0,100;SC5,5,0,1;SC0,1;SC0,0,0,1,2;SC0,1,0,1,7;IP0,0,1000,1000;PD50,50", {500, 500}},
             {"SC0,100,0,100;IP0,0,1000,1000;SC;PD50,50", {50, 50}},
             {"SC0,100,0,100;DF;PD50,50", {50, 50}},
             {"IP0,0,4000,4000;IP1000,1000;SC0,4,0,4;PD1,1", {2000, 2000}},
             {"IP0,0,0,0;SC0,1,0,1;PD5,5", {5, 5}},
             {"IR;SC0,2,0,2;PD1,1", {18288, 24384}},
             {"IR0,0,50,50;SC0,1,0,1;PD1,1", {18288, 24384}},
             // P1 and P2 are the corners of the page as the drawing sees it, until it sets them itself.
             {"PS16000,11000;SC0,1,0,1;PD1,1", {11000, 16000}},
             {"PS16000,11000;IP;SC0,1,0,1;PD1,1", {11000, 16000}},
             {"PS16000,11000;RO90;IP;SC0,1,0,1;PD1,1", {11000, 0}},
             {"PS11000,16000;SC0,1,0,1;PD1,1", {0, 11000}},
             {"PS11000,16000;IR0,0,100,100;SC0,1,0,1;PD1,1", {0, 11000}},
             {"IP0,0,1000,1000;PS16000,11000;SC0,1,0,1;PD1,1", {1000, 1000}},
             {"PS16000,11000;IP0,0,9,9;IN;SC0,1,0,1;PD1,1", {11000, 16000}},
             {"PS16000,11000;PG;IN;PD100,200", {200, 100}},
             {"PS11000,16000;PG;IN;PD100,200", {15900, 200}},
             // Map coordinates keep their places.
             {"IP0,0,10000,10000;SC4500000,4500100,5600000,5600100;PD4500050.25,5600012.75", {1275, 5025}}}) {
        SCOPED_TRACE(c.text);
        const PlotPoint at = LastPoint(HpglDrawing(c.text));
        // Near 5,600,000 a 32-bit float moves in steps of 0.5, which is 50 units at the scale of
        // the map case. This tolerance therefore needs doubles all the way.
        EXPECT_NEAR(at.x, c.at.x, 0.01);
        EXPECT_NEAR(at.y, c.at.y, 0.01);
    }
}

TEST(HpglPage, ThePenStaysWhereItIsWhenTheScaleChanges) {
    // PU sets 1000,2000 in plotter units. After SC one user unit is 100 units, so PD20,20 goes to
    // 2000,2000, but it still starts where the pen stood.
    const HpglDrawing drawing("IP0,0,10000,10000;SP1;PU1000,2000;SC0,100,0,100;PD20,20;SC;PD3000,3000");
    EXPECT_EQ(Describe(drawing), "1: 1000,2000 2000,2000; 2000,2000 3000,3000");
}

TEST(HpglPage, WindowsLimitWhatShows) {
    HpglDrawing drawing("SP1;IW100,200,300,400;PU0,300;PD1000,300;PU0,0;SP2;PD10,10;IW;SP1;PD20,20");
    const _tagPlotPage& page = *drawing.Plot().GetPage(0);
    EXPECT_EQ(page.firstNode->window, (PlotBox{200, 100, 400, 300}));
    // The box of a node is that of the whole line, uncut. Only the extents of the page take the
    // window into account: the stroke from 0,0 to 10,10 lies outside it, so they begin at 10,10
    // and not at 0,0.
    EXPECT_EQ(page.firstNode->box, (PlotBox{300, 0, 300, 1000}));
    EXPECT_EQ(page.lastNode->window, PlotBox{});
    EXPECT_EQ(page.extents, (PlotBox{10, 10, 400, 300}));
    // Labels too, as far as they show; and DF ends a window, but not for what was drawn before.
    const HpglDrawing labels("SP1;IW100,200,300,400;PU250,400;LBLong text\3PU0,300;PD1000,300;DF;PD1000,500");
    _tagPlotNode* const label = labels.Plot().GetPage(0)->firstNode;
    EXPECT_EQ(label->window, (PlotBox{200, 100, 400, 300}));
    // DF came after this line, so the line keeps its window, and the stroke after DF may reach
    // 500.
    EXPECT_EQ(label->next->window, label->window);
    EXPECT_EQ(labels.Plot().GetPage(0)->extents, (PlotBox{299, 100, 500, 1001}));
}

TEST(HpglPage, CurvesCountByTheirLine) {
    // The control points lie at 400, but the curve itself rises only to 3/4 of that, 300.
    const HpglDrawing drawing("SP1;PD;BZ0,400,1000,400,1000,0");
    const PlotBox& box = drawing.Plot().GetPage(0)->extents;
    EXPECT_EQ(box, (PlotBox{0, 0, 300, 1000}));
}

TEST(HpglPage, PagesAreKeptApart) {
    HpglDrawing drawing("IN;SP1;PD100,0;PG;SP2;PD200,0;PG;SP3;PD300,300;PG;IN;SP0;UL1;PG;");
    // What follows the third page, including its settings and the last PG, draws nothing and adds
    // no page.
    EXPECT_EQ(drawing.params.pages, 3);
    EXPECT_EQ(Describe(drawing, 1), "2: 0,0 200,0");
    _tagQueryPageParams query;
    // Pages count from 0. The number has to be set before the call, which then fills in the
    // extents and pens of that page alone.
    query.page = 2;
    drawing.QueryPage(query);
    EXPECT_EQ(query.extents, (PlotBox{0, 0, 300, 300}));
    EXPECT_EQ(query.pens.pens[3].enabled, 1);
    EXPECT_EQ(query.pens.pens[1].enabled, 0);
    IntSize size;
    drawing.GetLogicalSize(size, 2);
    EXPECT_EQ(size.cx, 320);
    // A page is drawn alone, and so brings the line types of the pages before it.
    EXPECT_EQ(Describe(HpglDrawing("UL-3,60,40;PG1;SP1;PD9,9"), 1), "type -3: 60 40 | 1: 0,0 9,9");
    // Only with a value an empty page is fed too.
    EXPECT_EQ(HpglDrawing("PG;IN;SP1;PD9,9;PG;PG;PD9,9").params.pages, 2);
    EXPECT_EQ(HpglDrawing("PG1;IN;SP1;PD9,9").params.pages, 2);
    const HpglDrawing empty("");
    EXPECT_TRUE(empty.loaded);
    EXPECT_EQ(empty.params.pages, 1);
}

TEST(HpglPage, LongLinesAreCutWithoutGaps) {
    std::string text = "SP1;PD";
    // The second coordinate goes from 0 to 6 and back, so the points don't lie on one straight
    // line.
    for (int i = 1; i <= 3000; ++i) text += std::to_string(i) + "," + std::to_string(i % 7) + ",";
    const HpglDrawing drawing(text);
    PlotPoint last;
    int nodes = 0, points = 0;
    for (_tagPlotNode* node = drawing.Plot().GetPage(0)->firstNode; node; node = node->next, ++nodes) {
        EXPECT_LE(AsPath(node)->pathLength, 2010u);
        PathWalker walker(AsPath(node)->Path());
        for (PathStep step; walker.Next(step);) {
            // Each node must start where the last line of the node before it ended. For the first
            // node, that is the pen's start at 0,0.
            if (step.command == PathCommand::MoveTo) { EXPECT_EQ(step.Point(), last); }
            if (step.command == PathCommand::LineTo) last = step.Point(), ++points;
        }
    }
    // A point takes three entries of the path, so 2010 entries hold 670 points at most, and 3000
    // points need five nodes.
    EXPECT_EQ(nodes, 5);
    EXPECT_EQ(points, 3000);
}

TEST(HpglPage, LargePolygonsAreWhole) {
    std::string text = "SP1;PM0;PD";
    for (int i = 1; i <= 60000; ++i) text += std::to_string(i) + ",5,";
    const HpglDrawing drawing(text + ";PM2;FP");
    // A fill can't be cut like a line, since each part would be filled by itself. The length is
    // one entry at each end and three for each of 60,001 points, the start included.
    EXPECT_EQ(AsPath(drawing.Plot().GetPage(0)->firstNode)->pathLength, 1u + 3 * 60001 + 1);
}

TEST(HpglPage, LanguagesFollowOneAnother) {
    struct Case {
        const char* text;
        const char* drawn;
        int kind;
    };
    // Of these texts only those with a single section from \033%0B to \033%0A are of kind 3. The
    // pen keeps its place from one section to the next. A new section drops an unfinished polygon,
    // but the pen stays at 9,9.
    for (const Case& c : std::initializer_list<Case>{
             {"\033E\033%0BSP1;PD1,1;\033%0A\033E\033%-12345X", "1: 0,0 1,1", 2},
             {"\033%0BSP1;PD1,1;\033%0A", "1: 0,0 1,1", 3},
             {"\033 % 0 BSP1;PD1,1;\033%\r\n0A", "1: 0,0 1,1", 3},
             {"\033%0BSP1;PD1,1;\033%0A\033%0BPD2,2;", "1: 0,0 1,1 | 1: 1,1 2,2", 2},
             {"\033%-1BSP1;PD1,1;", "1: 0,0 1,1", 2},
             {"\033%5QSP1;PD1,1;", "1: 0,0 1,1", 2},
             {"\033%0BSP1;PM0;PD9,9\033%0B;PD1,1;", "1: 9,9 1,1", 2}}) {
        SCOPED_TRACE(c.text);
        HpglDrawing drawing(c.text);
        EXPECT_EQ(Describe(drawing), c.drawn);
        _tagQueryFileParams query;
        drawing.QueryFile(query);
        EXPECT_EQ(query.kind, c.kind);
    }
}

TEST(HpglPage, LoadingCanBeWatchedAndStopped) {
    std::string text;
    for (int i = 0; i < 1000; ++i) text += "PU0,0;PD9,9;";
    CHPGL2 reader;
    int last = 0, calls = 0;
    // The percentage has to rise with each call, so after 40 calls it is at least 40. That it is
    // exactly 40 in the end shows both steps of one percent and no further call after the cancel.
    reader.progress = [&](int percent, int64_t, bool& cancel) {
        EXPECT_GT(percent, last);
        last = percent;
        cancel = ++calls == 40;
    };
    loadParamBlk_t params;
    EXPECT_FALSE(reader.LoadData(text, "long.plt", params));
    EXPECT_EQ(last, 40);
    EXPECT_NE(reader.Failure().find("long.plt"), std::string::npos);
}

TEST(HpglPage, MissingFileIsTold) {
    CHPGL2 reader;
    loadParamBlk_t params;
    EXPECT_FALSE(reader.LoadFile("/nowhere/drawing.plt", params));
    EXPECT_NE(reader.Failure().find("/nowhere/drawing.plt"), std::string::npos);
}

}  // namespace
