/*
 * Writes sheets with CPltWriter, loads them with CHPGL2 and compares both as pixels. The writer is
 * opened, written and closed before the file is read. Mixed drawings may differ in a few pixels,
 * while a single long picture must come back exactly.
 */
#include "render/writers/plt_writer.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>

#include "platform/paths.h"
#include "readers/hpgl/hpgl2_reader.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

TEST(PltWriter, OurReaderDrawsTheSameSheet) {
    const QTemporaryDir folder;
    const std::string path = JoinPath({folder.path().toStdString(), "sheet.plt"});
    for (const auto draw : {DrawEverything, DrawPictures, DrawAreas}) {
        HandMadeFile file;
        draw(file);
        CPltWriter writer;
        ASSERT_TRUE(writer.Open(path));
        ASSERT_TRUE(writer.Write(SheetOf(file)));
        ASSERT_TRUE(writer.Close());
        CHPGL2 read;
        loadParamBlk_t load;
        ASSERT_TRUE(read.LoadFile(path, load)) << read.Failure();
        QImage wanted = RasterOf(file), found = RasterOf(read);
        // Plot files know no round windows.
        if (draw == DrawEverything)
            for (QImage* sheet : {&wanted, &found}) QPainter(sheet).fillRect(600, 50, 350, 300, Qt::white);
        EXPECT_LT(StrangePixels(wanted, found), 0.001);
        EXPECT_LT(StrangePixels(found, wanted), 0.001);
    }
}

/// RTL can't count their size.
TEST(PltWriter, VeryLongPicturesComeWhole) {
    // At 2 dpi a dot is 508 plot units wide, so this small picture covers 103124 x 152908 units.
    constexpr int kWidth = 203, kHeight = 301, kDpi = 2;
    const QTemporaryDir folder;
    const std::string path = JoinPath({folder.path().toStdString(), "long.plt"});
    for (const int depth : {1, 8}) {
        SCOPED_TRACE(depth);
        auto image = std::make_shared<_tagPlotImage>();
        image->width = kWidth, image->height = kHeight, image->bitsPerPixel = depth;
        // Rows are padded to 4 bytes: 203 dots take 28 bytes at depth 1 and 204 at depth 8.
        image->stride = (kWidth * depth + 31) / 32 * 4;
        for (uint32_t i = 0; i < 1u << depth; ++i)
            image->palette.push_back(0xFFFFFF - i * (depth == 1 ? 0xFFFFFF : 0x010305));
        // The shifted part changes every 32 bytes, which keeps the pattern from simply repeating
        // after 256.
        for (int i = 0; i < image->stride * kHeight; ++i) image->bits.push_back(static_cast<uint8_t>(i * 37 ^ i >> 5));
        HandMadeFile file;
        PlotImageNode& node = file.Page().AddImage(image);
        node.destination = node.box = {0, 0, kWidth * 1016 / kDpi, kHeight * 1016 / kDpi};
        _tagVectorPageLayout sheet = SheetOf(file);
        // SheetOf makes a sheet of 6000 x 4000, so its size, window and box are all set to the
        // picture's.
        sheet.width = node.box.x2, sheet.height = node.box.y2;
        sheet.shown = sheet.items[0].box = node.box;
        CPltWriter writer;
        ASSERT_TRUE(writer.Open(path));
        ASSERT_TRUE(writer.Write(sheet));
        ASSERT_TRUE(writer.Close());
        CHPGL2 read;
        loadParamBlk_t load;
        ASSERT_TRUE(read.LoadFile(path, load)) << read.Failure();
        // Each dot of the picture falls on one pixel here, so no tolerance is needed.
        EXPECT_TRUE(WholeSheetOf(read, kWidth, kHeight, kDpi) == WholeSheetOf(file, kWidth, kHeight, kDpi));
    }
}

}  // namespace
