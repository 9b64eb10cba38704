/*
 * Holds the print against the view, pixel by pixel. The raster converter prints a job file in
 * black and white, the viewer pipeline draws the same sheet at the same 200 dpi, and the differing
 * pixels are counted; the tests ask for none over many combinations of record fields. Where
 * commands change the pipeline, its layers are stored before comparing, because the print reads
 * the records and the view the live pipeline. A mistake that both paths share does not show here.
 * The last test looks for colour in the view instead.
 */
#include <algorithm>

#include <QImage>

#include "core/settings.h"
#include "kits/pictures.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"
#include "sheet_test.h"

namespace {

constexpr int kDpi = 200;

class PrintTest : public SheetTest {
protected:
    // Shows the file in a fresh pipeline, so the view depends on the records alone. The view size
    // here is a mere start, as the sheet is drawn again at the print's resolution.
    int Differences(CJobFileDef& file) const {
        CAVGraphicsPipeline pipeline;
        pipeline.SetViewSize({300, 200});
        pipeline.Rebuild(StatesOfSheet(file));
        return Differences(file, pipeline);
    }
    /// How many pixels differ between the print and what the viewers show at its resolution; -1 for another size.
    int Differences(const CJobFileDef& file, CAVGraphicsPipeline& pipeline) const {
        const std::string path = JoinPath({ReadField(file.record->folder), ReadField(file.record->name)});
        CRasterConvertor converter(ConversionOptions::Alone(kDpi));
        // The converter stands alone and gets its options by hand, so the operator's scaling
        // preference has to be passed on here.
        converter.options.drawings = CSettingsManager().GetRasterScalingOption() != 0 ? 2 : 0;
        EXPECT_EQ(converter.RipToMonoRaster(path, Path("out.x"), file, CRasterConvertor::kTiffFile), 0)
            << converter.m_strError;
        // The converter sets the extension of its format itself: out.x is written as out.tif.
        const auto print = std::move(PictureReader::Open(Path("out.tif")).Value());

        // Brings the view to the resolution of the print, without which the two sizes could not
        // match.
        ShowWholeSheet(pipeline, kDpi);
        for (const auto& layer : pipeline.DrawStates()) EXPECT_EQ(layer->failure, "");
        const BitmapPtr seen = std::move(DrawSheet(pipeline).Value().picture);
        const int width = static_cast<int>(print->Info().width), height = static_cast<int>(print->Info().height);
        if (!seen || seen->Width() != width || seen->Height() != height) return -1;

        std::vector<uint8_t> row(print->RowBytes());
        int differences = 0, ink = 0;
        for (int y = 0; y < height; ++y) {
            EXPECT_TRUE(print->ReadRow(row));
            for (int x = 0; x < width; ++x) {
                // The print packs eight pixels into a byte, highest bit first, and a set bit is
                // black: pixel 10 is bit 0x20 of byte 1. The view has three bytes per pixel, and
                // the first is enough to tell black from white.
                const bool black = (row[static_cast<size_t>(x / 8)] & 0x80 >> x % 8) != 0;
                ink += black;
                differences += black != (seen->Row(y)[3 * x] == 0);
            }
        }
        // Two empty sheets would agree as well, so some ink is required.
        EXPECT_GT(ink, 100);
        return differences;
    }
};

TEST_F(PrintTest, ViewersShowWhatIsPrinted) {
    struct Kind { const char* name; std::string path; int type; };
    for (const Kind& kind : {Kind{"drawing", SavePlot(), kFileHpgl2}, {"PDF", SavePdf(), kFilePdf},
                             {"scan", SaveScan({.orientation = 6, .xDpi = 200, .yDpi = 100}), kFileTiff},
                             {"stamp", SaveStamp(), kFileStamp}}) {
        // Four turns, mirrored or not, with eleven placements make 88 sheets for each kind.
        for (int rotation = 0; rotation < 360; rotation += 90)
            for (const bool mirror : {false, true})
                for (int anchor = -1; anchor <= 9; ++anchor) {
                    SCOPED_TRACE(testing::Message() << kind.name << ", " << rotation << (mirror ? ", mirrored" : "")
                                                    << ", anchor " << anchor);
                    const auto file = MakeFile(kind.path, kind.type, "5x4.5");
                    file->record->rotation = static_cast<int16_t>(rotation);
                    file->record->mirror = mirror;
                    file->record->placement = anchor;
                    // Set for every placement, so print and view must also agree on whether the
                    // shifts count.
                    file->record->shiftX = 0.7f, file->record->shiftY = -0.4f;
                    EXPECT_EQ(Differences(*file), 0);
                }
    }
}

TEST_F(PrintTest, StampsThatGotMoreTextToo) {
    const std::string plot = SavePlot(), stamp = SaveStamp();
    for (const int rotation : {0, 90, 180, 270}) {
        SCOPED_TRACE(rotation);
        const auto file = MakeFile(plot, kFileHpgl2, "6x5");
        _tagJobFileInfo& record = *file->overlays.emplace_back(MakeFile(stamp, kFileStamp, "6x5"))->record;
        // Stands for a size recorded before the stamp got more text. Print and view must treat the
        // outdated size alike.
        WriteField(record.drawingSize, "0.50x0.50");
        record.rotation = static_cast<int16_t>(rotation);
        record.zoom = 50;
        record.placement = kJobPlaceByOffset;
        // Half an inch from the right edge and 0.4 from the bottom of the 6 x 5 sheet, so a larger
        // stamp has little room here.
        record.shiftX = 5.5f, record.shiftY = 4.6f;
        EXPECT_EQ(Differences(*file), 0);

        // What is then changed in a viewer leaves it there.
        CJobFileDef shown(*file);
        CAVGraphicsPipeline viewer;
        viewer.SetViewSize({300, 200});
        viewer.Rebuild(StatesOfSheet(shown));
        // The overlay is the first layer, and the file itself the last.
        CImageDrawState& layer = *viewer.DrawStates().front();
        // Stored once without a change, so that `before` is already as the viewer writes it and
        // differs from the later record by the new margin and what follows from it.
        StoreState(layer, viewer);
        const _tagJobFileInfo before = *shown.overlays[0]->record;
        layer.state.margins.top = 1;
        StoreState(layer, viewer);
        TakeChanges(record, before, *shown.overlays[0]->record);
        // The record had 5.5. It now takes the place that the viewer gave the stamp, further to
        // the left, and the print must follow.
        EXPECT_LT(record.shiftX, 5.4f);
        EXPECT_EQ(std::pair(record.shiftX, record.shiftY), std::pair(layer.state.offsetX, layer.state.offsetY));
        EXPECT_EQ(Differences(*file), 0);
    }
}

TEST_F(PrintTest, ZoomCropNegativeAndOverlaysToo) {
    const std::string plot = SavePlot(), scan = SaveScan({}), pdf = SavePdf();
    struct Case { const char* name; std::string path; int type; float zoom; bool crop, cut, negative, overlay; };
    for (const Case& c : {Case{"half", plot, kFileHpgl2, 50, false, false, false, false},
                          {"crop", plot, kFileHpgl2, 133.3f, true, false, false, false},
                          {"cut", scan, kFileTiff, 80, true, true, false, true},
                          {"negative", scan, kFileTiff, 100, false, false, true, true},
                          {"page", pdf, kFilePdf, 70, true, false, false, true},
                          {"crop of all layers", plot, kFileHpgl2, 100, true, false, false, true},
                          {"negative page", pdf, kFilePdf, 133.3f, true, true, true, true},
                          {"twice as many dots", scan, kFileTiff, 266.67f, false, false, false, false},
                          {"half as many", scan, kFileTiff, 37.5f, false, false, false, false}}) {
        SCOPED_TRACE(c.name);
        const auto file = MakeFile(c.path, c.type, "6x4");
        // The record keeps whole percents and the fraction apart: 133.3 written to `zoom` alone
        // would lose its .3.
        SplitZoomPercent(c.zoom, file->record->zoom, file->record->zoomFraction);
        file->record->placement = 4;
        file->record->negative = c.negative;
        if (c.crop)
            file->record->cropX = 1, file->record->cropY = 0.8f, file->record->cropWidth = 2,
            file->record->cropHeight = 1.5f;
        file->record->cropOptions = c.cut ? 2 : 1;
        // The overlay has a sheet size of its own, 1x1, unlike the 6x4 of the file below it. Both
        // paths must settle on the same sheet.
        if (c.overlay) file->overlays.push_back(MakeFile(plot, kFileHpgl2, "1x1"));
        EXPECT_EQ(Differences(*file), 0);
    }
}

TEST_F(PrintTest, WhatTheOperatorMadeIsPrinted) {
    // Filled in advance for the steps below, which change just the code and the angle.
    CEventInfo event;
    event.imageZoom = 130;
    event.totalZoom = 800;
    event.downPoint = {100, 90};
    event.zoomRect = {60, 50, 160, 120};
    event.mode = ViewerTool::ZoomRectangle;
    const auto file = MakeFile(SaveScan({}), kFileTiff, "6x4");
    file->overlays.push_back(MakeFile(SavePlot(), kFileHpgl2, "1x1"));
    CAVGraphicsPipeline pipeline;
    pipeline.SetViewSize({300, 200});
    pipeline.Rebuild(StatesOfSheet(*file));
    struct Step { const char* name; ImageCommand code; int angle; };
    // The steps add up on one pipeline, so the second mirroring meets a picture that was turned
    // and zoomed meanwhile. Looking closer and magnifying concern the view, and the print must not
    // follow them.
    for (const Step& step : {Step{"centre", ImageCommand::AlignCenter, 0},
                             {"mirror", ImageCommand::Mirror, 0},
                             {"turn", ImageCommand::RotateImageRight, 90},
                             {"zoom", ImageCommand::ImageZoom, 0},
                             {"look closer", ImageCommand::ButtonDown, 0},
                             {"sheet", ImageCommand::RotateLeft, -90},
                             {"title block", ImageCommand::AlignTitleBlock, 0},
                             {"mirror again", ImageCommand::Mirror, 0},
                             {"paper", ImageCommand::RotatePaper, 0},
                             {"half", ImageCommand::RotateImageLeft, 180},
                             {"best fit", ImageCommand::BestFit, 0},
                             {"magnified", ImageCommand::TotalZoom, 0}}) {
        SCOPED_TRACE(step.name);
        event.code = step.code;
        event.angle = step.angle;
        pipeline.Dispatch(event);
        // Comes before the comparison, as the print knows the records and nothing of the pipeline.
        // A command may touch more than the current layer, so each one is stored.
        for (const auto& layer : pipeline.DrawStates()) StoreState(*layer, pipeline);
        // Compares with the live pipeline and not a rebuilt one, so whatever StoreState loses
        // shows as a difference.
        EXPECT_EQ(Differences(*file, pipeline), 0);
    }
}

TEST_F(PrintTest, TheLoadedDrawingDecidesHowItIsTurned) {
    // The recorded size lies, stands upright or is far too large. If one path went by the record
    // and the other by the loaded drawing, they could turn it differently.
    for (const char* known : {"3.02x2.02", "2.02x3.02", "42x30"})
        for (const uint8_t orientation : {kJobOrientationPortrait, kJobOrientationLandscape}) {
            SCOPED_TRACE(testing::Message() << known << ", " << int{orientation});
            const auto file = MakeFile(SavePlot(), kFileHpgl2, "6x4");
            WriteField(file->record->drawingSize, known);
            file->record->orientation = orientation;
            EXPECT_EQ(Differences(*file), 0);
        }
}

TEST_F(PrintTest, CropAndNegativeAreTheSheets) {
    // An overlay may bring its own from the time when it was a file.
    const auto file = MakeFile(SaveScan({}), kFileTiff, "6x4");
    file->overlays.push_back(MakeFile(SavePlot(), kFileHpgl2, "1x1"));
    _tagJobFileInfo& overlay = *file->overlays[0]->record;
    overlay.negative = 1;
    overlay.cropWidth = overlay.cropHeight = 1;
    EXPECT_EQ(Differences(*file), 0);

    CAVGraphicsPipeline pipeline;
    pipeline.SetViewSize({300, 200});
    pipeline.Rebuild(StatesOfSheet(*file));
    pipeline.SetCurrent(0);  // the overlay
    CEventInfo event;
    event.mode = ViewerTool::Crop;
    event.code = ImageCommand::ButtonDown;
    event.cropMode = true;
    event.cropRect = {60, 50, 160, 120};
    pipeline.Dispatch(event);
    for (const auto& layer : pipeline.DrawStates()) StoreState(*layer, pipeline);
    // The crop was drawn while the overlay was current, yet it belongs to the file's record.
    // Storing also clears the crop and the negative that the overlay brought along.
    EXPECT_GT(file->record->cropWidth, 0);
    EXPECT_EQ(overlay.cropWidth, 0);
    EXPECT_EQ(overlay.negative, 0);
    EXPECT_EQ(Differences(*file, pipeline), 0);
}

TEST_F(PrintTest, PhotosKeepTheirDots) {
    // Eight bits per pixel have to become black and white dots, and both paths must set the same
    // dots, not merely the same shade.
    const auto file = MakeFile(SaveScan({.bits = 8}), kFileTiff, "6x4");
    EXPECT_EQ(Differences(*file), 0);
}

TEST_F(PrintTest, ReducedScansKeepTheirGreysWhereTheOperatorPrefersThem) {
    const auto file = MakeFile(SaveScan({}), kFileTiff, "6x4");
    file->record->mirror = 1;
    // The order leaves the setting at 0 when the test ends. The zooms cover an even half, an
    // uneven reduction, the original size and an enlargement.
    for (const int preferred : {1, 0})
        for (const int zoom : {50, 43, 100, 250}) {
            SCOPED_TRACE(testing::Message() << preferred << ", " << zoom << " %");
            // Differences reads the setting through another manager object, so the value has to be
            // shared and not kept in this one.
            CSettingsManager().SetRasterScalingOption(preferred);
            file->record->zoom = static_cast<int16_t>(zoom);
            EXPECT_EQ(Differences(*file), 0);
        }
}

/// Colours on paper: a sheet in black and white has none in any view, whatever the job's own mode is.
TEST_F(PrintTest, ColoursAreSeenWhereTheyArePrinted) {
    QImage picture(600, 400, QImage::Format_RGB888);
    picture.fill(qRgb(250, 40, 20));
    // 7874 dots per metre are 200 dpi, so 600 x 400 pixels make 3 x 2 inches and fill the sheet.
    picture.setDotsPerMeterX(7874), picture.setDotsPerMeterY(7874);
    ASSERT_TRUE(picture.save(QString::fromStdString(Path("red.png"))));
    ASSERT_TRUE(picture.save(QString::fromStdString(Path("red.jpg"))));
    CRasterConvertor scanner(ConversionOptions::Alone(kDpi));
    // Makes a red TIFF by printing the PNG in colour. Its real path is taken from m_strOutputPath
    // below, as the extension is the converter's choice.
    ASSERT_EQ(scanner.RipToColorRaster(Path("red.png"), Path("red.x"), *MakeFile(Path("red.png"), kFilePicture, "3x2"),
                                       24, *CreateColorSheetWriter(ColorFormat::TiffRgb, {})),
              0);
    // With 1016 plotter units to the inch, 3048 x 2032 is again 3 x 2 inches. The PDF below does
    // the same with 216 x 144 points at 72 to the inch.
    ASSERT_TRUE(SaveWholeFile(Path("red.plt"), "\x1B%0BINPS2032,3048SP2PU0,0RA3048,2032PUSP0PG;"));
    for (const auto& [path, type] : {std::pair{Path("red.png"), kFilePicture},
                                     {Path("red.jpg"), kFilePicture},
                                     {scanner.m_strOutputPath, kFileTiff},
                                     {Path("red.plt"), kFileHpgl2},
                                     {SavePdf("1 0 0 rg 0 0 216 144 re f"), kFilePdf}}) {
        const auto file = MakeFile(path, type, "3x2");
        EXPECT_EQ(Differences(*file), 0) << path;
        for (const bool colour : {false, true})
            for (const bool antialias : {false, true}) {
                SCOPED_TRACE(testing::Message() << path << (colour ? " in colour" : " in black and white")
                                                << (antialias ? ", smooth" : ""));
                file->record->colorMode = colour ? kJobColorColor : kJobColorBlackWhite;
                _tagJobSettings job;
                // Opposite to the file: if the two agreed, it could not be told which of them the
                // view obeys.
                job.colorMode = colour ? kJobColorBlackWhite : kJobColorColor;
                CAVGraphicsPipeline pipeline;
                // `job` is declared before the pipeline that points to it, so it outlives it.
                pipeline.m_pJobSettings = &job;
                pipeline.SetViewSize({300, 200});
                std::vector<CImageCommandState> layers = StatesOfSheet(*file);
                // A file without overlays has one state, so index 0 is its layer.
                layers[0].antialias = antialias;
                pipeline.Rebuild(layers);
                // Compares the strongest channel of the middle pixel with the weakest: 250 - 20 =
                // 230 for the red, about 0 for a grey. The limit of 100 leaves room for sources
                // whose red is not exactly that of the PNG, such as the JPEG.
                const auto isRed = [&] {
                    const BitmapPtr seen = DrawSheet(pipeline).Value().picture;
                    const uint8_t* const pixel = seen->Row(seen->Height() / 2) + 3 * (seen->Width() / 2);
                    return *std::max_element(pixel, pixel + 3) - *std::min_element(pixel, pixel + 3) > 100;
                };
                EXPECT_EQ(isRed(), colour);
                CEventInfo event;
                event.code = ImageCommand::Colour;
                pipeline.Dispatch(event);
                // The command has to switch the mode from either start, against what the record
                // says.
                EXPECT_EQ(isRed(), !colour);
            }
    }
}

}  // namespace
