#pragma once

#include <optional>
#include <string>

#include "platform/print/spooler.h"
#include "records/job_tree.h"

/// Asks which printer. Nothing when the operator cancelled; empty when there is none.
std::optional<std::string> ChoosePrinter(Spooler& spooler = SystemSpooler());

/// Sends a print file unchanged to a printer; with an empty name the operator chooses one. 0: sent, or the operator did
/// not want to. Else nothing is printed: -1 there is no printer to choose, 9 it could not be opened, 1 or 2 it refused
/// the document, 3 or 4 the file can't be read, 5 or 6 it could not be sent, 8 the printer did not take it in the end.
int SendFileToPrinterRaw(const std::string& printerName, const std::string& documentName, const std::string& path,
                         std::string& errorText, Spooler& spooler = SystemSpooler());
