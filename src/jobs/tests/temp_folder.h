#pragma once

#include <cstdio>
#include <string>

#include "platform/files.h"
#include "platform/paths.h"

/// A folder of its own for one test.
class TempFolder {
public:
    TempFolder() {
        if (path.ends_with('/')) path.pop_back();
    }
    ~TempFolder() { DeleteFolder(path); }
    std::string In(const std::string& name) const { return JoinPath({path, name}); }
    /// Without waiting for the disk, for tests that write thousands of files.
    std::string Put(const std::string& name, const std::string& bytes) const {
        std::remove(In(name).c_str());
        FILE* file = std::fopen(In(name).c_str(), "wb");
        std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fclose(file);
        return In(name);
    }
    std::string path = MakeTempFolder(PrivateTempFolder(), "test").Value();
};
