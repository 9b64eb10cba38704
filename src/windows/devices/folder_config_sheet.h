#pragma once

#include "devices/device_record.h"
#include "windows/controls/property_sheet.h"

class CDeviceManager;
struct FrameParts;

/// The wizard that makes fold patterns: an Oce folder's are defined here, other folders' are copied from the printer.
class CFolderConfigSheet : public CDVTPropertySheet {
public:
    enum PageNumber { kDevicePage, kCopyPage, kPatternPage };
    CFolderConfigSheet(CDeviceManager& devices, QWidget* parent);

    CDeviceManager& devices;
    DevicePtr device;  // the chosen one; null before
};

/// "Fold Patterns" of the main window.
void AddFoldPatterns(FrameParts& parts);
