#pragma once

#include "drawing/engine/age_stroke.h"

/// Everything that drawing into one target needs. One context belongs to one thread at a time; any number of contexts
/// may draw at once. Lengths are device pixels, in fixed point.
struct AgeContext {
    AgeDashes dashes;
    AgeEnvelope pen;  // width 0 draws the thinnest line
    AgeTransform transform;
    AgeRegion clipRegion;
    AgeBitmap bitmap;
    int32_t fillMode = 0;              // 0 solid, 1 and 2 draw nothing, 3 hatched
    int32_t rasterOperation = kRopMerge;  // 1 black to 16 white
    AgeTile pattern = SolidAgeTile();
    std::vector<AgeHatch> hatches{AgeHatch{}};
    int32_t fillRule = kFillEvenOdd;
    AgeRect clipRectangle;             // logical units
    bool clipRectangleInForce = false;

    AgeContext() = default;
    /// Draws on the whole bitmap.
    explicit AgeContext(const AgeBitmap& target) : clipRegion(target.Place()), bitmap(target) {}

    AgeWorkspace work;
};

/// Fill or stroke a path. After a failure what was drawn before stays drawn.
AgeResult AgeFillPath(AgePathView path, AgeContext& context);
AgeResult AgeStrokePath(AgePathView path, AgeContext& context);

/// The path in device pixels, without curves.
AgeResult AgeFlattenPath(AgePathView path, const AgeContext& context, AgePath& flattened);

struct AgeMapping {
    AgePoint windowOrigin, viewportOrigin, windowExtent, deviceExtent;
};

/// Maps the window origin to the viewport origin and the window extent to the device extent. False, and the transform
/// stays as it is, when a window extent is 0.
[[nodiscard]] bool AgeSetMapping(const AgeMapping& mapping, AgeContext& context);

/// A logical rectangle in device pixels: the first corner moves one pixel up and left, the second one down and right,
/// then the corners are put in order. An empty rectangle is left as it is.
void AgeDeviceRect(AgeRect& rect, const AgeTransform& transform);
