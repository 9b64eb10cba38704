/*
 * Draws wide lines by filling each segment as a rectangle or a slanted quadrilateral and stamping
 * round dots at the vertices, which closes the joints. DoDrawThickPath walks the path, keeps track
 * of where the current figure began and hands each line to a single pen. The pen chooses the shape
 * by the segment's slant and passes rows to the painter, which it holds by reference and must not
 * outlive. Dots come from a table built at compile time. Coordinates are fixed-point with 8192
 * units to a pixel.
 */
#include "drawing/engine/age_thick.h"

namespace {

// Half-widths run from 0 to 23; a pen 11.75 pixels wide halves to 23.5 quarters and uses entry 23.
constexpr int kHalfWidths = 24;  // in quarter pixels
// Twelve columns just hold the largest dot: with half-width 23 and a centre fraction of 3
// quarters, column 11 is 24 - 3 = 21 away and still inside.
constexpr int kDotRows = 12;     // the centre lies in row and column 5

/// Columns [first, last) of a dot's row.
struct DotRow {
    // A last of 0 marks an empty row, since a row with pixels ends at column 1 or later.
    int8_t first = 0, last = 0;
};

struct Dot {
    int8_t top = 0, bottom = 0;  // the rows with pixels
    DotRow rows[kDotRows];
};

/// A pixel belongs to a dot when its distance from the centre is below the half-width. All in quarter pixels.
constexpr auto MakeDots() {
    std::array<std::array<std::array<Dot, 4>, 4>, kHalfWidths> dots{};
    for (int radius = 0; radius < kHalfWidths; ++radius)
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 4; ++x) {
                Dot& dot = dots[radius][y][x];
                for (int row = 0; row < kDotRows; ++row) {
                    const int dy = (row - 5) * 4 - y;
                    for (int column = 0; column < kDotRows; ++column) {
                        const int dx = (column - 5) * 4 - x;
                        // Half-width 6 around fraction 0 takes offsets (4, 4), as 32 < 36, but not
                        // (8, 0), which gives 3 x 3 pixels. Half-width 0 leaves the dot empty.
                        if (dx * dx + dy * dy >= radius * radius) continue;
                        if (dot.rows[row].last == 0) dot.rows[row].first = static_cast<int8_t>(column);
                        dot.rows[row].last = static_cast<int8_t>(column + 1);
                    }
                    if (dot.rows[row].last == 0) continue;
                    if (dot.bottom == 0) dot.top = static_cast<int8_t>(row);
                    dot.bottom = static_cast<int8_t>(row + 1);
                }
            }
    return dots;
}
constexpr auto kDots = MakeDots();

struct QuadEdge {
    AgePoint upper, lower;
    AgeFixed slope;
    AgeFixed At(int32_t row) const {
        const AgeFixed down = row * kAgeOne - upper.y, height = lower.y - upper.y;
        // The rounding error of the slope grows with the distance from the upper end, so long
        // edges are interpolated in floating point instead.
        if (height <= kAgeLongSide * kAgeOne) return upper.x + FixedProduct(down, slope);
        return upper.x + static_cast<AgeFixed>(static_cast<double>(lower.x - upper.x) *
                                               (static_cast<double>(down) / static_cast<double>(height)));
    }
};

}  // namespace

AgeFixed EdgeSlope(AgeFixed dx, AgeFixed dy) { return dy == 0 ? 0x7fffe000 : FixedQuotient(dx, dy); }

void AgeThickPen::DrawThickSegment(AgePoint from, AgePoint to) {
    const AgeFixed w = m_width, h = w / 2, dx = to.x - from.x, dy = to.y - from.y;
    const AgeFixed width = std::abs(dx), height = std::abs(dy);
    // A segment straying at most one pixel from level or upright becomes a rectangle placed by its
    // start point. Taking h off one side and adding w - h on the other keeps the full width when w
    // is odd.
    if (width <= kAgeOne || height <= kAgeOne) {
        if (width < height) {
            m_painter.Fill({AgeCeilPixel(std::min(from.y, to.y)), AgeCeilPixel(from.x - h),
                            AgeCeilPixel(std::max(from.y, to.y)), AgeCeilPixel(from.x + (w - h))});
        } else if (width > height) {
            m_painter.Fill({AgeCeilPixel(from.y - h), AgeCeilPixel(std::min(from.x, to.x)),
                            AgeCeilPixel(from.y + (w - h)), AgeCeilPixel(std::max(from.x, to.x))});
        } else if (w <= 12288) {
            // Equal extents of at most one pixel, a single point included: up to 1.5 pixels of
            // width, one pixel is enough. m_lastEnd stays as it was because no dot is drawn.
            const int32_t y = AgeCeilPixel(from.y), x = AgeCeilPixel(from.x);
            return m_painter.Span(y, x, x + 1);
        }
    } else {
        // The offset stands at right angles to the segment and is h long: for (3, 4) and h = 5
        // pixels it is (-4, 3).
        const double x = static_cast<double>(dx), y = static_cast<double>(dy), length = std::sqrt(x * x + y * y);
        const auto oy = static_cast<AgeFixed>(static_cast<double>(h) * x / length);
        const auto ox = static_cast<AgeFixed>(static_cast<double>(-h) * y / length);
        FillThickQuad({{from.x + ox, from.y + oy}, {to.x + ox, to.y + oy}, {to.x - ox, to.y - oy},
                       {from.x - ox, from.y - oy}});
    }
    // For the first segment m_lastEnd is empty and compares unequal, so the start gets its dot.
    if (m_lastEnd != from) DrawRoundDot(from);
    DrawRoundDot(to);
    m_lastEnd = to;
}

void AgeThickPen::FillThickQuad(const AgePoint (&corners)[4]) const {
    AgeFixed y[4];
    for (int i = 0; i < 4; ++i) y[i] = corners[i].y;
    // Five exchanges sort four numbers.
    const auto order = [&y](int a, int b) {
        if (y[b] < y[a]) std::swap(y[a], y[b]);
    };
    order(0, 1), order(2, 3), order(0, 2), order(1, 3), order(1, 2);
    const AgeRect& bounds = m_painter.Bounds();
    if (AgeCeilPixel(y[3]) <= bounds.top || AgeCeilPixel(y[0]) >= bounds.bottom) return;

    QuadEdge edges[4];
    for (int i = 0; i < 4; ++i) {
        AgePoint a = corners[i], b = corners[(i + 1) % 4];
        if (b.y < a.y) std::swap(a, b);
        // Opposite sides are parallel.
        edges[i] = {a, b, i < 2 ? EdgeSlope(b.x - a.x, b.y - a.y) : edges[i - 2].slope};
    }
    // Only edges that span a band reach its sample height: the two meeting at the top corner, two
    // opposite sides in the middle, the two meeting at the bottom corner.
    const AgeFixed samples[3] = {y[0], (y[1] + y[2]) / 2, y[3]};
    for (int band = 0; band < 3; ++band) {
        // Bands are half-open, so a row on a corner's height belongs to the lower band only.
        const int32_t first = std::max(AgeCeilPixel(y[band]), bounds.top);
        const int32_t last = std::min(AgeCeilPixel(y[band + 1]), bounds.bottom);
        if (first >= last) continue;
        const QuadEdge *left = nullptr, *right = nullptr;
        for (const QuadEdge& edge : edges)
            if (edge.upper.y <= samples[band] && samples[band] <= edge.lower.y) {
                left = right;
                right = &edge;
            }
        if (left == nullptr) continue;
        if (right->upper.x < left->upper.x || (right->upper.x == left->upper.x && right->lower.x < left->lower.x))
            std::swap(left, right);
        for (int32_t row = first; row < last; ++row)
            m_painter.Span(row, AgeCeilPixel(left->At(row)), AgeCeilPixel(right->At(row)));
    }
}

void AgeThickPen::DrawRoundDot(AgePoint centre) const {
    const auto radius = static_cast<size_t>(std::clamp<AgeFixed>(m_width / 2 >> 11, 0, kHalfWidths - 1));
    // The index is the centre's fraction in quarters: y = 2.75 pixels is 22528, >> 11 gives 11, &
    // 3 gives 3.
    const Dot& dot = kDots[radius][static_cast<size_t>(centre.y >> 11 & 3)][static_cast<size_t>(centre.x >> 11 & 3)];
    const int32_t top = AgeFloorPixel(centre.y) - 5, left = AgeFloorPixel(centre.x) - 5;
    const AgeRect& bounds = m_painter.Bounds();
    // One test of the whole 12 x 12 box decides for all rows of the dot.
    const bool open = m_painter.Region() == nullptr && top >= bounds.top && top + kDotRows <= bounds.bottom &&
                      left >= bounds.left && left + kDotRows <= bounds.right;
    for (int row = dot.top; row < dot.bottom; ++row) {
        const DotRow& columns = dot.rows[row];
        if (open) m_painter.OpenSpan(top + row, left + columns.first, left + columns.last);
        else m_painter.Span(top + row, left + columns.first, left + columns.last);
    }
}

AgeResult DoDrawThickPath(AgePathView path, const AgePainter& painter, AgeFixed width) {
    AgeThickPen pen(painter, width == 0 ? kAgeOne : width);
    AgePathReader reader(path, "DoDrawThickPath");
    AgePoint current, start;
    bool newFigure = true;
    while (reader.Next()) {
        switch (reader.Command()) {
            case AgeMoveTo:
                current = reader.Point();
                // A move inside an open figure doesn't shift the start, so closing still leads
                // back to the figure's first point.
                if (newFigure) start = current;
                newFigure = false;
                break;
            case AgeLineTo:
                pen.DrawThickSegment(current, reader.Point());
                current = reader.Point();
                break;
            case AgeCloseFigure:
                pen.DrawThickSegment(current, start);
                current = start;
                [[fallthrough]];
            default: newFigure = true;
        }
    }
    return reader.Result();
}
