#include "platform/gdi/stroke.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

constexpr double kTolerance = 0.1;  // of a pixel

RealPoint operator+(RealPoint a, RealPoint b) { return {a.x + b.x, a.y + b.y}; }
RealPoint operator-(RealPoint a, RealPoint b) { return {a.x - b.x, a.y - b.y}; }
RealPoint operator*(RealPoint a, double factor) { return {a.x * factor, a.y * factor}; }
double Dot(RealPoint a, RealPoint b) { return a.x * b.x + a.y * b.y; }
double Cross(RealPoint a, RealPoint b) { return a.x * b.y - a.y * b.x; }
double Length(RealPoint a) { return std::hypot(a.x, a.y); }
bool AreApart(RealPoint a, RealPoint b) { return Dot(b - a, b - a) > 1e-14; }
/// A quarter turn from x to y.
RealPoint Normal(RealPoint a) { return {-a.y, a.x}; }

void FlattenBezier(std::vector<RealPoint>& out, RealPoint a, RealPoint b, RealPoint c, RealPoint d) {
    // The second differences bound the distance between curve and chords.
    const double bend = std::max(Length(a - b * 2 + c), Length(b - c * 2 + d));
    const double wanted = std::ceil(std::sqrt(0.75 * bend / kTolerance));
    const int pieces = wanted < 1 ? 1 : wanted < 1000 ? static_cast<int>(wanted) : 1000;
    for (int i = 1; i < pieces; ++i) {
        const double t = double(i) / pieces, s = 1 - t;
        out.push_back(a * (s * s * s) + b * (3 * s * s * t) + c * (3 * s * t * t) + d * (t * t * t));
    }
    out.push_back(d);
}

/// The part [from, to] (0 … 1) of a line that may touch the box; false when none does.
bool ClipLine(RealPoint a, RealPoint b, RealPoint low, RealPoint high, double& from, double& to) {
    from = 0;
    to = 1;
    const auto axis = [&](double start, double delta, double lowest, double highest) {
        if (delta == 0) return start >= lowest && start <= highest;
        const double t1 = (lowest - start) / delta, t2 = (highest - start) / delta;
        from = std::max(from, std::min(t1, t2));
        to = std::min(to, std::max(t1, t2));
        return from <= to;
    };
    return axis(a.x, b.x - a.x, low.x, high.x) && axis(a.y, b.y - a.y, low.y, high.y);
}

/// The drawn part of a dash on one straight piece of a figure.
struct DashPart {
    RealPoint a, b;        ///< the whole piece
    double length;         ///< of the piece
    double start, end;     ///< of the dash, from a
    bool goesOn, reaches;  ///< it began on the piece before, it ends on the next one
};

/// Finds the dashes near the visible rectangle. Each is computed from the start of the figure alone, so clipping
/// doesn't move them, and what is far away costs nothing.
template <class Draw>
void WalkDashes(const FlatFigure& figure, std::span<const double> dashes, const IntRect& visible, double reach,
                Draw&& draw) {
    const RealPoint low{visible.left - reach, visible.top - reach}, high{visible.right + reach, visible.bottom + reach};
    double pattern = 0, before = 0;  // the length of the pattern, and of the figure up to this piece
    for (const double dash : dashes) pattern += dash;
    const size_t count = figure.points.size();
    for (size_t i = 0; i + (figure.closed ? 0 : 1) < count; ++i) {
        const RealPoint a = figure.points[i], b = figure.points[(i + 1) % count];
        const double length = Length(b - a);
        if (!(length > 0)) continue;
        if (before + length > 1e12) return;  // too far to tell dashes apart
        double from, to;
        if (ClipLine(a, b, low, high, from, to)) {
            double start = std::floor((before + from * length) / pattern) * pattern - before;
            while (start <= to * length) {
                double at = start;
                for (size_t k = 0; k + 1 < dashes.size(); k += 2) {
                    const double end = at + dashes[k];
                    const bool isDot = at == end && at >= 0 && at < length;
                    if (isDot || (end > std::max(0.0, from * length) && at < std::min(length, to * length)))
                        draw(DashPart{a, b, length, std::max(at, 0.0), std::min(end, length), at < 0, end > length});
                    at = end + dashes[k + 1];
                }
                start += pattern;
            }
        }
        before += length;
    }
}

/// How far the area of a stroke may lie from its line, and a little more.
double ReachOf(const StrokeStyle& style) {
    return style.width * std::max(1.0, style.join == PenJoin::Miter ? style.miterLimit : 1.0) + 2;
}

/// Builds the area from pieces that all turn the same way, so that the winding rule unites them.
class Outliner {
public:
    Outliner(ScanConverter& out, const StrokeStyle& style, const IntRect& visible)
        : m_out(out), m_style(style), m_radius(style.width / 2),
          m_step(2 * std::acos(1 - std::min(0.5, kTolerance / m_radius))) {
        const double reach = ReachOf(style);
        m_low = {visible.left - reach, visible.top - reach};
        m_high = {visible.right + reach, visible.bottom + reach};
    }

    void Line(std::span<const RealPoint> line, bool closed) {
        m_points.clear();
        for (const RealPoint& point : line)
            if (m_points.empty() || AreApart(point, m_points.back())) m_points.push_back(point);
        if (closed && m_points.size() > 1 && !AreApart(m_points.front(), m_points.back())) m_points.pop_back();
        const size_t count = m_points.size();
        if (count == 0) return;
        if (count == 1) {
            Dot(m_points[0]);
            return;
        }
        closed = closed && count > 2;
        const size_t segments = closed ? count : count - 1;
        size_t known = count;  // the piece of which `previous` is the direction
        RealPoint previous{};
        for (size_t i = 0; i < segments; ++i) {
            const RealPoint a = m_points[i], b = m_points[(i + 1) % count];
            if (IsOutside(a, b)) continue;
            const RealPoint direction = Direction(i), n = Normal(direction) * m_radius;
            const RealPoint quad[] = {a - n, b - n, b + n, a + n};
            m_out.AddPolygon(quad);
            if (i > 0) Join(a, known == i - 1 ? previous : Direction(i - 1), direction);
            if (i == 0 && !closed) Cap(a, direction * -1);
            if (i + 1 == segments) {
                if (closed)
                    Join(b, direction, Direction(0));
                else
                    Cap(b, direction);
            }
            previous = direction;
            known = i;
        }
    }

private:
    /// A piece beyond one side of what is visible, with its joins and caps.
    bool IsOutside(RealPoint a, RealPoint b) const {
        return std::max(a.x, b.x) < m_low.x || std::min(a.x, b.x) > m_high.x || std::max(a.y, b.y) < m_low.y ||
               std::min(a.y, b.y) > m_high.y;
    }

    RealPoint Direction(size_t i) const {
        const RealPoint d = m_points[(i + 1) % m_points.size()] - m_points[i];
        return d * (1 / Length(d));
    }

    /// A figure without length shows as its caps.
    void Dot(RealPoint at) {
        if (m_style.cap == PenCap::Flat) return;
        Cap(at, {1, 0});
        Cap(at, {-1, 0});
    }

    /// The sector from one spoke to another, turning from x to y by the angle.
    void Sector(RealPoint center, RealPoint spoke, double angle) {
        const int steps = std::max(1, static_cast<int>(std::ceil(angle / m_step)));
        m_fan.clear();
        m_fan.push_back(center);
        for (int i = 0; i <= steps; ++i) {
            const double turn = angle * i / steps, c = std::cos(turn), s = std::sin(turn);
            m_fan.push_back(center + RealPoint{spoke.x * c - spoke.y * s, spoke.x * s + spoke.y * c});
        }
        m_out.AddPolygon(m_fan);
    }

    void Cap(RealPoint at, RealPoint direction) {
        const RealPoint n = Normal(direction) * m_radius;
        if (m_style.cap == PenCap::Round) {
            Sector(at, n * -1, std::numbers::pi);
        } else if (m_style.cap == PenCap::Square) {
            const RealPoint d = direction * m_radius;
            const RealPoint quad[] = {at - n, at - n + d, at + n + d, at + n};
            m_out.AddPolygon(quad);
        }
    }

    void Join(RealPoint at, RealPoint before, RealPoint after) {
        const double sine = Cross(before, after), cosine = ::Dot(before, after);
        if (std::abs(sine) < 1e-9 && cosine > 0) return;
        // The gap opens on the outer side; its two spokes in the common sense of rotation.
        const bool outerBelow = sine >= 0;
        const RealPoint first = (outerBelow ? Normal(before) * -1 : Normal(after)) * m_radius;
        const RealPoint second = (outerBelow ? Normal(after) * -1 : Normal(before)) * m_radius;
        if (m_style.join == PenJoin::Round) {
            Sector(at, first, std::atan2(std::abs(sine), cosine));
            return;
        }
        // 1 / sin(half the inner angle) is the length of the tip in half widths.
        const double half = std::sqrt(std::max(0.0, (1 + cosine) / 2));
        if (m_style.join == PenJoin::Miter && half * m_style.miterLimit >= 1) {
            const RealPoint middle = first + second;
            const RealPoint tip = middle * (m_radius / half / Length(middle));
            const RealPoint quad[] = {at, at + first, at + tip, at + second};
            m_out.AddPolygon(quad);
            return;
        }
        const RealPoint triangle[] = {at, at + first, at + second};
        m_out.AddPolygon(triangle);
    }

    ScanConverter& m_out;
    const StrokeStyle& m_style;
    const double m_radius, m_step;
    RealPoint m_low, m_high;  // what lies beyond can't be seen
    std::vector<RealPoint> m_points, m_fan;
};

int64_t FloorDiv(__int128 a, int64_t b) { return static_cast<int64_t>(a / b - (a % b < 0)); }

/// The steps [from, to) along the longer axis of the line a-b, runs of pixels inside the clip.
template <class Put>
void Steps(IntPoint a, IntPoint b, int64_t from, int64_t to, const IntRect& clip, Put&& put) {
    const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
    const bool flat = std::abs(dx) >= std::abs(dy);
    const int64_t major = flat ? std::abs(dx) : std::abs(dy), minor = flat ? dy : dx;
    if (major == 0) return;
    const int sign = (flat ? dx : dy) < 0 ? -1 : 1;
    const int64_t start = flat ? a.x : a.y, other = flat ? a.y : a.x;
    const int64_t low = flat ? clip.left : clip.top, high = flat ? clip.right : clip.bottom;
    from = std::max(from, sign > 0 ? low - start : start - high + 1);
    to = std::min(to, sign > 0 ? high - start : start - low + 1);
    // The other coordinate after i steps is other + floor((2 minor i + major) / (2 major)).
    const int64_t otherLow = flat ? clip.top : clip.left, otherHigh = flat ? clip.bottom : clip.right;
    if (minor != 0) {
        const double slope = double(minor) / double(major);
        const double t1 = double(otherLow - other) / slope, t2 = double(otherHigh - other) / slope;
        const double margin = 1 + 1 / std::abs(slope);
        const double enter = std::min(t1, t2) - margin, leave = std::max(t1, t2) + margin;
        if (enter > double(to) || leave < double(from)) return;
        if (enter > double(from)) from = static_cast<int64_t>(enter);
        if (leave < double(to)) to = static_cast<int64_t>(leave) + 1;
    }
    if (from >= to) return;
    const __int128 first = static_cast<__int128>(2 * minor) * from + major;
    int64_t offset = FloorDiv(first, 2 * major);
    int64_t error = static_cast<int64_t>(first - static_cast<__int128>(offset) * 2 * major);  // 0 … 2 major - 1
    int64_t runStart = from;
    const auto flush = [&](int64_t end) {
        const int64_t row = other + offset;
        if (row < otherLow || row >= otherHigh) return;
        const int64_t p = start + sign * runStart, q = start + sign * (end - 1);
        put(static_cast<int>(row), static_cast<int>(std::min(p, q)), static_cast<int>(std::max(p, q)) + 1);
    };
    for (int64_t i = from; i < to; ++i) {
        if (flat) {
            error += 2 * minor;
            if (i + 1 < to && error >= 0 && error < 2 * major) continue;
            flush(i + 1);
            runStart = i + 1;
        } else {
            const int64_t column = other + offset;
            if (column >= otherLow && column < otherHigh)
                put(static_cast<int>(start + sign * i), static_cast<int>(column), static_cast<int>(column) + 1);
            error += 2 * minor;
        }
        if (error >= 2 * major) {
            error -= 2 * major;
            ++offset;
        } else if (error < 0) {
            error += 2 * major;
            --offset;
        }
    }
}

IntPoint ToPixel(RealPoint p) {
    const auto round = [](double v) { return static_cast<int>(std::floor(std::clamp(v, -1e9, 1e9) + 0.5)); };
    return {round(p.x), round(p.y)};
}

}  // namespace

std::vector<FlatFigure> FlattenPath(std::span<const PathPoint> path) {
    std::vector<FlatFigure> figures;
    for (size_t i = 0; i < path.size(); ++i) {
        const int kind = path[i].type & ~kPathClose;
        if (kind == kPathMove || figures.empty() || figures.back().closed) {
            RealPoint start{path[i].x, path[i].y};
            // After a closed figure the pen stands on that figure's first point.
            if (kind != kPathMove && !figures.empty()) start = figures.back().points.front();
            figures.emplace_back().points.push_back(start);
            if (kind == kPathMove || figures.size() == 1) continue;
        }
        FlatFigure& figure = figures.back();
        if (kind == kPathBezier && i + 2 < path.size()) {
            FlattenBezier(figure.points, figure.points.back(), {path[i].x, path[i].y}, {path[i + 1].x, path[i + 1].y},
                          {path[i + 2].x, path[i + 2].y});
            i += 2;
        } else {
            figure.points.push_back({path[i].x, path[i].y});
        }
        figure.closed = path[i].type & kPathClose;
    }
    return figures;
}

void ForEachDash(const FlatFigure& figure, std::span<const double> dashes, const IntRect& visible, double reach,
                 bool dots, const std::function<void(std::span<const RealPoint>)>& draw) {
    std::vector<RealPoint> dash;
    const auto finish = [&] {
        if (!dash.empty()) draw(dash);
        dash.clear();
    };
    WalkDashes(figure, dashes, visible, reach, [&](const DashPart& part) {
        if (part.start == part.end && !dots) return;
        const RealPoint direction = (part.b - part.a) * (1 / part.length);
        if (!part.goesOn || dash.empty() || dash.back() != part.a) {
            finish();
            dash.push_back(part.a + direction * part.start);
        }
        // A dash without length is a dot that still knows its direction.
        dash.push_back(part.reaches ? part.b : part.a + direction * std::max(part.end, part.start + 1e-6));
        if (!part.reaches) finish();
    });
    finish();
}

void AddStroke(ScanConverter& out, const FlatFigure& figure, const StrokeStyle& style, const IntRect& visible) {
    for (const RealPoint& point : figure.points)
        if (!std::isfinite(point.x) || !std::isfinite(point.y)) return;
    Outliner outliner(out, style, visible);
    if (style.dashes.empty()) {
        outliner.Line(figure.points, figure.closed);
        return;
    }
    ForEachDash(figure, style.dashes, visible, ReachOf(style), style.cap != PenCap::Flat,
                [&](std::span<const RealPoint> dash) { outliner.Line(dash, false); });
}

void ThinLine(IntPoint a, IntPoint b, const IntRect& clip, const std::function<void(int, int, int)>& put) {
    Steps(a, b, 0, std::max(std::abs(int64_t{b.x} - a.x), std::abs(int64_t{b.y} - a.y)), clip,
          [&](int y, int x0, int x1) { put(y, x0, x1); });
}

void ThinFigure(const FlatFigure& figure, std::span<const double> dashes, const IntRect& clip,
                const std::function<void(int, int, int)>& put) {
    FlatFigure pixels{{}, figure.closed};
    for (const RealPoint& point : figure.points) {
        if (!std::isfinite(point.x) || !std::isfinite(point.y)) return;
        const IntPoint pixel = ToPixel(point);
        pixels.points.push_back({double(pixel.x), double(pixel.y)});
    }
    const size_t count = pixels.points.size();
    if (dashes.empty()) {
        for (size_t i = 0; i + (figure.closed ? 0 : 1) < count; ++i)
            ThinLine(ToPixel(pixels.points[i]), ToPixel(pixels.points[(i + 1) % count]), clip, put);
        return;
    }
    WalkDashes(pixels, dashes, clip, 2, [&](const DashPart& part) {
        // Steps of the whole line, so that the dashes lie on one line.
        const IntPoint a = ToPixel(part.a), b = ToPixel(part.b);
        const double steps = std::max(std::abs(part.b.x - part.a.x), std::abs(part.b.y - part.a.y)) / part.length;
        const auto first = static_cast<int64_t>(std::ceil(part.start * steps - 1e-6));
        const auto last = static_cast<int64_t>(std::ceil(part.end * steps - 1e-6));
        Steps(a, b, first, std::max(last, first + 1), clip, put);  // a dot is one pixel
    });
}
