/*
 * Combines regions by sweeping down both at once. Between two neighbouring boundaries lies a strip
 * in which no rectangle begins or ends; a Band finds each region's rectangles there, and Sides
 * walks their edges from left to right. The truth table decides on every interval between edges. A
 * strip with the same columns as the one right above is joined to it, and the result stays in the
 * order that RegionIterate's binary search needs.
 */
#include "drawing/engine/age_region.h"

#include <limits>

namespace {

// The largest number, so that std::min passes over a region or band that has run out.
constexpr int32_t kNone = std::numeric_limits<int32_t>::max();

/// The rectangles of one region that lie in the band which starts at `y`: [first, last).
struct Band {
    explicit Band(const std::vector<AgeRect>& r) : rects(r) {}

    // `first` only moves forward, so y must not fall from call to call. In a gap between bands
    // `first` equals `last` and the band is empty.
    void MoveTo(int32_t y) {
        while (first < rects.size() && rects[first].bottom <= y) ++first;
        last = first;
        while (last < rects.size() && rects[last].top <= y) ++last;
    }
    int32_t NextBoundary(int32_t y) const {
        if (first == rects.size()) return kNone;
        // One rectangle speaks for its whole band. For a band from 10 to 20, y = 5 gives 10 and y
        // = 10 gives 20.
        return rects[first].top > y ? rects[first].top : rects[first].bottom;
    }

    const std::vector<AgeRect>& rects;
    size_t first = 0, last = 0;
};

/// The side of the band's rectangles that comes next: left sides have even numbers, right sides odd ones.
struct Sides {
    explicit Sides(const Band& b) : band(b), side(b.first * 2) {}
    int32_t Next() const {
        if (side >= band.last * 2) return kNone;
        const AgeRect& rect = band.rects[side / 2];
        return side % 2 ? rect.right : rect.left;
    }
    // An odd side means that a left edge has been passed and its right edge is still to come.
    bool Inside() const { return side % 2 != 0; }
    const Band& band;
    size_t side;
};

bool SameColumns(const std::vector<AgeRect>& rects, size_t above, size_t here) {
    // Equal counts come first; they keep the index below within the list.
    if (rects.size() - here != here - above) return false;
    for (size_t i = 0; i < here - above; ++i)
        if (rects[above + i].left != rects[here + i].left || rects[above + i].right != rects[here + i].right)
            return false;
    return true;
}

}  // namespace

AgeRect IntersectRects(const AgeRect& a, const AgeRect& b) {
    // Rectangles that don't meet give one with its edges crossed or equal; ask Empty() before
    // using it.
    return {std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom),
            std::min(a.right, b.right)};
}

bool IntersectRects(AgeRect& result, std::initializer_list<AgeRect> rects) {
    // Without rectangles `result` is left as it was.
    if (rects.size() == 0) return false;
    result = *rects.begin();
    for (const AgeRect& rect : rects) result = IntersectRects(result, rect);
    return !result.Empty();
}

void RegionAddRect(AgeRegion& region, int32_t top, int32_t left, int32_t bottom, int32_t right) {
    if (!region.rects.empty()) {
        AgeRect& last = region.rects.back();
        // Only exact contact joins: after columns 0 to 8 a rectangle from 8 to 12 makes 0 to 12,
        // one from 9 begins anew.
        if (last.top == top && last.bottom == bottom && last.right == left) {
            last.right = right;
            return;
        }
    }
    region.rects.push_back({top, left, bottom, right});
}

AgeRegion RegionCombine(const AgeRegion& a, const AgeRegion& b, int truthTable) {
    AgeRegion result;
    std::vector<AgeRect> sound[2];  // without empty rectangles, which would end a band too early
    for (const AgeRect& rect : a.rects)
        if (!rect.Empty()) sound[0].push_back(rect);
    for (const AgeRect& rect : b.rects)
        if (!rect.Empty()) sound[1].push_back(rect);
    Band bandA(sound[0]), bandB(sound[1]);
    size_t above = 0;  // the first rectangle of the band above
    int32_t y = std::min(bandA.NextBoundary(std::numeric_limits<int32_t>::min()),
                         bandB.NextBoundary(std::numeric_limits<int32_t>::min()));
    while (y != kNone) {
        bandA.MoveTo(y);
        bandB.MoveTo(y);
        const int32_t bottom = std::min(bandA.NextBoundary(y), bandB.NextBoundary(y));
        if (bottom == kNone) break;
        const size_t here = result.rects.size();
        Sides sidesA(bandA), sidesB(bandB);
        // Each turn first passes all edges at x, two of them where rectangles touch, so that
        // Inside() holds for the columns from x to `right`.
        for (int32_t x = std::min(sidesA.Next(), sidesB.Next()); x != kNone;) {
            while (sidesA.Next() == x) ++sidesA.side;
            while (sidesB.Next() == x) ++sidesB.side;
            const int32_t right = std::min(sidesA.Next(), sidesB.Next());
            // With A from 0 to 10 and B from 6 to 14 the members are 2, 3 and 1. kRegionAnd (bit
            // 3) keeps 6 to 10, kRegionWithout (bit 2) keeps 0 to 6.
            const int member = 2 * sidesA.Inside() + sidesB.Inside();
            if (right != kNone && member != 0 && (truthTable >> member & 1) != 0) {
                if (result.rects.size() > here) RegionAddRect(result, y, x, bottom, right);
                else result.rects.push_back({y, x, bottom, right});
            }
            x = right;
        }
        if (result.rects.size() > here) {
            // The band above must end at y; one beyond a gap stays separate even with equal
            // columns.
            if (here > above && result.rects[above].bottom == y && SameColumns(result.rects, above, here)) {
                for (size_t i = above; i < here; ++i) result.rects[i].bottom = bottom;
                result.rects.resize(here);
            } else {
                above = here;
            }
        }
        y = bottom;
    }
    // An AgePainter takes this one rectangle into its bounds, which then are empty, and draws
    // nothing.
    if (result.rects.empty()) result.rects.push_back({});
    return result;
}
