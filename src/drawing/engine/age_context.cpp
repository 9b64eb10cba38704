/*
 * Entry points for filling, stroking and flattening a path with the settings of a context. A path
 * is first flattened through the context's transform into its workspace, then drawn from there
 * with the clip rectangle converted to device pixels. Running out of memory on the way becomes a
 * result code. The mapping functions set up that transform and apply it to rectangles.
 */
#include "drawing/engine/age_context.h"

#include <new>
#include <stdexcept>

#include "drawing/engine/age_flatten.h"

namespace {

// The result points into the context and at `clip`, so both must stay alive until the drawing call
// returns. A null clip pointer means that no rectangle is in force.
AgeStrokeState StrokeState(const AgeContext& context, const AgeRect& clip) {
    return {{context.bitmap, &context.clipRegion, &context.pattern, context.rasterOperation,
             context.clipRectangleInForce ? &clip : nullptr},
            &context.pen,
            &context.dashes};
}

// Divides by `window`, which must not be 0; AgeSetMapping checks that beforehand. The quotient is
// limited before it becomes fixed point, so a tiny window can't push it out of range.
AgeFixed Scale(AgeFixed device, AgeFixed window) {
    // To the nearest: a sheet's far end then lies within a hundredth of a pixel.
    const double factor = static_cast<double>(ClampToDevice(device)) / static_cast<double>(window);
    return ClampToDevice(std::llround(std::clamp(factor, -1e5, 1e5) * static_cast<double>(kAgeFactorOne)));
}

/// Callers know a lack of memory by its code.
template <class Work>
AgeResult WithinMemory(Work&& work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return AGE_INSUFFICIENT_MEMORY;
    } catch (const std::length_error&) {
        // A vector asked to grow beyond its largest size throws this instead of bad_alloc. Other
        // exceptions pass through to the caller.
        return AGE_INSUFFICIENT_MEMORY;
    }
}

AgeResult FillPath(AgePathView path, AgeContext& context) {
    AgeResult result = CheckAgePath(path);
    if (result != AGE_SUCCESS) return result;
    // The flat path goes into the context's own workspace, where the next fill or stroke
    // overwrites it.
    result = DoFlattenPath(path, context.transform, context.work.flat);
    if (result != AGE_SUCCESS) return result;
    // A copy is converted, as the context's rectangle must stay in logical units for later calls.
    AgeRect clip = context.clipRectangle;
    AgeDeviceRect(clip, context.transform);
    return DoFillPath(context.work.flat,
                      {StrokeState(context, clip), context.fillMode, context.fillRule, context.hatches}, context.work);
}

AgeResult StrokePath(AgePathView path, AgeContext& context) {
    const AgeResult result = DoFlattenPath(path, context.transform, context.work.flat);
    if (result != AGE_SUCCESS) return result;
    AgeRect clip = context.clipRectangle;
    AgeDeviceRect(clip, context.transform);
    return DoStrokePath(context.work.flat, StrokeState(context, clip), context.work);
}

}  // namespace

AgeResult AgeFillPath(AgePathView path, AgeContext& context) {
    return WithinMemory([&] { return FillPath(path, context); });
}

AgeResult AgeStrokePath(AgePathView path, AgeContext& context) {
    return WithinMemory([&] { return StrokePath(path, context); });
}

AgeResult AgeFlattenPath(AgePathView path, const AgeContext& context, AgePath& flattened) {
    return WithinMemory([&] { return DoFlattenPath(path, context.transform, flattened); });
}

bool AgeSetMapping(const AgeMapping& m, AgeContext& context) {
    if (m.windowExtent.x == 0 || m.windowExtent.y == 0) return false;
    // Built aside and assigned at the end, so an early return leaves the old transform in force.
    AgeTransform transform;
    transform.m00 = Scale(m.deviceExtent.x, m.windowExtent.x);
    transform.m11 = Scale(m.deviceExtent.y, m.windowExtent.y);
    const auto offset = [](AgeFixed viewport, AgeFixed window, AgeFixed scale) {
        AgeFixed moved;
        // A product that overflows becomes the largest value of its sign: with a negative window
        // and a positive scale it is INT64_MIN.
        if (__builtin_mul_overflow(window, scale, &moved)) moved = (window < 0) == (scale < 0) ? INT64_MAX : INT64_MIN;
        return ClampToDevice(viewport) - (moved >> kAgeFactorBits);
    };
    transform.m20 = offset(m.viewportOrigin.x, m.windowOrigin.x, transform.m00);
    transform.m21 = offset(m.viewportOrigin.y, m.windowOrigin.y, transform.m11);
    context.transform = transform;
    return true;
}

void AgeDeviceRect(AgeRect& rect, const AgeTransform& t) {
    if (rect.left == rect.right || rect.top == rect.bottom) return;
    const auto factor = [](AgeFixed v) { return static_cast<double>(v) / static_cast<double>(kAgeFactorOne); };
    const auto length = [](AgeFixed v) { return static_cast<double>(v) / 8192; };
    // The limit keeps the cast defined and leaves room for the pixel added or taken below.
    const auto pixel = [](double v) { return static_cast<int32_t>(std::clamp(v, -1e8, 1e8)); };
    const auto x = [&](int32_t lx, int32_t ly) {
        return pixel(lx * factor(t.m00) + ly * factor(t.m10) + length(t.m20));
    };
    const auto y = [&](int32_t lx, int32_t ly) {
        return pixel(lx * factor(t.m01) + ly * factor(t.m11) + length(t.m21));
    };
    // The members run top, left, bottom, right. Without scaling or offset, a span from 10 to 20
    // becomes 9 to 21.
    const AgeRect device{y(rect.left, rect.top) - 1, x(rect.left, rect.top) - 1, y(rect.right, rect.bottom) + 1,
                         x(rect.right, rect.bottom) + 1};
    // A negative scale turns the corners round, so they are sorted again.
    rect = {std::min(device.top, device.bottom), std::min(device.left, device.right),
            std::max(device.top, device.bottom), std::max(device.left, device.right)};
}
