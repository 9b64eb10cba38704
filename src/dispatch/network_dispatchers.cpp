#include <algorithm>

#include "devices/device_record.h"
#include "dispatch/device_tickets.h"
#include "dispatch/family_dispatchers.h"
#include "dispatch/printer_job.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/single_pages.h"
#include "platform/text.h"

// Printers that take their jobs over a connection of their own.

namespace {

constexpr int kXeroxPort = 2000;

/// For printers that know no copies: every print is a job.
std::vector<PrintRun> SinglePrints(const CDispatchInfo& item) {
    std::vector<PrintRun> prints;
    for (const PrintRun& run : PlanRuns(item))
        prints.insert(prints.end(), static_cast<size_t>(run.copies), {run.file, 1});
    return prints;
}

/// For messages: from 1, or 0 for a whole file.
int PageOf(const PrintRun& run) {
    const _tagJobFileInfo& record = *run.file->record;
    return IsSinglePage(record) ? record.page + 1 : 0;
}

Status SendPlainFiles(const CDispatchInfo& item) {
    return SendRuns(item, SinglePrints(item), [&](const PrintRun& run, const std::string& name) {
        PrinterJob job;
        job.AddFile(GetFilePath(*run.file->record));
        return job.Send(item, name, 0, PageOf(run));
    });
}

Status SendWithPjl(const CDispatchInfo& item, int streamPort) {
    return SendRuns(item, PlanRuns(item), [&](const PrintRun& run, const std::string& name) {
        return FramedByPjl(item, run).Send(item, name, streamPort, PageOf(run));
    });
}

/// The ticket counts the copies and tells the files apart.
Status SendWithOjt(CDispatchInfo& item, const JobTicketContext& context) {
    std::vector<std::string> texts;
    COjtJobTicket().WriteTicket(item.settings, item.files, context, texts);
    PrinterJob job;
    job.AddText(texts.at(0) + "\r\n*OceJobData\r\n");
    for (const auto& file : item.files) job.AddFile(GetFilePath(*file->record));
    std::string name = ReadField(item.settings.jobName);
    if (name.empty()) name = ReadField(item.files.front()->record->sourceName);
    item.ReportStatus("Sending " + name);
    return job.Send(item, name);
}

/// A ticket and a job for each file; the ticket knows no copies of a single file.
Status SendWithRcf(CDispatchInfo& item, const JobTicketContext& context) {
    JobFileList files;
    for (const auto& file : item.files)
        for (int copy = 0; copy < std::max<int>(file->record->copies, 1); ++copy)
            files.push_back(std::make_unique<CJobFileDef>(*file));
    std::vector<std::string> texts;
    CRcfJobTicket().WriteTicket(item.settings, files, context, texts);
    std::vector<PrintRun> runs;
    for (const auto& file : files) runs.push_back({file.get(), 1});
    size_t next = 0;
    return SendRuns(item, runs, [&](const PrintRun& run, const std::string& name) {
        PrinterJob job;
        job.AddText(texts.at(next++));
        job.AddFile(GetFilePath(*run.file->record));
        return job.Send(item, name, 0, PageOf(run));
    });
}

}  // namespace

bool CGenericDispatcher::Dispatch() { return Finish(SendPlainFiles(m_item)); }
bool CHPPageWideDispatcher::Dispatch() { return Finish(SendPlainFiles(m_item)); }
bool CHPDispatcher::Dispatch() { return Finish(SendWithPjl(m_item, 0)); }

bool CXEROXDispatcher::Dispatch() {
    m_item.settings.dispatchPrinterType = kPrinterXerox;
    return Finish(SendWithPjl(m_item, kXeroxPort));
}

bool COCEDispatcher::Dispatch() {
    if (m_item.settings.outputTray != 0) m_item.settings.stacker = 1;
    m_item.settings.adjustments = 0;  // they are in the files
    JobTicketContext context;
    if (!m_item.jobPath.empty()) context.folder = FolderOfFile(m_item.jobPath);
    return Finish(m_item.device->JobSubmitHeaders == kRcfTickets ? SendWithRcf(m_item, context)
                                                                 : SendWithOjt(m_item, context));
}
