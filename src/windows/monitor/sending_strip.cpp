/*
 * Shows what is being sent from a map of jobs and their step counts, together with the job that
 * stepped last. Add, Step and Remove change this state and start a single-shot timer; when it runs
 * out, ShowJob builds label and bar anew from the state. RemoveAll paints at once instead. Notes
 * bypass the timer and go straight to the text field below.
 */
#include "windows/monitor/sending_strip.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollBar>
#include <algorithm>
#include <utility>

#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {
constexpr int kMostNotes = 500;
constexpr int kShowMilliseconds = 100;

/// With its folder: the jobs of many packages are called the same.
std::string NameOf(const std::string& path) {
    return JoinPath({GetFilePart(FolderOfFile(path), FilePart::Name), GetFilePart(path, FilePart::Name)});
}
}  // namespace

SendingStrip::SendingStrip() {
    m_work = new QWidget;
    auto* row = new QHBoxLayout(m_work);
    row->setContentsMargins(0, 0, 0, 0);
    m_label = new QLabel;
    // A job name with angle brackets would otherwise be taken for rich text.
    m_label->setTextFormat(Qt::PlainText);
    // With its width ignored, a long job name is cut off instead of widening the window.
    m_label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_bar = new QProgressBar;
    m_bar->setTextVisible(false);
    m_bar->setFixedWidth(180);
    auto* cancel = new QPushButton("&Cancel Job");
    cancel->setAutoDefault(false);
    connect(cancel, &QPushButton::clicked, this, &SendingStrip::CancelRequested);
    row->addWidget(m_label, 1);
    row->addWidget(m_bar);
    row->addWidget(cancel);

    m_notes = new QPlainTextEdit;
    m_notes->setReadOnly(true);
    m_notes->setTabChangesFocus(true);
    m_notes->setMaximumBlockCount(kMostNotes);
    m_notes->setAccessibleName("Messages");
    m_notes->setFixedHeight(fontMetrics().lineSpacing() * 4 + 10);
    m_notes->hide();

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(m_work);
    all->addWidget(m_notes);
    m_showing.setSingleShot(true);
    connect(&m_showing, &QTimer::timeout, this, &SendingStrip::ShowJob);
    ShowJob();
}

void SendingStrip::ShowJob() {
    m_work->setVisible(!m_steps.empty());
    if (m_steps.empty()) return;
    // The last job that stepped may be gone from the map, as after RemoveAll. Of three jobs two
    // wait if it is among them, otherwise three.
    const size_t others = m_steps.size() - (m_steps.contains(m_current) ? 1 : 0);
    std::string text = m_steps.contains(m_current) ? " Processing Job " + NameOf(m_current) + ": " + m_text : "";
    if (others > 0) text += Format(text.empty() ? " Jobs waiting: %zu" : "   (waiting: %zu)", others);
    const auto steps = m_steps.find(m_current);
    // Qt shows a busy bar for the range 0 to 0, so a job without steps gets 1 as its end. Qt also
    // ignores values beyond the range, hence the limit on the next line.
    m_bar->setRange(0, steps == m_steps.end() ? 1 : std::max(steps->second, 1));
    m_bar->setValue(steps == m_steps.end() ? 0 : std::min(m_done, m_bar->maximum()));
    m_label->setText(QString::fromStdString(text));
    m_label->setToolTip(QString::fromStdString(m_current));
}

void SendingStrip::ShowSoon() {
    // A running timer is left alone: started anew by steps less than 100 ms apart, it would never
    // run out.
    if (!m_showing.isActive()) m_showing.start(kShowMilliseconds);
}

void SendingStrip::Add(const std::string& path, int steps) {
    m_steps[path] = steps;
    ShowSoon();
}

void SendingStrip::Step(const std::string& path, const std::string& text) {
    // The exchange hands back the former job, so the first step of another one counts as 1.
    if (std::exchange(m_current, path) != path) m_done = 0;
    m_text = text;
    ++m_done;
    ShowSoon();
}

void SendingStrip::Remove(const std::string& path) {
    m_steps.erase(path);
    if (m_current == path) m_current.clear();
    ShowSoon();
}

void SendingStrip::RemoveAll() {
    m_steps.clear();
    ShowJob();
}

void SendingStrip::Tell(const std::string& text) {
    m_notes->show();  // only what is shown follows its new lines
    m_notes->appendPlainText(QString::fromStdString(FormatTime(LocalTimeNow(), "%I:%M:%S %p") + "  " + text));
}

/// The newest are to be seen, also those that came while another window was in front.
void SendingStrip::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    m_notes->verticalScrollBar()->setValue(m_notes->verticalScrollBar()->maximum());
}
