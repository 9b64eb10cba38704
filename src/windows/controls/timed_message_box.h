#pragma once

#include <QMessageBox>

/// A message box in the styles of platform/operator.h that presses one of its buttons itself when its time is up.
class CDlgTimedMessageBox : public QMessageBox {
public:
    /// Time-out 0: never. Without the wanted button the first one is pressed. The countdown format, when given, is
    /// added to the text with the seconds left in place of its "%d".
    CDlgTimedMessageBox(const QString& text, const QString& caption, unsigned style, int timeoutSeconds = 0,
                        int timeoutAnswer = 0, const QString& countdownFormat = {}, QWidget* parent = nullptr);
    /// The button that closed it.
    int Answer() const;
    bool TimedOut() const { return m_timedOut; }

private:
    void ShowText();

    const QString m_text, m_countdown;
    int m_secondsLeft;
    bool m_timedOut = false;
};
