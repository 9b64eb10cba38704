/*
 * Shows the latest notice in a strip, with a button that unfolds the list of earlier ones. Add
 * records the text and shows the strip; Clear empties it and hides it until the next Add.
 */
#include "windows/controls/notice_strip.h"

#include <QDateTime>
#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QToolButton>

#include "windows/controls/house_style.h"

namespace {
constexpr int kLongestLine = 400, kMostNotices = 500, kLinesOfList = 8;
constexpr char kSheet[] = R"(
#notices { background: #fdf3d8; border-top: 1px solid #e0c987; }
#notices QLabel { color: #4a3a0a; }
#notices QToolButton { border: 1px solid transparent; border-radius: 3px; padding: 2px 6px; color: #4a3a0a; }
#notices QToolButton:hover, #notices QToolButton:focus { background: #f6e3ad; border-color: #d9bd6c; }
#notices QPlainTextEdit { background: white; border: 1px solid #e0c987; }
)";
}  // namespace

NoticeStrip::NoticeStrip(QWidget* parent)
    : QWidget(parent), m_last(new QLabel), m_more(new QToolButton), m_all(new QPlainTextEdit) {
    setObjectName("notices");
    // Without this a QWidget subclass does not paint the background from its style sheet.
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet(kSheet);

    auto* icon = new QLabel;
    icon->setPixmap(HouseIcon("warning").pixmap(16, 16));
    // What is told may name files from anywhere.
    m_last->setTextFormat(Qt::PlainText);
    m_last->setWordWrap(true);
    m_last->setTextInteractionFlags(Qt::TextSelectableByMouse);
    m_more->setCheckable(true);
    m_more->setFocusPolicy(Qt::TabFocus);
    connect(m_more, &QToolButton::toggled, this, &NoticeStrip::ShowAll);
    auto* close = new QToolButton;
    close->setIcon(HouseIcon("close"));
    close->setToolTip("Close");
    close->setAccessibleName("Close the notices");
    close->setFocusPolicy(Qt::TabFocus);
    connect(close, &QToolButton::clicked, this, &NoticeStrip::Clear);

    m_all->setReadOnly(true);
    // Beyond this number the oldest lines drop out of the list.
    m_all->setMaximumBlockCount(kMostNotices);
    m_all->setAccessibleName("Notices");
    m_all->setFixedHeight(m_all->fontMetrics().lineSpacing() * kLinesOfList + 10);
    m_all->hide();

    auto* line = new QHBoxLayout;
    line->addWidget(icon);
    line->addWidget(m_last, 1);
    line->addWidget(m_more);
    line->addWidget(close);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(8, 3, 4, 3);
    rows->setSpacing(3);
    rows->addLayout(line);
    rows->addWidget(m_all);
    hide();
}

void NoticeStrip::Add(const QString& text) {
    // A text repeated directly is recorded once: A, A, B, A makes three notices. Clear leaves
    // m_lastText standing, so the test for 0 lets the same text in again afterwards.
    if (m_count == 0 || text != m_lastText) {
        m_lastText = text;
        ++m_count;
        m_all->appendPlainText(QDateTime::currentDateTime().toString("HH:mm:ss  ") + text);
    }
    m_last->setText(text.size() > kLongestLine ? text.left(kLongestLine) + "…" : text);
    m_more->setText(QString("%1 notices").arg(m_count));
    // Also offered for a single shortened notice, as the list holds its full text.
    m_more->setVisible(m_count > 1 || text.size() > kLongestLine);
    show();
}

void NoticeStrip::Clear() {
    hide();
    m_count = 0;
    m_all->clear();
    // Unchecking emits toggled, which folds the list through ShowAll, so the next notice starts
    // with it closed.
    m_more->setChecked(false);
}

void NoticeStrip::ShowAll(bool show) { m_all->setVisible(show); }
