/*
 * Loads a small language table, shows a dialog and checks that its title, labels and buttons lose
 * their English while typed text stays. It then tries a label changed later and a menu that is
 * never shown.
 */
#include "windows/controls/translated_windows.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>

#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/translation.h"
#include "windows/controls/ftp_locations_dialog.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

constexpr char kTable[] =
    "FTP Profile\t配置\n"
    "Location Name\t名称\n"
    "Ftp/Http(s) Address\t地址\n"
    "User Name\t用户\n"
    "Password\t密码\n"
    "FTP Folder\t文件夹\n"
    "Use Passive Mode\t被动\n"
    "Cancel\t取消\n"
    "327\t新位置\n"
    "32859\t添加\n";

TEST(TranslatedWindows, AWholeWindowAndItsMenuChange) {
    const std::string path = SiteFolder() + "texts.txt";
    ASSERT_TRUE(SaveWholeFile(path, kTable));
    ASSERT_TRUE(LoadLanguageTableFrom(path));
    TranslateWindows();
    CNewFtpLocationDlg dialog(nullptr, [](const _tagFTPLocation&) { return true; });
    // The typed word is also a key of the table, so it would change if contents of fields were
    // translated.
    dialog.findChild<QLineEdit*>()->setText("Password");  // typed
    BringUp(dialog);
    const auto isEnglish = [](const QString& text) {
        return text.contains(QRegularExpression("[a-z]{2}"));  // a letter to press may be there
    };
    EXPECT_FALSE(isEnglish(dialog.windowTitle())) << dialog.windowTitle().toStdString();
    for (const auto* label : dialog.findChildren<QLabel*>())
        EXPECT_FALSE(isEnglish(label->text())) << label->text().toStdString();
    for (const auto* button : dialog.findChildren<QAbstractButton*>())
        EXPECT_FALSE(isEnglish(button->text())) << button->text().toStdString();
    EXPECT_EQ(dialog.findChild<QLineEdit*>()->text(), "Password");

    auto* late = dialog.findChild<QLabel*>();
    late->setText("User Name");
    // Time for the painting that brings the translation.
    QTest::qWait(50);
    EXPECT_EQ(late->text(), "用户");

    QMenu menu;
    // The table has no "&": the letter is put behind the translation, and the key after the tab
    // stays.
    EXPECT_EQ(menu.addAction("&Cancel\tEsc")->text(), "取消(&C)\tEsc");
    // Takes the table away again for tests that follow in this process.
    InstallTranslation({});
}

}  // namespace
