/*
 * Shows a timed question through the installed operator windows, or logs it and answers at once
 * when there are none. The default answer is first fitted to the buttons of the box.
 */
#include "app/core/operator.h"

#include <algorithm>

#include "Include/LogFile.h"

namespace {

/// The answer when the box has a button for it, else that of its first button.
int AnswerOfBox(unsigned style, int answer) {
    // The default bits pick another button each time: 0 the first, then the second and the third.
    for (const unsigned choice : {0u, unsigned{kBoxDefault2}, unsigned{kBoxDefault3}}) {
        if (DefaultAnswer((style & kBoxButtons) | choice) == answer) return answer;
    }
    return DefaultAnswer(style & kBoxButtons);
}

}  // namespace

int TimedMessageBox(unsigned style, const std::string& text, const std::string& caption, int timeoutMilliseconds,
                    int defaultAnswer, bool* answeredByOperator) {
    const int answer = AnswerOfBox(style, defaultAnswer);
    if (OperatorWindows* windows = InstalledOperatorWindows()) {
        // Whole seconds: 2500 ms gives 2, 400 ms gives 1, and 0 stays 0.
        const int seconds = timeoutMilliseconds <= 0 ? 0 : std::max(1, timeoutMilliseconds / 1000);
        return windows->ShowMessageBox(text, caption, style, seconds, answer, answeredByOperator);
    }
    TraceLog("%s: %s (answered by itself with %d)", caption.c_str(), text.c_str(), answer);
    if (answeredByOperator != nullptr) *answeredByOperator = false;
    return answer;
}
