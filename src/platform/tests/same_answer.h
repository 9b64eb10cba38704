/*
 * Stands in for the operator's windows from construction to destruction. The destructor installs
 * null, not what was there before, so two of them should not overlap. Questions for text get no
 * answer.
 */
#pragma once

#include "platform/operator.h"

/// Answers every box alike and counts them.
struct SameAnswer : OperatorWindows {
    explicit SameAnswer(int itsAnswer) : answer(itsAnswer) { InstallOperatorWindows(this); }
    ~SameAnswer() override { InstallOperatorWindows(nullptr); }
    int ShowMessageBox(const std::string&, const std::string&, unsigned, int, int, bool*) override {
        ++asked;
        return answer;
    }
    std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return {}; }
    std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }
    int answer, asked = 0;
};
