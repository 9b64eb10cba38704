/*
 * Turns commands, messages and dialog answers into image events for the renderer, and keeps the
 * undo history and the job in step with them. An edit goes through Send, which dispatches the
 * shared m_event; Record then takes a snapshot and, if the sheet differs, has the document apply
 * it to the job. While the renderer loads, Layer() is null, so edits have no effect, and messages
 * that would start another load wait for OnLaidOut. Two timers drive the rest: one follows changes
 * made to the job elsewhere, the other plays the files one by one.
 */
#include "windows/viewers/alignment_view.h"

#include <QApplication>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QRubberBand>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "core/typed_number.h"
#include "core/window_messages.h"
#include "platform/text.h"
#include "render/view/sheet_commands.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/sheet_sizes_dialog.h"
#include "windows/controls/status_bar.h"
#include "windows/viewers/layer_printing.h"
#include "windows/viewers/pan_window.h"
#include "windows/viewers/sheet_mouse.h"
#include "windows/viewers/status_texts.h"

namespace {
constexpr int kFollowEvery = 250;  // milliseconds
}

CAlignmentViewerView::CAlignmentViewerView(IMainFrame& frame)
    : m_frame(frame),
      m_renderer(new CDisplayRenderer),
      m_receiver([this](WindowMessage& message) { return OnMessage(message); }),
      m_document(frame, *m_renderer, m_receiver.Handle()),
      m_band(new QRubberBand(QRubberBand::Rectangle, m_renderer->Canvas())) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    // The layout makes the renderer a child of the view. Qt deletes children after the members are
    // gone, so m_document has a live renderer until its own end.
    layout->addWidget(m_renderer);
    setFocusProxy(m_renderer);
    // Installed after the renderer's own filter on the same canvas, so Qt asks this one first.
    m_renderer->Canvas()->installEventFilter(this);
    connect(m_renderer, &CDisplayRenderer::Changed, this, [this] {
        ShowStatus();
        if (m_panWindow) m_panWindow->Refresh();
    });
    m_document.onLeaving = [this] { return m_document.KeepPens(); };
    m_document.onPens = [this] { setWindowModified(!m_document.EditedPens().empty()); };
    // Changes that came from the job are carried into the stored snapshots; otherwise an undo
    // would take them back too.
    m_document.onFollowed = [this](const auto& before, const auto& after) { m_history.Follow(before, after); };
    m_document.onLoading = [this] {
        // Qt replaces [*] by its mark for a modified window, which onPens switches.
        setWindowTitle(QString::fromStdString(m_document.Title()) + "[*]");
        if (m_active) m_frame.StatusBar()->SetPaneTextSafe(0, "Loading …");
    };
    m_document.onLaidOut = [this] { OnLaidOut(); };
    m_nextFile.setSingleShot(true);
    connect(&m_nextFile, &QTimer::timeout, this, &CAlignmentViewerView::Play);
    connect(&m_follow, &QTimer::timeout, this, &CAlignmentViewerView::FollowJob);
    SetTool(m_tool);
}

CAlignmentViewerView::~CAlignmentViewerView() {
    // The renderer outlives this body as a child widget. A signal or event of its last moments
    // must not reach a view whose members are destroyed.
    disconnect(m_renderer, nullptr, this, nullptr);
    m_renderer->Canvas()->removeEventFilter(this);
    // Deleted while the view is still whole, because its destroyed signal calls SetTool.
    delete m_panWindow;
    const CSettingsManager settings;
    settings.SetAntialiasing(m_document.antialias);
    settings.SetToggleHairline(m_document.hairline);
}

bool CAlignmentViewerView::OnInitialUpdate() {
    // The window gets its size first: by it the sheet is fitted.
    m_laidOut = true;
    m_frame.ShowViewerToolbar(true);
    // Lets the toolbar take its room and the canvas its final size before the first file is
    // fitted. Keys and clicks wait until then.
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    m_document.ShowCurrentFile();
    m_follow.start(kFollowEvery);
    return true;
}

/// The job's editor and its properties may be seen beside the viewer. What the operator is doing here comes first.
void CAlignmentViewerView::FollowJob() {
    // A tick that is skipped during a drag or a dialog is made up for by the next one, 250 ms
    // later.
    if (!m_buttonDown && !QApplication::activeModalWidget()) m_document.FollowJob();
}

// Starts afresh with a newly loaded sheet: the history begins with the loaded state, and what had
// to wait for the end of loading is done now.
void CAlignmentViewerView::OnLaidOut() {
    if (m_active) m_frame.StatusBar()->SetPaneTextSafe(0, ResText(kTextReady));
    setWindowTitle(QString::fromStdString(m_document.Title()) + "[*]");
    m_document.onPens();
    m_cropMode = false;
    // Layer() is asked first, since back() needs at least one draw state.
    m_event.cropOption = Layer() && m_renderer->Pipeline().DrawStates().back()->state.cropOption;
    m_history.Clear();
    // The first snapshot is what undo can go back to at most. Layout keeps it from being written
    // to the job it came from.
    Record(ImageCommand::Layout);
    ShowStatus();
    // The list is emptied before posting, so a message that has to wait again goes into a fresh
    // one.
    for (WindowMessage& message : std::exchange(m_waiting, {})) PostMessage(Messages(), std::move(message));
    // A close that was asked for during loading. It comes last, so nothing of the view is used
    // after it.
    if (m_closing) m_frame.Documents().CloseDocument(this);
}

void CAlignmentViewerView::OnActivateView(bool active) {
    m_active = active;
    m_frame.SetStatusBarLayout(!active);
    if (m_panWindow) m_panWindow->setVisible(active);
    m_frame.ShowJobToolbar(!active);
    if (!active) {
        // The automatic play doesn't go on in a viewer that is no longer in front.
        StopPlaying();
        m_document.ClearPenPane();
        m_frame.ShowViewerToolbar(false);
        return;
    }
    m_frame.ShowToolbar2505(false);
    // The first activation can come before OnInitialUpdate, which shows the toolbar and the file
    // itself.
    if (!m_laidOut) return;
    m_frame.ShowViewerToolbar(true);
    if (m_renderer->IsLoading()) return;
    // Catches up with what changed in the job while another window was in front.
    m_document.FollowJob(true);
    m_document.UpdatePenPane();
    ShowStatus();
}

// Returns 1 for what was handled or put aside, 0 for a refresh and for unknown numbers.
intptr_t CAlignmentViewerView::OnMessage(WindowMessage& message) {
    const bool loads = message.number == kViewerShowCurrent || message.number == WM_VIEWER_ADDSTAMP;
    // Only messages that load files wait; closing and activating are taken at once even during a
    // load.
    if (loads && m_renderer->IsLoading()) {
        m_waiting.push_back(std::move(message));
        return 1;
    }
    switch (message.number) {
        case kViewerClose:
            m_document.Release();
            // A wParam other than 0 skips the question about the pens. A refusal by KeepPens
            // doesn't stop the closing; the early return is for a view that was deleted meanwhile.
            if (const QPointer self = this; message.wParam == 0 && !m_document.KeepPens(false) && !self) return 1;
            m_closing = m_renderer->IsLoading();  // then afterwards
            if (!m_closing) m_frame.Documents().CloseDocument(this);
            break;
        case kViewerActivate:
            for (QWidget* widget = this; widget; widget = widget->parentWidget())
                if (auto* const window = qobject_cast<QMdiSubWindow*>(widget))
                    window->mdiArea()->setActiveSubWindow(window);
            break;
        case kViewerShowCurrent: m_document.ShowCurrentFile(true); break;
        case WM_VIEWER_REFRESH:
            // Dispatched without Send, so a refresh makes no undo step.
            m_event.code = ImageCommand::Refresh;
            m_renderer->Dispatch(m_event);
            return 0;
        case WM_VIEWER_ADDSTAMP:
            if (const auto* path = message.Value<std::string>()) m_document.AddStamp(*path);
            break;
        case WM_STATUS_PAPERSIZE:
        case WM_STATUS_ZOOM:
        case WM_STATUS_SHEETZOOM:
            if (const auto* pane = message.Value<QRect>()) ShowPaneMenu(message.number, *pane);
            break;
        default: return 0;
    }
    return 1;
}

// ---- Commands -----------------------------------------------------------------------------------------------------

const CImageDrawState* CAlignmentViewerView::Layer() const {
    return m_renderer->IsLoading() ? nullptr : m_renderer->Pipeline().FindCurrentDrawState();
}

// Callers fill the fields their code needs in m_event beforehand; they keep their values after the
// call. The event must be dispatched before Record, which reads the resulting states.
void CAlignmentViewerView::Send(ImageCommand code) {
    m_event.code = code;
    m_event.mode = m_tool;
    m_renderer->Dispatch(m_event);
    Record(code);
}

/// For undo, and in the job. What only changes the view is left out.
void CAlignmentViewerView::Record(ImageCommand code) {
    if (!Layer()) return;
    auto snapshot = m_renderer->Pipeline().GetStates(code);
    // After mere scrolling the snapshot equals the shown one, so there is neither an undo step nor
    // a write to the job.
    if (m_history.Shown() && IsSameSheet(*m_history.Shown(), snapshot)) return;
    m_history.Push(std::move(snapshot));
    if (code != ImageCommand::Layout) m_document.ApplySettings();
}

// Doesn't go through Send: the snapshot is already in the history, and pushing it again would drop
// the steps for redo. Null, when there is nothing to go back to, is ignored.
void CAlignmentViewerView::Restore(const CImageCommandHistory::Snapshot* snapshot) {
    if (!snapshot) return;
    m_event.code = ImageCommand::ApplyStates;
    m_event.states = snapshot;
    m_renderer->Dispatch(m_event);
    // The pointer leads into the history, where a later Push may remove the snapshot, so it is
    // kept for this one dispatch only.
    m_event.states = nullptr;
    m_document.ApplySettings();
}

void CAlignmentViewerView::SetTool(ViewerTool tool) {
    m_tool = tool;
    m_renderer->SetPointer(ToolCursor(tool, devicePixelRatioF()));
}

/// Arms the crop; when it was armed, the crop is taken away.
void CAlignmentViewerView::ToggleCrop(ViewerTool after) {
    SetTool(after);
    m_cropMode = !m_cropMode;
    if (!m_cropMode) ClearCrop();
}

void CAlignmentViewerView::ClearCrop() {
    // Send passes m_tool on, so the crop tool is put in just for this event. Setting the member
    // directly leaves the pointer as it is. An empty rectangle with the crop mode off stands for
    // no crop.
    const ViewerTool tool = std::exchange(m_tool, ViewerTool::Crop);
    m_event.cropMode = false;
    m_event.cropRect = {};
    Send(ImageCommand::ButtonDown);
    m_tool = tool;
}

void CAlignmentViewerView::SetMargin(int command) {
    static constexpr MarginCommand kMargins[] = {MarginCommand::Left, MarginCommand::Top, MarginCommand::Right,
                                                 MarginCommand::Bottom, MarginCommand::Clear};
    SetTool(ViewerTool::Margins);
    // The command must lie from kCmdMarginLeft to 4 above it, in the order of the table: 2 above
    // gives Right, 4 above gives Clear.
    m_event.marginCommand = kMargins[command - kCmdMarginLeft];
    m_event.rightPoint = m_contextPoint;
    Send(ImageCommand::RightButton);
}

void CAlignmentViewerView::SetPaperSize(SheetSize size, JobSheetChoice choice) {
    // Written as "not greater than 0" so that NaN is refused as well.
    if (!Layer() || !(size.width > 0) || !(size.height > 0)) return;
    ChangeSheetSize(m_renderer->Pipeline(), size, choice);
    // The view is fitted to the new sheet before Send, so the recorded snapshot already has the
    // fitted state.
    m_renderer->Pipeline().FitView();
    Send(ImageCommand::PaperFitted);
}

void CAlignmentViewerView::AskPaperSize(SheetSize size) {
    CCustomSheetSizeDlg dialog(false, CSettingsManager().GetUnits() == 1, this);
    dialog.SetSize(size.width, size.height);
    if (dialog.exec() == QDialog::Accepted)
        SetPaperSize({static_cast<float>(dialog.First()), static_cast<float>(dialog.Second())});
}

void CAlignmentViewerView::AskImageZoom() {
    // The state holds a factor, the dialog and the event a percentage: 0.5 is shown as 50.00, and
    // typing 75 sends 75.
    std::string text = Layer() ? Format("%.2f", Layer()->state.imageZoom * 100.0) : "100";
    while (true) {
        CGenInputDlg dialog(this);
        dialog.SetInput(CGenInputDlg::kText, QString::fromStdString(LoadResString(222)), QString::fromStdString(text));
        if (dialog.exec() != QDialog::Accepted) return;
        text = dialog.GetValue().toStdString();
        const Result<double> percent = ReadTypedNumber(text, "%");
        // Asks again with the typed text until it is a number of at least 1 or the operator
        // cancels. What can't be read gets the reader's own message, a number that is too small
        // gets text 159.
        if (percent && percent.Value() >= 1) {
            m_event.imageZoom = percent.Value();
            return Send(ImageCommand::ImageZoom);
        }
        AskOperator(kBoxOk | kBoxWarning, percent ? LoadResString(159) : percent.Failure().text);
    }
}

void CAlignmentViewerView::TogglePanWindow() {
    if (m_panWindow) {
        // Closing deletes the window, and the QPointer then becomes null by itself.
        m_panWindow->close();
        return;
    }
    SetTool(ViewerTool::Pan);
    m_panWindow = new CPanView(*m_renderer, this);
    m_panWindow->setAttribute(Qt::WA_DeleteOnClose);
    connect(m_panWindow, &QDialog::destroyed, this, [this] {
        // Another tool chosen while the window was open stays.
        if (m_tool == ViewerTool::Pan) SetTool(ViewerTool::ZoomRectangle);
    });
    const QWidget& canvas = *m_renderer->Canvas();
    // At the upper right of the canvas: 1000 wide with a window of 200 puts it at 800.
    m_panWindow->move(canvas.mapToGlobal(QPoint(canvas.width() - m_panWindow->width(), 0)));
    m_panWindow->show();
}

/// Shows the files one after the other until the last one, an unreadable one, or until the operator does anything else.
void CAlignmentViewerView::Play() {
    // The view may be closed while the next file loads; then no member may be touched.
    const QPointer self = this;
    const bool goesOn = m_playing && !m_renderer->IsLoading() && !QApplication::activeModalWidget() &&
                        m_document.HasNext() && m_document.ShowNextFile();
    if (!self) return;
    if (!goesOn) StopPlaying();
    // m_playing is asked again, because loading may have let something stop the play. A negative
    // waiting time counts as 0.
    if (m_playing) m_nextFile.start(std::max(CSettingsManager().GetAutoPlayWaitTime(), 0));
}

void CAlignmentViewerView::StopPlaying() {
    m_playing = false;
    m_nextFile.stop();
}

void CAlignmentViewerView::OpenLooseFiles() {
    std::vector<std::string> paths;
    if (ShowOpenFilesDialog("All Files (*.*)|*.*| TIFF Files (*.tif)|*.tif| PSF Files (*.psf)|*.psf||",
                            LoadResString(205), this, paths, CSettingsManager().GetLastAccessFilesPath(), true, true) &&
        !paths.empty())
        m_document.ViewLooseFiles(paths);
}

// ---- Status bar and printing --------------------------------------------------------------------------------------

void CAlignmentViewerView::ShowStatus() {
    if (!m_active || !Layer()) return;
    // Pane 0 belongs to the ready and loading texts, so the first status text goes into pane 1.
    int pane = 0;
    for (const std::string& text : StatusTexts(*Layer()))
        m_frame.StatusBar()->SetPaneTextSafe(++pane, QString::fromStdString(text));
}

// The page number isn't needed, since GetPrintPageCount gives at most one page.
Status CAlignmentViewerView::OnPrint(DeviceContext& page, int) {
    if (!Layer()) return Error{"There is nothing to print."};
    return PrintLayer(*Layer(), page);
}
