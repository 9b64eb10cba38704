#include "platform/operator.h"

#include <atomic>

namespace {

std::atomic<OperatorWindows*> g_windows{nullptr};
thread_local bool t_unattended = false;

}  // namespace

void InstallOperatorWindows(OperatorWindows* windows) { g_windows = windows; }
OperatorWindows* InstalledOperatorWindows() { return t_unattended ? nullptr : g_windows.load(); }

void ShowProgramNotice(const std::string& text) {
    if (OperatorWindows* windows = g_windows) windows->ShowNotice(text);
}

UnattendedWork::UnattendedWork(bool unattended) : m_before(t_unattended) { t_unattended = m_before || unattended; }
UnattendedWork::~UnattendedWork() { t_unattended = m_before; }

int DefaultAnswer(unsigned style) {
    static constexpr MessageBoxAnswer kButtons[6][3] = {
        {kAnswerOk, kAnswerOk, kAnswerOk},           {kAnswerOk, kAnswerCancel, kAnswerOk},
        {kAnswerAbort, kAnswerRetry, kAnswerIgnore}, {kAnswerYes, kAnswerNo, kAnswerCancel},
        {kAnswerYes, kAnswerNo, kAnswerYes},         {kAnswerRetry, kAnswerCancel, kAnswerRetry},
    };
    const unsigned buttons = style & kBoxButtons;
    const int button = (style & kBoxDefault3) != 0 ? 2 : (style & kBoxDefault2) != 0 ? 1 : 0;
    return buttons < 6 ? kButtons[buttons][button] : kAnswerOk;
}
