/*
 * Runs the stamp editor: a dialog with two pages that work on one CStampState owned by the sheet.
 * A page writes the operator's input into that state and calls back to OnChanged, which marks the
 * stamp as unsaved and renews both previews. LoadStamp and SaveStamp exchange the state with a
 * file and set the result and the path that the caller reads afterwards. Both OK and Cancel end in
 * QDialog::reject, so the dialog's return code doesn't tell them apart; GetResult does.
 */
#include "windows/jobsettings/stamp_sheet.h"

#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "drawing/stamps/stamp_file.h"
#include "platform/log_file.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/jobsettings/stamp_pages.h"

namespace {

// Numbers of resource strings, counted on from 237: kLoad is 238 and kLoadFailed 244. A name
// inserted in between would shift those after it.
enum Texts { kOk = 237, kLoad, kCancel, kAskSave, kSaveTitle, kSaveFailed, kLoadTitle, kLoadFailed, kSave = 32858 };

/// An empty path when the operator cancels.
std::string AskStampFile(bool open, Texts title, const std::string& proposed, QWidget* parent) {
    CFileDialogEx dialog(open, "PSF Files (*.psf)|*.psf;||", LoadResString(title), parent);
    // A name typed without a suffix gets this one.
    dialog.setDefaultSuffix("psf");
    if (!open) dialog.ProposeFile(QString::fromStdString(proposed));
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0).toStdString() : std::string();
}

// Passes success through. A failure is logged and shown to the operator before false is returned,
// so callers needn't report it again.
bool Told(const Status& status, Texts text) {
    if (status) return true;
    TraceLog("%s", status.Failure().text.c_str());
    AskOperator(kBoxOk | kBoxWarning, LoadResString(text) + "\n" + status.Failure().text);
    return false;
}

}  // namespace

CStampPropertySheet::CStampPropertySheet(const QString& caption, QSizeF sheet, const std::string& stampPath,
                                         QWidget* parent, int startPage)
    : QDialog(parent), m_path(stampPath) {
    setWindowTitle(caption);
    // What a new stamp starts with. The pages hold a reference to m_stamp and show these values at
    // the first ShowStamp.
    m_stamp.m_strFaceName = "Arial";
    m_stamp.m_nFontSize = 48;
    m_stamp.m_nPattern = 1;
    m_stamp.m_nRotationMode = CStampState::kCharacters;
    m_stamp.m_fCharSpacing = m_stamp.m_fLineSpacing = 1;

    m_stampPage = new CStampPropertyPage(m_stamp, [this] { OnChanged(); });
    // After a change of position, loading stays off until the stamp has been saved. The button is
    // created further down, which is in time because the callback runs only on the operator's
    // input.
    m_positionPage = new CPositionPropertyPage(m_stamp, sheet, [this] {
        OnChanged();
        m_load->setEnabled(false);
    });
    m_tabs = new QTabWidget;
    m_tabs->addTab(m_stampPage, "Stamp");
    m_tabs->addTab(m_positionPage, "Position");
    for (QWidget* page : {m_tabs->widget(0), m_tabs->widget(1)}) GiveMnemonics(*page, "loacsv");

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    const auto add = [&](Texts text, auto run) {
        auto* button = new QPushButton(ResText(text));
        button->setAutoDefault(false);
        buttons->addWidget(button);
        connect(button, &QPushButton::clicked, this, run);
        return button;
    };
    m_load = add(kLoad, [this] { OnLoadStamp(); });
    m_save = add(kSave, [this] { OnSaveStamp(); });
    // OK goes through reject, which asks about unsaved changes.
    m_ok = add(kOk, [this] { reject(); });
    m_cancel = add(kCancel, [this] { OnCancel(); });
    // The ampersand makes the first letter the button's shortcut.
    m_save->setText("&" + m_save->text());
    m_save->setEnabled(false);
    m_ok->setEnabled(false);
    for (QPushButton* button : {m_save, m_ok}) button->setToolTip("For a stamp that was loaded or changed");

    auto* all = new QVBoxLayout(this);
    all->addWidget(m_tabs, 1);
    all->addLayout(buttons);
    connect(m_tabs, &QTabWidget::currentChanged, this, [this] { ShowStamp(); });
    m_tabs->setCurrentIndex(startPage);
    // Selecting page 0, which is already current, sends no signal, so the first filling has to be
    // asked for here.
    ShowStamp();
    m_tabs->currentWidget()->setFocus();
}

// Both pages are filled because either may have changed the shared state. The stamp preview comes
// before the position preview, which needs the size that the former has just worked out.
void CStampPropertySheet::ShowStamp() {
    m_stampPage->Fill();
    m_positionPage->Fill();
    m_stampPage->ShowPreview();
    m_positionPage->ShowPreview(m_stampPage->StampSize());
}

// Renews the previews but not the controls, so the operator's typing isn't disturbed.
void CStampPropertySheet::OnChanged() {
    m_saved = false;
    m_save->setEnabled(true);
    m_ok->setEnabled(true);
    m_stampPage->ShowPreview();
    m_positionPage->ShowPreview(m_stampPage->StampSize());
}

bool CStampPropertySheet::LoadStamp(const std::string& path) {
    // Kept in a local until the reading succeeds, so that a failure leaves m_file, the path and
    // the result as they were.
    SharedFile file;
    file.Remember(path);
    if (!Told(CPersistStampState().Read(path, m_stamp), kLoadFailed)) return false;
    m_file = file;
    m_path = path;
    m_result = kStampChosen;
    m_saved = true;
    ShowStamp();
    m_save->setEnabled(false);
    m_ok->setEnabled(true);
    return true;
}

bool CStampPropertySheet::SaveStamp(const std::string& path) {
    if (!m_file.MayReplace(path)) return false;
    CPersistStampState file;
    // The size comes from the preview, so it is that of the last stamp shown, or 0 by 0 if none
    // could be made.
    const QSizeF size = m_stampPage->StampSize();
    file.m_fStampWidth = static_cast<float>(size.width());
    file.m_fStampHeight = static_cast<float>(size.height());
    m_saved = Told(file.Write(path, m_stamp), kSaveFailed);
    // A failed write also withdraws the result of an earlier load or save.
    m_result = m_saved ? kStampChosen : kNoStamp;
    if (!m_saved) return false;
    // Remembered anew, since the file's content is now what this sheet wrote.
    m_file.Remember(path);
    m_path = path;
    m_save->setEnabled(false);
    m_load->setEnabled(true);
    m_ok->setEnabled(true);
    return true;
}

void CStampPropertySheet::OnLoadStamp() {
    if (const std::string path = AskStampFile(true, kLoadTitle, m_path, this); !path.empty()) LoadStamp(path);
}

// False both when the operator cancels the choice of a file and when saving fails; reject then
// keeps the dialog open.
bool CStampPropertySheet::OnSaveStamp() {
    const std::string path = AskStampFile(false, kSaveTitle, m_path, this);
    return !path.empty() && SaveStamp(path);
}

void CStampPropertySheet::OnCancel() {
    m_result = kNoStamp;
    m_path.clear();
    // The base class is named on purpose: the sheet's own reject would ask about saving.
    QDialog::reject();
}

// With unsaved changes, No discards them along with an earlier result: load a file, change it,
// answer No, and the result is kNoStamp with an empty path. Closing an untouched sheet leaves the
// proposed path in place, so look at GetResult before using the path.
void CStampPropertySheet::reject() {
    if (!m_saved) {
        const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion, LoadResString(kAskSave));
        if (answer == kAnswerNo) return OnCancel();
        if (answer != kAnswerYes || !OnSaveStamp()) return;
    }
    QDialog::reject();
}
