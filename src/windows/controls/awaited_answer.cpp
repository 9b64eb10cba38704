/*
 * Waits on the UI thread in two stages, first silently, then behind a progress window that is
 * asked for a cancel every 40 ms.
 */
#include "windows/controls/awaited_answer.h"

#include "windows/controls/busy_work.h"
#include "windows/controls/operator_windows.h"
#include "windows/controls/progress_bar_dialog.h"

bool AwaitWork(const std::string& text, std::function<void()> work) {
    using namespace std::chrono_literals;
    const auto done = BusyWork::Start(std::move(work));
    // Work done within 300 ms brings up no window.
    if (done->WaitFor(300ms)) return true;
    CProgressBarDlg window(OwnerWindow());
    window.Show(QString::fromStdString(text), 0, 0);
    while (!done->WaitFor(40ms)) {
        window.SetPosition(0);
        // The task holds its own share of done, so it can still set it after this return.
        if (window.Cancelled()) return false;
    }
    return true;
}
