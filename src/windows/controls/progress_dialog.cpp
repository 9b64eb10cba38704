/*
 * Shows how a dispatch gets on and carries the operator's wish to cancel back to it. Begin hands
 * out a window handle and a shared flag; the dispatcher's messages arrive in OnMessage, which
 * updates the window or lets Finish close it and tell the result. When the last owner of the flag
 * lets go, a message is posted too, so an abandoned dispatch doesn't leave the window standing.
 * ShowProgressDialog has to prepare the shared window before BeginProgressDialog can use it.
 */
#include "windows/controls/progress_dialog.h"

#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QTimer>
#include <QVBoxLayout>

#include "platform/operator.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/timed_message_box.h"

namespace {

constexpr int kTextCancelledByUser = 330, kTextCancelQuestion = 331, kTextCancelCaption = 332;
/// Posted when a dispatch item went without finishing; wParam: which dispatch.
constexpr int kMessageAbandoned = 1;
constexpr char kSharedName[] = "SharedDispatchStatus";

/// Sheets on their way to the printer, as long as the window is seen.
class SheetAnimation : public QWidget {
public:
    SheetAnimation() : m_from(HouseIcon("file")), m_to(HouseIcon("printer")) {
        setFixedSize(200, 36);
        m_timer.setInterval(40);
        connect(&m_timer, &QTimer::timeout, this, [this] {
            // Steps of 2 every 40 ms take a sheet over the whole way in 50 ticks, about two
            // seconds.
            m_place = (m_place + 2) % 100;
            update();
        });
    }

protected:
    void showEvent(QShowEvent*) override { m_timer.start(); }
    void hideEvent(QHideEvent*) override { m_timer.stop(); }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const int way = width() - 32 - 20;
        for (const int offset : {0, 50}) {
            const int place = (m_place + offset) % 100;
            // A sheet fades in over the first 20 places and out over the last 15: place 10 gives
            // 0.5, place 94 gives 6 / 15 = 0.4.
            painter.setOpacity(place < 20 ? place / 20.0 : place > 85 ? (100 - place) / 15.0 : 1.0);
            m_from.paint(&painter, place * way / 100, 10, 16, 16);
        }
        painter.setOpacity(1);
        m_to.paint(&painter, width() - 32, 2, 32, 32);
    }

private:
    const QIcon m_from, m_to;
    QTimer m_timer;
    int m_place = 0;
};

}  // namespace

CProgressDlg::CProgressDlg(QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      m_receiver([this](WindowMessage& message) { return OnMessage(message); }) {
    setWindowTitle("Dravik");
    m_job = new QLabel;
    QFont bold = font();
    bold.setBold(true);
    m_job->setFont(bold);
    m_status = new QLabel;
    for (QLabel* label : {m_job, m_status}) {
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    m_status->setMinimumHeight(2 * m_status->fontMetrics().lineSpacing());
    m_status->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    m_bar = new QProgressBar;
    m_bar->setTextVisible(false);
    auto* hint = new QLabel("Press ESC key to cancel");
    hint->setForegroundRole(QPalette::Shadow);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(16, 12, 16, 12);
    all->addWidget(m_job);
    all->addWidget(new SheetAnimation, 0, Qt::AlignHCenter);
    all->addWidget(m_status, 1);
    all->addWidget(m_bar);
    all->addWidget(hint, 0, Qt::AlignHCenter);
    setMinimumWidth(420);
    SetRange(0, 100);
}

void CProgressDlg::SetRange(int low, int high) { m_bar->setRange(low, high); }

void CProgressDlg::SetJobName(const QString& name) {
    if (name.isEmpty()) return;
    m_job->setText(name);
    setWindowTitle(name);
}

void CProgressDlg::Reset() {
    m_status->clear();
    m_bar->setValue(m_bar->minimum());
}

std::optional<DispatchStatus> CProgressDlg::Begin(const QString& text, bool showResult) {
    if (text.isEmpty()) return std::nullopt;
    m_showResult = showResult;
    m_cancelConfirmed = false;
    m_running = true;
    // The deleter runs on whichever thread drops the last reference, so it posts a message instead
    // of calling the dialog. Handle and dispatch number are captured by value for the same reason.
    const auto whenGone = [window = Handle(), dispatch = ++m_dispatch](std::atomic<bool>* flag) {
        delete flag;
        PostMessage(window, {kMessageAbandoned, dispatch, 0, nullptr});
    };
    const std::shared_ptr<std::atomic<bool>> cancelled(new std::atomic<bool>(false), whenGone);
    // Kept as a weak pointer: a shared one would hold the flag alive here, and its deleter could
    // not report an abandoned dispatch.
    m_cancelled = cancelled;
    m_status->setText(text);
    // Set before showing, because Qt doesn't apply a changed modality to a window that is already
    // visible.
    setWindowModality(Qt::ApplicationModal);
    ShowDialog(true);
    return DispatchStatus{Handle(), cancelled};
}

void CProgressDlg::reject() {
    // One question at a time. The box deletes itself on closing, which makes the QPointer null, so
    // Escape can ask again after a No.
    if (m_question) return;
    m_question = new CDlgTimedMessageBox(ResText(kTextCancelQuestion), ResText(kTextCancelCaption),
                                         kBoxYesNo | kBoxQuestion, 0, 0, {}, this);
    m_question->setAttribute(Qt::WA_DeleteOnClose);
    connect(m_question, &QDialog::finished, this, [this, box = m_question] {
        if (!box || static_cast<CDlgTimedMessageBox*>(box.data())->Answer() != kAnswerYes) return;
        m_cancelConfirmed = true;
        // The lock fails once the dispatch has let go of its flag; then nobody is left to read it.
        if (const auto cancelled = m_cancelled.lock()) *cancelled = true;
    });
    // open() returns at once, so status messages keep coming in while the question stands, and the
    // dispatch may even finish before it is answered.
    m_question->open();
}

intptr_t CProgressDlg::OnMessage(WindowMessage& message) {
    const std::string* text = message.Value<std::string>();
    if (message.number == WM_DISPATCH_STATUS && text) {
        if (!isVisible()) ShowDialog(true);
        m_status->setText(QString::fromStdString(*text));
        // A status message counts as one step, so the range should match the number of messages.
        // QProgressBar ignores values above its maximum.
        m_bar->setValue(m_bar->value() + 1);
    } else if (message.number == WM_DISPATCH_FINISHED) {
        Finish(message.wParam != 0, text ? QString::fromStdString(*text) : QString());
    } else if (message.number == kMessageAbandoned && m_running && message.wParam == m_dispatch) {
        // The flag is released after a normal finish as well, and that message can arrive late. If
        // dispatch 2 is running by then, a message with number 1 doesn't match m_dispatch and is
        // dropped.
        Finish(false, {});
    }
    return 0;
}

void CProgressDlg::Finish(bool success, const QString& text) {
    m_running = false;
    if (m_question) {
        // Closing the box emits finished; without disconnecting first, the handler would evaluate
        // an answer during the clean-up.
        m_question->disconnect(this);
        m_question->close();
    }
    ShowDialog(false);
    Reset();
    const QString cancelledText = ResText(kTextCancelledByUser);
    // After a confirmed cancel, both a success and the cancel text count as cancelled. Another
    // failure text is still told as an error.
    const bool cancelled = m_cancelConfirmed && (success || text == cancelledText);
    if (text.isEmpty() || (!m_showResult && (success || cancelled))) return;
    // The dispatcher doesn't wait for the operator to read it.
    auto* box = new CDlgTimedMessageBox(cancelled ? cancelledText : text, "Dravik",
                                        kBoxOk | (success || cancelled ? kBoxInformation : kBoxError), 0, 0, {},
                                        parentWidget());
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void CProgressDlg::ShowDialog(bool show) {
    setVisible(show);
    // Taken back so that a status message that shows the window again without Begin doesn't block
    // the other windows.
    if (!show) return setWindowModality(Qt::NonModal);
    raise();
    activateWindow();
}

CProgressDlg* SharedProgressDialog() {
    // Looking the window up by name instead of keeping a pointer means that one deleted with its
    // parent is simply not found. The cast relies on no other top-level window having this name.
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == kSharedName) return static_cast<CProgressDlg*>(window);
    return nullptr;
}

CProgressDlg& ShowProgressDialog(QWidget* parent, const QString& jobName, int steps) {
    CProgressDlg* dialog = SharedProgressDialog();
    if (!dialog) {
        // The parent counts for the first call alone; a window that exists keeps the one it has.
        dialog = new CProgressDlg(parent ? parent->window() : nullptr);
        dialog->setObjectName(kSharedName);
    }
    dialog->SetJobName(jobName);
    dialog->SetRange(0, steps);
    // Follows SetRange because it moves the bar to the minimum, which must be the new one.
    dialog->Reset();
    return *dialog;
}

std::optional<DispatchStatus> BeginProgressDialog(const QString& text, bool showResult) {
    CProgressDlg* dialog = SharedProgressDialog();
    return dialog ? dialog->Begin(text, showResult) : std::nullopt;
}
