/*
 * Answers a request for an online project with a warning and false, leaving both arguments
 * untouched.
 */
#include "workorders/ui/online_jobs.h"

#include "app/core/operator.h"

namespace {

bool NotAvailable(const char* what) {
    AskOperator(kBoxOk | kBoxWarning, std::string(what) + " is not available.");
    return false;
}

}  // namespace

bool CRaveloJobBuilder::BuildJob(JobFileList&, _tagJobSettings&) { return NotAvailable("The online order service"); }
