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
    std::string list;
    for (const std::string& path : paths) {
        if (path.empty()) continue;
        std::error_code error;
        const std::string full = std::filesystem::absolute(path, error).string();
        if (error || full.find_first_of("\r\n") != full.npos) return Error{path + ": this name can't stand in a list."};
        list += full + "\r\n";
    }
    if (list.empty()) return Error{"No files are chosen."};
    const auto folder = MakeTempFolder(PrivateTempFolder(), "shell_list_");
    if (!folder) return folder.Failure();
    const std::string file = JoinPath({folder.Value(), "dv_shell_list.txt"});
    if (const Status saved = SaveWholeFile(file, list); !saved) return saved;
    ProcessRequest request;
    request.arguments = {submitter, file};
    return StartProcess(request);
}
