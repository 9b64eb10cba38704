/*
 * Runs the tests inside a Qt application that has a temporary home folder and, unless told
 * otherwise, no screen.
 */
#include <clocale>
#include <cstdio>
#include <cstdlib>

#include <QTemporaryDir>
#ifdef QT_WIDGETS_LIB
#include <QApplication>
using TestApplication = QApplication;
#else
#include <QGuiApplication>
using TestApplication = QGuiApplication;
#endif

#include <gtest/gtest.h>

#include "platform/application.h"

int main(int argc, char** argv) {
    // The run under a comma locale has to prove that the locale is there.
    if (std::getenv("DRAVIK_EXPECT_COMMA") != nullptr) {
        std::setlocale(LC_ALL, "");
        if (std::localeconv()->decimal_point[0] != ',') {
            std::fputs("The comma locale is not in force.\n", stderr);
            return 1;
        }
    }
    // Made before the application and so removed after it, when nothing of the application can
    // still use the folder.
    const QTemporaryDir home;
    if (!home.isValid()) return 1;
    qputenv("DRAVIK_HOME", home.path().toUtf8());
    // Qt picks its platform while the application is constructed, so this has to be set earlier.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    TestApplication application(argc, argv);
    AfterApplicationMade();
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
