/*
 * Tests the summary of an order as plain text and as an HTML page, from the wrapping of a single
 * text up to the printer. CDvWorkOrderGenerator makes the summary in the form chosen at its
 * construction, GenerateSummaryOutput stores it as a file and may print it, and
 * PrintWorkOrderSummary does the same for a job without an order. The texts are compared character
 * by character, because tabs and line ends are their whole layout.
 */
#include "workorders/summary.h"

#include <gmock/gmock.h>

#include "core/settings.h"
#include "platform/notice.h"
#include "platform/print/tests/cups_server.h"
#include "workorders/job_summary.h"
#include "workorders/summary_pages.h"
#include "workorders/tests/order_fixture.h"
#include "workorders/work_order_generator.h"

namespace {

using testing::HasSubstr;
using testing::Not;

TEST(SummaryText, WrapsLongTexts) {
    // 59 characters still fit and 60 don't. A text that is too long is split at its blanks, and
    // every line then ends with a blank and a line end. A single word of 60 is never cut, but the
    // break comes before it all the same, which leaves an empty first line. Line ends in the input
    // count as blanks, so "one" and "two" are joined.
    const std::string fits(59, 'x'), word(60, 'x');
    EXPECT_EQ(WrapText(fits), fits);
    EXPECT_EQ(WrapText(word), "\r\n" + word + " \r\n");
    EXPECT_EQ(WrapText("one\r\ntwo " + fits), "one two \r\n" + fits + " \r\n");
}

TEST(SummaryText, TellsTheTimeOfAFile) {
    struct Case {
        int hour;
        const char* text;
    };
    // Hours 0 and 12 are both written as 12, and only AM and PM tell them apart.
    for (const Case& c :
         {Case{14, "03/03/2010 02:05:09 PM"}, {0, "03/03/2010 12:05:09 AM"}, {12, "03/03/2010 12:05:09 PM"}}) {
        std::tm time{};
        // The year counts from 1900 and the month from 0, so 110 and 2 are March 2010.
        time.tm_year = 110, time.tm_mon = 2, time.tm_mday = 3, time.tm_hour = c.hour, time.tm_min = 5, time.tm_sec = 9;
        EXPECT_EQ(FormatFileTime(time), c.text);
    }
}

class Summary : public OrderTest {};

TEST_F(Summary, HoldsTheWholeOrder) {
    _tagWorkOrderData order;
    // Left out of the count, the list and the numbering, so "<i>.plt" is the second file below and
    // not the third.
    auto unticked = File("unticked.plt");
    unticked->record->enabled = 0;
    AddSet(order, "Plans", SaveJob("Job", List(File("a.plt"), std::move(unticked), File("<i>.plt"))), {2});
    order.FormOrderDate = "today";
    order.FormPO = "12 & 7";
    order.FormArchive = true;
    WriteField(order.Address.contactName, "Bob");
    WriteField(order.Address.city, "Ulm");

    // The same order in both forms: the text shows "<i>" and "&" as they are, the page has to
    // escape them.
    CDvWorkOrderGenerator plain(false), page(true);
    ASSERT_TRUE(plain.GenerateSummaryFromRecord("17", order));
    EXPECT_EQ(
        plain.GetSummary(),
        "Order Number: \t17\r\nOrder Date: \ttoday\r\n\t\r\nOrdered By: "
        "\tBob\r\n\t\tUlm\r\nEmail\t\t\r\ntel\t\t\r\nFax\t\t\r\n"
        "Acct Number\t\r\n\t\r\nProject Name: \t\r\nP.O Number: \t12 & 7\r\nReimbursable: \tNO\r\nReason:  \t\r\n\t\r\n"
        "Due Date: \t\r\nStore on File: \tYES\r\n\t\r\nAdditional Instructions: \t\r\n\t\t\r\n\t\r\nTransmittal File: "
        "\t\r\n\t\t\r\n"
        "\t\r\nDistribution File: \t\r\n\t\t\r\n\t\r\nSet Name: \tPlans\r\n\t\tFile Count: "
        "2\r\n\t\ta.plt\r\n\t\t<i>.plt\r\n\t\r\n"
        "Recipient(s): \t\r\n\t-----------------------\r\n\t\tAnn <b>\r\n\t\tBinding: Staple\r\n\t\tDelivery: \r\n\t\tSets: "
        "2\r\n");

    ASSERT_TRUE(page.GenerateWorkOrder(out.path, "Order", order));
    EXPECT_THAT(page.GetSummary(), HasSubstr("<td>2)&nbsp;</td><td>&lt;i&gt;.plt</td><td>100%</td>"));
    EXPECT_THAT(page.GetSummary(), HasSubstr("12 &amp; 7"));
    // The recipient is called "Ann <b>". Unescaped, the tag would stand right before the line end.
    EXPECT_THAT(page.GetSummary(), Not(HasSubstr("<b>\r")));
    EXPECT_THAT(page.GetSummary(), testing::EndsWith("</body></html>"));

    const std::string path = page.GenerateSummaryOutput(out.In("Logs/"), "Order", false, false, true);
    EXPECT_EQ(path, out.In("Logs/Order.htm"));
    EXPECT_EQ(ReadWholeFile(path).Value(), page.GetSummary());
    // 792 by 1224 points are 11 by 17 inches, at 72 points to the inch.
    EXPECT_NE(ReadWholeFile(path + ".pdf").Value().find("/MediaBox [0 0 792.000000 1224.000000]"), std::string::npos);
    // Another order of this number has its own, as often as they are made.
    CDvWorkOrderGenerator other(true);
    order.FormPO = "13";
    ASSERT_TRUE(other.GenerateSummaryFromRecord("Order", order));
    // Written in turn and twice, each summary finds its own file again: "Order" stays with the
    // first order and "Order_1" with the other, and there is no "Order_2".
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(other.GenerateSummaryOutput(out.In("Logs/"), "Order", false, false, true),
                  out.In("Logs/Order_1.htm"));
        EXPECT_EQ(page.GenerateSummaryOutput(out.In("Logs/"), "Order", false, false, true), path);
    }
    EXPECT_TRUE(FileExists(out.In("Logs/Order_1.htm.pdf")));
    EXPECT_EQ(ReadWholeFile(path).Value(), page.GetSummary());
    // The slash of the name becomes "_", so the file stays in the folder of the logs.
    EXPECT_EQ(plain.GenerateSummaryOutput(out.In("Logs/"), "../Order", false, false, false),
              out.In("Logs/.._Order.txt"));
}

TEST(SummaryPage, ComesOutOfThePrinter) {
    const CupsServer server;
    Spooler spooler(server.Name());
    const Status printed = PrintSummaryPage("<h2>Order</h2>", "17", "plotter", spooler);
    ASSERT_TRUE(printed) << printed.Failure().text;
    EXPECT_FALSE(server.Take("plotter").empty());
    // An unknown printer has to be reported as a failure, not passed over.
    EXPECT_FALSE(PrintSummaryPage("x", "17", "nowhere", spooler));
}

TEST_F(Summary, OfAJobAloneIsPlainText) {
    _tagJobSettings job;
    WriteField(job.jobNumber, "17");
    WriteField(job.userName, "Ann");
    WriteField(job.account, "Harbour & Co");
    WriteField(job.notes, "Roll them");
    job.reimbursable = 1;
    JobFileList files = List(File("unticked.plt"), File("a.plt"));
    files[0]->record->enabled = 0;
    setenv("CUPS_SERVER", "localhost:1", 1);  // there is no printer here, the file stays
    PrintWorkOrderSummary(job, files, false);
    Notices notices;
    for (const bool html : {false, true}) {
        // Collects the notices of this round only, so that Take finds exactly one for each form.
        const NoticesTo here(&notices);
        CDvWorkOrderGenerator(html).GenerateSummaryOutput(out.In("Logs/"), "Order", false, true, false);
        EXPECT_THAT(notices.Take(), testing::ElementsAre(HasSubstr("Failed to print workorder summary: ")));
    }
    // The summary of a job alone is written to this file before it is printed. As the printing
    // failed it can still be read here.
    const auto text = ReadWholeFile(JoinPath({CSettingsManager().GetTempPath(), "wo.txt"}));
    ASSERT_TRUE(text);
    EXPECT_EQ(
        text.Value(),
        "Order Number: \t17\r\nOrder Date: \t\r\n\t\r\nOrdered By: \tAnn\r\n\t\tHarbour & Co\r\nAcct Number\t\r\n\t\r\n"
        "Project Name: \t\r\nP.O Number: \t\r\nReimbursable: \tYES\r\nReason: \t\r\n\t\r\nDue Date: \t\r\n\t\r\n"
        "Files: \t\r\n\t\ta.plt\r\nAddl Info: \t\r\nRoll them\t\r\n");
}

}  // namespace
