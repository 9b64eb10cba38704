#pragma once

#include "devices/device_interface.h"

/// Canon iPF printers. They can't be asked anything; their media types are known.
class CCanonIPFInterface : public CGenericDeviceInterface {
public:
    int RefreshMediaInfo() override { return LoadMediaTypes(); }
    int LoadMediaTypes() override;
    std::vector<_tagMediaInfo> GetMediaTypes() override;
};
