/*
 * Asks whether downloading pauses until the operator continues it or until a time of day. The
 * choice is made with two pairs of radio buttons, and the time fields are enabled only for a timed
 * pause. Pressing OK runs accept, which has ReadTime turn the text into a moment and keeps the
 * dialog open when that gives nothing. The caller reads the result from Until.
 */
#include "companions/orderfetch/pause_dialog.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QVBoxLayout>

#include "companions/orderfetch/help.h"
#include "companions/orderfetch/questions.h"
#include "orderfetch/pause_time.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"

CPauseDlg::CPauseDlg(const CFolderPackage& package, QWidget* parent)
    : QDialog(parent), m_manual(new QRadioButton("Pause until restarted manually")),
      m_timed(new QRadioButton("Pause until the time below")), m_morning(new QRadioButton("AM")),
      m_afternoon(new QRadioButton("PM")), m_time(new QLineEdit) {
    setWindowTitle("Pause Downloading");
    // All four radio buttons end up under the same parent, where they would exclude each other;
    // the two groups keep the kind of pause apart from the half of the day.
    auto* kinds = new QButtonGroup(this);
    kinds->addButton(m_manual);
    kinds->addButton(m_timed);
    auto* halves = new QButtonGroup(this);
    halves->addButton(m_morning);
    halves->addButton(m_afternoon);
    m_time->setMaxLength(5);
    m_time->setFixedWidth(m_time->fontMetrics().horizontalAdvance("00:00") + 24);
    auto* label = FieldLabel("Restart Time (HH:MM) :", m_time);

    auto* time = new QHBoxLayout;
    time->setContentsMargins(24, 0, 0, 0);
    // The casts give the list a single element type, which the loop needs.
    for (QWidget* part : {static_cast<QWidget*>(label), static_cast<QWidget*>(m_time), static_cast<QWidget*>(m_morning),
                          static_cast<QWidget*>(m_afternoon)})
        time->addWidget(part);
    time->addStretch();
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(m_manual);
    all->addWidget(m_timed);
    all->addLayout(time);
    all->addSpacing(8);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);

    const auto enable = [this, label](bool timed) {
        for (QWidget* part : {static_cast<QWidget*>(label), static_cast<QWidget*>(m_time),
                              static_cast<QWidget*>(m_morning), static_cast<QWidget*>(m_afternoon)})
            part->setEnabled(timed);
    };
    connect(m_timed, &QRadioButton::toggled, this, enable);
    // With the mouse the time comes next; with the keyboard Tab leads there.
    connect(m_timed, &QRadioButton::clicked, this, [this] { m_time->setFocus(); });
    // The timed button was not checked before, so it sends no toggled signal here and the fields
    // have to be disabled by hand below.
    m_manual->setChecked(true);
    // From 12 o'clock on the afternoon is preset, before that the morning.
    enable(false);
    (LocalTimeNow().tm_hour >= 12 ? m_afternoon : m_morning)->setChecked(true);
    GiveMnemonics(*this);
    GiveHelp(*this, package, [] { return "DlgPause.html"; });
}

// Nothing is returned for a text that can't be read and for a declined pause until tomorrow; in
// both cases the dialog stays open.
std::optional<std::time_t> CPauseDlg::ReadTime() {
    const auto time = RestartTime::Read(m_time->text().toStdString(), m_afternoon->isChecked());
    if (!time) {
        AskDownloads(kBoxOk | kBoxWarning, "Restart time must be specified as HH:MM (1:00 to 12:59)");
        return std::nullopt;
    }
    const std::time_t now = std::time(nullptr);
    // At 15:00 an entry of 4:30 PM is still to come and is taken for today. 2:00 PM has passed,
    // and so has a time equal to now; these lead to the question about tomorrow.
    if (time->On(now, false) > now) return time->On(now, false);
    const std::string text = time->Text();
    if (AskDownloads(kBoxYesNo | kBoxQuestion, text + " has passed today.  Pause until " + text + " tomorrow?") !=
        kAnswerYes)
        return std::nullopt;
    // The same time of day, but on the next day.
    return time->On(now, true);
}

// A manual pause leaves m_until empty, which is how the caller tells it from a timed one.
void CPauseDlg::accept() {
    if (m_timed->isChecked()) {
        m_until = ReadTime();
        // Returning without QDialog::accept keeps the dialog open, with the cursor in the field to
        // be corrected.
        if (!m_until) return m_time->setFocus();
    }
    QDialog::accept();
}
