/*
 * Puts questions, progress and notices before the operator from any thread, while the widgets stay
 * on the UI thread. Question::Ask takes one callable that builds the dialog and one that reads it;
 * a worker sleeps in Wait until the dialog's finished or destroyed signal hands over the result
 * through End. Progress runs the other way: callers write into a shared state, and a posted call
 * carries the latest values to the window. Shared pointers keep these states alive for calls and
 * signals that arrive after their starter has gone.
 */
#include "windows/controls/operator_windows.h"

#include <QApplication>
#include <QEventLoop>
#include <QMainWindow>
#include <QPointer>
#include <QTimer>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "platform/messages.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/notice_strip.h"
#include "windows/controls/progress_bar_dialog.h"
#include "windows/controls/timed_message_box.h"

namespace {

constexpr char kIsQuestion[] = "isQuestion";

// The button field holds a box's answer or, for AskChoice, an index with -1 for none. The text is
// set only when AskText was accepted.
struct Answer {
    int button = 0;
    bool byOperator = false;
    std::optional<std::string> text;
};

/// A dialog that a worker waits for. The dialog runs in the UI's own event loop, so that several of them can be
/// answered in any order.
class Question {
public:
    using Make = std::function<QDialog*()>;
    using Read = std::function<Answer(QDialog&)>;

    /// Nothing when the dialog ended without an answer, with its owner or with the program.
    static std::optional<Answer> Ask(const Make& make, const Read& read) {
        if (OnUiThread()) {
            // The dialog can be destroyed with its owner while exec runs its nested loop. The
            // QPointer then turns null, which keeps read and delete off freed memory.
            const QPointer dialog = make();
            dialog->setProperty(kIsQuestion, true);
            dialog->exec();
            if (!dialog) return std::nullopt;
            const Answer answer = read(*dialog);
            delete dialog;
            return answer;
        }
        const auto question = std::make_shared<Question>();
        // The lambda refers to locals of this call, so it has to finish before CallOnUi returns.
        // False counts as no answer.
        if (!CallOnUi([&] { Show(question, make(), read); })) return std::nullopt;
        return question->Wait();
    }

private:
    static void Show(const std::shared_ptr<Question>& question, QDialog* dialog, const Read& read) {
        question->m_dialog = dialog;
        dialog->setProperty(kIsQuestion, true);
        // The answer is read here, on the UI thread, so the worker never touches the dialog. It is
        // deleted later because it is still emitting this signal.
        QObject::connect(dialog, &QDialog::finished, dialog, [question, dialog, read] {
            question->End(read(*dialog));
            dialog->deleteLater();
        });
        // Covers a dialog that dies with its owner and never finishes. After a normal finish it
        // fires too, but End keeps the first result.
        QObject::connect(dialog, &QObject::destroyed, [question] { question->End(std::nullopt); });
        // Counts up only while some event loop runs on the UI thread, which is how Wait notices
        // that none does.
        auto* beat = new QTimer(dialog);
        QObject::connect(beat, &QTimer::timeout, dialog, [question] { ++question->m_beats; });
        beat->start(100);
        dialog->setWindowModality(Qt::ApplicationModal);
        // Unlike exec, show returns at once, so the worker gets on to Wait and further questions
        // can open beside this one.
        dialog->show();
    }

    void End(std::optional<Answer> answer) {
        const std::lock_guard lock(m_mutex);
        if (m_ended) return;
        m_answer = std::move(answer);
        m_ended = true;
        m_wake.notify_all();
    }

    // Wakes every 500 ms to compare beats. If the count is 4 at the first timeout and 9 at the
    // second, the UI is alive; if it is still 4, no timer event was handled and RunLoop is called.
    // Starting at -1 keeps the first timeout from matching.
    std::optional<Answer> Wait() {
        for (int seen = -1;;) {
            {
                // The lock must be released before RunLoop is called: the dialog finishes inside
                // that loop, and End takes the same mutex.
                std::unique_lock lock(m_mutex);
                if (m_wake.wait_for(lock, std::chrono::milliseconds(500), [this] { return m_ended; })) return m_answer;
            }
            // The UI has no event loop at the moment, as while it joins this worker: give the dialog one.
            if (m_beats == seen && !CallOnUi([this] { RunLoop(); })) return std::nullopt;
            seen = m_beats;
        }
    }

    // Blocks the UI thread in a nested loop until the dialog finishes or dies. It may have ended
    // since the timeout; without the first check nothing would then quit the loop.
    void RunLoop() {
        if (!m_dialog || !m_dialog->isVisible()) return;
        QEventLoop loop;
        QObject::connect(m_dialog, &QObject::destroyed, &loop, &QEventLoop::quit);
        QObject::connect(m_dialog, &QDialog::finished, &loop, &QEventLoop::quit);
        loop.exec();
    }

    std::mutex m_mutex;
    std::condition_variable m_wake;
    bool m_ended = false;
    std::optional<Answer> m_answer;
    // Raised on the UI thread and read by the worker without the mutex, hence atomic.
    std::atomic<int> m_beats = 0;
    QPointer<QDialog> m_dialog;  // UI thread only
};

/// Any thread reports; the window is touched on the UI thread only, at most once for many reports.
class WindowProgress : public Progress {
public:
    WindowProgress(const std::string& text, int range) : m_state(std::make_shared<State>()) {
        m_state->work = OnUiThread() ? CProgressBarDlg::Work::OnUiThread : CProgressBarDlg::Work::OnAnotherThread;
        m_state->text = text;
        m_state->range = range;
        Report();
    }
    ~WindowProgress() override {
        // Captures the state and not the object, which is gone by the time a posted call runs.
        // Deleting a null window does nothing.
        const auto close = [state = m_state] { delete state->window; };
        if (OnUiThread())
            close();
        else
            PostToUi(close);
    }
    void SetText(const std::string& text) override {
        {
            const std::lock_guard lock(m_state->mutex);
            m_state->text = text;
        }
        Report();
    }
    void SetPosition(int position) override {
        m_state->position = position;
        Report();
    }
    void Step() override {
        ++m_state->position;
        Report();
    }
    bool Cancelled() const override {
        if (OnUiThread()) Show(m_state);  // lets a click on Cancel in
        return m_state->cancelled;
    }

private:
    struct State {
        std::mutex mutex;
        std::string text;
        int range = 0;
        CProgressBarDlg::Work work;
        std::atomic<int> position = 0;
        // The waiting flag means that a Show is posted and has not started yet.
        std::atomic<bool> cancelled = false, waiting = false;
        QPointer<CProgressBarDlg> window;  // UI thread only
    };

    // If a worker steps ten times before the UI gets round to it, the first step posts a Show, the
    // other nine return at the flag, and that one Show reads position 10.
    void Report() {
        if (OnUiThread()) return Show(m_state);
        if (m_state->waiting.exchange(true)) return;
        PostToUi([state = m_state] { Show(state); });
    }

    static void Show(const std::shared_ptr<State>& state) {
        // Cleared before the values are read: a report that comes in between posts another Show.
        // Cleared afterwards, its change could stay unseen.
        state->waiting = false;
        QString text;
        {
            const std::lock_guard lock(state->mutex);
            text = QString::fromStdString(state->text);
        }
        if (!state->window) {
            // A cancelled window isn't opened again by later reports; one lost in another way, as
            // with its owner, is made anew.
            if (state->cancelled) return;
            state->window = new CProgressBarDlg(OwnerWindow(), state->work);
            // Work that only waits has nothing to report, and is to stop all the same.
            QObject::connect(state->window, &QDialog::rejected, [weak = std::weak_ptr(state)] {
                if (const auto known = weak.lock()) known->cancelled = true;
            });
            state->window->Show(text, 0, state->range);
        }
        if (state->window) state->window->SetStatus(text, state->position);
    }

    const std::shared_ptr<State> m_state;
};

}  // namespace

// Climbs from the active modal widget past progress windows and questions. For a question over a
// progress window whose parent is a settings dialog, the result is the settings dialog. With
// nothing left it takes a visible main window, or null.
QWidget* OwnerWindow() {
    QWidget* modal = QApplication::activeModalWidget();
    while (modal && (dynamic_cast<CProgressBarDlg*>(modal) || modal->property(kIsQuestion).toBool()))
        modal = modal->parentWidget();
    if (modal) return modal;
    for (QWidget* window : QApplication::topLevelWidgets())
        if ((qobject_cast<QMainWindow*>(window) || window->property(kIsMainWindow).toBool()) && window->isVisible())
            return window;
    return nullptr;
}

/// UI thread only; outlives the object, since notices may still be on their way.
struct DesktopOperatorWindows::NoticePlace {
    QPointer<NoticeStrip> strip;
    // Notices that found no strip, be it not yet set or already destroyed.
    QStringList early;
};

DesktopOperatorWindows::DesktopOperatorWindows(bool unattended)
    : m_notices(std::make_shared<NoticePlace>()), m_unattended(unattended) {}

void DesktopOperatorWindows::ShowNotice(const std::string& text) {
    PostToUi([place = m_notices, text = QString::fromStdString(text)] {
        if (place->strip) place->strip->Add(text);
        else place->early << text;
    });
}

void DesktopOperatorWindows::TellNoticesIn(NoticeStrip& strip) {
    m_notices->strip = &strip;
    // The exchange empties the list, so a strip set later doesn't repeat these notices.
    for (const QString& text : std::exchange(m_notices->early, {})) strip.Add(text);
}

// Without an answer, as when the dialog went with its owner, the result is timeoutAnswer and
// answeredByOperator becomes false, just as if the time had run out.
int DesktopOperatorWindows::ShowMessageBox(const std::string& text, const std::string& caption, unsigned style,
                                           int timeoutSeconds, int timeoutAnswer, bool* answeredByOperator) {
    const int seconds = m_unattended ? timeoutSeconds : 0;
    const auto answer = Question::Ask(
        [&] {
            return new CDlgTimedMessageBox(QString::fromStdString(text), QString::fromStdString(caption), style,
                                           seconds, timeoutAnswer, {}, OwnerWindow());
        },
        [](QDialog& dialog) {
            const auto& box = static_cast<CDlgTimedMessageBox&>(dialog);
            return Answer{box.Answer(), !box.TimedOut(), {}};
        });
    if (answeredByOperator) *answeredByOperator = answer && answer->byOperator;
    return answer ? answer->button : timeoutAnswer;
}

// Cancelling and losing the dialog both give nullopt; accepting an empty line gives an empty
// string.
std::optional<std::string> DesktopOperatorWindows::AskText(const std::string& prompt, const std::string& initial,
                                                           bool secret) {
    const auto answer = Question::Ask(
        [&] {
            auto* dialog = new CGenInputDlg(OwnerWindow());
            dialog->SetInput(CGenInputDlg::kText, QString::fromStdString(prompt), QString::fromStdString(initial));
            if (secret) dialog->SetSecret();
            return dialog;
        },
        [](QDialog& dialog) {
            Answer answer;
            if (dialog.result() == QDialog::Accepted)
                answer.text = static_cast<CGenInputDlg&>(dialog).GetValue().toStdString();
            return answer;
        });
    return answer ? answer->text : std::nullopt;
}

std::optional<int> DesktopOperatorWindows::AskChoice(const std::string& prompt, const std::vector<std::string>& choices,
                                                     int chosen) {
    const auto answer = Question::Ask(
        [&] {
            auto* dialog = new CGenInputDlg(OwnerWindow());
            dialog->SetInput(CGenInputDlg::kList, QString::fromStdString(prompt));
            QStringList items;
            for (const std::string& choice : choices) items << QString::fromStdString(choice);
            dialog->SetItems(items);
            dialog->SetChosen(chosen);
            return dialog;
        },
        [](QDialog& dialog) {
            return Answer{
                dialog.result() == QDialog::Accepted ? static_cast<CGenInputDlg&>(dialog).ChosenIndex() : -1, true, {}};
        });
    // A rejected dialog was read as -1, so a negative index means that nothing was chosen.
    return answer && answer->button >= 0 ? std::optional(answer->button) : std::nullopt;
}

// The caller owns the result; destroying it closes the window.
std::unique_ptr<Progress> DesktopOperatorWindows::BeginProgress(const std::string& text, int range) {
    return std::make_unique<WindowProgress>(text, range);
}
