/*
 * Decodes CALS files built in memory by the samples header and compares them with TestPixel, so no
 * expected picture is stored. Readable files go through DecodeCalsStream and then Difference,
 * which names the first wrong pixel. Unreadable ones must give a failed Result, and damaged ones
 * need only return, with a picture or without.
 */
#include "readers/raster/cals_file.h"

#include <gtest/gtest.h>

#include "cals_samples.h"

namespace {

std::span<const uint8_t> Data(const std::string& file) {
    return {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
}

/// The first pixel that isn't as TestPixel says; empty when the whole picture is right.
std::string Difference(const Result<CalsPicture>& read, int width, int height) {
    if (!read) return read.Failure().text;
    const _tagPlotImage& image = *const_cast<Result<CalsPicture>&>(read).Value().image;
    if (image.width != width || image.height != height || image.bitsPerPixel != 1) return "another size";
    // The image keeps its bottom row first, so row y of the picture starts at (height - 1 - y) *
    // stride. The leftmost pixel is the highest bit: x = 10 is bit 5 of byte 1.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (((image.bits[static_cast<size_t>((height - 1 - y) * image.stride + x / 8)] >> (7 - x % 8) & 1) != 0) !=
                TestPixel(x, y))
                return std::to_string(x) + ", " + std::to_string(y);
    return "";
}

TEST(CalsFile, EveryKindShowsThePicture) {
    // 700 rows need two rows of 512-pixel tiles, the lower one reaching past the picture, so
    // cropping is tested too.
    for (const auto& [name, width, height, dpi, file] : CalsSamples(700)) {
        SCOPED_TRACE(name);
        auto read = DecodeCalsStream(Data(file));
        EXPECT_EQ(Difference(read, width, height), "");
        if (read) { EXPECT_EQ(read.Value().dpi, dpi); }
    }
}

TEST(CalsFile, FramesFollowTheirChain) {
    const std::string file = TiffOfTiles(600, 100, 2);
    EXPECT_EQ(CountTiffFrames(Data(file)), 2);
    for (const int frame : {0, 1}) EXPECT_EQ(Difference(DecodeCalsStream(Data(file), frame), 600, 100), "");
    EXPECT_FALSE(DecodeCalsStream(Data(file), 2));
    std::string circle = file;
    circle[circle.size() - 4] = 8;  // the last directory leads back to the first
    EXPECT_EQ(CountTiffFrames(Data(circle)), 0);
}

TEST(CalsFile, WhatIsNoPictureIsTold) {
    for (const std::string& file :
         {std::string(), std::string(3000, ' '), TextHeader(2, 600, 100), TextHeader(3, 600, 100) + "x",
          TextHeader(1, 0, 100) + "x", TextHeader(1, 2000000000, 2000000000) + "x", TextHeader(2, 600, 100) + "x"})
        EXPECT_FALSE(DecodeCalsStream(Data(file))) << file.substr(0, 40);
    const auto missing = ReadCalsFile("/nowhere/a.cal");
    ASSERT_FALSE(missing);
    EXPECT_NE(missing.Failure().text.find("/nowhere/a.cal"), std::string::npos);
}

TEST(CalsFile, DamagedFilesEndInAnAnswer) {
    for (const auto& sample : CalsSamples(5)) {
        SCOPED_TRACE(sample.name);
        const std::string& good = sample.file;
        // Steps of 16 over spaces shorten the run through the long padding of the text headers;
        // other bytes are each cut at and changed.
        for (size_t i = 0; i < good.size(); i += good[i] == ' ' ? 16 : 1) {
            (void)DecodeCalsStream(Data(good.substr(0, i)));
            for (const int change : {0xFF, 0x01}) {
                std::string bad = good;
                bad[i] = static_cast<char>(bad[i] ^ change);
                (void)DecodeCalsStream(Data(bad));
            }
        }
    }
}

}  // namespace
