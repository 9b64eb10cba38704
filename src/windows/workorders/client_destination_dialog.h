#pragma once

#include <QDialog>
#include <utility>
#include <vector>

#include "workorders/client_destinations.h"

class CDVStaticImageCtrl;
class QCheckBox;
class QLineEdit;

/// Shows an image file in the control and gives its size in pixels; empty for a file that is no image.
QSize DrawImageFile(const std::string& path, CDVStaticImageCtrl& preview);

/// Writes the file of one client destination, alone or in an archive with the workstations' setup program. The window
/// stays open after saving.
class CClientDestCreateDlg : public QDialog {
public:
    explicit CClientDestCreateDlg(QWidget* parent = nullptr);

private:
    struct Logo {
        QLineEdit* path;
        CDVStaticImageCtrl* preview;
    };

    QWidget* CompanyGroup();
    QWidget* ServerGroup();
    QWidget* ImageGroup();
    QWidget* OptionsGroup();
    QWidget* FileGroup();
    /// A field with a button beside it that fills it.
    QLineEdit* AddChooser(QWidget* group, const QString& label, const QString& tip,
                          void (CClientDestCreateDlg::*choose)());

    void ChooseLeftLogo() { ChooseLogo(m_left, 762); }
    void ChooseRightLogo() { ChooseLogo(m_right, 764); }
    void ChooseLogo(const Logo& logo, int title);
    void ChooseFolder();
    void ChooseSetupProgram();
    void OpenExisting();
    void Save();
    void SaveAndMakeZip();

    _tagClientDestInfo Entered() const;
    void Show(const _tagClientDestInfo& destination);
    /// The path of the file written; empty when a field is missing or the file can't be written, of which the operator
    /// has been told.
    std::string WriteDestination();

    /// The fields that hold a text of the record as it is.
    std::vector<std::pair<QLineEdit*, std::string _tagClientDestInfo::*>> m_texts;
    std::vector<std::pair<QLineEdit*, std::string _tagFTPLocation::*>> m_uploadTexts;
    QCheckBox *m_passive, *m_projectRequired, *m_orderNumberRequired;
    Logo m_left, m_right;
    QLineEdit *m_folder, *m_setupProgram;
    std::string m_openedFile;  // every save goes there
    std::string m_savedFile, m_madeZip;  // of this dialog, which may replace them
};
