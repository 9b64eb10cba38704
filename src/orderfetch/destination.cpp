#include "orderfetch/destination.h"

#include <QDir>
#include <filesystem>
#include <vector>

#include "orderfetch/preferences.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

void DropClosingSeparator(std::string& path) {
    if (path.size() > 1 && IsPathSeparator(path.back())) path.pop_back();
}

/// The current folder, but none among a user's own files: desktops start programs in the home folder.
std::string FolderForOrders() {
    std::error_code error;
    const std::string current = std::filesystem::current_path(error).string(), home = QDir::homePath().toStdString();
    return current.empty() || std::filesystem::equivalent(current, home, error) ? JoinPath({home, "Orders"}) : current;
}

std::string RootOfProjects() {
    std::string root = CRegPrefs::Read("RootFolder").value_or("");
    if (root.empty()) {
        root = CRegPrefs::Read("RootLast").value_or("");
        DropClosingSeparator(root);
        root = GetFilePart(root, FilePart::Folder);
    }
    if (root.empty()) root = FolderForOrders();
    DropClosingSeparator(root);
    return root;
}

bool IsName(const std::string& part) { return !part.empty() && part != "." && part != ".." && !part.ends_with(':'); }

}  // namespace

std::string ProposeDestination(const CDnldDoc* document) {
    std::string destination = RootOfProjects();
    if (!document) return destination;
    std::string project = document->projectFolder.empty() ? document->projectName : document->projectFolder;
    DropClosingSeparator(project);
    std::vector<std::string> parts(1);
    for (const char c : project) {
        if (IsPathSeparator(c)) parts.emplace_back();
        else parts.back() += c;
    }
    if (!CRegPrefs::ReadFlag("WebProjAll", false)) parts.erase(parts.begin(), parts.end() - 1);
    for (const std::string& part : parts)
        if (IsName(part)) destination = JoinPath({destination, PlainComponent(part)});
    return destination;
}

std::string ExistingPartOf(std::string path) {
    while (!path.empty() && !IsDirectory(path))
        path.resize(path.size() > 1 ? path.find_last_of('/', path.size() - 2) + 1 : 0);
    return path;
}
