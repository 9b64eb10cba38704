#include "orderfetch/local_folder.h"

#include "platform/files.h"
#include "platform/paths.h"

Status MakeLocalFolder(const std::string& path) {
    for (size_t end = 0; end < path.size();) {
        end = std::min(path.find('/', end + 1), path.size());
        const std::string part = path.substr(0, end);
        if (IsDirectory(part)) continue;
        if (FileExists(part)) return Error{"\"" + part + "\" exists but isn't a folder"};
        if (const Status made = MakeFolder(part); !made)
            return Error{"Unable to create \"" + part + "\": " + made.Failure().text};
    }
    return {};
}
