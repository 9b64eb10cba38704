// What an operator waits for in the viewers.
#include <benchmark/benchmark.h>
#include <tiffio.h>

#include "jobs/file_record.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/convert/raster_convertor.h"
#include "render/view/file_state.h"
#include "render/view/sheet_commands.h"
#include "site_plan.h"

namespace {

// Stands in for a viewer window of 1600 x 1000 with one file on a 48 x 36 sheet. Open must come
// first. The event is kept between calls, so a caller sets the mouse point or the wheel once and
// Send changes only the command.
struct Sheet {
    CAVGraphicsPipeline pipeline;
    CEventInfo event;
    void Open(const std::string& path, int fileType) {
        CImageCommandState layer;
        layer.path = path;
        layer.fileType = fileType;
        layer.paperWidth = 48;
        layer.paperHeight = 36;
        pipeline.SetViewSize({1600, 1000});
        pipeline.Rebuild({layer});
    }
    void Send(ImageCommand code) {
        event.code = code;
        pipeline.Dispatch(event);
        // Drawing is part of each command, so the time is what passes until the new picture is
        // ready; the result is handed on so that the compiler can't drop it.
        benchmark::DoNotOptimize(DrawSheet(pipeline));
    }
};

/// A plot of 20 MB after every zoom; 0 black, 1 antialiased, 2 in colour.
void ZoomPlot(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "zoom-plan.plt"});
    if (!SaveWholeFile(path, MakeSitePlan(0.5))) return state.SkipWithError("The plan can't be written.");
    Sheet sheet;
    sheet.Open(path, kFileHpgl2);
    // The file goes once the sheet is open, so the passes can't open it again by its name.
    std::remove(path.c_str());
    // Black is the state after Open; the other two modes are switched on before the loop, and
    // their first picture isn't timed.
    if (state.range(0) == 1) sheet.Send(ImageCommand::Antialias);
    if (state.range(0) == 2) sheet.Send(ImageCommand::Colour);
    sheet.event.downPoint = {800, 500};
    sheet.event.wheelDelta = -120;
    for (auto _ : state) {
        sheet.Send(ImageCommand::Wheel);
        // The sign changes after each pass, so the view goes one step there and one back instead
        // of running to the end of the zoom range.
        sheet.event.wheelDelta = -sheet.event.wheelDelta;
    }
}
BENCHMARK(ZoomPlot)->DenseRange(0, 2)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// A dense sheet of 36 x 48 inches at 600 dpi, as a scanner leaves it.
std::string MakeScan(int dpi = 600) {
    // The scan is made by converting a small site plan to a one-bit TIFF file. The caller gets its
    // path and has to remove it; an empty path means that the plan couldn't be written or
    // converted.
    const std::string plot = JoinPath({PrivateTempFolder(), "scan-plan.plt"});
    if (!SaveWholeFile(plot, MakeSitePlan(0.1))) return {};
    auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(plot, *file);
    // Set after the job was filled from the path, so that this paper size is the one that counts:
    // 28800 x 21600 dots at 600 dpi.
    WriteField(file->record->paperSize, "48x36");
    CRasterConvertor converter(ConversionOptions::Alone(dpi));
    const int made = converter.RipToMonoRaster(plot, JoinPath({PrivateTempFolder(), "scan.tif"}), *file,
                                               CRasterConvertor::kTiffFile);
    std::remove(plot.c_str());
    return made == 0 ? converter.m_strOutputPath : "";
}

void FirstPictureOfScan(benchmark::State& state) {
    const std::string path = MakeScan();
    for (auto _ : state) {
        // A new sheet in each pass makes every picture a first one. The file has to stay until the
        // loop is over, as each pass opens it.
        Sheet sheet;
        sheet.Open(path, kFileTiff);
        sheet.Send(ImageCommand::Antialias);
    }
    std::remove(path.c_str());
}
BENCHMARK(FirstPictureOfScan)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// 44 x 34 inches at 600 dpi, packed as scanners do; 1 or 3 colours.
std::string MakePhoto(int colours) {
    constexpr uint32_t kWidth = 26400, kHeight = 20400;
    const std::string path = JoinPath({PrivateTempFolder(), "photo.tif"});
    TIFF* tiff = TIFFOpen(path.c_str(), "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kWidth);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kHeight);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, colours);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, colours == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    // Grey is packed with LZW and colour with JPEG, so the two arguments also compare two
    // decoders.
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, colours == 1 ? COMPRESSION_LZW : COMPRESSION_JPEG);
    // JPEG strips need a multiple of 8 rows; 16 also divides the 20400 rows evenly, into 1275
    // strips.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 16);
    std::vector<uint8_t> row(size_t{kWidth} * static_cast<size_t>(colours));
    for (uint32_t y = 0; y < kHeight; ++y) {
        // Of every five runs of 64 bytes, four are an even 240 and one is a ramp that changes
        // every eight rows. For i = 320 and y = 8 the sum is 2253, stored as 205.
        for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<uint8_t>(i / 64 % 5 ? 240 : i * 7 + y / 8 * 13);
        // Compressed rows can't be written in any order, so y has to rise one by one.
        TIFFWriteScanline(tiff, row.data(), y);
    }
    TIFFClose(tiff);
    return path;
}

void FirstPictureOfPhoto(benchmark::State& state) {
    const std::string path = MakePhoto(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        Sheet sheet;
        sheet.Open(path, kFileTiff);
        // No command is sent: this is the picture that Open alone leads to.
        benchmark::DoNotOptimize(DrawSheet(sheet.pipeline));
    }
    std::remove(path.c_str());
}
BENCHMARK(FirstPictureOfPhoto)->Arg(1)->Arg(3)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

void ZoomPhoto(benchmark::State& state) {
    const std::string path = MakePhoto(static_cast<int>(state.range(0)));
    Sheet sheet;
    sheet.Open(path, kFileTiff);
    std::remove(path.c_str());
    for (auto _ : state) {
        // Taking the value from 201 swaps between two zooms, so each pass has a change to draw and
        // every second one returns to the start.
        sheet.event.imageZoom = 201 - sheet.event.imageZoom;
        sheet.Send(ImageCommand::ImageZoom);
    }
}
BENCHMARK(ZoomPhoto)->Arg(1)->Arg(3)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// From the whole sheet to its single dots, five steps on a scan that was just opened.
void ZoomIntoPhoto(benchmark::State& state) {
    const std::string path = MakePhoto(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // Opening the file isn't timed, only the five steps. The inner block ends while the clock
        // is stopped, so closing the sheet isn't timed either.
        state.PauseTiming();
        {
            Sheet sheet;
            sheet.Open(path, kFileTiff);
            sheet.event.downPoint = {500, 400};
            sheet.event.wheelDelta = -120;
            state.ResumeTiming();
            for (int step = 0; step < 5; ++step) sheet.Send(ImageCommand::Wheel);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
    std::remove(path.c_str());
}
BENCHMARK(ZoomIntoPhoto)->Arg(1)->Arg(3)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// 0 black, 1 antialiased.
void ZoomScan(benchmark::State& state) {
    const std::string path = MakeScan();
    Sheet sheet;
    sheet.Open(path, kFileTiff);
    std::remove(path.c_str());
    if (state.range(0) == 1) sheet.Send(ImageCommand::Antialias);
    // The first pass turns 100 into 101 and the next one turns it back, so two neighbouring zooms
    // take turns.
    sheet.event.imageZoom = 100;
    for (auto _ : state) {
        sheet.event.imageZoom = 201 - sheet.event.imageZoom;
        sheet.Send(ImageCommand::ImageZoom);
    }
}
BENCHMARK(ZoomScan)->DenseRange(0, 1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// The ink of a 400-dpi scan; 1 with the noise filter.
void TrimScan(benchmark::State& state) {
    CImageCommandState scan;
    // At 400 dpi the sheet of 48 x 36 inches has 19200 x 14400 dots.
    scan.path = MakeScan(400);
    scan.fileType = kFileTiff;
    for (auto _ : state)
        if (!FindPrintableArea(scan, nullptr, state.range(0) == 1)) return state.SkipWithError("No ink.");
    std::remove(scan.path.c_str());
}
BENCHMARK(TrimScan)->DenseRange(0, 1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
