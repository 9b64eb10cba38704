#include "jobs/overlay_places.h"

#include <gtest/gtest.h>

TEST(OverlayPlaces, TheNearerEdgeCounts) {
    struct Case {
        float at, length, side, newSide, moved;
    };
    for (const Case& c : {Case{2, 3, 36, 12, 2},  // near the first edge
                          {30, 3, 36, 12, 6},     // 3 from the second one
                          {30, 3, 36, 48, 42},
                          {15, 3, 36, 12, 9},   // too far from both: as far as the sheet goes
                          {1, 14, 36, 12, 0},   // longer than the new sheet
                          {35, 3, 36, 12, 11},  // it reached over the edge and still does
                          {40, 3, 36, 12, 16}}) {
        SCOPED_TRACE(testing::Message() << c.at << " on " << c.newSide);
        EXPECT_FLOAT_EQ(KeepFromNearerEdge(c.at, c.length, c.side, c.newSide), c.moved);
    }
}
