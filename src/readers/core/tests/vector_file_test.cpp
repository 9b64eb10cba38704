/*
 * Checks the base reader's queries against a drawing built in memory. The first test feeds extents
 * into a page and compares the integer size and rectangle, the second adds lines and texts and
 * reads back the pen table. Both ask for page 3 though the drawing is answered from page 0.
 */
#include <gtest/gtest.h>

#include "readers/core/tests/hand_made_drawing.h"

TEST(VectorFile, SizesAndExtents) {
    struct Case { PlotBox extents; IntSize size; IntRect rect; };
    // In the fourth case the width is 100.9 + 0.5 = 101.4, cut to 101, plus 20 gives 121. The
    // rectangle cuts its edges singly, so it spans 120.
    for (const Case& c : {Case{PlotBox::Empty(), {21, 21}, {-10, -10, 10, 10}},
                          Case{{5, 5, 5, 5}, {21, 21}, {-5, -5, 15, 15}},
                          Case{{0, 0, 10160, 7620}, {10180, 7640}, {-10, -10, 10170, 7630}},
                          Case{{-0.5f, 0.7f, 100.9f, 200.2f}, {121, 219}, {-10, -10, 110, 210}},
                          Case{{0, 0, 1e30f, 1}, {2147483020, 21}, {-10, -10, 2147483010, 11}}}) {
        HandMadeFile file;
        file.Page().extents = c.extents;
        IntSize size;
        IntRect rect;
        file.GetLogicalSize(size, 3);
        file.GetLogicalExtents(rect, 3);
        EXPECT_EQ(size, c.size);
        EXPECT_EQ(rect, c.rect);
    }
}

TEST(VectorFile, PageQueryTellsThePensWithTheirLastColour) {
    HandMadeFile file;
    PlotPathAttributes pen = Pen(0x1111, 0.5f);
    pen.pen = 5;
    file.Add(LinePath(0, 0, 9, 9), pen);
    pen.colour = 0x2222, pen.width = 0.7f;
    file.Add(LinePath(0, 0, 9, 9), pen);
    PlotTextNode& text = file.Write("a", 0, 0, 10);
    text.pen = 9, text.colour = 0x3333;
    // Pen 256 lies just past the table, so this text must leave no trace in it.
    file.Write("b", 0, 0, 10).pen = 256;
    PlotTextNode& label = file.Write("c", 0, 0, 10);
    label.pen = 5, label.colour = 0x2222;
    _tagQueryPageParams query;
    query.page = 3;
    // Set beforehand to show that the query clears old entries.
    query.pens.pens[7].enabled = 1;
    EXPECT_EQ(file.QueryPage(query), 0);
    EXPECT_EQ(query.page, 0);
    EXPECT_EQ(query.extents, (PlotBox{0, 0, 9, 9}));
    std::vector<int> used;
    for (int i = 0; i < 256; ++i)
        if (query.pens.pens[i].enabled) used.push_back(i);
    EXPECT_EQ(used, (std::vector<int>{5, 9}));
    EXPECT_EQ(query.pens.pens[5].colour, 0x2222u);
    EXPECT_EQ(query.pens.pens[5].width, 0.7f) << "the label behind the lines hasn't changed it";
    EXPECT_EQ(query.pens.pens[9].colour, 0x3333u);

    HandMadeFile empty;
    query.extents = {1, 2, 3, 4};
    empty.QueryPage(query);
    EXPECT_EQ(query.extents, (PlotBox{1, 2, 3, 4})) << "no page, no answer";
}
