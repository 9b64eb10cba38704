#include "render/writers/dwf_writer.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/paths.h"
#include "readers/dwf/dwf_file.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

TEST(DwfWriter, OurReaderDrawsTheSameSheet) {
    const QTemporaryDir folder;
    const std::string path = JoinPath({folder.path().toStdString(), "sheet.dwf"});
    for (const auto draw : {DrawEverything, DrawPictures}) {
        HandMadeFile file;
        draw(file);
        ASSERT_TRUE(WriteDwfPackage(path, SheetOf(file), "sheet"));
        CDwfFile read;
        loadParamBlk_t load;
        ASSERT_TRUE(read.LoadFile(path, load)) << read.Failure();
        const QImage wanted = RasterOf(file), found = RasterOf(read, {0, 4000});
        EXPECT_LT(StrangePixels(wanted, found), 0.001);
        EXPECT_LT(StrangePixels(found, wanted), 0.001);
    }
}

}  // namespace
