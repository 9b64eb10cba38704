#include "platform/file_copy.h"

#include <filesystem>

namespace fs = std::filesystem;

std::error_code CopyWholeFile(const std::string& from, const std::string& to, bool replace) {
    std::error_code error, unknown;
    fs::copy_file(from, to, replace ? fs::copy_options::overwrite_existing : fs::copy_options::none, error);
    // The library has one error for all that stops it in the middle.
    if (error == std::errc::io_error &&
        fs::space(fs::path(to).parent_path(), unknown).available < fs::file_size(from, unknown))
        return std::make_error_code(std::errc::no_space_on_device);
    return error;
}
