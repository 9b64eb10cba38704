#include <QApplication>
#include <cstdlib>

#include "companions/orderfetch/application.h"
#include "core/path_map.h"
#include "platform/application.h"
#include "windows/controls/house_style.h"

int main(int argc, char** argv) {
    const DownloadCommandLine line = DownloadCommandLine::Parse({argv + 1, argv + argc});
    // An automatic run needs nobody, and so no screen.
    if (line.automatic && !std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY"))
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
    int own = 1;  // the options are ours
    QApplication application(own, argv);
    AfterApplicationMade();
    ApplyHouseStyle(application);
    LoadPathMap();
    return CDnldApp().Run(line);
}
