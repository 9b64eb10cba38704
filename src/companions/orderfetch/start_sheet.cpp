/*
 * Builds the wizard that settles where an order's documents go and whether they get subfolders. It
 * starts on the destination page; going back shows the stored defaults, and Next saves them. The
 * pages pass values through the preferences: the destination page reads them again and works out a
 * new proposal whenever it becomes active. The package is written on Finish, after the check for
 * files already there, so cancelling leaves it as it was.
 */
#include "companions/orderfetch/start_sheet.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include "companions/orderfetch/help.h"
#include "core/finished_files.h"
#include "orderfetch/destination.h"
#include "orderfetch/preferences.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"
#include "windows/controls/operator_windows.h"

namespace {

constexpr char kSubfolders[] = "SubFolder", kRootFolder[] = "RootFolder", kWholePath[] = "WebProjAll";

/// A folder with its button, and the choice of subfolders: both pages have them.
class FolderPage : public CDVPropertyPage {
protected:
    // The subfolders box is created here but not laid out: a derived constructor has to add it to
    // m_all, which also gives it its parent.
    FolderPage(CDVTPropertySheet& sheet, const QString& caption, const QString& label, const std::string& title)
        : CDVPropertyPage(caption),
          m_sheet(sheet),
          m_folder(new QLineEdit),
          m_subfolders(new QCheckBox("Create separate subfolders for issues and disciplines")) {
        auto* browse = new QPushButton(HouseIcon("folder"), "Browse...");
        browse->setAutoDefault(false);
        // The title is captured by value because the slot runs after the constructor's reference
        // has ended. If no folder is chosen, the field keeps its text.
        connect(browse, &QPushButton::clicked, this, [this, title] {
            std::string path;
            if (BrowseForFolder(path, title, this, ExistingPartOf(Folder())))
                m_folder->setText(QString::fromStdString(path));
        });
        m_folder->setMinimumWidth(360);
        auto* line = new QHBoxLayout;
        line->addWidget(m_folder, 1);
        line->addWidget(browse);
        m_all = new QVBoxLayout(this);
        m_all->addWidget(FieldLabel(label, m_folder));
        m_all->addLayout(line);
    }
    std::string Folder() const { return m_folder->text().toStdString(); }
    void SetFolder(const std::string& folder) { m_folder->setText(QString::fromStdString(folder)); }

    CDVTPropertySheet& m_sheet;
    QVBoxLayout* m_all;
    QLineEdit* m_folder;
    QCheckBox* m_subfolders;
};

class CPropPgDflt : public FolderPage {
public:
    explicit CPropPgDflt(CDVTPropertySheet& sheet)
        : FolderPage(sheet, "Downloading Defaults", "Root Folder :", "Select the Root folder"),
          m_entire(new QRadioButton("Use the ENTIRE folder structure")),
          m_last(new QRadioButton("Use the LAST folder only")) {
        // Radio buttons with the same parent exclude each other, so the group box makes these two
        // one choice, and storing the state of m_entire is enough.
        auto* group = new QGroupBox("Use of the Website Project Folder in naming the Local Project Folder");
        auto* choices = new QVBoxLayout(group);
        choices->addWidget(m_entire);
        choices->addWidget(m_last);
        m_all->addWidget(group);
        m_all->addWidget(m_subfolders);
        m_all->addStretch();
    }
    // Loads the stored values whenever the page is shown. With nothing stored, the root is empty,
    // the last folder is used and subfolders are on.
    void OnSetActive() override {
        m_sheet.SetHeader(Caption(), "What the next orders propose.", HouseIcon("settings").pixmap(32));
        m_sheet.SetWizardButtons(false, true, false);
        SetFolder(CRegPrefs::Read(kRootFolder).value_or(""));
        (CRegPrefs::ReadFlag(kWholePath, false) ? m_entire : m_last)->setChecked(true);
        m_subfolders->setChecked(CRegPrefs::ReadFlag(kSubfolders, true));
    }
    // The writes stop at the first that fails, and those before it stay saved. A failure is
    // reported but does not hold the operator here; the destination page then works with what is
    // stored.
    bool OnWizardNext() override {
        if (CRegPrefs::Write(kRootFolder, Folder()) && CRegPrefs::WriteFlag(kWholePath, m_entire->isChecked()) &&
            CRegPrefs::WriteFlag(kSubfolders, m_subfolders->isChecked()))
            return true;
        ShowMessage("The defaults could not be saved.");
        return true;
    }

private:
    QRadioButton *m_entire, *m_last;
};

class CPropPgDest : public FolderPage {
public:
    CPropPgDest(CDVTPropertySheet& sheet, CFolderPackage& package, const DocumentList& documents)
        : FolderPage(sheet, "Choose Destination for Download", "Destination :", "Select the Project folder"),
          m_package(package),
          m_documents(documents) {
        m_all->addWidget(m_subfolders);
        m_all->addStretch();
    }
    void OnSetActive() override {
        const CDnldDoc* const first = m_documents.empty() ? nullptr : m_documents.front().get();
        m_sheet.SetHeader(Caption(), QString::fromStdString(first ? first->projectName : ""),
                          HouseIcon("download").pixmap(32));
        m_sheet.SetWizardButtons(true, false, true);
        m_sheet.SetBackText("< Def&aults");
        m_subfolders->setChecked(CRegPrefs::ReadFlag(kSubfolders, true));
        // Replaces what was typed before, so that changed defaults take effect: root "/orders/"
        // and project folder "Plans/Tower" give "/orders/Tower" when the last folder alone is
        // used.
        SetFolder(ProposeDestination(first));
    }
    bool OnWizardBack() override {
        m_sheet.SetBackText("< &Back");
        return true;
    }
    // False keeps the sheet open with the package untouched. The check reads the box and not the
    // package, which gets its values afterwards.
    bool OnWizardFinish() override {
        // Files that are to stay need another folder.
        if (!MayReplaceFiles(Folder(), FilesOfSheets(m_documents, m_subfolders->isChecked()),
                             QCoreApplication::applicationName().toStdString()))
            return false;
        m_package.subfolders = m_subfolders->isChecked();
        m_package.destination = Folder();
        (void)CRegPrefs::Write("RootLast", Folder());  // only the next proposal depends on it
        return true;
    }

private:
    CFolderPackage& m_package;
    const DocumentList& m_documents;
};

}  // namespace

// The order of the pages counts: the starting index 1 and the choice of the help page both rely on
// 0 for the defaults and 1 for the destination.
CPropShtStart::CPropShtStart(CFolderPackage& package, const DocumentList& documents, QWidget* parent)
    : CDVTPropertySheet(Kind::Wizard, "Download Initialization", parent, 1) {
    AddPage(new CPropPgDflt(*this));
    AddPage(new CPropPgDest(*this, package, documents));
    GiveHelp(*this, package, [this] { return ActivePage() == 0 ? "DlgStartDflt.html" : "DlgStartDest.html"; });
}

bool ChooseDestinationInSheet(CFolderPackage& package, const DocumentList& documents) {
    return CPropShtStart(package, documents, OwnerWindow()).exec() == QDialog::Accepted;
}
