/*
 * Tests the job settings by working the real sheet as an operator would: finding buttons and
 * fields by caption, clicking, typing and closing. Most tests run twice, once in inches and once
 * in millimetres, while the settings block itself stays in inches. Each step is registered before
 * the sheet opens and has to end it, after which the block or the file is compared with what was
 * expected. The last test needs no window and checks the placement rules alone.
 */
#include "windows/jobsettings/settings_manager.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTemporaryDir>

#include "jobs/job_defaults.h"
#include "platform/text.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

// A block whose values are awkward to show: thirds, three and more decimals, umlauts and full text
// fields. A page that writes back its rounded display instead of the original is found out by
// comparing blocks.
_tagDefaultJobSettings Filled() {
    _tagDefaultJobSettings block;
    _tagJobSettings& job = block.settings;
    WriteField(job.userName, "Ann");
    WriteField(job.paperSize, "ISO-B1 707 x 1000 mm");  // one character too long
    WriteField(job.notes, "not on any page");
    job.copies = 10;
    job.zoom = 75;
    job.rotation = 45;
    job.roll = kJobRollManualFeed;
    // A placement from 0 to 9 is a position, so the tests that tick "Placement Offset" really
    // switch.
    job.placement = 4;
    job.bindingEdge = 0.3f;
    job.bindingLength = 1.0f / 3;
    job.customFoldWidth = 7.123f;
    job.media = kJobMediaFilm;
    job.cutting = kJobCutCustom;
    _tagJobFileInfo& file = block.file;
    file.cutLength = 12.345f;
    file.shiftX = 1.234567f;
    file.shiftY = -0.5f;
    file.stripLeading = 0.111f;
    file.addTrailing = 0.999f;
    // These options exist in both the file part and the job part, and are set alike in both.
    file.zoomAdjustment = job.zoomAdjustment = kJobZoomToFit;
    file.mediaFallback = job.sizePolicy = kJobSizeAny;
    file.foldMode = job.foldMode = kJobFoldCustom;
    file.foldMethod = job.foldMethod = kJobFoldAfnor;
    file.reinforce = job.reinforce = 1;
    file.firstFoldOnly = job.firstFoldOnly = 1;
    WriteField(block.address.company, "Müller & Söhne");
    WriteField(block.address.zipCode, "0123456789012345678");
    return block;
}

class JobSettings : public testing::TestWithParam<bool> {
protected:
    /// Runs the step in the open sheet, which it ends.
    void Edit(_tagDefaultJobSettings& block, std::function<void(CPrefernecesSheet&)> step, bool confirmed = true) {
        // Registered first, because EditSettings returns only after the step has ended the sheet.
        WhenShown<CPrefernecesSheet>(std::move(step));
        EXPECT_EQ(CDVSettingsManager(nullptr, kAllJobPages, "Job", GetParam()).EditSettings(block), confirmed);
    }
    static void ShowAll(CPrefernecesSheet& sheet) {
        for (int page = 0; page < 7; ++page) EXPECT_TRUE(sheet.SetActivePage(page));
    }
    // Compares captions without the ampersands of their shortcuts, so a change of shortcut doesn't
    // matter. A caption that isn't found fails the test.
    template <class Button>
    static Button* Find(const QWidget& sheet, const QString& text) {
        for (auto* button : sheet.findChildren<Button*>())
            if (button->text().remove('&') == text) return button;
        ADD_FAILURE() << text.toStdString();
        return nullptr;
    }
    // Finds a field through the label whose buddy it is, which also proves that the label's
    // shortcut leads to it. Labels without a buddy are passed over, and a field of another type
    // comes back as null.
    template <class Field>
    static Field* FieldOf(const QWidget& sheet, const QString& caption) {
        for (const auto* label : sheet.findChildren<QLabel*>())
            if (label->text().remove('&') == caption && label->buddy()) return dynamic_cast<Field*>(label->buddy());
        ADD_FAILURE() << caption.toStdString();
        return nullptr;
    }
    // Takes the place of a person at the message boxes: the texts are collected in asked, and
    // answer holds the reply.
    AnsweringOperator person;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Units, JobSettings, testing::Values(false, true),
                         [](const auto& info) { return info.param ? "Millimetres" : "Inches"; });

TEST_P(JobSettings, LookingAtEveryPageChangesNothing) {
    const _tagDefaultJobSettings before = Filled();
    _tagDefaultJobSettings block = before;
    // Three rounds, each on the result of the one before, so that small rounding losses would add
    // up and show.
    for (int i = 0; i < 3; ++i)
        Edit(block, [](CPrefernecesSheet& sheet) {
            ShowAll(sheet);
            sheet.accept();  // without applying
        });
    EXPECT_EQ(block, before);
    Edit(block, [](CPrefernecesSheet& sheet) {
        ShowAll(sheet);
        Find<QPushButton>(sheet, "OK")->click();
    });
    EXPECT_EQ(block, before);
}

TEST_P(JobSettings, EditsAreStoredInInches) {
    _tagDefaultJobSettings block = Filled();
    // Lengths are typed in the unit on show: 2 inches are entered as 50.8 millimetres.
    const double unit = GetParam() ? 25.4 : 1;
    Edit(block, [unit](CPrefernecesSheet& sheet) {
        ShowAll(sheet);
        Find<QCheckBox>(sheet, "Placement Offset")->click();
        FieldOf<QDoubleSpinBox>(sheet, "Horizontal")->setValue(2 * unit);
        // Manual feed and the binding edge are already on in the block, so these clicks switch
        // them off; a roll of none and an edge of 0 are expected below.
        Find<QCheckBox>(sheet, "Manual Feed")->click();
        Find<QCheckBox>(sheet, "Punching")->click();
        Find<QCheckBox>(sheet, "Binding Edge")->click();
        FieldOf<QDoubleSpinBox>(sheet, "Width")->setValue(3 * unit);
        FieldOf<QComboBox>(sheet, "Zoom")->setCurrentText("50");
        FieldOf<QSpinBox>(sheet, "No of File Copies")->setValue(70000);
        auto* zip = FieldOf<QLineEdit>(sheet, "Zip code");
        zip->clear();
        // Twenty digits are typed, and nineteen are expected back.
        QTest::keyClicks(zip, "01234567890123456789");
        Find<QPushButton>(sheet, "OK")->click();
    });
    EXPECT_EQ(block.settings.placement, kJobPlaceByOffset);
    EXPECT_EQ(block.file.shiftX, 2);
    EXPECT_EQ(block.settings.roll, kJobRollNone);
    // Reinforcing was on from the start and wins over the punching ticked above, which is
    // therefore not stored.
    EXPECT_EQ(block.file.reinforce, 1) << "before punching";
    EXPECT_EQ(block.file.punch, 0);
    EXPECT_EQ(block.settings.bindingEdge, 0);
    // Compared without tolerance: 76.2 millimetres have to come back as exactly 3 inches.
    EXPECT_EQ(block.settings.customFoldWidth, 3);
    EXPECT_EQ(block.settings.zoom, 50);
    // 70000 ends as 32767, the largest signed number of 16 bits.
    EXPECT_EQ(block.settings.copies, 32767);
    EXPECT_EQ(ReadField(block.address.zipCode), "0123456789012345678");
    EXPECT_STREQ(block.address.version, "1.0");
}

TEST_P(JobSettings, CancelChangesNothing) {
    const _tagDefaultJobSettings before = Filled();
    _tagDefaultJobSettings block = before;
    Edit(block, [](CPrefernecesSheet& sheet) {
        FieldOf<QLineEdit>(sheet, "User")->setText("Bob");
        // Applying before cancelling must not reach the caller's block either.
        Find<QPushButton>(sheet, "Apply")->click();
        sheet.reject();
    }, false);
    EXPECT_EQ(block, before);
}

TEST_P(JobSettings, TooManyCopiesKeepThePage) {
    _tagDefaultJobSettings block = Filled();
    Edit(block, [this](CPrefernecesSheet& sheet) {
        auto* copies = FieldOf<QSpinBox>(sheet, "No of File Copies");
        // The spin box itself accepts 10001; it is leaving the page that is refused, with one
        // message. A step up from there comes down to 10000, and steps down stop at 0, which is
        // allowed.
        copies->setValue(10001);
        EXPECT_FALSE(sheet.SetActivePage(1));
        EXPECT_EQ(person.asked.size(), 1u);
        copies->stepUp();
        EXPECT_EQ(copies->value(), 10000);
        copies->setValue(1);
        copies->stepDown();
        copies->stepDown();
        EXPECT_EQ(copies->value(), 0);
        // Events still waiting are handled before the next change of page is tried.
        QApplication::processEvents();
        EXPECT_TRUE(sheet.SetActivePage(1));
        sheet.reject();
    }, false);
}

TEST_P(JobSettings, ALengthOutOfRangeKeepsThePage) {
    _tagDefaultJobSettings block = Filled();
    block.file.addTrailing = 2100;  // not typed here: it stays
    Edit(block, [this](CPrefernecesSheet& sheet) {
        // Types into the first visible length field, which is one of the page on show. Selecting
        // everything first makes the text replace the old value.
        const auto type = [&](const char* text) {
            for (auto* length : sheet.findChildren<QDoubleSpinBox*>()) {
                if (!length->isVisible()) continue;
                length->selectAll();
                return QTest::keyClicks(length, text);
            }
        };
        ShowAll(sheet);
        Find<QCheckBox>(sheet, "Placement Offset")->click();
        // Each page gets a wrong entry of another kind: too large, negative, just above the limit
        // with a decimal comma, and far too long. Each must hold the page with the same message,
        // and 2000, the limit itself, must then release it.
        for (const auto& [page, wrong] : {std::pair{2, "2500"}, {3, "-5"}, {4, "2000,5"}, {5, "2500000"}}) {
            SCOPED_TRACE(wrong);
            EXPECT_TRUE(sheet.SetActivePage(page));
            person.asked.clear();
            type(wrong);
            EXPECT_FALSE(sheet.SetActivePage(0));
            EXPECT_EQ(person.asked, std::vector<std::string>{"Enter a number between 0 and 2000."});
            QApplication::processEvents();
            type("2000");
        }
        sheet.SetActivePage(2);
        type("2500");
        // Choosing Synchro switches the length field off, so the 2500 left in it no longer keeps
        // OK from closing the sheet.
        for (auto* button : sheet.findChildren<QRadioButton*>())
            if (button->isVisible() && button->text().remove('&') == "Synchro") button->click();
        Find<QPushButton>(sheet, "OK")->click();
        // Matters only if OK was refused: the sheet would otherwise stay open and the test would
        // not go on.
        sheet.close();
    });
    EXPECT_EQ(block.file.cutLength, Filled().file.cutLength) << "its field was switched off";
    // The limit counts in the unit on show, so 2000 millimetres are stored as about 78.74 inches.
    EXPECT_FLOAT_EQ(block.file.shiftX, GetParam() ? 2000 / 25.4f : 2000);
    EXPECT_EQ(block.file.addTrailing, 2100);
}

TEST(JobSettingsFile, IsMadeAndChanged) {
    const QTemporaryDir folder;
    AnsweringOperator person;
    const std::string path = folder.path().toStdString() + "/d.dvs";
    CDVSettingsManager manager(nullptr, kAllJobPages, "Default Settings", false);
    // Prepares the next sheet to be accepted as it stands; it has to be called before each editing
    // that should be confirmed.
    const auto confirm = [] { WhenShown<CPrefernecesSheet>([](CPrefernecesSheet& sheet) { sheet.accept(); }); };
    confirm();
    // There is no file yet, so the sheet starts from the defaults and accepting it creates one.
    EXPECT_TRUE(manager.EditDefaultSettings(path));
    const auto made = LoadDefaultJobSettings(path);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->settings.zoomAdjustment, kJobZoomOff);
    EXPECT_EQ(made->settings.placement, kJobPlaceByOffset);
    EXPECT_EQ(made->file.foldMode, kJobFoldOff);

    confirm();
    // The folder doesn't exist, so saving fails: one message and a false result.
    EXPECT_FALSE(manager.EditDefaultSettings("/nowhere/d.dvs"));
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_TRUE(person.asked[0].starts_with("Failed to Save Preferences"));

    person.answer = kAnswerNo;
    // Somebody else is quicker: the default answer leaves his settings, and the sheet comes back with mine.
    _tagDefaultJobSettings theirs = *made;
    theirs.settings.rotation = 90;
    // The other program's save happens while the sheet is open. The second step is registered
    // before accept, because the sheet comes back during that call and has to be cancelled.
    WhenShown<CPrefernecesSheet>([&](CPrefernecesSheet& sheet) {
        ASSERT_TRUE(SaveDefaultJobSettings(path, theirs));
        WhenShown<CPrefernecesSheet>([](CPrefernecesSheet& again) { again.reject(); });
        sheet.accept();
    });
    EXPECT_FALSE(manager.EditDefaultSettings(path));
    // Two in all, as the failed save above is counted too.
    ASSERT_EQ(person.asked.size(), 2u);
    EXPECT_NE(person.asked[1].find("was changed by another program"), std::string::npos);
    EXPECT_EQ(LoadDefaultJobSettings(path), theirs);
}

TEST_P(JobSettings, ACustomFoldingHasASize) {
    _tagDefaultJobSettings block;
    Edit(block, [this](CPrefernecesSheet& sheet) {
        sheet.SetActivePage(5);
        for (auto* button : sheet.findChildren<QRadioButton*>())
            if (button->isVisible() && button->text().remove('&') == "Custom") button->click();
        Find<QPushButton>(sheet, "OK")->click();
        // OK is refused while the size is missing, so the sheet is still there to be corrected.
        // Once the width is filled in, the second OK goes through.
        EXPECT_TRUE(sheet.isVisible());
        ASSERT_EQ(person.asked.size(), 1u);
        EXPECT_EQ(person.asked[0], "Enter width and length of the custom folding.");
        FieldOf<QDoubleSpinBox>(sheet, "Width")->setValue(8);
        Find<QPushButton>(sheet, "OK")->click();
    });
    EXPECT_EQ(block.file.foldMode, kJobFoldCustom);
}

TEST(JobOptions, BoxesOfThePlacementExcludeEachOther) {
    using enum PlacedBy;
    struct Case { PlacedBy now, box; bool ticked; PlacedBy after; };
    // Ticking a box selects its kind whatever was set before; unticking the current one leaves
    // Nothing rather than going back to the other.
    for (const Case& c : {Case{Offset, Position, true, Position},
                          {Position, Position, false, Nothing},
                          {Nothing, Offset, true, Offset},
                          {Offset, Offset, false, Nothing},
                          {Position, Offset, true, Offset}})
        EXPECT_EQ(AfterPlacementClick(c.now, c.box, c.ticked), c.after);
    // Tries values on both sides of the range: 0 to 9 are positions, while -2, -1 and 10 mean an
    // offset.
    for (int placement = -2; placement <= 10; ++placement)
        EXPECT_EQ(PlacementOf(placement), placement >= 0 && placement <= 9 ? Position : Offset) << placement;
}
