/*
 * Writes paths as command words and examines them again through PathWalker, which does the bounds
 * checks for all functions here. They measure a path, check its numbers, find its box or log an
 * unknown command, and differ mainly in what they make of the walker's fault and position.
 */
#include "drawing/path.h"

#include <algorithm>
#include <cmath>

#include "platform/log_file.h"
#include "platform/text.h"

void PathBuilder::ArcTo(const PlotBox& ellipse, PlotPoint start, float sweep, float chordAngle, float chordDeviation) {
    m_words.push_back(PathCommand::ArcTo);
    for (const float value : {ellipse.x1, ellipse.y1, ellipse.x2, ellipse.y2, start.x, start.y, sweep, chordAngle,
                              chordDeviation})
        m_words.push_back(PathWord(value));
}

void PathBuilder::Bezier(std::span<const PlotPoint> points) {
    m_words.push_back(PathCommand::Bezier);
    m_words.push_back(static_cast<uint32_t>(points.size()));
    for (const PlotPoint point : points) {
        m_words.push_back(PathWord(point.x));
        m_words.push_back(PathWord(point.y));
    }
}

size_t GetPathLength(MDCPath path) {
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {}
    // The walker starts at position 1 even without words, hence the test for empty. A move, a line
    // and an end-figure give 1 + 3 + 3 + 1 = 8.
    return walker.Fault() == PathFault::None && !path.empty() ? walker.Position() : 0;
}

PathFault CheckPath(MDCPath path) {
    // The walker takes an empty path for one without figures and reports no fault.
    if (path.empty()) return PathFault::CutOff;
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {
        // An arc's three points cover only 6 of its 9 numbers; sweep, chord angle and deviation
        // must be finite too.
        const size_t numbers = step.command == PathCommand::ArcTo ? 9 : size_t{2} * step.points;
        for (size_t i = 0; i < numbers; ++i)
            if (!std::isfinite(step.Arg(i))) return PathFault::NotFinite;
    }
    return walker.Fault();
}

void GrowByCurve(PlotBox& box, const PlotPoint (&curve)[4]) {
    box.Grow(curve[0].x, curve[0].y);
    box.Grow(curve[3].x, curve[3].y);
    const auto turns = [&](float PlotPoint::*axis, float& low, float& high) {
        const double p0 = curve[0].*axis, p1 = curve[1].*axis, p2 = curve[2].*axis, p3 = curve[3].*axis;
        // A curve never leaves the hull of its four points, so there is nothing to solve when the
        // inner two already lie within the box.
        if (std::min(p1, p2) >= low && std::max(p1, p2) <= high) return;
        // Where the derivative a t^2 + 2 b t + c is 0.
        const double a = p3 - p0 + 3 * (p1 - p2), b = p0 - 2 * p1 + p2, c = p1 - p0;
        // Adding numbers of equal sign keeps precision where the usual formula would cancel. For
        // 0, 4, 4, 0, a is 0 and q is 8: q / a is infinite and fails the range test, c / q is 0.5,
        // and the box grows to 3, not 4.
        const double root = std::sqrt(std::max(b * b - a * c, 0.0)), q = -(b + std::copysign(root, b));
        for (const double t : {q / a, c / q}) {
            if (!(t > 0 && t < 1)) continue;
            const double s = 1 - t;
            const auto value = static_cast<float>(s * s * s * p0 + 3 * s * t * (s * p1 + t * p2) + t * t * t * p3);
            low = std::min(low, value), high = std::max(high, value);
        }
    };
    turns(&PlotPoint::x, box.x1, box.x2);
    turns(&PlotPoint::y, box.y1, box.y2);
}

PlotBox PathBounds(MDCPath path) {
    PlotBox box = PlotBox::Empty();
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);)
        for (size_t i = 0; i < step.points; ++i) {
            const PlotPoint point = step.Point(i);
            box.Grow(point.x, point.y);
        }
    return box;
}

int showPath(MDCPath path) {
    PathWalker walker(path);
    // The limit is tested before each step, so the last command may reach past word 100.
    for (PathStep step; walker.Position() < 100 && walker.Next(step);) {}
    if (walker.Fault() != PathFault::UnknownCommand) return 0;
    TraceLog("%s", PathCommandError("showPath", path, walker.Position()).c_str());
    return 3;
}

std::string PathCommandError(const char* operation, MDCPath path, size_t wordIndex) {
    return Format("Error: %s entered with an unknown path command: 0x%02x at offset %02x.", operation,
                  wordIndex < path.size() ? path[wordIndex] : 0, static_cast<unsigned>(4 * wordIndex));
}
