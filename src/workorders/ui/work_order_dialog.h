#pragma once

#include <QDialog>
#include <string>

#include "jobs/records/work_order.h"

/// Where a new work order goes, as chosen on its form.
struct WorkOrderChoice {
    int kind = 0;      // WorkOrderDestination
    int index = -1;    // id of the FTP location, place of the client destination
    std::string path;  // of the queue file
};

/// The form of a work order or, for a job that is sent, of its accounting. Neither is available yet: exec tells the operator so
/// and is not accepted.
class CWorkOrderDlg : public QDialog {
public:
    CWorkOrderDlg(_tagWorkOrderData& order, QWidget* parent);
    CWorkOrderDlg(_tagJobSettings& accounting, QWidget* parent);
    int exec() override;
    const WorkOrderChoice& GetResult() const { return m_result; }

private:
    const std::string m_missing;
    WorkOrderChoice m_result;
};
