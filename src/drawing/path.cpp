#include "drawing/path.h"

#include <cmath>

#include "Include/LogFile.h"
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
    return walker.Fault() == PathFault::None && !path.empty() ? walker.Position() : 0;
}

PathFault CheckPath(MDCPath path) {
    if (path.empty()) return PathFault::CutOff;
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {
        const size_t numbers = step.command == PathCommand::ArcTo ? 9 : size_t{2} * step.points;
        for (size_t i = 0; i < numbers; ++i)
            if (!std::isfinite(step.Arg(i))) return PathFault::NotFinite;
    }
    return walker.Fault();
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
    for (PathStep step; walker.Position() < 100 && walker.Next(step);) {}
    if (walker.Fault() != PathFault::UnknownCommand) return 0;
    TraceLog("%s", PathCommandError("showPath", path, walker.Position()).c_str());
    return 3;
}

std::string PathCommandError(const char* operation, MDCPath path, size_t wordIndex) {
    return Format("Error: %s entered with an unknown path command: 0x%02x at offset %02x.", operation,
                  wordIndex < path.size() ? path[wordIndex] : 0, static_cast<unsigned>(4 * wordIndex));
}
