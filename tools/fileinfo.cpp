/*
 * Checks the named files one after another with a single checker and prints a line for each. A
 * file that fails is reported and counted, and the rest still get their turn; the exit status is 1
 * if there was a failure. PDF files go through a second, slower colour test unless it was switched
 * off.
 */
#include <cstdio>
#include <cstring>

#include "core/utilities.h"
#include "jobs/file_checker.h"
#include "jobs/file_types.h"
#include "jobs/pdf_color.h"
#include "platform/application.h"

constexpr char kUsage[] = R"(fileinfo [-q] FILE…   type, pages, size, resolution and colour of each file, as a job would take it
-q  leaves out the colour test of PDF files, which draws their pages
)";

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return 0;
    // Known only as the first argument; everything after it is a file.
    const bool quick = argc > 1 && std::strcmp(argv[1], "-q") == 0;
    const int first = quick ? 2 : 1;
    if (first >= argc) return std::fputs(kUsage, stderr), 1;
    if (argv[first][0] == '-') return std::fprintf(stderr, "fileinfo: There is no option %s.\n", argv[first]), 1;
    int failures = 0;
    CFileChecker checker;
    for (int i = first; i < argc; ++i) {
        tagFileCheckInfo info;
        if (const int failure = checker.CheckFile(argv[i], info); failure != 0) {
            std::printf("%-12s %s\n", failure == -1 ? "missing" : "unreadable", argv[i]);
            ++failures;
            continue;
        }
        const bool pdf = info.fileType == kFilePdf || info.fileType == kFilePdfPages;
        if (pdf && !quick) PdfIsColorDocument(argv[i], info.color);
        // Pixels divided by dots per inch give the sheet in inches: 7200 at 200 dpi are 36. An
        // untested PDF shows "?" unless the checker already found colour.
        std::printf("%-12s %4d page%c %15s in %5d dpi %3d bit %-7s %s\n", FindFileType(info.fileType).name,
                    info.pageCount, info.pageCount == 1 ? ' ' : 's',
                    FormatSheetSizeName(static_cast<float>(info.width / info.xResolution),
                                        static_cast<float>(info.height / info.yResolution))
                        .c_str(),
                    info.xResolution, info.bitsPerPixel,
                    info.color     ? "colour"
                    : pdf && quick ? "?"
                                   : "black",
                    argv[i]);
    }
    return failures == 0 ? 0 : 1;
}
