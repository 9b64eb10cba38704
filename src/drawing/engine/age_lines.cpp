/*
 * Draws the lines of a path one pixel wide with the painter's pattern. DoDrawPath has DrawSegments
 * walk the path, once or once per strip, and DrawLineSegment hands level and upright lines
 * straight to the painter. Slanted lines are clipped against each visible rectangle and stepped
 * along their longer axis with whole numbers only. Clipping picks a range of steps and leaves the
 * end points alone, so the parts of a line seen through different rectangles or strips fit
 * together exactly.
 */
#include "drawing/engine/age_lines.h"

namespace {

/// Farther pixels are moved here, so that the products of the stepper fit 64 bits.
constexpr int32_t kFarthestPixel = 1 << 29;

// Needs a positive b. Division cuts toward zero, which already rounds negative quotients up: 7 / 2
// gives 4, -7 / 2 gives -3.
int64_t CeilQuotient(int64_t a, int64_t b) { return a > 0 ? (a + b - 1) / b : -(-a / b); }

/// The steps of a line. After k steps along the major axis the minor coordinate has moved
/// (2 k minor + major - downward) / (2 major) pixels, rounded down.
struct Steps {
    // `minor` must not be 0, as FirstWith divides by it, and is at most `major`.
    int64_t major, minor;
    int64_t first, last;  // the visible steps [first, last)
    int64_t bias;

    // The first step at which the minor coordinate has moved by `minorSteps`, found by solving the
    // formula above for k. With major 10, minor 3 and bias 9, one pixel is reached at 11 / 6
    // rounded up, step 2: (12 + 9) / 20 = 1, while step 1 gives 15 / 20 = 0.
    int64_t FirstWith(int64_t minorSteps) const {
        return CeilQuotient(2 * major * minorSteps - bias, 2 * minor);
    }
};

/// Limits the steps to those whose coordinate start + direction * step lies in [low, high).
void LimitMajor(Steps& steps, int64_t start, int direction, int64_t low, int64_t high) {
    // From 5 downward with [0, 4) the steps 2 to 5 remain, the coordinates 3 to 0. The limit
    // `major` leaves out the line's end pixel. This sets both ends of the range, so it has to run
    // before LimitMinor, which only narrows it.
    steps.first = std::max<int64_t>(0, direction > 0 ? low - start : start - high + 1);
    steps.last = std::min(steps.major, direction > 0 ? high - start : start - low + 1);
}

void LimitMinor(Steps& steps, int64_t start, int direction, int64_t low, int64_t high) {
    const int64_t nearest = direction > 0 ? low - start : start - high + 1;
    const int64_t beyond = direction > 0 ? high - start : start - low + 1;
    if (nearest > 0) steps.first = std::max(steps.first, steps.FirstWith(nearest));
    // The step that first reaches the far side is the exclusive end. A line that starts beyond
    // that side and moves away gets an empty range.
    steps.last = beyond <= 0 ? 0 : std::min(steps.last, steps.FirstWith(beyond));
}

/// Sets the pixels of a mostly upright line, one per row.
void StepRows(const AgePainter& painter, const Steps& steps, int32_t y, int32_t x, int dy, int dx, int64_t rest) {
    // Nothing is checked against the bitmap from here on: the caller must have limited the steps
    // to visible pixels. `rest` is the remainder of the formula for the first step, from 0 to
    // below 2 * major.
    const AgeBitmap& bitmap = painter.Bitmap();
    const auto& tile = painter.Masks().flip;
    const ptrdiff_t rowStep = dy > 0 ? bitmap.rowStep : -bitmap.rowStep;
    const int64_t add = 2 * steps.minor, full = 2 * steps.major;
    uint8_t* row = bitmap.Row(y);
    x -= bitmap.left;
    for (int64_t left = steps.last - steps.first; left > 0; --left) {
        const int32_t byte = x >> 3;
        // The highest bit is the leftmost pixel: column 10 is bit 0x20 of byte 1. A pattern row
        // repeats every 32 pixels, its lowest byte leftmost; the pixel takes the pattern's bit,
        // whether set or clear.
        const unsigned bit = 0x80u >> (x & 7), pattern = tile[y & 31] >> (byte & 3) * 8;
        row[byte] = static_cast<uint8_t>((row[byte] & ~bit) | (pattern & bit));
        row += rowStep;
        y += dy;
        rest += add;
        // `add` is at most `full`, so one subtraction per row brings `rest` back below it.
        const bool turn = rest >= full;
        rest -= turn ? full : 0;
        x += turn ? dx : 0;
    }
}

/// Sets the pixels of a mostly level line, one run per row.
void StepRuns(const AgePainter& painter, const Steps& steps, int32_t y, int32_t x, int dy, int dx, int64_t rest) {
    // Works out how many columns pass before the row changes instead of testing each one. `rest`
    // is the same remainder as in StepRows, and the steps must be limited beforehand here too.
    const AgeBitmap& bitmap = painter.Bitmap();
    const auto& tile = painter.Masks().flip;
    const ptrdiff_t rowStep = dy > 0 ? bitmap.rowStep : -bitmap.rowStep;
    const int64_t add = 2 * steps.minor, full = 2 * steps.major;
    const int32_t rowBytes = bitmap.RowBytes();
    // The run that begins with `rest` ends after (full - rest) / add steps, rounded up.
    const int64_t whole = full / add;
    int64_t run = (full - rest + add - 1) / add;
    rest += run * add - full;  // below `add`: what the next run begins with
    uint8_t* row = bitmap.Row(y);
    x -= bitmap.left;
    for (int64_t left = steps.last - steps.first;;) {
        const auto length = static_cast<int32_t>(std::min(run, left));
        // A run to the left ends at its smallest column, but is written from left to right all the
        // same.
        const int32_t x0 = dx > 0 ? x : x - length + 1;
        if (length < 8) {  // the usual run touches one or two bytes
            const int32_t byte = x0 >> 3;
            // Builds 16 bits, the first byte in the upper half. Three pixels from bit 6 on give
            // 0xE000 >> 6 = 0x0380: two pixels in this byte and one in the next.
            const unsigned mask = (0xFF00u >> length & 0xFF) << 8 >> (x0 & 7);
            const unsigned pattern = tile[y & 31] >> (byte & 3) * 8;
            row[byte] = static_cast<uint8_t>((row[byte] & ~(mask >> 8)) | (pattern & mask >> 8));
            // The next byte is touched only if the run reaches it; after the last byte of a row it
            // would belong to something else.
            if ((mask & 0xFF) != 0) {
                const unsigned next = tile[y & 31] >> ((byte + 1) & 3) * 8;
                row[byte + 1] = static_cast<uint8_t>((row[byte + 1] & ~(mask & 0xFF)) | (next & mask & 0xFF));
            }
        } else {
            ShortSpanRop2(row, rowBytes, x0, x0 + length, 0, tile[y & 31]);
        }
        left -= length;
        // Leaves before the row moves on, so `row` isn't taken beyond the last visible one.
        if (left <= 0) return;
        x += dx > 0 ? length : -length;
        row += rowStep;
        y += dy;
        // rest + run * add >= full, with run as small as possible
        run = whole;
        // As `rest` is below `add`, a run has `whole` or `whole` + 1 pixels. With major 10, minor
        // 3 and bias 9 the runs are 2, 4, 3 and, cut short by `left`, 1.
        if (rest + whole * add < full) ++run;
        rest += run * add - full;
    }
}

}  // namespace

void ClipLineToRect(const AgePainter& painter, const AgeRect& rect, AgePixel from, AgePixel to) {
    const int64_t dy = int64_t{to.y} - from.y, dx = int64_t{to.x} - from.x;
    const int stepY = dy < 0 ? -1 : 1, stepX = dx < 0 ? -1 : 1;
    const int64_t height = std::abs(dy), width = std::abs(dx);
    const bool level = height < width;
    Steps steps{};
    steps.major = level ? width : height;
    steps.minor = level ? height : width;
    // Level and upright lines and single points are drawn by DrawLineSegment itself; the divisions
    // by `minor` couldn't deal with them.
    if (steps.minor == 0) return;
    // Decides exact halves in favour of the smaller coordinate, whichever way the line runs. With
    // major 4 and minor 2, step 1 gives 7 / 8 = 0 going up in the coordinate and 8 / 8 = 1 going
    // down.
    steps.bias = steps.major - ((level ? dy : dx) > 0 ? 1 : 0);
    if (level) {
        LimitMajor(steps, from.x, stepX, rect.left, rect.right);
        // If both ends lie within the limits, so does everything between, and the divisions are
        // saved.
        if (std::min(from.y, to.y) < rect.top || std::max(from.y, to.y) >= rect.bottom)
            LimitMinor(steps, from.y, stepY, rect.top, rect.bottom);
    } else {
        LimitMajor(steps, from.y, stepY, rect.top, rect.bottom);
        if (std::min(from.x, to.x) < rect.left || std::max(from.x, to.x) >= rect.right)
            LimitMinor(steps, from.x, stepX, rect.left, rect.right);
    }
    if (steps.first >= steps.last) return;
    int64_t moved = 0, rest = steps.bias;
    if (steps.first > 0) {
        // Jumps over the hidden steps at once. With major 10, minor 3 and bias 9, four steps give
        // 33: one pixel moved, and 13 remain.
        rest += 2 * steps.minor * steps.first;
        moved = rest / (2 * steps.major);
        rest -= moved * 2 * steps.major;
    }
    const int64_t alongY = level ? moved : steps.first, alongX = level ? steps.first : moved;
    const auto y = static_cast<int32_t>(from.y + stepY * alongY), x = static_cast<int32_t>(from.x + stepX * alongX);
    if (level) StepRuns(painter, steps, y, x, stepY, stepX, rest);
    else StepRows(painter, steps, y, x, stepY, stepX, rest);
}

void DrawLineSegment(const AgePainter& painter, AgePixel from, AgePixel to) {
    for (int32_t* v : {&from.y, &from.x, &to.y, &to.x}) *v = std::clamp(*v, -kFarthestPixel, kFarthestPixel);
    if (from.x == to.x) {
        const int32_t top = std::min(from.y, to.y);
        // The lower end is left out, whichever way the line runs: rows 3 to 7 fill 3 to 6. A line
        // without length still sets its one pixel.
        return painter.Fill({top, from.x, std::max(top + 1, std::max(from.y, to.y)), from.x + 1});
    }
    if (from.y == to.y) return painter.Span(from.y, std::min(from.x, to.x), std::max(from.x, to.x));
    const AgeRect& bounds = painter.Bounds();
    if (std::max(from.y, to.y) < bounds.top || std::min(from.y, to.y) >= bounds.bottom ||
        std::max(from.x, to.x) < bounds.left || std::min(from.x, to.x) >= bounds.right)
        return;
    if (painter.Region() == nullptr) return ClipLineToRect(painter, bounds, from, to);
    // Each rectangle steps the line from its true start, so no offset appears where two of them
    // touch.
    for (const AgeRect& rect : painter.Region()->rects) {
        const AgeRect open = IntersectRects(rect, bounds);
        if (!open.Empty()) ClipLineToRect(painter, open, from, to);
    }
}

namespace {

/// Magnitudes are rounded up.
AgePixel RoundedPixel(AgePoint p) {
    const auto round = [](AgeFixed v) { return v < 0 ? -AgeCeilPixel(-v) : AgeCeilPixel(v); };
    // The row comes first in AgePixel.
    return {round(p.y), round(p.x)};
}

AgeResult DrawSegments(AgePathView path, const AgePainter& painter) {
    AgePathReader reader(path, "DoDrawPath");
    AgePixel current, start;
    bool newFigure = true;
    while (reader.Next()) {
        switch (reader.Command()) {
            case AgeMoveTo:
                current = RoundedPixel(reader.Point());
                // Only the first MoveTo of a figure sets where closing leads; a later one just
                // moves on without drawing.
                if (newFigure) start = current;
                newFigure = false;
                break;
            case AgeLineTo: {
                const AgePixel next = RoundedPixel(reader.Point());
                DrawLineSegment(painter, current, next);
                current = next;
                break;
            }
            case AgeCloseFigure:
                DrawLineSegment(painter, current, start);
                // A line that follows without a MoveTo goes on from the figure's start.
                current = start;
                [[fallthrough]];
            default: newFigure = true;
        }
    }
    return reader.Result();
}

/// Many tall lines, as hatches have them, are drawn strip by strip: each strip stays in the cache until it is done.
constexpr int32_t kStripRows = 256;
bool DrawsFasterInStrips(AgePathView path, const AgeRect& bounds) {
    constexpr size_t kManyWords = 600;
    if (path.size() < kManyWords || bounds.bottom - bounds.top < 4 * kStripRows) return false;
    // Some segments tell what the others are like.
    AgePathReader reader(path.first(kManyWords), "DoDrawPath");
    int64_t height = 0, count = 0;
    AgePoint current;
    // At three words each, 199 commands and the first word take 598 words, so the reader doesn't
    // run into the cut at 600. Any command other than a line or a move ends the sample.
    for (size_t i = 0; i < kManyWords / 3 - 1 && reader.Next() && reader.Command() <= AgeMoveTo; ++i) {
        if (reader.Command() == AgeLineTo) {
            // Limited to the height of the bounds, so that a few very long lines don't outweigh
            // the others.
            height += std::min<int64_t>(std::abs(reader.Point().y - current.y) >> kAgeFractionBits,
                                        bounds.bottom - bounds.top);
            ++count;
        }
        current = reader.Point();
    }
    // Asking for 50 lines first also keeps the division from meeting a zero count.
    return count >= 50 && height / count > kStripRows;
}

}  // namespace

AgeResult DoDrawPath(AgePathView path, const AgePainter& painter) {
    const AgeRect& bounds = painter.Bounds();
    if (!DrawsFasterInStrips(path, bounds)) return DrawSegments(path, painter);
    AgeRect strip = bounds;
    AgeResult result = AGE_SUCCESS;
    for (; strip.top < bounds.bottom && result == AGE_SUCCESS; strip.top = strip.bottom) {
        // The last strip takes what is left: 1,100 rows make four strips of 256 and one of 76.
        strip.bottom = std::min(strip.top + kStripRows, bounds.bottom);
        // The whole path is read again for each strip, and the first failure ends the drawing.
        result = DrawSegments(path, painter.Within(strip));
    }
    return result;
}
