// What file managers start for the chosen files: menuhook file…
// "--register" puts it into their menus, "--unregister" takes it out.

#include <QApplication>
#include <QMessageBox>
#include <QStandardPaths>

#include "menuhook/desktop_entries.h"
#include "menuhook/shell_list.h"
#include "platform/paths.h"

namespace {

std::string Place(QStandardPaths::StandardLocation place) {
    return QStandardPaths::writableLocation(place).toStdString();
}

Status Work(const std::vector<std::string>& arguments) {
    const std::string data = Place(QStandardPaths::GenericDataLocation),
                      config = Place(QStandardPaths::GenericConfigLocation);
    if (arguments == std::vector<std::string>{"--register"})
        return RegisterMenuEntries(data, config, ExecutableFolder() + "menuhook");
    if (arguments != std::vector<std::string>{"--unregister"}) return SubmitPaths(arguments, GetSubmitterPath());
    RemoveMenuEntries(data, config);
    return {};
}

}  // namespace

int main(int argc, char** argv) {
    const Status done = Work({argv + 1, argv + argc});
    if (done) return EXIT_SUCCESS;
    std::fprintf(stderr, "%s\n", done.Failure().text.c_str());
    if (!qEnvironmentVariableIsSet("DISPLAY") && !qEnvironmentVariableIsSet("WAYLAND_DISPLAY")) return EXIT_FAILURE;
    QApplication application(argc, argv);
    QMessageBox::warning(nullptr, "Dravik", QString::fromStdString(done.Failure().text));
    return EXIT_FAILURE;
}
