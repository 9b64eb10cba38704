/*
 * Reads the command line, prepares Qt and hands over to CDnldApp. Help and a wrong use of the
 * automatic mode are dealt with before Qt starts, so they need no screen. The platform must be
 * chosen before QApplication is made, and the style, language and path map are in place before the
 * first window.
 */
#include <QApplication>
#include <cstdio>
#include <cstdlib>

#include "companions/orderfetch/application.h"
#include "core/path_map.h"
#include "core/strings.h"
#include "platform/application.h"
#include "windows/controls/house_style.h"
#include "windows/controls/translated_windows.h"

namespace {
constexpr char kUsage[] = R"(orderfetch [-a] [-c] [-r] [-s] [-p] [-f FOLDER] [ORDER.vjt]
Downloads the documents of an order. Options stand before the package.
-a  asks nothing and ends by itself
-c  makes folders for issues and disciplines
-r  replaces files that are there already; else the new one gets a number
-s  keeps the package
-p  a package of the order service
-f  where the documents go
)";
}

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return EXIT_SUCCESS;
    const DownloadCommandLine line = DownloadCommandLine::Parse({argv + 1, argv + argc});
    if (line.automatic && line.package.empty()) {
        std::fputs("orderfetch: an automatic run needs an order package.\n", stderr);
        return EXIT_FAILURE;
    }
    // An automatic run needs nobody, and so no screen.
    if (line.automatic && !std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY"))
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
    BeforeWindows();
    // QApplication keeps a reference to this count, so it has to live as long as the application.
    int own = 1;  // the options are ours
    QApplication application(own, argv);
    AfterApplicationMade();
    ApplyHouseStyle(application);
    if (LoadLanguageTable()) TranslateWindows();
    LoadPathMap();
    // The temporary object, with its window, is gone before the QApplication is.
    return CDnldApp().Run(line);
}
