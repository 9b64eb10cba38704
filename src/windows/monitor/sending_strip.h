#pragma once

#include <QTimer>
#include <QWidget>
#include <map>
#include <string>

class QLabel;
class QPlainTextEdit;
class QProgressBar;

/// The lower edge of the print monitor: the job that is being sent, how many wait, and below it what went wrong.
class SendingStrip : public QWidget {
    Q_OBJECT
public:
    SendingStrip();
    /// A job was handed over; its steps fill the bar.
    void Add(const std::string& path, int steps);
    void Step(const std::string& path, const std::string& text);
    void Remove(const std::string& path);
    /// The notes stay.
    void RemoveAll();
    /// A line with the time; it stays to be read.
    void Tell(const std::string& text);

signals:
    void CancelRequested();

protected:
    void showEvent(QShowEvent* event) override;

private:
    void ShowSoon();
    void ShowJob();
    std::map<std::string, int> m_steps;
    std::string m_current, m_text;
    int m_done = 0;
    QTimer m_showing;  // many steps a second are painted once
    QWidget* m_work;
    QLabel* m_label;
    QProgressBar* m_bar;
    QPlainTextEdit* m_notes;
};
