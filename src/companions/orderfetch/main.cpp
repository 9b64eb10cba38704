#include <QApplication>
#include <cstdlib>

#include "app/controls/house_style.h"
#include "app/core/path_map.h"
#include "orderfetch/ui/application.h"
#include "platform/application.h"

int main(int argc, char** argv) {
    const DownloadCommandLine line = DownloadCommandLine::Parse({argv + 1, argv + argc});
    // An automatic run needs nobody, and so no screen.
    if (line.automatic && !std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) setenv("QT_QPA_PLATFORM", "offscreen", 0);
    int own = 1;  // the options are ours
    QApplication application(own, argv);
    AfterApplicationMade();
    ApplyHouseStyle(application);
    LoadPathMap();
    return CDnldApp().Run(line);
}
