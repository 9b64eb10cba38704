/*
 * Turns arcs, circles, wedges and rectangles into runs of straight lines. ChordAngle decides how
 * far one chord turns, and ArcToLines adds the points. Arcs that start at the pen go through
 * ArcToEnd, which opens a waiting figure, draws if the pen is down or a polygon is collected, and
 * moves the pen in either case. Circle and Wedge call ArcToLines directly, without asking for the
 * pen state.
 */
#include "readers/hpgl/arcs.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "platform/rounding.h"
#include "readers/hpgl/transform.h"

namespace {

constexpr double kDegree = 3.14159265358979 / 180;
constexpr double kSmallestChord = 0.1;

HpglPoint Turned(HpglPoint vector, double angle) {
    const double c = std::cos(angle * kDegree), s = std::sin(angle * kDegree);
    return {vector.x * c - vector.y * s, vector.x * s + vector.y * c};
}

/// At most one full turn is drawn; the end counts the whole sweep.
void ArcToLines(HpglContext& context, HpglPoint centre, HpglPoint start, double sweep, double chordAngle) {
    context.CheckMemory(context.polygon.Steps().size() * sizeof(HpglPath::Step));
    const double drawn = std::clamp(sweep, -360.0, 360.0);
    // A quarter turn with chords of 5 degrees makes 18 lines. The limit of 0.1 degrees keeps a
    // full turn to 3600 lines.
    const int count = std::max(RoundToInt(std::abs(drawn) / std::max(chordAngle, kSmallestChord)), 1);
    const HpglPoint radius = start - centre;
    // Each point is turned from the first radius, not from the point before, so rounding errors do
    // not add up.
    for (int i = 1; i < count; ++i) AddLineTo(context, centre + Turned(radius, drawn * i / count));
    // A full turn ends on the start itself, so rounding leaves no gap.
    AddLineTo(context, std::abs(sweep) == 360 ? start : centre + Turned(radius, sweep));
}

bool Draws(const HpglContext& context) { return context.penDown || context.polygonMode; }

double Cross(HpglPoint a, HpglPoint b) { return a.x * b.y - a.y * b.x; }

/// Where the line through both points leaves the page: before the first point and behind the second.
bool LineRectanglePoints(const HpglContext& context, HpglPoint first, HpglPoint second, HpglPoint& before,
                         HpglPoint& behind) {
    const HpglMatrix scaling = ScalingMatrix(context);
    const HpglPoint a = scaling.InverseTransformPoint({});
    const HpglPoint b = scaling.InverseTransformPoint(PageCorner(context));
    const HpglPoint step = second - first;
    double from = -INFINITY, to = INFINITY;  // in steps from the first point
    // Narrows the range to the part within the page on one axis. On a page from 0 to 100, points
    // at 20 and 60 give -0.5 to 2, so the line leaves at 0 and 100.
    const auto cut = [&](double start, double along, double low, double high) {
        if (along == 0) return start >= std::min(low, high) && start <= std::max(low, high);
        const double t1 = (low - start) / along, t2 = (high - start) / along;
        from = std::max(from, std::min(t1, t2)), to = std::min(to, std::max(t1, t2));
        return true;
    };
    if (!cut(first.x, step.x, a.x, b.x) || !cut(first.y, step.y, a.y, b.y)) return false;
    // Both points must lie inside the page; two equal points leave the range infinite and fail as
    // well.
    if (!(from < 0 && to > 1) || !std::isfinite(from) || !std::isfinite(to)) return false;
    before = first + step * from;
    behind = first + step * to;
    return true;
}

}  // namespace

double ChordAngle(const HpglContext& context, HpglArguments arguments, size_t index, double radius, double sweep) {
    const double given = index < arguments.size() ? arguments[index] : 5;
    // A sweep below half a degree is its own single chord; otherwise half a degree is the least.
    if (!context.chordIsDeviation) return sweep != 0 && std::abs(sweep) < 0.5 ? std::abs(sweep) : std::max(given, 0.5);
    radius = std::abs(radius);
    // A deviation of 5 on a radius of 100 gives 2 acos(0.95), about 36.4 degrees. The clamp turns
    // a deviation beyond the diameter into 360.
    const double angle = 2 * std::acos(std::clamp((radius - given) / radius, -1.0, 1.0)) / kDegree;
    return angle >= kSmallestChord ? angle : kSmallestChord;  // also for no number
}

void OpenPendingFigure(HpglContext& context, HpglPoint point) {
    if (!context.polygonMode || !context.figurePending) return;
    context.figurePending = false;
    context.figureStart = point;
    AddMoveTo(context, point);
}

void ArcToEnd(HpglContext& context, HpglPoint centre, double sweep, double chordAngle, HpglPoint end) {
    OpenPendingFigure(context, context.pen);
    if (Draws(context)) ArcToLines(context, centre, context.pen, sweep, chordAngle);
    // Set after the drawing, which starts from the old pen.
    context.pen = end;
}

void ArcAroundCentre(HpglContext& context, HpglPoint centre, double sweep, double chordAngle) {
    const HpglPoint end = std::abs(sweep) == 360 ? context.pen : centre + Turned(context.pen - centre, sweep);
    ArcToEnd(context, centre, sweep, chordAngle, end);
}

void ThreePointArc(HpglContext& context, HpglPoint through, HpglPoint end, HpglArguments arguments) {
    const HpglPoint start = context.pen, a = through - start, b = end - start;
    const double turn = Cross(a, b);
    const auto chord = [&](double radius, double sweep) { return ChordAngle(context, arguments, 4, radius, sweep); };
    if (start == end && !(start == through)) {
        // The points span the circle.
        const HpglPoint centre = start + a * 0.5;
        ArcToEnd(context, centre, 360, chord(a.Length() / 2, 360), end);
        return;
    }
    if (turn != 0) {
        // The centre of the circle through all three points, seen from the start. From (0, 0)
        // through (1, 1) to (2, 0), turn is -2 and the centre is (1, 0).
        const double d = 2 * turn, aa = a.x * a.x + a.y * a.y, bb = b.x * b.x + b.y * b.y;
        const HpglPoint toCentre{(b.y * aa - a.y * bb) / d, (a.x * bb - b.x * aa) / d};
        const HpglPoint centre = start + toCentre;
        double sweep =
            (std::atan2(end.y - centre.y, end.x - centre.x) - std::atan2(-toCentre.y, -toCentre.x)) / kDegree;
        // The difference of two angles may describe the other way round the circle. The sign of
        // turn picks the way through the middle point: a clockwise arc with 90 becomes -270.
        if (turn > 0 && sweep < 0) sweep += 360;
        if (turn < 0 && sweep > 0) sweep -= 360;
        ArcToEnd(context, centre, sweep, chord(toCentre.Length(), sweep), end);
        return;
    }
    OpenPendingFigure(context, start);
    HpglPoint before, behind;
    // True when the middle point lies on the straight way to the end; three equal points count
    // too.
    const bool between = a.x * b.x + a.y * b.y >= 0 && a.Length() <= b.Length();
    if (!Draws(context)) {
        // Only the pen moves.
    } else if (between || !LineRectanglePoints(context, start, end, before, behind)) {
        AddLineTo(context, end);
    } else {
        // The circle is a straight line that meets itself far outside the sheet.
        AddLineTo(context, before);
        if (!context.polygonMode) FlushPen(context);
        AddMoveTo(context, behind);
        AddLineTo(context, end);
    }
    context.pen = end;
}

void Circle(HpglContext& context, double radius, double chordAngle) {
    const HpglPoint start = context.pen + HpglPoint{radius, 0};
    if (context.polygonMode) AddCloseFigure(context);
    else FlushPen(context);
    AddMoveTo(context, start);
    ArcToLines(context, context.pen, start, 360, chordAngle);
    AddCloseFigure(context);
    if (context.polygonMode) {
        // After the circle, the polygon's next figure waits for its first point again.
        context.figureStart = context.pen;
        context.figurePending = true;
    } else {
        FlushPen(context);
    }
}

void RectangleFromPen(HpglContext& context, HpglPoint corner) {
    const HpglPoint pen = context.pen;
    AddMoveTo(context, pen);
    AddLineTo(context, {corner.x, pen.y});
    AddLineTo(context, corner);
    AddLineTo(context, {pen.x, corner.y});
    AddCloseFigure(context);
}

void Wedge(HpglContext& context, double radius, double start, double sweep, double chordAngle) {
    const HpglPoint centre = context.pen, rim = centre + Turned({radius, 0}, start);
    AddMoveTo(context, centre);
    AddLineTo(context, rim);
    // The outline runs from the centre to the rim, along the arc and back: a radius of 10 with
    // start 90 has its rim 10 above the centre.
    ArcToLines(context, centre, rim, sweep, chordAngle);
    AddCloseFigure(context);
}
