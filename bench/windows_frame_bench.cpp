/*
 * Times the main window: how long it takes to build and paint it, and how long it takes to answer
 * for the states of its commands. PrepareApplication must come first, since it sets the home
 * folder and makes the Qt application that the rest needs. Services then holds the database and
 * the managers that each frame is given, and outlives the frames.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "platform/application.h"
#include "windows/controls/house_style.h"
#include "windows/frame/application.h"
#include "windows/frame/main_frame.h"

namespace {

void PrepareApplication() {
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    static const QTemporaryDir home;
    // Both benchmarks call this, and the library may run each more than once, but there can be
    // only one application.
    if (qApp) return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // The home is a temporary folder, set before any service is made.
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    auto* application = new QApplication(count, arguments);  // not to end after the libraries it needs
    AfterApplicationMade();
    ApplyHouseStyle(*application);
}

// The order of the members matters: the managers take the database, and the last member takes all
// of them.
struct Services {
    ApplicationDatabase database;
    CFtpLocationList ftpLocations{database};
    CSheetSizeManager sheetSizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, ftpLocations, sheetSizes, devices};
};

/// From nothing to a painted main window with an empty job.
void OpenMainWindow(benchmark::State& state) {
    PrepareApplication();
    Services all;
    for (auto _ : state) {
        // Destroyed at the end of each pass, so closing the window is timed as well.
        CDVMainFrame frame(all.services, MakeFrameParts());
        frame.showMaximized();
        frame.RunCommand(32772);
        QApplication::processEvents();
    }
}

/// Asked for every visible button whenever the program is idle.
void AskCommandStates(benchmark::State& state) {
    PrepareApplication();
    Services all;
    CDVMainFrame frame(all.services, MakeFrameParts());
    frame.RunCommand(32772);
    for (auto _ : state)
        for (int command = 1066; command < 1076; ++command) benchmark::DoNotOptimize(frame.GetCommandState(command));
}

}  // namespace

BENCHMARK(OpenMainWindow)->Unit(benchmark::kMillisecond);
BENCHMARK(AskCommandStates)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
