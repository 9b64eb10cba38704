/*
 * Runs the main frame as a real window over small test documents and panes, and checks commands,
 * documents, toolbars, menus and the stored layout. The fixture puts factories into parts, Start
 * builds and shows a frame from them, and Open adds job documents. Each test document writes
 * activations, commands, messages and save questions into the one log of the fixture, so the order
 * of events can be read from that list. A test that changes parts does so before the Start that
 * should see the change.
 */
#include "windows/frame/main_frame.h"
#include "windows/controls/command_ids.h"

#include <gtest/gtest.h>

#include <QDialog>
#include <QDockWidget>
#include <QDropEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>
#include <functional>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "platform/registry.h"
#include "windows/controls/status_bar.h"
#include "windows/editor/commands.h"
#include "windows/frame/frame_menus.h"

namespace {

constexpr int kNewJob = kCmdFileNewJob, kJobCommand = kCmdPrintJob, kCheckedCommand = kCmdScanBackToFront;

/// A document with what the frame asks of it; it writes down what it is told.
class TestView : public QWidget, public IDocumentView {
public:
    // The log is kept by reference and has to outlive the view. An empty path gives the title
    // "Untitled", which is how a new job appears in the log.
    TestView(std::string path, QStringList& log) : m_path(std::move(path)), m_log(log) {
        setWindowTitle(m_path.empty() ? "Untitled" : QString::fromStdString(m_path));
    }
    QWidget* Widget() override { return this; }
    // This one path refuses to load, so that a test can see what the frame does with a document
    // that fails.
    bool OnInitialUpdate() override { return m_path != "/damaged.pjt"; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    std::string Path() const override { return m_path; }
    // Every command that arrives is taken, so a number in the log proves that the frame offered it
    // to the view.
    bool OnCommand(int command) override {
        m_log << QString::number(command);
        return true;
    }
    std::optional<CommandState> GetCommandState(int command) const override {
        // The modified flag doubles as the switch for this command, which lets a test enable and
        // disable it through setWindowModified.
        if (command == kJobCommand) return CommandState{.enabled = isWindowModified()};
        if (command == kCheckedCommand) return CommandState{.checked = true};
        return std::nullopt;
    }
    void OnActivateView(bool active) override { m_log << (active ? "+" : "-") + windowTitle(); }
    // An unmodified view agrees without a log entry. Every "ask" in the log therefore stands for a
    // question about real changes.
    bool SaveModified() override {
        if (!isWindowModified()) return true;
        m_log << "ask " + windowTitle();
        return answer;
    }
    // One answer serves all views at once. The fixture sets it back to true, because a static
    // would carry a refusal into the next test.
    static inline bool answer = true;

private:
    const std::string m_path;
    QStringList& m_log;
    // A message is logged by its number, followed by its text if it carries a string, as in "1035
    // /q/q.dvq".
    MessageReceiver m_receiver{[this](WindowMessage& message) -> intptr_t {
        const std::string* path = message.Value<std::string>();
        m_log << QString::number(message.number) + (path ? " " + QString::fromStdString(*path) : QString());
        return 0;
    }};
};

// The pane shows the index of the last update as its text, so a test can read from outside what
// reached it.
class TestPane : public QLineEdit, public IFramePane {
public:
    QWidget* Widget() override { return this; }
    void UpdateFromJob(_tagJobSettings*, CJobFileDef*, JobFileList*, int index, const std::string&) override {
        setText(QString::number(index));
    }
};

struct Frame : testing::Test {
    Frame() {
        // Only these two kinds can be opened by default. A test that needs another kind adds its
        // own factory before Start.
        for (DocumentKind kind : {DocumentKind::Job, DocumentKind::Penset})
            parts.documents[kind] = [this](IMainFrame&, const std::string& path) {
                return std::make_unique<TestView>(path, log);
            };
        for (Pane pane : {Pane::Properties, Pane::Penset, Pane::Groups})
            parts.panes[pane] = [](IMainFrame&) { return std::make_unique<TestPane>(); };
        TestView::answer = true;
    }
    CDVMainFrame& Start() {
        // On a second call the new frame is built before the old one is destroyed, because the
        // right side is evaluated first. For a short while both exist.
        frame = std::make_unique<CDVMainFrame>(services, parts);
        frame->resize(1200, 800);
        frame->show();
        QApplication::processEvents();
        return *frame;
    }
    // The result is used unchecked, so the path must be one that opens.
    QWidget* Open(const char* path) { return frame->Documents().OpenDocument(DocumentKind::Job, path)->Widget(); }
    std::vector<QMdiSubWindow*> Documents() {
        QApplication::processEvents();
        // A closed window is only marked for later deletion, and processEvents alone does not
        // carry that out here. Without this line closed documents would still be counted.
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const auto list = frame->findChildren<QMdiSubWindow*>();
        return {list.begin(), list.end()};
    }

    QStringList log;
    ApplicationDatabase database;
    CFtpLocationList ftpLocations{database};
    CSheetSizeManager sheetSizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, ftpLocations, sheetSizes, devices, {}};
    FrameParts parts;
    // It stands last so that it is destroyed first, while the log that its views write to still
    // exists.
    std::unique_ptr<CDVMainFrame> frame;
};

QStringList Texts(const QMenu& menu) {
    QStringList texts;
    for (const QAction* action : menu.actions())
        if (!action->isSeparator()) texts << action->text();
    return texts;
}

/// As when the operator opens it.
QMenu* Opened(CDVMainFrame& frame, const QString& title) {
    // The mark of the shortcut letter is dropped on both sides, so "&File" and "File" find the
    // same menu. The signal is sent by hand, which lets the frame fill the menu without a popup
    // that would block the test. An unknown title gives null.
    for (QMenu* menu : frame.findChildren<QMenu*>())
        if (menu->title().remove('&') == QString(title).remove('&')) {
            emit menu->aboutToShow();
            return menu;
        }
    return nullptr;
}

}  // namespace

TEST(CommandTables, EveryCommandHasItsTextAndItsOwnNumber) {
    // A lambda cannot name itself, so it gets itself as an argument to walk down into submenus.
    const auto check = [](const auto& self, std::span<const MenuEntry> entries) -> void {
        for (const MenuEntry& entry : entries) {
            // Entries with a number of zero or below are exempt. Others need a text of their own
            // or one in the string resources.
            EXPECT_TRUE(entry.id <= 0 || entry.text || !LoadResString(entry.id).empty()) << entry.id;
            self(self, entry.items);
        }
    };
    check(check, kMenuBar);
    for (const ToolbarTable& bar : kToolbars)
        for (const ToolbarEntry& entry : bar.buttons) {
            // The single button is wrapped as a list of one, so that the walk for menus serves
            // here too.
            check(check, std::span(&entry.button, 1));
            check(check, entry.menu);
        }
    for (const CommandGroup& group : EditorCommands())
        for (const EditorCommand& command : group.commands) {
            // Addresses are compared, not contents. Two commands that begin with the same number
            // could not both pass, since the search returns one entry for it.
            EXPECT_EQ(FindEditorCommand(command.first), &command) << command.first;
            EXPECT_EQ(FindEditorCommand(command.last), &command) << command.last;
        }
}

TEST_F(Frame, CommandsGoToTheActiveViewFirst) {
    CDVMainFrame& window = Start();
    EXPECT_FALSE(window.GetCommandState(kJobCommand).enabled);
    EXPECT_FALSE(window.RunCommand(kCmdAddDevice));  // nobody brought devices
    const auto tipOf = [&](int command) {
        for (const QAction* button : window.FindCommandBar(CommandBar::Job)->actions())
            if (button->data().toInt() == command) return button->toolTip();
        return QString();
    };
    EXPECT_EQ(tipOf(kCmdMergeJobs), "Merge Jobs\nOpen a job first");
    ASSERT_TRUE(window.RunCommand(kNewJob));
    // Without the flag the view reports the print command as disabled.
    window.Documents().ActiveView()->Widget()->setWindowModified(true);
    EXPECT_TRUE(window.RunCommand(kJobCommand));
    // The command for the new job is missing here, because no view was open to receive it. Only
    // the second command, 1072, reached one.
    EXPECT_EQ(log, QStringList({"+Untitled", "1072"}));
    EXPECT_TRUE(window.GetCommandState(kCheckedCommand).checked);

    // A real event loop has to run for a moment, since nothing in the test tells the buttons to
    // update.
    QEventLoop idle;  // the buttons follow by themselves
    QTimer::singleShot(20, &idle, &QEventLoop::quit);
    idle.exec();
    for (const QAction* button : window.FindCommandBar(CommandBar::Job)->actions())
        if (!button->isSeparator()) {
            EXPECT_EQ(button->isEnabled(), window.GetCommandState(button->data().toInt()).enabled)
                << button->text().toStdString();
        }
}

TEST_F(Frame, CommandsTakeWhatIsBeingTyped) {
    CDVMainFrame& window = Start();
    QWidget* const view = Open("/a.pjt");
    // The list lives on the stack but has the view as its parent. It leaves the scope before the
    // frame goes, so it is destroyed only once, provided that the view stays open until then.
    QListWidget list(view);
    auto* const item = new QListWidgetItem("1", &list);
    // Items of a list widget cannot be edited unless this flag is added.
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    list.show();
    window.activateWindow();
    for (const int command : {int{kCheckedCommand}, int{kCmdFileClose}}) {
        SCOPED_TRACE(command);
        item->setText("1");
        list.setFocus();
        list.editItem(item);
        auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(field);
        // The 7 is so far only in the editor of the list; the item still says 1. It arrives there
        // when the editor is made to hand over its text.
        field->setText("7");
        QString seen;
        // Connected after the item was set back to 1, so that this change is not noted. The
        // handler refers to a local of this round and must be disconnected before the round ends.
        const auto note = QObject::connect(&list, &QListWidget::itemChanged, [&] { seen = item->text(); });
        view->setWindowModified(true);
        // The refusal keeps the view open under the close command. Otherwise the list and its item
        // would be gone before the second check.
        TestView::answer = false;
        window.RunCommand(command);
        EXPECT_EQ(seen, "7");
        QObject::disconnect(note);
    }
    view->setWindowModified(false);
}

TEST_F(Frame, FilesFromOutsideOpenInWindowsOfTheirOwn) {
    // This view reports the same path whatever it was opened with, so the other spelling further
    // down must lead to it.
    parts.documents[DocumentKind::PrintMonitor] = [this](IMainFrame&, const std::string&) {
        return std::make_unique<TestView>("/q/q.dvq", log);
    };
    CDVMainFrame& window = Start();
    for (const char* path : {"/a.pjt", "/b.pjt", "/a.pjt"}) window.OpenFileFromOutside(path);
    // The third call brings the first window back instead of opening another. The log alone could
    // not tell the two apart; the count of three windows at the end does.
    EXPECT_EQ(log, QStringList({"+/a.pjt", "-/a.pjt", "+/b.pjt", "-/b.pjt", "+/a.pjt"}));
    log.clear();
    for (const char* path : {"/q/q.dvq", "/a.pjt", "/q/../q/q.dvq"}) window.OpenFileFromOutside(path);
    // The message with the path comes once, when the queue is first opened. The spelling with ".."
    // only activates that window, as no second 1035 follows.
    EXPECT_EQ(log,
              QStringList({"-/a.pjt", "+/q/q.dvq", "1035 /q/q.dvq", "-/q/q.dvq", "+/a.pjt", "-/a.pjt", "+/q/q.dvq"}));
    EXPECT_TRUE(services.skipProcessorChoice);
    EXPECT_EQ(window.Documents().OpenDocument(DocumentKind::Job, "/damaged.pjt"), nullptr);
    // These are a, b and the queue. The damaged job has left no window behind.
    EXPECT_EQ(Documents().size(), 3u);
    EXPECT_EQ(window.windowTitle(), "Dravik Professional");
}

TEST_F(Frame, PenControlTakesANewSetThatNobodyTouched) {
    CDVMainFrame& window = Start();
    // The first press opens a set, and the second finds it untouched and keeps to it. Before the
    // third the set is marked as modified, so a second window must open beside it.
    for (const size_t count : {1u, 1u, 2u}) {
        if (count == 2) window.Documents().ActiveView()->Widget()->setWindowModified(true);
        ASSERT_TRUE(window.RunCommand(kCmdPenControlButton));
        EXPECT_EQ(Documents().size(), count);
    }
    window.Documents().ActiveView()->Widget()->setWindowModified(false);
}

TEST_F(Frame, CancelKeepsEverythingOpen) {
    CDVMainFrame& window = Start();
    QWidget* first = Open("/a.pjt");
    Open("/unchanged.pjt");
    QWidget* last = Open("/c.pjt");
    first->setWindowModified(true);
    last->setWindowModified(true);
    log.clear();
    TestView::answer = false;
    EXPECT_FALSE(window.close());
    // The first refusal ends the round, so c.pjt is not asked for although it is modified too.
    EXPECT_EQ(log.filter("ask"), QStringList{"ask /a.pjt"});
    EXPECT_EQ(Documents().size(), 3u);
    EXPECT_TRUE(first->isWindowModified());

    log.clear();
    TestView::answer = true;
    // The close is queued to run inside exec. Closed any earlier, the last window would find no
    // loop to end, and exec would then wait for good.
    QTimer::singleShot(0, [&] { EXPECT_TRUE(window.close()); });
    QApplication::exec();  // the documents end with the program
    EXPECT_EQ(log.filter("ask"), QStringList({"ask /a.pjt", "ask /c.pjt"}));
    EXPECT_EQ(Documents().size(), 0u);
}

TEST_F(Frame, ClosingOneWindowAsksForItsJobOnly) {
    Start();
    Open("/a.pjt")->setWindowModified(true);
    QWidget* second = Open("/b.pjt");
    second->setWindowModified(true);
    log.clear();
    TestView::answer = false;
    // The parent of the view is its window in the document area, so this closes one tab and not
    // the frame.
    EXPECT_FALSE(second->parentWidget()->close());
    TestView::answer = true;
    EXPECT_TRUE(second->parentWidget()->close());
    // Both questions are for b, one refused and one agreed to. The modified a.pjt is not
    // mentioned.
    EXPECT_EQ(log.filter("ask"), QStringList({"ask /b.pjt", "ask /b.pjt"}));
    EXPECT_EQ(Documents().size(), 1u);
    EXPECT_EQ(frame->Documents().ActiveView()->Path(), "/a.pjt");
    EXPECT_TRUE(Documents()[0]->isMaximized());
}

TEST_F(Frame, ASignOfTheViewStandsOnItsTab) {
    Start();
    QWidget* view = Open("/a.pjt");
    // The window is fetched anew each time, because Documents also lets pending events run and so
    // lets a changed icon arrive.
    const auto icon = [&] { return Documents()[0]->windowIcon().pixmap(16).toImage(); };
    const QImage usual = icon();
    QPixmap sign(16, 16);
    sign.fill(Qt::red);
    view->setWindowIcon(sign);
    EXPECT_EQ(icon().pixelColor(8, 8), Qt::red);
    view->setWindowIcon({});
    EXPECT_EQ(icon(), usual);
}

TEST_F(Frame, ClosedDocumentsEndBeforeTheirFrame) {
    Start();
    QWidget* view = Open("/a.pjt");
    bool hasFrame = false;
    // The handler runs while the view is being destroyed and notes whether the global frame can
    // still be reached at that moment.
    QObject::connect(view, &QObject::destroyed, view, [&] { hasFrame = MainFrame() != nullptr; });
    view->parentWidget()->close();  // deleted later
    // No events run after the close, so the view is still waiting for deletion here. The frame has
    // to finish it during its own end.
    frame.reset();
    EXPECT_TRUE(hasFrame);
}

TEST_F(Frame, ADocumentStaysUntilItsCallHasReturned) {
    for (const bool showsDialog : {true, false}) {
        SCOPED_TRACE(showsDialog);
        Start();
        const QPointer<QWidget> view = Open("/a.pjt");
        bool isThere = false;
        // The timer makes this body a call that is still running when the windows are closed. The
        // inner timer fires in the nested loop of the dialog or of processEvents, so the view has
        // to survive until that loop returns.
        QTimer::singleShot(0, [&] {
            const QPointer dialog = new QDialog(view);
            QTimer::singleShot(0, &QApplication::closeAllWindows);  // as at a log-out
            if (showsDialog) dialog->exec();
            else QApplication::processEvents();  // as while a drawing is loaded
            isThere = view;
        });
        QApplication::exec();
        EXPECT_TRUE(isThere);
        // The document may outlive the close only as long as the call; when the program loop has
        // ended it must be gone.
        EXPECT_FALSE(view);
    }
}

TEST_F(Frame, TabsStayWhereTheyAreWithoutABarOfTheDocument) {
    CDVMainFrame& window = Start();
    const auto top = [&] {
        QApplication::processEvents();
        return window.findChild<QMdiArea*>()->mapTo(&window, QPoint()).y();
    };
    const int before = top();
    window.ShowJobToolbar(false);
    window.ShowToolbar2505(false);
    // The height taken with the bars shown is the measure for all later steps, so the space of a
    // hidden bar has to stay reserved.
    EXPECT_EQ(top(), before);
    window.ShowViewerToolbar(true);
    // The viewer bar takes the place of the job bar, so the two do not stand there together.
    EXPECT_FALSE(window.FindCommandBar(CommandBar::Job)->isVisible());
    EXPECT_EQ(top(), before);
    window.ShowViewerToolbar(false);
    EXPECT_EQ(top(), before);
    window.ShowJobToolbar(true);
    EXPECT_EQ(top(), before);
}

TEST_F(Frame, LayoutSurvivesARestartAndADamagedOne) {
    EXPECT_TRUE(Start().IsPropertiesPaneVisible());
    const auto isOpen = [&](int pane) {
        // isHidden tells of an explicit hide, whereas isVisible would also be false when only the
        // window around it is not shown.
        return !frame->findChild<QDockWidget*>("pane" + QString::number(pane))->isHidden();
    };
    const auto isBarShown = [&](CommandBar bar) { return !frame->FindCommandBar(bar)->isHidden(); };
    frame->RunCommand(kCmdGroupsPane);  // closes the groups
    frame->FindCommandBar(CommandBar::Job)->hide();
    frame->FindCommandBar(CommandBar::Viewer)->show();
    frame->RunCommand(kCmdMainToolbar);
    ASSERT_FALSE(isOpen(3));
    // Closing comes first, because the next frame is already built when the old one is destroyed
    // and could not count on that destructor to store anything.
    ASSERT_TRUE(frame->close());

    Start();
    EXPECT_TRUE(isOpen(2));
    EXPECT_FALSE(isOpen(3));
    // The job and viewer bars were switched directly and come back as they were at first. The
    // groups pane and the main bar were closed by command, and that is kept.
    EXPECT_TRUE(isBarShown(CommandBar::Job));
    EXPECT_FALSE(isBarShown(CommandBar::Viewer));
    EXPECT_FALSE(isBarShown(CommandBar::Main));

    CRegistryKey key;
    ASSERT_TRUE(key.SetKey("Software\\Dravik\\Dravik\\DVEditorLayoutServer2", false));
    // These bytes replace the good layout. The pane and the bar that it had closed must then be
    // open again, as in a first start.
    key.WriteBinary("Layout", "no layout \x01\xff");
    Start();
    EXPECT_TRUE(isOpen(3));
    EXPECT_TRUE(isBarShown(CommandBar::Main));
}

TEST_F(Frame, ANewPaneFindsItsPlaceInAnOldLayout) {
    // The first run knows no groups pane, so the layout it stores has no place for one. The
    // factory is set aside and returned for the second run.
    const auto pane = std::exchange(parts.panes[Pane::Groups], nullptr);
    parts.panes.erase(Pane::Groups);
    Start();
    ASSERT_TRUE(frame->close());
    parts.panes[Pane::Groups] = pane;
    Start();
    auto* dock = frame->findChild<QDockWidget*>("pane3");
    EXPECT_FALSE(dock->isHidden());
    // The dock itself is not in this list, so a size of 1 means two panes sharing one place by
    // tabs.
    EXPECT_EQ(frame->tabifiedDockWidgets(dock).size(), 1);
}

TEST_F(Frame, APaneShownLaterKnowsTheJob) {
    Start();
    frame->findChild<QDockWidget*>("pane1")->hide();
    // The update comes while the pane is hidden and before a job is open. Its 7 must still be
    // there when the pane is shown.
    frame->UpdateJobSettingsPane(nullptr, nullptr, nullptr, 7, "");
    EXPECT_FALSE(frame->GetCommandState(kCmdPropertiesPane).enabled);  // only with a job in front
    Open("/a.pjt");
    EXPECT_TRUE(frame->GetCommandState(kCmdPropertiesPane).enabled);
    frame->RunCommand(kCmdPropertiesPane);
    QApplication::processEvents();
    EXPECT_EQ(frame->findChild<QDockWidget*>("pane1")->findChild<QLineEdit*>()->text(), "7");
}

TEST_F(Frame, MenusListRecentFilesAndDocuments) {
    CDVMainFrame& window = Start();
    window.AddRecentJob("/R&D/one.pjt");
    Opened(window, "&File");
    // One remembered job is not enough to enable the submenu; the second one does it.
    EXPECT_FALSE(Opened(window, "Recent Jobs")->menuAction()->isEnabled());
    window.AddRecentJob("/two.pjt");
    Opened(window, "&File");
    QMenu* recent = Opened(window, "Recent Jobs");
    EXPECT_TRUE(recent->menuAction()->isEnabled());
    // The newest stands first. The ampersand is doubled because a single one in a menu text would
    // mark a shortcut letter; the path that is opened has one again.
    EXPECT_EQ(Texts(*recent), QStringList({"/two.pjt", "/R&&D/one.pjt"}));
    recent->actions().back()->trigger();
    EXPECT_TRUE(log.contains("+/R&D/one.pjt"));

    for (int i = 0; i < 27; ++i) Open(("/" + std::to_string(i) + ".pjt").c_str());
    // The second round shows that filling the menu again replaces the entries and does not add to
    // them.
    for (int round = 0; round < 2; ++round) {
        QMenu* windows = Opened(window, "&Window");
        // There are 28 documents, 27 from the loop and the recent one, but 25 at most are listed
        // after the four fixed entries. Index 4 is the recent job, so "/0.pjt" stands at 5.
        EXPECT_EQ(Texts(*windows).size(), 4 + 25);
        EXPECT_EQ(Texts(*windows)[5], "/0.pjt");
    }
    // The same entry is at 6 here, because the actions include a separator that Texts leaves out.
    Opened(window, "&Window")->actions().at(6)->trigger();
    EXPECT_EQ(window.Documents().ActiveView()->Path(), "/0.pjt");
}

TEST_F(Frame, WindowsSideBySideAndBackOnTabs) {
    CDVMainFrame& window = Start();
    Open("/a.pjt");
    QWidget* second = Open("/b.pjt");
    window.RunCommand(kCmdTile);
    QApplication::processEvents();
    // The frame is 1200 wide, so a window that shares it with another stays below 700 and a
    // maximized one goes beyond.
    EXPECT_LT(second->width(), 700);
    Open("/c.pjt");
    qobject_cast<QMdiSubWindow*>(second->parentWidget())->showMaximized();
    QApplication::processEvents();
    EXPECT_GT(second->width(), 700);
    EXPECT_EQ(window.Documents().ActiveView()->Path(), "/b.pjt");
    EXPECT_EQ(window.windowTitle(), "Dravik Professional");
}

TEST_F(Frame, StatusClicksReachTheView) {
    CDVMainFrame& window = Start();
    Open("/a.pjt");
    window.SetStatusBarLayout(false);
    QApplication::processEvents();
    log.clear();
    for (int pane = 0; pane < 6; ++pane)
        QTest::mouseClick(window.StatusBar(), Qt::LeftButton, {}, window.StatusBar()->PaneRect(pane).center());
    // Six clicks leave three entries, so the other panes send the view nothing.
    EXPECT_EQ(log, QStringList({"4025", "4029", "4026"}));
}

TEST_F(Frame, EditCommandsReachTheFieldWithTheKeyboard) {
    CDVMainFrame& window = Start();
    auto* field = window.findChild<QLineEdit*>();
    ASSERT_NE(field, nullptr);
    window.activateWindow();
    field->setFocus();
    field->setText("A-101");
    // Cut takes only what is selected, and the paste below relies on the clipboard that it fills.
    field->selectAll();
    window.RunCommand(kCmdCut);
    EXPECT_EQ(field->text(), "");
    window.RunCommand(kCmdPaste);
    EXPECT_EQ(field->text(), "A-101");
}

TEST_F(Frame, ToolbarsAreReachedByKeyboard) {
    CDVMainFrame& window = Start();
    QWidget* document = Open("/a.pjt");
    document->setFocusPolicy(Qt::StrongFocus);
    document->setFocus();
    window.activateWindow();
    const auto where = [&] {
        const QWidget* now = window.focusWidget();
        for (const CommandBar bar : {CommandBar::Main, CommandBar::Job})
            if (window.FindCommandBar(bar)->isAncestorOf(now)) return static_cast<int>(bar);
        return 0;
    };
    // F6 goes to one bar, then to the other, then out of both, which counts as 0, and then begins
    // again.
    for (const int expected : {128, 222, 0, 128}) {
        QTest::keyClick(window.focusWidget(), Qt::Key_F6);
        EXPECT_EQ(where(), expected);
    }
    QTest::keyClick(window.focusWidget(), Qt::Key_Escape);
    EXPECT_EQ(window.focusWidget(), document);
    QTest::keyClick(window.focusWidget(), Qt::Key_F6);
    // The spy watches the action behind the focused button, so that Return has to work through the
    // button itself.
    QSignalSpy pressed(static_cast<QToolButton*>(window.focusWidget())->defaultAction(), &QAction::triggered);
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(pressed.count(), 1);
    // The button may have opened a menu, which would otherwise stay open after the test.
    if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
}

TEST_F(Frame, DroppedFilesOpenInOrder) {
    CDVMainFrame& window = Start();
    QMimeData files;
    // The list mixes jobs with a web address and plot files, and one name has a space that the URL
    // encodes. Only the two jobs may become documents, in their order.
    files.setUrls({QUrl::fromLocalFile("/a b.pjt"), QUrl("https://elsewhere/c.pjt"), QUrl::fromLocalFile("/1.plt"),
                   QUrl::fromLocalFile("/d.pjt"), QUrl::fromLocalFile("/2.plt")});
    // The events go to the viewport, as it is the widget that lies under the pointer in a scroll
    // area.
    QWidget* area = window.findChild<QMdiArea*>()->viewport();
    QDragEnterEvent enter({50, 50}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(area, &enter);
    EXPECT_TRUE(enter.isAccepted());
    QDropEvent drop({50, 50}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(area, &drop);
    QApplication::processEvents();
    EXPECT_EQ(log.filter("+"), QStringList({"+/a b.pjt", "+/d.pjt"}));
}
