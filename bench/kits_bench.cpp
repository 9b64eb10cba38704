/*
 * Times the reading of PDF and TIFF files at plotting resolutions. The PDF benchmarks write a
 * generated page into a temporary folder and have it drawn, either in strips that are returned or
 * in slices handed to a callback; the picture cases share one helper that builds the PDF text
 * around an image stream. The TIFF case writes a fax-coded sheet with libtiff and reads it back
 * row by row. A failed step marks the run as an error through the benchmark state.
 */
#include <benchmark/benchmark.h>
#include <tiffio.h>

#include <QBuffer>
#include <QImage>

#include "kits/pdf.h"
#include "kits/pictures.h"
#include "pdf_plan.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

// Deletes the folder at the end of the scope. Declared first in each benchmark, it is destroyed
// last, after the documents opened from it.
struct TrialFolder {
    ~TrialFolder() { DeleteFolder(path); }
    std::string path = MakeTempFolder(PrivateTempFolder(), "bench").Value();
};

/// The whole sheet at 400 dots per inch, in strips.
void RenderPdf(benchmark::State& state) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "plan.pdf"});
    if (!SaveWholeFile(path, MakePdfPlan(610, 914, 20'000))) state.SkipWithError("not written");
    // Opened once, outside the clock: here only the drawing is measured, while DrawPdfSheet and
    // DrawPdfPicture open the file in each pass.
    const auto pdf = PdfDocument::Open(path);
    // The height of one call: 14400 draws the sheet at once, 1800 takes 8 calls, 450 takes 32. The
    // heights divide 14400 evenly, so the last strip ends with the sheet.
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
    // Millimetres to pixels, cut off: 841 mm become 13244, 216 mm become 3401.
    const auto pixels = [](int side) { return static_cast<int>(side / 25.4 * 400); };
    for (auto _ : state) {
        // Opening belongs to the measure, since a printed sheet pays for it too.
        const auto pdf = PdfDocument::Open(path);
        if (!pdf || !pdf.Value()->Draw({0, 400, 0, 0, pixels(sheet.width), pixels(sheet.height)},
                                       {.gray = gray, .smooth = smooth},
                                       [](PdfSlice slice) { benchmark::DoNotOptimize(slice.bytes); }))
            state.SkipWithError("not drawn");
    }
}

/// A page of 36 x 48 inches that shows one picture.
void DrawPdfPicture(benchmark::State& state, const std::string& place, const std::string& keys, const QByteArray& bytes,
                    int dpi, const PdfRenderOptions& options) {
    const TrialFolder folder;
    const std::string path = JoinPath({folder.path, "picture.pdf"});
    // The length must be the exact number of bytes between the two keywords, so it is taken from
    // the contents themselves, binary data included.
    const auto stream = [](const std::string& facts, const std::string& contents) {
        return "<<" + facts + " /Length " + std::to_string(contents.size()) + ">>\nstream\n" + contents + "\nendstream";
    };
    // The page is 2592 x 3456 points; at 72 to the inch that is 36 x 48 inches, the size that the
    // call to Draw turns into pixels.
    const std::string pdf =
        "%PDF-1.7\n1 0 obj\n<</Type /Catalog /Pages 2 0 R>>\nendobj\n"
        "2 0 obj\n<</Type /Pages /Kids [3 0 R] /Count 1>>\nendobj\n"
        "3 0 obj\n<</Type /Page /Parent 2 0 R /MediaBox [0 0 2592 3456] /Contents 4 0 R "
        "/Resources <</XObject <</Picture 5 0 R>>>>>>\nendobj\n4 0 obj\n" +
        stream("", place + " cm /Picture Do") + "\nendobj\n5 0 obj\n" +
        stream("/Type /XObject /Subtype /Image " + keys, bytes.toStdString()) +
        "\nendobj\ntrailer <</Size 6 /Root 1 0 R>>\n%%EOF\n";  // the table is made by the reader
    if (!SaveWholeFile(path, pdf)) state.SkipWithError("not written");
    for (auto _ : state) {
        const auto document = PdfDocument::Open(path);
        if (!document || !document.Value()->Draw({0, static_cast<double>(dpi), 0, 0, 36 * dpi, 48 * dpi}, options,
                                                 [](PdfSlice slice) { benchmark::DoNotOptimize(slice.bytes); }))
            state.SkipWithError("not drawn");
    }
}

/// 600 dots per inch, in one bit a pixel.
void DrawPdfScan(benchmark::State& state) {
    // One bit a pixel: 2700 bytes a row times 28800 rows, 77760000 bytes, all white to begin with.
    QByteArray bits(21600 / 8 * 28800, '\xFF');
    // 97 doesn't divide the 2700 bytes of a row, so the marks move from row to row: the first row
    // has them from byte 0, the second from byte 16. Each turns two pixels at either end of its
    // byte black.
    for (int at = 0; at < bits.size(); at += 97) bits[at] = '\x3C';
    // An image fills a square of one unit in PDF; this matrix stretches it over the whole page.
    DrawPdfPicture(state, "2592 0 0 3456 0 0",
                   "/Width 21600 /Height 28800 /BitsPerComponent 1 /ColorSpace /DeviceGray /Filter /FlateDecode",
                   qCompress(bits, 1).mid(4),  // without its own length
                   static_cast<int>(state.range(0)), {.gray = true, .smooth = false});
}

/// An aerial photo on a site plan: turned by 3 degrees.
void DrawPdfPhoto(benchmark::State& state) {
    QImage photo(3000, 4000, QImage::Format_RGB32);
    // The red and green ramps are smooth, up to 249 each, while the blue changes in blocks of 40
    // pixels, so the packed photo has both soft areas and edges.
    for (int y = 0; y < photo.height(); ++y)
        for (int x = 0; x < photo.width(); ++x) photo.setPixel(x, y, qRgb(x / 12, y / 16, (x / 40 ^ y / 40) & 255));
    QByteArray packed;
    QBuffer file(&packed);
    if (!photo.save(&file, "JPG", 85)) state.SkipWithError("not packed");
    // A picture of 2400 x 3200 points turned by 3 degrees: 2400 times the cosine is 2396.7, times
    // the sine 125.6; 3200 gives 3195.6 and 167.5. The last two numbers move it to its place. At
    // 3000 pixels for 2400 points it has 90 dots per inch and must be enlarged.
    DrawPdfPicture(state, "2396.7 125.6 -167.5 3195.6 180 60",
                   "/Width 3000 /Height 4000 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter /DCTDecode", packed,
                   400, {.gray = state.range(0) == 1, .smooth = state.range(0) != 1});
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
    // The whole picture is one strip, so the fax code runs through all rows without a fresh start.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kHeight);
    std::vector<uint8_t> row(kWidth / 8);
    for (uint32_t y = 0; y < kHeight; ++y) {
        // Every fortieth byte gets a value that changes each third row and is cut to eight bits;
        // the others stay zero, which is white in this photometric setting. Most rows thus repeat
        // the one above.
        for (size_t i = 0; i < row.size(); i += 40) row[i] = static_cast<uint8_t>(y / 3 + i);
        TIFFWriteScanline(tiff, row.data(), y);
    }
    // Closing writes out what is still held back, so it must come before the first reading.
    TIFFClose(tiff);
    for (auto _ : state) {
        // Opened again in each pass, because the rows are read in order from the top. The row
        // buffer of the writing is used again, as it has the right 1800 bytes.
        const auto picture = PictureReader::Open(path);
        for (uint32_t y = 0; y < kHeight; ++y)
            if (!picture || !picture.Value()->ReadRow(row)) state.SkipWithError("not read");
    }
}

}  // namespace

BENCHMARK(RenderPdf)->ArgName("strip")->Arg(14400)->Arg(1800)->Arg(450)->Unit(benchmark::kMillisecond);
// Elapsed time is taken because the drawing is done by another program, whose processor time
// wouldn't show up in this one's.
#define SHEET UseRealTime()->Unit(benchmark::kMillisecond)
// After the sheet come the number of parts, whether states are saved, then grey and smooth. Grey
// without smooth is the setting of the cases named for dots.
BENCHMARK_CAPTURE(DrawPdfSheet, smallDots, kLetter, 100, false, true, false)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, dotsWithSavedStates, kA0, 4'000, true, true, false)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, sparseGrey, kA0, 0, false, true, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, sparseColour, kA0, 0, false, false, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, denseGrey, kA0, 60'000, false, true, true)->SHEET;
BENCHMARK_CAPTURE(DrawPdfSheet, denseColour, kA0, 60'000, false, false, true)->SHEET;
BENCHMARK(DrawPdfScan)->ArgName("dpi")->Arg(200)->Arg(400)->Arg(600)->SHEET;
// 1 asks for grey without smoothing, 0 for smoothed colour.
BENCHMARK(DrawPdfPhoto)->ArgName("oneBit")->Arg(0)->Arg(1)->SHEET;
BENCHMARK(ReadFaxTiff)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
