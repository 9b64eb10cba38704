#include <QApplication>

#include "app/controls/house_style.h"
#include "app/frame/application.h"
#include "app/frame/start_up.h"
#include "platform/application.h"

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
