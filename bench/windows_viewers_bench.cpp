// What follows the mouse in the viewers.
#include <benchmark/benchmark.h>

#include <QApplication>

#include "platform/files.h"
#include "platform/paths.h"
#include "site_plan.h"
#include "windows/viewers/display_renderer.h"

namespace {

/// A step of dragging one of three dense layers across the sheet, with everything that is painted for it.
void DragLayer(benchmark::State& state) {
    const std::string path = JoinPath({PrivateTempFolder(), "drag-plan.plt"});
    // A tenth of the full plan's contours, buildings and labels.
    if (!SaveWholeFile(path, MakeSitePlan(0.1))) return state.SkipWithError("The plan can't be written.");
    CDisplayRenderer renderer;
    renderer.resize(1600, 1000);
    renderer.show();
    QApplication::processEvents();
    CImageCommandState layer;
    layer.path = path;
    layer.fileType = kFileHpgl2;
    layer.paperWidth = 48;
    layer.paperHeight = 36;
    // The same plan three times, one layer over the other.
    renderer.Show({layer, layer, layer});
    while (!renderer.IsUpToDate()) QApplication::processEvents();
    // The file may go only now, after the wait above has seen the renderer finish with it.
    std::remove(path.c_str());

    CEventInfo event;
    // The button goes down once, before the loop, so each pass times a move within a drag that has
    // already begun.
    event.code = ImageCommand::ButtonDown;
    event.buttonHeld = true;
    event.downPoint = {300, 300};
    renderer.Dispatch(event);
    event.code = ImageCommand::PointerMove;
    for (auto _ : state) {
        event.movePoint = {event.downPoint.x == 300 ? 340 : 300, 320};
        renderer.Dispatch(event);
        // Paints at once instead of waiting for the event loop, so the drawing falls within the
        // pass.
        renderer.Canvas()->repaint();
    }
}
BENCHMARK(DragLayer)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

int main(int count, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Comes before the benchmark library reads the arguments, so Qt takes out its own options
    // first, and before any benchmark makes a window.
    QApplication application(count, arguments);
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
