/*
 * Builds header lists and server addresses for libcurl and picks its certificate file.
 */
#include "kits/curl_parts.h"

#include <cstdlib>
#include <string_view>

#include "platform/text.h"

void AddLine(CurlLines& lines, const std::string& line) {
    // Appending returns the head of the same list, so the old pointer is let go without being
    // freed.
    curl_slist* longer = curl_slist_append(lines.get(), line.c_str());
    (void)lines.release();
    lines.reset(longer);
}

bool HasLineBreak(const std::string& text) {
    // The length is given because the NUL would otherwise end the literal.
    return text.find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos;
}

std::string ServerUrl(const std::string& scheme, const std::string& entered) {
    const std::string start = scheme + "://";
    std::string name = TrimBlanks(entered);
    if (SameNoCase(name.substr(0, start.size()), start)) name.erase(0, start.size());
    while (name.ends_with('/')) name.pop_back();
    if (name.empty() || name.find_first_of("/\\@?#") != std::string::npos || HasLineBreak(name)) return {};
    return start + name + "/";
}

void TrustCertificates(CURL* curl) {
    const char* file = std::getenv("SSL_CERT_FILE");
    if (file && *file) curl_easy_setopt(curl, CURLOPT_CAINFO, file);
}
