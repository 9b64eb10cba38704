#include "companions/orderfetch/queue_window.h"

#include <gmock/gmock.h>

#include <QCheckBox>
#include <QDesktopServices>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include "companions/orderfetch/pause_dialog.h"
#include "companions/orderfetch/queue_list.h"
#include "jobs/tests/temp_folder.h"
#include "orderfetch/tests/order_files.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

/// In place of the desktop's file manager.
class OpenedFolders : public QObject {
    Q_OBJECT
public:
    // The handler is registered for the whole process and called by the slot's name as a string,
    // so renaming Open would break it without a compile error. It has to be removed before this
    // object goes.
    OpenedFolders() { QDesktopServices::setUrlHandler("file", this, "Open"); }
    ~OpenedFolders() override { QDesktopServices::unsetUrlHandler("file"); }
    std::vector<std::string> paths;
public slots:
    void Open(const QUrl& url) { paths.push_back(url.toLocalFile().toStdString()); }
};

class QueueWindow : public testing::Test {
protected:
    QueueWindow() { package.destination = destination.path; }
    // Puts a file on the server for each sheet and returns the path of the order. Ids with "404"
    // fail all the same, as the test of failed documents relies on.
    std::string Put(const std::vector<TestSheet>& sheets, const std::string& name = "order.vjt") const {
        for (const TestSheet& sheet : sheets) served.Put(sheet.id, "drawing");
        return served.Put(name, OrderText(server, sheets));
    }
    static QPushButton* Button(const QWidget& window, const QString& text) {
        for (QPushButton* button : window.findChildren<QPushButton*>())
            if (button->text().remove('&') == text) return button;
        ADD_FAILURE() << text.toStdString();
        return nullptr;
    }
    static CDnldList& List(const QWidget& window) { return *window.findChild<CDnldList*>(); }
    // Replaces the selection, so that exactly the given rows are selected.
    static void Select(const QWidget& window, std::initializer_list<int> rows) {
        List(window).clearSelection();
        for (const int row : rows)
            List(window).selectionModel()->select(List(window).model()->index(row, 0), QItemSelectionModel::Select);
    }
    std::vector<int> States() const {
        std::vector<int> states;
        for (const auto& document : package.Documents()) states.push_back(document->state);
        return states;
    }
    std::string Report() const {
        const auto report = ReadWholeFile(served.In("report"));
        return report ? report.Value() : "";
    }

    // The window keeps a reference to the package. Tests create it as a local variable, so it is
    // destroyed before these members.
    const TempFolder served, destination;
    TestServer server{"orders", served.path};
    CFolderPackage package;
    AnsweringOperator answers;
    OpenedFolders opened;
};

TEST_F(QueueWindow, TheLastDocumentEndsTheRun) {
    package.source = OrderSource::OrderService;
    ASSERT_TRUE(package.Load(Put({{"sheet 1", "a.plt"}, {"sheet 2", "b.plt"}})));
    CDnldDlg window(package);
    BringUp(window);
    window.Refill();
    // Returns because the window ends the run after the last document; 0 means that all were
    // completed.
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_TRUE(window.HasEnded());
    EXPECT_THAT(answers.asked, ElementsAre("Download Completed Successfully\n" + destination.path));
    EXPECT_THAT(opened.paths, ElementsAre(destination.path));
    EXPECT_TRUE(FileExists(destination.In("A/Plans/b.plt")));
    // The ampersand in the package id has to arrive escaped, as the report is XML.
    EXPECT_THAT(Report(), StartsWith("<ravelo packageid=\"p&amp;1\" downloadid=\"order 7\""));
    EXPECT_EQ(std::ranges::count(Report(), '\n'), 1) << "reported once";
}

TEST_F(QueueWindow, FailedOnesWaitForTheOperator) {
    ASSERT_TRUE(package.Load(Put({{"sheet 1", "a.plt"}, {"404 1", "b.plt"}, {"404 2", "c.plt"}})));
    CDnldDlg window(package);
    BringUp(window);
    window.Refill();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !answers.asked.empty(); }, 20000));
    EXPECT_THAT(answers.asked, ElementsAre(StartsWith("Download Incomplete")));
    EXPECT_FALSE(window.HasEnded());
    Select(window, {1, 2});
    Button(window, "Retry Failed")->click();
    // Both rows were selected, but one document runs at a time: right after the click the second
    // still counts as failed.
    EXPECT_THAT(States(), ElementsAre(kDocumentComplete, kDocumentRunning, kDocumentFailed));
    // With the box checked the window no longer stays open for failed documents, and the exit code
    // 1 tells of them.
    window.findChild<QCheckBox*>()->setChecked(true);
    EXPECT_EQ(QApplication::exec(), 1);
}

TEST_F(QueueWindow, PausesMovesAndDeletes) {
    // The slow first sheet is still running while the buttons are tried, so the others are sure to
    // wait.
    ASSERT_TRUE(
        package.Load(Put({{"slow 1", "a.plt"}, {"sheet 2", "b.plt"}, {"sheet 3", "c.plt"}, {"sheet 4", "d.plt"}})));
    CDnldDlg window(package);
    BringUp(window);
    window.Refill();
    ASSERT_EQ(package.Documents()[0]->state, kDocumentRunning);
    Select(window, {1});
    EXPECT_FALSE(Button(window, "Move Up")->isEnabled()) << "not above the one that runs";
    window.close();
    EXPECT_FALSE(window.HasEnded()) << "the window is only minimised while documents wait";
    window.showNormal();

    // Has to be set up before the click on Pause, which does not return until the dialog is
    // closed. "13:00" is refused with a message and the dialog stays, since hours go by the
    // 12-hour clock; "11:59" with the last choice is accepted as 11:59 PM.
    WhenShown<CPauseDlg>([](CPauseDlg& dialog) {
        dialog.findChildren<QRadioButton*>()[1]->click();
        dialog.findChild<QLineEdit*>()->setText("13:00");
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible());
        dialog.findChild<QLineEdit*>()->setText("11:59");
        dialog.findChildren<QRadioButton*>()[3]->click();
        dialog.accept();
    });
    Button(window, "Pause...")->click();
    EXPECT_THAT(answers.asked[0], HasSubstr("must be specified as HH:MM"));
    // Pausing takes the running document back to the same state as those not yet begun.
    EXPECT_THAT(States(), ElementsAre(1, 1, 1, 1));
    EXPECT_THAT(window.findChildren<QLineEdit*>()[1]->text().toStdString(), StartsWith("Paused until 11:59 PM "));

    // Rows 2 and 3 are c and d. They move to the front in their own order, giving c, d, a, b, and
    // the selection goes with them; rows 2 and 3 are then a and b, which are deleted.
    Select(window, {2, 3});
    Button(window, "Move to First")->click();
    EXPECT_EQ(package.Documents()[0]->name + package.Documents()[1]->name, "c.pltd.plt");
    EXPECT_THAT(List(window).SelectedRows(), ElementsAre(0, 1));
    Select(window, {2, 3});
    Button(window, "Delete")->click();
    EXPECT_THAT(answers.asked.back(), HasSubstr("include 2 not yet"));
    EXPECT_EQ(package.Count(), 2);
    Button(window, "Continue")->click();
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST_F(QueueWindow, FurtherPackagesJoinTheQueue) {
    package.automatic = true;
    ASSERT_TRUE(package.Load(Put({{"sheet 1", "a.plt"}})));
    CDnldDlg window(package);
    BringUp(window);
    window.Refill();
    int loaded = 0;
    // A package that cannot be read is passed over: its callback is not called, the next one still
    // joins, and the exit code stays 0. In an automatic run nothing is asked about it.
    window.TakePackage(served.Put("bad.vjt", "nothing"), [&] { ++loaded; });
    window.TakePackage(Put({{"sheet 2", "b.plt"}}, "second.vjt"), [&] { ++loaded; });
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(loaded, 1);
    EXPECT_TRUE(FileExists(destination.In("A/Plans/b.plt")));
    EXPECT_THAT(answers.asked, ElementsAre());
}

}  // namespace

#include "queue_window_test.moc"
