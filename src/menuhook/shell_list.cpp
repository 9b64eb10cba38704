#include "menuhook/shell_list.h"

#include <filesystem>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"

std::string GetSubmitterPath() {
    const std::string submitter = ExecutableFolder() + "DOVovOdidivore.exe";
    return FileExists(submitter) ? submitter : ExecutableFolder() + "dravik";
}

Status SubmitPaths(const std::vector<std::string>& paths, const std::string& submitter) {
    std::string list, leftOut;
    for (const std::string& path : paths) {
        if (path.empty()) continue;
        std::error_code error;
        const std::string full = std::filesystem::absolute(path, error).string();
        // The list's reader drops blanks at the end, which would name another file.
        const bool fits = !error && full.find_first_of("\r\n") == full.npos && !full.ends_with(' ');
        (fits ? list : leftOut) += full + "\r\n";
    }
    if (!leftOut.empty()) leftOut = "Names with a line break or a blank at the end are left out:\n" + leftOut;
    if (list.empty()) return Error{leftOut.empty() ? "No files are chosen." : leftOut};
    const auto folder = MakeTempFolder(PrivateTempFolder(), "shell_list_");
    if (!folder) return folder.Failure();
    const std::string file = JoinPath({folder.Value(), "dv_shell_list.txt"});
    if (const Status saved = SaveWholeFile(file, list); !saved) return saved;
    ProcessRequest request;
    request.arguments = {submitter, file};
    const Status started = StartProcess(request);
    return started && !leftOut.empty() ? Error{leftOut} : started;
}
