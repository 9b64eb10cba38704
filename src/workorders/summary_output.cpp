#include <QDesktopServices>
#include <QUrl>

#include "Include/LogFile.h"
#include "app/core/operator.h"
#include "app/core/strings.h"
#include "devices/raw_printing.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"
#include "workorders/summary_pages.h"
#include "workorders/work_order_generator.h"

namespace {

constexpr int kTextPrintFailed = 296;
constexpr int kBoxMilliseconds = 10000;

/// Sizes in points.
int PageLength(const char* name, int usual) {
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    const int stored = key.SetKey("SOFTWARE\\Dravik", false) ? key.ReadInt(name, usual) : usual;
    return stored > 0 ? stored : usual;
}

Status Print(const std::string& path, const std::string& summary, bool html, const std::string& title, std::string printer) {
    if (printer.empty()) printer = SystemSpooler().Refresh()->defaultPrinter;
    if (html) return PrintSummaryPage(summary, title, printer, SystemSpooler());
    std::string problem;
    const int failed = SendFileToPrinterRaw(printer, path, path, problem);
    return failed == 0 ? Status() : Status(Error{Format("%s (%d)", problem.c_str(), failed)});
}

void Show(const std::string& path) {
    PostToUi([path] {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path))))
            AskOperator(kBoxOk | kBoxError, path + "\nNo application of the desktop opens this file.");
    });
}

}  // namespace

std::string CDvWorkOrderGenerator::GenerateSummaryOutput(const std::string& folder, const std::string& name, bool show,
                                                         bool print, bool pdf, const std::string& printer) {
    const auto told = [](const Status& status, const std::string& message = {}) {
        if (status) return true;
        TraceLog("%s", status.Failure().text.c_str());
        TimedMessageBox(kBoxOk | kBoxError, message.empty() ? status.Failure().text : message + "\n" + status.Failure().text,
                        "Dravik", kBoxMilliseconds);
        return false;
    };
    MadeFolder(folder);  // the write tells
    const std::string path = JoinPath({folder, SafeComponent(name + (m_html ? ".htm" : ".txt"))});
    if (!told(SaveWholeFile(path, GetSummary()))) return {};
    if (show) Show(path);
    if (print) told(Print(path, GetSummary(), m_html, name, printer), LoadResString(kTextPrintFailed));
    if (pdf) {
        const int width = PageLength("TransmittalWidth", 792), height = PageLength("TransmittalLength", 1224);
        told(SaveWholeFile(path + ".pdf", MakeSummaryPdf(GetSummary(), m_html, name, width, height)));
    }
    return path;
}
