/*
 * Shows a text, a bar and a Cancel button while work runs, and leaves it to the work to ask
 * whether it was cancelled. Changes of text or position end in Pump, which handles waiting events
 * when the work occupies the UI thread and does nothing otherwise. Cancelling just sets a flag and
 * emits a signal.
 */
#include "windows/controls/progress_bar_dialog.h"

#include <QCoreApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

CProgressBarDlg::CProgressBarDlg(QWidget* parent, Work work)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint), m_work(work) {
    setWindowTitle("Dravik");
    setWindowModality(work == Work::OnUiThread ? Qt::ApplicationModal : Qt::NonModal);
    m_text = new QLabel("Retrieving Data, Please wait...");
    m_text->setTextFormat(Qt::PlainText);
    m_text->setWordWrap(true);
    m_bar = new QProgressBar;
    m_bar->setTextVisible(false);
    m_cancel = new QPushButton("Cancel");
    connect(m_cancel, &QPushButton::clicked, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(m_text, 1);
    all->addWidget(m_bar);
    all->addWidget(m_cancel, 0, Qt::AlignRight);
    setMinimumWidth(380);
}

void CProgressBarDlg::Show(const QString& text, int low, int high) {
    m_text->setText(text);
    m_bar->setRange(high > low ? low : 0, high > low ? high : 0);
    m_bar->setValue(low);
    show();
    Pump();
}

void CProgressBarDlg::SetText(const QString& text) {
    m_text->setText(text);
    Pump();
}

void CProgressBarDlg::SetStatus(const QString& text, int position) {
    m_text->setText(text);
    SetPosition(position);
}

void CProgressBarDlg::SetPosition(int position) {
    m_bar->setValue(position);
    Pump();
}

void CProgressBarDlg::StepIt() { SetPosition(m_bar->value() + 1); }

void CProgressBarDlg::reject() {
    // QDialog::reject isn't called, because it would hide the window. The flag is not set back
    // later, not even by Show.
    m_cancelled = true;
    m_cancel->setEnabled(false);  // the click was taken
    emit rejected();
}

void CProgressBarDlg::Pump() {
    if (m_work != Work::OnUiThread) return;
    constexpr int kMillisecondsBetween = 30;
    // Quick steps would otherwise spend their time in the event loop. After one pass, calls 10 and
    // 20 ms later return here and one at 30 ms goes through; the first call finds the timer
    // invalid and passes.
    if (m_lastPump.isValid() && m_lastPump.elapsed() < kMillisecondsBetween) return;
    // Slots run here, inside the caller's SetText or SetPosition, so Cancelled can change during
    // such a call.
    QCoreApplication::processEvents();
    m_lastPump.start();
}
