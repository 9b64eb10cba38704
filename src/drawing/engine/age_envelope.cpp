/*
 * Turns a flat path into the closed polygons that a pen covers: a quadrilateral per segment, plus
 * shapes for corners and ends. DoLineEnvelope checks the styles, then Follow reads the path, thins
 * out crowded points and passes the rest to Envelope. Envelope remembers the corners of the latest
 * segment, of the subpath's first and of the figure's first, because a join or cap can be drawn
 * only once the next command is known. The shapes come from two procedure tables and are written
 * through Outline, which also keeps the figure count in the path's first word.
 */
#include "drawing/engine/age_envelope.h"

#include <cstdio>

#include "drawing/engine/age_flatten.h"

namespace {

AgePoint operator+(AgePoint a, AgePoint b) { return {a.x + b.x, a.y + b.y}; }
AgePoint operator-(AgePoint a, AgePoint b) { return {a.x - b.x, a.y - b.y}; }
double Pixels(AgeFixed v) { return static_cast<double>(v) / 8192; }
AgeFixed Fixed(double pixels) {
    const double limit = static_cast<double>(kAgeFarthest);
    return static_cast<AgeFixed>(std::clamp(pixels * 8192, -limit, limit));
}

// Word 0 of the path counts the figures, each point takes three words (command, x, y) and one word
// closes a figure, so a triangle adds ten words. Begin must come before the first Add and Close
// after the last, or the commands and the count no longer match.
class Outline {
public:
    explicit Outline(AgePath& path) : m_path(path) { m_path.assign(1, 0); }

    void Begin() { m_command = AgeMoveTo; }
    void Add(AgePoint p) {
        const AgeFixed words[] = {m_command, ClampToDevice(p.x), ClampToDevice(p.y)};
        m_path.insert(m_path.end(), std::begin(words), std::end(words));
        m_command = AgeLineTo;
    }
    void Close() {
        m_path.push_back(AgeCloseFigure);
        ++m_path[0];
    }
    void Polygon(std::initializer_list<AgePoint> points) {
        Begin();
        for (const AgePoint point : points) Add(point);
        Close();
    }
    /// An arc from a to b, clockwise on the page, as part of a polygon.
    void Arc(AgePoint centre, AgeFixed radius, AgePoint a, AgePoint b, AgeFixed sweep) {
        Add(a);
        // The first and last flattened points give way to a and b themselves, so the arc meets the
        // neighbouring polygons at exactly their corners.
        const auto points = FlattenEllipse(
            {0, kAgeOne, centre.x - radius, centre.y + radius, centre.x + radius, centre.y - radius, a, sweep}, 16);
        for (size_t i = 1; i + 1 < points.size(); ++i) Add(points[i]);
        Add(b);
    }

private:
    AgePath& m_path;
    AgeFixed m_command = AgeMoveTo;
};

/// The end of a subpath: its corners, seen against the direction that leads outward, and the end point.
struct Cap {
    AgePoint a, b, end;
    AgeFixed half;
    // The vector from the end to corner a, turned a quarter, so it is half the pen width long: end
    // (0, 0) and a (0, 5) give (5, 0). With a and b swapped the cap would point back into the
    // line, so the start cap passes left as a and the end cap passes right.
    AgePoint Outward() const { return {a.y - end.y, end.x - a.x}; }
};

void DoLineSquareEnd(Outline& outline, const Cap& cap) {
    const AgePoint f = cap.Outward();
    outline.Polygon({cap.b, cap.b + f, cap.a + f, cap.a});
}
void DoLineTriangleEnd(Outline& outline, const Cap& cap) {
    outline.Polygon({cap.b, cap.end + cap.Outward(), cap.a});
}
void DoLineRoundEnd(Outline& outline, const Cap& cap) {
    outline.Begin();
    outline.Arc(cap.end, cap.half, cap.b, cap.a, kAgePi);
    outline.Close();
}

/// The open wedge between two segments: corners a and b, the vertex and the pen.
struct Join {
    AgePoint a, b, vertex;
    AgeFixed miterLimit, width;
};

void DoLineBevelJoin(Outline& outline, const Join& join) { outline.Polygon({join.a, join.b, join.vertex}); }

// The tip lies half a pen width from the vertex, towards the middle between the corners. With half
// = 10, corners (10, 0) and (0, 10) around (0, 0) give a tip near (7.07, 7.07). Corners exactly
// opposite each other leave no direction, and nothing is drawn.
void DoLineTriangleJoin(Outline& outline, const Join& join) {
    const AgePoint middle{(join.a.x + join.b.x) / 2, (join.a.y + join.b.y) / 2}, way = middle - join.vertex;
    const AgeFixed length = FixedHypot(way.x, way.y), half = join.width / 2;
    if (length == 0) return;
    const AgePoint tip{join.vertex.x + FixedProduct(half, FixedQuotient(way.x, length)),
                       join.vertex.y + FixedProduct(half, FixedQuotient(way.y, length))};
    outline.Polygon({join.a, tip, join.b, join.vertex});
}

void DoLineRoundJoin(Outline& outline, const Join& join) {
    const AgeFixed half = join.width / 2;
    const AgePoint a = join.a - join.vertex, b = join.b - join.vertex;
    // Both vectors are half a pen width long, so this is the cosine of the angle between them.
    // Rounding may push it past 1, where acos gives NaN, hence the clamp. A right angle gives 0
    // and a sweep of 12867, or 1.5708 radians times 8192.
    const double cosine = (Pixels(a.x) * Pixels(b.x) + Pixels(a.y) * Pixels(b.y)) / (Pixels(half) * Pixels(half));
    const auto sweep = static_cast<AgeFixed>(std::acos(std::clamp(cosine, -1.0, 1.0)) * 8192);
    outline.Begin();
    outline.Arc(join.vertex, half, join.a, join.b, sweep);
    outline.Add(join.vertex);
    outline.Close();
}

/// Where the outer sides of both segments meet; false for segments without an angle between them.
bool MiterPoint(const Join& join, AgePoint& tip) {
    const AgePoint a = join.a - join.vertex, b = join.vertex - join.b, across = join.a - join.b;
    const double g = Pixels(a.x) * Pixels(b.y) - Pixels(a.y) * Pixels(b.x);
    if (g == 0) return false;
    const double half = static_cast<double>(join.width / 2);
    // Walks from b along its outer side until it meets the one through a. In pixels, with the
    // vertex at (0, 0), a at (10, 0), b at (0, 10) and half = 10, g is -100, along is -10 and the
    // tip is (10, 10). Nearly parallel sides give a huge step, so it is limited before the cast.
    const double along = std::trunc(half * (Pixels(a.y) * Pixels(across.y) + Pixels(a.x) * Pixels(across.x)) / g);
    const double limit = static_cast<double>(kAgeFarthest);
    const auto step = [&](AgeFixed v) {
        return static_cast<AgeFixed>(std::clamp(along * static_cast<double>(v) / half, -limit, limit));
    };
    tip = {join.b.x + step(b.y), join.b.y - step(b.x)};
    return true;
}

double Distance(AgePoint a, AgePoint b) { return std::hypot(Pixels(a.x - b.x), Pixels(a.y - b.y)); }

void DoLineMiterJoin(Outline& outline, const Join& join) {
    AgePoint tip;
    if (!MiterPoint(join, tip)) return;
    const double length = Distance(tip, join.vertex);
    // The limit covers twice the length from vertex to tip, so the whole tip fits while length <=
    // room. Otherwise it is cut off at the distance room from the vertex, or at the bevel if that
    // lies farther out.
    const double room = Pixels(join.miterLimit) * Pixels(join.width) - length;
    if (length <= room) return outline.Polygon({join.a, tip, join.b, join.vertex});
    const AgePoint middle{(join.a.x + join.b.x) / 2, (join.a.y + join.b.y) / 2};
    const double bevel = Distance(middle, join.vertex);
    if (bevel >= room) return DoLineBevelJoin(outline, join);
    const double side = Distance(join.a, join.b);
    // Half the cut edge: the tip narrows evenly from side / 2 at the bevel to 0 at its point. A
    // right angle with width 10 and limit 1.2 has length 7.07, bevel 3.54 and room 4.93, so cut is
    // about 2.14.
    const double cut = side / 2 * (length - room) / (length - bevel);
    const AgePoint centre{join.vertex.x + Fixed(room * Pixels(tip.x - join.vertex.x) / length),
                          join.vertex.y + Fixed(room * Pixels(tip.y - join.vertex.y) / length)};
    const AgePoint s = side == 0 ? AgePoint{}
                                 : AgePoint{Fixed(cut * Pixels(join.a.x - join.b.x) / side),
                                            Fixed(cut * Pixels(join.a.y - join.b.y) / side)};
    outline.Polygon({join.a, centre + s, centre - s, join.b, join.vertex});
}

// A tip over the limit is replaced by a bevel, not cut. At a right angle with width 10 the ratio
// is 14.14 / 10, about 1.41: limit 1.5 keeps the tip, 1.4 gives the bevel.
void DoLineMiterBevelJoin(Outline& outline, const Join& join) {
    AgePoint tip;
    if (!MiterPoint(join, tip)) return;
    if (FixedQuotient(2 * Fixed(Distance(tip, join.vertex)), join.width) > join.miterLimit)
        return DoLineBevelJoin(outline, join);
    outline.Polygon({join.a, tip, join.b, join.vertex});
}

using CapProcedure = void (*)(Outline&, const Cap&);
using JoinProcedure = void (*)(Outline&, const Join&);
// Both tables are indexed by the style numbers of AgeEnvelope, so their order and size must agree
// with those and with the range checks in DoLineEnvelope. A nullptr entry draws nothing.
constexpr CapProcedure kCaps[] = {nullptr, DoLineSquareEnd, DoLineTriangleEnd, DoLineRoundEnd};
constexpr JoinProcedure kJoins[] = {nullptr,         DoLineBevelJoin,    DoLineMiterJoin,
                                    DoLineRoundJoin, DoLineTriangleJoin, DoLineMiterBevelJoin};

/// Follows the figures and writes their outline.
class Envelope {
public:
    Envelope(const AgeEnvelope& pen, AgePath& outline) : m_pen(pen), m_half(pen.width / 2), m_outline(outline) {}

    void Begin(AgePoint point) {
        if (m_awaitsStart) m_figureStart = point;
        m_awaitsStart = false;
        // Must run before m_current and m_subpathStart change, since the caps of the old subpath
        // are placed at both.
        CapSubpath();
        m_current = m_subpathStart = point;
        m_newSubpath = true;
    }
    void NotClosable() { m_closable = false; }
    bool AwaitsStart() const { return m_awaitsStart; }
    AgePoint Current() const { return m_current; }

    void Line(AgePoint to) {
        // A segment of no length has no direction to set the pen across, so it is made one pixel
        // long.
        if (AgeNear(to, m_current, kAgeEpsilon)) to.x += kAgeOne;
        Segment(to, 0);
    }
    void End() {
        CapSubpath();
        NextFigure();
    }
    void Close() {
        if (m_pending) {
            // The side back to the start has its join only where the corners lie apart.
            if (!AgeNear(m_figureStart, m_current, kAgeEpsilon)) Segment(m_figureStart, kAgeOne);
            // A figure that opened with a gap has no segment at its start to join, so the last
            // subpath gets its two caps instead.
            if (!m_closable) {
                PutCap({m_endRight, m_endLeft, m_figureStart, m_half});
                PutCap({m_startLeft, m_startRight, m_subpathStart, m_half});
            } else {
                const double turn = Turn(m_direction, m_firstDirection);
                if (turn > 0) PutJoin({m_endLeft, m_firstLeft, m_figureStart, m_pen.miterLimit, m_pen.width});
                if (turn < 0) PutJoin({m_firstRight, m_endRight, m_figureStart, m_pen.miterLimit, m_pen.width});
            }
        }
        NextFigure();
    }

private:
    // Cross product, of which only the sign is used. With y running down the page, a positive
    // value is a turn to the right, which opens the wedge on the left.
    static double Turn(AgePoint a, AgePoint b) {
        return static_cast<double>(a.x) * static_cast<double>(b.y) -
               static_cast<double>(a.y) * static_cast<double>(b.x);
    }
    void PutCap(const Cap& cap) {
        if (kCaps[m_pen.endCap] != nullptr) kCaps[m_pen.endCap](m_outline, cap);
    }
    void PutJoin(const Join& join) {
        // Some join procedures divide by the width or its half, so a pen without width must stop
        // here.
        if (kJoins[m_pen.lineJoin] != nullptr && m_half > 0) kJoins[m_pen.lineJoin](m_outline, join);
    }
    void CapSubpath() {
        // Keeps a subpath without segments from getting caps, and a finished one from getting them
        // twice.
        if (!m_pending) return;
        PutCap({m_endRight, m_endLeft, m_current, m_half});
        PutCap({m_startLeft, m_startRight, m_subpathStart, m_half});
        m_pending = false;
    }
    void NextFigure() {
        m_pending = false;
        m_awaitsStart = m_closable = m_newSubpath = m_newFigure = true;
        // The position stays at the last point, so a figure that begins with a line continues from
        // there.
        m_subpathStart = m_current;
    }
    void Segment(AgePoint to, AgeFixed leastGap) {
        if (m_awaitsStart) {  // a figure that begins with a line
            m_figureStart = m_subpathStart = m_current;
            m_awaitsStart = false;
        }
        const AgePoint way = to - m_current;
        const AgeFixed length = FixedHypot(way.x, way.y);
        // The direction turned a quarter and scaled to half the width: (30, 40) with m_half = 5
        // has length 50 and gives (-4, 3).
        const AgePoint offset{FixedProduct(m_half, FixedQuotient(-way.y, length)),
                              FixedProduct(m_half, FixedQuotient(way.x, length))};
        const AgePoint right = m_current + offset, left = m_current - offset;
        m_outline.Polygon({left, to - offset, to + offset, right});
        if (m_newSubpath) {
            m_startRight = right;
            m_startLeft = left;
        } else {
            const double turn = Turn(m_direction, way);
            // The corners on the right are passed in reverse order, so that the join winds the
            // same way as the segments for either turn. Opposite windings could cancel out where
            // polygons overlap.
            const Join join = turn > 0 ? Join{m_endLeft, left, m_current, m_pen.miterLimit, m_pen.width}
                                       : Join{right, m_endRight, m_current, m_pen.miterLimit, m_pen.width};
            const AgePoint gap = join.a - join.b;
            if (turn != 0 && (leastGap == 0 || FixedHypot(gap.x, gap.y) >= leastGap)) PutJoin(join);
        }
        if (m_newFigure) {
            m_firstRight = right;
            m_firstLeft = left;
            m_firstDirection = way;
        }
        m_newSubpath = m_newFigure = false;
        m_pending = true;
        m_current = to;
        m_direction = way;
        m_endRight = to + offset;
        m_endLeft = to - offset;
    }

    const AgeEnvelope& m_pen;
    AgeFixed m_half;
    Outline m_outline;
    AgePoint m_current, m_figureStart, m_subpathStart;
    AgePoint m_direction, m_endRight, m_endLeft;          // the last segment; right and left of its direction
    AgePoint m_startRight, m_startLeft;                   // the subpath's first segment
    AgePoint m_firstDirection, m_firstRight, m_firstLeft;  // the figure's first segment
    bool m_pending = false;  // segments since the last caps
    bool m_awaitsStart = true, m_closable = true, m_newSubpath = true, m_newFigure = true;
};

AgeResult Follow(AgePathView path, Envelope& envelope) {
    AgePathReader reader(path, "DoLineEnvelope", AgePathReader::FlatOnlyHexOffset);
    bool first = true;
    AgePoint dropped;  // the first point left out since the last line
    bool dropping = false;
    while (reader.Next()) {
        AgePoint next;
        switch (reader.Command()) {
            case AgeMoveTo: {
                const AgePoint point = reader.Point();
                // Repeated moves to one point count once. Moves to different points leave a gap,
                // and if that gap opens the figure, Close must not join across it.
                if (reader.FollowedBy(AgeMoveTo, next)) {
                    if (next == point) break;
                    if (envelope.AwaitsStart()) envelope.NotClosable();
                }
                envelope.Begin(point);
                break;
            }
            case AgeLineTo: {
                const AgePoint point = reader.Point();
                if (first) {
                    std::fputs("Encountered aLineTo at start of path--not allowed!\n", stdout);
                    envelope.Begin(point);
                    break;
                }
                // Of points closer than half a pixel only the last one counts. They are measured from the first one of
                // them: a curve of many tiny steps stays a curve.
                if (reader.FollowedBy(AgeLineTo, next)) {
                    if (AgeNear(point, envelope.Current(), kAgeOne / 2)) break;
                    // With the current point at x = 0 and lines to 10, 10.3 and 10.6, the point 10
                    // is dropped because 10.3 is near it, but 10.3 is drawn because 10.6 is too
                    // far from 10. The last point of a run of lines is always drawn.
                    if (!dropping) dropped = point;
                    dropping = AgeNear(next, dropped, kAgeOne / 2);
                    if (dropping) break;
                }
                dropping = false;
                envelope.Line(point);
                break;
            }
            case AgeCloseFigure: envelope.Close(); break;
            default: envelope.End();
        }
        first = false;
    }
    return reader.Result();
}

}  // namespace

AgeResult DoLineEnvelope(AgePathView path, const AgeEnvelope& envelope, AgePath& outline) {
    // Done before the checks, so that a refused style also leaves a path of no figures.
    outline.assign(1, 0);
    if (envelope.endCap < 0 || envelope.endCap > 3) {
        std::printf("\nError: DoLineEnvelope entered with an unknown end cap style: 0x%02x.\n\n",
                    static_cast<unsigned>(envelope.endCap));
        return AGE_BAD_END_CAP;
    }
    if (envelope.lineJoin < 0 || envelope.lineJoin > 5) {
        std::printf("\nError: DoLineEnvelope entered with an unknown line join style: 0x%02x.\n\n",
                    static_cast<unsigned>(envelope.lineJoin));
        return AGE_BAD_LINE_JOIN;
    }
    Envelope walk(envelope, outline);
    const AgeResult result = Follow(path, walk);
    // Drops the polygons written before the fault in the path was met.
    if (result != AGE_SUCCESS) outline.assign(1, 0);
    return result;
}
