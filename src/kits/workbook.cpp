/*
 * Has the program sheetcells read the workbook in its own process, collects what it prints and
 * turns its exit code into a result.
 */
#include "kits/workbook.h"

#include <filesystem>

#include "platform/paths.h"
#include "platform/process.h"

using namespace std::chrono_literals;

Result<std::string> ReadWorkbookAsCsv(const std::string& path) {
    constexpr size_t kLargestSheet = 256 << 20;
    std::string output;
    ProcessRequest request;
    // An absolute path can't be taken for something else.
    request.arguments = {ExecutableFolder() + "sheetcells", std::filesystem::absolute(path).string()};
    // Stops collecting after the piece that passes the limit, so memory stays bounded and the size
    // check below still sees the excess.
    request.onOutput = [&](std::string_view piece) {
        if (output.size() <= kLargestSheet) output += piece;
    };
    request.timeLimit = 60s;
    request.endsWithCaller = true;
    const auto ended = RunToEnd(request);
    if (!ended) return ended.Failure();
    // With code 2 the output is the error message, not the sheet.
    if (ended.Value() == 2) return Error{output};
    if (ended.Value() != 0) return Error{"The workbook is damaged."};
    if (output.size() > kLargestSheet) return Error{"The workbook is too large."};
    return output;
}
