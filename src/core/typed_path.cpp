#include "core/typed_path.h"

#include "platform/paths.h"
#include "platform/text.h"

Result<std::string> ReadTypedFolder(const std::string& typed) {
    const std::string path = ToNativePath(TrimBlanks(typed));
    if (path.starts_with('/')) return path;
    return Error{path + (IsAbsolutePath(path) ? ": this drive or share is not connected."
                                              : ": please enter the whole path of a folder.")};
}
