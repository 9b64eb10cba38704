// From a drawing file to a finished TIFF file.
#include <benchmark/benchmark.h>

#include "jobs/files/file_record.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "render/convert/raster_convertor.h"
#include "site_plan.h"

namespace {

void Convert(benchmark::State& state, const std::string& path) {
    const auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    const std::string output = JoinPath({PrivateTempFolder(), "bench.tif"});
    for (auto _ : state) {
        CRasterConvertor converter;
        converter.m_bFitPageToContent = true;
        if (converter.RipToMonoRaster(path, output, *file, CRasterConvertor::kTiffFile) != 0)
            state.SkipWithError(converter.m_strError.c_str());
    }
    std::remove(output.c_str());
}

void CadPlot(benchmark::State& state) { Convert(state, SAMPLES_FOLDER "/ground-floor.plt"); }
BENCHMARK(CadPlot)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

void SitePlan(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "site-plan.plt"});
    if (!SaveWholeFile(path, MakeSitePlan())) return state.SkipWithError("The plan can't be written.");
    Convert(state, path);
    std::remove(path.c_str());
}
BENCHMARK(SitePlan)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

/// The same plan as a PDF or plot file.
void SitePlanToVectors(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "site-plan.plt"});
    if (!SaveWholeFile(path, MakeSitePlan())) return state.SkipWithError("The plan can't be written.");
    const auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    for (auto _ : state) {
        CRasterConvertor converter;
        if (converter.ConvertToVectorFormat(path, JoinPath({PrivateTempFolder(), "bench.x"}), *file, static_cast<int>(state.range(0))) != 0)
            state.SkipWithError(converter.m_strError.c_str());
        const auto written = ReadWholeFile(converter.m_strOutputPath);
        state.counters["bytes"] = written ? static_cast<double>(written.Value().size()) : 0;
        std::remove(converter.m_strOutputPath.c_str());
    }
    std::remove(path.c_str());
}
BENCHMARK(SitePlanToVectors)->ArgName("type")->Arg(CRasterConvertor::kPlotOutput)->Arg(CRasterConvertor::kPdfOutput)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
