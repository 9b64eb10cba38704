#include "companions/meterlink/body_file.h"

#include <sys/stat.h>

#include <algorithm>
#include <vector>

std::unique_ptr<BodyFile> BodyFile::Open(const std::string& path) {
    auto body = std::make_unique<BodyFile>();
    body->m_file.reset(std::fopen(path.c_str(), "rbe"));
    struct stat facts {};
    if (!body->m_file || fstat(fileno(body->m_file.get()), &facts) != 0 || !S_ISREG(facts.st_mode)) return nullptr;
    body->m_size = static_cast<uint64_t>(facts.st_size);
    return body;
}

bool BodyFile::Write(std::string_view bytes) {
    if (m_size + bytes.size() > kLongest) return false;
    if (!m_file) m_file.reset(std::tmpfile());
    if (!m_file || std::fwrite(bytes.data(), 1, bytes.size(), m_file.get()) != bytes.size()) return false;
    m_size += bytes.size();
    return true;
}

std::string BodyFile::Path() {
    if (!m_file || std::fflush(m_file.get()) != 0) return {};
    return "/proc/self/fd/" + std::to_string(fileno(m_file.get()));
}

bool BodyFile::SendTo(TcpSocket& socket) {
    if (m_size == 0) return true;
    if (std::fflush(m_file.get()) != 0) return false;
    std::rewind(m_file.get());
    std::vector<char> piece(std::min<uint64_t>(m_size, 1 << 18));
    for (uint64_t left = m_size; left > 0;) {
        const size_t count = std::fread(piece.data(), 1, std::min<uint64_t>(left, piece.size()), m_file.get());
        if (count == 0 || !socket.Send({piece.data(), count})) return false;
        left -= count;
    }
    return true;
}
