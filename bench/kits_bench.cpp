#include <benchmark/benchmark.h>
#include <tiffio.h>

#include "kits/pdf.h"
#include "kits/pictures.h"
#include "pdf_plan.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

struct TrialFolder {
    ~TrialFolder() { DeleteFolder(path); }
    std::string path = MakeTempFolder(PrivateTempFolder(), "bench").Value();
};

/// The whole sheet at 400 dots per inch, in strips.
void RenderPdf(benchmark::State& state) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "plan.pdf"});
    if (!SaveWholeFile(path, MakePdfPlan(610, 914, 20'000))) state.SkipWithError("not written");
    const auto pdf = PdfDocument::Open(path);
    const int strip = static_cast<int>(state.range(0));
    for (auto _ : state)
        for (int y = 0; y < 14400; y += strip)
            if (!pdf || !pdf.Value()->Render(0, 400, 0, y, 9600, strip, {.gray = true, .smooth = false}))
                state.SkipWithError("not drawn");
}

struct Sheet {
    int width, height;  // mm
};
constexpr Sheet kA0{841, 1189}, kLetter{216, 279};

/// Whole sheets at 400 dots per inch, as they are printed. On small ones most is the start of the program that draws.
void DrawPdfSheet(benchmark::State& state, Sheet sheet, int parts, bool savesStates, bool gray, bool smooth) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "sheet.pdf"});
    if (!SaveWholeFile(path, MakePdfPlan(sheet.width, sheet.height, parts, savesStates)))
        state.SkipWithError("not written");
    const auto pixels = [](int side) { return static_cast<int>(side / 25.4 * 400); };
    for (auto _ : state) {
        const auto pdf = PdfDocument::Open(path);
        if (!pdf || !pdf.Value()->Draw({0, 400, 0, 0, pixels(sheet.width), pixels(sheet.height)},
                                       {.gray = gray, .smooth = smooth},
                                       [](const PdfSlice& slice) { benchmark::DoNotOptimize(slice.bytes); }))
            state.SkipWithError("not drawn");
    }
}

/// A page that is one large scan: 36 x 48 inches at 600 dots per inch, in one bit a pixel.
void DrawPdfScan(benchmark::State& state) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "scan.pdf"});
    constexpr int kWidth = 21600, kHeight = 28800;
    QByteArray bits(kWidth / 8 * kHeight, '\xFF');
    for (int at = 0; at < bits.size(); at += 97) bits[at] = '\x3C';
    const QByteArray packed = qCompress(bits, 1).mid(4);  // without its own length
    const auto stream = [](const std::string& keys, const std::string& bytes) {
        return "<<" + keys + " /Length " + std::to_string(bytes.size()) + ">>\nstream\n" + bytes + "\nendstream";
    };
    std::string pdf = "%PDF-1.7\n1 0 obj\n<</Type /Catalog /Pages 2 0 R>>\nendobj\n"
                      "2 0 obj\n<</Type /Pages /Kids [3 0 R] /Count 1>>\nendobj\n"
                      "3 0 obj\n<</Type /Page /Parent 2 0 R /MediaBox [0 0 2592 3456] /Contents 4 0 R "
                      "/Resources <</XObject <</Scan 5 0 R>>>>>>\nendobj\n4 0 obj\n" +
                      stream("", "2592 0 0 3456 0 0 cm /Scan Do") + "\nendobj\n5 0 obj\n" +
                      stream("/Type /XObject /Subtype /Image /Width 21600 /Height 28800 /BitsPerComponent 1 "
                             "/ColorSpace /DeviceGray /Filter /FlateDecode", packed.toStdString()) +
                      "\nendobj\ntrailer <</Size 6 /Root 1 0 R>>\n%%EOF\n";  // the table is made by the reader
    if (!SaveWholeFile(path, pdf)) state.SkipWithError("not written");
    const int dpi = static_cast<int>(state.range(0));
    for (auto _ : state) {
        const auto document = PdfDocument::Open(path);
        if (!document || !document.Value()->Draw({0, static_cast<double>(dpi), 0, 0, 36 * dpi, 48 * dpi},
                                                 {.gray = true, .smooth = false},
                                                 [](const PdfSlice& slice) { benchmark::DoNotOptimize(slice.bytes); }))
            state.SkipWithError("not drawn");
    }
}

void ReadFaxTiff(benchmark::State& state) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "plan.tif"});
    constexpr uint32_t kWidth = 14400, kHeight = 21600;  // 24 x 36 inches at 600 dots per inch
    TIFF* tiff = TIFFOpen(path.c_str(), "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kWidth);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kHeight);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kHeight);
    std::vector<uint8_t> row(kWidth / 8);
    for (uint32_t y = 0; y < kHeight; ++y) {
        for (size_t i = 0; i < row.size(); i += 40) row[i] = static_cast<uint8_t>(y / 3 + i);
        TIFFWriteScanline(tiff, row.data(), y);
    }
    TIFFClose(tiff);
    for (auto _ : state) {
        const auto picture = PictureReader::Open(path);
        for (uint32_t y = 0; y < kHeight; ++y)
            if (!picture || !picture.Value()->ReadRow(row)) state.SkipWithError("not read");
    }
}

}  // namespace

BENCHMARK(RenderPdf)->ArgName("strip")->Arg(14400)->Arg(1800)->Arg(450)->Unit(benchmark::kMillisecond);
#define SHEET UseRealTime()->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(DrawPdfSheet, smallDots, kLetter, 100, false, true, false)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, dotsWithSavedStates, kA0, 4'000, true, true, false)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, sparseGrey, kA0, 0, false, true, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, sparseColour, kA0, 0, false, false, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, denseGrey, kA0, 60'000, false, true, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, denseColour, kA0, 60'000, false, false, true)->SHEET;
BENCHMARK(DrawPdfScan)->ArgName("dpi")->Arg(200)->Arg(400)->Arg(600)->SHEET;
BENCHMARK(ReadFaxTiff)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
