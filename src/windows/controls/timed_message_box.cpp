/*
 * Builds a message box from a style number and, when a time is given, counts down and clicks a
 * button itself. The constructor picks the buttons, the icon, the default and the Escape button,
 * then starts a timer that rewrites the text each second. Because the time-out goes through an
 * ordinary click, Answer finds the button in the same way whoever pressed it.
 */
#include "windows/controls/timed_message_box.h"

#include <QPushButton>
#include <QTimer>
#include <span>

#include "platform/operator.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"

namespace {

struct BoxButton {
    QMessageBox::StandardButton button;
    int answer;
};
constexpr BoxButton kOk{QMessageBox::Ok, kAnswerOk}, kCancel{QMessageBox::Cancel, kAnswerCancel},
    kAbort{QMessageBox::Abort, kAnswerAbort}, kRetry{QMessageBox::Retry, kAnswerRetry},
    kIgnore{QMessageBox::Ignore, kAnswerIgnore}, kYes{QMessageBox::Yes, kAnswerYes}, kNo{QMessageBox::No, kAnswerNo};

// Each style's buttons lie side by side in one static table, so a set is just a stretch of it; Yes
// and No without Cancel is the start of the longer set. An unknown style gets OK alone.
std::span<const BoxButton> ButtonsOf(unsigned style) {
    static constexpr BoxButton kButtons[] = {kOk,  kCancel, kAbort,  kRetry, kIgnore,
                                             kYes, kNo,     kCancel, kRetry, kCancel};
    const std::span all(kButtons);
    switch (style & kBoxButtons) {
        case kBoxOkCancel: return all.subspan(0, 2);
        case kBoxAbortRetryIgnore: return all.subspan(2, 3);
        case kBoxYesNoCancel: return all.subspan(5, 3);
        case kBoxYesNo: return all.subspan(5, 2);
        case kBoxRetryCancel: return all.subspan(8, 2);
        default: return all.subspan(0, 1);
    }
}

const char* IconOf(unsigned style) {
    switch (style & 0xF0) {
        case kBoxError: return "error";
        case kBoxQuestion: return "question";
        case kBoxWarning: return "warning";
        case kBoxInformation: return "info";
        default: return nullptr;
    }
}

}  // namespace

CDlgTimedMessageBox::CDlgTimedMessageBox(const QString& text, const QString& caption, unsigned style,
                                         int timeoutSeconds, int timeoutAnswer, const QString& countdownFormat,
                                         QWidget* parent)
    : QMessageBox(parent), m_text(text), m_countdown(countdownFormat), m_secondsLeft(timeoutSeconds) {
    setWindowTitle(caption);
    setTextFormat(Qt::PlainText);
    if (const char* icon = IconOf(style)) setIconPixmap(HouseIcon(icon).pixmap(QSize(32, 32), devicePixelRatio()));
    const auto buttons = ButtonsOf(style);
    QAbstractButton* pressed = nullptr;
    for (const BoxButton& each : buttons) {
        QPushButton* button = addButton(each.button);
        // The first button is taken at once and replaced if the wanted one turns up, so there is
        // something to click even when the answer isn't in this style.
        if (!pressed || each.answer == timeoutAnswer) pressed = button;
        if (each.answer == DefaultAnswer(style)) setDefaultButton(each.button);
        // With Yes, No and Cancel both of the last two match; Cancel comes later and wins.
        if (each.answer == kAnswerCancel || each.answer == kAnswerNo || buttons.size() == 1)
            setEscapeButton(each.button);
    }
    GiveMnemonics(*this);
    ShowText();
    if (timeoutSeconds <= 0) return;
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this, timer, pressed] {
        // With 3 seconds the text shows 3, 2 and 1, and the third tick clicks.
        if (--m_secondsLeft > 0) return ShowText();
        timer->stop();
        // Set before the click, so that whoever is told of the closing can already ask TimedOut.
        m_timedOut = true;
        pressed->click();
    });
    timer->start(1000);
}

int CDlgTimedMessageBox::Answer() const {
    const auto pressed = standardButton(clickedButton());
    for (const BoxButton& each : {kOk, kCancel, kAbort, kRetry, kIgnore, kYes, kNo})
        if (each.button == pressed) return each.answer;
    // Reached when no button was clicked.
    return kAnswerCancel;
}

void CDlgTimedMessageBox::ShowText() {
    const bool countdown = m_secondsLeft > 0 && !m_countdown.isEmpty();
    // Starts from the untouched text and a copy of the format each time, as replace changes the
    // string it is called on.
    setText(countdown ? m_text + QString(m_countdown).replace("%d", QString::number(m_secondsLeft)) : m_text);
}
