/*
 * Times reading one setting, with the settings' home pointed at a temporary folder first.
 */
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QTemporaryDir>

#include "core/settings.h"
#include "platform/application.h"

static void ReadSetting(benchmark::State& state) {
    const CSettingsManager settings;
    settings.SetUnits(1);
    for (auto _ : state) benchmark::DoNotOptimize(settings.GetUnits());
}
BENCHMARK(ReadSetting);

int main(int argc, char** argv) {
    const QTemporaryDir home;
    // Set before the application and the settings manager are made, so that both start with it in
    // place.
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    const QCoreApplication application(argc, argv);
    AfterApplicationMade();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
