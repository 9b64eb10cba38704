#include "core/shared_file.h"

#include <functional>

#include "core/operator.h"
#include "platform/files.h"

namespace {

/// 0: there is none that can be read.
size_t HashFile(const std::string& path) {
    const auto bytes = ReadWholeFile(path);
    return bytes ? std::hash<std::string>{}(bytes.Value()) : 0;
}

}  // namespace

void SharedFile::Remember(const std::string& path) {
    m_path = path;
    m_hash = path.empty() ? 0 : HashFile(path);
}

bool SharedFile::MayReplace(const std::string& path) const {
    if (path != m_path) return true;
    const size_t now = HashFile(path);
    return now == 0 || now == m_hash ||
           AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                       path + " was changed by another program since it was opened.\nDo you want to replace it?") ==
               kAnswerYes;
}
