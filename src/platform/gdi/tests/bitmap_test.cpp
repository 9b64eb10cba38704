/*
 * Checks how a bitmap lays out its pixels in memory, what a view of some rows shares with the
 * whole, which layouts are refused and how colours find their palette entries. Where drawing is
 * involved, a device context writes the pixels and the test looks at the raw bytes, so both sides
 * must agree on stride and row order. The last tests use a size that needs offsets beyond 32 bits
 * and a bitmap backed by a scratch file.
 */
#include "platform/gdi/bitmap.h"

#include <gtest/gtest.h>

#include "platform/gdi/device_context.h"

TEST(DeviceBitmap, BitsLieAsFilesStoreThem) {
    struct Case { int depth; size_t stride; std::vector<uint8_t> bytes; };  // pixel (1, 0) of 9 x 2 in red
    // Rows are padded to a multiple of four bytes: nine pixels of 24 bits take 27 bytes and get a
    // stride of 28. Each list of bytes ends with the pixel under test.
    for (const Case& c : {Case{1, 4, {0x40}}, Case{4, 8, {0x04}}, Case{8, 12, {0, 76}}, Case{16, 20, {0, 0, 0, 0x7C}},
                          Case{24, 28, {0, 0, 0, 0, 0, 255}}, Case{32, 36, {0, 0, 0, 0, 0, 0, 255, 0}}}) {
        for (int height : {2, -2}) {
            SCOPED_TRACE(c.depth * height);
            const BitmapPtr bitmap =
                DeviceBitmap::Create({.width = 9, .height = height, .bitsPerPixel = c.depth}).Value();
            ASSERT_EQ(bitmap->Stride(), c.stride);
            DeviceContext dc;
            dc.SelectBitmap(bitmap);
            ASSERT_TRUE(dc.SetPixel(1, 0, Rgb(255, 0, 0)));
            const uint8_t* row = bitmap->Bits() + (height > 0 ? c.stride : 0);  // bottom-up unless asked otherwise
            EXPECT_EQ(std::vector<uint8_t>(row, row + c.bytes.size()), c.bytes);
            // At 8 bits, column 9 would still lie within the stride of 12, so the refusal has to
            // go by the width.
            EXPECT_FALSE(dc.SetPixel(9, 0, kBlack));
            EXPECT_FALSE(dc.SetPixel(0, 2, kBlack));
        }
    }
}

TEST(DeviceBitmap, RowsShareTheBitsOfTheWhole) {
    for (const int height : {10, -10}) {
        BitmapPtr whole = DeviceBitmap::Create({.width = 9, .height = height, .bitsPerPixel = 8}).Value();
        whole->Row(3)[2] = 7;
        const BitmapPtr rows = DeviceBitmap::Rows(whole, 3, 4);
        // The view starts at row 3, so its row 3 is row 6 of the whole, whichever way the rows are
        // stored.
        rows->Row(3)[8] = 9;
        EXPECT_EQ(rows->Row(0)[2], 7);
        EXPECT_EQ(whole->Row(6)[8], 9);
        whole.reset();
        EXPECT_EQ(rows->Row(0)[2], 7) << "the whole lives as long as its rows";
    }
}

TEST(DeviceBitmap, RefusesWhatCantExist) {
    for (const DeviceBitmap::Layout& layout : {DeviceBitmap::Layout{.width = 0, .height = 5},
                                               {.width = 5, .height = 0},
                                               {.width = 5, .height = 5, .bitsPerPixel = 2},
                                               {.width = 2147483647, .height = 2147483647, .bitsPerPixel = 32}})
        EXPECT_FALSE(DeviceBitmap::Create(layout));
}

TEST(DeviceBitmap, AGreyRampAnswersByLuminance) {
    // The ramp of grey strips ends at 254.
    std::vector<PaletteEntry> ramp(256);
    // Rounding down gives entries 0 and 1 the same black, and the lookup below must answer with
    // the first. Entry 151 becomes 255 * 151 / 256 = 150, the luminance of pure green.
    for (size_t i = 0; i < 256; ++i) ramp[i].red = ramp[i].green = ramp[i].blue = static_cast<uint8_t>(255 * i / 256);
    const BitmapPtr bitmap =
        DeviceBitmap::Create({.width = 1, .height = 1, .bitsPerPixel = 8, .palette = ramp}).Value();
    EXPECT_EQ(bitmap->ColorOf(bitmap->PixelOf(kWhite)), Rgb(254, 254, 254));
    EXPECT_EQ(bitmap->ColorOf(bitmap->PixelOf(Rgb(0, 255, 0))), Rgb(150, 150, 150));
    EXPECT_EQ(bitmap->PixelOf(kBlack), 0u);
}

#ifndef __SANITIZE_ADDRESS__  // which would touch every byte
TEST(DeviceBitmap, DrawsBeyondFourGigabytes) {
    const BitmapPtr huge = DeviceBitmap::Create({.width = 80000, .height = 60000, .bitsPerPixel = 8}).Value();
    DeviceContext dc;
    dc.SelectBitmap(huge);
    dc.SelectPen(DevicePen::Create(PenStyle::Solid, 3, kWhite));
    dc.MoveTo(79990, 0);
    dc.LineTo(79990, 10);
    // The top row is stored last, at 80000 * 59999 = 4799920000 bytes, which no 32-bit offset
    // reaches. The pen covers columns 79989 to 79991.
    EXPECT_EQ(huge->Bits()[huge->Stride() * 59999 + 79991], 255);
    EXPECT_EQ(dc.GetPixel(79991, 5), kWhite);
    EXPECT_EQ(dc.GetPixel(79992, 5), kBlack);
}
#endif

TEST(DeviceBitmap, ScratchFileHoldsThePicture) {
    Result<DeviceContext> dc =
        CreateBitmapContext({.width = 3000, .height = 2000, .place = DeviceBitmap::Place::ScratchFile});
    ASSERT_TRUE(dc);
    EXPECT_EQ(dc.Value().GetPixel(2999, 1999), kWhite);
}
