/*
 * Blends colours across triangles and one-pixel lines and writes them into the bitmap selected in
 * a device context. The target has to be set before the vertices, because their conversion to
 * device pixels, and to greys for an 8-bit bitmap, depends on it. A triangle is sorted by height
 * and cut into rows between two edges; each row goes as a span either to a writer of one-bit dots
 * or to one of colour pixels. A line walks its longer axis and writes straight into the bitmap.
 * Positions, colours and greys share one integer stepping, which can jump over whatever lies
 * outside the bitmap.
 */
#include "drawing/targets/gouraud.h"

#include <cstdlib>

#include "drawing/targets/dither.h"
#include "drawing/targets/dither_errors.h"
#include "platform/notice.h"
#include "platform/rounding.h"

namespace {

using Colour = std::array<int, 3>;  // blue, green, red

/// Moves a whole number to another one in even steps.
class EvenSteps {
public:
    // Seen from the start value, not from zero: Down stays with the number nearer the start, Up
    // takes the one farther on. From 0 to 3 in 6 steps, Down gives 0 0 1 1 2 2 3 and Up gives 0 1
    // 1 2 2 3 3.
    enum Half { Down, Up };  // where a value lies halfway between two numbers
    EvenSteps() = default;
    // The distance is split into a whole part for each step and a rest below m_steps, which
    // m_error spreads over the steps. A count below 1 becomes 1, so a flat edge divides by one and
    // simply starts at `from`.
    EvenSteps(int64_t from, int64_t to, int64_t steps, Half half = Down)
        : m_value(from), m_steps(std::max<int64_t>(steps, 1)), m_sign(to < from ? -1 : 1),
          m_whole(std::abs(to - from) / m_steps), m_rest(std::abs(to - from) % m_steps), m_half(half),
          m_error(2 * m_rest - m_steps) {}
    int64_t Value() const { return m_value; }
    void Next() {
        m_value += m_sign * m_whole;
        // m_error is twice the fraction due after this step, less one half, in units of 1 /
        // m_steps. Reaching the threshold means the fraction has come to a half, so one more unit
        // is taken and a full turn of 2 * m_steps is paid back.
        if (m_rest != 0 && m_error >= (m_half == Up ? 0 : 1)) {
            m_value += m_sign;
            m_error -= 2 * m_steps;
        }
        m_error += 2 * m_rest;
    }
    /// As many steps at once.
    void Skip(int64_t count) {
        if (count <= 0) return;
        // The error that the last of these steps would test if no extra unit were taken on the
        // way. Both factors can need more than 32 bits, so the product may not fit into 64.
        const __int128 reached = static_cast<__int128>(2 * m_rest) * (count - 1) + m_error;
        // Counts the extra units by a division rounded up. From 0 to 3 in 6 steps, Skip(2) has
        // reached = 6 and extra = (6 + 12 - 1) / 12 = 1: value 1 and error 0, just as after two
        // calls of Next.
        const __int128 extra = m_rest == 0 ? 0 : (reached + 2 * m_steps - (m_half == Up ? 0 : 1)) / (2 * m_steps);
        m_value += m_sign * (m_whole * count + static_cast<int64_t>(extra));
        m_error = static_cast<int64_t>(reached + 2 * m_rest - extra * 2 * m_steps);
    }

private:
    int64_t m_value = 0, m_steps = 1, m_sign = 1, m_whole = 0, m_rest = 0;
    Half m_half = Down;
    int64_t m_error = 0;
};

// Three independent steppers with the same step count, so the channels arrive at the end colour
// together.
class ColourSteps {
public:
    ColourSteps() = default;
    ColourSteps(const Colour& from, const Colour& to, int64_t steps) {
        for (size_t i = 0; i < 3; ++i) m_channels[i] = EvenSteps(from[i], to[i], steps);
    }
    Colour Value() const {
        return {static_cast<int>(m_channels[0].Value()), static_cast<int>(m_channels[1].Value()),
                static_cast<int>(m_channels[2].Value())};
    }
    void Next() {
        for (EvenSteps& channel : m_channels) channel.Next();
    }
    void Skip(int64_t count) {
        for (EvenSteps& channel : m_channels) channel.Skip(count);
    }

private:
    std::array<EvenSteps, 3> m_channels;
};

// The weights add up to 100, so 0 to 255 stays in that range, and a colour with three equal
// channels returns exactly that value. The division cuts off: pure red gives 7650 / 100 = 76.
int GreyOf(const Colour& c) { return (59 * c[1] + 30 * c[2] + 11 * c[0]) / 100; }
Colour ChannelsOf(ColorRef colour) { return {BlueOf(colour), GreenOf(colour), RedOf(colour)}; }
/// Grey bitmaps store the grey itself.
Colour ForDepth(ColorRef colour, int depth) {
    // With the grey in all three channels, the colour stepping serves 8-bit bitmaps unchanged, and
    // the pixel writer can take any one of them.
    if (depth != 8) return ChannelsOf(colour);
    const int grey = RoundToInt(0.59 * GreenOf(colour) + 0.30 * RedOf(colour) + 0.11 * BlueOf(colour));
    return {grey, grey, grey};
}

GouraudHalftone HalftoneOf(int number) {
    return number == 1   ? GouraudHalftone::ErrorDiffusion
           : number == 2 ? GouraudHalftone::Dispersed
                         : GouraudHalftone::Clustered;
}

// The bit mask also works for negative coordinates: -1 & 7 is 7, so the pattern runs on without a
// break to the left of and above the brush origin.
bool IsDark(GouraudHalftone halftone, int grey, int x, int y) {
    const auto& matrix = halftone == GouraudHalftone::Dispersed ? BayerMatrix8 : ClusterMatrix8;
    return grey < matrix[static_cast<size_t>(y & 7)][static_cast<size_t>(x & 7)];
}

// The highest bit is the leftmost pixel: x = 10 is bit 0x20 of byte 1. Needs x >= 0, so callers
// clip first.
void PutBit(uint8_t* row, int x, bool dark) {
    const auto bit = static_cast<uint8_t>(0x80 >> x % 8);
    row[x / 8] = static_cast<uint8_t>(dark ? row[x / 8] | bit : row[x / 8] & ~bit);
}

/// Writes pixels of 8 bits and more; what 5 bits can't hold goes to the next pixel.
class PixelWriter {
public:
    explicit PixelWriter(int depth) : m_depth(depth) {}
    void Put(uint8_t* row, int x, const Colour& colour) {
        uint8_t* const pixel = row + static_cast<size_t>(x) * static_cast<size_t>(m_depth / 8);
        if (m_depth == 8) {
            pixel[0] = static_cast<uint8_t>(colour[0]);
        } else if (m_depth == 16) {
            // Five bits a channel, blue lowest. The carry makes the order of calls matter: pixels
            // have to come in sequence along a row or line.
            unsigned packed = 0;
            for (size_t i = 0; i < 3; ++i) {
                const int value = std::clamp(colour[i] + m_carry[i], 0, 255);
                packed |= static_cast<unsigned>(value >> 3) << 5 * i;
                // Level n counts as 8n + 7, but level 0 as 0, so that pure black and pure white
                // carry nothing. A value of 100 becomes level 12, which counts as 103, and hands
                // on -3.
                m_carry[i] = value > 7 ? value % 8 - 7 : value % 8;
            }
            pixel[0] = static_cast<uint8_t>(packed);
            pixel[1] = static_cast<uint8_t>(packed >> 8);
        } else {
            for (size_t i = 0; i < 3; ++i) pixel[i] = static_cast<uint8_t>(colour[i]);
        }
    }

private:
    int m_depth;
    Colour m_carry{};
};

/// Device pixels are logical units while it lives.
class PixelMapping {
public:
    explicit PixelMapping(DeviceContext& context) : m_context(context), m_old(context.GetMapping()) {
        context.SetMapping(Mapping());
    }
    // Restores the mapping on every way out. The object has to live until the last call that takes
    // coordinates, or these would be read as logical units again.
    ~PixelMapping() { m_context.SetMapping(m_old); }
    PixelMapping(const PixelMapping&) = delete;
    PixelMapping& operator=(const PixelMapping&) = delete;

private:
    DeviceContext& m_context;
    Mapping m_old;
};

/// Rows of a one-bit bitmap, changed in place, or in a copy where a clip region holds.
class MonoRows {
public:
    explicit MonoRows(DeviceContext& target) : m_target(target), m_bitmap(*target.GetCurrentBitmap()) {
        if (!target.GetClipRgn()) return;
        Result<BitmapPtr> row = DeviceBitmap::Create({.width = m_bitmap.Width(), .height = 1, .bitsPerPixel = 1});
        if (row) m_row.SelectBitmap(row.Value());
    }
    uint8_t* Open(int y) {
        if (!m_row.GetCurrentBitmap()) return m_bitmap.Row(y);
        uint8_t* const copy = m_row.GetCurrentBitmap()->Row(0);
        std::copy_n(m_bitmap.Row(y), m_bitmap.Stride(), copy);
        return copy;
    }
    // Only the columns from `left` up to, not including, `right` are copied back, and through the
    // context, so that the clip region applies. Without a scratch row the bits are already in
    // place.
    void Close(int y, int left, int right) {
        if (m_row.GetCurrentBitmap()) m_target.BitBlt(left, y, right - left, 1, &m_row, left, 0, kSrcCopy);
    }

private:
    DeviceContext& m_target;
    DeviceBitmap& m_bitmap;
    DeviceContext m_row;
};

/// One row of a triangle, ends included.
struct ShadedSpan {
    // left <= right when a writer gets it, but both may lie far outside the bitmap; the writers
    // clip.
    int64_t left, right;
    Colour leftColour, rightColour;
};

/// Receives the rows of a triangle from top to bottom.
class MonoSpans {
public:
    MonoSpans(DeviceContext& target, GouraudHalftone halftone, int64_t left, int64_t right)
        : m_rows(target), m_width(target.GetCurrentBitmap()->Width()), m_halftone(halftone),
          m_origin(target.GetBrushOrg()), m_left(std::max<int64_t>(left, 0)) {
        if (halftone != GouraudHalftone::ErrorDiffusion) return;
        // Leaves room for the neighbours of the outermost pixels: index 0 takes what goes to the
        // left of m_left, and the spare entries on the right take what goes past the last column.
        const auto columns = std::max<int64_t>(std::min<int64_t>(right, m_width) - m_left, 0) + 3;
        m_errors.assign(static_cast<size_t>(columns) + 1, 0);
        m_next = m_errors;
    }
    /// Rows above the bitmap only pass on their errors.
    void Draw(int y, const ShadedSpan& span) {
        const int start = GreyOf(span.leftColour);
        EvenSteps grey(start, GreyOf(span.rightColour), span.right - span.left);
        const auto left = static_cast<int>(std::max<int64_t>(span.left, 0));
        const auto end = static_cast<int>(std::min<int64_t>(span.right + 1, m_width));
        // Steps over the columns cut off on the left, so the blend doesn't depend on where the
        // bitmap begins.
        grey.Skip(left - span.left);
        uint8_t* const row = y >= 0 ? m_rows.Open(y) : nullptr;
        if (m_halftone != GouraudHalftone::ErrorDiffusion) {
            for (int x = left; x < end; ++x, grey.Next())
                PutBit(row, x, IsDark(m_halftone, static_cast<int>(grey.Value()), x - m_origin.x, y - m_origin.y));
            return m_rows.Close(y, left, end);
        }
        // What the row above left in m_next becomes the errors of this row, and the old buffer is
        // cleared for the row below. Rows therefore have to arrive one after the other, without
        // gaps.
        std::swap(m_errors, m_next);
        std::fill(m_next.begin(), m_next.end(), 0);
        // What was left over beside the span comes in with it.
        for (auto x = static_cast<int>(m_left); x < left && x < end; ++x) Diffuse(x, start);
        for (int x = left; x < end; ++x, grey.Next()) {
            const bool dark = Diffuse(x, static_cast<int>(grey.Value()));
            if (row) PutBit(row, x, dark);
        }
        if (row) m_rows.Close(y, left, end);
    }

private:
    // Chooses the dot for one pixel and hands on its error: 3, 5 and 1 sixteenths to the row
    // below, the remainder to the right. The caller may ignore the result where only the errors
    // matter.
    bool Diffuse(int x, int grey) {
        const auto at = static_cast<size_t>(x - m_left) + 1;
        const int value = m_errors[at] + grey;
        const bool dark = value <= 127;
        // Overshoot below 0 or above 255 is dropped, so errors can't pile up in solid black or
        // white.
        const int error = dark ? std::max(value, 0) : value >= 256 ? 0 : value - 255;
        const int after = error / 16, below = 5 * error / 16, before = 3 * error / 16;
        // The right neighbour takes what the divisions cut off, so the shares always add up. An
        // error of 100 splits into 18, 31 and 6 below and 45 to the right.
        m_errors[at + 1] += error - after - below - before;
        m_next[at - 1] += before;
        m_next[at] += below;
        m_next[at + 1] += after;
        return dark;
    }
    MonoRows m_rows;
    int m_width;
    GouraudHalftone m_halftone;
    IntPoint m_origin;
    int64_t m_left;
    std::vector<int> m_errors, m_next;  // a column more on the left
};

// Builds each row in a one-row scratch bitmap and copies it to the target. If that bitmap can't be
// made, a notice is given once and every row is skipped.
class ColourSpans {
public:
    /// The row that is copied has the target's colour table: copying changes no value.
    explicit ColourSpans(DeviceContext& target) : m_target(target) {
        const DeviceBitmap& bitmap = *target.GetCurrentBitmap();
        const auto palette = bitmap.Palette();
        Result<BitmapPtr> row = DeviceBitmap::Create({.width = bitmap.Width(),
                                                      .height = 1,
                                                      .bitsPerPixel = bitmap.BitsPerPixel(),
                                                      .palette = {palette.begin(), palette.end()}});
        if (row) m_row.SelectBitmap(row.Value());
        else Notice("A shaded area is missing on the sheet: " + row.Failure().text);
    }
    void Draw(int y, const ShadedSpan& span) {
        const BitmapPtr& scratch = m_row.GetCurrentBitmap();
        if (!scratch) return;
        const int width = scratch->Width(), depth = scratch->BitsPerPixel();
        const auto left = static_cast<int>(std::max<int64_t>(span.left, 0));
        const auto end = static_cast<int>(std::min<int64_t>(span.right + 1, width));
        if (left >= end) return;
        const auto bytes = static_cast<size_t>(depth / 8);
        uint8_t* const row = scratch->Row(0);
        PixelWriter writer(depth);
        if ((y - m_target.GetBrushOrg().y) % 2 == 0) {  // in turn, so that what is carried on doesn't drift to one side
            ColourSteps colour(span.rightColour, span.leftColour, span.right - span.left);
            // Walking from the right, the columns beyond the bitmap come first. A span from 10 to
            // 20 in a width of 16 has end = 16 and skips 5 steps, so column 15 gets its own
            // colour.
            colour.Skip(span.right + 1 - end);
            for (int x = end - 1; x >= left; --x, colour.Next()) writer.Put(row, x, colour.Value());
        } else {
            ColourSteps colour(span.leftColour, span.rightColour, span.right - span.left);
            colour.Skip(left - span.left);
            for (int x = left; x < end; ++x, colour.Next()) writer.Put(row, x, colour.Value());
        }
        int first = left, last = end;
        if (depth >= 24) {  // a pixel more at both ends closes the seams between triangles
            if (left > 0)
                std::copy_n(row + bytes * static_cast<size_t>(left), bytes, row + bytes * static_cast<size_t>(--first));
            if (end < width)
                std::copy_n(row + bytes * static_cast<size_t>(end - 1), bytes,
                            row + bytes * static_cast<size_t>(last++));
        }
        // The scratch row still holds pixels of earlier rows outside this range, so no more than
        // the range may be copied.
        m_target.BitBlt(first, y, last - first, 1, &m_row, first, 0, kSrcCopy);
    }

private:
    DeviceContext& m_target;
    DeviceContext m_row;
};

/// An edge of the triangle, row by row.
struct Edge {
    EvenSteps x;
    ColourSteps colour;
    // `row` must not lie above `from`, since Skip ignores negative counts. Position and colour use
    // the same number of rows and so stay in step.
    Edge(const GouraudVertex& from, const GouraudVertex& to, int64_t row) {
        const int64_t rows = int64_t{to.point.y} - from.point.y;
        x = EvenSteps(from.point.x, to.point.x, rows);
        colour = ColourSteps(from.colour, to.colour, rows);
        x.Skip(row - from.point.y);
        colour.Skip(row - from.point.y);
    }
    void Next() {
        x.Next();
        colour.Next();
    }
};

// Expects the vertices sorted from top to bottom. One edge runs the full height from v[0] to v[2],
// the other follows the two shorter sides by way of v[1]; each row is the span between them. Rows
// outside top to height - 1 are never visited.
template <class Spans>
void DrawRows(const std::array<GouraudVertex, 3>& v, int top, int height, Spans&& spans) {
    const int first = std::max(v[0].point.y, top), last = std::min(v[2].point.y, height - 1);
    if (first > last) return;
    Edge whole(v[0], v[2], first);
    const bool upper = first < v[1].point.y;
    Edge part(v[upper ? 0 : 1], v[upper ? 1 : 2], first);
    for (int y = first; y <= last; ++y, whole.Next(), part.Next()) {
        // The second side starts afresh on the row of the middle corner, so that row ends exactly
        // in v[1]. If drawing begins below it, the edge made before the loop is already this side.
        if (y == v[1].point.y) part = Edge(v[1], v[2], y);
        ShadedSpan span{whole.x.Value(), part.x.Value(), whole.colour.Value(), part.colour.Value()};
        // The middle corner may lie on either side of the long edge. The colours have to change
        // places together with the ends.
        if (span.left > span.right) {
            std::swap(span.left, span.right);
            std::swap(span.leftColour, span.rightColour);
        }
        spans.Draw(y, span);
    }
}

IntPoint PixelOf(const DeviceContext& target, const PlotVertex& vertex) {
    return target.LPtoDP(IntPoint{RoundToInt(vertex.x), RoundToInt(vertex.y)});
}

// 0 stands for no target or no bitmap; the Draw methods return on it before they touch either.
int DepthOf(const DeviceContext* target) {
    return target && target->GetCurrentBitmap() ? target->GetCurrentBitmap()->BitsPerPixel() : 0;
}

}  // namespace

void CGouraudTriangle::SetTarget(DeviceContext& target, int halftone) {
    m_target = &target;
    m_halftone = HalftoneOf(halftone);
}

void CGouraudTriangle::SetVertices(std::span<const PlotVertex, 3> vertices) {
    // Positions are fixed here with the mapping of this moment; a later change of mapping doesn't
    // move them.
    if (!m_target) return;
    for (size_t i = 0; i < 3; ++i)
        m_vertices[i] = {PixelOf(*m_target, vertices[i]), ForDepth(vertices[i].colour, DepthOf(m_target))};
}

void CGouraudTriangle::SetDeviceVertices(std::span<const ColorRef, 3> colours, std::span<const IntPoint, 3> points) {
    for (size_t i = 0; i < 3; ++i) m_vertices[i] = {points[i], ForDepth(colours[i], DepthOf(m_target))};
}

void CGouraudTriangle::Draw() {
    const int depth = DepthOf(m_target);
    if (depth == 0 || depth == 4) return;
    // Sorts a copy, so the stored vertices keep their order for the next Draw.
    auto vertices = m_vertices;
    std::stable_sort(vertices.begin(), vertices.end(),
                     [](const GouraudVertex& a, const GouraudVertex& b) { return a.point.y < b.point.y; });
    DeviceBitmap& bitmap = *m_target->GetCurrentBitmap();
    const PixelMapping pixels(*m_target);
    if (depth == 1) {
        const auto [left, right] = std::minmax({vertices[0].point.x, vertices[1].point.x, vertices[2].point.x});
        // Error diffusion starts up to kDiffusionReach rows above the bitmap, so its first row
        // receives the errors of the part above. The matrices need only the position, so they
        // start at row 0.
        const int top = m_halftone == GouraudHalftone::ErrorDiffusion ? -kDiffusionReach : 0;
        return DrawRows(vertices, top, bitmap.Height(), MonoSpans(*m_target, m_halftone, left, right));
    }
    DrawRows(vertices, 0, bitmap.Height(), ColourSpans(*m_target));
}

void CGouraudLine::SetTarget(DeviceContext& target, int halftone) {
    m_target = &target;
    m_halftone = HalftoneOf(halftone);
}

void CGouraudLine::SetVertices(std::span<const PlotVertex, 2> vertices) {
    if (!m_target) return;
    for (size_t i = 0; i < 2; ++i)
        m_vertices[i] = {PixelOf(*m_target, vertices[i]), ForDepth(vertices[i].colour, DepthOf(m_target))};
}

void CGouraudLine::Draw() {
    const int depth = DepthOf(m_target);
    if (depth == 0 || depth == 4) return;
    DeviceBitmap& bitmap = *m_target->GetCurrentBitmap();
    const IntPoint a = m_vertices[0].point, b = m_vertices[1].point;
    const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y, length = std::max(std::abs(dx), std::abs(dy));
    // Along the longer axis the pixels outside the bitmap are left out by arithmetic.
    const bool level = std::abs(dx) >= std::abs(dy);
    const int64_t start = level ? a.x : a.y, size = level ? bitmap.Width() : bitmap.Height();
    const bool forward = (level ? dx : dy) >= 0;
    // Step i lies at start + i or start - i. From x = -5 to 20 in a width of 10, steps 5 to 14
    // remain, columns 0 to 9; from 12 to -3, steps 3 to 12, columns 9 to 0.
    const int64_t from = std::max<int64_t>(forward ? -start : start - size + 1, 0);
    const int64_t to = std::min(length, forward ? size - start : start + 1);
    // Also ends here when both points coincide: length is 0, and with the end point left open
    // there is no pixel.
    if (from >= to) return;
    EvenSteps x(a.x, b.x, length, EvenSteps::Up), y(a.y, b.y, length, EvenSteps::Up);
    ColourSteps colour(m_vertices[0].colour, m_vertices[1].colour, length);
    EvenSteps grey(GreyOf(m_vertices[0].colour), GreyOf(m_vertices[1].colour), length);
    x.Skip(from), y.Skip(from), colour.Skip(from);
    int sum = 0;
    // Replays the dots of the skipped pixels to get the sum the full line would have here. Too
    // long a way is jumped instead, and the sum starts at 0.
    if (m_halftone == GouraudHalftone::ErrorDiffusion && from <= kDiffusionReach) {
        for (int64_t i = 0; i < from; ++i, grey.Next()) {
            sum += static_cast<int>(grey.Value());
            if (sum >= 128) sum -= 255;
        }
    } else {
        grey.Skip(from);
    }

    const PixelMapping pixels(*m_target);
    const IntPoint origin = m_target->GetBrushOrg();
    PixelWriter writer(depth);
    for (int64_t i = from; i < to; ++i, x.Next(), y.Next(), colour.Next(), grey.Next()) {
        // Only the longer axis was cut by arithmetic; the other one can still leave the bitmap on
        // the way.
        if (x.Value() < 0 || x.Value() >= bitmap.Width() || y.Value() < 0 || y.Value() >= bitmap.Height()) continue;
        const auto px = static_cast<int>(x.Value()), py = static_cast<int>(y.Value());
        uint8_t* const row = bitmap.Row(py);
        const bool visible = m_target->PtVisible(px, py);
        if (depth != 1) {
            if (visible) writer.Put(row, px, colour.Value());
        } else if (m_halftone == GouraudHalftone::ErrorDiffusion) {
            // The sum moves on for clipped pixels too, so the clip region doesn't shift the dots.
            // A steady grey of 100 gives sums of 100 (dark), 200 (light, leaves -55), 45 (dark)
            // and 145 (light).
            sum += static_cast<int>(grey.Value());
            const bool dark = sum < 128;
            if (visible) PutBit(row, px, dark);
            if (!dark) sum -= 255;
        } else if (visible) {
            PutBit(row, px, IsDark(m_halftone, static_cast<int>(grey.Value()), px - origin.x, py - origin.y));
        }
    }
}
