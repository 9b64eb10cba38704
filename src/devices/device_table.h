#pragma once

#include <stop_token>

#include "devices/device_record.h"
#include "platform/result.h"

class ApplicationDatabase;
class CDeviceManager;

// The table tblDVDevices.

/// Adds every row to the manager and starts all devices, also when the table could not be read, which the log tells. A
/// second row of the same name is left out. From then on the manager follows what other programs do to the table. Waits
/// for the devices: not for the UI thread.
bool LoadDeviceTable(ApplicationDatabase& database, CDeviceManager& devices, std::stop_token stop = {});
/// Gives the record its DeviceID.
Status InsertDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device);
/// Writes what differs from the device as it was before the operator changed it (null: as it is stored), never the
/// name. Afterwards the record is what is stored.
Status UpdateDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device, const CDeviceInfo* before = nullptr);
Status DeleteDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device);

enum DeviceConflict { kDeviceIsNew = -1, kDeviceNameInUse = 1, kDeviceAddressInUse = 2, kDeviceBothInUse = 3 };
int CheckDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device);
