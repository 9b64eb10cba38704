#pragma once

#include "drawing/units.h"
#include "platform/gdi/device_context.h"

/// Copies, scales and turns the pictures selected into device contexts. The target must already hold a bitmap of the
/// right size and the source's depth. Both may lie bottom-up or top-down in memory: what counts is the picture.
/// The operations give false, and change nothing, when a bitmap is missing or its depth doesn't fit.
class CMirrorDIBitmap {
public:
    virtual ~CMirrorDIBitmap() = default;

    static int GetBitmapWidth(const DeviceContext& context);   // 0 without a bitmap
    static int GetBitmapHeight(const DeviceContext& context);

    /// The part of the source rectangle that lies in its bitmap, stretched over the whole target.
    static bool CopyScaled(DeviceContext& target, const DeviceContext& source, IntRect part);
    static bool DrawScaled(DeviceContext& target, const DeviceContext& source);
    /// One-bit pictures. With `grey`, lines and screens keep their tone (dots), else every black pixel stays visible.
    static bool ScaleMono(DeviceContext& target, const DeviceContext& source, int percentage, bool grey);
    /// By a multiple of 90 degrees from -360 to 360; positive turns clockwise.
    static bool Rotate(DeviceContext& target, const DeviceContext& source, int angle);
};
