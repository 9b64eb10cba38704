#pragma once

#include <QDialog>

#include "core/shared_file.h"
#include "drawing/stamps/stamp_state.h"

class CPositionPropertyPage;
class CStampPropertyPage;
class QPushButton;
class QTabWidget;

/// The stamp editor: makes stamp files and changes them.
class CStampPropertySheet : public QDialog {
public:
    enum Result { kStampChosen = 1, kNoStamp = 2 };

    /// The sheet on which the placement is shown has that size in inches. The path is proposed for saving.
    CStampPropertySheet(const QString& caption, QSizeF sheet, const std::string& stampPath, QWidget* parent,
                        int startPage = 0);

    /// Afterwards: whether a stamp was loaded or saved, and its file.
    Result GetResult() const { return m_result; }
    const std::string& GetStampPath() const { return m_path; }

    /// False when that failed; the operator has been told.
    bool LoadStamp(const std::string& path);
    bool SaveStamp(const std::string& path);

    /// Escape and the window's own button are "OK".
    void reject() override;

private:
    void OnLoadStamp();
    bool OnSaveStamp();
    void OnCancel();
    void OnChanged();
    void ShowStamp();

    CStampState m_stamp;
    std::string m_path;
    SharedFile m_file;
    Result m_result = kNoStamp;
    bool m_saved = true;
    QTabWidget* m_tabs;
    CStampPropertyPage* m_stampPage;
    CPositionPropertyPage* m_positionPage;
    QPushButton *m_load, *m_save, *m_ok, *m_cancel;
};
