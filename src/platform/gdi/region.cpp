/*
 * Keeps sets of pixels in a QRegion and translates between half-open rectangles and QRect, whose
 * right and bottom are inclusive. Polygons are scanned into runs one row high, which
 * FromSortedRects joins into bands before handing them to Qt. Combining and moving are left to
 * QRegion.
 */
#include "platform/gdi/region.h"

#include "platform/gdi/scan.h"

namespace {
QRect ToQt(const IntRect& rect) {
    // {0, 0, 4, 4} becomes a QRect with right and bottom 3; FromQt adds the one back.
    return rect.IsEmpty() ? QRect() : QRect(QPoint(rect.left, rect.top), QPoint(rect.right - 1, rect.bottom - 1));
}
IntRect FromQt(const QRect& rect) { return {rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1}; }
}  // namespace

DeviceRegion::DeviceRegion(const IntRect& rect) : m_region(ToQt(rect)) {}

DeviceRegion DeviceRegion::PolyPolygon(std::span<const IntPoint> points, std::span<const int> counts, FillRule rule,
                                       const IntRect& bounds) {
    // One scanner takes all polygons, so the fill rule works across them: with Alternate, a
    // polygon inside another cuts a hole.
    ScanConverter scanner;
    std::vector<RealPoint> polygon;
    for (const int count : counts) {
        // A count that is negative or exceeds the points left ends the list; polygons before it
        // still count.
        if (count < 0 || static_cast<size_t>(count) > points.size()) break;
        polygon.clear();
        for (const IntPoint& point : points.first(static_cast<size_t>(count)))
            polygon.push_back({double(point.x), double(point.y)});
        scanner.AddPolygon(polygon);
        points = points.subspan(static_cast<size_t>(count));
    }
    std::vector<IntRect> rows;
    scanner.Scan(bounds, rule, [&](int y, int x0, int x1) { rows.push_back({x0, y, x1, y + 1}); });
    return FromSortedRects(rows);
}

DeviceRegion DeviceRegion::FromSortedRects(std::span<const IntRect> rects) {
    // Rows with the same runs become one band: the region stays small and comparable.
    std::vector<QRect> merged;
    size_t bandStart = 0, bandSize = 0;
    for (size_t i = 0; i < rects.size();) {
        size_t end = i;
        while (end < rects.size() && rects[end].top == rects[i].top) ++end;
        // A row continues the band only if it lies directly below and has as many runs with the
        // same sides. {0, 0, 4, 1} and {0, 1, 4, 2} thus become one rectangle.
        bool same = bandSize == end - i && bandSize > 0 && merged[bandStart].bottom() + 1 == rects[i].top;
        for (size_t k = 0; same && k < bandSize; ++k)
            same = merged[bandStart + k].left() == rects[i + k].left &&
                   merged[bandStart + k].right() == rects[i + k].right - 1;
        if (same) {
            // The first rectangle's bottom serves for the whole row, so all rectangles with one
            // top must have the same height.
            for (size_t k = 0; k < bandSize; ++k) merged[bandStart + k].setBottom(rects[i].bottom - 1);
        } else {
            bandStart = merged.size();
            bandSize = end - i;
            for (size_t k = i; k < end; ++k) merged.push_back(ToQt(rects[k]));
        }
        i = end;
    }
    DeviceRegion region;
    // setRects relies on the order and doesn't sort: bands downwards, runs to the right, no
    // overlap.
    region.m_region.setRects(merged.data(), static_cast<int>(merged.size()));
    return region;
}

void DeviceRegion::Combine(const DeviceRegion& other, CombineMode mode) {
    switch (mode) {
        case CombineMode::And: m_region &= other.m_region; break;
        case CombineMode::Or: m_region |= other.m_region; break;
        case CombineMode::Xor: m_region ^= other.m_region; break;
        case CombineMode::Diff: m_region -= other.m_region; break;
        case CombineMode::Copy: m_region = other.m_region; break;
    }
}

void DeviceRegion::Offset(int dx, int dy) { m_region.translate(dx, dy); }

IntRect DeviceRegion::GetRgnBox() const { return IsEmpty() ? IntRect{} : FromQt(m_region.boundingRect()); }

std::vector<IntRect> DeviceRegion::Rects() const {
    std::vector<IntRect> rects;
    rects.reserve(static_cast<size_t>(m_region.rectCount()));
    for (const QRect& rect : m_region) rects.push_back(FromQt(rect));
    return rects;
}
