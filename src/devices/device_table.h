#pragma once

#include <stop_token>

#include "devices/device_record.h"

class ApplicationDatabase;
class CDeviceManager;

// The table tblDVDevices. Failures stand in the log.

/// Adds every row to the manager and starts all devices, also when the table could not be read. A second row of the
/// same name is left out. Waits for the devices: not for the UI thread.
bool LoadDeviceTable(ApplicationDatabase& database, CDeviceManager& devices, std::stop_token stop = {});
/// Gives the record its DeviceID.
bool InsertDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device);
/// All but the name.
bool UpdateDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device);
bool DeleteDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device);

enum DeviceConflict { kDeviceIsNew = -1, kDeviceNameInUse = 1, kDeviceAddressInUse = 2, kDeviceBothInUse = 3 };
int CheckDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device);
