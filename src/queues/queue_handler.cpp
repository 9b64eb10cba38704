#include "queues/queue_handler.h"

#include <filesystem>

#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/package.h"

namespace fs = std::filesystem;

namespace {

bool HoldsWorkOrder(const fs::path& folder) {
    std::error_code failed;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
        if (SameNoCase(at->path().extension().string(), ".dwo")) return true;
    return false;
}

/// "order" and "order_2", which a second package of that name was unpacked into.
bool IsNamedLike(const std::string& folder, const std::string& name) {
    return folder.starts_with(name) && (folder.size() == name.size() ||
                                        (folder[name.size()] == '_' && IsNumeric(folder.substr(name.size() + 1))));
}

}  // namespace

void CQueueHandler::OnNewJObArraived(std::string folder, std::string name) {
    if (folder.empty()) return;
    const std::string path = JoinPath({folder, name});
    if (!HasWorkOrder(path)) PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWJOB, path));
}

void CQueueHandler::OnFileArraived(std::string folder, std::string name) {
    const std::string extension = FoldCase(GetFilePart(name, FilePart::Extension));
    if (extension == "zip")
        UnzipJob(folder, name);
    else if (extension == "dwo" || extension == "job" || extension == "txt" || extension == "ini")
        OnNewJObArraived(folder, name);
}

void CQueueHandler::OnError(std::string folder, std::string text) {
    TraceLog("Queue %s: %s", folder.c_str(), text.c_str());
    PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWS, text));
}

void CQueueHandler::OnRecovered(std::string folder) {
    OnError(folder, folder + ": the folder is back; the queue goes on.");
}

bool CQueueHandler::HasWorkOrder(const std::string& path) {
    const fs::path file(path), folder = file.parent_path();
    if (folder.empty()) return false;
    const bool isOrder = SameNoCase(file.extension().string(), ".dwo");
    if (!IsNamedLike(folder.filename().string(), file.stem().string())) return HoldsWorkOrder(folder);
    // Its own folder: the order itself is a job there, other files belong to the order.
    return HoldsWorkOrder(folder.parent_path()) || (!isOrder && HoldsWorkOrder(folder));
}

int CQueueHandler::UnzipJob(const std::string& folder, const std::string& name) {
    if (folder.empty()) return 0;
    const std::string package = JoinPath({folder, name});
    const auto kind = UnpackPackage(folder, package);
    if (!kind) {
        TraceLog("Failed to unzip file %s", package.c_str());
        TraceLog("%s", kind.Failure().text.c_str());
        PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWJOB, package));
        return 0;
    }
    // It must not come back when its job's folder has been filed.
    RetirePackage(folder, package, kind.Value() == PackageKind::Ticket ? PackageEnd::Delete : PackageEnd::Keep);
    return 1;
}
