#pragma once

#include "devices/device_record.h"
#include "platform/print/spooler.h"

/// Jobs go to the print queue that the device names, instead of to the printer itself.
bool PrintsThroughDriver(const CDeviceInfo& device);

/// A failure when it isn't known how jobs are sent to such printers.
Status FamilyTakesJobs(int printerType);
/// The same for a device, which may have a driver.
Status TakesJobs(const CDeviceInfo& device);
/// The same, and a failure also when its print queue takes no jobs, as the print server told last.
Status TakesJobs(const CDeviceInfo& device, const PrinterPicture& picture);
