/*
 * Holds the two row coders to exact bytes: PackBits, which packs a row by itself, and the delta
 * coding, which tells only what differs from the row before and may change the row it is given.
 */
#include "render/writers/rtl_rows.h"

#include <gtest/gtest.h>


namespace {

using Bytes = std::vector<uint8_t>;

TEST(RtlRows, PackBits) {
    struct Case { const char* name; Bytes row, coded; bool shorter; };
    Bytes long300(300, 7);
    // A run is 257 minus its length, then the value. So 300 sevens split into 128, 128 and 44:
    // 0x81, 0x81, 0xD5.
    for (const Case& c : {Case{"zeros", Bytes(20, 0), {}, true},
                          {"runs are cut", long300, {0x81, 7, 0x81, 7, 0xD5, 7}, true},
                          {"bytes and a run", {1, 2, 3, 3, 3, 3, 3}, {1, 1, 2, 0xFC, 3}, true},
                          {"no gain", {1, 2, 3}, {}, false}}) {
        SCOPED_TRACE(c.name);
        Bytes coded;
        EXPECT_EQ(CodePackBits(c.row, true, coded), c.shorter);
        if (c.shorter) { EXPECT_EQ(coded, c.coded); }
    }
    Bytes coded;
    // Without the flag, zeros are coded as a run like others.
    EXPECT_TRUE(CodePackBits(Bytes(20, 0), false, coded));
    EXPECT_EQ(coded, (Bytes{0xED, 0}));
}

TEST(RtlRows, DeltaRows) {
    const Bytes before(400, 100);
    struct Case { const char* name; size_t at, count; uint8_t value; int tolerance; Bytes coded; };
    // The first byte holds the count less one in its upper three bits and the offset below: 0x20
    // is two bytes at 0. From 31 on the offset continues in further bytes, 286 as 31 + 255 + 0.
    for (const Case& c : {Case{"nothing", 0, 0, 0, 0, {}}, {"small changes stay out", 0, 400, 108, 8, {}},
                          {"at the start", 0, 2, 5, 0, {0x20, 5, 5}}, {"an offset of 31", 31, 1, 5, 0, {0x1F, 0, 5}},
                          {"of 286", 286, 1, 5, 0, {0x1F, 255, 0, 5}},
                          {"more than eight", 3, 9, 5, 0, {0xE3, 5, 5, 5, 5, 5, 5, 5, 5, 0x00, 5}}}) {
        SCOPED_TRACE(c.name);
        Bytes row = before, coded;
        std::fill_n(row.begin() + static_cast<ptrdiff_t>(c.at), c.count, c.value);
        EXPECT_TRUE(CodeDeltaRow(row, before, c.tolerance, coded));
        EXPECT_EQ(coded, c.coded);
        if (c.tolerance) { EXPECT_EQ(row, before); }
    }
    // White beside nearly white stays white.
    Bytes row{255, 255, 255, 255}, coded;
    EXPECT_TRUE(CodeDeltaRow(row, Bytes{250, 255, 255, 255}, 8, coded));
    EXPECT_EQ(row[0], 255);
}

}  // namespace
