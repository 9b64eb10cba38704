#include <gtest/gtest.h>

#define POINTERHOLDER_TRANSITION 4  // of no interest here, and told about otherwise
#include <qpdf/QPDF.hh>

#include <QImage>
#include <QPainter>
#include <QTemporaryDir>

#include "drawing/stamps/stamp_file.h"
#include "kits/dwf/dwf_package.h"
#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "readers/factory/create_vector_file.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"
#include "testing/compare_pictures.h"

namespace {

constexpr int kDpi = 200;

class VectorConversion : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    static std::unique_ptr<CJobFileDef> MakeFile(const std::string& path, int type, const std::string& sheet) {
        auto file = CreateJobFileDef("1.0");
        WriteField(file->record->folder, GetFilePart(path, FilePart::Folder));
        WriteField(file->record->name, GetFilePart(path, FilePart::Name));
        WriteField(file->record->paperSize, sheet);
        file->record->fileType = type;
        file->record->colorMode = kJobColorColor;
        return file;
    }
    static void Shift(_tagJobFileInfo& record, double x, double y) {
        record.placement = kJobPlaceByOffset;
        record.shiftX = static_cast<float>(x), record.shiftY = static_cast<float>(y);
    }
    /// A disc on white, as a file.
    std::string SavePicture(const std::string& name, QImage::Format format, int dpi) const {
        QImage picture(2 * dpi, 3 * dpi, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        painter.setBrush(format == QImage::Format_Mono ? Qt::black : Qt::darkCyan);
        painter.drawEllipse(dpi / 4, dpi / 4, dpi * 3 / 2, dpi);
        painter.end();
        picture = picture.convertToFormat(format);
        picture.setDotsPerMeterX(RoundToInt(dpi / 0.0254)), picture.setDotsPerMeterY(RoundToInt(dpi / 0.0254));
        EXPECT_TRUE(picture.save(Path(name).c_str()));
        return Path(name);
    }

    static QImage Raster(const std::string& path, const CJobFileDef& file) {
        CRasterConvertor converter;
        converter.SetResolution(kDpi, kDpi);
        std::vector<uint8_t> rows;
        int width = 0;
        EXPECT_EQ(converter.RipToColorRaster(path, file, 24, [&](DeviceBitmap& band, int, int) -> Status {
            width = band.Width();
            for (int y = 0; y < band.Height(); ++y) rows.insert(rows.end(), band.Row(y), band.Row(y) + 3 * width);
            return {};
        }), 0) << converter.m_strError;
        const int height = width ? static_cast<int>(rows.size()) / 3 / width : 0;
        return QImage(rows.data(), width, height, 3 * width, QImage::Format_RGB888).rgbSwapped();
    }
    std::string Convert(const std::string& path, const CJobFileDef& file, int type) const {
        CRasterConvertor converter;
        EXPECT_EQ(converter.ConvertToVectorFormat(path, Path("out.x"), file, type), 0) << converter.m_strError;
        return converter.m_strOutputPath;
    }
    /// What another program makes of the PDF file.
    static QImage DrawPdf(const std::string& path, int number = 0) {
        const auto pdf = PdfDocument::Open(path);
        if (!pdf) return {};
        const PdfPage page = pdf.Value()->Page(number).Value();
        return pdf.Value()
            ->Render(number, kDpi, 0, 0, RoundToInt(page.width * kDpi), RoundToInt(page.height * kDpi))
            .Value();
    }
    /// And our reader of the plot file.
    static QImage DrawPlot(const std::string& path, const std::string& sheet) {
        const auto plot = MakeFile(path, kFileHpgl2, sheet);
        // A plot lies where its lines begin.
        const auto reader = CreateVectorFile(kFileHpgl2);
        loadParamBlk_t load;
        EXPECT_TRUE(reader->LoadFile(path, load));
        IntRect extents;
        reader->GetLogicalExtents(extents, 0);
        Shift(*plot->record, double(extents.left) / kPlotUnitsPerInch, double(extents.top) / kPlotUnitsPerInch);
        return Raster(path, *plot);
    }
    static QImage DrawDwf(const std::string& path, const std::string& sheet, int page = 0) {
        const auto dwf = MakeFile(path, kFileDwf, sheet);
        dwf->record->page = static_cast<int16_t>(page);
        const auto reader = CreateVectorFile(kFileDwf);
        loadParamBlk_t load;
        load.page = page;
        EXPECT_TRUE(reader->LoadFile(path, load)) << reader->Failure();
        IntRect extents;
        reader->GetLogicalExtents(extents, page);
        // It lies above the lower edge of its paper.
        Shift(*dwf->record, double(extents.left) / kPlotUnitsPerInch,
              GetSizeHeight(sheet) + double(extents.top) / kPlotUnitsPerInch);
        return Raster(path, *dwf);
    }
    void ExpectSameSheets(const std::string& path, const CJobFileDef& file, double most) const {
        const QImage raster = Raster(path, file), pdf = DrawPdf(Convert(path, file, CRasterConvertor::kPdfOutput));
        const QImage plot =
            DrawPlot(Convert(path, file, CRasterConvertor::kPlotOutput), ReadField(file.record->paperSize));
        EXPECT_NEAR(pdf.width(), raster.width(), 3);
        EXPECT_NEAR(pdf.height(), raster.height(), 3);
        EXPECT_LT(StrangePixels(raster, pdf), most);
        EXPECT_LT(StrangePixels(pdf, raster), most);
        EXPECT_LT(StrangePixels(raster, plot), most);
        EXPECT_LT(StrangePixels(plot, raster), most);
        const QImage dwf =
            DrawDwf(Convert(path, file, CRasterConvertor::kDwfOutput), ReadField(file.record->paperSize));
        EXPECT_LT(StrangePixels(raster, dwf), most);
        EXPECT_LT(StrangePixels(dwf, raster), most);
    }
    QTemporaryDir m_folder;
    const std::string m_plan = std::string(SAMPLES_FOLDER) + "/ground-floor.plt";
};

/// Everything in the file can be read, and nothing has to be mended for it.
void ExpectSoundPdf(const std::string& path) {
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processFile(path.c_str());
    for (QPDFObjectHandle& object : pdf.getAllObjects())
        if (object.isStream() && object.getDict().getKey("/Filter").isNameAndEquals("/FlateDecode"))
            (void)object.getStreamData();
    for (const QPDFExc& warning : pdf.getWarnings()) ADD_FAILURE() << warning.what();
}

TEST_F(VectorConversion, DrawingsLookLikeTheirRaster) {
    struct Case { int rotation; bool mirror; int zoom; };
    for (const Case& c : {Case{0, false, 50}, {90, false, 50}, {180, true, 30}, {270, true, 50}}) {
        SCOPED_TRACE(c.rotation);
        const auto file = MakeFile(m_plan, kFileHpgl2, "12x10");
        file->record->rotation = static_cast<int16_t>(c.rotation);
        file->record->mirror = c.mirror;
        file->record->zoom = static_cast<int16_t>(c.zoom);
        Shift(*file->record, 0.5, 1);
        ExpectSameSheets(m_plan, *file, 0.0005);
    }
}

TEST_F(VectorConversion, OverlaysMarginsAndCropsAreThoseOfTheRaster) {
    CStampState stamp;
    stamp.m_Lines = {"APPROVED"};
    stamp.m_nFontSize = 60;
    stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
    ASSERT_TRUE(CPersistStampState().Write(Path("stamp.psf"), stamp));
    struct Overlay { std::string path; int type; int rotation; double x, y; };
    const Overlay overlays[] = {{SavePicture("scan.png", QImage::Format_Mono, 100), kFilePicture, 0, 1, 1},
                                {SavePicture("photo.png", QImage::Format_RGB32, 150), kFilePicture, 90, 2, 2},
                                {m_plan, kFileHpgl2, 180, 0, 0},
                                {Path("stamp.psf"), kFileStamp, 0, 3, 7}};
    for (const int cropOptions : {0, 2}) {
        SCOPED_TRACE(cropOptions);
        const auto file = MakeFile(m_plan, kFileHpgl2, "10x12");
        file->record->zoom = 60;
        file->record->marginLeft = 0.5f, file->record->marginBottom = 1;
        file->record->cropX = 2, file->record->cropY = 3, file->record->cropWidth = 12, file->record->cropHeight = 11;
        file->record->cropOptions = static_cast<uint8_t>(cropOptions);
        for (const Overlay& overlay : overlays) {
            auto& record = *file->overlays.emplace_back(MakeFile(overlay.path, overlay.type, "10x12"))->record;
            record.rotation = static_cast<int16_t>(overlay.rotation);
            record.zoom = 50;
            Shift(record, overlay.x, overlay.y);
        }
        ExpectSameSheets(m_plan, *file, 0.003);
        ExpectSoundPdf(Path("out.pdf"));
    }
}

TEST_F(VectorConversion, PicturesHaveTheirCropAndMargins) {
    const std::string scan = SavePicture("scan.png", QImage::Format_Mono, 100);
    for (const int cropOptions : {0, 2}) {
        SCOPED_TRACE(cropOptions);
        const auto file = MakeFile(scan, kFilePicture, "4x5");
        Shift(*file->record, 0.5, 0.5);
        file->record->marginLeft = 1, file->record->marginBottom = 1.5f;
        file->record->cropX = 1, file->record->cropY = 1, file->record->cropWidth = file->record->cropHeight = 1;
        file->record->cropOptions = static_cast<uint8_t>(cropOptions);
        ExpectSameSheets(scan, *file, 0.003);
    }
}

TEST_F(VectorConversion, ScansKeepTheirPixels) {
    const std::string scan = SavePicture("scan.png", QImage::Format_Mono, 100);
    for (const int rotation : {0, 90}) {
        const auto file = MakeFile(scan, kFilePicture, rotation ? "3x2" : "2x3");
        file->record->rotation = static_cast<int16_t>(rotation);
        ExpectSameSheets(scan, *file, 0.003);
        const std::string pdf = ReadWholeFile(Path("out.pdf")).Value();
        EXPECT_NE(pdf.find(rotation ? "/Width 300/Height 200" : "/Width 200/Height 300"), std::string::npos);
        EXPECT_NE(pdf.find("/CCITTFaxDecode"), std::string::npos);
        EXPECT_LT(pdf.size(), 3000u);
        file->record->negative = 1;
        ExpectSameSheets(scan, *file, 0.003);
    }
}

TEST_F(VectorConversion, TheFilesOfAJobBecomeThePagesOfOnePdf) {
    const std::string empty = Path("empty.plt");
    ASSERT_TRUE(SaveWholeFile(empty, "\x1B%0BINSP1;PG;"));
    const std::string output = Path("job.pdf"), scan = SavePicture("R\xC3\xB6hre (1).png", QImage::Format_Mono, 100);
    auto writer = CRasterConvertor::CreatePdfWriterFor(CRasterConvertor::kPdfOutput);
    int number = 0;
    const auto add = [&](const std::string& path, int type) {
        CRasterConvertor converter;
        converter.m_nPageNumber = ++number;
        converter.m_nFileCount = 4;
        converter.m_strPdfTitle = "Bridge";
        const auto file = MakeFile(path, type, "6x4");
        // What lies above a drawing without lines is drawn.
        file->overlays.push_back(MakeFile(scan, kFilePicture, "6x4"));
        return converter.ConvertToVectorFormat(path, output, *file, CRasterConvertor::kPdfOutput, writer.get(), 4);
    };
    for (const auto& [path, type] : {std::pair{m_plan, kFileHpgl2}, {scan, kFilePicture}, {empty, kFileHpgl2}}) {
        ASSERT_EQ(add(path, type), 0);
        ExpectSoundPdf(output);  // after every page
        EXPECT_EQ(PdfDocument::Open(output).Value()->PageCount(), number);
        EXPECT_LT(qGray(DrawPdf(output, number - 1).pixel(kDpi, 3 * kDpi / 4)), 128) << number;
    }
    EXPECT_EQ(add(Path("missing.plt"), kFileHpgl2), -1);
    ASSERT_TRUE(CRasterConvertor::FinishPdfWriter(CRasterConvertor::kPdfOutput, std::move(writer)));
    ExpectSoundPdf(output);

    QPDF pdf;
    pdf.processFile(output.c_str());
    QPDFObjectHandle title = pdf.getRoot().getKey("/Outlines").getKey("/First");
    EXPECT_EQ(title.getKey("/Title").getUTF8Value(), "Bridge");
    std::vector<std::string> names;
    for (QPDFObjectHandle item = title.getKey("/First"); item.isDictionary(); item = item.getKey("/Next"))
        names.push_back(item.getKey("/Title").getUTF8Value());
    EXPECT_EQ(names, (std::vector<std::string>{"1. ground-floor", "2. R\xC3\xB6hre (1)", "3. empty"}));
}

TEST_F(VectorConversion, TheFilesOfAJobBecomeTheSheetsOfOneDwf) {
    CStampState stamp;
    stamp.m_Lines = {"APPROVED & paid"};
    stamp.m_nFontSize = 60;
    stamp.m_fCharSpacing = stamp.m_fLineSpacing = 1;
    ASSERT_TRUE(CPersistStampState().Write(Path("stamp.psf"), stamp));
    const std::string output = Path("job.dwf"), scan = SavePicture("R\xC3\xB6hre & <1>.png", QImage::Format_Mono, 100);
    std::vector<std::unique_ptr<CJobFileDef>> files;
    for (const auto& [path, type] :
         {std::pair{m_plan, int{kFileHpgl2}}, {scan, int{kFilePicture}}, {m_plan, int{kFileHpgl2}}})
        files.push_back(MakeFile(path, type, "14x12"));
    files[2]->overlays.push_back(MakeFile(Path("stamp.psf"), kFileStamp, "14x12"));
    ASSERT_TRUE(SaveWholeFile(output, "old"));
    const auto add = [&](size_t i, const std::string& path) {
        CRasterConvertor converter;
        converter.m_nPageNumber = static_cast<int>(i) + 1;
        return converter.ConvertToVectorFormat(path, output, *files[i], CRasterConvertor::kDwfOutput);
    };
    for (size_t i = 0; i < files.size(); ++i) ASSERT_EQ(add(i, i == 1 ? scan : m_plan), 0);
    EXPECT_EQ(add(1, Path("missing.png")), -1);

    const auto package = DwfPackage::Open(output);
    ASSERT_TRUE(package);
    ASSERT_EQ(package.Value()->SheetCount(), 3);
    EXPECT_EQ(package.Value()->ReadSheet(1).Value().name, "2. R\xC3\xB6hre & <1>");
    for (int i = 0; i < 3; ++i) {
        SCOPED_TRACE(i);
        const QImage raster = Raster(i == 1 ? scan : m_plan, *files[static_cast<size_t>(i)]),
                     dwf = DrawDwf(output, "14x12", i);
        EXPECT_LT(StrangePixels(raster, dwf), 0.001);
        EXPECT_LT(StrangePixels(dwf, raster), 0.001);
    }
}

TEST_F(VectorConversion, FailuresAreToldAndLeaveTheOldFile) {
    ASSERT_TRUE(SaveWholeFile(Path("out.pdf"), "old"));
    struct Case { std::string path; int type; const char* text; };
    for (const Case& c : {Case{Path("missing.plt"), CRasterConvertor::kPdfOutput, "missing.plt"},
                          {Path("missing.plt"), CRasterConvertor::kDwfOutput, "missing.plt"},
                          {m_plan, 99, "no vector format"}}) {
        CRasterConvertor converter;
        EXPECT_EQ(
            converter.ConvertToVectorFormat(c.path, Path("out.pdf"), *MakeFile(c.path, kFileHpgl2, "6x4"), c.type), -1);
        EXPECT_NE(converter.m_strError.find(c.text), std::string::npos) << converter.m_strError;
    }
    EXPECT_EQ(ReadWholeFile(Path("out.pdf")).Value(), "old");
}

}  // namespace
