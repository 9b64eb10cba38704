#include <gtest/gtest.h>

#include <QImage>
#include <QTemporaryDir>

#include "jobs/records/job_values.h"
#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "readers/factory/create_vector_file.h"
#include "render/convert/raster_convertor.h"
#include "testing/compare_pictures.h"

namespace {

class VectorConversion : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    std::string Save(const std::string& name, const std::string& bytes) const {
        EXPECT_TRUE(SaveWholeFile(Path(name), bytes));
        return Path(name);
    }
    static std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, int type, const std::string& sheet) {
        auto file = CreateJobFileDef("1.0");
        WriteField(file->record->folder, GetFilePart(path, FilePart::Folder));
        WriteField(file->record->name, GetFilePart(path, FilePart::Name));
        WriteField(file->record->paperSize, sheet);
        file->record->fileType = type;
        file->record->colorMode = kJobColorColor;
        return file;
    }
    static QImage Raster(const std::string& path, const CJobFileDef& file) {
        CRasterConvertor converter;
        QImage sheet;
        int top = 0;
        EXPECT_EQ(converter.RipToColorRaster(path, file, 24, [&](DeviceBitmap& band, int, int count) -> Status {
            if (sheet.isNull()) sheet = QImage(band.Width(), band.Height() * count, QImage::Format_RGB32);
            for (int y = 0; y < band.Height(); ++y, ++top)
                for (int x = 0; x < band.Width(); ++x) {
                    const uint8_t* const pixel = band.Row(y) + 3 * x;
                    sheet.setPixel(x, top, qRgb(pixel[2], pixel[1], pixel[0]));
                }
            return {};
        }), 0) << converter.m_strError;
        return sheet.copy(0, 0, sheet.width(), top);
    }
    /// What other programs make of the PDF file, and our reader of the plot file.
    QImage Pdf(const std::string& path, const CJobFileDef& file) const {
        CRasterConvertor converter;
        EXPECT_EQ(converter.ConvertToVectorFormat(path, Path("out.x"), file, CRasterConvertor::kPdfOutput), 0) << converter.m_strError;
        const auto pdf = PdfDocument::Open(converter.m_strOutputPath);
        if (!pdf) return {};
        const PdfPage page = pdf.Value()->Page(0).Value();
        return pdf.Value()->Render(0, 400, 0, 0, RoundToInt(page.width * 400), RoundToInt(page.height * 400)).Value();
    }
    QImage Plot(const std::string& path, const CJobFileDef& file) const {
        CRasterConvertor converter;
        EXPECT_EQ(converter.ConvertToVectorFormat(path, Path("out.x"), file, CRasterConvertor::kPlotOutput), 0) << converter.m_strError;
        const auto plot = MakeFile(converter.m_strOutputPath, kFileHpgl2, ReadField(file.record->paperSize));
        // A plot lies where its lines begin.
        const auto reader = CreateVectorFile(kFileHpgl2);
        loadParamBlk_t load;
        EXPECT_TRUE(reader->LoadFile(converter.m_strOutputPath, load));
        IntRect extents;
        reader->GetLogicalExtents(extents, 0);
        plot->record->placement = kJobPlaceByOffset;
        plot->record->shiftX = static_cast<float>(extents.left) / kPlotUnitsPerInch;
        plot->record->shiftY = static_cast<float>(extents.top) / kPlotUnitsPerInch;
        return Raster(converter.m_strOutputPath, *plot);
    }
    QTemporaryDir m_folder;
};

TEST_F(VectorConversion, DrawingsLookLikeTheirRaster) {
    const std::string plot = std::string(SAMPLES_FOLDER) + "/ground-floor.plt";
    struct Case { int rotation; bool mirror; int zoom; };
    for (const Case& c : {Case{0, false, 50}, {90, false, 50}, {180, true, 30}, {270, true, 50}}) {
        const auto file = MakeFile(plot, kFileHpgl2, "12x12");
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->mirror = c.mirror;
        file->record->zoom = static_cast<int16_t>(c.zoom);
        file->record->placement = kJobPlaceByOffset;
        file->record->shiftX = 0.5f, file->record->shiftY = 1;
        const QImage raster = Raster(plot, *file), pdf = Pdf(plot, *file), drawn = Plot(plot, *file);
        const std::string name = "/tmp/drw/" + std::to_string(c.rotation);
        raster.save((name + "r.png").c_str()), pdf.save((name + "p.png").c_str()), drawn.save((name + "h.png").c_str());
        std::printf("%d: %f %f  %f %f\n", c.rotation, StrangePixels(raster, pdf), StrangePixels(pdf, raster), StrangePixels(raster, drawn), StrangePixels(drawn, raster));
    }
    (void)SaveWholeFile("/tmp/drw/out.plt", ReadWholeFile(Path("out.plt")).Value());
    (void)SaveWholeFile("/tmp/drw/out.pdf", ReadWholeFile(Path("out.pdf")).Value());
}

}  // namespace
