/*
 * Drives real windows with simulated keys and checks what the operator would then see or get back:
 * a preferences sheet with a tree, tabbed and wizard sheets, a length field, a margins dialog and
 * a save chooser. Pages are TrialPage objects, whose answers a test sets beforehand and whose
 * counter it reads afterwards. Pages are added first, then BringUp shows the window, and only then
 * are keys pressed. Where messages are expected, an AnsweringOperator collects them in its asked
 * list.
 */
#include <gmock/gmock.h>

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>

#include "windows/controls/file_choosers.h"
#include "windows/controls/length_edit.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/controls/property_sheet.h"
#include "windows/controls/small_dialogs.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::ElementsAre;

// Both answers are plain switches that a test may flip at any moment. The counter goes up before
// the answer is given, so a failed ApplyPage is counted too.
struct TrialPage : CDVPropertyPage {
    explicit TrialPage(const QString& caption) : CDVPropertyPage(caption), field(new QLineEdit(this)) {}
    bool OnKillActive() override { return mayLeave; }
    bool ApplyPage() override {
        ++applied;
        return succeeds;
    }
    QLineEdit* field;
    bool mayLeave = true, succeeds = true;
    int applied = 0;
};

TEST(PageCaptions, AreSplitAtSeparatorsOnly) {
    struct Case {
        const char* path;
        std::vector<std::string> levels;
    };
    // A backslash before the separator keeps it as text: A\::B stays one level, "A::B". A doubled
    // backslash before a separator becomes one and the separator still splits, while a doubled one
    // at the very end, with no separator after it, stays doubled.
    for (const Case& c : {Case{"Application::General", {"Application", "General"}},
                          {"File Processing...", {"File Processing..."}},
                          {R"(A\::B::C::D)", {"A::B", "C", "D"}},
                          {R"(A\\::B\\)", {"A\\", R"(B\\)"}}}) {
        SCOPED_TRACE(c.path);
        // SplitPagePath takes the first level off this string, so the loop ends when nothing is
        // left of it.
        QString rest = c.path;
        std::vector<std::string> levels;
        while (!rest.isEmpty()) levels.push_back(SplitPagePath(rest).toStdString());
        EXPECT_EQ(levels, c.levels);
    }
}

class TreeSheet : public testing::Test {
protected:
    void SetUp() override {
        m_sheet.SetEmptyPageText("Please select a child item of '%s'.");
        // The order of adding gives the page numbers for SetActivePage: A is 0, B is 1 and C is 2.
        for (TrialPage* page : {m_a, m_b, m_c}) m_sheet.AddPage(page, {});
        BringUp(m_sheet);
    }
    std::string Current() { return m_sheet.Tree()->currentItem()->text(0).toStdString(); }

    // Declared before the sheet, so it is there first and outlives it.
    AnsweringOperator m_operator;
    CPrefernecesSheet m_sheet{"Preferences"};
    TrialPage *m_a = new TrialPage("Folder::A"), *m_b = new TrialPage("Folder::B"), *m_c = new TrialPage("C");
};

// The tree reads Folder, A, B, C from top to bottom. The sheet starts at A, the first real page,
// so Folder comes up only after the walk has wrapped round at C.
TEST_F(TreeSheet, IsWalkedByKeyboardInARing) {
    std::vector<std::string> seen;
    for (int i = 0; i < 4; ++i) {
        seen.push_back(Current());
        Press(Qt::Key_Tab, Qt::ControlModifier);
    }
    EXPECT_THAT(seen, ElementsAre("A", "B", "C", "Folder"));
    EXPECT_EQ(Current(), "A");
    Press(Qt::Key_Tab, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(Current(), "Folder");
    EXPECT_FALSE(m_a->isVisible());
    // Folder has no page of its own; the hint with its name in place of "%s" must be visible
    // instead. A hidden label with the same text doesn't count.
    bool hint = false;
    for (auto* label : m_sheet.findChildren<QLabel*>())
        hint |= label->isVisible() && label->text() == "Please select a child item of 'Folder'.";
    EXPECT_TRUE(hint);
}

TEST_F(TreeSheet, TabGoesThroughThePageToTheButtons) {
    m_sheet.SetActivePage(1);
    m_sheet.Tree()->setFocus();
    Press(Qt::Key_Tab);
    EXPECT_EQ(Keyboard(), m_b->field);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Keyboard(), m_sheet.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok));
}

TEST_F(TreeSheet, APageMayRefuseToBeLeft) {
    m_a->mayLeave = false;
    m_sheet.SetActivePage(2);
    // Runs the event loop for a moment, so that a change the sheet has only queued would show up
    // in the checks.
    QTest::qWait(10);
    EXPECT_EQ(Current(), "A");
    EXPECT_TRUE(m_a->isVisible());
}

// A was shown at the start and B by SetActivePage, so both are applied once; C was never shown and
// is left alone. Each failure brings its own message, and the sheet is accepted all the same.
TEST_F(TreeSheet, AppliesWhatWasShownAndTellsFailures) {
    m_sheet.SetActivePage(1);
    m_a->succeeds = m_b->succeeds = false;
    Press(Qt::Key_Return);
    EXPECT_EQ(m_sheet.result(), QDialog::Accepted);
    EXPECT_THAT(m_operator.asked, ElementsAre("Failed to Save Preferences", "Failed to Save Preferences"));
    EXPECT_THAT((std::vector{m_a->applied, m_b->applied, m_c->applied}), ElementsAre(1, 1, 0));
}

TEST(TabbedSheet, KeepsItsButtonsOnTheScreen) {
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs);
    auto* page = new TrialPage("Tall");
    // Higher than any sheet that fits: with 1040 pixels available the page wants 1540. It must
    // keep that height while the sheet stays below 1040, so squeezing the page is no way out.
    page->setMinimumHeight(sheet.screen()->availableSize().height() + 500);
    sheet.AddPage(page);
    BringUp(sheet);
    EXPECT_LT(sheet.height(), sheet.screen()->availableSize().height());
    EXPECT_EQ(page->height(), page->minimumHeight());
}

TEST(Wizard, GoesThroughItsPages) {
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Wizard);
    auto *first = new TrialPage("1"), *second = new TrialPage("2");
    sheet.AddPage(first);
    sheet.AddPage(second);
    BringUp(sheet);
    // The refusal must hold the wizard at page 0; once it is lifted, the same key leads to page 1
    // and puts the keyboard into that page's field.
    first->mayLeave = false;
    Press(Qt::Key_N, Qt::AltModifier);
    EXPECT_EQ(sheet.ActivePage(), 0);
    first->mayLeave = true;
    Press(Qt::Key_N, Qt::AltModifier);
    EXPECT_EQ(sheet.ActivePage(), 1);
    EXPECT_EQ(Keyboard(), second->field);
    sheet.SetWizardButtons(true, false, true);
    Press(Qt::Key_F, Qt::AltModifier);
    EXPECT_EQ(sheet.result(), QDialog::Accepted);
}

// The comparison is exact on purpose: a value that is only set and read must not pass through the
// rounded text of the field, in either unit.
TEST(Lengths, ComeBackUnchangedUnlessEdited) {
    LengthEdit edit;
    for (const double inches : {8.5, 11.0, 0.5, 210 / 25.4, 1.23456789, -0.25}) {
        edit.setRange(-16384, 16384);
        for (const bool metric : {false, true}) {
            edit.SetInches(inches, metric);
            EXPECT_EQ(edit.Inches(), inches);
        }
    }
    // 8.5 inches are 215.9 mm, shown as 216.
    edit.SetInches(8.5, true);
    EXPECT_EQ(edit.text(), "216");
    BringUp(edit);
    edit.selectAll();
    // The letter is dropped and the comma counts as the decimal sign, which leaves 12.7 mm, or
    // half an inch.
    QTest::keyClicks(&edit, "12x,7");
    EXPECT_DOUBLE_EQ(edit.Inches(), 12.7 / 25.4);
}

TEST(Margins, AreCheckedAgainstThePage) {
    struct Case {
        const char* name;
        CMarginsDlg::Mode mode;
        PaperMargins margins;
        const char* message;
    };
    // The page is 10 wide and 12 high. The two middle values are added up against the width (6 + 6
    // = 12 is too much for 10), the first and last against the height (9 + 9 = 18 is too much for
    // 12). Borders of 9 pass, as no such sum is checked in that mode.
    for (const Case& c : {Case{"good", CMarginsDlg::kMargins, {1, 2, 2, 1}, ""},
                          {"too wide", CMarginsDlg::kMargins, {1, 6, 6, 1}, "\"Left Margin\" value cannot exceed"},
                          {"too high", CMarginsDlg::kMargins, {9, 1, 1, 9}, "\"Top Margin\" value cannot exceed"},
                          {"negative", CMarginsDlg::kMargins, {0, 0, -1, 0}, "\"0\" and \"10.00\" Inches."},
                          {"borders", CMarginsDlg::kBorders, {9, 9, 9, 9}, ""}}) {
        SCOPED_TRACE(c.name);
        // A new one for each case, so the count of messages starts at zero.
        AnsweringOperator person;
        CMarginsDlg dialog(c.mode, true);
        dialog.SetPage(10, 12);
        dialog.SetValues(c.margins);
        BringUp(dialog);
        Press(Qt::Key_Return);
        const bool good = *c.message == 0;
        EXPECT_EQ(dialog.isVisible(), !good);
        if (!good) {
            // Ends the test here if there was no message, because the next line reads the first
            // one.
            ASSERT_EQ(person.asked.size(), 1u);
            EXPECT_THAT(person.asked[0], testing::HasSubstr(c.message));
        }
        EXPECT_EQ(dialog.Values().left, c.margins.left);
    }
}

TEST(SaveChooser, TellsTheFilterByItsPlace) {
    const QDir folder(qEnvironmentVariable("DRAVIK_HOME"));
    std::string path;
    int index = -1;
    // Has to be arranged before the chooser is opened, since the call that opens it comes back
    // only when it is closed.
    WhenShown<CFileDialogEx>([](auto& dialog) {
        EXPECT_EQ(dialog.FilterIndex(), 0);
        // The patterns in the caption are replaced by those after the bar, each in small and
        // capital letters.
        EXPECT_EQ(dialog.nameFilters()[0], "Pen Files (*.ppn *.PPN *.pen *.PEN)");
        dialog.SetFilterIndex(2);
        Type("a.txt");
        Press(Qt::Key_Return);
    });
    EXPECT_TRUE(ShowSaveFileDialog("Pen Files (*.ppn, *.pen) |*.ppn;*.pen;|Plots|*.plt|All|*.*||", "Save", nullptr,
                                   path, index, folder.path().toStdString()));
    EXPECT_EQ(index, 2);
    EXPECT_EQ(path, folder.filePath("a.txt").toStdString());
    // Giving up must leave the path of the earlier choice as it was.
    WhenShown<CFileDialogEx>([](auto& dialog) { dialog.reject(); });
    EXPECT_FALSE(ShowSaveFileDialog("All|*.*||", "Save", nullptr, path, index, ""));
    EXPECT_EQ(path, folder.filePath("a.txt").toStdString());
}

}  // namespace
