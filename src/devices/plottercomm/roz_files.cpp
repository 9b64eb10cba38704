#include "devices/plottercomm/roz_files.h"

#include <algorithm>
#include <mutex>

#include "platform/paths.h"
#include "platform/process.h"

namespace {

std::mutex g_mutex;
RozTool g_tool;

bool RunProgram(const std::vector<std::string>& arguments, const RozCancel& cancel) {
    ProcessRequest request;
    request.arguments = {ExecutableFolder() + "kiptransfer"};
    request.arguments.insert(request.arguments.end(), arguments.begin(), arguments.end());
    request.cancel = cancel;
    request.timeLimit = std::chrono::seconds(30);
    const auto code = RunToEnd(request);
    return code && code.Value() == 0;
}

}  // namespace

void SetRozTool(RozTool tool) {
    const std::lock_guard lock(g_mutex);
    g_tool = std::move(tool);
}

bool RunRozTool(const std::string& address, const std::vector<std::string>& arguments, const RozCancel& cancel) {
    if (!IsRozAddress(address) || cancel->Test()) return false;
    RozTool tool;
    {
        const std::lock_guard lock(g_mutex);
        tool = g_tool ? g_tool : RunProgram;
    }
    std::vector<std::string> all = {"-r", "-i", address};
    all.insert(all.end(), arguments.begin(), arguments.end());
    return tool(all, cancel);
}

bool IsRozAddress(const std::string& address) {
    static constexpr size_t kLongestName = 253;
    const auto isLetter = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    };
    return !address.empty() && address.size() <= kLongestName && (isLetter(address[0]) || address[0] == ':') &&
           std::ranges::all_of(address,
                               [&](char c) { return isLetter(c) || c == '.' || c == '-' || c == '_' || c == ':'; });
}

std::string RozFolder(const std::string& address) {
    return MadeFolder(JoinPath({PrivateTempFolder(), "roz", IsRozAddress(address) ? address : "unknown"}), 0700);
}

bool FetchRozFile(const std::string& address, const std::string& printerPath, const std::string& localName,
                  const RozCancel& cancel) {
    return IsRozAddress(address) &&
           RunRozTool(address, {"-c", printerPath, "-u", RozFolder(address) + localName}, cancel);
}

bool DownloadStatusFiles(const std::string& address, const RozCancel& cancel) {
    static constexpr const char* kFiles[][2] = {{"\\LogDir\\JobList.Dat", kRozJobList},
                                                {"\\LogDir\\IPSStat.st", kRozUnits},
                                                {"\\LogDir\\StatInfo\\IPSUnattend.Dat", kRozStatus},
                                                {"\\LogDir\\RollInfo.Dat", kRozRolls}};
    bool any = false;
    for (const auto& [printerPath, localName] : kFiles)
        any = FetchRozFile(address, printerPath, localName, cancel) || any;
    return any;
}
