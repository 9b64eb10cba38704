#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "platform/tcp.h"

/// The body of a request or an answer: it lies in a file without a name that goes with the object.
class BodyFile {
public:
    static constexpr uint64_t kLongest = uint64_t{1} << 30;
    /// A file that exists; null when it can't be read.
    static std::unique_ptr<BodyFile> Open(const std::string& path);
    /// Fails above the longest.
    bool Write(std::string_view bytes);
    uint64_t Size() const { return m_size; }
    /// For others to read, while the object lives; empty without a byte.
    std::string Path();
    /// From the start; exactly Size() bytes.
    bool SendTo(TcpSocket& socket);

private:
    std::unique_ptr<FILE, int (*)(FILE*)> m_file{nullptr, std::fclose};
    uint64_t m_size = 0;
};
