#pragma once

#include <curl/curl.h>

#include <memory>
#include <string>

// What the clients of all protocols share.

using CurlLines = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;
void AddLine(CurlLines& lines, const std::string& line);

/// In a command or a header a line break would begin another one.
bool HasLineBreak(const std::string& text);

/// "ftp://host:port/" for a server as the operator entered it; empty when it is none.
std::string ServerUrl(const std::string& scheme, const std::string& entered);

/// Trusted is whom the system trusts or, as in other programs, the file that SSL_CERT_FILE names.
void TrustCertificates(CURL* curl);
