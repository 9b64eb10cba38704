#pragma once

#include <QDialog>

#include "records/work_order.h"

class QLineEdit;

/// Names a set of a work order. Accepted: the set has the name; its media and bindings stay as they are.
class CSetInfoDlg : public QDialog {
public:
    /// The set stays the caller's.
    CSetInfoDlg(_tagMOSectionInfo& set, QWidget* parent);
    void accept() override;

private:
    _tagMOSectionInfo& m_set;
    QLineEdit* m_name;
};
