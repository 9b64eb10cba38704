/*
 * Registers the program's file types with a freedesktop desktop, in the user's own data folder.
 * RegisterFileTypes writes an icon, a MIME package and a desktop entry, in that order, and then
 * refreshes the two databases if their source changed. Both texts are built from kTypes, so a type
 * has the same name in the package and in the entry. The first file that can't be written ends the
 * work with its error.
 */
#include "app/frame/file_types.h"

#include <QCoreApplication>
#include <QFile>
#include <QStandardPaths>
#include <filesystem>

#include "app/controls/house_style.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"

namespace {

struct FileType {
    const char *extension, *name, *comment;
};
// One row is enough to add a type: "pjt" becomes the pattern *.pjt of
// application/x-dravik-job-ticket. The texts go into the XML unescaped, so keep & and < out of
// them.
const FileType kTypes[] = {{"pjt", "job-ticket", "Dravik job"},
                           {"dwo", "work-order", "Dravik work order"},
                           {"vjt", "vexmoor-job-ticket", "Vexmoor job"},
                           {"dvq", "queue", "Dravik queue"}};

std::string MimeFile() {
    std::string xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                      "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n";
    for (const FileType& type : kTypes)
        xml += std::string("  <mime-type type=\"application/x-dravik-") + type.name + "\">\n    <comment>" + type.comment +
               "</comment>\n    <icon name=\"dravik\"/>\n    <glob pattern=\"*." + type.extension + "\"/>\n  </mime-type>\n";
    return xml + "</mime-info>\n";
}

/// An argument of an Exec line. Some desktops take a plain path only as it is.
std::string Quoted(const std::string& path) {
    if (path.find_first_of(" \t\n\"'\\><~|&;$*?#()`%") == std::string::npos) return path;
    std::string text = "\"";
    for (char c : path) {
        // Two backslashes go into the file: reading the entry's string turns them into one, which
        // then escapes the character inside the quotes. So $ is written as \\$.
        if (c == '"' || c == '`' || c == '$' || c == '\\') text += "\\\\";
        // A single % would start a field code such as %F.
        if (c == '%') text += '%';
        text += c;
    }
    return text + "\"";
}

std::string DesktopFile() {
    std::string types;
    for (const FileType& type : kTypes) types += std::string("application/x-dravik-") + type.name + ";";
    return "[Desktop Entry]\nType=Application\nName=Dravik\nComment=Print production\nExec=" +
           Quoted(QCoreApplication::applicationFilePath().toStdString()) +
           " %F\nIcon=dravik\nTerminal=false\nCategories=Graphics;\nMimeType=" + types + "\n";
}

/// True when the file had to be written.
Result<bool> Keep(const std::string& folder, const std::string& name, const std::string& bytes) {
    const std::string path = JoinPath({folder, name});
    // Equal bytes are left alone, which spares a rebuild of the databases at each call.
    if (const auto old = ReadWholeFile(path, 1 << 20); old && old.Value() == bytes) return false;
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (const Status saved = SaveWholeFile(path, bytes); !saved) return saved.Failure();
    return true;
}

}  // namespace

Status RegisterFileTypes() {
    using Places = QStandardPaths;
    // A trial in a folder of its own leaves the user's desktop alone.
    if (qEnvironmentVariableIsSet("DRAVIK_HOME")) return {};
    const std::string user = Places::writableLocation(Places::GenericDataLocation).toStdString();
    const std::string installed = Places::locate(Places::GenericDataLocation, "applications/dravik.desktop").toStdString();
    // An entry found outside the user's folder belongs to a system-wide installation; one of the
    // user's own would shadow it.
    if (!installed.empty() && !IsBelowFolder(user, installed)) return {};

    QFile icon(":/house/icons/dravik.svg");
    if (!icon.open(QIODevice::ReadOnly)) return Error{"The program's icon is missing."};
    const std::string mime = JoinPath({user, "mime"}), applications = JoinPath({user, "applications"});
    const auto wroteIcon = Keep(JoinPath({user, "icons/hicolor/scalable/apps"}), "dravik.svg", icon.readAll().toStdString());
    if (!wroteIcon) return wroteIcon.Failure();
    const auto wroteTypes = Keep(JoinPath({mime, "packages"}), "dravik.xml", MimeFile());
    if (!wroteTypes) return wroteTypes.Failure();
    const auto wroteProgram = Keep(applications, "dravik.desktop", DesktopFile());
    if (!wroteProgram) return wroteProgram.Failure();
    // What the tools return isn't looked at; the files are in place by then.
    if (wroteTypes.Value()) RunProcess({"update-mime-database", mime}, 0, true);
    if (wroteProgram.Value()) RunProcess({"update-desktop-database", applications}, 0, true);
    return {};
}
