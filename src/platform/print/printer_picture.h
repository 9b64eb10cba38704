#pragma once

#include "platform/print/print_server.h"
#include "platform/print/spooler.h"

Result<PrinterPicture> AskForPrinters(PrintServer& server);
/// Unfinished ones, of one printer or (empty) of all.
Result<std::vector<SpoolJob>> AskForJobs(PrintServer& server, const std::string& printer);
Result<SpoolJob> AskForJob(PrintServer& server, int id);
