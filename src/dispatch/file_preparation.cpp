#include "dispatch/file_preparation.h"

Status ProcessJobFiles(CDispatchInfo&, JobFileList&, bool, const SendPreparedFile&) { return Error{"Preparing files for a printer is not available."}; }
