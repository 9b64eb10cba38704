#pragma once

#include <QDialog>
#include <QElapsedTimer>

class QLabel;
class QProgressBar;
class QPushButton;

/// A small progress window. It ends with the object.
class CProgressBarDlg : public QDialog {
public:
    enum class Work {
        OnUiThread,  // each step lets the windows live, so that they are painted and Cancel works; others take no input
        OnAnotherThread
    };
    explicit CProgressBarDlg(QWidget* parent = nullptr, Work work = Work::OnUiThread);

    /// High not above low: the bar only moves.
    void Show(const QString& text, int low, int high);
    void SetText(const QString& text);
    void SetStatus(const QString& text, int position);
    void SetPosition(int position);
    void StepIt();
    /// The work should stop when it sees this; the window stays until then.
    bool Cancelled() const { return m_cancelled; }

    /// Cancel, Escape and the window's close button. Tells it with the signal rejected; the window stays.
    void reject() override;

private:
    void Pump();

    const Work m_work;
    QLabel* m_text;
    QProgressBar* m_bar;
    QPushButton* m_cancel;
    QElapsedTimer m_lastPump;
    bool m_cancelled = false;
};
