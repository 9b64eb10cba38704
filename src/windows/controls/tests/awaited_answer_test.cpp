/*
 * Checks that AwaitAnswer passes on its function's result, and gives false when the operator
 * dismisses the window first.
 */
#include "windows/controls/awaited_answer.h"

#include <gtest/gtest.h>

#include "platform/threads.h"
#include "windows/controls/progress_bar_dialog.h"
#include "windows/controls/tests/dialog_driver.h"

TEST(AwaitedAnswer, TheOperatorNeedNotWaitForIt) {
    EXPECT_EQ(AwaitAnswer("Asking...", [] { return 7; }), 7);
    const auto answered = std::make_shared<WaitEvent>(true);
    WhenShown<CProgressBarDlg>([](CProgressBarDlg& window) { window.reject(); });
    EXPECT_FALSE(AwaitAnswer("Asking...", [answered] { return answered->WaitFor(std::chrono::minutes(1)); }));
    // Releases the abandoned function, which shares ownership of the event and may still be
    // waiting.
    answered->Set();
}
