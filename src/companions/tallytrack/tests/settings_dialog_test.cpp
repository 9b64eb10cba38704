/*
 * Works the settings dialog by keys alone, then compares the messages, the settings file and the
 * manager's own copy. The keys build on each other: each one relies on where the one before left
 * the focus.
 */
#include "companions/tallytrack/settings_dialog.h"

#include <gmock/gmock.h>

#include "companions/tallytrack/manager.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using Texts = std::vector<std::string>;

TEST(TallySettings, AreEnteredWithTheKeyboard) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "tally").Value(),
                      ini = JoinPath({folder, "tallytrack.ini"});
    constexpr char kSection[] = "TelloxRovadOvuziingForDV";
    ASSERT_EQ(WriteIniString(ini, kSection, "TrackSCANJobs", "yes"), IniWrite::Done);  // shown as off
    AnsweringOperator operatorAnswers;
    const auto manager = std::make_shared<CTelloxSTManager>(folder);
    CTelloxSettingsDlg dialog(manager);
    BringUp(dialog);
    // The address is selected at the start, so this replaces it. Tab then selects the port, and
    // Delete empties it.
    Type("billing");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Delete);
    Press(Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible());
    // The warning has put the focus back into the port field, so the digits land there.
    Type("8080");
    // Alt+F chooses "File", Tab goes on to the first check box, and the space bar turns off the
    // tracking of prints.
    Press(Qt::Key_F, Qt::AltModifier);
    Press(Qt::Key_Tab);
    Press(Qt::Key_Space);
    Press(Qt::Key_Return);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(operatorAnswers.asked, (Texts{"Invalid Server Port", "Updated Successfully"}));
    Texts stored;
    // All seven settings are written, including those that weren't touched; the "yes" from above
    // has become "0".
    for (const std::string& key : ReadIniKeys(ini, kSection))
        stored.push_back(key + "=" + ReadIniString(ini, kSection, key, ""));
    EXPECT_THAT(stored, testing::UnorderedElementsAre("TelloxCommServer=billing", "ServerPort=8080",
                                                      "BuildOneActivityForEachJobFile=2", "TrackPRINTJobs=0",
                                                      "TrackRIPJobs=1", "TrackSCANJobs=0", "PopupOption=0"));
    // The running manager has the new port without being constructed again.
    EXPECT_EQ(manager->Settings().port, "8080");
    DeleteFolder(folder);
}

}  // namespace
