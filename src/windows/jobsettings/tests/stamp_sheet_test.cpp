/*
 * Drives the stamp property sheet through its own widgets and checks what then stands in the saved
 * file. The tests find widgets by their visible text, type or click, and call Saved(), which saves
 * the sheet and reads the file back with CPersistStampState, so the comparisons cover writing and
 * reading too. Messages that the sheet raises are looked up in the list kept by the
 * AnsweringOperator.
 */
#include "windows/jobsettings/stamp_sheet.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTemporaryDir>

#include "drawing/stamps/stamp_file.h"
#include "platform/files.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

class StampSheet : public testing::Test {
protected:
    StampSheet() { BringUp(sheet); }
    std::string Path(const char* name) const { return (m_folder.path() + "/" + name).toStdString(); }
    // Compares the whole caption with its mnemonic marks taken out. text() returns a copy, so the
    // button itself keeps its '&'.
    QPushButton* Button(const QString& text) const {
        for (auto* button : sheet.findChildren<QPushButton*>())
            if (button->text().remove('&') == text) return button;
        return nullptr;
    }
    /// The field behind a label.
    template <class Field>
    Field* Edit(const QString& caption) const {
        // Only the start of the label has to match, so more text may follow the caption. The first
        // match with a buddy decides, and a buddy of another class than Field gives null.
        for (const auto* label : sheet.findChildren<QLabel*>())
            if (label->text().remove('&').startsWith(caption) && label->buddy())
                return dynamic_cast<Field*>(label->buddy());
        return nullptr;
    }
    QPlainTextEdit* Text() const { return sheet.findChild<QPlainTextEdit*>(); }
    // The checks are EXPECT because ASSERT can't be used in a function that returns a value.
    // Saving also changes the sheet: its edits no longer count as unsaved afterwards.
    CStampState Saved(CPersistStampState&& file = {}) {
        CStampState stamp;
        EXPECT_TRUE(sheet.SaveStamp(Path("saved.psf")));
        EXPECT_TRUE(file.Read(Path("saved.psf"), stamp));
        EXPECT_GT(file.m_fStampWidth, 0);
        return stamp;
    }

    QTemporaryDir m_folder;
    // Declared before the sheet, so it exists before the sheet is built and until after it is
    // destroyed.
    AnsweringOperator answers;
    CStampPropertySheet sheet{"Stamp Properties", {48, 36}, {}, nullptr};
};

}  // namespace

TEST_F(StampSheet, WhatIsTypedIsSaved) {
    EXPECT_FALSE(Button("Save")->isEnabled());
    EXPECT_FALSE(Button("OK")->isEnabled());
    QTest::keyClicks(Text(), "Approved");
    EXPECT_TRUE(Button("Save")->isEnabled());
    // Only the text was typed; the other values are what the sheet fills in by itself.
    CStampState expected;
    expected.m_Lines = {"Approved"};
    expected.m_strFaceName = "Arial";
    expected.m_nFontSize = 48;
    expected.m_nPattern = expected.m_nRotationMode = 1;
    expected.m_fCharSpacing = expected.m_fLineSpacing = 1;
    EXPECT_EQ(Saved(), expected);
    EXPECT_EQ(sheet.GetResult(), CStampPropertySheet::kStampChosen);
    EXPECT_FALSE(Button("Save")->isEnabled());
    // Cancel takes back the choice that saving had made, and the path with it.
    Button("Cancel")->click();
    EXPECT_EQ(sheet.GetResult(), CStampPropertySheet::kNoStamp);
    EXPECT_EQ(sheet.GetStampPath(), "");
}

TEST_F(StampSheet, OptionsAndTextFollowEachOther) {
    auto* options = sheet.findChild<QListWidget*>();
    const auto item = [&](const char* text) { return options->findItems(text, Qt::MatchExactly).value(0); };
    QTest::keyClicks(Text(), "On ");
    item("Date Long")->setCheckState(Qt::Checked);
    EXPECT_EQ(Text()->toPlainText(), "On <Date Long>");
    QTest::keyClicks(Text(), "<Job Name>");
    EXPECT_EQ(item("Job Name")->checkState(), Qt::Checked);
    item("Date Long")->setCheckState(Qt::Unchecked);
    // Takes the other token out of a copy of the text, so the check doesn't depend on where that
    // token stands.
    EXPECT_EQ(Text()->toPlainText().remove("<Job Name>"), "On ");
    Text()->clear();
    EXPECT_EQ(item("Job Name")->checkState(), Qt::Unchecked);
}

TEST_F(StampSheet, ALoadedStampStaysAsItIsUntilItIsChanged) {
    CStampState stamp;
    stamp.m_Lines = {"A", "", "B"};
    stamp.m_strFaceName = "Courier New";
    stamp.m_nFontSize = 20;
    stamp.m_nWeight = 350;
    stamp.m_nRotationMode = 2;
    // Tenths of a degree: 305 is 30.5 degrees, which a whole-number spin box can't show, yet it
    // must survive loading and saving.
    stamp.m_nBaselineRotation = 305;
    stamp.m_fCharSpacing = 1.25f, stamp.m_fLineSpacing = 12;
    stamp.m_fOffsetX = -3.7f;
    stamp.m_nAnchor = 5;
    stamp.m_nPattern = 9;
    ASSERT_TRUE(CPersistStampState().Write(Path("a.psf"), stamp));
    ASSERT_TRUE(sheet.LoadStamp(Path("a.psf")));
    auto* tabs = sheet.findChild<QTabWidget*>();
    // Turning the pages must not count as a change.
    tabs->setCurrentIndex(1);
    tabs->setCurrentIndex(0);
    EXPECT_FALSE(Button("Save")->isEnabled());
    EXPECT_EQ(Saved(), stamp);

    // One typed character is enough to replace the loaded rotation: mode 2 becomes 1 and 305
    // becomes 0.
    QTest::keyClicks(Text(), "x");
    const CStampState typed = Saved();
    EXPECT_EQ(typed.m_nRotationMode, 1);
    EXPECT_EQ(typed.m_nBaselineRotation, 0);
    Edit<QSpinBox>("Baseline Rotation")->setValue(30);
    EXPECT_EQ(Saved().m_nBaselineRotation, 300);
    // The two rotations exclude each other: setting this one to 90 degrees, stored as 900, puts
    // the baseline's 300 back to 0.
    Edit<QSpinBox>("Character Rotation")->setValue(90);
    EXPECT_EQ(Saved().m_nCharRotation, 900);
    EXPECT_EQ(Saved().m_nBaselineRotation, 0);
}

TEST_F(StampSheet, ThePlaceIsChosenOnItsPage) {
    QTest::keyClicks(Text(), "x");
    sheet.findChild<QTabWidget*>()->setCurrentIndex(1);
    Button("BC")->click();
    EXPECT_FALSE(Button("Load")->isEnabled());
    auto* x = Edit<QDoubleSpinBox>("Additional X");
    // Down and up again ends at 0.1 inch, which the file holds as 2.54 mm.
    x->stepDown();
    x->stepUp();
    auto* y = Edit<QDoubleSpinBox>("Additional Y");
    y->selectAll();
    // A comma is taken as the decimal mark: 1.5 inches times 25.4 gives 38.1 mm.
    QTest::keyClicks(y, "1,5");
    const CStampState stamp = Saved();
    EXPECT_EQ(stamp.m_nAnchor, 7);
    EXPECT_NEAR(stamp.m_fOffsetX, 2.54, 1e-5);
    EXPECT_NEAR(stamp.m_fOffsetY, 38.1, 1e-4);
    EXPECT_TRUE(Button("Load")->isEnabled());
}

TEST_F(StampSheet, FailuresAreToldAndKeepTheStamp) {
    QTest::keyClicks(Text(), "keep");
    ASSERT_TRUE(SaveWholeFile(Path("bad.psf"), "\1"));
    EXPECT_FALSE(sheet.LoadStamp(Path("bad.psf")));
    EXPECT_FALSE(sheet.SaveStamp("/nowhere/a.psf"));
    // ASSERT, because the next lines index both entries.
    ASSERT_EQ(answers.asked.size(), 2u);
    EXPECT_TRUE(answers.asked[0].starts_with("Sorry, Unable to open the \"Stamp file\"."));
    EXPECT_TRUE(answers.asked[1].starts_with("Sorry, Unable to save the \"Stamp file\"."));
    EXPECT_EQ(Text()->toPlainText(), "keep");
    sheet.reject();  // asks, and is answered neither yes nor no
    EXPECT_EQ(answers.asked.back(), "Do you wish to save ?");
    EXPECT_TRUE(sheet.isVisible());
}
