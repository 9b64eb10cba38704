/*
 * Writes an icon, a description of the file types and a desktop entry below the user's data
 * folder, then has the desktop's databases rebuilt where needed and registers the menu entries.
 * Both texts are built from kTypes, so the types that are described and the types that the program
 * claims to open stay the same. The first file that can't be written ends the work with its error.
 */
#include "windows/frame/file_types.h"

#include <QCoreApplication>
#include <QFile>
#include <QStandardPaths>

#include "menuhook/desktop_entries.h"
#include "platform/paths.h"
#include "platform/process.h"

namespace {

// The name completes the MIME type: "pjt" with "job-ticket" gives application/x-dravik-job-ticket
// for *.pjt.
struct FileType {
    const char *extension, *name, *comment;
};
const FileType kTypes[] = {{"pjt", "job-ticket", "Dravik job"},
                           {"dwo", "work-order", "Dravik work order"},
                           {"vjt", "vexmoor-job-ticket", "Vexmoor job"},
                           {"dvq", "queue", "Dravik queue"}};

// The table's texts go into the XML unescaped, so they must not contain characters such as & or <.
std::string MimeFile() {
    std::string xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                      "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n";
    for (const FileType& type : kTypes)
        xml += std::string("  <mime-type type=\"application/x-dravik-") + type.name + "\">\n    <comment>" +
               type.comment + "</comment>\n    <icon name=\"dravik\"/>\n    <glob pattern=\"*." + type.extension +
               "\"/>\n  </mime-type>\n";
    return xml + "</mime-info>\n";
}

// The list of types ends in a semicolon, as desktop entries want it. %F passes all chosen files as
// separate arguments, which CommandLine::Parse takes as plain paths.
std::string DesktopFile() {
    std::string types;
    for (const FileType& type : kTypes) types += std::string("application/x-dravik-") + type.name + ";";
    return "[Desktop Entry]\nType=Application\nName=Dravik\nComment=Print production\nExec=" +
           DesktopArgument(QCoreApplication::applicationFilePath().toStdString()) +
           " %F\nIcon=dravik\nTerminal=false\nCategories=Graphics;\nMimeType=" + types + "\n";
}

}  // namespace

Status RegisterFileTypes() {
    using Places = QStandardPaths;
    // A trial in a folder of its own leaves the user's desktop alone.
    if (qEnvironmentVariableIsSet("DRAVIK_HOME")) return {};
    const std::string user = Places::writableLocation(Places::GenericDataLocation).toStdString();
    const std::string installed =
        Places::locate(Places::GenericDataLocation, "applications/dravik.desktop").toStdString();
    // An entry outside the user's own folder comes from an installation for everybody, so nothing
    // is added. One inside it doesn't stop the work, which lets the entry follow a program that
    // has moved.
    if (!installed.empty() && !IsBelowFolder(user, installed)) return {};

    QFile icon(":/house/icons/dravik.svg");
    if (!icon.open(QIODevice::ReadOnly)) return Error{"The program's icon is missing."};
    const std::string mime = JoinPath({user, "mime"}), applications = JoinPath({user, "applications"});
    const auto wroteIcon =
        KeepDesktopFile(JoinPath({user, "icons/hicolor/scalable/apps/dravik.svg"}), icon.readAll().toStdString());
    if (!wroteIcon) return wroteIcon.Failure();
    const auto wroteTypes = KeepDesktopFile(JoinPath({mime, "packages/dravik.xml"}), MimeFile());
    if (!wroteTypes) return wroteTypes.Failure();
    const auto wroteProgram = KeepDesktopFile(JoinPath({applications, "dravik.desktop"}), DesktopFile());
    if (!wroteProgram) return wroteProgram.Failure();
    // Each database is rebuilt only on a true result for its own file. What the tools return isn't
    // looked at, so it doesn't decide the outcome of the registration.
    if (wroteTypes.Value()) RunProcess({"update-mime-database", mime}, 0, true);
    if (wroteProgram.Value()) RunProcess({"update-desktop-database", applications}, 0, true);
    return RegisterMenuEntries(user, Places::writableLocation(Places::GenericConfigLocation).toStdString(),
                               ExecutableFolder() + "menuhook");
}
