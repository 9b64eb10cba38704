/*
 * Asks for the four texts of a database connection; Save passes only when all are filled, and
 * Entered() returns them.
 */
#pragma once

#include <QDialog>

#include "windows/orderbridge/orderbridge.h"

class QLineEdit;

/// How the order service's database is reached.
class CRaveloOptionsDlg : public QDialog {
public:
    explicit CRaveloOptionsDlg(const _tagDVRVLibInitInfo& database, QWidget* parent = nullptr);
    _tagDVRVLibInitInfo Entered() const;
    void accept() override;

private:
    QLineEdit *m_name, *m_server, *m_password, *m_user;
};
