#include "render/pdf/pdf_writer.h"

#include <gtest/gtest.h>

#include <filesystem>

#include <QProcess>
#include <QTemporaryDir>

#include "kits/pdf.h"
#include "platform/paths.h"
#include "readers/core/tests/hand_made_drawing.h"
#include "testing/compare_pictures.h"

namespace {

class PdfWriter : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    QTemporaryDir m_folder;
};

_tagVectorPageLayout Sheet(const _tagPlotPage& page) {
    _tagVectorPageLayout sheet{.width = 6000, .height = 4000, .title = "Sheet", .grey = false, .items = {}, .shown = {0, 0, 6000, 4000}, .cutOut = {}};
    sheet.items.push_back({.page = &page, .box = {0, 0, 6000, 4000}});
    return sheet;
}

QImage Raster(CVectorFile& file, int width, int height) {
    const auto target = MakeSheet<MDCGDI>(width, height, 24);
    target->GetCurrentBitmap()->Fill(kWhite);
    _tagRenderParams params = WholePage(width, height, 24);
    params.window.x2 -= 3, params.window.y2 -= 3;  // the renderer adds a pixel
    file.Render(params, *target);
    const DeviceBitmap& bitmap = *target->GetCurrentBitmap();
    QImage image(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const uint8_t* const pixel = bitmap.Row(y) + 3 * x;
            image.setPixel(x, y, qRgb(pixel[2], pixel[1], pixel[0]));
        }
    return image;
}

TEST_F(PdfWriter, PagesLookLikeTheRaster) {
    HandMadeFile file;
    DrawEverything(file);
    CPdfWriter writer;
    ASSERT_TRUE(writer.Open(Path("a.pdf")));
    writer.WriteHeader(1, "Title", {}, true);
    ASSERT_TRUE(writer.WritePage(1, Sheet(file.Page())));
    ASSERT_TRUE(writer.WriteXrefAndTrailer());
    ASSERT_TRUE(writer.Close());
    auto pdf = PdfDocument::Open(Path("a.pdf"));
    ASSERT_TRUE(pdf) << pdf.Failure().text;
    const int width = 6000 * 400 / 1016, height = 4000 * 400 / 1016;
    const auto drawn = pdf.Value()->Render(0, 400, 0, 0, width, height);
    ASSERT_TRUE(drawn);
    const QImage raster = Raster(file, width, height);
    drawn.Value().save("/tmp/drw/pdf.png");
    raster.save("/tmp/drw/raster.png");
    EXPECT_LT(StrangePixels(raster, drawn.Value()), 0.001);
    EXPECT_LT(StrangePixels(drawn.Value(), raster), 0.001);
    std::filesystem::copy_file(Path("a.pdf"), "/tmp/drw/a.pdf", std::filesystem::copy_options::overwrite_existing);
}

}  // namespace
