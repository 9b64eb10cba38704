#pragma once

#include <memory>

#include "devices/device_record.h"
#include "devices/stocklist/stocklist.h"

class Module;

/// The printer models of the library "stocklist". They end with this object; without the library there are none.
class CDeviceMediaDllManager {
public:
    CDeviceMediaDllManager();
    virtual ~CDeviceMediaDllManager();
    /// -1: the first of all. Otherwise the model of this id, null when there is none; count then is 1, or that of all.
    const _tagDeviceListEntry* GetDeviceList(int id, int* count) const;

private:
    std::unique_ptr<Module> m_library;
};

/// A new device of this model.
CDeviceInfo DeviceOfModel(const _tagDeviceListEntry& model);
