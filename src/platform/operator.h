#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

/// What a model may ask of the person at the screen. Windows are put behind it at start-up; without them the default
/// button answers and the log says so. All calls may come from any thread.
enum MessageBoxStyle : unsigned {
    kBoxOk = 0, kBoxOkCancel = 1, kBoxAbortRetryIgnore = 2, kBoxYesNoCancel = 3, kBoxYesNo = 4, kBoxRetryCancel = 5,
    kBoxButtons = 0xF,
    kBoxError = 0x10, kBoxQuestion = 0x20, kBoxWarning = 0x30, kBoxInformation = 0x40,
    kBoxDefault2 = 0x100, kBoxDefault3 = 0x200
};
enum MessageBoxAnswer { kAnswerOk = 1, kAnswerCancel = 2, kAnswerAbort = 3, kAnswerRetry = 4, kAnswerIgnore = 5,
                        kAnswerYes = 6, kAnswerNo = 7 };

/// The moving progress of one piece of work; ends with the object.
class Progress {
public:
    virtual ~Progress() = default;
    virtual void SetText(const std::string& text) = 0;
    virtual void SetPosition(int position) = 0;
    virtual void Step() = 0;
    virtual bool Cancelled() const = 0;
};

class OperatorWindows {
public:
    virtual ~OperatorWindows() = default;
    /// In unattended mode the box gives the answer itself after the time-out (0: never); its first button's when it has
    /// no button for that answer. answeredByOperator, when given, tells whether a person closed the box.
    virtual int ShowMessageBox(const std::string& text, const std::string& caption, unsigned style, int timeoutSeconds,
                               int timeoutAnswer, bool* answeredByOperator) = 0;
    /// Nothing when the operator cancelled.
    virtual std::optional<std::string> AskText(const std::string& prompt, const std::string& initial, bool secret) = 0;
    /// The place of the chosen one, the given one is chosen at first; nothing when the operator cancelled.
    virtual std::optional<int> AskChoice(const std::string& /*prompt*/, const std::vector<std::string>& /*choices*/,
                                         int /*chosen*/) {
        return std::nullopt;
    }
    virtual std::unique_ptr<Progress> BeginProgress(const std::string& text, int range) = 0;
    /// A notice that belongs to no job. Returns at once.
    virtual void ShowNotice(const std::string& /*text*/) {}
};

/// Null takes the windows away again. The object stays the caller's.
void InstallOperatorWindows(OperatorWindows* windows);
/// Null without windows, and for a thread whose work nobody attends.
OperatorWindows* InstalledOperatorWindows();

/// To the windows, also from work that nobody attends. For Notice.
void ShowProgramNotice(const std::string& text);

/// Work that must not wait for an answer, as that of a hot folder: as long as the object lives the default buttons
/// answer what this thread asks. On the UI thread nothing else may get its turn meanwhile.
class UnattendedWork {
public:
    explicit UnattendedWork(bool unattended = true);
    ~UnattendedWork();
    UnattendedWork(const UnattendedWork&) = delete;
    UnattendedWork& operator=(const UnattendedWork&) = delete;

private:
    const bool m_before;
};

/// The answer of the default button.
int DefaultAnswer(unsigned style);
