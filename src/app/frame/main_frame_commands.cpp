/*
 * Decides what a menu, toolbar or key command does in the main window and whether it is available.
 * A number goes first to the active view, then to the commands that parts brought, and last to the
 * table in Commands(). GetCommandState and RunCommand follow the same order, and RunCommand runs
 * nothing that the state calls disabled; the table's functions lean on that. The methods below the
 * table do the longer work: opening jobs, pensets and queues, unpacking PDF attachments and
 * arranging windows.
 */
#include <QApplication>
#include <QDesktopServices>
#include <QMdiArea>
#include <QMenu>
#include <QPrinter>
#include <QToolBar>
#include <QUrl>

#include "app/controls/dialog_parts.h"
#include "app/controls/file_choosers.h"
#include "app/controls/ftp_locations_dialog.h"
#include "app/controls/sheet_sizes_dialog.h"
#include "app/controls/status_bar.h"
#include "app/core/operator.h"
#include "app/core/settings.h"
#include "app/core/strings.h"
#include "app/core/utilities.h"
#include "app/frame/about_dialog.h"
#include "app/frame/main_frame.h"
#include "app/frame/mdi_client.h"
#include "app/frame/preferences.h"
#include "app/frame/view_printing.h"
#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"

namespace {

constexpr int kAddFilesMessage = 1125;
constexpr int kJobRequest = 1034, kQueueOpenFile = 1035;
// The three numbers follow one another, 57649 to 57651, so a single table row from kArrange to
// kTile covers them.
constexpr int kCascade = 57650, kTile = 57651, kArrange = 57649;
constexpr int kPrintResolution = 600;
constexpr char kSettingsPath[] = "Software\\Dravik";

CommandState On(bool enabled, bool checked = false) { return {enabled, checked}; }

/// The field with the keyboard, when it holds text; edit commands go there.
QWidget* TextField() {
    QWidget* field = QApplication::focusWidget();
    // Found by the slot's name, so line edits and text editors pass alike without a list of
    // classes.
    return field && field->metaObject()->indexOfMethod("paste()") >= 0 ? field : nullptr;
}

void EditText(const char* operation) {
    if (QWidget* field = TextField()) QMetaObject::invokeMethod(field, operation);
}

/// Where problems of the program are reported; set by the site.
QUrl IssueServer() {
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    const std::string address = key.SetKey(kSettingsPath, false) ? key.ReadString("IssueServer", "") : std::string();
    const QUrl url(QString::fromStdString(address));
    // Other schemes count as no address, which also greys the command out.
    return url.scheme() == "https" || url.scheme() == "http" ? url : QUrl();
}

}  // namespace

std::span<const CDVMainFrame::Command> CDVMainFrame::Commands() {
    using F = CDVMainFrame;
    static constexpr auto kCanOpenJob = [](const F& f, int) { return On(f.m_documents.CanOpen(DocumentKind::Job)); };
    static constexpr auto kCanOpenPenset = [](const F& f, int) { return On(f.m_documents.CanOpen(DocumentKind::Penset)); };
    static constexpr auto kHasDocument = [](const F& f, int) { return On(f.m_documents.ActiveView() != nullptr); };
    static constexpr auto kHasText = [](const F&, int) { return On(TextField() != nullptr); };
    // Keeps printing and preview from being started without a view or with no pages.
    static constexpr auto kCanPrint = [](const F& f, int) {
        return On(f.m_documents.ActiveView() && f.m_documents.ActiveView()->GetPrintPageCount() > 0);
    };
    static constexpr auto kNewJob = [](F& f, int) { f.m_documents.OpenDocument(DocumentKind::Job); };
    static constexpr auto kNewPenset = [](F& f, int) { f.m_documents.OpenDocument(DocumentKind::Penset); };
    static constexpr auto kOpenJob = [](F& f, int) { f.OnOpenJob(); };
    static constexpr auto kOpenPenset = [](F& f, int) { f.OnOpenPenset(); };
    static constexpr auto kArrangeWindows = [](F& f, int command) { f.OnWindowArrangement(command); };
    // The pane numbers don't follow the command numbers: 32896 is pane 3, 32898 is pane 2, and
    // whatever is left, here 32957 and 32962, is pane 5.
    static constexpr auto kPane = [](int command) {
        return command == 32894 ? 1 : command == 32898 ? 2 : command == 32896 ? 3 : command == 32897 ? 4 : 5;
    };
    static constexpr auto kTogglePane = [](F& f, int command) { f.TogglePane(kPane(command)); };
    // Panes 1 and 5 can be switched only while a job is active, but they keep their check mark
    // while they are open.
    static constexpr auto kPaneState = [](const F& f, int command) {
        const int pane = kPane(command);
        const bool ofJob = pane == 1 || pane == 5;
        return On(f.HasPane(pane) && (!ofJob || f.m_documents.ActiveKind() == DocumentKind::Job), f.IsPaneOpen(pane));
    };

    // A row has the first and last number it covers, what to run, and its state; without a state
    // function the command is enabled. Several numbers can share one action, such as 32772, 937
    // and 32789 for a new job. Some functions use ActiveView() or ActiveWindow() without a null
    // check, so a row that needs a document must have a state that demands one.
    static constexpr Command kCommands[] = {
        {32772, 32772, kNewJob, kCanOpenJob},
        {937, 937, kNewJob, kCanOpenJob},
        {32789, 32789, kNewJob, kCanOpenJob},
        {32775, 32775, kNewPenset, kCanOpenPenset},
        {1054, 1054, kNewPenset, kCanOpenPenset},
        {3562, 3562, kNewPenset, kCanOpenPenset},
        {932, 932, [](F& f, int) { f.OpenNewPrintMonitor({}); },
         [](const F& f, int) { return On(f.m_documents.CanOpen(DocumentKind::PrintMonitor)); }},
        {32901, 32901, kOpenJob, kCanOpenJob},
        {1070, 1070, kOpenJob, kCanOpenJob},
        {32790, 32790, kOpenJob, kCanOpenJob},
        {57601, 57601, kOpenJob, kCanOpenJob},
        {32902, 32902, kOpenPenset, kCanOpenPenset},
        {3577, 3577, kOpenPenset, kCanOpenPenset},
        {1066, 1066, [](F& f, int) { f.OpenNewJob(kAddFilesMessage); }, kCanOpenJob},
        {32796, 32796, [](F& f, int) { f.OpenNewJob(kAddFilesMessage); }, kCanOpenJob},
        {32938, 32938, [](F& f, int) { f.OpenFilesInNewJob(LastSentJobPath()); },
         [](const F& f, int) { return On(f.m_documents.CanOpen(DocumentKind::Job) && FileExists(LastSentJobPath())); }},
        {32966, 32966, [](F& f, int) { f.OnExtractPdfPackage(); }},
        {32813, 32813, [](F& f, int) { CPreferencesManager().Run(&f); }},
        {32815, 32815, [](F& f, int) { CFtpLocationsDlg(f.m_services.ftpLocations, &f).exec(); }},
        {32816, 32816, [](F& f, int) { CSheetSizes(f.m_services.sheetSizes, &f).exec(); }},
        {32894, 32894, kTogglePane, kPaneState},
        {32896, 32898, kTogglePane, kPaneState},
        {32957, 32957, kTogglePane, kPaneState},
        {32962, 32962, kTogglePane, kPaneState},
        {32939, 32939, [](F&, int) { QDesktopServices::openUrl(IssueServer().resolved(QUrl("issues_public_new.php"))); },
         [](const F&, int) { return On(!IssueServer().isEmpty()); }},
        {57602, 57602, [](F& f, int) { f.m_documents.ActiveWindow()->close(); }, kHasDocument},
        {57606, 57606, [](F& f, int) { ShowPrintSetup(f.Printer(), &f); }},
        {57607, 57607, [](F& f, int) { PrintWithDialog(*f.m_documents.ActiveView(), f.Printer(), &f); }, kCanPrint},
        {57609, 57609, [](F& f, int) { ShowPrintPreview(*f.m_documents.ActiveView(), f.Printer(), &f); }, kCanPrint},
        {57634, 57634, [](F&, int) { EditText("copy"); }, kHasText},
        {57635, 57635, [](F&, int) { EditText("cut"); }, kHasText},
        {57637, 57637, [](F&, int) { EditText("paste"); }, kHasText},
        {57643, 57643, [](F&, int) { EditText("undo"); }, kHasText},
        {57648, 57648,
         [](F& f, int) { f.m_documents.OpenDocument(*f.m_documents.ActiveKind()); },
         [](const F& f, int) {
             // Without a document the kind is empty and equals neither, so the row's action reads
             // it only when there is one.
             const auto kind = f.m_documents.ActiveKind();
             return On(kind == DocumentKind::Job || kind == DocumentKind::Penset);
         }},
        {kArrange, kTile, kArrangeWindows, kHasDocument},
        {57664, 57664, [](F& f, int) { CAboutDlg(&f).exec(); }},
        {57665, 57665, [](F& f, int) { f.close(); }},
        {59392, 59392, [](F& f, int) { f.ShowToolbar(128, f.m_toolbars.at(128)->isHidden()); },
         [](const F& f, int) { return On(true, !f.m_toolbars.at(128)->isHidden()); }},
        {59393, 59393, [](F& f, int) { f.m_statusBar->setVisible(f.m_statusBar->isHidden()); },
         [](const F& f, int) { return On(true, !f.m_statusBar->isHidden()); }},
    };
    return kCommands;
}

// The first matching row wins, so ranges must not overlap: 32897 falls into the row 32896 to
// 32898.
const CDVMainFrame::Command* CDVMainFrame::FindCommand(int id) {
    for (const Command& command : Commands())
        if (id >= command.first && id <= command.last) return &command;
    return nullptr;
}

// The first one that knows the number decides, even when its answer is disabled. So a view can
// block a command that the table would allow.
CommandState CDVMainFrame::GetCommandState(int id) const {
    if (const IDocumentView* view = m_documents.ActiveView())
        if (const auto state = view->GetCommandState(id)) return *state;
    if (const auto brought = m_parts.commands.find(id); brought != m_parts.commands.end())
        return brought->second.state ? brought->second.state() : CommandState{};
    const Command* command = FindCommand(id);
    // A number nobody knows is disabled, unlike a row without a state function.
    return command ? command->state ? command->state(*this, id) : CommandState{} : CommandState{.enabled = false};
}

bool CDVMainFrame::RunCommand(int id) {
    // Disabled means no action of its own right now. The number is looked for on the toolbars, and
    // a button with a menu opens it at its lower left corner. The result stays false, since no
    // command ran.
    if (!GetCommandState(id).enabled) {
        // A button that only has a menu.
        for (const auto& [bar, toolbar] : m_toolbars)
            for (QAction* action : toolbar->actions())
                if (action->data().toInt() == id && action->menu())
                    action->menu()->popup(toolbar->widgetForAction(action)->mapToGlobal(
                        QPoint(0, toolbar->widgetForAction(action)->height())));
        return false;
    }
    // OnCommand is called only for a number the view has a state for. If it then returns false,
    // the search goes on with the parts and the table.
    if (IDocumentView* view = m_documents.ActiveView(); view && view->GetCommandState(id) && view->OnCommand(id)) return true;
    if (const auto brought = m_parts.commands.find(id); brought != m_parts.commands.end()) {
        brought->second.run();
        return true;
    }
    const Command* command = FindCommand(id);
    if (command) command->run(*this, id);
    return command != nullptr;
}

// Null when no job could be opened; then nothing is sent. The add-files commands, for example,
// send request 1034 with 1125.
IDocumentView* CDVMainFrame::OpenNewJob(int message) {
    IDocumentView* view = m_documents.OpenDocument(DocumentKind::Job);
    if (view) SendMessage(view->Messages(), {kJobRequest, message, 0, nullptr});
    return view;
}

void CDVMainFrame::OpenNewPrintMonitor(const std::string& queueFile) {
    IDocumentView* view = m_documents.OpenDocument(DocumentKind::PrintMonitor);
    if (!view) return;
    // The new monitor gets the same message number either way; without a queue file it carries no
    // text.
    SendMessage(view->Messages(), queueFile.empty() ? WindowMessage{kQueueOpenFile, 0, 0, nullptr}
                                                    : WindowMessage::With(kQueueOpenFile, queueFile));
}

// OpenNewPrintMonitor gives up silently without a view, so a missing document kind is reported
// here.
void CDVMainFrame::OpenQueueFile(const std::string& path) {
    if (!m_documents.CanOpen(DocumentKind::PrintMonitor)) return ShowNotAvailable(path);
    OpenNewPrintMonitor(path);
}

void CDVMainFrame::OnOpenJob() {
    std::vector<std::string> files;
    // Cancel and an empty choice both end the command. Only the first file is opened.
    if (ShowOpenFilesDialog("All Job Files (*.pjt,*.job,*.vjt) |*.pjt;*.job;*.vjt;*.pfs;||", LoadResString(138), this, files,
                            CSettingsManager().GetJobPath(), false, true) &&
        !files.empty())
        OpenFilesInNewJob(files[0]);
}

void CDVMainFrame::OnOpenPenset() {
    std::vector<std::string> files;
    if (ShowOpenFilesDialog(kPenSetFilter, LoadResString(130), this, files, CSettingsManager().GetDefaultPenPath(), false,
                            true) &&
        !files.empty())
        m_documents.OpenDocument(DocumentKind::Penset, files[0]);
}

void CDVMainFrame::OnExtractPdfPackage() {
    std::vector<std::string> files;
    std::string folder;
    // The folder is asked for only after files were chosen, and a Cancel in either dialog ends the
    // command before anything is written.
    if (!ShowOpenFilesDialog("Adobe PDF Files (*.pdf) |*.pdf;||", LoadResString(140), this, files,
                             CSettingsManager().GetLastAccessFilesPath(), true, true) ||
        files.empty() || !BrowseForFolder(folder, LoadResString(145), this))
        return;
    // Each file stands alone: a failure is shown and the next file still gets its turn. A PDF
    // without attachments passes without a message.
    for (const std::string& file : files) {
        const auto document = PdfDocument::Open(file);
        const auto written = document ? document.Value()->ExtractAttachments(folder) : document.Failure();
        if (!written)
            AskOperator(kBoxOk | kBoxError, written.Failure().text);
        else if (!written.Value().empty())
            ShowMessage(Format(LoadResString(299).c_str(), static_cast<int>(written.Value().size()), folder.c_str()));
    }
}

void CDVMainFrame::OnWindowArrangement(int command) {
    // Comes first for all three commands; kArrange has no step after it.
    m_area->ShowWindows();
    if (command == kCascade) m_area->cascadeSubWindows();
    if (command == kTile) m_area->tileSubWindows();
}

QPrinter& CDVMainFrame::Printer() {
    // Made at first use and kept, so what the user sets in the print setup also holds for later
    // printing and previews.
    if (!m_printer) {
        m_printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
        m_printer->setResolution(kPrintResolution);
    }
    return *m_printer;
}
