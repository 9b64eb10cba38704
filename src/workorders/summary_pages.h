#pragma once

#include <string>

#include "platform/print/spooler.h"

/// The summary as a PDF file; the page's size in points.
std::string MakeSummaryPdf(const std::string& summary, bool html, const std::string& title, double width,
                           double height);
/// Prints it on the printer's usual paper.
Status PrintSummaryPage(const std::string& html, const std::string& title, const std::string& printer,
                        Spooler& spooler);
