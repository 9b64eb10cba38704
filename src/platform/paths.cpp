#include "platform/paths.h"

#include <dirent.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <filesystem>
#include <memory>
#include <mutex>

#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

std::mutex g_pathMapMutex;
std::shared_ptr<const PathMap> g_pathMap = std::make_shared<const PathMap>();

std::shared_ptr<const PathMap> CurrentPathMap() {
    const std::lock_guard lock(g_pathMapMutex);
    return g_pathMap;
}

bool HasDrive(std::string_view path) {
    return path.size() >= 2 && path[1] == ':' && ((path[0] | 32) >= 'a' && (path[0] | 32) <= 'z');
}

char SeparatorOf(std::string_view path) { return HasDrive(path) || path.starts_with('\\') ? '\\' : '/'; }

/// Where the last component starts.
size_t NameStart(std::string_view path) {
    const size_t separator = path.find_last_of("/\\");
    if (separator != std::string_view::npos) return separator + 1;
    return HasDrive(path) ? 2 : 0;
}

std::string_view WithoutClosingSeparators(std::string_view path) {
    while (!path.empty() && IsPathSeparator(path.back())) path.remove_suffix(1);
    return path;
}

/// Whether the path is the prefix or lies below it; the rest then has no leading separator.
bool SplitPrefix(std::string_view path, std::string_view prefix, bool anyCase, std::string& rest) {
    prefix = WithoutClosingSeparators(prefix);
    if (path.size() < prefix.size() || (path.size() > prefix.size() && !IsPathSeparator(path[prefix.size()])))
        return false;
    std::string head(path.substr(0, prefix.size())), wanted(prefix);
    if (anyCase) {
        std::ranges::replace(head, '\\', '/');
        std::ranges::replace(wanted, '\\', '/');
    }
    if (anyCase ? !SameNoCase(head, wanted) : head != wanted) return false;
    path.remove_prefix(prefix.size());
    while (!path.empty() && IsPathSeparator(path.front())) path.remove_prefix(1);
    rest = path;
    return true;
}

/// Follows every link, also a dangling one, and takes missing components as they are written. Empty when the way can't
/// be followed.
std::string ResolvePath(const std::string& path) {
    std::deque<std::string> todo;
    const auto push = [&todo](std::string_view text) {
        std::deque<std::string> parts;
        while (!text.empty()) {
            const size_t end = std::min(text.find('/'), text.size());
            if (end > 0) parts.emplace_back(text.substr(0, end));
            text.remove_prefix(std::min(end + 1, text.size()));
        }
        todo.insert(todo.begin(), parts.begin(), parts.end());
    };
    push(path);
    if (!path.starts_with('/')) {
        std::error_code error;
        push(std::filesystem::current_path(error).native());
        if (error) return {};
    }
    std::string resolved;
    int links = 0;
    while (!todo.empty()) {
        const std::string part = std::move(todo.front());
        todo.pop_front();
        if (part == ".") continue;
        if (part == "..") {
            resolved.erase(std::min(resolved.rfind('/'), resolved.size()));
            continue;
        }
        const std::string next = resolved + '/' + part;
        std::error_code error;
        const auto status = std::filesystem::symlink_status(next, error);
        if (status.type() == std::filesystem::file_type::symlink) {
            const std::string target = std::filesystem::read_symlink(next, error).native();
            if (error || ++links > 40) return {};
            if (target.starts_with('/')) resolved.clear();
            push(target);
            continue;
        }
        if (status.type() == std::filesystem::file_type::none) return {};
        resolved = next;
    }
    return resolved + '/';
}

/// Tries the exact name first, then every name that differs in the case of its letters.
bool FindRestNoCase(const std::string& found, std::string_view rest, std::string& result) {
    while (rest.starts_with('/')) rest.remove_prefix(1);
    if (rest.empty()) {
        result = found;
        return true;
    }
    const size_t end = std::min(rest.find('/'), rest.size());
    const std::string name(rest.substr(0, end));
    rest.remove_prefix(end);
    if (FileExists(found + name) && FindRestNoCase(found + name + (rest.empty() ? "" : "/"), rest, result)) return true;
    std::vector<std::string> others;
    if (DIR* folder = opendir(found.empty() ? "." : found.c_str())) {
        while (const dirent* entry = readdir(folder))
            if (name != entry->d_name && SameNoCase(name, entry->d_name)) others.emplace_back(entry->d_name);
        closedir(folder);
    }
    std::ranges::sort(others);
    return std::ranges::any_of(others, [&](const std::string& other) {
        return FileExists(found + other) && FindRestNoCase(found + other + (rest.empty() ? "" : "/"), rest, result);
    });
}

std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value != nullptr && value[0] == '/' ? value : "";
}

std::string UserHome() {
    if (std::string home = Environment("HOME"); !home.empty()) return home;
    passwd entry{}, *found = nullptr;
    char buffer[4096];
    if (getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr && found->pw_dir[0] == '/')
        return found->pw_dir;
    return "/";
}

bool IsOwnPrivateFolder(const std::string& path) {
    struct stat status;
    if (lstat(std::string(WithoutClosingSeparators(path)).c_str(), &status) != 0 || !S_ISDIR(status.st_mode) ||
        status.st_uid != geteuid())
        return false;
    return (status.st_mode & 0777) == 0700 || chmod(path.c_str(), 0700) == 0;
}

/// A user's folder of the given kind.
std::string UserFolder(const char* ownName, const char* variable, const char* belowHome) {
    if (const std::string home = Environment("DRAVIK_HOME"); !home.empty())
        return MadeFolder(JoinPath({home, ownName}), 0700);
    std::string base = Environment(variable);
    if (base.empty()) base = JoinPath({UserHome(), belowHome});
    return MadeFolder(JoinPath({base, "dravik"}), 0700);
}

}  // namespace

bool IsPathSeparator(char c) { return c == '/' || c == '\\'; }

std::string MadeFolder(std::string path, unsigned mode) {
    AddBackslash(path);
    if (FileExists(path)) return path;
    for (size_t end = path.find('/', 1); end != std::string::npos; end = path.find('/', end + 1)) {
        const std::string part = path.substr(0, end);
        const mode_t rights = end + 1 == path.size() ? mode : 0777;
        if (mkdir(part.c_str(), rights) != 0 || rights != 0777) continue;
        const Descriptor made(open(part.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
        if (made.Get() >= 0) ShareWithGroup(made.Get(), part);
    }
    return path;
}

Status MakeFolder(const std::string& path) {
    MadeFolder(path);
    if (IsDirectory(path) || mkdir(path.c_str(), 0777) == 0) return {};
    return Error{path + ": " + std::strerror(errno)};
}

void AddBackslash(std::string& path) {
    if (path.empty() || !IsPathSeparator(path.back())) path += SeparatorOf(path);
}

std::string JoinPath(std::initializer_list<std::string_view> parts) {
    std::string path;
    for (std::string_view part : parts) {
        if (part.empty()) continue;
        if (!path.empty()) {
            if (!IsPathSeparator(part.front())) {
                AddBackslash(path);
            } else {
                while (!path.empty() && IsPathSeparator(path.back())) path.pop_back();
                while (part.size() > 1 && IsPathSeparator(part[1])) part.remove_prefix(1);
            }
        }
        path += part;
    }
    return path;
}

std::string GetFilePart(const std::string& path, FilePart part) {
    const size_t name = NameStart(path);
    size_t dot = path.rfind('.');
    if (dot == std::string::npos || dot < name) dot = path.size();
    switch (part) {
        case FilePart::Name: return path.substr(name);
        case FilePart::BareName: return path.substr(name, dot - name);
        case FilePart::Extension: return dot < path.size() ? path.substr(dot + 1) : "";
        case FilePart::Folder: return path.substr(0, name);
        case FilePart::BarePath: return path.substr(0, dot);
    }
    return {};
}

std::string GetPathWithoutExtension(const std::string& path) { return GetFilePart(path, FilePart::BarePath); }

std::string MakeAbsolutePath(const std::string& folder, const std::string& name) {
    if (folder.empty() || folder.find_first_of(":\\/") != std::string::npos) return JoinPath({folder, name});
    std::error_code error;
    return JoinPath({std::filesystem::current_path(error).native(), folder, name});
}

bool IsAbsolutePath(std::string_view path) { return HasDrive(path) || (!path.empty() && IsPathSeparator(path[0])); }

void SetPathMap(PathMap map) {
    std::erase_if(map, [](const auto& entry) { return entry.first.empty() || entry.second.empty(); });
    auto next = std::make_shared<const PathMap>(std::move(map));
    const std::lock_guard lock(g_pathMapMutex);
    g_pathMap = std::move(next);
}

std::string ToNativePath(const std::string& stored) {
    if (stored.starts_with('/')) return stored;
    const bool absolute = IsAbsolutePath(stored);
    const std::string* folder = nullptr;
    std::string rest = stored;
    size_t longest = 0;
    const auto map = CurrentPathMap();
    for (const auto& [prefix, target] : *map) {
        std::string below;
        if (!absolute || prefix.size() <= longest || !SplitPrefix(stored, prefix, true, below)) continue;
        longest = prefix.size();
        folder = &target;
        rest = std::move(below);
    }
    if (absolute && folder == nullptr) return stored;
    std::ranges::replace(rest, '\\', '/');
    return folder == nullptr ? rest : JoinPath({*folder, rest});
}

std::string ToStoredPath(const std::string& native) {
    std::string rest = native;
    if (!IsAbsolutePath(native)) {
        std::ranges::replace(rest, '/', '\\');
        return rest;
    }
    const std::string* prefix = nullptr;
    size_t longest = 0;
    const auto map = CurrentPathMap();
    for (const auto& [stored, folder] : *map) {
        std::string below;
        if (!native.starts_with('/') || folder.size() <= longest || !SplitPrefix(native, folder, false, below))
            continue;
        longest = folder.size();
        prefix = &stored;
        rest = std::move(below);
    }
    // A "\" in a name of this machine would come back as a folder.
    if (prefix == nullptr || rest.find('\\') != std::string::npos) return native;
    std::ranges::replace(rest, '/', '\\');
    std::string path(WithoutClosingSeparators(*prefix));
    return path + '\\' + rest;
}

std::string SafeComponent(std::string_view name) {
    std::string safe(name);
    for (char& c : safe)
        if (IsPathSeparator(c) || c == ':' || static_cast<unsigned char>(c) < 32 || c == 127) c = '_';
    if (safe.empty() || safe == "." || safe == "..") return safe.empty() ? "_" : std::string(safe.size(), '_');
    constexpr size_t kMost = 255;
    if (safe.size() <= kMost) return safe;
    const size_t dot = safe.rfind('.');
    if (dot == std::string::npos || dot == 0 || safe.size() - dot > 32) return CutText(safe, kMost);
    const std::string extension = safe.substr(dot);
    return CutText(std::string_view(safe).substr(0, dot), kMost - extension.size()) + extension;
}

bool IsBelowFolder(const std::string& folder, const std::string& path) {
    const auto below = [](const std::string& outer, const std::string& inner) {
        const std::string base = ResolvePath(outer), target = ResolvePath(inner);
        return !base.empty() && target.size() > base.size() && target.starts_with(base);
    };
    if (path.find('\0') != std::string::npos || !below(folder, path)) return false;
    if (path.find('\\') == std::string::npos) return true;
    // Wherever the path is taken apart later, "\" counts too.
    std::string otherFolder = folder, otherPath = path;
    std::ranges::replace(otherFolder, '\\', '/');
    std::ranges::replace(otherPath, '\\', '/');
    return below(otherFolder, otherPath);
}

std::string FindPathNoCase(const std::string& path) {
    if (path.empty() || FileExists(path)) return path;
    std::string found;
    return FindRestNoCase(path.starts_with('/') ? "/" : "", path, found) ? found : path;
}

std::string ExecutableFolder() {
    static const std::string folder = [] {
        std::error_code error;
        return GetFilePart(std::filesystem::read_symlink("/proc/self/exe", error).native(), FilePart::Folder);
    }();
    return folder;
}

std::string ProgramFolder() {
    static const std::string folder = [] {
        const std::string share =
            GetFilePart(std::string(WithoutClosingSeparators(ExecutableFolder())), FilePart::Folder) + "share/dravik/";
        return FileExists(share) ? share : ExecutableFolder();
    }();
    return folder;
}

std::string SiteFolder() {
    if (const std::string site = Environment("DRAVIK_SITE"); !site.empty()) return MadeFolder(site);
    if (const std::string home = Environment("DRAVIK_HOME"); !home.empty()) return MadeFolder(JoinPath({home, "site"}));
    // A login that may only read it uses the same settings; what it tries to write there fails and is told.
    if (access("/var/lib/dravik", R_OK | X_OK) == 0) return "/var/lib/dravik/";
    return DataFolder();
}

std::string ConfigFolder() { return UserFolder("config", "XDG_CONFIG_HOME", ".config"); }
std::string DataFolder() { return UserFolder("data", "XDG_DATA_HOME", ".local/share"); }

std::string PrivateTempFolder() {
    const std::string folder = UserFolder("temp", "XDG_CACHE_HOME", ".cache");
    if (IsOwnPrivateFolder(folder) && access(folder.c_str(), W_OK) == 0) return folder;
    // A home that can't be written: this folder survives a restart as well.
    const std::string other = MadeFolder("/var/tmp/dravik-" + std::to_string(geteuid()), 0700);
    return IsOwnPrivateFolder(other) ? other : folder;
}

std::string RuntimeFolder() {
    if (Environment("DRAVIK_HOME").empty() && !Environment("XDG_RUNTIME_DIR").empty()) {
        const std::string folder = MadeFolder(JoinPath({Environment("XDG_RUNTIME_DIR"), "dravik"}), 0700);
        if (IsOwnPrivateFolder(folder)) return folder;
    }
    return MadeFolder(PrivateTempFolder() + "run", 0700);
}
