#pragma once

#include "records/work_order.h"

// A work order holds its data twice: as stored and as shown and edited (see _tagWorkOrderData).

/// The stored fields take what was edited; the printed date stays.
void StoreForm(_tagWorkOrderData& order);
/// What is shown takes the stored fields. Keys that the file didn't have are shown empty.
void ShowStored(_tagWorkOrderData& order);
