#include "menuhook/desktop_entries.h"

#include <filesystem>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"

namespace {

constexpr char kLabel[] = "Submit Job to Printer Queue";

struct MenuEntry {
    const char* path;   // "~" begins the user's configuration, else data
    const char* text;   // %l: the label, %c: the command
    bool executable = false;
};
constexpr char kScript[] = "#!/bin/sh\nexec %c \"$@\"\n";
constexpr MenuEntry kEntries[] = {
    // Desktops know few kinds of drawings by their names.
    {"mime/packages/dravik-drawings.xml",
     "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
     "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n"
     "  <mime-type type=\"application/vnd.hp-hpgl\">\n    <comment>HPGL plot</comment>\n    <glob pattern=\"*.plt\"/>\n"
     "    <glob pattern=\"*.hpg\"/>\n    <glob pattern=\"*.hp2\"/>\n  </mime-type>\n"
     "  <mime-type type=\"image/x-cals\">\n    <comment>CALS raster</comment>\n    <glob pattern=\"*.cal\"/>\n  </mime-type>\n"
     "  <mime-type type=\"model/vnd.dwf\">\n    <comment>DWF drawing</comment>\n    <glob pattern=\"*.dwf\"/>\n  </mime-type>\n"
     "</mime-info>\n"},
    // "Open with", in every file manager. For plots alone: desktops may take it for the program that a double click
    // starts.
    {"applications/dravik-submit.desktop",
     "[Desktop Entry]\nType=Application\nName=%l\nExec=%c %F\nIcon=dravik\nTerminal=false\nNoDisplay=true\n"
     "MimeType=application/vnd.hp-hpgl;image/x-cals;model/vnd.dwf;\n"},
    // Of KDE.
    {"kio/servicemenus/dravik.desktop",
     "[Desktop Entry]\nType=Service\nMimeType=all/all;\nActions=submit;\nX-KDE-Priority=TopLevel\n\n"
     "[Desktop Action submit]\nName=%l\nIcon=dravik\nExec=%c %F\n",
     true},
    {"nemo/actions/dravik.nemo_action",
     "[Nemo Action]\nName=%l\nComment=%l\nExec=%c %F\nIcon-Name=dravik\nSelection=notnone\nExtensions=any;\nQuote=double\n"},
    // Of PCManFM and others that know the desktop's common actions.
    {"file-manager/actions/dravik.desktop",
     "[Desktop Entry]\nType=Action\nName=%l\nIcon=dravik\nProfiles=submit;\n\n"
     "[X-Action-Profile submit]\nMimeTypes=all/all;\nSelectionCount=>0\nExec=%c %F\n"},
    {"Thunar/sendto/dravik.desktop", "[Desktop Entry]\nType=Application\nName=%l\nIcon=dravik\nExec=%c %F\n"},
    {"nautilus/scripts/Submit Job to Printer Queue", kScript, true},
    {"~caja/scripts/Submit Job to Printer Queue", kScript, true}};

std::string PathOf(const MenuEntry& entry, const std::string& dataFolder, const std::string& configFolder) {
    return *entry.path == '~' ? JoinPath({configFolder, entry.path + 1}) : JoinPath({dataFolder, entry.path});
}

std::string Filled(std::string text, const std::string& command) {
    for (size_t at = 0; (at = text.find('%', at)) != text.npos;) {
        const char kind = text[at + 1];
        if (kind != 'l' && kind != 'c') {
            at += 2;
            continue;
        }
        const std::string value = kind == 'l' ? kLabel : command;
        text.replace(at, 2, value);
        at += value.size();
    }
    return text;
}

/// For a shell.
std::string Quoted(const std::string& text) {
    std::string quoted = "'";
    for (char c : text) quoted += c == '\'' ? "'\\''" : std::string(1, c);
    return quoted + "'";
}

void TellDesktop(const std::string& dataFolder) {
    RunProcess({"update-mime-database", JoinPath({dataFolder, "mime"})}, 0, true);
    RunProcess({"update-desktop-database", JoinPath({dataFolder, "applications"})}, 0, true);
}

}  // namespace

std::string DesktopArgument(const std::string& text) {
    // Some desktops take a plain path only as it is.
    if (text.find_first_of(" \t\n\"'\\><~|&;$*?#()`%") == std::string::npos) return text;
    std::string quoted = "\"";
    for (char c : text) {
        if (c == '"' || c == '`' || c == '$' || c == '\\') quoted += "\\\\";
        if (c == '%' || c == '\\') quoted += c;
        quoted += c;
    }
    return quoted + "\"";
}

Result<bool> KeepDesktopFile(const std::string& path, const std::string& bytes, bool executable) {
    namespace fs = std::filesystem;
    const auto old = ReadWholeFile(path, 1 << 20);
    const bool written = !old || old.Value() != bytes;
    if (written) {
        if (const Status made = MakeFolder(GetFilePart(path, FilePart::Folder)); !made) return made.Failure();
        if (const Status saved = SaveWholeFile(path, bytes); !saved) return saved.Failure();
    }
    std::error_code error;
    if (executable) fs::permissions(path, fs::perms::owner_exec, fs::perm_options::add, error);
    return written;
}

Status RegisterMenuEntries(const std::string& dataFolder, const std::string& configFolder, const std::string& command) {
    bool changed = false;
    for (const MenuEntry& entry : kEntries) {
        const std::string named = entry.text == kScript ? Quoted(command) : DesktopArgument(command);
        const auto written =
            KeepDesktopFile(PathOf(entry, dataFolder, configFolder), Filled(entry.text, named), entry.executable);
        if (!written) return written.Failure();
        changed = changed || written.Value();
    }
    if (changed) TellDesktop(dataFolder);
    return {};
}

void RemoveMenuEntries(const std::string& dataFolder, const std::string& configFolder) {
    for (const MenuEntry& entry : kEntries) {
        std::error_code error;
        std::filesystem::remove(PathOf(entry, dataFolder, configFolder), error);
    }
    TellDesktop(dataFolder);
}
