#pragma once

#include <QObject>
#include <QPointer>
#include <QRect>

#include "platform/operator.h"

class CDVStatusBar;
class QProgressBar;

/// The progress of work on the UI thread, in a pane of the main window's status bar, after an optional message. It
/// lives as long as the work; then the pane shows its earlier text. Without a status bar it does nothing.
class CProgressBar : public QObject, public Progress {
public:
    /// Size: the bar's share in per cent of the room beside the message. Maximum: the position of "done".
    explicit CProgressBar(const QString& message, int size = 100, int maximum = 100, bool smooth = true, int pane = 0);
    ~CProgressBar() override;

    void SetPos(int position);
    void StepIt();
    /// False without a bar.
    bool SetRange(int lower, int upper, int step = 1);
    /// Hides the bar and gives the pane back.
    void Clear();

    void SetText(const std::string& text) override;
    void SetPosition(int position) override { SetPos(position); }
    void Step() override { StepIt(); }
    bool Cancelled() const override { return false; }

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Place();
    void Show();

    QPointer<CDVStatusBar> m_statusBar;
    QPointer<QProgressBar> m_bar;
    QString m_message, m_previous;
    const int m_size, m_pane;
    int m_step = 1;
};
