/*
 * Turns a path into one made of straight lines: DoFlattenPath reads the commands in order,
 * transforms their points and appends the outcome to the caller's path. Arcs go through
 * FlattenEllipse, which turns the start point around the centre or, for a full turn with unequal
 * radii, samples the ellipse's equation. Curves are halved until their chords are close enough.
 * Points are transformed before curves are split, so tolerances hold in device units whatever the
 * scale. Coordinates and angles in radians are integers that count 1/8192, and the helpers keep no
 * state between calls.
 */
#include "drawing/engine/age_flatten.h"

#include <numbers>

namespace {

/// Arcs with a given angle step end here, however small the step.
constexpr AgeFixed kMostArcPoints = 65536;
/// Arcs that go round and round add nothing after some turns; pairs of turns are left out.
constexpr AgeFixed kTwoTurns = 2 * kAgeFullTurn;
/// Curves are halved no deeper: at most 65,536 pieces.
constexpr int kDeepestSplit = 16;
// Half of pi in the same unit as the angles: 1.570796 * 8192 = 12867.96, cut to a whole number.
constexpr AgeFixed kQuarterTurn = 12867;

/// A length times a factor.
AgeFixed Product(AgeFixed factor, AgeFixed length) {
    AgeFixed product;
    // Once the product overflows only its sign counts, and equal signs mean a positive one. A zero
    // factor can't get here, so the comparison needs no case for it.
    if (__builtin_mul_overflow(factor, length, &product))
        return (factor < 0) == (length < 0) ? 2 * kAgeFarthest : -2 * kAgeFarthest;
    // The limit leaves room for Transform to add two products and an offset before it clamps the
    // sum.
    return std::clamp(product >> kAgeFactorBits, -2 * kAgeFarthest, 2 * kAgeFarthest);
}

// The offset is clamped before the sum and the sum again after it, so that neither a huge offset
// nor huge products can overflow on the way.
AgePoint Transform(const AgeTransform& t, AgeFixed x, AgeFixed y) {
    return {ClampToDevice(ClampToDevice(t.m20) + Product(t.m10, y) + Product(t.m00, x)),
            ClampToDevice(ClampToDevice(t.m21) + Product(t.m11, y) + Product(t.m01, x))};
}

void AppendPoint(AgePath& path, AgeFixed command, AgePoint point) {
    const AgeFixed words[] = {command, point.x, point.y};
    path.insert(path.end(), std::begin(words), std::end(words));
}

// Floating point, in pixels: up to sixteen halvings in a row would lose too much in whole units.
struct CurvePoint {
    double x, y;
};
CurvePoint Middle(CurvePoint a, CurvePoint b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

// Squared distance of q from the line through p0 and p3, which saves a square root. For p0 (0, 0),
// p3 (4, 0) and q (1, 2) the cross product is -8, and 64 / 16 = 4, the square of 2. A chord of
// almost no length gives no direction and would divide by about zero, so the distance from p0 is
// taken instead.
double ChordDistanceSquared(CurvePoint q, CurvePoint p0, CurvePoint p3) {
    const double dx = p3.x - p0.x, dy = p3.y - p0.y, qx = q.x - p0.x, qy = q.y - p0.y;
    if (std::abs(dx) <= 0.001 && std::abs(dy) <= 0.001) return qx * qx + qy * qy;
    const double cross = dy * qx - dx * qy;
    return cross * cross / (dx * dx + dy * dy);
}

// Appends the end of each piece only: p0 must already be the last point of `out`. A piece counts
// as straight when both control points are near its chord; `depth` falls by one per halving and
// ends the recursion for curves that don't get there.
void FlattenCurveSegment(CurvePoint p0, CurvePoint p1, CurvePoint p2, CurvePoint p3, double squaredTolerance,
                         int depth, AgePath& out) {
    if (depth == 0 || (ChordDistanceSquared(p1, p0, p3) <= squaredTolerance &&
                       ChordDistanceSquared(p2, p0, p3) <= squaredTolerance)) {
        return AppendPoint(out, AgeLineTo, {static_cast<AgeFixed>(p3.x * 8192), static_cast<AgeFixed>(p3.y * 8192)});
    }
    // Repeated midpoints cut the curve at its middle parameter. With 0, 0, 8, 8 in one axis, a, b,
    // c are 0, 4, 8, then d and e are 2 and 6, and the cut lies at 4.
    const CurvePoint a = Middle(p0, p1), b = Middle(p1, p2), c = Middle(p2, p3);
    const CurvePoint d = Middle(a, b), e = Middle(b, c), middle = Middle(d, e);
    // The first half has to come first: its last point is where the second half begins.
    FlattenCurveSegment(p0, a, d, middle, squaredTolerance, depth - 1, out);
    FlattenCurveSegment(middle, e, c, p3, squaredTolerance, depth - 1, out);
}

/// How far the ellipse leaves the chord between the angles e and f.
AgeFixed EllipseChordError(AgeFixed radiusX, AgeFixed radiusY, AgeFixed e, AgeFixed f) {
    const double rx = static_cast<double>(radiusX) / 8192, ry = static_cast<double>(radiusY) / 8192;
    const double a = static_cast<double>(e) / 8192, b = static_cast<double>(f) / 8192, m = (a + b) / 2;
    const double x0 = rx * std::cos(a), y0 = ry * std::sin(a);
    const double dx = rx * std::cos(b) - x0, dy = ry * std::sin(b) - y0, length = std::sqrt(dx * dx + dy * dy);
    if (length == 0) return 0;
    // The cross product divided by the chord's length is the distance of the ellipse's point at
    // the middle angle. A quarter of a circle with radius 100 gives 29.3 pixels.
    const double cross = dx * (ry * std::sin(m) - y0) - dy * (rx * std::cos(m) - x0);
    return static_cast<AgeFixed>(std::abs(cross) / length * 8192);
}

// A box given in reverse makes a radius negative, and the sign then tells the direction.
// FlattenEllipse lets no zero radius through.
struct Ellipse {
    AgeFixed cx, cy, rx, ry, dx, dy;  // centre, signed radii, start point from the centre
    /// Sines with 13 fraction bits would make the outline of a large ellipse uneven, by pixels on a wide sheet.
    bool Large() const { return std::max(std::abs(rx), std::abs(ry)) > kAgeLongSide * kAgeOne; }
};

/// The start point, turned by an angle in radians.
AgePoint ExactCirclePoint(const Ellipse& e, double angle) {
    // A positive angle leads from the right of the centre to smaller y: the offset (10, 0) becomes
    // (0, -10) after a quarter turn.
    const double sine = std::sin(angle), cosine = std::cos(angle);
    const auto dx = static_cast<double>(e.dx), dy = static_cast<double>(e.dy);
    return {e.cx + std::llround(dy * sine + dx * cosine), e.cy + std::llround(dy * cosine - dx * sine)};
}

// Turns the start point in steps. Each point is computed from the start and not from its
// predecessor, so rounding errors don't add up.
std::vector<AgePoint> CirclePoints(const AgeArc& arc, const Ellipse& e, AgeFixed maximumSteps) {
    AgeFixed sweep = arc.sweep, count, step;
    // One reversed axis turns the direction, two cancel each other. A sweep of exactly one
    // positive turn keeps its sign.
    if (sweep != kAgeFullTurn) sweep *= (e.rx < 0 ? -1 : 1) * (e.ry < 0 ? -1 : 1);
    // Keeps the end angle and the direction: nine turns become 9 % 2 + 2 = 3.
    if (std::abs(sweep) > 2 * kTwoTurns) sweep = sweep % kTwoTurns + (sweep < 0 ? -kTwoTurns : kTwoTurns);
    if (arc.angleStep != 0) {
        const AgeFixed given = std::abs(arc.angleStep);
        // Rounded down, so the last piece takes up the rest: a sweep of 100 with steps of 30 gives
        // the angles 30, 60 and 100. A step larger than the sweep gives 0, and then only the start
        // and the end are written.
        count = std::abs(sweep) / given;
        step = sweep > 0 ? given : -given;
        if (count > kMostArcPoints) {
            count = kMostArcPoints;
            step = sweep / count;
        }
    } else {
        const bool small = 2 * std::abs(sweep) < kAgePi;
        count = small ? 1 : 4;
        step = small ? sweep : sweep / 4;
        // A chord over `step` misses a circle by 2 r sin²(step / 4). The count is doubled after it
        // was measured, so the result is one halving finer than the tolerance asks. For a full
        // turn with radius 100 and a tolerance of one pixel, 4, 8, 16 and 32 pieces miss by 29.3,
        // 7.6, 1.9 and 0.5 pixels, and 64 are used.
        for (;;) {
            const AgeFixed half = AgeSin(sweep / (4 * count));
            const AgeFixed error = FixedProduct(FixedProduct(half, half), std::abs(e.rx));
            count *= 2;
            step /= 2;
            if (2 * error <= arc.tolerance || count >= maximumSteps) break;
        }
    }
    std::vector<AgePoint> points;
    points.reserve(static_cast<size_t>(count) + 1);
    points.push_back(arc.start);
    if (e.Large()) {
        // The whole number for a full turn is slightly off; times a large radius that would leave
        // a gap, so the exact turn is taken.
        const double turn = std::abs(sweep) == kAgeFullTurn ? std::copysign(2 * std::numbers::pi, sweep)
                                                            : static_cast<double>(sweep) / 8192;
        // A given step stays; the others are all alike.
        const double each = arc.angleStep != 0 ? static_cast<double>(step) / 8192 : turn / static_cast<double>(count);
        for (AgeFixed k = 1; k < count; ++k) points.push_back(ExactCirclePoint(e, static_cast<double>(k) * each));
        points.push_back(ExactCirclePoint(e, turn));
        return points;
    }
    const auto add = [&](AgeFixed angle) {
        const AgeFixed sine = AgeSin(angle), cosine = AgeCos(angle);
        points.push_back({FixedProduct(e.dy, sine) + FixedProduct(e.dx, cosine) + e.cx,
                          FixedProduct(e.dy, cosine) - FixedProduct(e.dx, sine) + e.cy});
    };
    for (AgeFixed k = 1; k < count; ++k) add(k * step);
    // The end takes the sweep itself, since multiples of a rounded step may miss it.
    add(sweep);
    return points;
}

// Turning the start point would give a circle, so the points come from the ellipse's equation, the
// first one included.
std::vector<AgePoint> FullEllipsePoints(const AgeArc& arc, const Ellipse& e) {
    const auto angleOf = [](double y, double x) { return static_cast<AgeFixed>(std::atan2(y, x) * 8192); };
    const AgeFixed turn = arc.sweep == kAgeFullTurn ? arc.sweep : arc.sweep * (e.ry < 0 ? -1 : 1);
    AgeFixed from = angleOf(static_cast<double>(e.dy), static_cast<double>(e.dx)), to = from + turn;
    if (arc.sweep < 0) std::swap(from, to);
    // From the angle of a point to the angle that the ellipse's equation takes.
    const auto parameter = [&](AgeFixed angle) {
        const double a = static_cast<double>(angle) / 8192;
        // With radii 2 and 1 a point seen at 45 degrees has the parameter 63.4 degrees: (2 cos,
        // sin) is then (0.89, 0.89).
        return angleOf(std::sin(a) / static_cast<double>(e.ry), std::cos(a) / static_cast<double>(e.rx));
    };
    const AgeFixed first = parameter(from);
    AgeFixed last = parameter(to);
    // Brings `last` to less than one turn above `first`. Both ends of a full ellipse have nearly
    // the same angle, so without the next line the sweep could be close to zero.
    last -= kAgeFullTurn * static_cast<AgeFixed>(std::floor(static_cast<double>(last - first) / kAgeFullTurn));
    if (std::abs(last - first) < kAgeEpsilon) last += kAgeFullTurn;
    const AgeFixed sweep = last - first;

    AgeFixed count = 1024;
    if (std::abs(arc.angleStep) < kAgeEpsilon) {
        for (AgeFixed v = 1; v <= 512; v *= 2) {
            const AgeFixed step = sweep / v;
            // Wide pieces are passed over: the chord of a whole turn has next to no length, and
            // its error would tell nothing.
            if (std::abs(step) > kQuarterTurn || step == 0) continue;
            // The quadrants mirror each other.
            const AgeFixed tested = sweep > kQuarterTurn ? std::min(v, kQuarterTurn / std::abs(step) + 1) : v;
            bool fine = true;
            for (AgeFixed k = 0; k < tested && fine; ++k)
                fine = EllipseChordError(std::abs(e.rx), std::abs(e.ry), first + k * step, first + (k + 1) * step) <=
                       arc.tolerance;
            if (!fine) continue;
            count = v;
            break;
        }
    } else {
        const double steps = std::abs(static_cast<double>(sweep) / static_cast<double>(arc.angleStep));
        // The small allowance keeps a quotient such as 36.0005 from being rounded up to 37 pieces.
        count = std::clamp<AgeFixed>(static_cast<AgeFixed>(std::ceil(steps - 8.0 / 8192)), 1, 1024);
    }
    std::vector<AgePoint> points;
    points.reserve(static_cast<size_t>(count) + 1);
    for (AgeFixed k = 0; k <= count; ++k) {
        // Multiplying before dividing spreads the rounding evenly and makes the last angle exactly
        // first + sweep.
        const AgeFixed angle = first + k * sweep / count;  // ends where it began
        if (e.Large()) {
            const double a = static_cast<double>(angle) / 8192;
            points.push_back({e.cx + std::llround(static_cast<double>(e.rx) * std::cos(a)),
                              e.cy + std::llround(static_cast<double>(e.ry) * std::sin(a))});
        } else {
            points.push_back({FixedProduct(e.rx, AgeCos(angle)) + e.cx, FixedProduct(e.ry, AgeSin(angle)) + e.cy});
        }
    }
    return points;
}

}  // namespace

std::vector<AgePoint> FlattenEllipse(const AgeArc& arc, int maximumSteps) {
    Ellipse e{};
    e.cx = (arc.x1 + arc.x2) / 2;
    e.cy = (arc.y1 + arc.y2) / 2;
    e.rx = arc.x2 - e.cx;
    e.ry = arc.y2 - e.cy;
    // Besides leaving nothing to draw, a zero radius would be a divisor in FullEllipsePoints.
    if (e.rx == 0 || e.ry == 0) return {arc.start};
    e.dx = arc.start.x - e.cx;
    e.dy = arc.start.y - e.cy;
    // Only full ellipses are drawn as such; all other arcs are those of a circle.
    if (std::abs(arc.sweep) == kAgeFullTurn && std::abs(std::abs(e.rx) - std::abs(e.ry)) >= kAgeOne / 2)
        return FullEllipsePoints(arc, e);
    // The radius drawn is the start point's distance from the centre; the box gives only the
    // centre, the direction and the fineness.
    return CirclePoints(arc, e, maximumSteps);
}

void FlattenBezierSegment(const AgePoint (&points)[4], AgeFixed tolerance, AgePath& out) {
    CurvePoint p[4];
    for (int i = 0; i < 4; ++i)
        p[i] = {static_cast<double>(points[i].x) / 8192, static_cast<double>(points[i].y) / 8192};
    const double pixels = static_cast<double>(tolerance) / 8192;
    FlattenCurveSegment(p[0], p[1], p[2], p[3], pixels * pixels, kDeepestSplit, out);
}

AgeResult DoFlattenPath(AgePathView path, const AgeTransform& transform, AgePath& flat) {
    flat.clear();
    // The first word precedes the commands and is copied as it stands; an empty path gets 0 there.
    flat.push_back(path.empty() ? 0 : path[0]);
    AgePathReader reader(path, "DoFlattenPath", AgePathReader::AllCommands);
    AgePoint before;  // the point of the last LineTo or MoveTo
    bool first = true, afterMove = false;  // a curve may begin a figure: then its start is the figure's
    while (reader.Next()) {
        const AgePathView words = reader.Words();
        const auto point = [&](size_t at) { return Transform(transform, words[at], words[at + 1]); };
        switch (reader.Command()) {
            case AgeLineTo:
            case AgeMoveTo:
                before = point(1);
                AppendPoint(flat, reader.Command(), before);
                break;
            case AgeArcTo: {
                // A transform that mirrors the path swaps the box's corners in one axis, which
                // FlattenEllipse sees as a reversed direction.
                const AgePoint corner1 = point(1), corner2 = point(3), start = point(5);
                const AgeFixed sweep = std::clamp(words[7], -kAgeFarthest, kAgeFarthest);
                const auto points = FlattenEllipse({words[8], words[9], corner1.x, corner1.y, corner2.x, corner2.y,
                                                    start, sweep}, 1024);
                const bool startsFigure = first || (afterMove && before == start);
                // A full turn that is closed ends where it starts: closing draws that side.
                const bool closed = startsFigure && points.size() > 1 && reader.FollowedBy(AgeCloseFigure) &&
                                    (std::abs(sweep) == kAgeFullTurn || AgeNear(points.back(), start, kAgeEpsilon));
                // With `closed` the last point is dropped, as it would repeat the start. An arc
                // that opens the figure begins with a MoveTo; otherwise a line joins it to the
                // point before.
                for (size_t i = 0; i + (closed ? 1 : 0) < points.size(); ++i)
                    AppendPoint(flat, i == 0 && first ? AgeMoveTo : AgeLineTo, points[i]);
                break;
            }
            case AgeBezier:
                if (first && words.size() >= 10) AppendPoint(flat, AgeMoveTo, point(2));
                // Successive curves share a point: each reads eight words but moves on by six.
                // Sixteen words hold two curves, at 2 and at 8.
                for (size_t at = 2; at + 8 <= words.size(); at += 6)
                    FlattenBezierSegment({point(at), point(at + 2), point(at + 4), point(at + 6)}, kAgeOne, flat);
                break;
            default: flat.push_back(reader.Command());
        }
        // Relies on the order of the command values: those from AgeEndFigure on end a figure.
        first = reader.Command() >= AgeEndFigure;
        afterMove = reader.Command() == AgeMoveTo;
    }
    return reader.Result();
}
