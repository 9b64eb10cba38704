/*
 * Shows the download queue and steers it. TakeNextDocument is the hub: it loads packages handed
 * over, gives the next waiting document to the engine and turns to EndQueue when none starts. The
 * engine's progress comes in through ShowDocument, ShowStatus and ShowProgress. m_questions counts
 * what the operator is being asked; unless the run is automatic, loading packages and telling the
 * end wait until it is back at zero. Quit ends the event loop, once, with an exit code that tells
 * whether the order is complete.
 */
#include "companions/orderfetch/queue_window.h"

#include <QCheckBox>
#include <QCloseEvent>
#include <QCoreApplication>
#include <QDesktopServices>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QUrl>
#include <QVBoxLayout>
#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "companions/orderfetch/document_properties.h"
#include "companions/orderfetch/help.h"
#include "companions/orderfetch/pause_dialog.h"
#include "companions/orderfetch/questions.h"
#include "companions/orderfetch/queue_list.h"
#include "companions/orderfetch/trouble_dialog.h"
#include "core/file_size.h"
#include "orderfetch/pause_time.h"
#include "orderfetch/requests.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/notice_strip.h"
#include "windows/controls/operator_windows.h"

namespace {

QLineEdit* ReadOnlyEdit() {
    auto* edit = new QLineEdit;
    edit->setReadOnly(true);
    return edit;
}

void OpenFile(const std::string& path) { QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path))); }

}  // namespace

// The source of the package must be known by now: it decides the title, the engine's way of
// working and whether Delete is shown. The boxes are made before UpdateButtons and the
// connections, which use their widgets.
CDnldDlg::CDnldDlg(CFolderPackage& package) : m_package(package), m_engine(*this, package.source), m_tray(*this) {
    const bool service = package.source == OrderSource::OrderService;
    setWindowTitle(service ? "Ravelo Digital Downloader" : "Vexmoor Digital Downloader");
    // Makes it an ordinary window instead of a dialog.
    setWindowFlags(Qt::Window);
    setProperty(kIsMainWindow, true);

    auto* all = new QVBoxLayout(this);
    all->addWidget(MakeCurrentBox());
    all->addWidget(MakeQueueBox(), 1);
    m_terminate = new QCheckBox("Terminate when all downloads are complete");
    all->addWidget(m_terminate);
    auto* bottom = new QHBoxLayout;
    bottom->addWidget(MakeMenuButton());
    bottom->addStretch();
    QPushButton* const hide = Add("Hide", &CDnldDlg::Hide);
    hide->setDefault(true);
    bottom->addWidget(hide);
    bottom->addWidget(Add("Exit", &CDnldDlg::Exit));
    all->addLayout(bottom);
    all->addWidget(m_notices = new NoticeStrip);
    m_delete->setVisible(!service);
    // Space kept free for the window's frame, which is not part of its size. On a screen with 1280
    // by 500 pixels of room the height is cut from 520 to 450.
    constexpr QSize kFrame(20, 50);
    const QRect room = screen()->availableGeometry();
    resize(QSize(600, 520).boundedTo(room.size() - kFrame));
    // Centred, then shifted by half the frame: 10 pixels to the left and 25 up.
    move(room.center() - rect().center() -
         QPoint(kFrame.width(), kFrame.height()) / 2);  // left alone, its title may lie above the screen
    UpdateButtons();
    GiveMnemonics(*this, "c");  // of "Continue"

    connect(m_list->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] { UpdateButtons(); });
    connect(m_list, &QListView::doubleClicked, this, [this] { OpenDocument(); });
    connect(&m_pauseTimer, &QTimer::timeout, this, [this] { CheckPause(); });
    GiveHelp(*this, package, [] { return "DlgBrenlowDnld.html"; });
    m_list->setFocus();
}

// Without autoDefault a focused button does not become the default one, so Hide keeps that part.
QPushButton* CDnldDlg::Add(const QString& text, void (CDnldDlg::*run)()) {
    auto* button = new QPushButton(text);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    return button;
}

QWidget* CDnldDlg::MakeCurrentBox() {
    m_filename = ReadOnlyEdit();
    m_status = ReadOnlyEdit();
    m_progress = new QProgressBar;
    m_progress->setTextVisible(false);
    m_bytes = new QLabel;
    // Wide enough for a long size, so the progress bar doesn't change its length as the number
    // grows.
    m_bytes->setMinimumWidth(m_bytes->fontMetrics().horizontalAdvance("99999.99 MB"));
    // Made with this text to measure it; UpdateButtons sets the one that fits. The minimum width
    // keeps the layout still when the text changes.
    m_pause = Add("Continue", &CDnldDlg::PauseOrContinue);
    m_pause->setMinimumWidth(m_pause->sizeHint().width());

    auto* box = new QGroupBox("Now Downloading");
    auto* grid = new QGridLayout(box);
    grid->addWidget(new QLabel("Filename :"), 0, 0);
    grid->addWidget(m_filename, 0, 1, 1, 2);
    grid->addWidget(new QLabel("Status :"), 1, 0);
    grid->addWidget(m_status, 1, 1, 1, 2);
    grid->addWidget(new QLabel("Progress :"), 2, 0);
    grid->addWidget(m_progress, 2, 1);
    grid->addWidget(m_bytes, 2, 2);
    grid->addWidget(m_pause, 0, 3);
    grid->setColumnStretch(1, 1);
    return box;
}

QWidget* CDnldDlg::MakeQueueBox() {
    // Made without a parent, like the buttons; the layouts put them under the box.
    m_list = new CDnldList(m_package);
    m_first = Add("Move to First", &CDnldDlg::MoveFirst);
    m_up = Add("Move Up", &CDnldDlg::MoveUp);
    m_down = Add("Move Down", &CDnldDlg::MoveDown);
    m_last = Add("Move to Last", &CDnldDlg::MoveLast);
    m_retry = Add("Retry Failed", &CDnldDlg::RetryFailed);
    m_show = Add("Properties", &CDnldDlg::ShowProperties);
    m_delete = Add("Delete", &CDnldDlg::DeleteSelected);
    auto* box = new QGroupBox("Download Queue");
    auto* line = new QHBoxLayout(box);
    line->addWidget(m_list, 1);
    auto* buttons = new QVBoxLayout;
    for (QPushButton* button : {m_first, m_up, m_down, m_last}) buttons->addWidget(button);
    buttons->addStretch();
    for (QPushButton* button : {m_retry, m_show, m_delete}) buttons->addWidget(button);
    line->addLayout(buttons);
    return box;
}

QWidget* CDnldDlg::MakeMenuButton() {
    auto* menu = new QMenu(this);
    menu->addAction("&About Digital Downloader...", this, [this] {
        Asking([] { return AskDownloads(kBoxOk | kBoxInformation, "Digital Downloader\nVersion 1.0"); });
    });
    menu->addAction("&Troubleshooting...", this,
                    [this] { Asking([this] { return CTroubleDlg(m_package, this).exec(); }); });
    auto* button = new QPushButton("Help");
    button->setAutoDefault(false);
    button->setMenu(menu);
    return button;
}

// Runs a question while counting it in m_questions. Events go on during a question, so documents
// may finish and packages may arrive; TakeNextDocument then only notes that it was called. When
// the outermost question is answered, it is run again. That call is posted, so that the asker acts
// on the answer first.
int CDnldDlg::Asking(const std::function<int()>& question) {
    ++m_questions;
    const int answer = question();
    --m_questions;
    activateWindow();
    if (m_questions == 0 && (m_nextWaits || !m_handedOver.empty())) PostToUi([this] { TakeNextDocument(); });
    return answer;
}

QueueSelection CDnldDlg::Selection() const { return m_list->Selection(); }

// Null when nothing is selected. The pointer belongs to the package and is good until the document
// is removed from it.
const CDnldDoc* CDnldDlg::FirstSelected() const {
    const int row = Selection().first;
    return row < 0 ? nullptr : m_package.Documents()[row].get();
}

int CDnldDlg::CountOpen() const {
    return static_cast<int>(
        std::ranges::count_if(m_package.Documents(), [](const auto& document) { return document->IsOpen(); }));
}

// To be called after any change of selection, order, state or pause. A negative place means that
// the selection can't go that way. With nothing selected, an open properties window keeps its last
// document.
void CDnldDlg::UpdateButtons() {
    const QueueSelection selection = Selection();
    for (QPushButton* button : {m_retry, m_show, m_delete}) button->setEnabled(selection.count > 0);
    for (QPushButton* button : {m_first, m_up}) button->setEnabled(m_package.PlaceUp(selection, false) >= 0);
    for (QPushButton* button : {m_down, m_last}) button->setEnabled(m_package.PlaceDown(selection, false) >= 0);
    m_pause->setText(m_paused ? "&Continue" : "&Pause...");
    if (m_properties && m_properties->isVisible() && selection.count > 0) m_properties->ShowDocument(*FirstSelected());
}

// ---- The queue ---------------------------------------------------------------------------------------------------

void CDnldDlg::Refill() {
    // The list must know the new rows before a document starts, because ShowDocument scrolls to
    // its row.
    m_list->Refill();
    TakeNextDocument();
}

// Keeps the package in line and tries at once; if a question is open, the package waits until
// Asking resumes the queue. The callback runs only after a successful load.
void CDnldDlg::TakePackage(const std::string& path, std::function<void()> loaded) {
    m_handedOver.push_back({path, std::move(loaded)});
    TakeNextDocument();
}

// Loads the waiting packages in the order of their arrival and tells whether the queue grew. A
// package that can't be loaded does not keep the next ones from their turn.
bool CDnldDlg::LoadHandedOver() {
    const int before = m_package.Count();
    while (!m_handedOver.empty()) {
        // Copied and taken out before loading: a question during the load lets events run, and
        // TakePackage may then add to this very vector. The loop looks at the vector again each
        // time and so takes late arrivals too.
        const HandedOver next = m_handedOver.front();
        m_handedOver.erase(m_handedOver.begin());
        Status loaded;
        // Loading may ask something itself, so it counts as a question. The result comes out
        // through the captured variable; the returned 0 means nothing.
        Asking([&] {
            loaded = m_package.Load(next.path);
            return 0;
        });
        if (loaded) next.loaded();
        else if (const std::string cause = loaded.Failure().text; !cause.empty()) {
            TraceLog("%s", cause.c_str());
            if (!m_package.automatic)
                Asking([&] {
                    return AskDownloads(kBoxOk | kBoxError, "Unable to load file \"" + next.path + "\"\n" + cause);
                });
        }
    }
    if (m_package.Count() == before) return false;
    m_list->Refill();
    return true;
}

// May be called at any time and as often as wanted: when the run has ended, is paused or has a
// busy engine, it starts nothing. An open question does not hold up the next transfer, just the
// packages and the end of the queue.
void CDnldDlg::TakeNextDocument() {
    if (m_ended) return;
    // Questions come one after the other. Nobody has to answer one for an automatic run to end.
    const bool asks = m_questions > 0 && !m_package.automatic;
    // Tells Asking to call again after the last question.
    m_nextWaits = asks;
    // Noted before LoadHandedOver empties the list. If the only package was refused, this is true
    // and more is false, so the end is not told a second time.
    const bool tookPackages = !m_handedOver.empty();
    const bool more = !asks && LoadHandedOver();
    m_list->Redraw();
    UpdateButtons();
    // A running or paused queue has not come to its end, so EndQueue must not be reached.
    if (m_paused || m_engine.IsBusy()) return;
    // Goes from the top, so moving rows changes what is fetched next. If a document can't be
    // started, the following one is tried.
    for (const auto& document : m_package.Documents())
        if (document->IsWaiting() && m_engine.StartDownload(*document)) return;
    // A package that brought nothing changes nothing.
    if (!asks && (more || !tookPackages)) EndQueue();
}

// Tells the operator how the queue came out, then goes on with packages that arrived meanwhile, or
// quits. An automatic run is told nothing and quits at once.
void CDnldDlg::EndQueue() {
    const bool failed =
        std::ranges::count(m_package.Documents(), kDocumentFailed, [](const auto& each) { return each->state; }) > 0;
    bool end = m_package.automatic || m_terminate->isChecked();
    if (!m_package.automatic) {
        // Counted by hand instead of through Asking, which would call TakeNextDocument afterwards
        // and so might tell the end again.
        ++m_questions;
        // The window may be hidden, and the message should not appear without it.
        m_tray.ShowWindow();
        if (failed) {
            AskDownloads(kBoxOk | kBoxError,
                         "Download Incomplete:  Some or all files you selected for download did not transfer "
                         "successfully.\nPlease contact Tech Support for assistance");
        } else {
            SendReport();
            AskDownloads(kBoxOk | kBoxInformation, "Download Completed Successfully\n" + m_package.destination);
            // The folder is not opened while another package waits, as the work isn't over then.
            if (m_handedOver.empty() && IsDirectory(m_package.destination)) OpenFile(m_package.destination);
        }
        --m_questions;
        m_nextWaits = false;  // the end was told just now
        // After a success the program ends. After a failure it stays, so that the operator can
        // retry, unless the box is checked; it is read again because it may have changed
        // meanwhile.
        end = !failed || m_terminate->isChecked();
    }
    // Waiting packages come before quitting, even when the operator wants the program to end.
    if (!m_handedOver.empty()) PostToUi([this] { TakeNextDocument(); });
    else if (end) Quit();
}

// Sends one report per order, for the order service and with an operator present. Both EndQueue
// and Quit call it; m_reported keeps the second call from sending again.
void CDnldDlg::SendReport() {
    const DocumentList& documents = m_package.Documents();
    if (m_package.source != OrderSource::OrderService || m_package.automatic || m_reported || documents.empty()) return;
    m_reported = true;  // also while it is on its way and the operator exits
    // Counts as a question, so a call of TakeNextDocument during the wait neither loads packages
    // nor tells the end.
    ++m_questions;
    int status = 0;
    // Address and report are made beforehand, so the work itself doesn't touch the documents.
    const std::string url = documents.front()->callbackUrl, report = MakeStatusReport(documents, OutcomeOf(documents));
    BusyWork(*this).Run([&] { status = PostStatusReport(url, report); });
    --m_questions;
    // A status from 1 to 399 counts as taken. After 0 or 404 the flag is cleared again, and Quit
    // can make another attempt.
    m_reported = status > 0 && status < 400;
    if (!m_reported) TraceLog("The order server did not take the status report (%d)", status);
}

// Sets m_ended before anything else: sending the report may take a while, and a second Quit or a
// TakeNextDocument in that time must do nothing.
void CDnldDlg::Quit() {
    if (m_ended) return;
    m_ended = true;
    if (m_properties) m_properties->hide();
    SendReport();
    const bool complete = OutcomeOf(m_package.Documents()) == kReportComplete;
    // Complete and failed documents are logged when the engine lets go of them; here the rest
    // follows, so none is passed over in silence.
    for (const auto& document : m_package.Documents())
        if (document->state != kDocumentComplete && document->state != kDocumentFailed) Log(*document);
    // Run gets this code back from the event loop and returns it as the program's own.
    QCoreApplication::exit(complete ? EXIT_SUCCESS : EXIT_FAILURE);
}

/// Who started an automatic run reads these lines.
void CDnldDlg::Log(const CDnldDoc& document) const {
    std::string result = document.state == kDocumentFailed ? document.errorText : document.GetStateText();
    std::string path = document.GetLocalPath();
    // The file was stored under another name than the ordered one. The path then shows the ordered
    // name, and the result tells the name in use.
    if (!document.localName.empty()) {
        path = JoinPath({document.localFolder, PlainComponent(document.name)});
        result = std::string(kNumberedFile) + document.localName;
    }
    TraceLog("%s: %s", path.c_str(), result.c_str());
    if (!m_package.automatic) return;
    // One line per document, with a tab between path and result.
    std::printf("%s\t%s\n", path.c_str(), result.c_str());
    // Output into a pipe is buffered in blocks; without the flush the reader would get the lines
    // late.
    std::fflush(stdout);
}

// ---- What the engine tells ---------------------------------------------------------------------------------------

void CDnldDlg::ShowDocument(const CDnldDoc* document) {
    // Null means that the engine has let go of its document. The one noted before is logged if it
    // has got past running; one that was put back to wait is not.
    if (!document && m_running && m_running->state > kDocumentRunning) Log(*m_running);
    m_running = document;
    m_filename->setText(document ? QString::fromStdString(document->GetDisplayName()) : QString());
    if (!document) return;
    UpdateButtons();  // a document that runs can't be passed, and its properties tell so
    const auto& documents = m_package.Documents();
    // The row is looked up by address each time, because the operator may have moved the document.
    m_list->ShowRow(static_cast<int>(
        std::ranges::find(documents, document, [](const auto& each) { return each.get(); }) - documents.begin()));
}

void CDnldDlg::ShowStatus(const std::string& text) {
    m_status->setText(QString::fromStdString(text));
    // Shows the beginning of a status that is longer than the field.
    m_status->setCursorPosition(0);
}

// Takes a fraction from 0 to 1 and rounds it to whole percent: 0.746 gives 75. For the size, 0
// leaves the label as it is and a negative number clears it.
void CDnldDlg::ShowProgress(double fraction, int64_t bytes) {
    m_progress->setValue(static_cast<int>(fraction * 100 + 0.5));
    if (bytes != 0)
        m_bytes->setText(bytes < 0 ? QString() : QString::fromStdString(FormatFileSize(static_cast<uint64_t>(bytes))));
}

// ---- Pause -------------------------------------------------------------------------------------------------------

void CDnldDlg::PauseOrContinue() {
    // The same button serves both ways, as its text tells.
    if (m_paused) return Continue();
    // Set before the transfer is aborted and the dialog opens, so that TakeNextDocument starts
    // nothing in the meantime.
    m_paused = true;
    m_engine.Abort(true);
    m_list->Redraw();
    CPauseDlg dialog(m_package, this);
    // Cancelling the dialog takes the pause back, and the queue goes on at once.
    if (!Asking([&] { return dialog.exec() == QDialog::Accepted; })) return Continue();
    m_pausedUntil = dialog.Until();
    // CheckPause shows the remaining time and starts the timer; a manual pause needs neither.
    if (m_pausedUntil) CheckPause();
    else ShowStatus("Paused until continued manually");
    UpdateButtons();
}

// Clears all that belongs to a pause before the next document is taken, since TakeNextDocument
// returns early while m_paused is set.
void CDnldDlg::Continue() {
    m_pauseTimer.stop();
    m_paused = false;
    m_pausedUntil.reset();
    ShowStatus({});
    TakeNextDocument();
}

// Runs at the start of a timed pause and at each tick, and compares with the clock anew, so a
// clock that was set is noticed at the next tick.
void CDnldDlg::CheckPause() {
    if (!m_pausedUntil) return;
    const std::time_t now = std::time(nullptr), left = *m_pausedUntil - now;
    if (left <= 0) return Continue();
    ShowStatus(PauseText(*m_pausedUntil, now));
    // With 300 seconds left it looks again after a minute. From 60 seconds on it does so every
    // second, which keeps the countdown current and the end punctual.
    m_pauseTimer.start(left <= 60 ? 1000 : 60000);
}

// ---- Buttons -----------------------------------------------------------------------------------------------------

void CDnldDlg::MoveTo(int place) {
    // The order of the package changes with the list; afterwards other buttons may apply, for
    // instance at the top.
    m_list->MoveSelection(place);
    UpdateButtons();
}

// Asks first if documents that are still open would be lost; finished ones leave the list without
// a question.
void CDnldDlg::DeleteSelected() {
    const auto isOpen = [this](int row) { return m_package.Documents()[row]->IsOpen(); };
    if (const auto open = std::ranges::count_if(m_list->SelectedRows(), isOpen); open > 0) {
        const std::string question =
            Format("Selected documnets include %d not yet downloaded.  \nAre you sure you want to delete them?",
                   static_cast<int>(open));
        if (Asking([&] { return AskDownloads(kBoxYesNo | kBoxQuestion, question); }) != kAnswerYes) return;
    }
    // Read again, because events ran while the question was open and the selection may be another
    // one.
    const std::vector<int> rows = m_list->SelectedRows();
    // The engine must let go of its document before the package drops it, or it would hold on to
    // one that is gone.
    if (std::ranges::any_of(rows, [this](int row) { return m_package.Documents()[row].get() == m_engine.Document(); }))
        m_engine.Abort(false);
    m_list->RemoveSelected();
    UpdateButtons();
}

void CDnldDlg::RetryFailed() {
    const int row = Selection().first;
    if (row < 0 || m_package.Documents()[row]->state != kDocumentFailed) return;
    // Goes back among the queued ones and keeps its row. While another document is running or the
    // queue is paused, nothing starts yet.
    m_package.Documents()[row]->state = kDocumentQueued;
    TakeNextDocument();
}

void CDnldDlg::ShowProperties() {
    const CDnldDoc* const document = FirstSelected();
    if (!document) return;
    // Made at the first use and kept afterwards; as a child of this window it is deleted with it.
    if (!m_properties) m_properties = new CDocPropDlg(m_package, *this);
    m_properties->ShowDocument(*document);
}

void CDnldDlg::OpenDocument() {
    const CDnldDoc* const document = FirstSelected();
    std::error_code error;
    if (!document) return;
    // A file that is missing or still empty is not opened. The error code takes the place of an
    // exception.
    const auto size = std::filesystem::file_size(document->GetLocalPath(), error);
    if (!error && size > 0) OpenFile(document->GetLocalPath());
}

// The properties window would be left alone on the screen, so it is hidden as well.
void CDnldDlg::Hide() {
    if (m_properties) m_properties->hide();
    m_tray.HideWindow(m_paused || m_engine.IsBusy());
}

// Asks before open documents are given up; with none open, or after a yes, it quits.
void CDnldDlg::Exit() {
    if (const int open = CountOpen(); open > 0) {
        const std::string question = Format(
            "%d documents are still queued for downloading.  \nAre you sure you wish to stop downloading?", open);
        if (Asking([&] { return AskDownloads(kBoxYesNo | kBoxQuestion, question); }) != kAnswerYes) return;
    }
    Quit();
}

// The event is ignored in either case, because Quit ends the program and not the closing of the
// window. With open documents the window is minimized and the transfers go on.
void CDnldDlg::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (CountOpen() > 0) showMinimized();
    else Quit();
}

// The properties window follows the queue; until it is first asked for, there is none.
void CDnldDlg::moveEvent(QMoveEvent* event) {
    QDialog::moveEvent(event);
    if (m_properties) m_properties->PutBesideQueue();
}
