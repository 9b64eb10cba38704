#pragma once

#include <cstddef>
#include <string>

/// A file that several people edit, as it was when this program read or wrote it last; it may have been missing.
class SharedFile {
public:
    /// Before reading, and after writing.
    void Remember(const std::string& path);
    /// Asks when another program changed the file since. True for any other path, which its own question is for.
    bool MayReplace(const std::string& path) const;

private:
    std::string m_path;
    size_t m_hash = 0;
};
