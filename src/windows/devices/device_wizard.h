#pragma once

#include <optional>

#include "devices/device_record.h"

class QWidget;
class ApplicationDatabase;

/// Creates a device, or edits a copy of the given one, and writes it to the device table at Finish. The device
/// manager's record is not touched: that is the caller's next step. Nothing when the operator cancelled or the table
/// refused the record, of which he has been told.
std::optional<CDeviceInfo> RunDeviceWizard(ApplicationDatabase& database, const CDeviceInfo* device, QWidget* owner);
