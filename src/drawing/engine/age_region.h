#pragma once

#include <initializer_list>
#include <vector>

#include "drawing/engine/age_types.h"

/// Rectangles in y-x order: sorted by top, then left; all rectangles of one band share top and bottom and don't touch.
/// A combination without pixels holds the single rectangle (0, 0, 0, 0).
struct AgeRegion {
    std::vector<AgeRect> rects;

    AgeRegion() = default;
    explicit AgeRegion(const AgeRect& rect) : rects{rect} {}
    bool operator==(const AgeRegion&) const = default;
};

constexpr int kRegionAnd = 8;      // in A and in B
constexpr int kRegionWithout = 4;  // in A, not in B

AgeRect IntersectRects(const AgeRect& a, const AgeRect& b);
/// The intersection of all; false when it is empty.
bool IntersectRects(AgeRect& result, std::initializer_list<AgeRect> rects);

/// Appends a rectangle, which must follow the present ones in y-x order; joined to the last one when both touch.
void RegionAddRect(AgeRegion& region, int32_t top, int32_t left, int32_t bottom, int32_t right);

/// The truth table has one bit for each membership 2 (in A) + 1 (in B).
AgeRegion RegionCombine(const AgeRegion& a, const AgeRegion& b, int truthTable);

/// Calls `piece` for every rectangle of the region, cut to the window, in region order.
template <class Piece>
void RegionIterate(const AgeRect& window, const AgeRegion& region, Piece&& piece) {
    const auto& rects = region.rects;
    auto rect = std::partition_point(rects.begin(), rects.end(),
                                     [&](const AgeRect& r) { return r.bottom <= window.top; });
    for (; rect != rects.end() && rect->top < window.bottom; ++rect) {
        const AgeRect cut = IntersectRects(window, *rect);
        if (!cut.Empty()) piece(cut);
    }
}
