/*
 * Works the preferences sheet as an operator would and compares the stored settings before and
 * after. Values go from the settings into a new sheet, are edited in its fields and come back when
 * Confirm presses Return. Each test stores the values it depends on before it makes the sheet, and
 * some change them again while the sheet is open.
 */
#include "windows/frame/preferences.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <set>

#include "core/settings.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

/// Every setting below the key with its value.
std::map<std::string, std::string> AllSettings() {
    const CSettingsManager s;
    std::map<std::string, std::string> all;
    // Texts are kept as they are and other types go through int, so a switch becomes "0" or "1"
    // and everything can be compared as text.
    const auto put = [&](const char* name, auto value) {
        if constexpr (std::is_same_v<decltype(value), std::string>)
            all[name] = value;
        else
            all[name] = std::to_string(static_cast<int>(value));
    };
// One name gives both the key and the getter: PUT(Units) stores GetUnits() under "Units".
#define PUT(name) put(#name, s.Get##name());
    PUT(DefaultSettingsFilePath)
    PUT(SortFiles) PUT(PromptQueueJobAcct) PUT(EnableTrackingPlugins) PUT(EnableScanPreview) PUT(BestPageSizeAuto)
        PUT(SingleClkMode) PUT(UnattendedMode) PUT(PrintTransmittals) PUT(AutoDetectFileColor) PUT(NotifyEmailServer)
            PUT(DefaultEmailAddress) PUT(SmtpUser) PUT(SmtpPwd) PUT(EnableDebugMode) PUT(DebugPath)
                PUT(EnableJobLogging) PUT(LogFileLevel) PUT(Units) PUT(DateFormat) PUT(DefaultMedia) PUT(DefaultPenFile)
                    PUT(DefaultPenPath) PUT(DefaultQPath) PUT(JobPath) PUT(PdfOutputPath) PUT(PrintToFile) PUT(ScanPath)
                        PUT(PdfEngineOption) PUT(PsCmdLine) PUT(DWFUsePaperSettings) PUT(ColorRender)
                            PUT(RasterScalingOption) PUT(RetainColorVectors) PUT(EnablePDFBookmarks)
#undef PUT
                                return all;
}

void Confirm(CPrefernecesSheet& sheet) { QTest::keyClick(&sheet, Qt::Key_Return); }

TEST(Preferences, EverySettingIsEditedAndStored) {
    // The loop below only switches things on. A setting that is already on would not change and
    // would fail the comparison.
    CSettingsManager().SetEnableJobLogging(false);  // the only one that is on by itself
    const auto before = AllSettings();
    auto sheet = CPreferencesManager::MakeSheet(nullptr);
    BringUp(*sheet);
    int field = 0;
    for (int page = 0; page < 5; ++page) {
        ASSERT_TRUE(sheet->SetActivePage(page));
        // Only the active page is visible, so each round touches its own fields. The buttons come
        // before the edits, as an edit is skipped while it is disabled.
        for (auto* button : sheet->findChildren<QAbstractButton*>())
            if (button->isVisible() && button->isCheckable() && !button->isChecked()) button->click();
        for (auto* list : sheet->findChildren<QComboBox*>())
            if (list->isVisible()) list->setCurrentIndex(list->count() - 1);
        for (auto* edit : sheet->findChildren<QLineEdit*>())
            if (edit->isVisible() && edit->isEnabled()) {
                // Each field gets a number of its own, so no two texts are equal and a lost one is
                // noticed. setText clears the modified flag, which is set again as if the text had
                // been typed.
                edit->setText("text " + QString::number(++field));
                edit->setModified(true);
            }
    }
    Confirm(*sheet);
    const auto after = AllSettings();
    std::set<std::string> texts;
    for (const auto& [name, value] : after) {
        EXPECT_NE(value, before.at(name)) << name;
        if (value.starts_with("text ")) texts.insert(value);
    }
    EXPECT_EQ(texts.size(), static_cast<size_t>(field - 1));  // the debug folder has two fields

    // Opened again it shows what was stored, and changes nothing.
    sheet = CPreferencesManager::MakeSheet(nullptr);
    BringUp(*sheet);
    // Each page is visited, because showing one must not alter a setting either.
    for (int page = 0; page < 5; ++page) sheet->SetActivePage(page);
    Confirm(*sheet);
    EXPECT_EQ(AllSettings(), after);
}

TEST(Preferences, OddValuesAreStoredAsTheyWereShown) {
    const CSettingsManager settings;
    settings.SetUnits(0);
    settings.SetDefaultMedia(7);
    settings.SetDebugPath("/kept");
    settings.SetEnableDebugMode(false);
    settings.SetJobPath("/jobs");
    auto sheet = CPreferencesManager::MakeSheet(nullptr);
    BringUp(*sheet);
    sheet->SetActivePage(1);
    sheet->SetActivePage(2);
    Confirm(*sheet);
    // Neither 0 nor 7 is kept here: both settings are stored as 2, while the two folders remain as
    // they were.
    EXPECT_EQ(settings.GetUnits(), 2);
    EXPECT_EQ(settings.GetDefaultMedia(), 2);
    EXPECT_EQ(settings.GetDebugPath(), "/kept");
    EXPECT_EQ(settings.GetJobPath(), "/jobs");
}

TEST(Preferences, AColleaguesChangeStaysOrIsAskedFor) {
    const CSettingsManager settings;
    settings.SetNotifyEmailServer("");
    settings.SetSmtpUser("old");
    settings.SetPrintTransmittals(false);
    AnsweringOperator person;
    for (const int answer : {kAnswerNo, kAnswerYes}) {
        person.answer = answer;
        auto sheet = CPreferencesManager::MakeSheet(nullptr);
        BringUp(*sheet);
        // These changes are made behind the open sheet. The mail server is changed only here and
        // stays; the transmittals are changed only in the sheet and are stored. The user name is
        // changed on both sides, so the answer decides.
        settings.SetNotifyEmailServer("mail.example.com");
        settings.SetSmtpUser("theirs" + std::to_string(answer));
        for (auto* edit : sheet->findChildren<QLineEdit*>())
            if (edit->text().startsWith("old") || edit->text().startsWith("theirs")) edit->setText("mine");
        for (auto* box : sheet->findChildren<QAbstractButton*>())
            if (box->text().contains("Transmittal")) box->setChecked(true);
        Confirm(*sheet);
        EXPECT_EQ(settings.GetNotifyEmailServer(), "mail.example.com");
        EXPECT_TRUE(settings.GetPrintTransmittals());
        EXPECT_EQ(settings.GetSmtpUser(), answer == kAnswerYes ? "mine" : "theirs" + std::to_string(answer));
    }
    // One question in each round, for the user name alone.
    EXPECT_EQ(person.asked.size(), 2u);
}

TEST(Preferences, TheDebugFolderOfThePathsIsStoredLast) {
    const CSettingsManager settings;
    settings.SetEnableDebugMode(true);
    settings.SetDebugPath("/old");
    AnsweringOperator person;
    auto sheet = CPreferencesManager::MakeSheet(nullptr);
    BringUp(*sheet);
    // Both pages edit the same folder and get different texts. The one from page 3 has to remain,
    // and the sheet must not ask about a conflict with itself.
    for (const auto& [page, folder] : {std::pair{1, "/logging"}, {3, "/paths"}}) {
        sheet->SetActivePage(page);
        for (auto* edit : sheet->findChildren<QLineEdit*>())
            if (edit->isVisible() && edit->text() == "/old") edit->setText(folder);
    }
    Confirm(*sheet);
    EXPECT_TRUE(person.asked.empty());
    EXPECT_EQ(settings.GetDebugPath(), "/paths");
}

TEST(Preferences, TheDebugFolderOfOnePageIsNotLostToTheOther) {
    const CSettingsManager settings;
    settings.SetEnableDebugMode(true);
    // Both pages are opened but only the second is edited, once in each order. The field still
    // showing "/old" must not overwrite the new folder.
    for (const auto& [other, changed] : {std::pair{3, 1}, {1, 3}}) {
        settings.SetDebugPath("/old");
        auto sheet = CPreferencesManager::MakeSheet(nullptr);
        BringUp(*sheet);
        sheet->SetActivePage(other);
        sheet->SetActivePage(changed);
        for (auto* edit : sheet->findChildren<QLineEdit*>())
            if (edit->isVisible() && edit->text() == "/old") edit->setText("/new");
        // A disabled button ignores click, so Apply is enabled first. Confirm then stores a second
        // time from the same sheet, which must not bring the old folder back.
        sheet->EnableApply(true);
        for (auto* button : sheet->findChildren<QAbstractButton*>())
            if (button->text().remove('&') == "Apply") button->click();
        Confirm(*sheet);
        EXPECT_EQ(settings.GetDebugPath(), "/new");
    }
}

}  // namespace
