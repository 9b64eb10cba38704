/*
 * Runs the downloader from its command line to its exit code. Run loads the first package, makes
 * the window and enters the event loop; further packages come through the instance link to
 * OnHandedOver, which passes them to the window. Both ways note packages to be deleted in m_read,
 * and Run removes those files after the loop, provided that the order is complete.
 */
#include "companions/orderfetch/application.h"

#include <QApplication>
#include <cstdio>

#include "companions/orderfetch/questions.h"
#include "companions/orderfetch/queue_window.h"
#include "companions/orderfetch/start_sheet.h"
#include "companions/orderfetch/trouble_dialog.h"
#include "orderfetch/preferences.h"
#include "orderfetch/requests.h"
#include "platform/instance_link.h"
#include "platform/messages.h"
#include "windows/controls/house_style.h"

namespace {
constexpr char kInstance[] = "orderfetch";
constexpr uint32_t kTakeAndDelete = 100, kTakeAndKeep = 101;  // a further package, handed over by its path
}  // namespace

// The log and the operator windows are members that other code reaches through these installed
// pointers, so the destructor has to withdraw them.
CDnldApp::CDnldApp() : m_package(ChooseDestinationInSheet) {
    SetApplicationLog(&m_log);
    InstallOperatorWindows(&m_operatorWindows);
}

// The window goes first, while the log and the operator windows it may use are still installed.
CDnldApp::~CDnldApp() {
    m_window.reset();
    InstallOperatorWindows(nullptr);
    SetApplicationLog(nullptr);
}

// The application name is set before the package loads, because a message about a failed load
// already shows it.
int CDnldApp::Run(const DownloadCommandLine& line) {
    QApplication::setWindowIcon(HouseIcon("download"));
    QApplication::setQuitOnLastWindowClosed(false);  // it may be hidden
    QApplication::setApplicationName(line.orderService ? "Ravelo Digital Downloader" : "Vexmoor Digital Downloader");
    LogDownloadsTo(CRegPrefs::Read("DebugFile").value_or(""));
    m_package.automatic = line.automatic;
    if (!line.package.empty() && !Load(line)) return EXIT_FAILURE;
    m_window = std::make_unique<CDnldDlg>(m_package);
    m_operatorWindows.TellNoticesIn(m_window->Notices());
    // Who started the program may have a window of its own for the progress.
    if (qEnvironmentVariableIsSet("ORDERFETCH_MINIMIZED")) m_window->showMinimized();
    else m_window->show();
    // Posted, so that the first document starts when the event loop runs and the window is there.
    PostToUi([this] { m_window->Refill(); });
    // Without it, as when another one runs, nothing can be handed over to this one.
    const auto link = InstanceLink::Own(
        kInstance, [this](uint32_t number, std::string_view path) { return OnHandedOver(number, path); });
    const int exitCode = QApplication::exec();
    m_window->hide();  // a transfer that was stopped may need a moment to end
    std::error_code error;
    // A file whose time differs from the one noted at loading was written anew since then, and is
    // kept.
    if (m_window->HasEnded() && m_package.IsComplete())
        for (const ReadPackage& package : m_read)
            if (std::filesystem::last_write_time(package.path, error) == package.time && !error)
                std::filesystem::remove(package.path, error);
    return exitCode;
}

// The options go into the package before it loads. On false, Run ends with a failure code before a
// window is made.
bool CDnldApp::Load(const DownloadCommandLine& line) {
    m_package.source = line.orderService ? OrderSource::OrderService : OrderSource::OrderingHub;
    m_package.subfolders = line.subfolders;
    m_package.replace = line.replace;
    m_package.destination = line.destination;
    DocumentList refused;
    const Status loaded = m_package.Load(line.package, &refused);
    if (loaded) {
        if (!line.keepPackage) DeleteAtEnd(line.package);
        return true;
    }
    // A failure without a text is not shown, yet it still counts as a failure.
    if (const std::string cause = loaded.Failure().text; !cause.empty()) {
        TraceLog("%s", cause.c_str());
        if (line.automatic) std::fprintf(stderr, "%s\n", cause.c_str());
        else AskDownloads(kBoxOk | kBoxError, "Unable to load file \"" + line.package + "\"\n" + cause);
    }
    // The order service is told about refused documents here, since no window will exist to report
    // on them.
    if (line.orderService && !line.automatic && !refused.empty())
        PostStatusReport(refused.front()->callbackUrl, MakeStatusReport(refused, kReportNothing));
    return false;
}

// Notes the time along with the path, for the comparison in Run. The path is made absolute, so a
// later change of the working directory does no harm. Without a readable time the file is not
// noted, and so not deleted.
void CDnldApp::DeleteAtEnd(const std::string& path) {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    if (!error) m_read.push_back({std::filesystem::absolute(path, error).string(), time});
}

// Returns 1 for a package taken on and 0 for an unknown number. The path ends at the first zero
// byte, or with the bytes if there is none, and is copied because the posted call runs after this
// one returned.
int64_t CDnldApp::OnHandedOver(uint32_t number, std::string_view bytes) {
    if (number != kTakeAndDelete && number != kTakeAndKeep) return 0;
    // The sender waits for the answer, not for the questions that loading may ask.
    PostToUi([this, path = std::string(bytes.substr(0, bytes.find('\0'))), number] {
        // The window calls this back after a successful load, so a package that fails to load is
        // kept.
        m_window->TakePackage(path, [this, path, number] {
            if (number == kTakeAndDelete) DeleteAtEnd(path);
        });
    });
    return 1;
}
