/*
 * Checks what is written down about a dispatched job: the rows of the CSV log and the XML record
 * for tracking clients. It also covers how output files are named and how a file is split into its
 * pages. SampleJob provides a job of four files, two of which count, and the tests alter its
 * fields and compare the output. The log is written to the logs folder under a name made from
 * today's date, so a test removes that file before its first write. Times of writing are replaced
 * by "now" before the texts are compared.
 */
#include <gmock/gmock.h>

#include "core/window_messages.h"
#include "dispatch/dispatch_log.h"
#include "dispatch/file_naming.h"
#include "dispatch/page_files.h"
#include "dispatch/tests/fake_steps.h"
#include "dispatch/tracking_record.h"
#include "jobs/page_expansion.h"
#include "platform/log_file.h"

namespace {

using testing::HasSubstr;

/// Two sheets that count, and two that don't.
std::unique_ptr<CDispatchInfo> SampleJob() {
    const CDeviceInfo oak = Printer("Oak");
    auto item = Job(kDispatchPrint, &oak, {"a.plt", "b.plt", "c.doc", "d.plt"});
    item->settings.copies = 2;
    // The log must turn the line break into a space, or the row would be split in two.
    WriteField(item->settings.notes, "two\r\nlines");
    WriteField(item->settings.submitDate, "today");
    // Multiplies with the 2 copies of the job, so this sheet is printed 4 times.
    item->files[1]->record->copies = 2;
    WriteField(item->files[1]->record->paperSize, "36x48");
    item->files[2]->record->fileType = kFileOffice;
    item->files[3]->record->enabled = 0;
    return item;
}

std::string LogOf(bool daily) {
    std::string folder;
    GetLogsFolder(folder);
    // The name is appended as it is, so the folder must come with its closing separator.
    return folder + FormatTime(LocalTimeNow(), daily ? "%d-%m-%y" : "%m-%y") + ".csv";
}

}  // namespace

TEST(DispatchLog, OneRowAJobOrOneAFile) {
    for (const bool byFile : {false, true}) {
        SCOPED_TRACE(byFile);
        std::remove(LogOf(byFile).c_str());
        auto item = SampleJob();
        if (byFile) item->options |= kDispatchLogFileLevel | kDispatchDailyLogFile;
        EXPECT_TRUE(WriteDispatchLog(*item, true));
        const std::string text = ReadWholeFile(LogOf(byFile)).Value();
        // The header is the first line, and the 2 steps over its line end.
        const size_t header = text.find("\r\n") + 2;
        std::string rows = text.substr(header);
        // A stamp such as "%m/%d/%y %I:%M %p" has 8 + 1 + 5 + 1 + 2 = 17 characters. The loop ends
        // because "now" contains no date.
        for (size_t at; (at = rows.find(FormatTime(LocalTimeNow(), "%m/%d/%y"))) != std::string::npos;)
            rows.replace(at, 17, "now");
        const auto row = [&](const char* file, const char* pages, const char* size, const char* feet) {
            return "\"Harbour\", \"" + std::string(file) + "\", \"\", \"\", \"" + ReadField(item->settings.userName) +
                   "\", \"" + ReadField(item->settings.windowsUserName) +
                   "\", \"Non-Reimbursable\", \"\", \"\", \"Oak\", \"Bond\", \"2\", \"" + pages + "\", " + size +
                   ", \"" + feet + "\", \"today\", \"now\", \"1\", \"PRINT\", \"two lines\", \"\"\r\n";
        };
        // The last figure is the area in square feet for all copies. a.plt: 24 x 36 / 144 = 6,
        // times 2 job copies is 12. b.plt: 36 x 48 / 144 = 12, times 2 file copies and 2 job
        // copies is 48. The job row adds them up to 60 and takes its size from the first sheet.
        EXPECT_EQ(rows, byFile ? row("/plans/a.plt", "1", "\"24.00\", \"36.00\"", "12.00") +
                                     row("/plans/b.plt", "2", "\"36.00\", \"48.00\"", "48.00")
                               : row("", "3", "\"24.00\", \"36.00\"", "60.00"));
        EXPECT_TRUE(WriteDispatchLog(*item, false));
        // With a header of h and rows of r characters, 2(h + r) - h leaves h + 2r: one header and
        // two sets of rows.
        EXPECT_EQ(ReadWholeFile(LogOf(byFile)).Value().size(), text.size() * 2 - header) << "the header stands once";
        item->options &= ~kDispatchEnableJobLogging;
        // Switched-off logging counts as success and leaves the file as it was.
        EXPECT_TRUE(WriteDispatchLog(*item, true));
        EXPECT_EQ(ReadWholeFile(LogOf(byFile)).Value().size(), text.size() * 2 - header) << "switched off";
    }
}

TEST(TrackingRecord, IsTheKnownXml) {
    auto item = SampleJob();
    // Covers the characters that XML needs escaped, and a control character that must be left out.
    WriteField(item->settings.jobName, "A&B \"24\"\x01");
    WriteField(item->settings.userName, "Jörg");
    WriteField(item->settings.windowsUserName, "joerg");
    item->settings.reimbursable = 1;
    WriteField(item->settings.jobNumber, "J7");
    WriteField(item->settings.projectName, "Tower");
    WriteField(item->settings.projectNumber, "P8");
    WriteField(item->settings.phaseName, "Shell");
    WriteField(item->settings.customField, "a~b");
    WriteField(item->settings.billingCode, "B-17");
    WriteField(item->settings.reason, "Review");
    WriteField(item->settings.userNumber, "U9");
    WriteField(item->settings.machineName, "DESK1");
    WriteField(item->settings.paperSize, "36.00x0 in");
    // An old date in the settings must not get into the record, which carries the time of its own
    // making.
    WriteField(item->settings.printedDate, "of the print before");
    const std::string before = FormatTime(LocalTimeNow(), "%m/%d/%y %I:%M %p");
    std::string text;
    ASSERT_TRUE(CDispatchToXML(*item).Build(text));
    if (const size_t now = text.find(FormatTime(LocalTimeNow(), "%m/%d/%y %I:%M %p")); now != text.npos)
        text.replace(now, before.size(), "now");
    // The office file and the disabled one are not listed. The copies of a file stand apart from
    // those of the job, so b.plt shows 2 and not 4.
    EXPECT_EQ(
        text,
        "<printinfo><app name=\"Dravik Server\" version=\"2.0\" machinename=\"DESK1\"/><job>"
        "<jobinfo type=\"print\" name=\"A&amp;B &quot;24&quot;\" number=\"J7\" projectname=\"Tower\" projectnumber=\"P8\" "
        "phasename=\"Shell\" customfield=\"a~b\" billingcode=\"B-17\" reason=\"Review\" copies=\"2\" units=\"Inches\" "
        "outputsize=\"36.00x0 in\" submitdate=\"today\" printeddate=\"now\" media=\"Bond\" pages=\"4\"/>"
        "<userinfo name=\"Jörg\" number=\"U9\" ntusername=\"joerg\"/><printerinfo name=\"Oak\"/><printfileinfo>"
        "<file name=\"a.plt\" path=\"/plans\" imagesize=\"\" outputsize=\"24x36\" media=\"Bond\" copies=\"1\"/>"
        "<file name=\"b.plt\" path=\"/plans\" imagesize=\"\" outputsize=\"36x48\" media=\"Bond\" copies=\"2\"/>"
        "</printfileinfo></job></printinfo>");
}

TEST(TrackingRecord, NobodyIsBilledForOurCoverSheet) {
    const CDeviceInfo oak = Printer("Oak");
    auto item = Job(kDispatchPrint, &oak, {"letter.pdf", "letter.pdf", "plan.plt"});  // of two pages
    for (const size_t page : {0, 1}) {
        // Copies the closing zero of the literal as well: 14 characters and the terminator.
        std::ranges::copy("FILE0000000017", item->files[page]->record->fileId);
        WriteField(item->files[page]->record->paperSize, "11x17");
    }
    item->coverSheet = "FILE0000000017";
    std::string record;
    ASSERT_TRUE(CDispatchToXML(*item).Build(record));
    EXPECT_THAT(record, HasSubstr(" pages=\"1\""));
    EXPECT_THAT(record, HasSubstr("<printfileinfo><file name=\"plan.plt\""));
    // The level is added to the options and never taken away, so the round with 0 has to come
    // first.
    for (const unsigned level : {0u, unsigned{kDispatchLogFileLevel}}) {
        std::remove(LogOf(false).c_str());
        item->options |= level;
        ASSERT_TRUE(WriteDispatchLog(*item, true));
        const std::string log = ReadWholeFile(LogOf(false)).Value();
        // One line for the header and one for plan.plt, so the cover pages get no row of their own
        // at file level.
        EXPECT_EQ(std::ranges::count(log, '\n'), 2) << log;
        // Only plan.plt counts: one page of 24 x 36 / 144 = 6 square feet. The 11x17 of the cover
        // appears neither in the size nor in the area.
        EXPECT_THAT(log, HasSubstr("\"1\", \"24.00\", \"36.00\", \"6.00\""));
    }
}

TEST(FileNaming, PagesAndPatterns) {
    // Only the last extension is replaced, so "plan.rev" survives. The first page gets no page
    // mark, and page index 2 becomes P3.
    EXPECT_EQ(MakeRasterFileName("/in/plan.rev.pdf", 0, 3), "plan.rev_3.tif");
    EXPECT_EQ(MakeRasterFileName("/in/plan.rev.pdf", 2, 3), "plan.rev_P3_3.tif");
    // The number is filled up with zeros to as many digits as there are # signs.
    EXPECT_EQ(ExpandNamePattern("JOB-####", {.N = 42}), "JOB-0042");
    // A file name with path parts must not lead the output into another folder.
    EXPECT_EQ(ExpandNamePattern("<F>_<P:##>", {.P = 7, .F = "../../etc/x"}).find('/'), std::string::npos);
    // The minus sign takes up a place too: "-12" is 3 characters wide.
    EXPECT_EQ(DigitCount(-12), 3);
}

TEST(FileNaming, PagesOfAFileGetTheirOwnEntriesOnce) {
    auto item = Job(kDispatchPrint, nullptr, {"a.pdf", "b.pdf"});
    item->files.front()->runtimeId = 5;
    int told = 0;
    MessageReceiver editor([&](WindowMessage& message) -> intptr_t {
        const auto* file = message.Value<ExpandedFile>();
        // Adds the page count for the expected message and subtracts 1 for one that differs, so a
        // wrong or repeated message shifts the sum away from 3.
        told += message.number == WM_JOB_EXPANDPAGES && message.lParam == 1 && file && file->runtimeId == 5
                    ? file->pageCount
                    : -1;
        return 0;
    });
    item->owner = editor.Handle();
    // The second call finds the file already split and must neither add entries nor tell the
    // editor again.
    for (int i = 0; i < 2; ++i) ExpandFileInstances(*item, 0, 3);
    EXPECT_EQ(told, 3);
    std::string pages;
    for (const auto& file : item->files)
        pages += ReadField(file->record->name) + std::to_string(file->record->page) + " ";
    // The new pages stand directly behind their file, before b.pdf, and are counted from 0.
    EXPECT_EQ(pages, "a.pdf0 a.pdf1 a.pdf2 b.pdf0 ");
}
