/*
 * Checks regions, pattern fills and blits against slow references that decide every pixel by
 * itself. Regions are built from random rectangles, the drawing call changes a noise sheet, and an
 * equal second sheet supplies the old pixels from which the expected ones are computed. Pixels
 * outside the rectangle, the region or the source must keep their old value, so stray writes
 * within the sheet are found too. The random numbers start from fixed seeds.
 */
#include "drawing/engine/age_blit.h"
#include "drawing/engine/tests/pictures.h"

namespace {

/// What each two-operand operation makes of destination and pen.
bool Rop2(int operation, bool d, bool p) {
    // The number less one is a truth table whose bit 2p + d holds the result. Operation 7 gives 6
    // = 0110b, set for exactly one of the two; operation 13 gives 12 = 1100b, the pen alone. The
    // cases are spelled out so that the expectation does not depend on the engine's way of
    // computing it.
    switch (operation) {
        case 1: return false;
        case 2: return !(d || p);
        case 3: return d && !p;
        case 4: return !p;
        case 5: return p && !d;
        case 6: return !d;
        case 7: return d != p;
        case 8: return !(d && p);
        case 9: return d && p;
        case 10: return d == p;
        case 11: return d;
        case 12: return d || !p;
        case 13: return p;
        case 14: return p || !d;
        case 15: return d || p;
        default: return true;
    }
}

// Bottom and right are exclusive, so an empty rectangle contains no pixel. Overlapping rectangles
// would not disturb the answer.
bool Inside(const AgeRegion& region, int32_t x, int32_t y) {
    return std::ranges::any_of(region.rects, [&](const AgeRect& r) {
        return y >= r.top && y < r.bottom && x >= r.left && x < r.right;
    });
}

AgeRegion RandomRegion(std::mt19937& random, int count) {
    AgeRegion region;
    for (int i = 0; i < count; ++i) {
        // Sizes may come out as 0, which mixes empty rectangles in. Bottoms reach 40 at most and
        // right edges 168, within the area that the combination test scans.
        const auto top = static_cast<int32_t>(random() % 30), left = static_cast<int32_t>(random() % 120);
        const AgeRegion one(
            {top, left, top + static_cast<int32_t>(random() % 12), left + static_cast<int32_t>(random() % 50)});
        // Table 14 = 1110b is set for members of either or both regions, so the rectangles are
        // united.
        region = RegionCombine(region, one, 14);
    }
    return region;
}

}  // namespace

TEST(Region, Edges) {
    AgeRegion joined;
    RegionAddRect(joined, 0, 0, 10, 10);
    RegionAddRect(joined, 0, 10, 10, 20);
    // Rectangles of the same rows that touch become one, without a seam at column 10.
    EXPECT_EQ(joined, AgeRegion({0, 0, 10, 20}));
    const AgeRegion a({0, 0, 10, 10}), b({5, 5, 15, 15}), far({50, 50, 60, 60});
    EXPECT_EQ(RegionCombine(a, b, kRegionAnd), AgeRegion({5, 5, 10, 10}));
    AgeRegion without;
    // What is left of the square after its lower right corner is taken away: a full-width band for
    // rows 0 to 4 and a half-width one for rows 5 to 9.
    without.rects = {{0, 0, 5, 10}, {5, 0, 10, 5}};
    EXPECT_EQ(RegionCombine(a, b, kRegionWithout), without);
    EXPECT_EQ(RegionCombine(a, far, kRegionAnd), AgeRegion({0, 0, 0, 0}));
}

TEST(Region, CombinationsAreExactBandedAndMinimal) {
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        const AgeRegion a = RandomRegion(random, round % 5), b = RandomRegion(random, round % 7);
        // Even tables have bit 0 clear. Pixels in neither region thus stay outside, and the result
        // remains finite.
        const int table = static_cast<int>(random() % 8) * 2;
        SCOPED_TRACE(testing::Message() << "round " << round << " table " << table);
        const AgeRegion result = RegionCombine(a, b, table);
        for (int32_t y = -1; y < 45; ++y)
            for (int32_t x = -1; x < 175; ++x) {
                // The same index as in the table: 2 for the first region plus 1 for the second.
                // Table 4 = 0100b keeps member 2, the first region without the second.
                const int member = 2 * Inside(a, x, y) + Inside(b, x, y);
                ASSERT_EQ(Inside(result, x, y), (table >> member & 1) != 0) << x << ' ' << y;
            }
        for (size_t i = 1; i < result.rects.size(); ++i) {
            const AgeRect &above = result.rects[i - 1], &rect = result.rects[i];
            // Rectangles of one band share top and bottom and need a real gap between them; if
            // they touched, they should have been one. A new band may begin right where the last
            // one ends.
            if (above.top == rect.top) ASSERT_TRUE(above.bottom == rect.bottom && above.right < rect.left);
            else ASSERT_LE(above.bottom, rect.top);
        }
        // A result combined with itself must come back unchanged, rectangle for rectangle, which
        // shows that it is already in the form the combination produces.
        EXPECT_EQ(RegionCombine(result, result, kRegionAnd), result);
    }
}

TEST(Raster, FillsWithEveryOperationThroughARegion) {
    const AgeTile tile = NoiseTile(3);
    std::mt19937 random(4);
    // The widths cover a sheet of less than a byte, one just short of 32 pixels, a multiple of 32,
    // and a long one that ends within a byte.
    for (int operation = 1; operation <= 16; ++operation)
        for (const int32_t width : {5, 31, 64, 175}) {
            SCOPED_TRACE(testing::Message() << "operation " << operation << " width " << width);
            const AgeSheet before = NoiseSheet(width, 45, 9);
            AgeSheet sheet = NoiseSheet(width, 45, 9);
            const AgeRegion region = operation % 3 == 0 ? AgeRegion(sheet.Bitmap().Place()) : RandomRegion(random, 6);
            // The rectangle may start above or left of the sheet, reach beyond its right edge, or
            // be empty when right falls below left.
            const AgeRect rect{static_cast<int32_t>(random() % 10) - 3, static_cast<int32_t>(random() % 50) - 10, 40,
                               static_cast<int32_t>(random() % 200)};
            FillRegionWithPattern(sheet.Bitmap(), rect, tile, operation, region);
            for (int32_t y = 0; y < 45; ++y)
                for (int32_t x = 0; x < width; ++x) {
                    const bool drawn = Inside(region, x, y) && Inside(AgeRegion(rect), x, y);
                    const bool old = before.Pixel(x, y);
                    // The tile is read by sheet coordinates, not from the rectangle's corner, so
                    // neighbouring fills join without a break in the pattern.
                    ASSERT_EQ(sheet.Pixel(x, y), drawn ? Rop2(operation, old, TilePixel(tile, x, y)) : old)
                        << x << ' ' << y;
                }
        }
}

TEST(Raster, UnknownOperationCopies) {
    AgeSheet sheet = MakeSheet(8, 1);
    testing::internal::CaptureStdout();
    // Operation 17 is reported and then treated as a copy of the pattern: three black pixels, the
    // rest untouched.
    FillRegionWithPattern(sheet.Bitmap(), {0, 0, 1, 3}, SolidAgeTile(), 17, AgeRegion({0, 0, 1, 8}));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "17 is not an ROP2 mode.\n");
    EXPECT_EQ(Picture(sheet), "###.....\n");
}

TEST(Blit, EveryOperationAtEveryAlignment) {
    const AgeTile tile = NoiseTile(5);
    const AgeSheet source = NoiseSheet(150, 20, 1);
    std::mt19937 random(6);
    for (uint32_t code = 0; code < 256; ++code) {
        const auto number = [&](unsigned range) { return static_cast<int32_t>(random() % range); };
        AgeSheet target = NoiseSheet(170, 30, 2);
        const AgeSheet before = NoiseSheet(170, 30, 2);
        // The origin may be negative, so the rectangle can begin before the source does; those
        // pixels have nothing to copy and are left alone.
        const int32_t originX = number(20) - 5, originY = number(6) - 2;
        const AgeRect rect{number(10) - 3, number(60) - 20, 25, 60 + number(140)};
        const AgeRegion region = code % 2 ? AgeRegion(target.Bitmap().Place()) : RandomRegion(random, 5);
        BlitRegion(source.Bitmap(), target.Bitmap(), originX, originY, rect, tile, code << 16, region);
        for (int32_t y = 0; y < 30; ++y)
            for (int32_t x = 0; x < 170; ++x) {
                // The origin belongs to the rectangle's corner even when that corner lies off the
                // sheet. With left = -20 and originX = 5, column 0 takes source column 25.
                const int32_t sx = originX + x - rect.left, sy = originY + y - rect.top;
                const bool drawn = Inside(region, x, y) && Inside(AgeRegion(rect), x, y) && sx >= 0 && sx < 150 &&
                                   sy >= 0 && sy < 20;
                bool expected = before.Pixel(x, y);
                // On the right-hand side, expected still holds the old pixel and forms the lowest
                // bit of the index, below source and pattern. Code 0xCC = 11001100b is set where
                // the source bit is, a plain copy; 0xF0 gives the pattern.
                if (drawn)
                    expected = (code >> (4 * TilePixel(tile, x, y) + 2 * source.Pixel(sx, sy) + expected) & 1) != 0;
                ASSERT_EQ(target.Pixel(x, y), expected) << "code " << code << " at " << x << ' ' << y;
            }
    }
}

TEST(Blit, MasksColour) {
    // Four pixels wide: rows of one-bit and of 8-bit pixels are equally long.
    const AgeSheet mask = NoiseSheet(70, 9, 8);
    for (const int32_t depth : {8, 24}) {
        const int32_t bytes = depth / 8;
        std::vector<uint8_t> pixels(static_cast<size_t>(80 * 9 * bytes), 0x5A);
        const AgeBitmap target{pixels.data(), 80 * bytes, 0, 0, 9, 80, depth};
        BlitMaskToColor(mask.Bitmap(), target, 2, 0, {0, 3, 9, 77}, AgeRegion(target.Place()));
        for (int32_t y = 0; y < 9; ++y)
            for (int32_t x = 0; x < 80; ++x) {
                // Mask column 2 lands on column 3. The mask ends after column 70 of the target,
                // before the rectangle does, so columns 71 to 76 keep their colour.
                const bool black = x >= 3 && x - 3 + 2 < 70 && mask.Pixel(x - 3 + 2, y);
                for (int32_t i = 0; i < bytes; ++i)
                    ASSERT_EQ(pixels[static_cast<size_t>((y * 80 + x) * bytes + i)], black ? 0 : 0x5A) << x << ' ' << y;
            }
    }
    // With 8 bits on both sides the bytes are joined by AND: 0x3C with 0x0F gives 0x0C, with 0xF0
    // gives 0x30. Here 0xFF keeps the target and 0 blackens it, whereas a set bit blackens in a
    // one-bit mask, so the depth has to be told correctly.
    uint8_t in[] = {0x0F, 0xF0, 0xFF, 0x00}, out[] = {0x3C, 0x3C, 0x3C, 0x3C};
    BlitMaskToColor({in, 4, 0, 0, 1, 4, 8}, {out, 4, 0, 0, 1, 4, 8}, 0, 0, {0, 0, 1, 4}, AgeRegion({0, 0, 1, 4}));
    EXPECT_EQ(std::vector<uint8_t>(out, out + 4), (std::vector<uint8_t>{0x0C, 0x30, 0x3C, 0x00}));
}
