#pragma once

#include <memory>

#include "platform/operator.h"

class NoticeStrip;
class QWidget;

/// A property that makes a dialog the main window of its program: questions belong to it.
inline constexpr char kIsMainWindow[] = "isMainWindow";

/// The window that a question belongs to, for dialogs that are given none. Not the progress of some other work and no
/// other question: it must not end with those. UI thread.
QWidget* OwnerWindow();

/// The windows behind the questions and progress reports of all models, from any thread. Made on the UI thread; install
/// it with InstallOperatorWindows.
class DesktopOperatorWindows : public OperatorWindows {
public:
    /// Only an unattended station answers by itself when a box's time is up.
    explicit DesktopOperatorWindows(bool unattended);

    int ShowMessageBox(const std::string& text, const std::string& caption, unsigned style, int timeoutSeconds,
                       int timeoutAnswer, bool* answeredByOperator) override;
    std::optional<std::string> AskText(const std::string& prompt, const std::string& initial, bool secret) override;
    std::optional<int> AskChoice(const std::string& prompt, const std::vector<std::string>& choices,
                                 int chosen) override;
    std::unique_ptr<Progress> BeginProgress(const std::string& text, int range) override;
    void ShowNotice(const std::string& text) override;
    /// Where the notices are told, also those that came before there was a window. UI thread.
    void TellNoticesIn(NoticeStrip& strip);

private:
    struct NoticePlace;
    const std::shared_ptr<NoticePlace> m_notices;
    const bool m_unattended;
};
