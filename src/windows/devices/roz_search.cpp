/*
 * Runs the search program, gathers what it prints and turns the lines into printer records. A
 * search that is cut off or fails still counts if it printed at least one readable printer.
 */
#include <algorithm>
#include <limits>

#include "platform/process.h"
#include "platform/text.h"
#include "windows/devices/roz_printers.h"

namespace {

constexpr auto kSearchTime = std::chrono::seconds(60);
constexpr size_t kLongestList = 1 << 20;

}  // namespace

std::vector<KDevice> ReadRozPrinters(const std::string& list) {
    std::vector<KDevice> printers;
    std::vector<std::string> lines;
    SplitString(list, "\r\n", lines);
    for (const std::string& stored : lines) {
        const std::string line = TrimBlanks(FromStored(stored));
        // The address ends at the first blank; model, name and rolls follow, parted by "~".
        // "plotter1 M7~Plan room~2" gives address "plotter1", model "M7", name "Plan room" and 2
        // rolls. Lines without a blank or with fewer than three parts are skipped.
        const size_t end = line.find(' ');
        std::vector<std::string> about;  // model, name, rolls
        if (end == std::string::npos || SplitString(line.substr(end), "~", about) < 3) continue;
        // A roll count of 40000 becomes 32767.
        const int rolls = std::clamp<int>(ToInt(about[2]), 0, std::numeric_limits<int16_t>::max());
        printers.push_back({TrimBlanks(about[1]), line.substr(0, end), TrimBlanks(about[0]), rolls});
    }
    return printers;
}

Result<std::vector<KDevice>> FindRozPrinters(const std::string& program, std::shared_ptr<WaitEvent> cancel) {
    std::string list;
    ProcessRequest request;
    request.arguments = {program, "-f"};
    request.cancel = std::move(cancel);
    request.timeLimit = kSearchTime;
    // Output beyond 1048576 bytes is dropped. The list never grows past that, so the subtraction
    // can't wrap around.
    request.onOutput = [&](std::string_view piece) { list.append(piece.substr(0, kLongestList - list.size())); };
    const auto code = RunToEnd(request);
    std::vector<KDevice> printers = ReadRozPrinters(list);
    // An empty list is a success only if the program ended with code 0: then no printer answered.
    if (!printers.empty() || (code && code.Value() == 0)) return printers;
    const std::string reason = code ? TrimBlanks(FromStored(list)) : code.Failure().text;
    return Error{reason.empty() ? "The search for ROZ printers failed." : reason};
}
