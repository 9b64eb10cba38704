#include "companions/meterlink/http_input.h"

#include <algorithm>
#include <charconv>

#include "companions/meterlink/http_relay.h"
#include "platform/text.h"

namespace {

constexpr size_t kLongestHeaders = 1 << 18, kLongestChunkLine = 4096;
constexpr std::chrono::milliseconds kPause{300};

std::optional<uint64_t> ReadLength(const std::string& text, int base) {
    uint64_t length = 0;
    const char* end = text.data() + text.size();
    const auto [stop, code] = std::from_chars(text.data(), end, length, base);
    const bool whole =
        stop == end || (base == 16 && (*stop == ';' || *stop == ' '));  // behind a chunk's length anything may stand
    if (code != std::errc() || !whole || length > BodyFile::kLongest) return std::nullopt;
    return length;
}

}  // namespace

std::string FindHeader(const std::string& headers, const std::string& name) {
    const HeaderMap lines = ParseHeaderBlock(headers);
    const auto found = std::ranges::find_if(lines, [&](const auto& line) { return SameNoCase(line.first, name); });
    return found != lines.end() ? found->second : std::string();
}

bool HttpInput::Receive() {
    char piece[16384];
    const int64_t count = m_socket.Receive(piece);
    if (count > 0) {
        m_waiting.append(piece, static_cast<size_t>(count));
        m_received += static_cast<uint64_t>(count);
    }
    m_ended = count == 0;
    return count > 0;
}

std::optional<std::string> HttpInput::ReadLine(size_t longest) {
    size_t end = 0;
    while ((end = m_waiting.find('\n', end)) == std::string::npos) {
        end = m_waiting.size();
        if (end > longest) return std::nullopt;
        if (Receive()) continue;
        if (!m_ended || m_waiting.empty()) return std::nullopt;
        break;
    }
    std::string line = m_waiting.substr(0, end);
    m_waiting.erase(0, end + 1);
    if (line.size() > longest) return std::nullopt;
    if (line.ends_with('\r')) line.pop_back();
    return line;
}

std::optional<std::string> HttpInput::ReadHeaderBlock() {
    std::string headers;
    while (headers.size() <= kLongestHeaders) {
        const auto line = ReadLine(kLongestHeaders);
        if (!line && !m_ended) return std::nullopt;
        if (!line || line->empty()) return headers;
        headers += *line + "\r\n";
    }
    return std::nullopt;
}

bool HttpInput::ReadBody(const std::string& headers, bool isPost, BodyFile& body) {
    if (SameNoCase(FindHeader(headers, "Expect"), "100-continue") && !m_socket.Send("HTTP/1.1 100 Continue\r\n\r\n"))
        return false;
    if (FoldCase(FindHeader(headers, "Transfer-Encoding")).ends_with("chunked")) return TakeChunks(body);
    if (const std::string length = FindHeader(headers, "Content-Length"); !length.empty()) {
        const auto count = ReadLength(length, 10);
        return count && Take(*count, body);
    }
    if (!isPost) return true;
    m_socket.SetSilenceLimit(kPause);
    do {
        if (!body.Write(m_waiting)) return false;
        m_waiting.clear();
    } while (Receive());
    return true;
}

bool HttpInput::Take(uint64_t count, BodyFile& body) {
    while (count > 0) {
        if (m_waiting.empty() && !Receive()) return false;
        const size_t taken = std::min<uint64_t>(count, m_waiting.size());
        if (!body.Write(std::string_view(m_waiting).substr(0, taken))) return false;
        m_waiting.erase(0, taken);
        count -= taken;
    }
    return true;
}

bool HttpInput::TakeChunks(BodyFile& body) {
    for (;;) {
        const auto line = ReadLine(kLongestChunkLine);
        const auto length = line ? ReadLength(*line, 16) : std::nullopt;
        if (!length) return false;
        if (*length == 0) return ReadHeaderBlock().has_value();  // trailers
        if (!Take(*length, body) || ReadLine(kLongestChunkLine) != "") return false;
    }
}
