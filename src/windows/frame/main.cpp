#include <QApplication>
#include <cstdio>

#include "core/version_info.h"
#include "platform/application.h"
#include "windows/controls/house_style.h"
#include "windows/frame/application.h"
#include "windows/frame/start_up.h"

namespace {

constexpr char kUsage[] = R"(dravik [JOB…]            opens the jobs, work orders and queues, or an empty job
dravik /f JOB            opens it, whatever its name begins with
dravik /m                a second instance
dravik /c /q NAME FOLDER OUTPUT
                         makes the queue NAME in FOLDER, which turns jobs into TIFF files in OUTPUT
dravik /s SCANNER VALUE DEVICE FORMAT FOLDER
                         scans into the first job
dravik --version
)";

void PrintVersion(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    CFileVersionInfo version;
    version.Load(QCoreApplication::applicationFilePath().toStdString());
    std::printf("Dravik %s\n", version.GetValue("FileVersion").c_str());
}

}  // namespace

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return EXIT_SUCCESS;
    if (argc == 2 && std::string_view(argv[1]) == "--version") return PrintVersion(argc, argv), EXIT_SUCCESS;
    const CommandLine line = CommandLine::Parse({argv + 1, argv + argc});
    if (line.createQueue) {  // also where there is no screen
        const QCoreApplication application(argc, argv);
        AfterApplicationMade();
        return CreateQueueFromCommandLine(line);
    }
    BeforeWindows();
    QApplication application(argc, argv);
    QApplication::setApplicationName("Dravik");
    AfterApplicationMade();
    ApplyHouseStyle(application);
    return CDravikApp().Run(line);
}
