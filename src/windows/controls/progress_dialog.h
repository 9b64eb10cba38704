#pragma once

#include <QDialog>
#include <QPointer>
#include <optional>

#include "core/dispatch_status.h"
#include "platform/threads.h"

class QLabel;
class QProgressBar;
class QMessageBox;

/// The status window of a dispatch. Dispatchers report to Handle() from their own threads; the operator can ask to
/// cancel.
class CProgressDlg : public QDialog {
public:
    explicit CProgressDlg(QWidget* parent = nullptr);

    void SetRange(int low, int high);
    /// An empty name keeps the one before.
    void SetJobName(const QString& name);
    void Reset();
    WindowHandle Handle() const { return m_receiver.Handle(); }

    /// Shows the window and keeps the others from taking input until the dispatch has finished. Without showResult only
    /// a failure is told at the end. Nothing for an empty text.
    std::optional<DispatchStatus> Begin(const QString& text, bool showResult = true);

    /// Escape: asks whether to cancel the job. The dispatch ends the window.
    void reject() override;

private:
    intptr_t OnMessage(WindowMessage& message);
    void Finish(bool success, const QString& text);
    void ShowDialog(bool show);

    MessageReceiver m_receiver;
    QLabel *m_job, *m_status;
    QProgressBar* m_bar;
    QPointer<QMessageBox> m_question;
    std::weak_ptr<std::atomic<bool>> m_cancelled;
    intptr_t m_dispatch = 0;  // counts them
    bool m_running = false, m_cancelConfirmed = false, m_showResult = true;
};

/// Prepares the one status window that all dispatches started by hand share; it is made on the first call.
CProgressDlg& ShowProgressDialog(QWidget* parent, const QString& jobName, int steps);
/// Begins a dispatch in it. Nothing for an empty text or before ShowProgressDialog.
std::optional<DispatchStatus> BeginProgressDialog(const QString& text, bool showResult = true);
/// Null before ShowProgressDialog.
CProgressDlg* SharedProgressDialog();
