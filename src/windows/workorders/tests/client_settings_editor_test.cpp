/*
 * Opens the settings editor on a file of its own and compares the whole file afterwards, so a
 * change in order, line ends or untouched values would show. The first round edits nothing and
 * saves; the second changes one row by arrow key and one by typing.
 */
#include "windows/workorders/client_settings_editor.h"

#include <gmock/gmock.h>

#include "core/settings.h"
#include "jobs/tests/temp_folder.h"
#include "windows/controls/property_grid.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

TEST(ClientSettingsEditor, SteppingThroughAllRowsChangesNothingAndSavingKeepsOneChange) {
    const AnsweringOperator answers;
    const TempFolder folder;
    const std::string before =
        "[Settings]\r\nDefaultMedia=4\r\nDefaultPenFile=\\\\srv\\pens\\a.ppn\r\nUnits=1\r\nSheetOptions=111111\r\n"
        "[KestrinUpload]\r\nPwd=secret\r\n";
    const std::string path = folder.Put("site.ini", before);
    const CSettingsManager settings;
    // The editor takes no path and uses the default one, which is therefore kept here and put back
    // at the end.
    const std::string usual = settings.GetDefaultSettingsFilePath();
    ASSERT_TRUE(settings.SetDefaultSettingsFilePath(path));
    {
        CClientSettingsEditor editor;
        BringUp(editor);
        auto* grid = editor.findChild<PropertyGrid*>();
        // Opening a row and leaving it must not count as a change; moving the focus to the view
        // leaves the last one.
        for (PropertyItem* item : grid->Items()) grid->EditItem(item);
        grid->View()->setFocus();
        EXPECT_EQ(grid->FindItem("DefaultMedia")->ShownText(), "4");
        EXPECT_EQ(grid->FindItem("Address")->ShownText(), "--Leave Empty--");
        EXPECT_FALSE(grid->FindItem("Pwd")->ShownText().contains("secret"));
        EXPECT_EQ(editor.GetItemValue("Pwd"), "secret");
        editor.accept();
    }
    EXPECT_EQ(ReadWholeFile(path).Value(), before);
    {
        CClientSettingsEditor editor;
        BringUp(editor);
        auto* grid = editor.findChild<PropertyGrid*>();
        grid->EditItem(grid->FindItem("Units"));
        // Up takes Units from 1 to 2, and Return closes the row but not the dialog.
        Press(Qt::Key_Up);
        Press(Qt::Key_Return);
        QApplication::processEvents();  // the row is closed a moment later
        EXPECT_TRUE(editor.isVisible());
        grid->EditItem(grid->FindItem("Pwd"));
        Type("new");
        // Saves while the row of Pwd is still open, so the typed text must be taken over first.
        Press(Qt::Key_S, Qt::AltModifier);
        EXPECT_FALSE(editor.isVisible());
    }
    std::string after = before;
    after.replace(after.find("Units=1"), 7, "Units=2");
    after.replace(after.find("secret"), 6, "new");
    EXPECT_EQ(ReadWholeFile(path).Value(), after);
    settings.SetDefaultSettingsFilePath(usual);
    EXPECT_TRUE(answers.asked.empty());
    EXPECT_EQ(CClientSettingsEditor::GetRowDescription(37).substr(0, 11), "reason list");
    EXPECT_EQ(CClientSettingsEditor::GetRowDescription(38), "");
}

}  // namespace
