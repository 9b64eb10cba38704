/*
 * Times two window controls without a screen: sorting a report list by its first column, and
 * clearing and refilling a property grid. Both get their application from Application and their
 * texts from Text, which makes the same scrambled values at every run. Events are processed inside
 * the timed loops, so the work a control puts off is counted too.
 */
#include <benchmark/benchmark.h>

#include <QApplication>

#include "windows/controls/property_grid.h"
#include "windows/controls/report_list.h"

namespace {
QApplication& Application() {
    // Qt keeps references to the count and the arguments, so they must live as long as the
    // application. The platform has to be chosen before it is made.
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static auto* application = new QApplication(count, arguments);  // not to end after the libraries it needs
    return *application;
}

QString Text(int kind, int i) {
    // Spreads the rows so that they don't arrive sorted: row 1 gives 7919 and row 13 gives 2944.
    // Both numbers are prime, so no value repeats within 100,003 rows.
    const int mixed = i * 7919 % 100003;
    switch (kind) {
        case 0: return QString::number(mixed);
        case 1: return QString::number(mixed / 10.0) + "%";
        case 2:
            // Row 1 becomes 12/24/26. Days stop at 28, so each date exists in its month.
            return QString("%1/%2/26 05:30 PM")
                .arg(1 + mixed % 12, 2, 10, QChar('0'))
                .arg(1 + mixed % 28, 2, 10, QChar('0'));
        default: return QString("Plan %1.plt").arg(mixed);
    }
}

/// Rows; kind of column: numbers, percentages, dates, texts.
void SortReportList(benchmark::State& state) {
    Application();
    CReportCtrl list;
    list.SetColumnHeader("a;b;c;d;e;f;g;h;i;j;k;l;m;n;o;p");
    for (int row = 0; row < state.range(0); ++row) list.InsertItem(row, Text(int(state.range(1)), row));
    list.show();
    bool ascending = false;
    for (auto _ : state) {
        // The direction changes in every pass, so the list is not sorted again into the order it
        // already has.
        list.SortItems(0, ascending = !ascending);
        QApplication::processEvents();
    }
}
// The first argument is the number of rows, the second the kind of text.
BENCHMARK(SortReportList)->ArgsProduct({{5000}, {0, 1, 2, 3}})->Unit(benchmark::kMillisecond);

void FillPropertyGrid(benchmark::State& state) {
    Application();
    PropertyGrid grid;
    grid.show();
    for (auto _ : state) {
        grid.Clear();
        const int category = grid.AddCategory("File Settings");
        for (int row = 0; row < state.range(0); ++row)
            grid.AddItem(category, std::make_unique<PropertyItem>(Text(3, row), "value"));
        QApplication::processEvents();
    }
}
BENCHMARK(FillPropertyGrid)->Arg(50)->Arg(5000)->Unit(benchmark::kMillisecond);
}  // namespace

BENCHMARK_MAIN();
