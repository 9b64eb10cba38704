/*
 * Reads one request from a connection, chooses by method and path who answers it, and sends the
 * answer. Run takes the request line and hands GET and POST to Answer, which sends the meter
 * counts at once or first reads headers and body and then turns to the simulator's settings or to
 * HttpRelay. Line, headers and body come from the same m_input and must be read in this order.
 * Each phase puts its own stop test on the socket, which limits how long a client can hold the
 * connection.
 */
#include "companions/meterlink/http_request_handler.h"

#include <algorithm>
#include <vector>

#include "companions/meterlink/http_relay.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace {

using namespace std::chrono_literals;

constexpr auto kTimeToAsk = 60s;     // for the request line with its headers
constexpr auto kTimeToAnswer = 3600s;  // for the rest of the request and the answer: ends only what has no end
constexpr auto kPatience = 60s;        // with a body that comes slower than this
constexpr double kLeastSpeed = 1000;   // bytes a second
constexpr auto kTimeToListen = 30s;  // for the end of the answer
constexpr char kUnknown[] = "Command Not Reconized\r\n";
constexpr char kBegin[] = "HTTP/1.1 200 OK\r\nServer: Microsoft-IIS/5.0\r\nMIME-verion: 1.0\r\n";
constexpr size_t kLongestRequest = 10239, kLongestMethod = 30;

/// The first of these that occurs in the word; empty when none does.
std::string KnownMethod(const std::string& word) {
    std::string upper = word;
    // Changes only a to z, so the result doesn't depend on the locale. The search below looks
    // inside the word, not just for an equal one.
    std::ranges::transform(upper, upper.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    for (const char* known : {"GET", "HEAD", "POST", "PUT", "PLACE", "DELETE"})
        if (upper.find(known) != std::string::npos) return known;
    return {};
}

/// Without the query and the slashes around it; nothing when the target holds no path at all.
std::optional<std::string> PathOf(const std::string& target) {
    std::vector<std::string> parts;
    // "/a/b/?x=1" gives "a/b". "/" gives an empty path, which differs from nullopt: it is still
    // answered.
    if (SplitString(target, "?", parts) == 0 || parts.empty()) return std::nullopt;
    const size_t begin = parts[0].find_first_not_of('/');
    return begin == std::string::npos ? "" : parts[0].substr(begin, parts[0].find_last_not_of('/') - begin + 1);
}

std::string CommonLines() {
    const std::tm now = LocalTimeNow();
    // Hours run from 12 to 11: 0:05:09 is written as 12:05:09 AM and 13:05:09 as 1:05:09 PM.
    return Format("Last-modified:%d/%d/%d %d:%02d:%02d %s\r\nCache-control: private\r\n", now.tm_mon + 1, now.tm_mday,
                  now.tm_year + 1900, now.tm_hour % 12 == 0 ? 12 : now.tm_hour % 12, now.tm_min, now.tm_sec,
                  now.tm_hour < 12 ? "AM" : "PM");
}

struct SimulatorReply {
    std::string text, type;
    bool isFile = false;
};

/// Empty when no row fits.
SimulatorReply SimulatorReplyLookup(const std::string& path) {
    const IniText settings = ReadIniText(MeterSettingsFile());
    // Rows are numbered from 1 without gaps, as "verb-1", "reply-1", "type-1" and "out-1"; the
    // first missing verb ends the search, and rows behind it are not reached.
    for (int row = 1;; ++row) {
        const auto read = [&](const char* key) { return settings.Get("HTTP", key + std::to_string(row)); };
        const std::string verb = read("verb-");
        if (verb.empty()) return {};
        if (SameNoCase(verb, path)) return {read("reply-"), read("type-"), ToInt(read("out-")) == 1};
    }
}

}  // namespace

ConnectionServer::StopTest MeterHttpRequestHandler::Within(std::chrono::seconds time) const {
    // The end is fixed when the test is made, not when it is asked. The test keeps a pointer to
    // this handler and must not be used after it is gone.
    return [this, end = std::chrono::steady_clock::now() + time] {
        return m_stopped() || std::chrono::steady_clock::now() > end;
    };
}

void MeterHttpRequestHandler::Run() {
    m_socket.SetStopTest(Within(kTimeToAsk));
    const auto line = m_input.ReadLine(kLongestRequest);
    if (!line) return;
    std::vector<std::string> words;
    SplitString(*line, " ", words);
    // An overlong word counts as an unknown method and gets the same reply as one.
    const std::string method = words.empty() || words[0].size() > kLongestMethod ? "" : KnownMethod(words[0]);
    if (method.empty()) {
        m_socket.Send(kUnknown);
    } else if (method == "GET" || method == "POST") {
        const auto path = words.size() > 1 ? PathOf(words[1]) : std::nullopt;
        if (!path) return;
        Answer(method, *path);
    } else {
        // HEAD, PUT, PLACE and DELETE are recognized, but end here without a reply.
        return;
    }
    // The earlier deadline may be nearly used up by now, so the closing gets time of its own.
    m_socket.SetStopTest(Within(kTimeToListen));
    m_socket.Finish();
}

void MeterHttpRequestHandler::Answer(const std::string& method, const std::string& path) {
    const bool isGet = method == "GET";
    // Answered before the headers are read, as nothing in them matters here. A POST to this path
    // ends without a reply.
    if (!m_kind.simulator && SameNoCase(path, "GetCounters")) {
        if (isGet) SendXml("\r\n" + m_kind.readCounters() + "\r\n", "");
        return;
    }
    if (!m_kind.simulator && (SameNoCase(path, "GetSdsCounterFile") || SameNoCase(path, "GetSdsUICounterFile"))) return;

    const auto headers = m_input.ReadHeaderBlock();
    if (!headers) return;
    const auto ended = Within(kTimeToAnswer);
    // Refers to ended, a local of this method, so it must not outlive the call: it is replaced
    // below or, after an early return, by Run.
    m_socket.SetStopTest([&, begin = std::chrono::steady_clock::now()] {
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
        // The speed is an average since begin and counts only after the first 60 seconds: at 90
        // seconds at least 90000 bytes must have come.
        return ended() || (time > kPatience && static_cast<double>(m_input.Received()) < time.count() * kLeastSpeed);
    });
    BodyFile body;
    if (!m_input.ReadBody(*headers, !isGet, body)) return;
    // The speed test has to go once the body is complete: the count of received bytes stands still
    // while the answer is made, and a long answer would be cut off.
    m_socket.SetStopTest(ended);
    m_socket.SetSilenceLimit(30s);
    if (m_kind.simulator) return Simulate(path, isGet);

    m_log.LogLine("new %s request %s", isGet ? "get" : "post", path.c_str());
    auto answer = HttpRelay().Relay(method, path, *headers, body, ended);
    if (!answer) {
        m_log.LogLine("no answer to %s: %s", path.c_str(), answer.Failure().text.c_str());
        // The client gets a proper answer with an empty body instead of a closed connection.
        answer = RelayAnswer{.status = 502, .headers = {}, .body = {}};
    }
    if (!isGet) m_log.LogLine("response: %d", answer.Value().status);
    SendRelayed(answer.Value().status, answer.Value().headers, answer.Value().body);
}

void MeterHttpRequestHandler::Simulate(const std::string& path, bool isGet) {
    m_log.LogLine("new Simulator request %s", path.c_str());
    const SimulatorReply reply = SimulatorReplyLookup(path);
    // For a file the reply's text is its path, otherwise the body itself. A path without a row
    // gives an empty body of type text/xml.
    if (isGet && reply.isFile) SendFile(reply.text, reply.type);
    else SendXml(reply.text, reply.type);
}

void MeterHttpRequestHandler::SendXml(const std::string& body, const std::string& type) {
    m_socket.Send(kBegin + ("Content-type: " + (type.empty() ? "text/xml" : type)) + "\r\n" + CommonLines() +
                  Format("Content-Length:%zu \r\n\r\n", body.size()) + body);
}

void MeterHttpRequestHandler::SendRelayed(int status, const std::string& headers, BodyFile& body) {
    // The headers must be empty or whole lines with their line ends, since the next line is joined
    // on directly.
    std::string begin = Format("HTTP/1.1 %d OK\r\n", status) + headers + "Connection: close\r\n";
    // HTTP gives these two statuses no body, so no length is announced. For the others it is the
    // size of the stored body, as the relay has dropped the server's own length.
    if (status != 204 && status != 304) begin += "Content-Length: " + std::to_string(body.Size()) + "\r\n";
    if (m_socket.Send(begin + "\r\n")) body.SendTo(m_socket);
}

void MeterHttpRequestHandler::SendFile(const std::string& path, const std::string& type) {
    const std::string native = ToNativePath(path);
    const auto file = BodyFile::Open(native);
    if (!file) {
        m_log.LogLine("%s can't be read", native.c_str());
        BodyFile nothing;
        return SendRelayed(404, "", nothing);
    }
    std::string begin = kBegin + ("Content-type: " + type) + "\r\n";
    if (SameNoCase(type, "application/octet-stream")) {
        // Taken from the path as the settings write it, so both kinds of slash divide:
        // "C:\out\a.bin" is offered as "a.bin", and a path without any as "output.bin".
        const size_t slash = path.find_last_of("/\\");
        begin += "Content-Disposition: attachment; filename=\"" +
                 (slash == std::string::npos ? "output.bin" : path.substr(slash + 1)) + "\"\r\n";
    }
    if (m_socket.Send(begin + CommonLines() + "Content-Length:" + std::to_string(file->Size()) + "\r\n\r\n"))
        file->SendTo(m_socket);
}
