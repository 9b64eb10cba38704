#include <benchmark/benchmark.h>
#include <tiffio.h>

#include "kits/pdf.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

struct WorkFolder {
    ~WorkFolder() { DeleteFolder(path); }
    std::string path = MakeTempFolder(PrivateTempFolder(), "bench").Value();
};

/// 24 x 36 inches with 20,000 lines, as a plan has them.
std::string PlanPdf() {
    std::string drawing = "0.5 w\n";
    for (int i = 0; i < 20'000; ++i)
        drawing += Format("%d %d m %d %d l S\n", i * 37 % 1728, i * 91 % 2592, (i * 37 + 80) % 1728, i * 91 % 2592 + 30);
    const std::string objects[] = {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 1728 2592]>>",
                                   "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>",
                                   Format("<</Length %zu>>\nstream\n", drawing.size()) + drawing + "\nendstream"};
    std::string pdf = "%PDF-1.4\n", table;
    for (int number = 1; const std::string& object : objects) {
        table += Format("%010zu 00000 n \n", pdf.size());
        pdf += Format("%d 0 obj\n", number++) + object + "\nendobj\n";
    }
    return pdf + "xref\n0 5\n0000000000 65535 f \n" + table + Format("trailer<</Size 5/Root 1 0 R>>\nstartxref\n%zu\n%%%%EOF\n", pdf.size());
}

/// The whole sheet at 400 dots per inch, in strips.
void RenderPdf(benchmark::State& state) {
    const WorkFolder folder;
    const std::string path = JoinPath({folder.path, "plan.pdf"});
    if (!SaveWholeFile(path, PlanPdf())) state.SkipWithError("not written");
    const auto pdf = PdfDocument::Open(path);
    const int strip = static_cast<int>(state.range(0));
    for (auto _ : state)
        for (int y = 0; y < 14400; y += strip)
            if (!pdf || !pdf.Value()->Render(0, 400, 0, y, 9600, strip, {.gray = true, .smooth = false})) state.SkipWithError("not drawn");
}

void ReadFaxTiff(benchmark::State& state) {
    const WorkFolder folder;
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
BENCHMARK(ReadFaxTiff)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
