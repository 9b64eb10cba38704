#pragma once

#include <vector>

#include "platform/gdi/bitmap.h"
#include "platform/gdi/region.h"

/// Clips on a one-bit bitmap what is drawn without regard to a clip region: remembers the pixels of an area, and after the
/// drawing puts those outside the region back.
class ClipMasks {
public:
    ClipMasks(BitmapPtr target, const DeviceRegion& region) : m_target(std::move(target)), m_region(region) {}
    /// Remembers the area, after what was drawn so far has been clipped.
    void SaveClipMasks(const IntRect& area);
    void ApplyClipMasks();
    /// Makes sure that drawing in this area is clipped.
    void Cover(const IntRect& area);
    const DeviceRegion& Region() const { return m_region; }

private:
    struct Row {
        uint8_t* bits;
        size_t count;
    };
    Row TargetRow(int y) const;

    BitmapPtr m_target;
    DeviceRegion m_region;
    IntRect m_area;                  // device pixels; columns in whole bytes
    std::vector<uint8_t> m_before;   // the pixels of the area, by rows
    std::vector<uint8_t> m_inside;   // ones inside the region
};
