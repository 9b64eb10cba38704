#include "core/file_size.h"

#include "platform/text.h"

std::string FormatFileSize(uint64_t bytes) {
    const bool small = bytes <= 1022976;
    const uint64_t unit = small ? 1024 : 1048576;
    const char* name = small ? "KB" : "MB";
    return bytes % 1024 == 0 ? Format("%d %s", static_cast<int>(bytes / unit), name)
                             : Format("%.2f %s", static_cast<double>(bytes) / static_cast<double>(unit), name);
}
