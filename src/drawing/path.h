#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "drawing/geometry.h"

// A path is an array of 32-bit words: the number of figures, then commands, each one word followed by its arguments.
// Coordinates are floats in logical units. Every figure ends with an end-figure or close-figure command.

struct PathCommand {
    enum : uint32_t {
        LineTo = 0,       // x, y
        MoveTo = 1,       // x, y
        ArcTo = 2,        // box x1, y1, x2, y2, start x, y, sweep and chord angle in degrees, chord deviation
        Bezier = 3,       // point count, then the points: the current one, then two control points and an end each
        EndFigure = 4,
        CloseFigure = 5,
    };
};

using MDCPath = std::span<const uint32_t>;

inline float PathFloat(uint32_t word) { return std::bit_cast<float>(word); }
inline uint32_t PathWord(float value) { return std::bit_cast<uint32_t>(value); }

enum class PathFault { None, UnknownCommand, CutOff, NotFinite };

/// One command of a path.
struct PathStep {
    uint32_t command = 0;
    size_t at = 0;                  // index of the command word
    const uint32_t* args = nullptr;  // for a Bezier: its points
    uint32_t points = 0;            // points in args: 1, for a Bezier its count, for an arc its 3 leading ones, else 0

    float Arg(size_t i) const { return PathFloat(args[i]); }
    PlotPoint Point(size_t i = 0) const { return {PathFloat(args[2 * i]), PathFloat(args[2 * i + 1])}; }
};

/// Goes through the commands of a path and can't leave its words, whatever they hold.
class PathWalker {
public:
    explicit PathWalker(MDCPath path) : m_path(path), m_figures(path.empty() ? 0 : path[0]) {}

    /// False after the last figure, and at a fault.
    bool Next(PathStep& step) {
        if (m_figures == 0 || m_fault != PathFault::None) return false;
        if (m_at >= m_path.size()) return Stop(PathFault::CutOff);
        step.command = m_path[m_at];
        step.at = m_at;
        size_t args = 0, skip = 1;
        switch (step.command) {
            case PathCommand::LineTo:
            case PathCommand::MoveTo: args = 2, step.points = 1; break;
            case PathCommand::ArcTo: args = 9, step.points = 3; break;
            case PathCommand::Bezier: {
                if (m_at + 1 >= m_path.size()) return Stop(PathFault::CutOff);
                const uint32_t count = m_path[m_at + 1];
                step.points = static_cast<int32_t>(count) < 1 ? 0 : count;
                args = size_t{2} * step.points, skip = 2;
                break;
            }
            case PathCommand::EndFigure:
            case PathCommand::CloseFigure: step.points = 0, --m_figures; break;
            default: return Stop(PathFault::UnknownCommand);
        }
        if (m_path.size() - m_at < skip + args) return Stop(PathFault::CutOff);
        step.args = m_path.data() + m_at + skip;
        m_at += skip + args;
        return true;
    }
    PathFault Fault() const { return m_fault; }
    /// Words gone through, the figure count included; at a fault the index of the faulty command.
    size_t Position() const { return m_at; }

private:
    bool Stop(PathFault fault) {
        m_fault = fault;
        return false;
    }
    MDCPath m_path;
    uint32_t m_figures;
    size_t m_at = 1;
    PathFault m_fault = PathFault::None;
};

/// Collects a path; Words() can be handed on at any time between two figures. Reusable without new memory after Clear.
class PathBuilder {
public:
    PathBuilder() : m_words{0} {}
    void Clear() { m_words.assign(1, 0); }
    void MoveTo(float x, float y) { Put(PathCommand::MoveTo, x, y); }
    void LineTo(float x, float y) { Put(PathCommand::LineTo, x, y); }
    /// Angles in degrees.
    void ArcTo(const PlotBox& ellipse, PlotPoint start, float sweep, float chordAngle, float chordDeviation);
    /// 3k + 1 points, the first being the current one.
    void Bezier(std::span<const PlotPoint> points);
    void EndFigure() { m_words.push_back(PathCommand::EndFigure), ++m_words[0]; }
    void CloseFigure() { m_words.push_back(PathCommand::CloseFigure), ++m_words[0]; }
    uint32_t Figures() const { return m_words[0]; }
    MDCPath Words() const { return m_words; }

private:
    void Put(uint32_t command, float x, float y) {
        const uint32_t words[] = {command, PathWord(x), PathWord(y)};
        m_words.insert(m_words.end(), words, words + 3);
    }
    std::vector<uint32_t> m_words;
};

/// The words that the figures take, the figure count included; 0 for a damaged path.
size_t GetPathLength(MDCPath path);
/// The whole path: what comes from a file passes here once, before it enters a display list.
PathFault CheckPath(MDCPath path);
/// Makes room for a curve, which stays well inside its control points.
void GrowByCurve(PlotBox& box, const PlotPoint (&curve)[4]);
/// The box of all points, control points included and an arc by its whole ellipse; empty without points.
PlotBox PathBounds(MDCPath path);
/// Looks at the first 100 words: 0, or 3 with a line in the log at an unknown command.
int showPath(MDCPath path);
/// "Error: FillPath entered with an unknown path command: 0x06 at offset 04." for the operation's name.
std::string PathCommandError(const char* operation, MDCPath path, size_t wordIndex);
