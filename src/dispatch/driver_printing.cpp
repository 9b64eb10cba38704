#include "dispatch/driver_printing.h"

Status PrintWithDriver(CDispatchInfo&) { return Error{"Printing through a driver is not available."}; }
