#include <QApplication>

#include "platform/application.h"
#include "windows/controls/house_style.h"
#include "windows/frame/application.h"
#include "windows/frame/start_up.h"

int main(int argc, char** argv) {
    const CommandLine line = CommandLine::Parse({argv + 1, argv + argc});
    if (line.createQueue) {  // also where there is no screen
        const QCoreApplication application(argc, argv);
        AfterApplicationMade();
        return CreateQueueFromCommandLine(line);
    }
    QApplication application(argc, argv);
    QApplication::setApplicationName("Dravik");
    AfterApplicationMade();
    ApplyHouseStyle(application);
    return CDravikApp().Run(line);
}
