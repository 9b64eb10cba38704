/*
 * Converts points, sizes and rectangles between logical units and device pixels. Integer
 * conversions go through Scale, which multiplies before dividing, and Saturate, which holds the
 * result inside an int; outlines use doubles instead. The setters change the shared extents and
 * origins, and in isotropic mode KeepIsotropic then trims the viewport. Extents serve as divisors
 * in both directions, so they must stay nonzero: the setters refuse 0 and shrinking stops at 1.
 */
#include "platform/gdi/mapping.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <utility>

namespace {

int Saturate(__int128 value) {
    if (value > std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
    if (value < std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
    return static_cast<int>(value);
}

/// value * to / from, rounded to the nearest whole number, halves upwards.
__int128 Scale(int64_t value, int64_t to, int64_t from) {
    if (to == from) return value;
    // The sign moves to the numerator, because the rounding below needs a positive divisor.
    if (from < 0) {
        from = -from;
        to = -to;
    }
    int64_t product;
    // Adding half a divisor and rounding down gives halves upwards; doubling both sides avoids the
    // fraction. For 5 * 1 / 2 that is 12 / 4 = 3, for -5 it is -8 / 4 = -2.
    if (!__builtin_mul_overflow(value, 2 * to, &product) && !__builtin_add_overflow(product, from, &product)) {
        const int64_t quotient = product / (2 * from);
        // Division truncates towards zero, so a negative remainder takes off one more: -3 * 1 / 4
        // gives -2 / 8 = 0, then -1.
        return quotient - (product % (2 * from) < 0);
    }
    // The same sum in 128 bits, for products that overflow 64.
    const __int128 wide = static_cast<__int128>(value) * 2 * to + from;
    const __int128 quotient = wide / (2 * from);
    return quotient - (wide % (2 * from) < 0);
}

int ScalePoint(int value, int fromOrigin, int fromExtent, int toOrigin, int toExtent) {
    // The difference is taken in 64 bits, since it may not fit an int, and clamping waits until
    // the target origin is added.
    return Saturate(Scale(int64_t{value} - fromOrigin, toExtent, fromExtent) + toOrigin);
}

/// Sizes are symmetrical: -5 becomes minus what 5 becomes.
int ScaleSize(int value, int64_t to, int64_t from) {
    // Rounding the magnitude makes -5 at half scale -3, where a point would give -2.
    const __int128 size = Scale(std::abs(int64_t{value}), std::abs(to), std::abs(from));
    return Saturate(value < 0 ? -size : size);
}

}  // namespace

MapMode Mapping::SetMapMode(MapMode mode) {
    const MapMode old = m_mode;
    m_mode = mode;
    if (mode == MapMode::Text) m_windowExt = m_viewportExt = {1, 1};
    if (mode == MapMode::Isotropic && old != mode) KeepIsotropic();
    return old;
}

IntSize Mapping::SetWindowExt(IntSize extent) {
    const IntSize old = m_windowExt;
    if (m_mode == MapMode::Text || extent.cx == 0 || extent.cy == 0) return old;
    m_windowExt = extent;
    KeepIsotropic();
    return old;
}

IntSize Mapping::SetViewportExt(IntSize extent) {
    const IntSize old = m_viewportExt;
    if (m_mode == MapMode::Text || extent.cx == 0 || extent.cy == 0) return old;
    // In isotropic mode the extent in force may end up smaller than the one passed. The order of
    // the setters matters too: from 1 x 1 extents, a 200 x 100 window followed by a 200 x 100
    // viewport keeps both, while the reverse order leaves a viewport of 100 x 50.
    m_viewportExt = extent;
    KeepIsotropic();
    return old;
}

IntPoint Mapping::SetWindowOrg(IntPoint origin) { return std::exchange(m_windowOrg, origin); }

IntPoint Mapping::SetViewportOrg(IntPoint origin) { return std::exchange(m_viewportOrg, origin); }

void Mapping::KeepIsotropic() {
    if (m_mode != MapMode::Isotropic) return;
    const int64_t windowX = std::abs(int64_t{m_windowExt.cx}), windowY = std::abs(int64_t{m_windowExt.cy});
    const int64_t viewportX = std::abs(int64_t{m_viewportExt.cx}), viewportY = std::abs(int64_t{m_viewportExt.cy});
    // The axis with the larger scale shrinks to the scale of the other one, to one pixel at least.
    const __int128 x = static_cast<__int128>(viewportX) * windowY, y = static_cast<__int128>(viewportY) * windowX;
    const auto shrink = [](int& extent, __int128 size) {
        const int positive = std::max(1, Saturate(size));
        extent = extent < 0 ? -positive : positive;
    };
    // The scales were compared by cross-multiplying, so no rounding can upset the choice. A 100 x
    // 100 window with a 300 x 200 viewport gives 30000 > 20000, and the width shrinks to 200.
    if (x > y) shrink(m_viewportExt.cx, Scale(windowX, viewportY, windowY));
    if (y > x) shrink(m_viewportExt.cy, Scale(windowY, viewportX, windowX));
}

IntPoint Mapping::LPtoDP(IntPoint p) const {
    return {ScalePoint(p.x, m_windowOrg.x, m_windowExt.cx, m_viewportOrg.x, m_viewportExt.cx),
            ScalePoint(p.y, m_windowOrg.y, m_windowExt.cy, m_viewportOrg.y, m_viewportExt.cy)};
}

IntPoint Mapping::DPtoLP(IntPoint p) const {
    return {ScalePoint(p.x, m_viewportOrg.x, m_viewportExt.cx, m_windowOrg.x, m_windowExt.cx),
            ScalePoint(p.y, m_viewportOrg.y, m_viewportExt.cy, m_windowOrg.y, m_windowExt.cy)};
}

IntSize Mapping::LPtoDP(IntSize size) const {
    return {ScaleSize(size.cx, m_viewportExt.cx, m_windowExt.cx), ScaleSize(size.cy, m_viewportExt.cy, m_windowExt.cy)};
}

IntSize Mapping::DPtoLP(IntSize size) const {
    return {ScaleSize(size.cx, m_windowExt.cx, m_viewportExt.cx), ScaleSize(size.cy, m_windowExt.cy, m_viewportExt.cy)};
}

IntRect Mapping::LPtoDP(const IntRect& rect) const {
    // Corners are converted as points, so rectangles sharing an edge still share it, though equal
    // widths may come out unequal. Axes with a negative scale swap the sides; the result isn't
    // normalized.
    const IntPoint a = LPtoDP(IntPoint{rect.left, rect.top}), b = LPtoDP(IntPoint{rect.right, rect.bottom});
    return {a.x, a.y, b.x, b.y};
}

IntRect Mapping::DPtoLP(const IntRect& rect) const {
    const IntPoint a = DPtoLP(IntPoint{rect.left, rect.top}), b = DPtoLP(IntPoint{rect.right, rect.bottom});
    return {a.x, a.y, b.x, b.y};
}

void Mapping::LPtoDP(std::span<IntPoint> points) const {
    for (IntPoint& point : points) point = LPtoDP(point);
}

RealPoint Mapping::ToDevice(RealPoint p) const {
    // On a fine grid, so that moving the viewport by whole pixels moves the outline exactly.
    const auto snap = [](double v) { return std::nearbyint(v * 4096) / 4096; };
    // The origin is added after snapping, otherwise it would take part in the rounding.
    return {snap((p.x - m_windowOrg.x) * ScaleX()) + m_viewportOrg.x,
            snap((p.y - m_windowOrg.y) * ScaleY()) + m_viewportOrg.y};
}

RealPoint Mapping::ToLogical(RealPoint p) const {
    return {(p.x - m_viewportOrg.x) / ScaleX() + m_windowOrg.x, (p.y - m_viewportOrg.y) / ScaleY() + m_windowOrg.y};
}
