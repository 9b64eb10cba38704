#include "dispatch/job_archive_dispatcher.h"

bool CJobArchiveDispatcher::Dispatch() {
    SetMessage("Archiving a job is not available.");
    return false;
}
