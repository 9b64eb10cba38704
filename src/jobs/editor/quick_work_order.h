#pragma once

#include <memory>

#include "workorders/ui/work_order_dialog.h"

class CPlotListView;

/// In the setting LastDestType, beside the kinds of DispatchKind.
inline constexpr int kQuickWorkOrderDestination = 7;

/// Makes a work order of the job, has its form filled in and submits it.
void QuickWorkOrder(CPlotListView& view);

/// Writes the work order's package and sends it to the destination, in the background under the status window. When that
/// fails its form comes back with everything that was entered.
void SubmitWorkOrder(CPlotListView& view, std::unique_ptr<_tagWorkOrderData> order, const WorkOrderChoice& target);
