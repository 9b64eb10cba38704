/*
 * Puts an order's summary on disk and, as asked, shows it, prints it or adds a PDF.
 * GenerateSummaryOutput first writes the text into a private work folder and then has it placed in
 * the target folder; the steps after that work with the path the placing returned. Printing splits
 * by kind: HTML is rendered to pages, plain text goes raw to the queue. PrintWorkOrderSummary is a
 * path of its own that builds tabbed text from the job settings and hands it to the desktop or to
 * a printer.
 */
#include <QDesktopServices>
#include <QUrl>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "devices/raw_printing.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"
#include "platform/work_folder.h"
#include "workorders/job_summary.h"
#include "workorders/summary_pages.h"
#include "workorders/work_order_generator.h"

namespace {

constexpr int kTextPrintFailed = 296;

/// Sizes in points.
int PageLength(const char* name, int usual) {
    // The usual length stands in when the key can't be opened and also when the stored number is
    // zero or negative, so a page has a positive size.
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    const int stored = key.SetKey("SOFTWARE\\Dravik", false) ? key.ReadInt(name, usual) : usual;
    return stored > 0 ? stored : usual;
}

// The file at path is read only for plain text; HTML is rendered again from summary. An empty
// printer name is settled before the two ways part, so both get a real name.
Status Print(const std::string& path, const std::string& summary, bool html, const std::string& title,
             std::string printer) {
    if (printer.empty()) {
        const PicturePtr picture = SystemSpooler().Refresh();
        printer = picture->defaultPrinter;
        if (printer.empty())
            return Error{picture->failure.empty() ? "This computer has no default printer." : picture->failure};
    }
    if (html) return PrintSummaryPage(summary, title, printer, SystemSpooler());
    std::string problem;
    // Zero means success; any other number is put in brackets behind the problem's text.
    const int failed = SendFileToPrinterRaw(printer, path, path, problem);
    return failed == 0 ? Status() : Status(Error{Format("%s (%d)", problem.c_str(), failed)});
}

std::string SummaryText(const _tagJobSettings& job, const JobFileList& files) {
    // The brackets make "\t" + value a std::string first; label + "\t" would be a sum of two
    // pointers, which doesn't compile. "17" under "Order Number: " becomes "Order Number:
    // \t17\r\n".
    const auto line = [](const char* label, const std::string& value) { return label + ("\t" + value) + "\r\n"; };
    const auto indented = [](const std::string& value) { return "\t\t" + value + "\r\n"; };
    const std::string empty = "\t\r\n";
    std::string text =
        line("Order Number: ", ReadField(job.jobNumber)) + line("Order Date: ", ReadField(job.submitDate)) + empty +
        line("Ordered By: ", ReadField(job.userName)) + indented(ReadField(job.account)) +
        line("Acct Number", ReadField(job.accountShort)) + empty + line("Project Name: ", ReadField(job.projectName)) +
        line("P.O Number: ", ReadField(job.purchaseOrder)) +
        line("Reimbursable: ", job.reimbursable != 0 ? "YES" : "NO") + line("Reason: ", ReadField(job.reason)) + empty +
        line("Due Date: ", ReadField(job.dueDate)) + empty + line("Files: ", "");
    // Files that aren't enabled are left out; with none enabled the label "Files: " stands alone.
    for (const auto& file : files)
        if (file->record->enabled) text += indented(ReadField(file->record->name));
    // The notes bring no line end of their own; the tab and line end of the empty line close them.
    return text + line("Addl Info: ", "") + ReadField(job.notes) + empty;
}

// The path is copied into the task, because the caller's string may be gone when it runs. A
// failure is told there, so the caller never learns of it.
void Show(const std::string& path) {
    PostToUi([path] {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(path))))
            AskOperator(kBoxOk | kBoxError, path + "\nNo application of the desktop opens this file.");
    });
}

}  // namespace

// Returns the placed file's path, or an empty text if the work folder, the writing or the placing
// failed. A failed print or PDF is only told, and the path is still returned.
std::string CDvWorkOrderGenerator::GenerateSummaryOutput(const std::string& folder, const std::string& name, bool show,
                                                         bool print, bool pdf, const std::string& printer) {
    const auto told = [](const Status& status, const std::string& message = {}) {
        if (status) return true;
        Notice((message.empty() ? message : message + ": ") + status.Failure().text);
        return false;
    };
    MadeFolder(folder);  // the write tells
    const WorkFolder work(PrivateTempFolder(), "summary-");
    if (!told(work.made ? Status() : work.made.Failure())) return {};
    const std::string fileName = SafeComponent(name + (m_html ? ".htm" : ".txt"));
    const std::string written = JoinPath({work.made.Value(), fileName});
    if (!told(SaveWholeFile(written, GetSummary()))) return {};
    // Another order may have this number, in another queue or of another day.
    const auto placed =
        FinishedFiles::PlaceBeside(written, JoinPath({folder, fileName}), FinishedFiles::SameBytes::SameFile);
    if (!told(placed ? Status() : placed.Failure())) return {};
    const std::string& path = placed.Value();
    if (show) Show(path);
    if (print) told(Print(path, GetSummary(), m_html, name, printer), LoadResString(kTextPrintFailed));
    if (pdf) {
        // Without stored lengths the page is 792 by 1224 points, which is 11 by 17 inches.
        const int width = PageLength("TransmittalWidth", 792), height = PageLength("TransmittalLength", 1224);
        // The ending is added to the whole name, so "12.htm" gets "12.htm.pdf" and the pair stays
        // recognisable.
        told(SaveWholeFile(path + ".pdf", MakeSummaryPdf(GetSummary(), m_html, name, width, height)));
    }
    return path;
}

// The file name is fixed, so each call replaces the summary of the one before. Both failures end
// in the one message box at the bottom; the ways that succeed return before it.
void PrintWorkOrderSummary(const _tagJobSettings& settings, const JobFileList& files, bool open) {
    const std::string path = JoinPath({CSettingsManager().GetTempPath(), "wo.txt"});
    std::string problem;
    if (const Status written = SaveWholeFile(path, SummaryText(settings, files)); !written) {
        problem = written.Failure().text;
    } else if (open) {
        return Show(path);
    } else {
        const int failed = SendFileToPrinterRaw("", path, path, problem);
        if (failed == 0) return;
        if (problem.empty()) problem = "There is no printer.";
    }
    AskOperator(kBoxOk | kBoxError, LoadResString(kTextPrintFailed) + "\n" + problem);
}
