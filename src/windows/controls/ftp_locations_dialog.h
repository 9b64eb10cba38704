#pragma once

#include <QDialog>
#include <functional>

#include "core/ftp_locations.h"

class QCheckBox;
class QLineEdit;
class QTreeWidget;

/// The FTP locations with New, Modify and Delete, each stored at once.
class CFtpLocationsDlg : public QDialog {
public:
    explicit CFtpLocationsDlg(CFtpLocationList& locations, QWidget* parent = nullptr);

private:
    void Fill(int selectedId);
    void New();
    void Modify();
    void Delete();
    /// Null when no row is selected.
    FtpLocationPtr Selected() const;

    CFtpLocationList& m_locations;
    QTreeWidget* m_list;
};

/// One location. OK closes it only when the location was stored.
class CNewFtpLocationDlg : public QDialog {
public:
    /// Stores the location; tells the operator when that fails.
    using Store = std::function<bool(const _tagFTPLocation&)>;
    /// edited: null for a new one.
    CNewFtpLocationDlg(const _tagFTPLocation* edited, Store store, QWidget* parent = nullptr);
    void accept() override;

private:
    _tagFTPLocation m_location;
    const Store m_store;
    QLineEdit *m_name, *m_address, *m_user, *m_password, *m_folder;
    QCheckBox* m_passive;
};
