/*
 * Runs work orders from a local test server through CVXJobManager: PromptJobAction asks for action
 * and folder, RunDownloader fetches the sheets, ReadJobTicket turns the ticket into job files, and
 * ConvertDownloadedFiles splits documents into their sheets. The sheet "404 1" is never put on the
 * server, which makes its download fail. Dialogs are answered by handlers registered beforehand,
 * as the prompt opens inside the call.
 */
#include "windows/workorders/hub_jobs.h"

#include <gmock/gmock.h>

#include <QLineEdit>
#include <QRadioButton>

#include "jobs/file_record.h"
#include "jobs/tests/temp_folder.h"
#include "orderfetch/tests/order_files.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class HubJobs : public testing::Test {
protected:
    static void Choose(HubJobAction action, const std::string& folder) {
        WhenShown<CVXJobPromptActionDlg>([=](CVXJobPromptActionDlg& dialog) {
            // Actions count from 1 and follow the order of the radio buttons. The handler runs
            // after this method has returned, so it holds copies.
            dialog.findChildren<QRadioButton*>()[action - 1]->click();
            if (!folder.empty()) dialog.findChild<QLineEdit*>()->setText(QString::fromStdString(folder));
            dialog.accept();
            // Still open means that the input was refused; without the reject the prompt would go
            // on waiting.
            if (dialog.isVisible()) dialog.reject();
        });
    }
    JobFileList Download(CVXJobManager& manager) {
        Choose(kHubDownloadAndOpen, folder.path);
        _tagJobSettings settings;
        JobFileList files;
        // The steps build on each other in this order, and && stops at the first that fails.
        EXPECT_TRUE(manager.PromptJobAction() && manager.RunDownloader() &&
                    manager.ReadJobTicket(settings, files, false));
        return files;
    }
    // Declared before the server, which is built with the path of served.
    const TempFolder served, folder;
    TestServer server{"orders", served.path};
    AnsweringOperator answers;
};

TEST_F(HubJobs, AnOrderBecomesAJob) {
    served.Put("sheet 1", ReadWholeFile(SAMPLES_FOLDER "/three-sheets.djvu").Value());
    const std::string ticket =
        served.Put("order.vjt",
                   OrderText(server, {{"sheet 1", "plan.djvu"}, {"404 1", "lost.plt"}, {"sheet 1", "plan.djvu", "B"}}));
    CVXJobManager manager(ticket);
    Choose(kHubDownloadAndOpen, folder.path);
    ASSERT_TRUE(manager.PromptJobAction());
    EXPECT_EQ(manager.Action(), kHubDownloadAndOpen);
    const Status downloaded = manager.RunDownloader();
    ASSERT_TRUE(downloaded) << downloaded.Failure().text;
    EXPECT_THAT(answers.asked,
                ElementsAre(AllOf(StartsWith("1 of 3 documents could not"), HasSubstr("lost.plt: Object Not Found"))));

    _tagJobSettings settings;
    JobFileList files;
    ASSERT_TRUE(manager.ReadJobTicket(settings, files, false));
    EXPECT_EQ(ReadField(settings.projectName), "Tower");
    EXPECT_EQ(files.size(), 2u);
    ASSERT_TRUE(manager.ConvertDownloadedFiles(files));
    // Two of three documents arrived, with three sheets each: 2 x 3 = 6 files.
    EXPECT_EQ(files.size(), 6u);
    EXPECT_EQ(answers.asked.size(), 1u) << "each failure is told once";

    CVXJobManager again(ticket);
    Choose(kHubOpenOnly, "");  // the folder is remembered
    ASSERT_TRUE(again.PromptJobAction());
    ASSERT_TRUE(again.ReadJobTicket(settings, files, true));
    // The list is replaced, not added to, and the converted sheets are found again.
    EXPECT_EQ(files.size(), 6u);
    EXPECT_THAT(answers.asked.back(), StartsWith("1 of 3 documents are missing:"));
}

/// Two orders with sheets of the same names, as all proposed folders are.
TEST_F(HubJobs, SheetsOfAnotherOrderStayAndArentTakenForItsOwn) {
    served.Put("sheet 1", "new");
    // The last number is the size, and the two texts before it name the folders A/Plans. The
    // served "new" has 3 bytes and fits A101.plt; "of another project" has 18 and doesn't fit the
    // 7 of A102.plt.
    const std::vector<TestSheet> sheets{{"sheet 1", "A101.plt", "A", "Plans", 3}, {"404 1", "A102.plt", "A", "Plans", 7}};
    const std::string ticket = served.Put("order.vjt", OrderText(server, sheets));
    for (const char* name : {"A", "A/Plans"}) ASSERT_TRUE(MakeFolder(folder.In(name)));
    for (const char* name : {"A/Plans/A101.plt", "A/Plans/A102.plt"}) folder.Put(name, "of another project");
    answers.answer = kAnswerNo;
    Choose(kHubDownloadAndOpen, folder.path);
    // No to the question brings the prompt up again, so its handler is registered while the
    // question is open. It then removes itself, as later questions must not wait for another
    // prompt.
    answers.whileAsked = [this] {
        WhenShown<CVXJobPromptActionDlg>([](CVXJobPromptActionDlg& dialog) { dialog.reject(); });
        answers.whileAsked = nullptr;
    };
    CVXJobManager manager(ticket);
    EXPECT_FALSE(manager.PromptJobAction());
    EXPECT_THAT(answers.asked, ElementsAre(HasSubstr("already:\n\nA/Plans/A101.plt\nA/Plans/A102.plt\n")));

    answers.answer = kAnswerYes;
    JobFileList files = Download(manager);
    ASSERT_EQ(files.size(), 1u) << "what failed has another project's drawing under its name";
    EXPECT_EQ(ReadField(files[0]->record->name), "A101.plt");
    EXPECT_EQ(ReadWholeFile(folder.In("A/Plans/A101.plt")).Value(), "new");
    EXPECT_EQ(ReadWholeFile(folder.In("A/Plans/A102.plt")).Value(), "of another project");

    // Nor later, when the order is opened from the folder.
    _tagJobSettings settings;
    CVXJobManager later(ticket);
    Choose(kHubOpenOnly, folder.path);
    ASSERT_TRUE(later.PromptJobAction());
    ASSERT_TRUE(later.ReadJobTicket(settings, files, true));
    ASSERT_EQ(files.size(), 2u);
    // The size on disk differs from the order's, so the sheet is listed but disabled.
    EXPECT_EQ(files[1]->record->enabled, 0);
    EXPECT_THAT(answers.asked.back(), AllOf(StartsWith("These files have another size"), HasSubstr("A102.plt")));
}

/// Sheets of two projects in one order.
TEST_F(HubJobs, SheetsOfOneNameAllComeIntoTheJob) {
    // Each sheet holds its own server name, so the content tells which one a file is.
    for (const char* name : {"sheet 1", "sheet 2"}) served.Put(name, name);
    const std::string ticket =
        served.Put("order.vjt", OrderText(server, {{"sheet 1", "A101.plt"}, {"sheet 2", "A101.plt"}}));
    CVXJobManager manager(ticket);
    JobFileList files = Download(manager);
    ASSERT_EQ(files.size(), 2u);
    // Both want A101.plt in one folder, so the path is taken from the record: two contents need
    // two files.
    EXPECT_EQ(ReadWholeFile(GetFilePath(*files[0]->record)).Value(), "sheet 1");
    EXPECT_EQ(ReadWholeFile(GetFilePath(*files[1]->record)).Value(), "sheet 2");
    EXPECT_THAT(answers.asked, ElementsAre());
}

/// One of them can't be downloaded, the first or the last.
TEST_F(HubJobs, ASheetComesAlsoWhenAnotherOneOfItsNameFails) {
    served.Put("sheet 1", "sheet 1");
    for (const auto& [first, last] : {std::pair("404 1", "sheet 1"), {"sheet 1", "404 1"}}) {
        SCOPED_TRACE(first);
        answers.asked.clear();
        CVXJobManager manager(served.Put("order.vjt", OrderText(server, {{first, "A101.plt"}, {last, "A101.plt"}})));
        const JobFileList files = Download(manager);
        ASSERT_EQ(files.size(), 1u);
        EXPECT_EQ(ReadWholeFile(GetFilePath(*files[0]->record)).Value(), "sheet 1");
        EXPECT_THAT(answers.asked, ElementsAre(AllOf(StartsWith("1 of 2 documents could not"),
                                                     HasSubstr("A101.plt: Object Not Found"))));
        // What the first round stored would otherwise be found as an existing file by the second
        // and bring up a question.
        std::filesystem::remove_all(folder.In("A"));
    }
}

TEST_F(HubJobs, NothingStartsWithoutAnOrderAndAFolder) {
    // These two fail on the ticket itself before a dialog opens, so no answer is prepared.
    EXPECT_THAT(CVXJobManager(served.Put("bad.vjt", "no order")).PromptJobAction().Failure().text,
                HasSubstr("no order package"));
    EXPECT_THAT(CVXJobManager(served.Put("none.vjt", "<ravelo/>")).PromptJobAction().Failure().text,
                HasSubstr("names no documents"));
    CVXJobManager manager(served.Put("order.vjt", OrderText(server, {{"sheet 1", "a.plt"}})));
    // The missing folder is refused, Choose then rejects the prompt, and a cancelled prompt is a
    // failure with an empty text.
    Choose(kHubDownloadOnly, folder.In("missing"));
    EXPECT_EQ(manager.PromptJobAction().Failure().text, "") << "cancelled";
    EXPECT_THAT(answers.asked, ElementsAre("Invalid path for files, please select right path"));
}

}  // namespace
