/*
 * Times the reading of a DWF file that is made first. WriteSheet streams lines, texts and colours
 * through the W2D writer, packs the result with a page description and a manifest, and puts the
 * DWF header before the package. Each pass then loads that file into a new reader, and the
 * temporary folder goes at the end.
 */
#include <benchmark/benchmark.h>

#include <fstream>

#include "kits/dwf/w2d_writer.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "readers/dwf/dwf_file.h"

namespace {

/// A million points in lines of eight, with texts and changing colours.
std::string WriteSheet(const std::string& folder) {
    std::string stream;
    // The writer hands over its output in parts, which are joined here; stream is complete only
    // after Finish.
    W2dWriter writer([&](std::string_view part) {
        stream += part;
        return Status();
    });
    uint32_t random = 1;
    // The shift leaves 24 bits, so the cast can't turn negative and the result is 0 to range - 1.
    const auto next = [&random](int range) {
        return static_cast<int>((random = random * 1664525 + 1013904223) >> 8) % range;
    };
    writer.Write(W2dView{{0, 0}, {36000, 24000}});
    for (int i = 0; i < 125'000; ++i) {
        W2dPolyline line{{{next(36000), next(24000)}}};
        // One start and seven steps make eight points; 125,000 lines give the million that Load
        // counts as items.
        for (int p = 1; p < 8; ++p)
            line.points.push_back({line.points.back().x + next(400) - 200, line.points.back().y + next(400) - 200});
        if (i % 50 == 0) writer.Write(W2dColour{{static_cast<uint8_t>(next(256)), 0, 0, 255}});
        if (i % 20 == 0) writer.Write(W2dText{line.points[0], u"DN 150", {}});
        writer.Write(line);
    }
    (void)writer.Finish();
    // The scale of 0.001 turns the view of 36000 x 24000 into the 36 x 24 inches of the paper.
    const std::string page =
        "<Page><Paper units='in' width='36' height='24'/><Resources><GraphicResource role='2d streaming graphics' href='a.w2d' "
        "transform='0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1'/></Resources></Page>";
    const std::string manifest =
        "<M><Section type='com.autodesk.dwf.ePlot'><Resource role='descriptor' href='page.xml'/></Section></M>";
    ZipWriter zip(JoinPath({folder, "zip"}));
    for (const auto& [name, data] : {std::pair{"a.w2d", stream}, {"page.xml", page}, {"manifest.xml", manifest}}) {
        // The stream is a temporary, so the file is closed before AddFile is given its path.
        std::ofstream(JoinPath({folder, name}), std::ios::binary) << data;
        (void)zip.AddFile(JoinPath({folder, name}), name);
    }
    (void)zip.Save();
    const std::string path = JoinPath({folder, "bench.dwf"});
    std::ofstream(path, std::ios::binary) << "(DWF V06.00)" << ReadWholeFile(JoinPath({folder, "zip"})).Value();
    return path;
}

void Load(benchmark::State& state) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "bench").Value(), path = WriteSheet(folder);
    for (auto _ : state) {
        CDwfFile reader;
        loadParamBlk_t params;
        if (!reader.LoadFile(path, params)) state.SkipWithError(reader.Failure().c_str());
    }
    state.SetItemsProcessed(1'000'000 * state.iterations());
    DeleteFolder(folder);
}
BENCHMARK(Load)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
