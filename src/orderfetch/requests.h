#pragma once

#include <ctime>
#include <string>
#include <string_view>

#include "orderfetch/package_file.h"

// What the order servers are asked and told.

/// The stream cipher RC4, which is its own inverse. Without a key the bytes stay as they are.
std::string Rc4Transform(std::string_view bytes, std::string_view key);
/// The download id of a package in clear; empty when it isn't what the servers write.
std::string DecipherDownloadId(std::string_view hexDigits);
/// Good for one day, by the UTC date.
std::string MakeDownloadToken(const std::string& plainDownloadId, const std::tm& utc);
/// A blank as "+", every byte but letters and digits as "%XX".
std::string UrlFormEncode(std::string_view text);

/// How an order ended, as a report says it.
enum ReportOutcome { kReportPartly = 2, kReportNothing = 4, kReportComplete = 5 };
ReportOutcome OutcomeOf(const DocumentList& documents);
std::string MakeStatusReport(const DocumentList& documents, ReportOutcome outcome);
/// The status of the answer, 0 when there was none.
int PostStatusReport(const std::string& url, const std::string& report);

/// Only such addresses are opened; a package could name anything.
bool IsWebAddress(std::string_view url);
