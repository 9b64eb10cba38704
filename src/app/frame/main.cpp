#include <QApplication>

#include "app/frame/main_frame.h"
#include "platform/application.h"

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    AfterApplicationMade();
    CDVMainFrame frame;
    frame.showMaximized();
    return application.exec();
}
