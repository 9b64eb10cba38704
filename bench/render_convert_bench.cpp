// From a drawing file to a finished TIFF file of 400 dots per inch, beside an independent program where one is
// installed (packages poppler-utils and hp2xx).
#include <benchmark/benchmark.h>

#include <QStandardPaths>

#include "jobs/file_record.h"
#include "pdf_plan.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "render/convert/raster_convertor.h"
#include "site_plan.h"

namespace {

// Times our own converter. The job is set up once, while each pass makes a new converter, so that
// no state or error text carries over. RipToMonoRaster returns 0 on success.
void Convert(benchmark::State& state, const std::string& path) {
    const auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    const std::string output = JoinPath({PrivateTempFolder(), "bench.tif"});
    for (auto _ : state) {
        CRasterConvertor converter(ConversionOptions::Alone());
        converter.options.fitPageToContent = true;
        if (converter.RipToMonoRaster(path, output, *file, CRasterConvertor::kTiffFile) != 0)
            state.SkipWithError(converter.m_strError.c_str());
    }
    std::remove(output.c_str());
}

// Times the independent program on the same file. The ending of the path chooses it, so callers
// must name a PDF with .pdf; anything else goes to hp2xx.
void RunOther(benchmark::State& state, const std::string& path) {
    const std::string output = JoinPath({PrivateTempFolder(), "bench-other"});
    ProcessRequest request;
    if (path.ends_with(".pdf"))
        request.arguments = {"pdftoppm", "-r", "400", "-mono", "-singlefile", path, output};
    else
        request.arguments = {"hp2xx", "-q", "-t", "-d", "400", "-m", "pbm", "-f", output + ".pbm", path};
    // Without this check a machine that lacks the program would report failures instead of a
    // skipped benchmark.
    if (QStandardPaths::findExecutable(QString::fromStdString(request.arguments[0])).isEmpty())
        return state.SkipWithError((request.arguments[0] + " is not installed.").c_str());
    for (auto _ : state)
        if (const auto code = RunToEnd(request); !code || code.Value() != 0)
            state.SkipWithError("The other program failed.");
    std::remove((output + ".pbm").c_str());
}

void ConvertMade(benchmark::State& state, const std::string& name, const std::string& bytes) {
    const std::string path = JoinPath({PrivateTempFolder(), name});
    if (!SaveWholeFile(path, bytes)) return state.SkipWithError("The plan can't be written.");
    // Argument 0 takes our converter and 1 the other program. The plan is written once before
    // either and removed after both, so only the conversion is timed.
    state.range(0) != 0 ? RunOther(state, path) : Convert(state, path);
    std::remove(path.c_str());
}

// Reads a sample that belongs to the source tree, so unlike the made plans it isn't removed
// afterwards.
void CadPlot(benchmark::State& state) { Convert(state, SAMPLES_FOLDER "/ground-floor.plt"); }
BENCHMARK(CadPlot)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

/// `part` 4 is about 160 MB.
void SitePlan(benchmark::State& state, int part) { ConvertMade(state, "site-plan.plt", MakeSitePlan(part)); }
void PdfPlan(benchmark::State& state, int width, int height, int parts) {
    ConvertMade(state, "plan.pdf", MakePdfPlan(width, height, parts));
}

// Does one whole conversion, with job, converter and sheet writer made anew; callers put it into
// their loops, so that setup counts in the time.
void ConvertInColour(benchmark::State& state, const std::string& path, const std::string& output, int dpi) {
    const auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    CRasterConvertor converter(ConversionOptions::Alone(dpi));
    converter.options.fitPageToContent = true;
    const auto writer = CreateColorSheetWriter(ColorFormat::TiffRgb, {});
    if (converter.RipToColorRaster(path, output, *file, 24, *writer) != 0)
        state.SkipWithError(converter.m_strError.c_str());
}

/// Smooth letters and pens of every width all over the sheet, 40 MB of them.
void ColourSitePlan(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "colour-plan.plt"}),
                      output = JoinPath({PrivateTempFolder(), "bench.tif"});
    if (!SaveWholeFile(path, MakeSitePlan())) return state.SkipWithError("The plan can't be written.");
    // All passes write the same output path, so one removal after the loop is enough.
    for (auto _ : state) ConvertInColour(state, path, output, 400);
    std::remove(path.c_str());
    std::remove(output.c_str());
}
BENCHMARK(ColourSitePlan)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

/// A coloured sheet of 300 dots per inch.
void ColourTiff(benchmark::State& state, int width, int height, int parts) {
    const std::string path = JoinPath({PrivateTempFolder(), "colour-plan.pdf"}),
                      output = JoinPath({PrivateTempFolder(), "bench.tif"});
    if (!SaveWholeFile(path, MakePdfPlan(width, height, parts)))
        return state.SkipWithError("The plan can't be written.");
    ProcessRequest other;
    // Ghostscript gets the same input, output path, resolution and 24-bit depth as our converter,
    // to keep the two times comparable.
    other.arguments = {"gs", "-q", "-dNOPAUSE", "-dBATCH", "-r300", "-sDEVICE=tiff24nc", "-sOutputFile=" + output,
                       path};
    for (auto _ : state) {
        // The argument is the same for a whole run, so every pass of a run takes the same branch.
        if (state.range(0) != 0) {
            if (const auto code = RunToEnd(other); !code || code.Value() != 0)
                state.SkipWithError("Ghostscript failed.");
            continue;
        }
        ConvertInColour(state, path, output, 300);
    }
    std::remove(path.c_str());
    std::remove(output.c_str());
}

// Continues the call chain of a registration, so it must follow "->". It runs each benchmark with
// 0 and 1. Real time is needed because the other program spends its CPU time in a process of its
// own, which our CPU clock doesn't count.
#define BESIDE_ANOTHER ArgName("other")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime()
BENCHMARK_CAPTURE(SitePlan, dense, 1)->BESIDE_ANOTHER;
BENCHMARK_CAPTURE(SitePlan, denser, 4)->BESIDE_ANOTHER;
// With 0 parts only the frame and the title are drawn, so the time is mainly that of the empty
// sheet.
BENCHMARK_CAPTURE(PdfPlan, emptyA0, 841, 1189, 0)->BESIDE_ANOTHER;
// 5100 mm is above the limit of 5080 in MakePdfPlan, so this page is stored in double units; the
// 5000 mm of "wide" are not.
BENCHMARK_CAPTURE(PdfPlan, emptyBanner, 3600, 5100, 0)->BESIDE_ANOTHER;
// 60,000 parts are 36,000 lines, 18,000 chains and 6,000 texts.
BENCHMARK_CAPTURE(PdfPlan, cad, 1260, 1780, 60'000)->BESIDE_ANOTHER;
BENCHMARK_CAPTURE(PdfPlan, wide, 5000, 900, 10'000)->BESIDE_ANOTHER;
BENCHMARK_CAPTURE(ColourTiff, A0, 841, 1189, 60'000)->BESIDE_ANOTHER;

/// The same plan as a PDF or plot file.
void SitePlanToVectors(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "site-plan.plt"});
    if (!SaveWholeFile(path, MakeSitePlan())) return state.SkipWithError("The plan can't be written.");
    const auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    for (auto _ : state) {
        CRasterConvertor converter(ConversionOptions::Alone());
        // The argument is the output type, and the name given here is only a proposal: the file is
        // found through m_strOutputPath afterwards.
        if (converter.ConvertToVectorFormat(path, JoinPath({PrivateTempFolder(), "bench.x"}), *file,
                                            static_cast<int>(state.range(0))) != 0)
            state.SkipWithError(converter.m_strError.c_str());
        // Reading the result back gives its size for the counter, or 0 if it can't be read. This
        // and the removal are inside the loop and count in the time.
        const auto written = ReadWholeFile(converter.m_strOutputPath);
        state.counters["bytes"] = written ? static_cast<double>(written.Value().size()) : 0;
        std::remove(converter.m_strOutputPath.c_str());
    }
    std::remove(path.c_str());
}
BENCHMARK(SitePlanToVectors)->ArgName("type")->Arg(CRasterConvertor::kPlotOutput)->Arg(CRasterConvertor::kPdfOutput)
    ->Arg(CRasterConvertor::kDwfOutput)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
