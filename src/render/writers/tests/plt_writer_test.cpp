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

}  // namespace
