#include "dispatch/dispatch_log.h"

#include <cmath>

#include "devices/device_record.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "records/job_values.h"

namespace {

constexpr char kHeader[] =
    "\"jobname\", \"fileName\",  \"project\", \"account\", \"user\", \"userid\", \"reimbursable\", \"reason\", \"ponumber\", "
    "\"printer\", \"media\", \"copies\", \"pages\", \"width\", \"height\", \"sqft\", \"submitdate\", \"printeddate\", "
    "\"status\", \"jobtype\", \"notes\", \"phase\"\r\n";

/// What differs between the row of a job and that of a file.
struct Row {
    std::string fileName, media;
    int pages = 0;
    float width = 0, height = 0;
    double squareFeet = 0;
};

/// A break inside a field would end the row for most readers.
std::string OneLine(std::string text) {
    for (size_t at; (at = text.find_first_of("\r\n")) != std::string::npos;)
        text.replace(at, text.compare(at, 2, "\r\n") == 0 ? 2 : 1, " ");
    return text;
}

std::string First(std::string text, std::string other) { return text.empty() ? std::move(other) : std::move(text); }

std::string RowText(const CDispatchInfo& item, const Row& row, const std::string& now, bool success) {
    const _tagJobSettings& job = item.settings;
    const std::string fields[] = {
        First(ReadField(job.jobName), ReadField(job.jobNumber)),
        row.fileName,
        ReadField(job.projectName),
        ReadField(job.account),
        ReadField(job.userName),
        ReadField(job.windowsUserName),
        First(ReadField(job.billingCode), job.reimbursable ? "Reimbursable" : "Non-Reimbursable"),
        ReadField(job.reason),
        ReadField(job.purchaseOrder),
        item.device ? item.device->DeviceName : "",
        row.media,
        std::to_string(job.copies),
        std::to_string(row.pages),
        Format("%.2f", row.width),
        Format("%.2f", row.height),
        Format("%.2f", row.squareFeet),
        First(ReadField(job.submitDate), now),
        now,
        std::to_string(success ? kJobPrinted : kJobError),
        item.kind == kDispatchToFile ? "RIP" : "PRINT",
        ReadField(job.notes),
        ReadField(job.phaseName),
    };
    std::string text;
    for (const std::string& field : fields) text += (text.empty() ? "\"" : ", \"") + OneLine(field) + "\"";
    return text + "\r\n";
}

Row FileRow(const _tagJobFileInfo& record) {
    const std::string size = ReadField(record.paperSize);
    std::string folder = ReadField(record.sourceFolder);
    AddBackslash(folder);
    return {folder + ReadField(record.sourceName), GetMediaName(record.media), record.copies, GetSizeWidth(size),
            GetSizeHeight(size)};
}

}  // namespace

bool IsCounted(const _tagJobFileInfo& record) { return record.enabled && record.fileType != kFileOffice; }

bool IsCoverSheet(const CDispatchInfo& item, const _tagJobFileInfo& record) {
    return !item.coverSheet.empty() && ReadField(record.fileId) == item.coverSheet;
}

Status WriteDispatchLog(const CDispatchInfo& item, bool success) {
    if (item.files.empty() || !(item.options & kDispatchEnableJobLogging)) return {};
    const bool byFile = (item.options & kDispatchLogFileLevel) != 0;
    const std::tm time = LocalTimeNow();
    const std::string now = FormatTime(time, DateTimeFormat());

    std::string rows;
    const auto first =
        std::ranges::find_if(item.files, [&item](const auto& file) { return !IsCoverSheet(item, *file->record); });
    if (first == item.files.end()) return {};
    Row job = FileRow(*(*first)->record);
    job.fileName.clear();
    job.pages = 0;
    for (const auto& file : item.files) {
        if (!IsCounted(*file->record) || IsCoverSheet(item, *file->record)) continue;
        Row row = FileRow(*file->record);
        const double area = double{row.width} * row.height / 144 * row.pages;
        job.pages += row.pages;
        job.squareFeet += std::ceil(area);
        row.squareFeet = std::ceil(area * item.settings.copies);
        if (byFile) rows += RowText(item, row, now, success);
    }
    job.squareFeet *= item.settings.copies;
    if (!byFile) rows = RowText(item, job, now, success);

    std::string folder;
    GetLogsFolder(folder);
    const bool daily = (item.options & kDispatchDailyLogFile) != 0;
    const std::string path = JoinPath({folder, FormatTime(time, daily ? "%d-%m-%y" : "%m-%y") + ".csv"});
    Status written = AppendToFile(path, rows, kHeader);
    if (!written) TraceLog("\nPRINTLOGDATA:= %s\n", rows.c_str());
    return written;
}
