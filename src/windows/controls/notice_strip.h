#pragma once

#include <QWidget>

class QLabel;
class QPlainTextEdit;
class QToolButton;

/// Tells at the edge of a window what went wrong without ending anything: the last notice, on request all of them with
/// their times, until the operator closes it. Hidden as long as there is none; takes no keyboard focus away.
class NoticeStrip : public QWidget {
public:
    explicit NoticeStrip(QWidget* parent = nullptr);
    /// The same one again is told once more, but not listed twice in a row.
    void Add(const QString& text);
    void Clear();

private:
    void ShowAll(bool show);

    QLabel* m_last;
    QToolButton* m_more;
    QPlainTextEdit* m_all;
    QString m_lastText;
    int m_count = 0;
};
