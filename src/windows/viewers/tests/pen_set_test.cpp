/*
 * Tests the editor of pen set files and the sheet for a single pen, largely by keys, as a person
 * would use them. A test writes a pen table into a temporary folder or starts with an empty path,
 * opens the view on it, edits through the grid or its model, and reads back the cells or the saved
 * file. The grid shows widths in one common unit while the entries keep their own, and much here
 * guards against a value changing just because it was shown. The frame and the operator object
 * record recent files and questions.
 */
#include <gmock/gmock.h>

#include <QComboBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <cstring>

#include "drawing/units.h"
#include "platform/files.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/test_frame.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/viewers/pen_set_files.h"
#include "windows/viewers/pen_set_grid.h"
#include "windows/viewers/pen_set_view.h"

namespace {

using Model = CPenSetModel;

// The frame acts as its own document service. It keeps the recent pen sets for the tests to check;
// the other calls answer as if no document were open and nothing stood in the way.
class PenFrame : public TestFrame, public IDocuments {
public:
    IDocuments& Documents() override { return *this; }
    void AddRecentPenset(const std::string& path) override { recent.push_back(path); }
    IDocumentView* OpenDocument(DocumentKind, const std::string&) override { return nullptr; }
    bool SaveModifiedJobs(const std::string&) override { return true; }
    IDocumentView* ActiveView() const override { return nullptr; }
    std::optional<DocumentKind> ActiveKind() const override { return {}; }
    bool ActivateDocumentWindow(const std::string&) override { return false; }
    void CloseDocument(IDocumentView*) override {}
    std::string GetNextJobTitle() override { return {}; }
    std::vector<std::string> recent;
};

struct PenSets : testing::Test {
    std::string PathOf(const char* name) const { return folder.filePath(name).toStdString(); }
    // Writes the table's bytes as they lie in memory, without the saving code, so a test can also
    // produce a file with values that must be refused.
    std::string Write(const char* name, const _tagStructPenSet& penSet) {
        EXPECT_TRUE(SaveWholeFile(PathOf(name), {reinterpret_cast<const char*>(&penSet), sizeof penSet}));
        return PathOf(name);
    }
    _tagStructPenSet Read(const std::string& path) {
        _tagStructPenSet read;
        EXPECT_EQ(LoadPenTable(path, read), 0);
        return read;
    }
    // Keeps the result of the initial update in a member instead of checking it, because some
    // tests expect it to be false. A further call replaces the view of the one before.
    CPensetView& Open(const std::string& path) {
        view = std::make_unique<CPensetView>(frame, path, "Pen 1");
        view->resize(900, 500);
        BringUp(*view);
        opened = view->OnInitialUpdate();
        return *view;
    }
    QModelIndex Cell(int row, int column) { return view->Grid().Pens().index(row, column); }
    void GoTo(int row, int column) {
        view->Grid().setCurrentIndex(Cell(row, column));
        view->Grid().setFocus();
    }
    void DoKey(Qt::Key key) {
        Press(key);
        for (int i = 0; i < 3; ++i) QApplication::processEvents();  // an edit ends in steps
    }
    std::string Text(int row, int column) { return Cell(row, column).data().toString().toStdString(); }

    QTemporaryDir folder;
    AnsweringOperator person;
    PenFrame frame;
    // Declared after the frame it was given, so it is destroyed before it.
    std::unique_ptr<CPensetView> view;
    bool opened = false;
    _tagStructPenSet pens = CreateEmptyPenTable(pens);
};

}  // namespace

// Pens 3, 4 and 255 get widths that would not survive being rounded for display and written back,
// each in a different unit or with many digits.
TEST_F(PenSets, ViewingInAnyUnitChangesNoWidth) {
    pens.pens[3].width = 0.0123456f;
    pens.pens[4].widthUnit = kUnitTenthMillimetre;
    pens.pens[4].width = 2.54f;
    pens.pens[255].widthUnit = kUnitPixel;
    pens.pens[255].width = 4.7f;
    const std::string path = Write("site.ppn", pens);
    CPensetView& editor = Open(path);
    ASSERT_TRUE(opened);
    EXPECT_EQ(editor.Grid().Pens().WidthUnit(), kUnitPixel);  // the last pen's
    // The checks fit 400 pixels to the inch: the default of 0.2540 mm is 0.01 inch, thus 4 pixels,
    // and so are the 2.54 tenths of a millimetre of pen 4.
    EXPECT_EQ(Text(0, Model::kWidth), "4");
    EXPECT_EQ(Text(4, Model::kWidth), "4");
    for (int unit : {kUnitInch, kUnitPixel, kUnitMillimetre}) editor.Grid().Pens().SetWidthUnit(unit);
    EXPECT_EQ(Text(0, Model::kWidth), "0.2540");
    // Through the cells without typing.
    GoTo(0, Model::kGreyIndex);
    editor.Grid().edit(Cell(0, Model::kGreyIndex));
    // Tabbing takes the focus through one cell after another. An editor that wrote back its shown
    // text on leaving would round the stored width here.
    for (int i = 0; i < 12; ++i) DoKey(Qt::Key_Tab);
    editor.Grid().EndEditing();
    EXPECT_FALSE(editor.isWindowModified());
    editor.OnCommand(kCmdSaveJob);
    const _tagStructPenSet saved = Read(path);
    for (int i = 0; i < 256; ++i) {
        // Compared exactly, not nearly: a width that went through another unit and back would
        // already differ in its last digits.
        EXPECT_EQ(saved.pens[i].width, pens.pens[i].width) << i;
        EXPECT_EQ(saved.pens[i].widthUnit, pens.pens[i].widthUnit) << i;
        EXPECT_EQ(saved.pens[i].drawn, 1) << i;
    }
}

TEST_F(PenSets, CellsAreEditedByKeyboard) {
    Open({});
    GoTo(2, Model::kWidth);
    DoKey(Qt::Key_Return);
    Press(Qt::Key_A, Qt::ControlModifier);
    // The x is not taken, and two steps up add 0.0635 each: 0.0635 + 2 x 0.0635 = 0.1905.
    Type("0.0635x");
    DoKey(Qt::Key_Up);
    DoKey(Qt::Key_Up);
    DoKey(Qt::Key_Return);
    EXPECT_EQ(Text(2, Model::kWidth), "0.1905");
    GoTo(2, Model::kGreyIndex);
    DoKey(Qt::Key_F2);
    // A new pen has index 0, so one step down goes round to the other end of the patterns.
    DoKey(Qt::Key_Down);
    DoKey(Qt::Key_Return);
    EXPECT_EQ(Text(2, Model::kPattern), "0% Black");  // in a ring
    GoTo(2, Model::kLineStyle);
    // Typing a letter without opening the cell first is enough to choose the entry that begins
    // with it.
    Type("d");
    DoKey(Qt::Key_Return);
    GoTo(2, Model::kEffect);
    DoKey(Qt::Key_Return);  // opens the list
    DoKey(Qt::Key_Down);
    DoKey(Qt::Key_Return);
    EXPECT_EQ(Text(2, Model::kEffect), "XOR");
    EXPECT_EQ(Text(2, Model::kLineStyle), "Dash");
    GoTo(2, Model::kPen);
    DoKey(Qt::Key_Space);
    EXPECT_TRUE(view->isWindowModified());
    const PenEntry& pen = view->Grid().Pens().PenSet().pens[2];
    // One key has to clear both fields; the sum is 0 when neither is left set.
    EXPECT_EQ(pen.drawn + pen.enabled, 0);
    EXPECT_EQ(pen.lineStyle, 1);
}

TEST_F(PenSets, ATypedNumberIsAlwaysThatOfAPattern) {
    Open({});
    GoTo(2, Model::kGreyIndex);
    // The cases run in the same cell, each starting from the number before it. Typing replaces
    // that number, so 7 after 16 is 7 and not 167. Too large a number becomes 16, an emptied field
    // 0, and letters are dropped.
    for (const auto& [typed, number] : {std::pair{"99", "16"}, {"7", "7"}, {"\b", "0"}, {"\b5", "5"}, {"12x", "12"}}) {
        DoKey(Qt::Key_F2);
        Type(typed);
        DoKey(Qt::Key_Return);
        EXPECT_EQ(Text(2, Model::kGreyIndex), number) << typed;
    }
}

TEST_F(PenSets, ACellIsCopiedDownOrToAll) {
    Open({});
    CPenSetModel& model = view->Grid().Pens();
    model.setData(Cell(5, Model::kPattern), "50% Black", Qt::EditRole);
    // The second argument is the first row to be filled, and filling goes on to the last pen. Row
    // 4 keeps 0 while rows 6 and 255 get 9, hence the joined text "099".
    model.CopyCell(Cell(5, Model::kPattern), 6);
    EXPECT_EQ(Text(4, Model::kGreyIndex) + Text(6, Model::kGreyIndex) + Text(255, Model::kGreyIndex), "099");
    model.CopyCell(Cell(5, Model::kGreyIndex), 0);
    EXPECT_EQ(Text(0, Model::kPattern), "50% Black");
    EXPECT_STREQ(model.PenSetToSave().pens[0].patternName, "50% Black");
    model.SetWidthUnit(kUnitPixel);
    // Pixels are whole: 6.9 is cut to 6, which at 400 to the inch is 0.015 inch, the 0.3810 mm
    // read at the end.
    model.setData(Cell(255, Model::kWidth), 6.9, Qt::EditRole);
    model.CopyCell(Cell(255, Model::kWidth), 256);  // nothing is below the last
    EXPECT_EQ(Text(254, Model::kWidth), "4");
    model.CopyCell(Cell(255, Model::kWidth), 0);
    model.SetWidthUnit(kUnitMillimetre);
    EXPECT_EQ(Text(0, Model::kWidth), "0.3810");
}

TEST_F(PenSets, WhatCannotBeSavedStaysOpen) {
    std::string kestrin(52, '\0');
    kestrin[48] = 1;
    kestrin += std::string(44, '\1');
    ASSERT_TRUE(SaveWholeFile(PathOf("old.pen"), kestrin));
    // A pen set in the old format can be opened, but it is saved under a new name, so both names
    // end up among the recent ones.
    Open(PathOf("old.pen"));
    ASSERT_TRUE(opened);
    EXPECT_EQ(Text(200, Model::kPen), "200");
    EXPECT_EQ(Cell(200, Model::kPen).data(Qt::CheckStateRole), Qt::Checked);  // it is drawn
    view->setWindowModified(true);
    view->OnCommand(kCmdSaveJob);  // asks, and takes the name with ".ppn"
    EXPECT_EQ(view->Path(), PathOf("old.ppn"));
    EXPECT_FALSE(view->isWindowModified());
    EXPECT_EQ(Read(view->Path()).penCount, 256);
    EXPECT_THAT(frame.recent, testing::ElementsAre(PathOf("old.pen"), PathOf("old.ppn")));

    // The folder goes away.
    view->Grid().Pens().SetAllDrawn(false);
    // With the folder gone the write must fail. The window then has to stay modified, or the edit
    // could be lost on closing without a question.
    ASSERT_TRUE(folder.remove());
    person.asked.clear();
    view->OnCommand(kCmdSaveJob);
    EXPECT_TRUE(view->isWindowModified());
    EXPECT_THAT(person.asked, testing::ElementsAre(testing::StartsWith("Failed to save penset")));
}

TEST_F(PenSets, DamagedFilesAreNotOpened) {
    // The table has 256 entries, so a count of 300 would lead beyond its end. The other two paths
    // are not written at all. Each of the three must give exactly one message.
    pens.penCount = 300;
    for (const std::string& path : {Write("many.ppn", pens), PathOf("missing.ppn"), PathOf("drawing.plt")}) {
        SCOPED_TRACE(path);
        person.asked.clear();
        Open(path);
        EXPECT_FALSE(opened);
        EXPECT_THAT(person.asked, testing::ElementsAre(testing::StartsWith("Failed to read pen file")));
    }
}

TEST_F(PenSets, TheSheetChangesOnlyWhatIsTouched) {
    pens.pens[7].width = 0.2546f;
    pens.pens[7].widthUnit = kUnitInch;
    pens.minimumWidth = 1.23456f;
    _tagStructPenSet edited = pens;
    CPenInfoSheet sheet(edited, 7, nullptr);
    BringUp(sheet);
    EXPECT_EQ(sheet.ActivePage(), 1);
    // Visiting a page fills its fields, and accepting reads them back; a field nobody touched must
    // not put its rounded text into the table.
    EXPECT_TRUE(sheet.SetActivePage(0));
    sheet.SetActivePage(1);
    Press(Qt::Key_Return);
    ASSERT_EQ(sheet.result(), QDialog::Accepted);
    // Comparing the whole table also shows that no other pen and no common setting was altered.
    EXPECT_EQ(std::memcmp(&edited, &pens, sizeof pens), 0);
}

TEST_F(PenSets, TypedWidthsHaveOneReading) {
    _tagStructPenSet edited = pens;
    CPenInfoSheet sheet(edited, 7, nullptr);
    BringUp(sheet);
    ASSERT_TRUE(sheet.SetActivePage(0));
    QLineEdit* width = nullptr;
    for (const QComboBox* list : sheet.findChildren<QComboBox*>())
        if (list->isEditable()) width = list->lineEdit();
    ASSERT_TRUE(width);
    // With both a point and a comma the number could be read in two ways, so Return is refused:
    // one message, the sheet stays open and the width is kept. A single comma, as in "0,50" below,
    // is a decimal sign.
    width->setText("1.250,5");
    Press(Qt::Key_Return);
    EXPECT_TRUE(sheet.isVisible());
    EXPECT_EQ(person.asked.size(), 1u);
    EXPECT_EQ(edited.pens[7].width, pens.pens[7].width);
    width->setText("0,50");
    Press(Qt::Key_Return);
    EXPECT_EQ(sheet.result(), QDialog::Accepted);
    EXPECT_FLOAT_EQ(edited.pens[7].width, 0.5f);
}

TEST_F(PenSets, ATypedWidthIsNotCompletedFromTheList) {
    for (const auto& [typed, meant] : {std::pair{"0.5", 0.5f}, {"0.7", 0.7f}, {"0,7", 0.7f}, {"1", 1.0f}}) {
        _tagStructPenSet edited = pens;
        CPenInfoSheet sheet(edited, 7, nullptr);
        BringUp(sheet);
        ASSERT_TRUE(sheet.SetActivePage(0));
        for (QComboBox* list : sheet.findChildren<QComboBox*>())
            if (list->isEditable()) list->setFocus();
        // Keys are used instead of setText() because Qt's completion reacts to typing. Were "0.7"
        // or "1" completed to a longer entry of the list, the wrong width would be accepted.
        Press(Qt::Key_A, Qt::ControlModifier);
        Type(typed);
        Press(Qt::Key_Return);
        EXPECT_FLOAT_EQ(edited.pens[7].width, meant) << typed;
    }
}
