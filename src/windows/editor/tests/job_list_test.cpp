/*
 * Checks the job list of the plot editor: selection, keys, commands, the walk of viewers through
 * the files, and how placement is passed on. Most tests fill the list with Show, act on it by
 * mouse, key or Run, and then read the records back from the model, so they cover the way from the
 * tree to the model and back. Rows are named by file and overlay: At({0, 1}) is the second overlay
 * of the first file. The last tests cover page files, column widths and the rules for program
 * files and job paths.
 */
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QSignalSpy>
#include <QTimer>

#include "records/job_values.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/editor/file_viewing.h"
#include "windows/editor/tests/editor_fixture.h"

namespace {

/// Counts how often the list is drawn.
class PaintCounter : public QObject {
public:
    // Filters the events of the widget itself. Returning false below lets each event go on, so
    // counting doesn't keep the list from being drawn.
    explicit PaintCounter(QWidget* widget) { widget->installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override {
        count += event->type() == QEvent::Paint;
        return false;
    }
    int count = 0;
};

}  // namespace

TEST_F(EditorTest, PropertiesStayWithTheJobInFront) {
    auto other = std::make_unique<CPlotListView>(frame);
    frame.Activate(other.get());
    frame.Activate(&view);
    // The view is in front by now, so the end of the other window must not clear its properties.
    // Further down the front is empty before the last window ends, and must stay so.
    other.reset();  // a window ends after the next one has come to the front
    EXPECT_EQ(frame.shown, &model.Settings());
    auto last = std::make_unique<CPlotListView>(frame);
    frame.Activate(last.get());
    frame.Activate(nullptr);
    last.reset();
    EXPECT_EQ(frame.shown, nullptr);
}

TEST_F(EditorTest, HeaderMenuActsOnEveryFile) {
    Show(File("A.plt", {"a1.plt"}), File("B.plt"), File("C.plt"));
    model.Select({model.FileAt(1)});
    QHeaderView& header = *Tree().header();
    // Queued before the click, so that it runs from the event loop once the menu is up. Called
    // directly, it would find no popup yet.
    QTimer::singleShot(0, &view, [] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        ASSERT_EQ(menu->actions().size(), 1);
        QTest::keyClick(menu, Qt::Key_E);  // Enable/Disable
        menu->close();
    });
    const int x = header.sectionViewportPosition(kColumnImageSize) + 20;
    QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, {x, header.height() / 2});
    // Only B is selected, yet all three files are turned off. The overlay a1.plt keeps its 1,
    // because the header acts on files alone.
    for (const auto& file : model.Files()) EXPECT_EQ(file->record->enabled, 0);
    EXPECT_EQ(model.Record(model.At({0, 0}))->enabled, 1);
    // Run from outside the header menu, the same command goes by the selection: B is meant, so A
    // stays at 0.
    view.Run({.id = kCmdEnableFiles});
    EXPECT_EQ(model.Files()[0]->record->enabled, 0) << "the selected rows again";
}

TEST_F(EditorTest, CheckBoxTurnsOnlyItsFile) {
    Show(File("A.plt"), File("B.plt"), File("C.plt"));
    Click(Cell(0, 2));
    Click(Cell(2, 2), Qt::ControlModifier);
    EXPECT_EQ(model.SelectedRows().size(), 2u);
    const QRect cell = Tree().visualRect(Tree().model()->index(1, 0));
    // Hits the check box of B while A and C are selected. The click turns B alone and makes it the
    // only selected row, which is why the space key further down turns B back on.
    Click({cell.left() + 13, cell.center().y()});
    EXPECT_EQ(model.Files()[1]->record->enabled, 0);
    EXPECT_EQ(model.SelectedRows(), std::vector{model.FileAt(1)});
    EXPECT_TRUE(view.isWindowModified());
    const QModelIndex disabled = Tree().model()->index(1, 4);
    EXPECT_EQ(disabled.data(Qt::ForegroundRole).value<QColor>(), QColor(128, 128, 128));
    EXPECT_TRUE(disabled.data(Qt::FontRole).value<QFont>().strikeOut());
    DoKey(Qt::Key_Space);
    EXPECT_EQ(model.Files()[1]->record->enabled, 1);
}

TEST_F(EditorTest, AClickChoosesOneNameAmongSeveral) {
    Show(File("A.plt"), File("B.plt"), File("C.plt"));
    const std::vector all{model.FileAt(0), model.FileAt(1), model.FileAt(2)};
    model.Select(all);
    // A click into a value column of a selected row keeps the whole selection, whereas one on the
    // document name narrows it to that row. Select is repeated in between so that both start from
    // the same three rows.
    Click(Cell(1, kColumnZoom));
    EXPECT_EQ(model.SelectedRows(), all) << "all get the zoom that is typed";
    model.Select(all);
    Click(Cell(1, kColumnDocument));
    EXPECT_EQ(model.SelectedRows(), std::vector{model.FileAt(1)});
}

TEST_F(EditorTest, Keys) {
    Show(File("A.plt", {"a1.plt"}), File("B.plt"), File("C.plt"));
    Tree().setFocus();
    DoKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(model.SelectedRows().size(), 3u) << "overlays stay as they are";
    Click(Cell(1, 2));
    DoKey(Qt::Key_Delete);
    EXPECT_EQ(Names(), "A.plt C.plt");
    EXPECT_FALSE(model.HasSelection());
    DoKey(Qt::Key_Up);
    DoKey(Qt::Key_Delete);
    // Of the rows A, a1, B and C, B went first and a1 second, which leaves 2. Had Up reached A
    // instead, C would be the only row.
    EXPECT_EQ(model.RowCount(), 2) << "the overlay above was the next one";

    Show(File("alone"));
    Tree().setCurrentIndex({});
    Tree().clearFocus();
    // Getting the focus by Tab must not select anything by itself; the first arrow key does.
    Tree().setFocus(Qt::TabFocusReason);
    EXPECT_FALSE(model.HasSelection());
    DoKey(Qt::Key_Down);
    EXPECT_TRUE(model.HasSelection());
    DoKey(Qt::Key_Right);
    DoKey(Qt::Key_F2);
    auto* copies = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    ASSERT_TRUE(copies);
    copies->setText("4");
    QTest::keyClick(copies, Qt::Key_Return);
    // The typed value may reach the record only after further events, so the test waits for it
    // instead of reading at once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return model.Files()[0]->record->copies == 4; }));
    DoKey(Qt::Key_Left);
    EXPECT_EQ(Tree().currentIndex().column(), 0);

    Show(File("1"), File("2"), File("3"), File("4"), File("5"), File("6"));
    Click(Cell(1, 2));
    Click(Cell(3, 2), Qt::ShiftModifier);
    // Shift extends the selection from the second row to the fourth, so 2, 3 and 4 go, and the
    // current row becomes the one after the gap.
    DoKey(Qt::Key_Delete);
    EXPECT_EQ(Tree().currentIndex().data().toString(), "5") << "the keyboard goes on below";
}

TEST_F(EditorTest, SelectionFollowsTheModel) {
    Show(File("A.plt", {"a1.plt"}), File("B.plt"), File("C.plt"));
    const JobRowId b = model.FileAt(1);
    model.Select({b, model.At({0, 0})});
    EXPECT_EQ(Tree().selectionModel()->selectedRows().size(), 2);
    model.Select({b});
    view.Run({.id = kCmdMoveUp});
    EXPECT_EQ(Names(), "B.plt A.plt C.plt");
    // The selection belongs to the row and not to its position: B was at 1 and is still the
    // selected one at 0.
    ASSERT_EQ(Tree().selectionModel()->selectedRows().size(), 1);
    EXPECT_EQ(Tree().selectionModel()->selectedRows()[0].row(), 0);
}

TEST_F(EditorTest, BulkChangesAreDrawnOnce) {
    JobFileList files;
    for (int i = 0; i < 300; ++i) files.push_back(File("A" + std::to_string(i)));
    Show(std::move(files));
    // Lets the drawing caused by Show finish before counting starts; otherwise it could be counted
    // as well.
    QTest::qWait(30);
    PaintCounter paints(Tree().viewport());
    {
        // Holds back the drawing until the closing brace, so the scope must end before the wait
        // below.
        const JobModel::Bulk bulk(model);
        for (int i = 0; i < 100; ++i) model.Remove({model.FileAt(i)});
        model.Insert(File("new"));
        model.ChangeScope(kScopeAll, [](FileSettings& file) { file.copies = 2; });
    }
    QTest::qWait(30);
    EXPECT_EQ(paints.count, 1);
    // 300 files less 100 plus the new one. The index in the loop stays valid although the list
    // shrinks: at 99 there are still 201 files.
    EXPECT_EQ(Tree().model()->rowCount(), 201);
}

TEST_F(EditorTest, CommandRules) {
    const auto enabled = [&](int id) { return view.GetCommandState(id).value().enabled; };
    for (const int id : {kCmdDeleteFiles, kCmdMenuDeleteFiles, kCmdViewFile, kCmdJobFileProperties,
                         kCmdSetFilesPath, kCmdRenameSheets, kCmdThumbnails, kCmdMoveUp})
        EXPECT_FALSE(enabled(id)) << id;
    // No state at all, unlike the commands above, which the view knows but has disabled.
    EXPECT_FALSE(view.GetCommandState(kCmdNewJob)) << "New Job is not the editor's";
    JobFileList files;
    // 150 is the largest number of files for which thumbnails are offered; one more turns the
    // command off.
    for (int i = 0; i < 150; ++i) files.push_back(File("A"));
    Show(std::move(files));
    EXPECT_TRUE(enabled(kCmdThumbnails));
    EXPECT_FALSE(enabled(kCmdMenuDeleteFiles));
    model.Insert(File("A"));
    EXPECT_FALSE(enabled(kCmdThumbnails)) << "151 thumbnails";
    model.Select({model.FileAt(0)});
    EXPECT_TRUE(enabled(kCmdMenuDeleteFiles));
    EXPECT_TRUE(view.GetCommandState(kCmdEnableFiles)->checked);
    EXPECT_TRUE(view.Run({.id = kCmdAlwaysAddExtension}));
    EXPECT_TRUE(view.GetCommandState(kCmdAlwaysAddExtension)->checked);
}

TEST_F(EditorTest, RowsTellTheirWindowsThatTheyEnd) {
    Show(File("A.plt", {"a1.plt"}), File("B.plt"));
    std::vector<std::pair<int, intptr_t>> heard;
    const MessageReceiver window([&](WindowMessage& message) {
        heard.emplace_back(message.number, message.wParam);
        // The row must be gone from the list before its windows hear of it, so looking up the item
        // from within the message finds nothing.
        EXPECT_EQ(view.RowOf(reinterpret_cast<_tagPlotListItemData*>(message.wParam)), kNoRow);
        return 0;
    });
    _tagPlotListItemData* item = view.ItemOf(model.At({0, 0}));
    item->viewer = item->notified = window.Handle();
    // Kept as a number, because the item must not be followed once its row has ended; it serves
    // only for comparing.
    const auto address = reinterpret_cast<intptr_t>(item);
    model.Select({model.FileAt(0)});
    view.Run({.id = kCmdMoveDown});
    EXPECT_TRUE(heard.empty()) << "a moved row goes on";
    // Only A is selected, but its overlay a1.plt goes with it. The window is entered as both
    // `notified` and `viewer`, so it gets both messages, the release before the close.
    view.Run({.id = kCmdMenuDeleteFiles});
    EXPECT_EQ(heard, (std::vector<std::pair<int, intptr_t>>{{kItemReleased, address}, {kViewerClose, 0}}));
}

TEST_F(EditorTest, ViewersWalkTheFiles) {
    Show(File("A.plt", {"a1.plt", "a2.plt", "a3.plt"}), File("B.plt"), File("C.plt"));
    PlotListGroup group;
    int index = -1;
    const auto at = [&] { return ReadField(group.at(static_cast<size_t>(index))->file->record->name); };
    EXPECT_EQ(view.CanMove(false), -99);
    // a2.plt is disabled and B has file type 0, so the walk has to pass over both of them.
    model.Record(model.At({0, 1}))->enabled = 0;
    model.Record(model.FileAt(1))->fileType = 0;
    view.GetFirst(group, index);
    EXPECT_EQ(group.size(), 1u);
    EXPECT_EQ(view.CanMove(true), -1);
    std::string walk = at();
    while (true) {
        // A fresh group for each step: GetNext leaves it empty at the end, while `group` keeps the
        // last one that was filled and `at` can still read from it.
        PlotListGroup next;
        view.GetNext(next, index);
        if (next.empty()) break;
        group = next;
        walk += " " + at() + "/" + std::to_string(group.size());
    }
    // A file is shown alone first. Its overlays then come in a group of 3, A with a1 and a3, and
    // `index` tells which of them is current.
    EXPECT_EQ(walk, "A.plt a1.plt/3 a3.plt/3 C.plt/1");
    EXPECT_EQ(view.CanMove(false), 1);
    // Going back from C reaches A.plt itself and not its last overlay.
    view.GetPrevious(group, index);
    EXPECT_EQ(at(), "A.plt");
    view.SetCurrent(view.ItemOf(model.At({0, 2})));
    view.GetPrevious(group, index);
    EXPECT_EQ(at(), "a1.plt") << "past the disabled one";

    model.Record(model.FileAt(2))->enabled = 0;
    std::vector<PlotListGroup> groups;
    view.GetAllGroups(groups);
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].size(), 3u);

    model.Remove({model.FileAt(0)});
    EXPECT_EQ(view.CanMove(false), -99) << "the current row is gone";
    PlotListIteratorPointer pointer(&view);
    EXPECT_EQ(pointer.Get(), &view);
}

TEST_F(EditorTest, PlacementGoesDownTheList) {
    Show(File("A.plt", {"a1.plt", "a2.plt"}), File("B.plt", {"b1.plt"}), File("C.plt"));
    const auto zooms = [&] {
        std::string text;
        for (const JobRowId row : model.AllRows()) text += std::to_string(model.Record(row)->zoom) + " ";
        return text;
    };
    model.Record(model.FileAt(1))->zoom = 50;
    model.Record(model.FileAt(1))->negative = 1;
    view.ApplyToFollowing(view.ItemOf(model.FileAt(1)));
    // The rows are A, a1, a2, B, b1 and C. The 50 of file B goes to the next file C, and overlay
    // b1 keeps 100.
    EXPECT_EQ(zooms(), "100 100 100 50 100 50 ");
    EXPECT_EQ(model.Files()[2]->record->negative, 1);
    model.Record(model.At({0, 0}))->zoom = 25;
    view.ApplyToFollowing(view.ItemOf(model.At({0, 0})));
    // From an overlay the values go to later overlays, even those of other files: a2 and b1 get
    // 25, while B and C stay at 50.
    EXPECT_EQ(zooms(), "100 25 25 50 25 50 ");
}

TEST_F(EditorTest, DrawingsOfOtherSizesKeepTheirSheets) {
    struct Case {
        const char *drawing, *paper, *after;
        int zoom;
    };
    // Each row gives the drawing, its sheet before and after, and the zoom. The first one is the
    // source. A drawing of its size takes its sheet, and 35.5x23.6 counts as 36x24. The others
    // keep their own sheet, turned to suit the rotation: 17x11 becomes 11x17.
    const Case cases[] = {{"36x24", "36x24", "24x36", 50},
                          {"17x11", "17x11", "11x17", 40},
                          {"24x36", "24x36", "36x24", 100},
                          {"11x17", "17x11", "17x11", 100},  // turned, it lies on its sheet at last
                          {"35.5x23.6", "48x36", "24x36", 50}};  // as its ink is
    JobFileList files;
    for (const Case& c : cases) {
        files.push_back(File("plan.plt"));
        WriteField(files.back()->record->drawingSize, c.drawing);
        WriteField(files.back()->record->paperSize, c.paper);
        // The same number is the start and the expected result, so 40 and 100 show that drawings
        // of other sizes don't take the source's 50.
        files.back()->record->zoom = static_cast<int16_t>(c.zoom);
    }
    Show(std::move(files));
    _tagJobFileInfo& first = *model.Record(model.FileAt(0));
    WriteField(first.paperSize, "24x36");
    first.rotation = 90;
    first.mirror = 1;
    first.placement = 4;
    first.zoom = 50;
    view.ApplyToFollowing(view.ItemOf(model.FileAt(0)));
    for (int i = 0; i < model.FileCount(); ++i) {
        SCOPED_TRACE(i);
        const _tagJobFileInfo& record = *model.Record(model.FileAt(i));
        const std::string paper = ReadField(record.paperSize);
        // Compared as widths and heights, so the test doesn't depend on how a size is written.
        EXPECT_EQ(GetSizeWidth(paper), GetSizeWidth(cases[i].after));
        EXPECT_EQ(GetSizeHeight(paper), GetSizeHeight(cases[i].after));
        EXPECT_EQ(record.rotation, 90);
        EXPECT_EQ(record.mirror + record.placement, 5);
        EXPECT_EQ(record.zoom, cases[i].zoom);
    }
}

TEST_F(EditorTest, OnlyUnsavedPageFilesAreDeleted) {
    Show(File("shared.tif"));
    auto editor = std::make_unique<CPlotListView>(frame);
    // Called only to put left.tif on the disk. gone.tif is never made, so the editor must also
    // cope with a page file that doesn't exist.
    File("left.tif");
    for (const char* page : {"saved.tif", "shared.tif", "left.tif", "gone.tif"}) editor->Pages().Add(PathOf(page));
    CJobDef job;
    job.files.push_back(File("saved.tif"));
    // Must come before the editor ends, as that is when its remaining pages are deleted.
    TemporaryPages::Keep(job);
    editor.reset();
    EXPECT_TRUE(QFile::exists(folder.filePath("saved.tif")));
    EXPECT_FALSE(QFile::exists(folder.filePath("left.tif")));
    // The other editor has it now.
    EXPECT_TRUE(QFile::exists(folder.filePath("shared.tif")));
    EXPECT_EQ(view.Pages().Paths(), std::vector{PathOf("shared.tif")});
}

TEST_F(EditorTest, ColumnWidthsAreKept) {
    JobListCtrl& list = view.List();
    const int usual = list.columnWidth(4);
    // An empty entry takes up no column: 50 goes to column 1, not to column 2. Columns after the
    // last entry keep their width.
    list.SetColumnWidths("300,,50");
    EXPECT_EQ(list.columnWidth(0), 300);
    EXPECT_EQ(list.columnWidth(1), 50);
    EXPECT_EQ(list.columnWidth(4), usual);
    { CPlotListView other(frame); other.List().setColumnWidth(3, 77); }
    // The editor above ended at its brace, and a new one starts with the width that was set there.
    EXPECT_EQ(CPlotListView(frame).List().columnWidth(3), 77);
}

TEST_F(EditorTest, ProgramsAreNotOpened) {
    struct Case { const char *name, *bytes; bool program; };
    // Either the first bytes or the extension in any case can make a file a program, so x.doc is
    // one by its content. The ELF mark is in two pieces because \x would take the E as another
    // digit.
    for (const Case& c :
         {Case{"notes.txt", "hello", false}, Case{"plan.dat", "#!/bin/sh", true},
          Case{"plan",
               "\x7F"
               "ELF",
               true},
          Case{"Letter.DESKTOP", "x", true}, Case{"a.ps", "%!PS", false}, Case{"x.doc", "MZ\x90", true}}) {
        std::ofstream(PathOf(c.name)) << c.bytes;
        EXPECT_EQ(IsProgramFile(PathOf(c.name)), c.program) << c.name;
    }
}

TEST_F(EditorTest, FilesThatCannotBeShown) {
    Show(File("off.plt"), File("gone.plt"), File("script.sh"));
    model.Record(model.FileAt(0))->enabled = 0;
    QFile::remove(folder.filePath("gone.plt"));
    // The script has no file type either, yet it must be reported as a program and not as
    // unsupported.
    model.Record(model.FileAt(2))->fileType = 0;
    for (int file = 0; file < 3; ++file) ViewFile(view, model.FileAt(file), view);
    EXPECT_EQ(person.asked, (std::vector<std::string>{
                                "file not enabled or unsupported file", "File not accessible:\n" + PathOf("gone.plt"),
                                PathOf("script.sh") + "\nis a program and is not opened from a job."}));
}

TEST(JobKinds, SavedWhereTheJobLies) {
    struct Case { const char* path; int kind; const char* saved; };
    // A matching extension stays as written, in any case; another one is replaced and a missing
    // one added. The dot in the folder /a.b doesn't count as an extension. For kJobKindRoz the
    // result is the folder, and an empty path stays empty.
    for (const Case& c :
         {Case{"/a/x.pjt", kJobKindTicket, "/a/x.pjt"}, Case{"/a/x.PJT", kJobKindTicket, "/a/x.PJT"},
          Case{"/a/x.txt", kJobKindSet, "/a/x.pjs"}, Case{"/a/x.Job", kJobKindKestrin425, "/a/x.Job"},
          Case{"/a.b/x", kJobKindTicket, "/a.b/x.pjt"}, Case{"/a/x.roz", kJobKindRoz, "/a"}, Case{"", 6, ""}})
        EXPECT_EQ(JobFilePathForKind(c.path, c.kind), c.saved) << c.path;
    // The path decides over the kind passed in, which is returned only when the path is empty. A
    // path without an extension gives kJobKindNone.
    EXPECT_EQ(JobKindOfPath("/a/X.PJS", 6), kJobKindSet);
    EXPECT_EQ(JobKindOfPath("/a/x", 6), kJobKindNone);
    EXPECT_EQ(JobKindOfPath("", 6), 6);
}
