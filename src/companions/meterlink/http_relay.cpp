/*
 * Sends a client's request on to the web server named in the settings and collects what comes
 * back. Relay copies the client's headers except those that concern a single connection, sends the
 * request, and sends it again for redirects that stay on the same server. The body of the answer
 * is written to a BodyFile piece by piece during the transfer, while its headers are gathered as
 * whole lines that the caller can send on unchanged.
 */
#include "companions/meterlink/http_relay.h"

#include <QUrl>
#include <algorithm>

#include "companions/meterlink/http_input.h"
#include "companions/meterlink/settings.h"
#include "kits/http.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace {

/// What each of the two connections settles for itself.
bool IsOfConnection(const std::string& name) {
    // Content-Encoding and Content-Length are here because the body is requested unpacked: the
    // server's values would no longer describe what is sent on. Host is set by Relay itself.
    static constexpr const char* kNames[] = {"Connection",
                                             "Keep-Alive",
                                             "Proxy-Connection",
                                             "Proxy-Authenticate",
                                             "Proxy-Authorization",
                                             "TE",
                                             "Trailer",
                                             "Transfer-Encoding",
                                             "Upgrade",
                                             "Expect",
                                             "Host",
                                             "Content-Length",
                                             "Content-Encoding",
                                             "Accept-Encoding"};
    return std::ranges::any_of(kNames, [&](const char* known) { return SameNoCase(name, known); });
}

template <class Visit>
void ForEachLine(const std::string& headers, Visit visit) {
    // The min turns "not found" into the end of the text, so a last line without a line break is
    // still visited; at then lies past the end and the loop stops.
    for (size_t at = 0; at < headers.size();) {
        const size_t end = std::min(headers.find('\n', at), headers.size());
        std::string line = headers.substr(at, end - at);
        if (line.ends_with('\r')) line.pop_back();
        if (const size_t colon = line.find(':'); colon != std::string::npos)
            visit(line, TrimBlanks(line.substr(0, colon)), TrimBlanks(line.substr(colon + 1)));
        at = end + 1;
    }
}

/// Goes where the answer points to, as long as that is the same server. False: the answer is for the client, who finds
/// out himself where else he may go.
bool FollowRedirect(HttpRequest& request, const HttpAnswer& answer) {
    constexpr int kSeeOther = 303, kRedirects[] = {301, 302, kSeeOther, 307, 308};
    const QString location = QString::fromStdString(FindHeader(answer.headers, "Location"));
    if (std::ranges::find(kRedirects, answer.status) == std::end(kRedirects) || location.isEmpty()) return false;
    const QUrl from(QString::fromStdString(request.url)), to = from.resolved(QUrl(location));
    const int usual = from.scheme() == "https" ? 443 : 80;
    if (!to.isValid() || to.scheme() != from.scheme() || to.host() != from.host() || to.port(usual) != from.port(usual))
        return false;
    request.url = to.toEncoded(QUrl::RemoveFragment).toStdString();
    // 303 turns any method into GET, 301 and 302 only POST; 307 and 308 repeat the request with
    // its method and body.
    if (answer.status == kSeeOther || (answer.status < kSeeOther && request.method == "POST")) {
        request.method = "GET";
        request.bodyFile.clear();
    }
    return true;
}

}  // namespace

HeaderMap ParseHeaderBlock(const std::string& headers) {
    HeaderMap map;
    ForEachLine(headers, [&](const std::string&, const std::string& name, const std::string& value) {
        // Removing the earlier entry, whatever its case, makes the last one count: "A: 1" followed
        // by "a: 2" leaves only "a: 2".
        std::erase_if(map, [&](const auto& entry) { return SameNoCase(entry.first, name); });
        map.emplace_back(name, value);
    });
    return map;
}

HttpRelay::HttpRelay() {
    const IniText settings = ReadIniText(MeterSettingsFile());
    m_server = settings.Get("HTTP", "server", "localhost");
    m_port = settings.Get("HTTP", "port");
    m_secure = ToInt(settings.Get("HTTP", "ssl")) == 1;
}

std::string HttpRelay::BuildRelayUrl(const std::string& path) const {
    return (m_secure ? "https://" : "http://") + m_server + (m_port.empty() ? "" : ":" + m_port) + "/" + path;
}

Result<RelayAnswer> HttpRelay::Relay(const std::string& method, const std::string& path, const std::string& headers,
                                     BodyFile& body, const ConnectionServer::StopTest& stopped) const {
    RelayAnswer answer;
    HttpRequest request{.method = method,
                        .url = BuildRelayUrl(path),
                        .headers = {{"Host", m_server}},
                        .bodyFile = body.Path(),
                        .unpack = true,
                        .followRedirects = false};
    for (const auto& [name, value] : ParseHeaderBlock(headers))
        if (!name.empty() && !value.empty() && !IsOfConnection(name)) request.headers.emplace_back(name, value);
    request.onBody = [&](std::string_view piece) { return answer.body.Write(piece); };
    request.onReceive = [&](uint64_t, uint64_t) { return !stopped(); };

    constexpr int kMostRedirects = 10;
    auto received = SendHttp(request);
    // At most ten further requests follow the first. If the last answer is a redirect too, it goes
    // to the client as it is.
    for (int i = 0; i < kMostRedirects && received && FollowRedirect(request, received.Value()); ++i) {
        // onBody writes to the same answer each time, so without this the redirect's own body
        // would stand before the final one.
        answer.body = {};
        received = SendHttp(request);
    }
    if (!received) return received.Failure();
    answer.status = received.Value().status;
    // Works on the lines and not on a HeaderMap, so that repeated names such as Set-Cookie all
    // stay.
    ForEachLine(received.Value().headers, [&](const std::string& line, const std::string& name, const std::string&) {
        if (!IsOfConnection(name)) answer.headers += line + "\r\n";
    });
    return answer;
}
