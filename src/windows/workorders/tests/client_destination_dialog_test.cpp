/*
 * Works the client destination dialog through the labels and button texts that a user sees, then
 * checks the files in a temporary folder and the messages collected in answers.asked. Each test
 * gets a new folder and an empty list of messages, so an expected list holds the whole talk of one
 * test in its order. Files are named after the destination: Shop1 gives Shop1.ini and Shop1.zip.
 */
#include "windows/workorders/client_destination_dialog.h"

#include <gmock/gmock.h>

#include <QCheckBox>
#include <QFileDialog>
#include <QImage>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <filesystem>

#include "jobs/tests/temp_folder.h"
#include "platform/registry.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ClientDestinationDialog : public testing::Test {
protected:
    // Goes from the label to its buddy, with mnemonic marks taken out first. The count in which
    // goes down on matching labels alone, thanks to the order of the && operands: Address with 1
    // skips the postal address and gives the server's.
    static QLineEdit* Field(const QDialog& dialog, const QString& label, int which = 0) {
        for (const QLabel* shown : dialog.findChildren<QLabel*>())
            if (shown->text().remove('&') == label && which-- == 0) return qobject_cast<QLineEdit*>(shown->buddy());
        ADD_FAILURE() << label.toStdString();
        return nullptr;
    }
    static QCheckBox* Passive(const QDialog& dialog) {
        for (QCheckBox* box : dialog.findChildren<QCheckBox*>())
            if (box->text().remove('&') == "Use Passive") return box;
        return nullptr;
    }
    static QPushButton* Button(const QDialog& dialog, const QString& text) {
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            if (button->text().remove('&') == text || button->toolTip() == text) return button;
        ADD_FAILURE() << text.toStdString();
        return nullptr;
    }
    static void Choose(const QDialog& dialog, const QString& button, const std::string& file) {
        // Registered before the click, since the chooser opens during it. QFileDialog::accept is
        // protected, so it is called by name.
        WhenShown<QFileDialog>([&](QFileDialog& chooser) {
            chooser.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(file));
            QMetaObject::invokeMethod(&chooser, "accept");
        });
        Button(dialog, button)->click();
    }
    static void FillIn(const QDialog& dialog, const std::string& folder) {
        // Each of these gets its own label as its text; Address here is the first field of that
        // name.
        for (const char* label : {"Company", "Address", "City", "Contact", "Email", "User"})
            Field(dialog, label)->setText(label);
        Field(dialog, "Address", 1)->setText("ftp.shop.example");
        Field(dialog, "Destination Name")->setText("Shop1");
        Field(dialog, "Save ini to Folder")->setText(QString::fromStdString(folder));
    }

    const TempFolder folder;
    AnsweringOperator answers;
};

TEST_F(ClientDestinationDialog, BeginsWithTheLogoOfTheSite) {
    const std::string logo = folder.Put("dvWORKorder.gif", "");
    CRegistryKey site;
    site.SetRootKey(RegistryRoot::LocalMachine);
    ASSERT_TRUE(site.SetKey("Software\\Dravik", true));
    site.WriteString("InstallPath", folder.path);
    // The logo is expected as soon as the dialog is built, so the path must be in the registry
    // before.
    EXPECT_EQ(Field(CClientDestCreateDlg(), "Left logo")->text().toStdString(), logo);
    // The value would otherwise outlast the test and its folder.
    site.WriteString("InstallPath", "");
}

TEST_F(ClientDestinationDialog, SavesPacksAndOpensAgain) {
    {
        CClientDestCreateDlg dialog;
        BringUp(dialog);
        // Four presses give the four messages expected below: an empty form, a complete one, a zip
        // without the setup program, and a zip with it.
        Button(dialog, "Save Client Configuration")->click();
        FillIn(dialog, folder.path);
        Passive(dialog)->setChecked(true);
        Button(dialog, "Save Client Configuration")->click();
        Button(dialog, "Save  Make Client Zip File")->click();
        Field(dialog, "Dravik Client Setup Executable")
            ->setText(QString::fromStdString(folder.Put("setup.exe", "program")));
        Button(dialog, "Save  Make Client Zip File")->click();
        EXPECT_TRUE(dialog.isVisible());
    }
    EXPECT_THAT(answers.asked, ElementsAre("Invalid Address", "Successfully created client configuration file",
                                           "Please enter Dravik Client setup file",
                                           "Dravik Client setup zip file created successfull"));
    EXPECT_TRUE(FileExists(folder.In("Shop1.zip")));

    // A second dialog, so what it shows can only come from the file.
    CClientDestCreateDlg dialog;
    BringUp(dialog);
    Choose(dialog, "Open Existing", folder.In("Shop1.ini"));
    EXPECT_EQ(Field(dialog, "Address", 1)->text(), "ftp.shop.example");
    EXPECT_TRUE(Passive(dialog)->isChecked());
    // It is saved where it came from, whatever its name is now.
    Field(dialog, "Destination Name")->setText("Shop2");
    // With no folder given, the save still goes to the opened Shop1.ini; the new name changes
    // ConfigName inside it.
    Field(dialog, "Save ini to Folder")->clear();
    Button(dialog, "Save Client Configuration")->click();
    EXPECT_FALSE(FileExists(folder.In("Shop2.ini")));
    _tagClientDestInfo saved;
    CClientDestManager::LoadDestination(folder.In("Shop1.ini"), saved);
    EXPECT_EQ(saved.ConfigName, "Shop2");
}

TEST_F(ClientDestinationDialog, FilesOfAnotherShopStay) {
    for (const char* name : {"Shop1.ini", "Shop1.zip"}) folder.Put(name, "of another shop");
    CClientDestCreateDlg dialog;
    BringUp(dialog);
    FillIn(dialog, folder.path);
    Field(dialog, "Dravik Client Setup Executable")
        ->setText(QString::fromStdString(folder.Put("setup.exe", "program")));
    answers.answer = kAnswerNo;
    Button(dialog, "Save Client Configuration")->click();
    EXPECT_EQ(ReadWholeFile(folder.In("Shop1.ini")).Value(), "of another shop");
    // Removed so that the second press asks about the zip alone.
    std::filesystem::remove(folder.In("Shop1.ini"));
    Button(dialog, "Save  Make Client Zip File")->click();
    EXPECT_EQ(ReadWholeFile(folder.In("Shop1.zip")).Value(), "of another shop");
    EXPECT_THAT(answers.asked,
                ElementsAre(HasSubstr("Shop1.ini already exists"), HasSubstr("Shop1.zip already exists")));
}

TEST_F(ClientDestinationDialog, TakesOnlySmallLogos) {
    const auto image = [&](const char* name, int width, int height) {
        QImage picture(width, height, QImage::Format_RGB32);
        // A new QImage holds undefined pixels until it is filled.
        picture.fill(Qt::red);
        EXPECT_TRUE(picture.save(QString::fromStdString(folder.In(name)), "PNG"));  // known by its content
        return folder.In(name);
    };
    CClientDestCreateDlg dialog;
    BringUp(dialog);
    const QLineEdit* left = Field(dialog, "Left logo");
    Choose(dialog, "Choose the left logo", image("good.gif", 100, 50));
    EXPECT_THAT(left->text().toStdString(), HasSubstr("good.gif"));
    // Refused for its width, although 120x40 has fewer pixels than the accepted 100x50 (4800
    // against 5000). The refusal also empties the field, so good.gif isn't kept.
    Choose(dialog, "Choose the left logo", image("wide.gif", 120, 40));
    EXPECT_EQ(left->text(), "");
    Choose(dialog, "Choose the left logo", folder.Put("text.gif", "text"));
    EXPECT_EQ(left->text(), "");
    EXPECT_THAT(answers.asked, ElementsAre(HasSubstr("120x40"), HasSubstr("text.gif is not an image")));
}

}  // namespace
