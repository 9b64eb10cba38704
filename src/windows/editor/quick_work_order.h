#pragma once

#include <memory>

#include "records/work_order.h"

class CPlotListView;
struct WorkOrderChoice;

/// In the setting LastDestType, beside the kinds of DispatchKind.
inline constexpr int kQuickWorkOrderDestination = 7;

/// Makes a work order of the job, has its form filled in and submits it.
void QuickWorkOrder(CPlotListView& view);

/// Submits the job's order. When that fails its form comes back with everything that was entered.
void SubmitWorkOrder(CPlotListView& view, std::shared_ptr<_tagWorkOrderData> order, const WorkOrderChoice& target);
