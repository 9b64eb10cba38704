/*
 * Sets up Qt, then the platform and the look, and runs the program.
 */
#include <QApplication>

#include "app/controls/house_style.h"
#include "app/frame/application.h"
#include "platform/application.h"

int main(int argc, char** argv) {
    // Copied first, since QApplication removes its own options from argv.
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    QApplication application(argc, argv);
    QApplication::setApplicationName("Dravik");
    AfterApplicationMade();
    ApplyHouseStyle(application);
    return CDravikApp().Run(arguments);
}
