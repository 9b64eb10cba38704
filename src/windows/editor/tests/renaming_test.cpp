/*
 * Renames files and edits copies and zoom in the cells of the job list, checking the records, the
 * files on disk and the questions put to the operator. Edits go through the real cell editor with
 * typed keys, or straight to the functions that end an edit or rename a sheet. A rename command
 * starts a walk that opens the name of one file after another: Enter goes on to the next, while
 * Escape or a loss of focus ends it. Several tests depend on which rows are selected at the moment
 * an edit ends.
 */
#include <QLineEdit>
#include <QSignalSpy>

#include "windows/controls/command_ids.h"
#include "windows/editor/renaming.h"
#include "windows/editor/tests/editor_fixture.h"

class RenamingTest : public EditorTest {
protected:
    bool Exists(const char* name) const { return QFile::exists(folder.filePath(name)); }
    /// Types into the cell of the selected file as an operator does.
    void Edit(int column, const QString& text) {
        // Opens the cell of the first selected row, so a test must select something before it
        // calls this.
        ASSERT_TRUE(view.List().EditCell(model.FirstSelected(), column));
        Type(text);
        DoKey(Qt::Key_Return);
    }
};

TEST_F(RenamingTest, NamesAndExtensions) {
    struct Case {
        const char* typed;
        bool alwaysAdd;
        const char* name;
        size_t questions;
    };
    // A typed name without an extension gets the old one, so "Site" becomes Site.plt. An extension
    // of its own is kept, unless extensions are always added: then Site.pdf becomes Site.pdf.plt,
    // but Hall.plt isn't given a second .plt. "PLAN.PLT", "plan" and an empty text leave the name
    // alone without a question, while blanks, a bare extension or a path are refused with one.
    for (const Case& c : {Case{"Site", false, "Site.plt", 1}, Case{"Site.pdf", false, "Site.pdf", 1},
                          Case{"Site.pdf", true, "Site.pdf.plt", 1}, Case{"Hall.plt", true, "Hall.plt", 1},
                          Case{"PLAN.PLT", false, "plan.plt", 0},
                          Case{"taken", false, "plan.plt", 2},             // never over another file
                          Case{"../Site.plt", false, "plan.plt", 1}, Case{"", false, "plan.plt", 0},
                          Case{"  ", false, "plan.plt", 1}, Case{".plt", false, "plan.plt", 1},
                          Case{"plan", false, "plan.plt", 0}}) {
        SCOPED_TRACE(c.typed);
        person.asked.clear();
        // An earlier case may have renamed plan.plt, so each one starts again with both files.
        Show(File("plan.plt"), File("taken.plt"));
        view.alwaysAddExtension = c.alwaysAdd;
        model.Select({model.FileAt(0)});
        EndCellEdit(view, model.FileAt(0), kColumnDocument, c.typed);
        EXPECT_EQ(ReadField(model.Files()[0]->record->name), c.name);
        EXPECT_TRUE(Exists(c.name));
        EXPECT_EQ(person.asked.size(), c.questions);
        // The file contains its own name, which shows that it wasn't overwritten by the case
        // "taken".
        std::ifstream other(PathOf("taken.plt"));
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(other), {}), "taken.plt");
    }
}

TEST_F(RenamingTest, ACommandEndsTheWalk) {
    Show(File("1.plt"), File("2.plt"));
    model.Select({model.FileAt(0)});
    view.Run({.id = kCmdRenameSheets});
    ASSERT_TRUE(view.List().IsEditing());
    Type("A");
    // Losing the focus keeps the typed "A" but opens no cell for 2.plt, unlike Enter.
    Tree().setFocus(Qt::ShortcutFocusReason);
    QApplication::processEvents();
    EXPECT_EQ(Names(), "A.plt 2.plt");
    EXPECT_FALSE(view.List().IsEditing());
    EXPECT_FALSE(view.Renaming().IsRunning());
}

TEST_F(RenamingTest, EveryRowOfTheFileFollows) {
    // One file on disk stands behind three rows: two sheets and an overlay of B.plt. Renaming it
    // once must change the name in all of them, or the others would point to a file that is gone.
    Show(File("plan.pdf"), File("plan.pdf"), File("B.plt", {"plan.pdf"}));
    model.Record(model.FileAt(1))->page = 1;
    model.Select({model.FileAt(0)});
    EXPECT_TRUE(RenameSheet(view, "Site", true));
    EXPECT_EQ(Names(), "Site.pdf Site.pdf B.plt");
    EXPECT_EQ(ReadField(model.Record(model.At({2, 0}))->sourceName), "Site.pdf");
    // The selection has moved on to the next row, even though that row shows the same file.
    EXPECT_EQ(model.FirstSelected(), model.FileAt(1));
    EXPECT_TRUE(person.asked.empty());
}

TEST_F(RenamingTest, CopiesAndZoomInTheList) {
    Show(File("A.plt"), File("B.plt"));
    model.Select({model.FileAt(0)});
    const QSignalSpy keys(&view.List(), &JobListCtrl::KeyPressed);
    Edit(kColumnCopies, "12");
    EXPECT_EQ(keys.count(), 0) << "Enter ends the edit and opens no viewer";
    EXPECT_EQ(model.Files()[0]->record->copies, 12);
    // A refused value asks once and leaves the cell open, so Escape is needed before the next
    // edit. The copies stay at 12.
    Edit(kColumnCopies, "many");
    EXPECT_EQ(person.asked.size(), 1u);
    EXPECT_TRUE(view.List().IsEditing()) << "the cell opens again";
    DoKey(Qt::Key_Escape);
    EXPECT_EQ(model.Files()[0]->record->copies, 12);
    // The percent sign and the blank before it are accepted.
    Edit(kColumnZoom, "150 %");
    EXPECT_EQ(model.Files()[0]->record->zoom, 150);
    // One value is too large and the other has two kinds of decimal sign; both must leave the zoom
    // at 150.
    for (const char* wrong : {"6000", "3.333,5"}) {
        person.asked.clear();
        Edit(kColumnZoom, wrong);
        EXPECT_EQ(person.asked.size(), 1u) << wrong;
        EXPECT_TRUE(view.List().IsEditing());
        DoKey(Qt::Key_Escape);
        EXPECT_EQ(model.Files()[0]->record->zoom, 150);
    }
    ASSERT_TRUE(view.List().EditCell(model.FileAt(0), kColumnCopies));
    Type("7");
    // Tab stores the 7 and opens the zoom of the same file, where the 75 is typed.
    DoKey(Qt::Key_Tab);
    Type("75");
    DoKey(Qt::Key_Return);
    EXPECT_EQ(model.Files()[0]->record->copies, 7);
    EXPECT_EQ(model.Files()[0]->record->zoom, 75) << "the next value of the same file";
    ASSERT_TRUE(view.List().EditCell(model.FileAt(0), kColumnZoom));
    Type("60");
    // The focus moves before the click changes the selection. The pending 60 must therefore end up
    // in the first file and not in the one clicked.
    Tree().setFocus(Qt::MouseFocusReason);  // as the click does before it selects
    Click(Cell(1, kColumnImageSize));
    QApplication::processEvents();
    EXPECT_EQ(model.Files()[0]->record->zoom, 60);
    EXPECT_EQ(model.Files()[1]->record->zoom, 100) << "the clicked file keeps its scale";
    model.Select({model.FileAt(0), model.FileAt(1)});
    // With two files selected, a zoom typed in the first also goes to the second.
    Edit(kColumnZoom, "33.5");
    EXPECT_EQ(Tree().model()->index(1, kColumnZoom).data().toString(), "33.50%");
}

TEST_F(RenamingTest, AZoomThatWasOnlyPassedThroughChangesNothing) {
    Show(File("A.plt"), File("B.plt"), File("C.plt"));
    model.Record(model.FileAt(1))->zoom = 50;
    const std::vector selected{model.FileAt(0), model.FileAt(1)};
    model.Select(selected);
    ASSERT_TRUE(view.List().EditCell(model.FileAt(0), kColumnCopies));
    DoKey(Qt::Key_Tab);
    ASSERT_TRUE(view.List().IsEditing());
    // Enter without typing must not count as a change. Otherwise the second selected file would
    // lose its 50 to the 100 of the first.
    DoKey(Qt::Key_Return);
    EXPECT_EQ(model.Files()[1]->record->zoom, 50);
    // Nor do the selected files follow one that isn't among them.
    model.Select(selected);
    ASSERT_TRUE(view.List().EditCell(model.FileAt(2), kColumnZoom));
    // Selects the first two again while the cell of the third is open, so the edited file is
    // outside the selection. Only the third may take the 25.
    model.Select(selected);
    Type("25");
    DoKey(Qt::Key_Return);
    EXPECT_EQ(model.Files()[2]->record->zoom, 25);
    EXPECT_EQ(model.Files()[1]->record->zoom, 50);
    EXPECT_EQ(model.Files()[0]->record->zoom, 100);
}

TEST_F(RenamingTest, SheetsOneAfterAnother) {
    Show(File("1.plt"), File("2.plt"), File("3.plt"));
    view.Run({.id = kCmdRenameSheets});
    EXPECT_FALSE(view.Renaming().IsRunning()) << "nothing selected";
    model.Select({model.FileAt(0)});
    std::vector<std::string> followed;
    // Takes the place of a viewer window. When told to show the current file, it asks the view
    // which one that is and notes the name.
    const MessageReceiver viewer([&](WindowMessage& message) {
        PlotListGroup group;
        int index = 0;
        view.GetCurrent(group, index);
        if (message.number == kViewerShowCurrent) followed.push_back(ReadField(group.at(0)->file->record->name));
        return 0;
    });
    // Only the first file is given the viewer, yet it must be told about both steps of the walk.
    view.ItemOf(model.FileAt(0))->viewer = viewer.Handle();
    view.Run({.id = kCmdRenameSheets});
    for (const char* name : {"A", "B"}) {
        ASSERT_TRUE(view.List().IsEditing());
        Type(name);
        DoKey(Qt::Key_Return);
    }
    EXPECT_EQ(Names(), "A.plt B.plt 3.plt");
    // The names are still the old ones, because the viewer is told when the walk reaches a file
    // and before that file is renamed.
    EXPECT_EQ(followed, (std::vector<std::string>{"2.plt", "3.plt"}));
    EXPECT_TRUE(view.List().IsEditing());
    EXPECT_TRUE(person.asked.empty());
    // The third cell is open at this point. Escape ends the walk and leaves 3.plt as it is.
    DoKey(Qt::Key_Escape);
    EXPECT_FALSE(view.Renaming().IsRunning());
    EXPECT_EQ(Names(), "A.plt B.plt 3.plt");
}
