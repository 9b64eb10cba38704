#pragma once

#include <string>

#include "platform/result.h"

class QTextDocument;

/// The summary as it is shown on paper.
void FillSummaryDocument(QTextDocument& document, const std::string& text, bool html);
/// Prints the pages; an empty printer name means the user's own printer.
Status PrintSummaryPages(const std::string& html, const std::string& title, const std::string& printer);
