/*
 * Prints to a CUPS server that each test starts for itself, and examines what comes out. Drawings
 * go through PrinterContext: StartDoc, then StartPage and EndPage around each page, then EndDoc;
 * the output is opened as a PDF and measured. Finished files go through SendFileToPrinterRaw and
 * must arrive byte for byte. The Spooler is given the server's name, so the server has to exist
 * first.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "devices/raw_printing.h"
#include "devices/tests/black_part.h"
#include "platform/print/printer_context.h"
#include "platform/print/tests/cups_server.h"

namespace {

/// A black bar of 100 by 10 mm, 20 mm from the left and 30 mm from the top of the sheet.
void DrawBar(DeviceContext& page) {
    const DeviceCaps& caps = page.GetDeviceCaps();
    // Adding 0.5 rounds to the nearest dot: at 300 dots per inch, 20 mm are 236.2 dots and become
    // 236.
    const auto dots = [&](int mm) { return static_cast<int>(mm * caps.logPixelsX / 25.4 + 0.5); };
    // Drawing starts at the corner of the printable area, not of the sheet. Taking off the offsets
    // puts the bar at the same place on the paper whatever the margins are.
    const int x = dots(20) - caps.physicalOffsetX, y = dots(30) - caps.physicalOffsetY;
    page.FillSolidRect({x, y, x + dots(100), y + dots(10)}, kBlack);
}

}  // namespace

TEST(Printing, DrawnPagesComeOutAtTrueScale) {
    const CupsServer server;
    Spooler spooler(server.Name());
    struct Case {
        const char* name;
        PrinterSetup setup;
        double width, height;  // of the paper, inches
        Box bar;
        const char* options;
    };
    PrinterSetup upright, across, roll, bleed, strip;
    upright.paper = "A4";
    upright.copies = 2;
    across.paper = "iso_a4_210x297mm";
    across.landscape = across.colour = true;
    across.resolution = 300;
    // Lengths are in tenths of a millimeter: 9144 is 914.4 mm or 36 inches, and 15000 is 59.06
    // inches.
    roll.customWidth = 9144;
    roll.customLength = 15000;
    roll.source = "Roll 2";
    // Picks a paper without a left margin from the printer's own list, to print up to the edge.
    for (const PrinterPaper& paper : spooler.Refresh()->Find("plotter")->papers)
        if (paper.left == 0) bleed.paper = paper.name;
    strip.sheetWidth = 3000;
    strip.sheetLength = 30000;
    // Landscape output stays on an upright A4 page with the drawing turned: the bar's 30 to 40 mm
    // from the top become its left and right, and 20 to 120 mm from the left become 297 - 120 =
    // 177 and 297 - 20 = 277 from the top. Custom media are given in whole points, cut off: 300 mm
    // are 850.4 points and become 850, 3000 mm are 8503.9 and become 8503.
    for (const Case& c : {Case{"upright", upright, 8.27, 11.69, {20, 30, 120, 40}, "PageSize=A4"},
                          Case{"across", across, 8.27, 11.69, {30, 177, 40, 277}, "print-color-mode=color"},
                          Case{"full bleed", bleed, 23.39, 33.11, {20, 30, 120, 40}, "PageSize=A1Bleed"},
                          Case{"no paper chosen", strip, 11.81, 118.11, {20, 30, 120, 40}, "media=Custom.850x8503"},
                          Case{"roll", roll, 36, 59.06, {20, 30, 120, 40}, "InputSlot=Roll2 media=Custom.2592x4251"}}) {
        SCOPED_TRACE(c.name);
        auto job = PrinterContext::StartDoc(spooler, "plotter", "bar", c.setup);
        ASSERT_TRUE(job) << job.Failure().text;
        for (int i = 0; i < 2; ++i) {
            auto page = job.Value()->StartPage();
            ASSERT_TRUE(page) << page.Failure().text;
            DrawBar(*page.Value());
            ASSERT_TRUE(job.Value()->EndPage());
        }
        ASSERT_TRUE(job.Value()->EndDoc());

        const std::string path = server.Output("plotter") + ".pdf";
        std::ofstream(path) << server.Take("plotter");
        const auto document = PdfDocument::Open(path);
        ASSERT_TRUE(document) << document.Failure().text;
        // Still two pages where two copies are asked for: copies must not be drawn as further
        // pages.
        ASSERT_EQ(document.Value()->PageCount(), 2);
        EXPECT_NEAR(document.Value()->Page(1).Value().width, c.width, 0.02);
        EXPECT_NEAR(document.Value()->Page(1).Value().height, c.height, 0.02);
        const Box bar = BlackPart(*document.Value(), 1);
        EXPECT_NEAR(bar.left, c.bar.left, 0.2);
        EXPECT_NEAR(bar.top, c.bar.top, 0.2);
        // Comparing the size apart from the position tells a wrong scale from a shifted page.
        EXPECT_NEAR(bar.right - bar.left, c.bar.right - c.bar.left, 0.2);
        EXPECT_NEAR(bar.bottom - bar.top, c.bar.bottom - c.bar.top, 0.2);
        EXPECT_NE(server.Options().find(c.options), std::string::npos) << server.Options();
    }
}

TEST(Printing, ADrawingThatIsDroppedIsNotPrinted) {
    const CupsServer server;
    Spooler spooler(server.Name());
    {
        auto job = PrinterContext::StartDoc(spooler, "plotter", "half", {});
        // The block ends without EndDoc, so the job is destroyed unfinished; neither a queued job
        // nor an output file may remain.
        ASSERT_TRUE(job && job.Value()->StartPage() && job.Value()->EndPage());
    }
    EXPECT_TRUE(spooler.GetJobs().Value().empty());
    EXPECT_FALSE(FileExists(server.Output("plotter")));
    EXPECT_FALSE(PrinterContext::StartDoc(spooler, "raw", "no papers", {}));
    PrinterSetup unknown;
    unknown.paper = "B0";
    PrinterSetup huge;
    // 1200 mm, wider than the plotter takes.
    huge.customWidth = 12000;
    huge.customLength = 10000;
    EXPECT_FALSE(PrinterContext::StartDoc(spooler, "plotter", "too wide", huge));
    EXPECT_FALSE(PrinterContext::StartDoc(spooler, "plotter", "no such paper", unknown));
}

TEST(Printing, FilesAreSentUnchangedOrNotAtAll) {
    const CupsServer server;
    Spooler spooler(server.Name());
    const QTemporaryDir folder;
    // The length is given because the text has a zero byte after "IN;SP1;", where the string would
    // otherwise end. The 16 bytes are the 15 written here and the literal's closing zero. The
    // zero, CR LF and escape bytes would show any conversion on the way.
    const std::string path = folder.filePath("plan's ü.plt").toStdString(), content("IN;SP1;\0\r\n\x1b%-1B", 16);
    std::ofstream(path) << content;
    struct Case {
        const char *printer, *path;
        int result;
        const char* text;
    };
    const std::string missing = path + "x";
    for (const Case& c : {Case{"raw", path.c_str(), 0, ""},
                          {"", path.c_str(), 0, ""},  // nobody there to choose: the default printer
                          {"raw", missing.c_str(), 3, "can't be read"},
                          {"refusing", path.c_str(), 1, "Failed to Start Print Document-("},
                          {"no such", path.c_str(), 9, "Failed to Open Printer-("}}) {
        SCOPED_TRACE(std::string(c.printer) + " " + c.path);
        std::string error;
        EXPECT_EQ(SendFileToPrinterRaw(c.printer, "plan", c.path, error, spooler), c.result);
        EXPECT_NE(error.find(c.text), std::string::npos) << error;
        // Callers can rely on the text: it is empty exactly when the result is 0.
        EXPECT_EQ(error.empty(), c.result == 0);
        if (c.result == 0) {
            // Also holds for the case that names no printer, so "raw" is the default here.
            EXPECT_EQ(server.Take("raw"), content);
        }
    }
    // The server ends a job a moment after its last byte.
    for (int i = 0; i < 200 && !spooler.GetJobs().Value().empty(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_TRUE(spooler.GetJobs().Value().empty());
}
