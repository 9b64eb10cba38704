#pragma once

#include <span>
#include <vector>

#include <QRegion>

#include "platform/gdi/geometry.h"

enum class FillRule { Alternate = 1, Winding = 2 };

/// How a new area joins an old one.
enum class CombineMode { And = 1, Or = 2, Xor = 3, Diff = 4, Copy = 5 };

/// A set of device pixels. Cheap to copy.
class DeviceRegion {
public:
    DeviceRegion() = default;
    explicit DeviceRegion(const IntRect& rect);
    /// The pixels inside the polygons, as far as they lie in the bounds; `counts` says how many points belong to each.
    static DeviceRegion PolyPolygon(std::span<const IntPoint> points, std::span<const int> counts, FillRule rule,
                                    const IntRect& bounds);
    /// Rectangles by rows from top to bottom, from left to right in a row, none touching another in its row.
    static DeviceRegion FromSortedRects(std::span<const IntRect> rects);

    void Combine(const DeviceRegion& other, CombineMode mode);
    void Offset(int dx, int dy);
    /// The bounding box, empty for an empty region.
    IntRect GetRgnBox() const;
    bool IsEmpty() const { return m_region.isEmpty(); }
    bool IsRect() const { return m_region.rectCount() == 1; }
    bool Contains(int x, int y) const { return m_region.contains(QPoint(x, y)); }
    /// Sorted by rows, then by columns; without overlap.
    std::vector<IntRect> Rects() const;
    bool operator==(const DeviceRegion& other) const { return m_region == other.m_region; }

private:
    QRegion m_region;
};
