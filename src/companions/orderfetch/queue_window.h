#pragma once

#include <QDialog>
#include <QTimer>
#include <ctime>
#include <optional>

#include "companions/orderfetch/tray_icon.h"
#include "orderfetch/download_engine.h"
#include "orderfetch/package.h"

class CDnldList;
class CDocPropDlg;
class NoticeStrip;
class QCheckBox;
class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;

/// The main window: the document that comes, the queue behind it, and what the operator does with both. It ends the
/// program when the queue is done.
class CDnldDlg : public QDialog, private DownloadWatcher {
public:
    explicit CDnldDlg(CFolderPackage& package);

    /// Shows what the package has and takes the next document.
    void Refill();
    /// A further package, which waits until no question is open. `loaded` is told when its documents are queued.
    void TakePackage(const std::string& path, std::function<void()> loaded);
    /// The window has ended the run, as against a program that is shut down.
    bool HasEnded() const { return m_ended; }

    NoticeStrip& Notices() { return *m_notices; }

    void reject() override {}  // Escape

protected:
    void closeEvent(QCloseEvent* event) override;
    void moveEvent(QMoveEvent* event) override;

private:
    void ShowDocument(const CDnldDoc* document) override;
    void ShowStatus(const std::string& text) override;
    void ShowProgress(double fraction, int64_t bytes) override;
    void TakeNextDocument() override;

    QWidget* MakeCurrentBox();
    QWidget* MakeQueueBox();
    QWidget* MakeMenuButton();
    QPushButton* Add(const QString& text, void (CDnldDlg::*run)());

    /// Runs a question; the end of the queue waits until it is answered.
    int Asking(const std::function<int()>& question);
    void UpdateButtons();
    void Log(const CDnldDoc& document) const;
    void EndQueue();
    bool LoadHandedOver();
    void SendReport();
    void Quit();
    int CountOpen() const;  // documents that wait or run

    void PauseOrContinue();
    void Continue();
    void CheckPause();
    void MoveUp() { MoveTo(m_package.PlaceUp(Selection(), false)); }
    void MoveFirst() { MoveTo(m_package.PlaceUp(Selection(), true)); }
    void MoveDown() { MoveTo(m_package.PlaceDown(Selection(), false)); }
    void MoveLast() { MoveTo(m_package.PlaceDown(Selection(), true)); }
    void MoveTo(int place);
    void DeleteSelected();
    void RetryFailed();
    void ShowProperties();
    void OpenDocument();
    void Hide();
    void Exit();
    QueueSelection Selection() const;
    const CDnldDoc* FirstSelected() const;

    CFolderPackage& m_package;
    CDnldFile m_engine;
    CTrayIcon m_tray;
    QLineEdit *m_filename, *m_status;
    QProgressBar* m_progress;
    QLabel* m_bytes;
    CDnldList* m_list;
    QPushButton *m_pause, *m_first, *m_up, *m_down, *m_last, *m_retry, *m_show, *m_delete;
    NoticeStrip* m_notices;
    QCheckBox* m_terminate;
    CDocPropDlg* m_properties = nullptr;

    struct HandedOver {
        std::string path;
        std::function<void()> loaded;
    };
    std::vector<HandedOver> m_handedOver;
    int m_questions = 0;
    bool m_nextWaits = false;  // a document could have been taken while a question was open
    bool m_paused = false, m_reported = false, m_ended = false;
    std::optional<std::time_t> m_pausedUntil;
    QTimer m_pauseTimer;
    const CDnldDoc* m_running = nullptr;
};
