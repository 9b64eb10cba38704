#include "render/pdf/pdf_writer.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QTemporaryDir>

#include "kits/pdf.h"
#include "platform/paths.h"
#include "render/writers/tests/drawn_sheet.h"
#include "testing/compare_pictures.h"

namespace {

class PdfWriter : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    QTemporaryDir m_folder;
};

TEST_F(PdfWriter, PagesLookLikeTheRaster) {
    for (const auto draw : {DrawEverything, DrawPictures}) {
        HandMadeFile file;
        draw(file);
        CPdfWriter writer;
        ASSERT_TRUE(writer.Open(Path("a.pdf")));
        writer.WriteHeader(1, "Title", {}, true);
        ASSERT_TRUE(writer.WritePage(1, SheetOf(file)));
        ASSERT_TRUE(writer.WriteXrefAndTrailer());
        ASSERT_TRUE(writer.Close());
        auto pdf = PdfDocument::Open(Path("a.pdf"));
        ASSERT_TRUE(pdf) << pdf.Failure().text;
        const QImage raster = RasterOf(file);
        const auto drawn = pdf.Value()->Render(0, 200, 0, 0, raster.width(), raster.height());
        ASSERT_TRUE(drawn);
        EXPECT_LT(StrangePixels(raster, drawn.Value()), 0.002);
        EXPECT_LT(StrangePixels(drawn.Value(), raster), 0.002);
    }
}

}  // namespace
