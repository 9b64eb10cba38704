#pragma once

#include "drawing/engine/age_dashes.h"
#include "drawing/engine/age_envelope.h"
#include "drawing/engine/age_fill.h"
#include "drawing/engine/age_hatch.h"

constexpr int32_t kRopMask = 9, kRopCopy = 13, kRopMerge = 15;

/// Where strokes and fills go and how they change the pixels.
struct AgeSurface {
    AgeBitmap bitmap;
    const AgeRegion* clipRegion = nullptr;  // none: the whole bitmap
    const AgeTile* tile = nullptr;
    int32_t rasterOperation = kRopMerge;
    const AgeRect* clipRectangle = nullptr;  // device pixels; none: not in force
};

struct AgeStrokeState {
    AgeSurface surface;
    const AgeEnvelope* pen = nullptr;
    const AgeDashes* dashes = nullptr;
};

struct AgeFillState {
    AgeStrokeState stroke;  // hatch lines are drawn with its pen
    int32_t fillMode = 0;   // 0 solid, 1 and 2 draw nothing, 3 hatched
    int32_t fillRule = kFillEvenOdd;
    std::span<const AgeHatch> hatches;
};

/// Paths and tables of the drawing stages, kept between calls to save allocations. Holds nothing that a later call
/// could see in its pixels.
struct AgeWorkspace {
    AgePath flat, hatchLines, dashed, piece, outline;
    AgeFillMemory fill;
};

/// Both take flattened paths.
AgeResult DoStrokePath(AgePathView path, const AgeStrokeState& state, AgeWorkspace& work);
AgeResult DoFillPath(AgePathView path, const AgeFillState& state, AgeWorkspace& work);
