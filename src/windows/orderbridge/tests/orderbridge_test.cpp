/*
 * Runs the order bridge library from its entry points against a local order server, with the
 * windows driven as an operator would drive them. The fixture fills a table of files, starts the
 * library and stops it after each test. RunWizard arranges the steps for the moment the wizard
 * appears and then makes the blocking call, so the checks inside the steps run while the wizard is
 * open. Questions that come up meanwhile are answered by the operator object, whose `asked` list
 * the tests compare. The last test works without the fixture, because it needs the library not yet
 * started.
 */
#include "windows/orderbridge/orderbridge.h"

#include <gmock/gmock.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QLabel>
#include <QRadioButton>
#include <QTableWidget>
#include <QTreeWidget>

#include "core/settings.h"
#include "jobs/file_record.h"
#include "jobs/tests/temp_folder.h"
#include "platform/text.h"
#include "windows/controls/property_sheet.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/orderbridge/tests/order_server.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Answers the question about missing files separately. That question is told from other boxes by
// its Yes, No and Cancel buttons, so a test can change this answer without touching the rest.
class MissingFileOperator : public AnsweringOperator {
public:
    int ShowMessageBox(const std::string& text, const std::string& caption, unsigned style, int time, int usual,
                       bool* by) override {
        // The base is called for each box, so that its handling of the question takes place even
        // where its answer is replaced.
        const int answer = AnsweringOperator::ShowMessageBox(text, caption, style, time, usual, by);
        return (style & kBoxButtons) == kBoxYesNoCancel ? aboutMissing : answer;
    }
    int aboutMissing = kAnswerNo;
};

class OrderBridge : public testing::Test {
protected:
    // Project 7 gets three current sheets and one historical one. Sheet B points to lost.plt,
    // which is never put into the folder, and so stands for a missing file. The quotes in the
    // issue and the type check that such values survive the queries.
    void SetUp() override {
        ASSERT_TRUE(server.started);
        for (const char* name : {"a.plt", "b.plt"}) folder.Put(name, "IN;SP1;PU0,0;PD400,400;");
        AddFile("A", "i1", "A", 0, "2015-03-07", "a.plt");
        AddFile("B", "i'2", "S''t", 0, "2015-03-08", "lost.plt");
        AddFile("C", "i'2", "E", 0, "2015-03-08", "b.plt");
        AddFile("old", "i1", "A", 1, "2014-01-01", "a.plt");
        ASSERT_EQ(InitLibrary(server.Settings()), 1);
    }
    void TearDown() override { UnInitLibrary(); }

    // The issue is escaped here but the type is not, so callers write a quote in a type doubled:
    // "S''t" is stored as S't, while "i'2" is passed plainly.
    void AddFile(const std::string& sheet, const std::string& issue, const std::string& type, int historical,
                 const std::string& date, const std::string& name) {
        const Status added = server.database.Execute(Format(
            "insert into files values ('7', '%s', '%s', %d, '%s', '%s', '24x36', '%s', 'x', 150)",
            EscapeSql(issue).c_str(), type.c_str(), historical, date.c_str(), sheet.c_str(), folder.In(name).c_str()));
        ASSERT_TRUE(added) << added.Failure().text;
    }

    // Buttons of hidden pages are skipped, and the mnemonic mark is removed before comparing, so
    // "&Public" would match "Public". A missing button fails the test but lets the steps go on.
    static void Click(QWidget& window, const QString& text) {
        for (auto* button : window.findChildren<QAbstractButton*>())
            if (button->isVisible() && button->text().remove('&') == text)
                return QTest::mouseClick(button, Qt::LeftButton);
        ADD_FAILURE() << "no button " << text.toStdString();
    }
    // Finds the list of the page now in front. Call it again after changing pages, since a
    // reference taken earlier still means the former page's list.
    static QTreeWidget& Tree(QWidget& window) {
        for (auto* tree : window.findChildren<QTreeWidget*>())
            if (tree->isVisible()) return *tree;
        throw std::runtime_error("no list");
    }
    static std::vector<std::string> Column(const QTreeWidget& tree, int column) {
        std::vector<std::string> texts;
        for (int i = 0; i < tree.topLevelItemCount(); ++i)
            texts.push_back(tree.topLevelItem(i)->text(column).toStdString());
        return texts;
    }
    // The row is a position in the project list as it is shown at that moment, so it depends on
    // the sort order that the first test checks.
    static void OpenProject(QWidget& wizard, int row) {
        Tree(wizard).setCurrentItem(Tree(wizard).topLevelItem(row));
        Click(wizard, "Next >");
    }
    /// The sheets of the preview, in order.
    static std::string Sheets(QWidget& wizard) {
        const auto* table = wizard.findChild<QTableWidget*>();
        std::string sheets;
        for (int i = 0; i < table->rowCount(); ++i) sheets += table->item(i, 1)->text().toStdString();
        return sheets;
    }
    // The steps must be registered before the library is called, because that call returns only
    // when the wizard has closed. A wizard that the steps leave open is rejected, which makes
    // cancelling the default ending and keeps a test from hanging.
    int RunWizard(std::function<void(QDialog&)> steps) {
        WhenShown<CDVTPropertySheet>([=](CDVTPropertySheet& wizard) {
            steps(wizard);
            if (wizard.isVisible()) wizard.reject();
        });
        return BuildJobFromRAvelo(files, settings);
    }

    const TempFolder folder;
    OrderServer server;
    MissingFileOperator answers;
    JobFileList files;
    _tagJobSettings settings;
};

// Walks through both pages and cancels at the end. One file definition is put in the list
// beforehand, so that a change to the caller's files or settings would show.
TEST_F(OrderBridge, AProjectBecomesAJob) {
    const auto unchanged = settings;
    files.push_back(CreateJobFileDef("1.0"));
    EXPECT_EQ(RunWizard([&](QDialog& wizard) {
        // The order is checked too: P-100 follows P-10, and the lower case p-1 comes after both.
        EXPECT_THAT(Column(Tree(wizard), 0), ElementsAre("", "P-10", "P-100", "p-1"));
        Click(wizard, "Next >");
        EXPECT_THAT(answers.asked, ElementsAre("Please select project"));
        Click(wizard, "Public");
        EXPECT_THAT(Column(Tree(wizard), 1), ElementsAre("Library"));
        Click(wizard, "Private");

        OpenProject(wizard, 2);
        EXPECT_THAT(Column(Tree(wizard), 0), ElementsAre("Architecture", "Structure", "Electric"));
        auto* date = wizard.findChild<QDateEdit*>();
        auto* issue = wizard.findChild<QComboBox*>();
        // The date is an upper limit. Up to March 7 only A qualifies, and a day later B and C join
        // it.
        date->setDate({2015, 3, 7});
        Press(Qt::Key_Return);  // asks for the set, doesn't end the wizard
        EXPECT_EQ(Sheets(wizard), "A");
        date->setDate({2015, 3, 8});
        Click(wizard, "Build Current Set");
        EXPECT_EQ(Sheets(wizard), "ABC");
        // With no type ticked the set held all types; the first tick narrows it to Structure,
        // which is sheet B alone.
        Tree(wizard).topLevelItem(1)->setCheckState(0, Qt::Checked);
        Click(wizard, "Build Current Set");
        EXPECT_EQ(Sheets(wizard), "B");
        Tree(wizard).topLevelItem(0)->setCheckState(0, Qt::Checked);
        Click(wizard, "Build Current Set");
        EXPECT_EQ(Sheets(wizard), "AB");
        Click(wizard, "Select All");
        // Index 2 is the issue i'2, to which B and C belong. All types are ticked at this point,
        // so only the issue keeps A out.
        issue->setCurrentIndex(2);
        Click(wizard, "Build Current Set");
        EXPECT_EQ(Sheets(wizard), "BC");
        Tree(wizard).topLevelItem(2)->setCheckState(0, Qt::Unchecked);
        Click(wizard, "Build Current Set");
        EXPECT_EQ(Sheets(wizard), "B") << "one is taken out again";
        // Still only the question about the project: none of the sets built so far raised a
        // message.
        EXPECT_EQ(answers.asked.size(), 1u);
        // The only historical sheet belongs to i1, while i'2 is still chosen, so nothing is found.
        // Index 0 lifts that limit and "old" appears.
        Click(wizard, "Build Historical Set");
        EXPECT_EQ(answers.asked.back(), "No files found");
        issue->setCurrentIndex(0);
        Click(wizard, "Build Historical Set");
        EXPECT_EQ(Sheets(wizard), "old");

        // Another project begins anew.
        Click(wizard, "< Back");
        OpenProject(wizard, 3);
        EXPECT_EQ(Sheets(wizard), "");
        EXPECT_THAT(Column(Tree(wizard), 0), ElementsAre("Architecture"));
    }), 0);
    EXPECT_EQ(files.size(), 1u) << "cancelled";
    EXPECT_EQ(settings, unchanged);
}

// Takes the same set three times, once for each answer about lost.plt. No leaves B out and gives
// two files, Yes keeps it and gives three, and Cancel leaves the list empty.
TEST_F(OrderBridge, TheOperatorDecidesOnMissingFiles) {
    const auto takeAll = [](QDialog& wizard) {
        OpenProject(wizard, 2);
        Press(Qt::Key_Return);  // builds the set
        Press(Qt::Key_Return);  // takes it
    };
    // The result is 1 for each of the three answers, so it tells that the wizard was finished and
    // not that files were taken.
    EXPECT_EQ(RunWizard(takeAll), 1);
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(GetFilePath(*files[0]->record), folder.In("a.plt"));
    EXPECT_EQ(GetFilePath(*files[1]->record), folder.In("b.plt"));
    EXPECT_EQ(files[1]->record->zoom, 150);
    EXPECT_EQ(files[1]->record->rotation, 0);
    EXPECT_EQ(ReadField(files[1]->record->paperSize), "24x36");
    EXPECT_EQ(ReadField(settings.dueDate), "2015-03-08");
    EXPECT_EQ(ReadField(settings.projectName), "Tower");
    EXPECT_EQ(ReadField(settings.projectKey), "7");
    EXPECT_THAT(answers.asked, ElementsAre(HasSubstr("lost.plt is not available.")));

    answers.aboutMissing = kAnswerYes;
    EXPECT_EQ(RunWizard(takeAll), 1);
    EXPECT_EQ(files.size(), 3u);
    answers.aboutMissing = kAnswerCancel;
    EXPECT_EQ(RunWizard(takeAll), 1);
    EXPECT_THAT(files, IsEmpty());
}

// Reads an order first without stored connection settings, then with them. The wizard's settings
// from InitLibrary are not enough for this, as the first failure to connect shows.
TEST_F(OrderBridge, AnOrderIsRead) {
    EXPECT_EQ(InitLibrary({}), 0) << "the first settings stay";
    _tagRaveloOrderInfo order;
    EXPECT_EQ(ReadRaveloOrder(order, "55"), 0);
    EXPECT_THAT(GetRVLastError(), HasSubstr("Failed to connect Ravelo Order database, Error ("));

    const auto database = server.Settings();
    const CSettingsManager stored;
    stored.SetOrderDBServer(database.strServer);
    stored.SetOrderDBName(database.strDatabase);
    stored.SetOrderDBUserID(database.strUser);
    stored.SetOrderDBPassword(database.strPassword);
    ASSERT_EQ(ReadRaveloOrder(order, "55"), 1) << GetRVLastError();
    EXPECT_EQ(order.rsOrderInfo.Field("id").ToInt(), 55);
    EXPECT_EQ(order.rsOrderServices.Field("service").ToText(), "fold");
    EXPECT_EQ(order.rsOrderFiles.RecordCount(), 2);
    // Keys from the order end up as quoted text in the condition, with the quotes inside them
    // doubled: k'2 becomes 'k''2'.
    EXPECT_EQ(order.rsFileInfo.Field("Condition").ToText(),
              "Project_Key = 'O''Hara' AND File_Info_Key in('k1','k''2')");

    // Order 56 exists but has no files. The second text begins with a valid number, yet it is
    // refused as a whole and not read as 55.
    for (const auto& [id, error] :
         {std::pair("56", "Failed to read order files , Error ( The order has no files. )"),
          {"55 or 1=1", "Failed to read order details 4, Error ( \"55 or 1=1\" is not the number of an order. )"}}) {
        EXPECT_EQ(ReadRaveloOrder(order, id), 0);
        EXPECT_EQ(GetRVLastError(), error);
    }
    // With one function gone, the message names the step that failed, here number 6, while the
    // same order could be read before.
    ASSERT_TRUE(server.database.Execute("drop function usp_rvo_deliveryinfo_q"));
    EXPECT_EQ(ReadRaveloOrder(order, "55"), 0);
    EXPECT_THAT(GetRVLastError(), HasSubstr("order details 6"));
}

// Breaks the database while the wizard is open. Each failure must be told to the operator and
// leave the wizard usable for the next step.
TEST_F(OrderBridge, FailuresOfTheDatabaseAreTold) {
    ASSERT_TRUE(server.database.Execute("alter table files rename to gone"));
    EXPECT_EQ(RunWizard([&](QDialog& wizard) {
        OpenProject(wizard, 2);
        Click(wizard, "Build Current Set");
        EXPECT_THAT(answers.asked, ElementsAre(HasSubstr("Failed to get current set from database\nError occured in")));
        // The replacement returns the key column alone, so the query itself succeeds and the
        // failure comes from reading a column that isn't there.
        ASSERT_TRUE(server.database.Execute(
            "drop function usp_dv_project_info_q;"
            "create function usp_dv_project_info_q(strcase text, project_type int default 0, project_key text "
            "default '') returns table (\"Project_Key\" text) language sql as $$select '1'$$"));
        Click(wizard, "< Back");
        OpenProject(wizard, 2);
        EXPECT_THAT(answers.asked.back(),
                    HasSubstr("Unexpected error\nThe database's answer has no column \"Issue_Name\"."));
        EXPECT_THAT(Column(Tree(wizard), 0), IsEmpty());
        Click(wizard, "< Back");
        // The list can't be read again either, and the four private projects remain instead of an
        // empty list.
        Click(wizard, "Public");
        EXPECT_THAT(answers.asked.back(), HasSubstr("Failed to Read Projects Info "));
        EXPECT_EQ(Column(Tree(wizard), 0).size(), 4u) << "the list stays";
    }), 0);
}

// Uses TEST and not the fixture, whose SetUp would start the library. It relies on TearDown having
// stopped the library after the tests that ran earlier in the same process.
TEST(OrderBridgeLibrary, DoesNothingBeforeItIsInUse) {
    JobFileList files;
    _tagJobSettings settings;
    _tagRaveloOrderInfo order;
    EXPECT_EQ(BuildJobFromRAvelo(files, settings), 0);
    EXPECT_EQ(ReadRaveloOrder(order, "1"), 0);
    EXPECT_EQ(GetRVLastError(), "");
    EXPECT_EQ(UnInitLibrary(), 1);
}

}  // namespace
