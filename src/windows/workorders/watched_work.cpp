/*
 * Runs work on another thread and keeps the caller waiting, with a progress window once the work
 * proves slow.
 */
#include "windows/workorders/watched_work.h"

#include <exception>

#include "windows/controls/busy_work.h"
#include "windows/controls/operator_windows.h"
#include "windows/controls/progress_bar_dialog.h"

Status RunWatched(const std::string& text, int steps, WorkWatch& watch, std::function<Status()> work) {
    using namespace std::chrono_literals;
    Status result;
    const auto done = BusyWork::Start([&] {
        try {
            result = work();
        } catch (const std::exception& exception) {
            result = Error{exception.what()};
        }
    });
    // Work that ends within 300 ms shows no window, so short tasks don't flicker.
    if (done->WaitFor(300ms)) return result;
    CProgressBarDlg window(OwnerWindow());
    window.Show(QString::fromStdString(text), 0, steps);
    while (!done->WaitFor(40ms)) {
        const auto [step, position] = watch.Shown();
        window.SetStatus(QString::fromStdString(step.empty() ? text : text + "\n" + step), position);
        // Cancelling doesn't leave the loop: the work still uses result by reference, so it must
        // end first.
        if (window.Cancelled()) watch.cancel->Set();
    }
    return result;
}
