#include "core/operator.h"

#include <algorithm>

#include "platform/log_file.h"

namespace {

/// The answer when the box has a button for it, else that of its first button.
int AnswerOfBox(unsigned style, int answer) {
    for (const unsigned choice : {0u, unsigned{kBoxDefault2}, unsigned{kBoxDefault3}}) {
        if (DefaultAnswer((style & kBoxButtons) | choice) == answer) return answer;
    }
    return DefaultAnswer(style & kBoxButtons);
}

class UnseenProgress : public Progress {
public:
    void SetText(const std::string&) override {}
    void SetPosition(int) override {}
    void Step() override {}
    bool Cancelled() const override { return false; }
};

}  // namespace

int TimedMessageBox(unsigned style, const std::string& text, const std::string& caption, int timeoutMilliseconds,
                    int defaultAnswer, bool* answeredByOperator) {
    const int answer = AnswerOfBox(style, defaultAnswer);
    if (OperatorWindows* windows = InstalledOperatorWindows()) {
        const int seconds = timeoutMilliseconds <= 0 ? 0 : std::max(1, timeoutMilliseconds / 1000);
        return windows->ShowMessageBox(text, caption, style, seconds, answer, answeredByOperator);
    }
    TraceLog("%s: %s (answered by itself with %d)", caption.c_str(), text.c_str(), answer);
    if (answeredByOperator != nullptr) *answeredByOperator = false;
    return answer;
}

int AskOperator(unsigned style, const std::string& text, const std::string& caption) {
    return TimedMessageBox(style, text, caption, 0, DefaultAnswer(style));
}

std::optional<int> AskChoice(const std::string& prompt, const std::vector<std::string>& choices, int chosen) {
    if (OperatorWindows* windows = InstalledOperatorWindows()) return windows->AskChoice(prompt, choices, chosen);
    TraceLog("%s: %s (answered by itself)", prompt.c_str(), choices.at(static_cast<size_t>(chosen)).c_str());
    return chosen;
}

std::unique_ptr<Progress> BeginProgress(const std::string& text, int range) {
    OperatorWindows* windows = InstalledOperatorWindows();
    std::unique_ptr<Progress> progress = windows ? windows->BeginProgress(text, range) : nullptr;
    return progress ? std::move(progress) : std::make_unique<UnseenProgress>();
}
