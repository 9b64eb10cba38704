#pragma once

#include "workorders/work_order_dispatcher.h"

struct ApplicationServices;

/// What the program lends to work-order dispatchers; the operator is asked for a printer in the "Send Job to" sheet,
/// which shows the one with this id at first (0: that of the last job). Both arguments stay the caller's. On any
/// thread.
WorkOrderServices MakeWorkOrderServices(ApplicationServices& services, const CClientDestManager& clientDestinations,
                                        int printer = 0);
