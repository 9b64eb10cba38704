/*
 * Each constructor only picks the warning that fits its use; the order or settings passed in are
 * not touched.
 */
#include "workorders/ui/work_order_dialog.h"

#include "app/core/operator.h"

CWorkOrderDlg::CWorkOrderDlg(_tagWorkOrderData&, QWidget* parent)
    : QDialog(parent), m_missing("The work-order form is not available.") {}

CWorkOrderDlg::CWorkOrderDlg(_tagJobSettings&, QWidget* parent)
    : QDialog(parent),
      m_missing("The form for job accounting is not available, so the job was not sent.\n"
                "To send jobs without it, switch off \"Prompt Accounting For Queue Jobs\" in the preferences.") {}

// Never accepted, so callers see a cancelled form and GetResult keeps its defaults.
int CWorkOrderDlg::exec() {
    AskOperator(kBoxOk | kBoxWarning, m_missing);
    return Rejected;
}
