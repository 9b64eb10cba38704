/*
 * Turns PostScript and PDF drawings into TIFF pages by running the real converter program, and
 * checks names, sheet sizes, reused pages and the reasons given for failures. The first two tests
 * stay with CPostScriptConvertor, which builds the output pattern and the command line; the others
 * go through ConvertFileToPages and look at what lies in the folder afterwards. The pattern is a
 * printf format, so percent signs in folder and file names are a recurring subject. Drawings are
 * programs themselves, and the last tests make sure that they can't reach other files or run on
 * forever.
 */
#include "jobs/ps_convertor.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "jobs/tests/temp_folder.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/text.h"

namespace {

// Makes a drawing with one stroked line on each page. It has no comment about its number of pages,
// and 0 pages leave just the first line, a drawing that prints nothing.
std::string PostScript(int pages) {
    std::string text = "%!PS-Adobe-3.0\n";
    for (int i = 0; i < pages; ++i) text += "72 72 moveto 300 300 lineto stroke showpage\n";
    return text;
}

TEST(PsConvertor, OutputNamesKeepForeignPercents) {
    const TempFolder folder;
    // The folder has to exist: a missing output folder is dropped from the path, as one of the
    // cases shows.
    std::filesystem::create_directory(folder.In("100%d"));
    struct Case { std::string input, output, suffix; bool temporary; std::string pattern, third; };
    // The page number must be the only live format in the pattern, so a percent sign from a folder
    // or a name is doubled, and PagePath turns it back: "50%%s_%d" becomes "50%s_3". A temporary
    // output ignores both name and suffix, and an empty suffix falls back to _%d. The "./" in
    // front of the last name keeps it from starting with %pipe%, which Ghostscript would take for
    // a command to run.
    for (const Case& c :
         {Case{"/plans/site.pdf", folder.path, "_%02d", false, folder.In("site_%02d.tif"), folder.In("site_03.tif")},
          {"/plans/site.pdf", folder.path, "_%02d", true, folder.In("tmpFile%06d.tif"), folder.In("tmpFile000003.tif")},
          {"/plans/50%s.pdf", folder.In("100%d"), "", false, folder.In("100%%d/50%%s_%d.tif"),
           folder.In("100%d/50%s_3.tif")},
          {"/plans/site.pdf", folder.In("missing"), "", false, folder.In("site_%d.tif"), folder.In("site_3.tif")},
          {"%pipe%x.pdf", "", "", false, "./%%pipe%%x_%d.tif", "./%pipe%x_3.tif"}}) {
        SCOPED_TRACE(c.pattern);
        CPostScriptConvertor convertor;
        convertor.SetPageSuffix(c.suffix);
        EXPECT_EQ(convertor.MakeOutputPath(c.input, c.output, c.temporary), c.pattern);
        EXPECT_EQ(CPostScriptConvertor::PagePath(c.pattern, 3), c.third);
    }
    // The width is the number of digits of the page count, so the names sort in page order: 9
    // needs one digit, 12 needs two.
    EXPECT_EQ(CPostScriptConvertor::SuffixForPages(9), "_%01d");
    EXPECT_EQ(CPostScriptConvertor::SuffixForPages(12), "_%02d");
}

TEST(PsConvertor, ArgumentsAreSafeWhateverTheOperatorTypes) {
    const TempFolder folder;
    const std::string input = "/plans/a b.pdf", output = folder.path;
    std::vector<std::string> plain;
    EXPECT_TRUE(CPostScriptConvertor().BuildCommandLine(plain, &input, &output, nullptr, false));
    // Each argument is an element of its own, so the blank in "a b" needs no quotes. The drawing
    // comes last, and -dSAFER stands directly behind the program's name.
    EXPECT_EQ(plain, (std::vector<std::string>{
                         "pdf2tiff", "-dSAFER", "-s", "-dBATCH", "-dNOPAUSE", "-dPrinted=true", "-sDEVICE=tiffg4",
                         "-r400x400", "-sOutputFile=" + folder.In("a b_%d.tif"), "-sPAPERSIZE=letter", input}));
    PsConversionOptions options;
    options.advanced = true;
    // Lines as an operator may type them, with blank ones, quotes and a different line end. The
    // first stays as the program, and the last is replaced by the real input. -dNOSAFER is thrown
    // out and -dSAFER put in. From the output line, found in spite of its capitals, only the
    // folder is kept; the file name is made from the drawing.
    const std::string lines = "pdf2tiff\r\n-dNOSAFER\n\n-dBATCH\n-SOUTPUTFILE=\"" + folder.In("X/..") +
                              "/Old.tif\"\n\"-dUser\"\n\"old.pdf\"\n";
    std::vector<std::string> own;
    EXPECT_TRUE(CPostScriptConvertor(options).BuildCommandLine(own, &input, nullptr, &lines, false));
    EXPECT_EQ(own, (std::vector<std::string>{"pdf2tiff", "-dSAFER", "-dBATCH",
                                             "-sOutputFile=" + folder.In("X/..") + "/a b_%d.tif", "-dUser", input}));
    // Lines that were made from lines stay the same, also in a folder with a percent sign.
    std::filesystem::create_directory(folder.In("5%"));
    const std::string percent = "x\n-sOutputFile=" + folder.In("5%") + "\ny";
    // Runs twice, since the string round loses a character each time. The second round is fed with
    // the result of the first, whose folder already reads "5%%" and mustn't be doubled again to
    // four signs. -dSAFER mustn't be added a second time either, or the output would no longer be
    // at index 2.
    for (std::string text = percent, round = "12"; !round.empty(); round.pop_back()) {
        own.clear();
        EXPECT_TRUE(CPostScriptConvertor(options).BuildCommandLine(own, &input, nullptr, &text, false));
        EXPECT_EQ(own[2], "-sOutputFile=" + folder.In("5%%") + "/a b_%d.tif");
        text = own[0] + "\n" + own[1] + "\n" + own[2] + "\n" + own[3];
    }
    const std::string nothing = "\n\r\n";
    own.clear();
    // Line breaks alone name no program, so the call fails and leaves the list empty.
    EXPECT_FALSE(CPostScriptConvertor(options).BuildCommandLine(own, &input, nullptr, &nothing, false));
    EXPECT_TRUE(own.empty());
}

TEST(PsConvertor, EachPageBecomesAFile) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.In("out%02d");
    std::filesystem::create_directory(options.outputFolder);
    const std::string source = folder.Put("%pipe%100% plan.ps", PostScript(11));
    // The file didn't tell its pages: all come, with names for all.
    const auto pages = ConvertFileToPages(source, 1, options);
    ASSERT_TRUE(pages) << pages.Failure().text;
    ASSERT_EQ(pages.Value().files.size(), 11u);
    EXPECT_TRUE(pages.Value().missing.empty());
    EXPECT_EQ(pages.Value().files[1], JoinPath({options.outputFolder, "%pipe%100% plan_02.tif"}));
    for (const std::string& file : pages.Value().files) EXPECT_TRUE(PictureReader::Open(file)) << file;

    // The same source again, now with 12 pages expected. The eleven that exist come under new
    // names beside the first eleven, which makes 22 files, and page 12 is reported as missing.
    const auto more = ConvertFileToPages(source, 12, options);
    ASSERT_TRUE(more);
    EXPECT_EQ(more.Value().missing, std::vector<int>{12});
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(options.outputFolder), {}), 22)
        << "nothing is left behind";
}

TEST(PsConvertor, DrawingsGetTheSheetThatTheirCommentsTell) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.path;
    // The first mark lies left of and below the origin and shows only if the sheet starts at a
    // negative corner, such as -36 -36. The second ends at 2590 and 1726, just inside a sheet of
    // 2592 x 1728.
    const std::string marks = "\n-30 -20 9 9 rectfill 2560 1700 30 26 rectfill showpage\n";
    struct Case {
        const char* name;
        std::string text;
        uint32_t width, height;
        bool showsMark = false;
        std::string ownLines = {};  // of the operator
    };
    // These lines name the letter sheet and the next ones a4. Letter gives way to the size that
    // the drawing tells, but a4 counts as the operator's choice and wins over the drawing.
    const std::string proposed = "gs\n-dBATCH\n-dNOPAUSE\n-sDEVICE=tiffg4\n-r50\n-sOutputFile=x\n-sPAPERSIZE=letter\nfile";
    const std::string changed = "gs\n-dBATCH\n-dNOPAUSE\n-sDEVICE=tiffg4\n-r50\n-sOutputFile=x\n-sPAPERSIZE=a4\nfile";
    // In front of the drawing lies a picture for other programs.
    const std::string eps = "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 36 36 2628 1764\n27 27 18 18 rectfill\n";
    std::string previewed("\xC5\xD0\xD3\xC6\x70\x17\0\0\0\0\0\0\0\0\0\0\0\0\0\0\x1E\0\0\0\x52\x17\0\0\xFF\xFF", 30);
    // Holds the length of the drawing, 76 bytes, which fits into this single byte. The drawing
    // itself begins at byte 6000, after the filling, and the x behind it doesn't belong to it.
    previewed[8] = static_cast<char>(eps.size());
    previewed.append(6000 - previewed.size(), 'x').append(eps).append("x");
    // Sizes are points / 72 * 50: 2592 x 1728 gives 1800 x 1200 pixels, and a box from -36 gives
    // 2628 / 72 * 50 = 1825. A sheet set by the drawing itself wins. A box that fits on a letter
    // sheet in a plain drawing is taken for its margins and leaves 612 x 792, or 425 x 550 pixels.
    // The box of an embedded figure doesn't count. In an EPS drawing the box goes before the named
    // medium, and one given at the end is found too.
    for (const Case& c :
         {Case{"a.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 2592 1728" + marks, 1800, 1200},
          {"b.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: -36 -36 2592 1728" + marks, 1825, 1225, true},
          {"c.ps", "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 2592 1728" + marks, 1800, 1200},
          {"d.ps", "%!PS-Adobe-3.0\n%%BoundingBox: -36 -36 2592 1728" + marks, 1825, 1225, true},
          {"e.ps", "%!PS-Adobe-3.0\n%%DocumentMedia: D 2304 1440 0 () ()" + marks, 1600, 1000},
          {"own sheet.ps",
           "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 2592 1728\n<</PageSize [144 72]>> "
           "setpagedevice" +
               marks,
           100, 50},
          {"a letter with margins.ps", "%!PS-Adobe-3.0\n%%BoundingBox: 36 36 576 700" + marks, 425, 550},
          {"nothing told.ps", "%!PS" + marks, 425, 550},
          {"box at the end.eps",
           "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: (atend)\n27 27 18 18 rectfill\n%%Trailer\n"
           "%%BoundingBox: 36 36 2628 1764\n",
           1800, 1200, true},
          {"preview.eps", previewed, 1800, 1200, true},
          {"with a figure.ps",
           "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 2592 1728\n%%BeginDocument: b.eps\n%!PS-Adobe-3.0 EPSF-3.0\n"
           "%%BoundingBox: 0 0 72 72\n%%EndDocument" +
               marks,
           1800, 1200},
          {"with a sheet.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%DocumentMedia: A4 595 842 0 () ()\n%%BoundingBox: 0 0 2592 1728" + marks,
           1800, 1200},
          {"own lines.eps", eps, 1800, 1200, true, proposed},
          {"own sheet.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: (atend)\n27 27 18 18 rectfill\n%%BoundingBox: 36 36 90 90\n",
           413, 585, false, changed}}) {
        SCOPED_TRACE(c.name);
        options.advanced = !c.ownLines.empty();
        options.advancedText = c.ownLines;
        const auto pages = ConvertFileToPages(folder.Put(c.name, c.text), 1, options);
        ASSERT_TRUE(pages) << pages.Failure().text;
        const auto picture = PictureReader::Open(pages.Value().files[0]);
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture.Value()->Info().width, c.width);
        EXPECT_EQ(picture.Value()->Info().height, c.height);
        int lowerLeft = 0;
        std::vector<uint8_t> row(picture.Value()->RowBytes());
        for (uint32_t y = 0; y < c.height; ++y) {
            ASSERT_TRUE(picture.Value()->ReadRow(row));
            // Looks at the left end of the last 19 rows. With the corner at -36 -36 the first mark
            // starts 6 points from the left and 16 from the bottom, about 4 and 11 pixels, so it
            // falls into this strip.
            if (y + 20 > c.height) lowerLeft += row[0] != 0;
        }
        EXPECT_EQ(lowerLeft > 0, c.showsMark);
    }
}

TEST(PsConvertor, PagesReplaceNothingAndMissingOnesDontShowOldFiles) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    // With advanced lines the folder comes from the output line below, so this one must have no
    // effect.
    options.outputFolder = "/not/used";
    options.advanced = true;
    options.advancedText =
        "gs\n-dBATCH\n-dNOPAUSE\n-sDEVICE=tiffg4\n-r50\n-sOutputFile=\"" + folder.In("x.tif") + "\"\nfile";
    const std::string source = folder.Put("plan.ps", PostScript(1));
    // Page 1 of the plain name is taken only by the word of the callback, and page 2 of the next
    // name by a file on disk. One taken page rules out the whole set, so both pages move on to
    // "plan (3)".
    const std::string used = folder.In("plan_1.tif"), old = folder.Put("plan (2)_2.tif", "old");
    const auto pages =
        ConvertFileToPages(source, 2, options, nullptr, [&](const std::string& page) { return page == used; });
    ASSERT_TRUE(pages) << pages.Failure().text;
    EXPECT_EQ(pages.Value().files, (std::vector{folder.In("plan (3)_1.tif"), folder.In("plan (3)_2.tif")}));
    // The drawing has 1 page and 2 were expected. The missing one keeps its place in the list, but
    // under a name where no old file could be mistaken for it.
    EXPECT_EQ(pages.Value().missing, std::vector<int>{2});
    EXPECT_EQ(ReadWholeFile(old).Value(), "old");
}

TEST(PsConvertor, PagesOfAnEarlierConversionServeAgain) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.besideSource = true;
    // Writes the same source anew and converts it, with each existing page declared as kept. A
    // failed conversion gives an empty list, which no check below accepts.
    const auto convert = [&] {
        const auto isKept = [](const std::string&) { return true; };
        const auto pages = ConvertFileToPages(folder.Put("plan.ps", PostScript(1)), 1, options, {}, {}, isKept);
        return pages ? pages.Value().files : std::vector<std::string>();
    };
    const std::vector<std::string> first = convert();
    ASSERT_EQ(first, std::vector{folder.In("plan_1.tif")});
    std::string page = ReadWholeFile(first[0]).Value();  // of another day
    // The TIFF page carries its date as text that begins with the year. It is exchanged for
    // another of the same length, so nothing else in the file moves.
    const std::string year = std::to_string(LocalTimeNow().tm_year + 1900) + ":";
    ASSERT_NE(page.find(year), page.npos);
    folder.Put("plan_1.tif", page.replace(page.find(year), 4, "2001"));
    // A page that differs in nothing but its date is used again and not rewritten.
    EXPECT_EQ(convert(), first);
    EXPECT_EQ(ReadWholeFile(first[0]).Value(), page);
    // Half a page no longer matches, so it can't serve. It isn't overwritten either; the new page
    // gets the next free name.
    folder.Put("plan_1.tif", page.substr(0, page.size() / 2));
    EXPECT_EQ(convert(), std::vector{folder.In("plan (2)_1.tif")});
}

TEST(PsConvertor, PagesThatCouldNotBeDrawnWholeAreNamed) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.path;
    // The second page claims compressed content, but the seven bytes of its stream can't be
    // unpacked. The page still comes out, so it isn't missing; it is listed as incomplete. The
    // first page is just empty and counts as whole.
    const std::string pdf = "%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n"
                            "2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2>> endobj\n"
                            "3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 72 72]>> endobj\n"
                            "4 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 72 72] /Contents 5 0 R>> endobj\n"
                            "5 0 obj <</Length 7 /Filter /FlateDecode>> stream\ngarbage\nendstream endobj\n"
                            "trailer <</Root 1 0 R>>\n%%EOF\n";
    const auto pages = ConvertFileToPages(folder.Put("plan.pdf", pdf), 2, options);
    ASSERT_TRUE(pages) << pages.Failure().text;
    EXPECT_TRUE(pages.Value().missing.empty());
    EXPECT_EQ(pages.Value().incomplete, std::vector<int>{2});
}

TEST(PsConvertor, FailuresNameTheirCause) {
    const TempFolder folder;
    PsConversionOptions options;
    options.outputFolder = folder.path;
    const auto damaged = ConvertFileToPages(folder.Put("bad.ps", "%!PS\nnonsense showpage\n"), 1, options);
    ASSERT_FALSE(damaged);
    // The wording comes from the converter program. It has to reach the caller, since it names the
    // word that the drawing failed on.
    EXPECT_NE(damaged.Failure().text.find("undefined in nonsense"), std::string::npos) << damaged.Failure().text;
    // The number of pages was to come at the end, which never arrived.
    options.resolution = 50;
    const std::string head = "%!PS-Adobe-3.0\n%%Pages: (atend)\n", page = "0 0 9 9 rectfill showpage\n";
    // Both drawings give their page. The first announces a count at its end and has none, so it is
    // marked as torn without being a failure.
    const auto torn = ConvertFileToPages(folder.Put("torn.ps", head + page), 1, options);
    const auto whole = ConvertFileToPages(folder.Put("whole.ps", head + page + "%%Trailer\n%%Pages: 1\n"), 1, options);
    ASSERT_TRUE(torn && whole);
    EXPECT_TRUE(torn.Value().torn);
    EXPECT_FALSE(whole.Value().torn);
    // The safe mode keeps files of the station from a drawing.
    EXPECT_FALSE(
        ConvertFileToPages(folder.Put("spy.ps", "%!PS\n(/etc/passwd) (r) file closefile showpage\n"), 1, options));
    // Pages of an earlier conversion outlive a file that has become empty.
    const std::string old = folder.Put("empty_1.tif", "old");
    // A drawing without pages has to fail by itself, although a file with the name of its first
    // page is already there.
    const auto empty = ConvertFileToPages(folder.Put("empty.ps", PostScript(0)), 1, options);
    ASSERT_FALSE(empty);
    EXPECT_NE(empty.Failure().text.find("no page"), std::string::npos) << empty.Failure().text;
    EXPECT_TRUE(FileExists(old));
    options.executable = "/no/such/program";
    EXPECT_FALSE(ConvertFileToPages(folder.Put("good.ps", PostScript(1)), 1, options));
    // The missing program is also noticed without a drawing.
    EXPECT_FALSE(CheckConversionOptions(options));
}

TEST(PsConvertor, DrawingsReachOnlyTheirOwnTemporaryFolder) {
    const TempFolder folder, others;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.path;
    const std::string victim = others.Put("job.pjt", "kept");
    // The victim lies in the folder that the whole process uses for temporary files. The drawing
    // mustn't be able to delete it there, even though that is the usual place for such files.
    ASSERT_EQ(setenv("TMPDIR", others.path.c_str(), 1), 0);
    const auto pages =
        ConvertFileToPages(folder.Put("evil.ps", "%!PS\n(" + victim + ") deletefile showpage\n"), 1, options);
    // The variable belongs to the process, so it is taken back as soon as the conversion is over.
    unsetenv("TMPDIR");
    EXPECT_FALSE(pages);
    EXPECT_EQ(ReadWholeFile(victim).Value(), "kept");
}

TEST(PsConvertor, WhatAKilledProgramLeftGoes) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.path;
    // Both folders look like leftovers, but only the first gets a lock file, which names this
    // computer. That one has to go with the next conversion. Nothing tells whose the second is, so
    // it stays, and the test removes it itself.
    const std::string stale = JoinPath({PrivateTempFolder(), "conversion-killed"}), fresh = stale + "-not";
    for (const std::string& each : {stale, fresh}) std::filesystem::create_directory(each);
    std::ofstream(stale + ".lock") << "anna on " << GetComputerNameString() << " (process 1)";
    EXPECT_TRUE(ConvertFileToPages(folder.Put("plan.ps", PostScript(1)), 1, options));
    EXPECT_FALSE(FileExists(stale));
    EXPECT_TRUE(DeleteFolder(fresh));
}

/// A drawing is a program, and a hot folder has nobody who would cancel it.
TEST(PsConvertor, DrawingsWithoutEndAreEnded) {
    const TempFolder folder;
    PsConversionOptions options;
    options.resolution = 50;
    options.outputFolder = folder.path;
    options.longestPage = std::chrono::seconds(2);
    // Contains the 2 seconds set above; the two have to be changed together.
    constexpr char kLate[] = "no new page came within 2 seconds";
    // The time runs from the last page, so a drawing that hangs after its first page is ended like
    // one that never prints. Endless pages would begin the wait anew each time, which is why their
    // number is limited as well.
    for (const auto& [text, reason] :
         {std::pair("%!PS\n{} loop\n", kLate), std::pair("%!PS\nshowpage {} loop\n", kLate),
          std::pair("%!PS\n{showpage} loop\n", "more than 5000 pages")}) {
        SCOPED_TRACE(text);
        const auto pages = ConvertFileToPages(folder.Put("endless.ps", text), 1, options);
        ASSERT_FALSE(pages);
        EXPECT_NE(pages.Failure().text.find(reason), std::string::npos) << pages.Failure().text;
        // The one entry is the drawing itself.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1) << "nothing is left behind";
    }
}

TEST(PsConvertor, CancelEndsTheProgram) {
    const TempFolder folder;
    PsConversionOptions options;
    options.outputFolder = folder.path;
    const auto cancel = std::make_shared<WaitEvent>(true);
    // A jthread joins when it is destroyed, and it is declared after the event it refers to, so it
    // has ended before the event goes.
    const std::jthread impatient([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        cancel->Set();
    });
    // This drawing never ends by itself. The conversion has to stop when the event is set and then
    // count as failed, with no pages left in the folder.
    EXPECT_FALSE(ConvertFileToPages(folder.Put("endless.ps", "%!PS\n{} loop\n"), 1, options, cancel));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

}  // namespace
