/*
 * Operates the pane that gathers sets into a work order: sets are added, renamed and deleted in
 * its tree, and orders are loaded, saved and printed through its toolbar. A small frame takes the
 * place of the main window and notes which jobs the pane wants opened. Dialogs run inside the call
 * that opens them, so the handler for a dialog has to be registered before the action that brings
 * it up. Questions are recorded in person.asked; person.answer and person.answerOrCancel hold the
 * replies.
 */
#include "windows/workorders/work_order_pane.h"

#include <gmock/gmock.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QToolBar>

#include "core/archiver.h"
#include "core/settings.h"
#include "core/window_messages.h"
#include "dispatch/tests/fake_steps.h"
#include "windows/controls/progress_dialog.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/sendto/printer_options_sheet.h"
#include "windows/workorders/set_info_dialog.h"
#include "windows/workorders/tests/form_driver.h"
#include "workorders/work_order_generator.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class WorkOrderPane : public FormTest {
protected:
    // Frame and document list in one object: Documents() returns the frame itself. Just two of the
    // calls have an effect the tests use, SaveModifiedJobs and OpenFilesInNewJob; the others give
    // empty answers.
    struct Frame : TestFrame, IDocuments {
        explicit Frame(ApplicationServices& lent) : services(lent) {}
        ApplicationServices& Services() override { return services; }
        IDocuments& Documents() override { return *this; }
        IDocumentView* OpenDocument(DocumentKind, const std::string&) override { return nullptr; }
        // Saving succeeds for any job but the one in unsaved, which stands for an operator who
        // cancelled the question.
        bool SaveModifiedJobs(const std::string& path) override { return path != unsaved; }
        IDocumentView* ActiveView() const override { return nullptr; }
        std::optional<DocumentKind> ActiveKind() const override { return {}; }
        bool ActivateDocumentWindow(const std::string&) override { return false; }
        void CloseDocument(IDocumentView*) override {}
        std::string GetNextJobTitle() override { return {}; }
        // Notes the path and reports that no view came of it.
        IDocumentView* OpenFilesInNewJob(const std::string& path) override { return opened.push_back(path), nullptr; }
        ApplicationServices& services;
        std::vector<std::string> opened;
        std::string unsaved;  // the job whose question is answered with Cancel
    };

    void SetUp() override {
        FormTest::SetUp();
        frame.hide();
        BringUp(pane);
    }
    // Reads the names from the tree, where the order is the only top item and its sets are the
    // children, in the order shown.
    std::vector<std::string> Sets() const {
        const QTreeWidgetItem* root = pane.findChild<QTreeWidget*>()->topLevelItem(0);
        std::vector<std::string> names;
        for (int i = 0; i < root->childCount(); ++i) names.push_back(root->child(i)->text(0).toStdString());
        return names;
    }
    // A negative number selects the order itself instead of a set. The tree also takes the focus,
    // since the tests go on with keys such as F2 and Delete.
    void Select(int set) {
        auto* tree = pane.findChild<QTreeWidget*>();
        QTreeWidgetItem* root = tree->topLevelItem(0);
        tree->setCurrentItem(set < 0 ? root : root->child(set));
        tree->setFocus();
    }
    // Finds the command by the text of its toolbar button and fails the test if there is none. For
    // a command that opens a modal dialog it returns only after that has closed.
    void Run(const char* command) {
        for (QAction* action : pane.findChild<QToolBar*>()->actions())
            if (action->text() == command) return action->trigger();
        FAIL() << command;
    }
    void Add(const std::string& name, const std::string& job) {
        auto set = std::make_unique<_tagMOSectionInfo>();
        set->Name = name;
        set->JobPath = job;
        EXPECT_TRUE(pane.AddSet(std::move(set)));
    }
    /// What the operator gives to the choosers that come up, one after the other.
    static void Choose(std::vector<std::string> paths) {
        if (paths.empty()) return;
        // Each path answers one chooser. The handler for the next is registered only after this
        // one has been accepted, so the same chooser can't be caught twice. An empty list ends the
        // chain.
        WhenShown<QFileDialog>([paths](QFileDialog& chooser) {
            chooser.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(paths.front()));
            // accept is protected in QFileDialog but is a slot, so it can be called by its name.
            QMetaObject::invokeMethod(&chooser, "accept");
            Choose({paths.begin() + 1, paths.end()});
        });
    }
    /// A package with one set that has a recipient. The path of its order.
    std::string Package() {
        _tagWorkOrderData order;
        AddSet(order, "Plans", SaveJob("plans", List(File("a.plt"))), {2});
        CDvWorkOrderGenerator generator;
        EXPECT_TRUE(generator.GenerateWorkOrder(out.path, "Order", order)) << generator.GetErrorText();
        return generator.GetWorkOrderPath();
    }

    // Must stand before the pane, which gets a reference to it: members are built in this order
    // and destroyed in reverse.
    Frame frame{services};
    CWorkOrderPane pane{frame};
};

// Names that differ only in case count as the same. The second and third sets get " (2)" and "
// (3)", and a typed name is treated alike: "PLANS (3)" meets "Plans (3)" and becomes "PLANS (3)
// (2)".
TEST_F(WorkOrderPane, SetsOfOneNameStayApart) {
    Add("Plans", "first");
    Add("plans", "second");
    Add("Plans", "third");
    EXPECT_THAT(Sets(), ElementsAre("Plans", "plans (2)", "Plans (3)"));
    Select(0);
    WhenShown<CSetInfoDlg>([](CSetInfoDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText("PLANS (3)");
        dialog.accept();
    });
    Press(Qt::Key_F2);
    EXPECT_THAT(Sets(), ElementsAre("PLANS (3) (2)", "plans (2)", "Plans (3)"));
    // The renamed set is still the current one, so this deletes it and leaves the two others.
    Press(Qt::Key_Delete);
    EXPECT_THAT(Sets(), ElementsAre("plans (2)", "Plans (3)"));
    // With the order itself selected, Delete closes the whole order and asks a different question.
    Select(-1);
    Press(Qt::Key_Delete);
    EXPECT_TRUE(Sets().empty());
    EXPECT_THAT(person.asked, ElementsAre("Are you sure you want to delete this set?",
                                          "Are you sure you want to close the work order?"));
}

TEST_F(WorkOrderPane, OrdersAreLoadedFromFilesAndArchives) {
    const std::string order = Package(), archive = own.In("order.zip");
    std::vector<std::string> files, names;
    const std::string below = "Order/";
    const std::string package = GetFilePart(order, FilePart::Folder);
    // The same search runs twice, first for the files to read and then for their names in the
    // archive, which are put below "Order/". The two lists belong together entry by entry.
    FindFiles(package, "*", kFileNormal | kFileArchive, files);
    FindFiles(package, "*", kFileNormal | kFileArchive, names, &below);
    ASSERT_TRUE(ZipFiles(archive, files, &names));
    // The order file goes into this archive as "a.txt", so there is an archive to open but no
    // order to be found in it by name.
    const std::vector<std::string> noOrder{"a.txt"};
    ASSERT_TRUE(ZipFiles(own.In("none.zip"), {order}, &noOrder));
    // The cases run on one pane and build on each other. The first leaves it empty, the second
    // unpacks the archive into the folder chosen next and shows "Plans", and the order without
    // sets is refused while "Plans" stays.
    const struct {
        std::vector<std::string> chosen;
        std::vector<std::string> sets;
        std::string told;
    } cases[] = {{{own.In("none.zip"), own.path}, {}, "Failed to open work order file from the given zip"},
                 {{archive, own.path}, {"Plans"}, ""},
                 {{own.Put("empty.dwo", "")}, {"Plans"}, own.In("empty.dwo") + "\nThis work order has no sets."},
                 {{order}, {"Plans"}, ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.chosen[0]);
        // Begins with an empty entry, so that back() is valid and equals "" when nothing was told.
        person.asked = {""};
        Choose(c.chosen);
        Run("Load");
        EXPECT_EQ(Sets(), c.sets);
        EXPECT_EQ(person.asked.back(), c.told);
    }

    // An order that lies there stays when the operator wants it to; another folder takes the new one.
    const std::string there = own.In("Order/Order.dwo");
    ASSERT_TRUE(SaveWholeFile(there, "the first order"));
    const TempFolder free;
    person.answer = kAnswerNo;
    // The folder already has an order of that name. After No the pane asks for another one, and
    // that is what the third path answers.
    Choose({archive, own.path, free.path});
    Run("Load");
    EXPECT_THAT(person.asked.back(), HasSubstr("in the folder already:\n\nOrder/"));
    EXPECT_EQ(ReadWholeFile(there).Value(), "the first order");
    EXPECT_TRUE(FileExists(free.In("Order/Order.dwo")));
}

// Whether an order has unsaved changes decides if SaveModified asks. Cancel gives false and keeps
// the sets in place; a save makes the next call return true without a question.
TEST_F(WorkOrderPane, AnOrderThatIsPutTogetherIsNotLost) {
    EXPECT_TRUE(pane.SaveModified());
    Add("Plans", SaveJob("plans", List(File("a.plt"))));
    Add("Details", SaveJob("details", List(File("b.plt"))));
    EXPECT_FALSE(pane.SaveModified());
    const std::string other = Package();
    Choose({other});
    Run("Load");
    EXPECT_THAT(Sets(), ElementsAre("Plans", "Details"));
    EXPECT_THAT(person.asked, ElementsAre("Save Changes to Work Order", "Save Changes to Work Order"));

    person.answerOrCancel = kAnswerYes;
    Choose({own.In("Tower 1.5")});
    EXPECT_TRUE(pane.SaveModified());
    EXPECT_TRUE(pane.SaveModified());
    // The third question came from the first of the two calls; the second found nothing left to
    // save.
    EXPECT_EQ(person.asked.size(), 3u);
    Choose({other});
    Run("Load");
    // The point in the name must not be taken for the start of an extension. Both the folder and
    // the file carry all of "Tower 1.5".
    const std::string saved = own.In("Tower 1.5/Tower 1.5.dwo");
    Choose({saved});
    Run("Load");
    EXPECT_THAT(Sets(), ElementsAre("Plans", "Details"));

    Select(0);
    Press(Qt::Key_Delete);
    WhenShown<QFileDialog>([&](QFileDialog& chooser) {
        // The chooser asks whether to replace the file from within accept, which doesn't return
        // until that is answered. The reply therefore has to be registered first.
        WhenShown<QMessageBox>([](QMessageBox& replace) { replace.button(QMessageBox::Yes)->click(); });
        chooser.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(saved));
        QMetaObject::invokeMethod(&chooser, "accept");
    });
    EXPECT_TRUE(pane.SaveModified());
    EXPECT_THAT(person.asked.back(), HasSubstr("Tower 1.5 already exists."));
    Choose({saved});
    Run("Load");
    // Loading the order again shows that the saved one was replaced and not merged with the old
    // sets.
    EXPECT_THAT(Sets(), ElementsAre("Details"));
}

// An order that has been sent is finished: the next set begins a new one if the operator agrees.
// The test adds sets during the sending, after it, and while the printer options are still open.
TEST_F(WorkOrderPane, ASubmittedOrderIsOverUnlessTheOperatorGoesOnWithIt) {
    CDeviceInfo oak;
    oak.DeviceName = "Oak";
    oak.PrinterType = kPrinterHp;
    devices.AddDevice(oak);
    FakeShop shop;
    CDispatchManager manager(shop.Steps());
    services.dispatcher = &manager;
    CRegistryManager().SetString(kSettingTempPath, out.path, true);
    const std::string job = SaveJob("plans", List(File("a.plt")));
    // Registers what is to happen in the form and then opens it. The handler for the printer
    // options has to be set before the click on submit, which brings them up.
    const auto print = [&] {
        WhenFilled([this] {
            Script("fldLargePrinterList.selectedIndex = 2");
            WhenShown<CPrinterOptionsSheet>([](CPrinterOptionsSheet&) { Press(Qt::Key_Return); });
            Click("btnSubmit");
            EXPECT_TRUE(QTest::qWaitFor([this] { return !form->isVisible(); }, 10000));
        });
        Run("View WorkOrder Form");
    };
    const auto isPrinted = [&] {
        // The list of sent jobs is shared with the sending, which goes on beside the window, so it
        // is read under the shop's lock.
        const std::lock_guard lock(shop.mutex);
        return shop.sent.size() == 1;
    };
    Add("Plans", job);
    // Runs in the middle of the sending. The set is added on the window's thread, and No to the
    // question about a new order makes it join the one being sent. The answer is then set back to
    // Yes for the later steps.
    shop.onSend = [&](CDispatchInfo&, std::string&) {
        return CallOnUi([&] {
            person.answer = kAnswerNo;
            Add("Details", job);
            person.answer = kAnswerYes;
        });
    };
    print();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Sets().size() == 2; }, 20000));
    EXPECT_TRUE(QTest::qWaitFor([] { return !SharedProgressDialog()->isVisible(); }, 20000));
    EXPECT_THAT(person.asked, Contains(HasSubstr("Begin a new one with this set?")));
    EXPECT_FALSE(pane.SaveModified()) << "the added set isn't printed";

    shop.onSend = {};
    shop.sent.clear();
    print();
    // Once the order is printed, the pane has nothing to save and says so without Cancel coming
    // into play.
    EXPECT_TRUE(QTest::qWaitFor(isPrinted, 20000) && QTest::qWaitFor([this] { return pane.SaveModified(); }, 20000));
    // The answer is Yes here, so "Next" replaces the finished sets. "Another" then joins it
    // without a question, because the new order hasn't been sent.
    Add("Next", job);
    EXPECT_THAT(Sets(), ElementsAre("Next"));
    person.asked.clear();
    Add("Another", job);
    EXPECT_THAT(Sets(), ElementsAre("Next", "Another"));
    EXPECT_TRUE(person.asked.empty());

    // It isn't sent after all, but the next one was begun meanwhile.
    EXPECT_TRUE(QTest::qWaitFor([] { return !SharedProgressDialog()->isVisible(); }, 20000));
    // Looks every few milliseconds for a form that comes up again. Such a form would belong to the
    // order begun meanwhile; it is reported and closed, as the test would otherwise hang in it.
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [] {
        auto* again = dynamic_cast<CWorkOrderDlg*>(QApplication::activeModalWidget());
        if (!again) return;
        ADD_FAILURE() << "the form of the next order";
        again->reject();
    });
    WhenFilled([&] {
        Script("fldLargePrinterList.selectedIndex = 2");
        WhenShown<CPrinterOptionsSheet>([&](CPrinterOptionsSheet& sheet) {
            // The order with "Next" and "Another" is unsaved, so beginning a new one also raises
            // the question with Cancel. No lets those sets go.
            person.answerOrCancel = kAnswerNo;
            Add("Later", job);
            watch.start(5);
            sheet.reject();
        });
        Click("btnSubmit");
        EXPECT_TRUE(QTest::qWaitFor([this] { return !form->isVisible(); }, 10000));
    });
    Run("View WorkOrder Form");
    EXPECT_TRUE(QTest::qWaitFor([] { return !SharedProgressDialog()->isVisible(); }, 20000));
    // Gives a form that might still come up the time to do so before the sets are compared.
    QTest::qWait(100);
    EXPECT_THAT(Sets(), ElementsAre("Later"));
    // The dispatcher is local to this test, so the services must let go of it before it is
    // destroyed.
    services.dispatcher = nullptr;
    CRegistryManager().SetString(kSettingTempPath, {}, true);
}

// A job open in its editor may have changes, and the form must not open before they are saved.
// Here the saving is cancelled, so the command returns at once and no dialog is left.
TEST_F(WorkOrderPane, SetsThatAreChangedInTheirEditorsAreSavedBeforeTheOrderGoes) {
    const std::string job = SaveJob("plans", List(File("a.plt")));
    Add("Plans", job);
    EXPECT_TRUE(pane.HasSet(job));
    EXPECT_FALSE(pane.HasSet(""));
    frame.unsaved = job;
    Run("View WorkOrder Form");  // would wait for its end
    EXPECT_FALSE(QApplication::activeModalWidget());
}

// A message to open another order arrives while the form is up. It has to wait until that form has
// closed, and then opens the order's job and a form of its own.
TEST_F(WorkOrderPane, AnOrderThatComesWhileAnotherIsShownWaits) {
    const std::string order = Package();
    int seen = 0;
    // Prepares for one form: counts it, does the given work while it is shown and closes it. The
    // work is copied, because the handler runs after this call has returned.
    const auto next = [&](const std::function<void()>& work) {
        WhenShown<CWorkOrderDlg>([&seen, work](CWorkOrderDlg& dialog) {
            ++seen;
            work();
            dialog.reject();
        });
    };
    Choose({order});
    Run("Load");
    next([&] {
        PostMessage(pane.Messages(), WindowMessage::With(WM_WORKORDER_OPEN, order, 3));
        // Lets the posted message be delivered while the first form is still open. That no job has
        // been opened by then shows that the order waits.
        QTest::qWait(50);
        EXPECT_TRUE(frame.opened.empty());
        // Registered from within the first form, so that the second finds its handler when the
        // first is rejected.
        next([] {});
    });
    Run("View WorkOrder Form");
    EXPECT_TRUE(QTest::qWaitFor([&] { return seen == 2; }, 20000));
    ASSERT_EQ(frame.opened.size(), 1u);
    EXPECT_THAT(frame.opened[0], HasSubstr("plans.pjs"));
}

}  // namespace
