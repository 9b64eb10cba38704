#include "workorders/ui/online_jobs.h"

#include "app/core/operator.h"

namespace {

bool NotAvailable(const char* what) {
    AskOperator(kBoxOk | kBoxWarning, std::string(what) + " is not available.");
    return false;
}

}  // namespace

bool CVXJobManager::PromptJobAction() { return NotAvailable("The online ordering hub"); }
bool CVXJobManager::RunDownloader() { return NotAvailable("The download from the online ordering hub"); }
bool CVXJobManager::ReadJobTicket(_tagJobSettings&, JobFileList&, bool) {
    return NotAvailable("Reading tickets of the online ordering hub");
}
bool CVXJobManager::ConvertDownloadedFiles(_tagJobSettings&, JobFileList&) {
    return NotAvailable("The conversion of CPC and DjVu files");
}

bool CRaveloJobBuilder::BuildJob(JobFileList&, _tagJobSettings&) { return NotAvailable("The online order service"); }
