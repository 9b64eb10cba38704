#pragma once

#include <functional>
#include <memory>

#include "devices/device_interface.h"

/// How the devices of a family come to life. A new family takes its line in device_families.cpp.
struct DeviceFamily {
    /// From address, name and port; never waits. None: the printer type has no family.
    std::function<std::shared_ptr<IDeviceInterface>(const CDeviceInfo& device)> make;
    /// Opens and connects it; may change the record's folder fields.
    std::function<void(IDeviceInterface& device, CDeviceInfo& record)> prepare;
    /// How many of DeleteJob, ReleaseJob and HoldJob its printers know.
    int jobCommands = 0;
    /// Its printers report nothing by themselves.
    bool hasToBeAsked = false;
};

DeviceFamily FindDeviceFamily(int printerType);
