#pragma once

#include <functional>
#include <memory>

#include "windows/workorders/html_work_order.h"

/// Writes the work order's package and sends it to the destination, in the background under the status window. The end
/// is told on the UI thread: false when the order is not on its way; the operator then knows why, unless he cancelled.
/// A package that left is shown to him as a summary. sets: told when its sets are printed.
void SubmitWorkOrder(ApplicationServices& services, std::shared_ptr<_tagWorkOrderData> order,
                     const WorkOrderChoice& target, QWidget* owner, const WindowHandle& sets,
                     std::function<void(bool submitted)> end);
