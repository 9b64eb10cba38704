#pragma once

#include "dispatch/dispatch_info.h"

/// Prints the TIFF files of the item through the printer driver of its device.
Status PrintWithDriver(CDispatchInfo& item);
