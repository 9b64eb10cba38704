#pragma once

#include <string>

#include "platform/files.h"

/// Commands on their way into a plot file. A failed write is told when the file is closed.
class PltOutput {
public:
    explicit PltOutput(ReplacingFile& file) : m_file(file) {}
    std::string text;
    /// To be called now and then: writes what has gathered when it is enough.
    void Relieve() {
        if (text.size() >= kEnough) (void)Flush();
    }
    Status Flush() {
        const Status written = m_file.Write(text);
        text.clear();
        return written;
    }

private:
    static constexpr size_t kEnough = 0x50000;
    ReplacingFile& m_file;
};
