/*
 * Drives the property grid as an operator would and checks that it shows the selected row and
 * writes edits back to the job. The fixture hooks a pane into the frame and activates the view,
 * after which selections in the model reach the grid through the event loop. Edits travel the
 * other way, from a typed value to the record or the job settings and on to the list's text. A
 * separate test pins down how file sizes are worded.
 */
#include "windows/jobsettings/property_pane.h"

#include <QLineEdit>
#include <QMenu>

#include "core/file_size.h"
#include "core/settings.h"
#include "core/window_messages.h"
#include "windows/editor/tests/editor_fixture.h"

/// The properties beside the editor that they belong to.
class PropertyPaneTest : public EditorTest {
protected:
    PropertyPaneTest() {
        frame.properties = &pane;
        frame.Activate(&view);
    }
    // The pane is destroyed before the base class and its frame, so the frame must let go of the
    // pointer first.
    ~PropertyPaneTest() override { frame.properties = nullptr; }
    void Select(JobRowPlace place) {
        model.Select({model.At(place)});
        // Lets pending events run, so that the grid shows the new selection before a test reads
        // it.
        QApplication::processEvents();
    }
    PropertyItem* Row(const char* caption) {
        // A missing row is reported with its caption, but the null still goes back to the caller.
        // Tests that expect a row to be absent ask the grid directly.
        PropertyItem* item = grid.FindItem(caption);
        EXPECT_TRUE(item) << caption;
        return item;
    }
    std::string Value(const char* caption) { return Row(caption)->Value().toStdString(); }
    /// As the operator does: opens the row, types and ends with the key.
    void Enter(const char* caption, const QString& text, Qt::Key end = Qt::Key_Return) {
        BringUp(pane);
        grid.EditItem(Row(caption));
        Type(text);
        DoKey(end);
    }
    void Apply(const char* caption, int entry) {
        // The caller owns the menu. Rows whose value can't be applied to other files get none, and
        // the entry counts from 0 in menu order.
        const std::unique_ptr<QMenu> menu(pane.MakeApplyMenu(Row(caption)));
        ASSERT_TRUE(menu);
        menu->actions()[entry]->trigger();
    }

    // Must be declared before the grid, which is looked up inside it.
    CPanePropertyGrid pane{frame};
    PropertyGrid& grid = *pane.findChild<PropertyGrid*>();
};

TEST_F(PropertyPaneTest, RowsFollowTheSelection) {
    Show(File("A.plt"), File("B.plt"));
    EXPECT_FALSE(grid.FindItem("Name"));  // the job alone
    EXPECT_EQ(Value("Files#"), "2");
    // The second number picks an overlay of the file; -1 means the file itself.
    Select({1, -1});
    EXPECT_EQ(Value("Name"), "B.plt");
    EXPECT_EQ(Value("Page"), "1 of 1");
    EXPECT_EQ(Value("Format"), "HPGL2");
    EXPECT_EQ(Value("Type"), "Large BW");
    EXPECT_EQ(grid.SelectedItem(), Row("Rename File as"));
    model.Remove({model.FileAt(1)});
    EXPECT_FALSE(grid.FindItem("Name"));
    // Without a job the rows stay but can't be edited, and the count falls to 0 although the model
    // still has a file.
    frame.properties->UpdateFromJob(nullptr, nullptr, nullptr, -1, {});
    for (const PropertyItem* item : grid.Items()) EXPECT_TRUE(item->IsReadOnly());
    EXPECT_EQ(Value("Files#"), "0");
}

TEST_F(PropertyPaneTest, EditsReachRecordAndList) {
    Show(File("A.plt"));
    Select({0, -1});
    model.SetModified(false);
    const _tagJobFileInfo& record = *model.Record(model.FileAt(0));
    // A comma is taken as the decimal sign: "2,5" is stored as 2.5 and shown as "2.50".
    Enter("Shift X(in)", "2,5");
    EXPECT_EQ(record.shiftX, 2.5f);
    EXPECT_TRUE(model.IsModified());
    EXPECT_EQ(Tree().model()->index(0, kColumnAlignment).data().toString(), "2.50 x 0.00 in");
    EXPECT_EQ(Value("Shift X(in)"), "2.50");
    EXPECT_EQ(grid.SelectedItem(), Row("Shift X(in)")) << "the keyboard stays in the row";

    model.SetModified(false);
    // Six characters and 60 more make 66. The account keeps them all, while the short form is cut
    // to 55.
    Enter("Account", "Metro " + QString(60, 'x'));
    EXPECT_EQ(ReadField(model.Settings().account).size(), 66u);
    EXPECT_EQ(ReadField(model.Settings().accountShort).size(), 55u);
    EXPECT_TRUE(model.IsModified());
    // Text that matches no known cutting clears the setting without a question.
    Enter("Cutting", "nothing known");
    EXPECT_EQ(record.cutting, kJobCutNotSet);
    EXPECT_EQ(Value("Cutting"), "");
    Enter("Cutting", "Synchro");
    EXPECT_EQ(record.cutting, kJobCutSynchro);
    EXPECT_TRUE(person.asked.empty());
    // Name and number start out equal, and changing the number to P2 must change the name too.
    WriteField(model.Job().settings->projectName, "P1");
    WriteField(model.Job().settings->projectNumber, "P1");
    Enter("Project#", "P2");
    EXPECT_STREQ(model.Settings().projectName, "P2") << "as the job's accounting had it";
    // Of 60 characters 49 are kept, and the operator is told once.
    Enter("Project#", QString(60, 'p'));
    EXPECT_EQ(Value("Project#"), std::string(49, 'p'));
    EXPECT_EQ(person.asked.size(), 1u);
}

TEST_F(PropertyPaneTest, WhatIsBeingTypedStaysWithItsFile) {
    Show(File("A.plt"), File("B.plt"));
    Select({0, -1});
    BringUp(pane);
    grid.EditItem(Row("Custom Cut(in)"));
    Type("3");
    // No key ended the edit, so changing the selection has to finish it. The 3 belongs to the
    // first file, and the second keeps 0.
    Select({1, -1});
    EXPECT_EQ(model.Record(model.FileAt(0))->cutLength, 3);
    EXPECT_EQ(model.Record(model.FileAt(1))->cutLength, 0);
    EXPECT_EQ(Value("Custom Cut(in)"), "0.00");
}

TEST_F(PropertyPaneTest, RenamingGoesThroughTheFiles) {
    Show(File("A.plt"), File("B.plt"));
    Select({0, -1});
    Enter("Rename File as", "first");
    // Nothing is selected in between: the first rename moves on to the next file, so "second"
    // names B.plt.
    Enter("Rename File as", "second");
    EXPECT_EQ(Names(), "first.plt second.plt");
}

TEST_F(PropertyPaneTest, ApplyCopiesOneSettingInEveryUnit) {
    CSettingsManager().SetUnits(1);
    auto disabled = File("C.plt");
    disabled->record->enabled = 0;
    Show(File("A.plt"), File("B.plt", {"1.plt"}), std::move(disabled), File("D.plt"));
    Select({1, -1});
    // Records hold inches whatever unit is shown, so 25.4 mm is stored as 1 and 50.8 mm as 2.
    Enter("Shift Y(mm)", "25.4");
    Enter("Custom Cut(mm)", "50.8");
    // Entry 1 reaches the files after the selected one, here D but not A, and the placement goes
    // along with the shift. Entry 0 reaches A as well. Both pass over the disabled C and the
    // overlay of B, which gives "2 2 0 0 2" for the cuts.
    Apply("Shift Y(mm)", 1);
    Apply("Custom Cut(mm)", 0);
    std::string shifts, cuts;
    for (const JobRowId row : model.AllRows()) {
        shifts += Format("%g/%d ", double{model.Record(row)->shiftY}, model.Record(row)->placement);
        cuts += Format("%g ", double{model.Record(row)->cutLength});
    }
    EXPECT_EQ(shifts, "0/0 1/-1 0/0 0/0 1/-1 ");
    EXPECT_EQ(cuts, "2 2 0 0 2 ");
    EXPECT_FALSE(pane.MakeApplyMenu(Row("Name")));
    EXPECT_FALSE(pane.MakeApplyMenu(Row("User")));
    // Other tests look rows up by captions in inches, so the unit is put back.
    CSettingsManager().SetUnits(0);
}

TEST(JobProperties, SizesOnDisk) {
    struct Case { uint64_t bytes; const char* text; };
    // The change to MB comes just above 999 KB: 999 * 1024 is 1022976, and one byte more gives
    // 0.98 MB.
    for (const Case& c :
         {Case{0, "0 KB"}, {1500, "1.46 KB"}, {1022976, "999 KB"}, {1022977, "0.98 MB"}, {1536000, "1 MB"}})
        EXPECT_EQ(FormatFileSize(c.bytes), c.text);
}
