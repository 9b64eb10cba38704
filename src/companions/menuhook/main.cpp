// What file managers start for the chosen files: menuhook file…
#include <QApplication>
#include <QMessageBox>
#include <QStandardPaths>

#include "menuhook/desktop_entries.h"
#include "menuhook/shell_list.h"
#include "platform/application.h"
#include "platform/paths.h"

namespace {

constexpr char kUsage[] = R"(menuhook FILE…         makes a new job of the files and folders
menuhook --register    puts that into the menus of the file managers
menuhook --unregister  takes it out until the next start of the program
)";

bool HasScreen() { return !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"); }

std::string Place(QStandardPaths::StandardLocation place) {
    return QStandardPaths::writableLocation(place).toStdString();
}

Status Work(const std::vector<std::string>& arguments) {
    const std::string data = Place(QStandardPaths::GenericDataLocation),
                      config = Place(QStandardPaths::GenericConfigLocation);
    if (arguments == std::vector<std::string>{"--register"})
        return RegisterMenuEntries(data, config, ExecutableFolder() + "menuhook");
    if (arguments == std::vector<std::string>{"--unregister"}) {
        RemoveMenuEntries(data, config);
        return {};
    }
    // File managers give whole paths.
    if (!arguments.empty() && arguments[0].starts_with("-"))
        return Error{"There is no option " + arguments[0] + ", or it stands alone."};
    if (arguments.empty()) return Error{"No files are chosen."};
    if (!HasScreen()) return Error{"The files can't be shown: neither DISPLAY nor WAYLAND_DISPLAY names a screen."};
    return SubmitPaths(arguments, GetSubmitterPath());
}

}  // namespace

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return EXIT_SUCCESS;
    const Status done = Work({argv + 1, argv + argc});
    if (done) return EXIT_SUCCESS;
    std::fprintf(stderr, "%s\n", done.Failure().text.c_str());
    if (!HasScreen()) return EXIT_FAILURE;
    BeforeWindows();
    QApplication application(argc, argv);
    QMessageBox box(QMessageBox::Warning, "Dravik", QString::fromStdString(done.Failure().text));
    box.setTextFormat(Qt::PlainText);
    box.exec();
    return EXIT_FAILURE;
}
