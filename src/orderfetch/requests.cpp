#include "orderfetch/requests.h"

#include <algorithm>
#include <charconv>
#include <numeric>

#include "core/settings.h"
#include "kits/http.h"
#include "platform/text.h"

namespace {

/// For sites that never set the key they share with their servers.
constexpr char kUsualDownloadKey[] = "order-package-key-1";

std::string DownloadKey() {
    const std::string key = CSettingsManager().GetOrderDownloadKey();
    return key.empty() ? kUsualDownloadKey : key;
}

std::string ToHex(std::string_view bytes) {
    std::string hex;
    for (const char c : bytes) hex += Format("%02X", static_cast<unsigned char>(c));
    return hex;
}

/// Up to the first pair that is none.
std::string FromHex(std::string_view digits) {
    std::string bytes;
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        unsigned char value = 0;
        if (std::from_chars(digits.data(), digits.data() + 2, value, 16).ptr != digits.data() + 2) break;
        bytes += static_cast<char>(value);
    }
    return bytes;
}

std::tm UtcNow() {
    const std::time_t now = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&now, &utc);
    return utc;
}

/// One attribute with the blank before it; the value is escaped.
std::string Attribute(const char* name, const std::string& value) {
    return std::string(" ") + name + "=\"" + EscapeXml(value) + "\"";
}

}  // namespace

std::string Rc4Transform(std::string_view bytes, std::string_view key) {
    std::string out(bytes);
    if (key.empty()) return out;
    uint8_t state[256];
    std::iota(std::begin(state), std::end(state), uint8_t{0});
    for (size_t i = 0, j = 0; i < 256; ++i) {
        j = (j + state[i] + static_cast<uint8_t>(key[i % key.size()])) % 256;
        std::swap(state[i], state[j]);
    }
    uint8_t i = 0, j = 0;
    for (char& c : out) {
        j = static_cast<uint8_t>(j + state[++i]);
        std::swap(state[i], state[j]);
        c = static_cast<char>(c ^ state[static_cast<uint8_t>(state[i] + state[j])]);
    }
    return out;
}

std::string DecipherDownloadId(std::string_view hexDigits) {
    const std::string plain = Rc4Transform(FromHex(hexDigits), DownloadKey());
    return plain.substr(0, plain.find('\0'));
}

std::string MakeDownloadToken(const std::string& plainDownloadId, const std::tm& utc) {
    const std::string date = Format("%02d%02d%02d", utc.tm_mon + 1, utc.tm_mday, utc.tm_year - 100);
    return ToHex(Rc4Transform(date + plainDownloadId, DownloadKey()));
}

std::string UrlFormEncode(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        const bool plain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        if (c == ' ') encoded += '+';
        else encoded += plain ? std::string(1, c) : "%" + ToHex({&c, 1});
    }
    return encoded;
}

std::string CDnldDoc::GetDownloadUrl(OrderSource source) const {
    const std::string token = MakeDownloadToken(plainDownloadId, UtcNow());
    if (source == OrderSource::OrderingHub)
        return urlBase + "?sessionid=" + UrlFormEncode(sessionId) + "&downloadid=" + token +
               "&projectid=" + UrlFormEncode(projectKey) + "&sheetid=" + UrlFormEncode(sheetId);
    const std::string request = "<ravelo" + Attribute("packageid", "12345") + Attribute("downloadid", token) +
                                Attribute("sessionid", sessionId) + Attribute("service", "15") + "><project" +
                                Attribute("name", projectName) + Attribute("projectkey", projectKey) +
                                Attribute("expiration", "24") + " /><sheet" + Attribute("id", "1") +
                                Attribute("sheetid", sheetId) + Attribute("name", name) + Attribute("path", path) +
                                Attribute("issue", "Issue1") + Attribute("discipline", "Architectural") +
                                Attribute("date", "12/20/2004 15:34:40") + Attribute("size", std::to_string(size)) +
                                Attribute("local", "0") + " /></ravelo>";
    return urlBase + "?svc=15&param=" + UrlFormEncode(request);
}

ReportOutcome OutcomeOf(const DocumentList& documents) {
    const auto complete = static_cast<size_t>(
        std::ranges::count(documents, kDocumentComplete, [](const auto& document) { return document->state; }));
    return complete == documents.size() ? kReportComplete : complete > 0 ? kReportPartly : kReportNothing;
}

std::string MakeStatusReport(const DocumentList& documents, ReportOutcome outcome) {
    const CDnldDoc& first = *documents.front();
    const auto [status, message] = outcome == kReportComplete ? std::pair("1", "")
                                   : outcome == kReportPartly ? std::pair("3", "Partially Successfull")
                                                              : std::pair("2", "Unknown Error");
    std::string report = "<ravelo" + Attribute("packageid", first.packageId) +
                         Attribute("downloadid", first.plainDownloadId) + Attribute("sessionid", first.sessionId) +
                         Attribute("service", "15") + Attribute("status", status) + Attribute("errmessage", message) +
                         "><project />";
    for (const auto& document : documents)
        report += "<sheet" + Attribute("sheetid", document->sheetId) +
                  Attribute("status", document->state == kDocumentComplete ? "1" : "2") +
                  Attribute("errormessage", "") + " />";
    return report + "</ravelo>";
}

int PostStatusReport(const std::string& url, const std::string& report) {
    using namespace std::chrono_literals;
    const auto answer =
        SendHttp({.method = "POST", .url = url, .body = report, .connectTime = 10s, .silenceTime = 30s});
    return answer ? answer.Value().status : 0;
}

bool IsWebAddress(std::string_view url) {
    const std::string start = FoldCase(url.substr(0, 8));
    return start.starts_with("http://") || start == "https://";
}
