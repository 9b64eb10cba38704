#include "platform/application.h"

#include <QLocale>
#include <QString>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "platform/text.h"

namespace {

QtMessageHandler g_usualHandler = nullptr;

void TellMissingScreen(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    static bool missing = false;
    if (text.startsWith("could not connect to display")) {
        missing = true;
    } else if (missing && type == QtFatalMsg) {
        std::fputs("The program needs a screen: DISPLAY names none, or one that can't be reached.\n", stderr);
        std::_Exit(EXIT_FAILURE);
    } else if (!missing && text != "This plugin does not support propagateSizeHints()") {  // said for each window
        g_usualHandler(type, context, text);
    }
}

}  // namespace

void AfterApplicationMade() {
    std::setlocale(LC_NUMERIC, "C");
    std::setlocale(LC_TIME, "C");
    std::setlocale(LC_MESSAGES, "C");
    if (QLocale::system().name() == "zh_CN") SetStoredCodePage(936);
}

void BeforeWindows() { g_usualHandler = qInstallMessageHandler(TellMissingScreen); }

bool HelpWasAsked(int argc, char** argv, const char* usage) {
    const std::string_view argument = argc == 2 ? argv[1] : "";
    if (argument != "-h" && argument != "--help") return false;
    std::fputs(usage, stdout);
    return true;
}
