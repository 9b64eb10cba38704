#pragma once

#include "drawing/engine/age_types.h"

/// A path: word 0 is the number of figures, then commands with their operands (fixed-point numbers).
using AgePath = std::vector<AgeFixed>;
using AgePathView = std::span<const AgeFixed>;

enum AgeCommand : AgeFixed {
    AgeLineTo = 0,       // x, y
    AgeMoveTo = 1,       // x, y
    AgeArcTo = 2,        // box corner x, y; opposite corner x, y; start x, y; sweep; angle step or 0; tolerance
    AgeBezier = 3,       // n, then n points x, y: the start, then two control points and an end point in turn
    AgeEndFigure = 4,
    AgeCloseFigure = 5,  // back to the figure's first point
};

/// Builds a path from numbers in floating point. Coordinates that are no finite number are refused: they are left out
/// and Finite() turns false.
class AgePathBuilder {
public:
    void MoveTo(double x, double y) { Command(AgeMoveTo, {x, y}); }
    void LineTo(double x, double y) { Command(AgeLineTo, {x, y}); }
    /// Sweep and angle step in radians; a positive sweep turns counter-clockwise on the page.
    void ArcTo(double x1, double y1, double x2, double y2, double startX, double startY, double sweep,
               double angleStep, double tolerance) {
        Command(AgeArcTo, {x1, y1, x2, y2, startX, startY, sweep, angleStep, tolerance});
    }
    /// x, y pairs; 3k + 1 points.
    void Bezier(std::span<const double> coordinates);
    void EndFigure() { End(AgeEndFigure); }
    void CloseFigure() { End(AgeCloseFigure); }

    bool Finite() const { return m_finite; }
    const AgePath& Path() const { return m_path; }
    void Clear();

private:
    void Command(AgeCommand command, std::initializer_list<double> operands);
    void End(AgeCommand command);
    AgePath m_path{0};
    bool m_finite = true;
};

/// A number as the engine takes it (truncated toward zero, saturated). False for what is not finite.
[[nodiscard]] bool ToAgeFixed(double value, AgeFixed& fixed);

/// Walks the commands of a path up to its last figure and never beyond the given words. A stage that needs a flattened
/// path says so; the walk then ends at the first curve. Diagnostics go to standard output.
class AgePathReader {
public:
    enum Accepts { AllCommands, FlatOnly, FlatOnlyHexOffset };  // the last: "0x" before the offset of a curve

    AgePathReader(AgePathView path, const char* stage, Accepts accepts = FlatOnly)
        : m_path(path), m_stage(stage), m_accepts(accepts), m_figures(path.empty() ? 0 : path[0]) {}

    /// The next command; false after the last figure or at a fault.
    bool Next() {
        if (m_figures == 0) return false;
        m_at = m_next;
        if (m_at < m_path.size()) {
            m_command = m_path[m_at];
            if ((m_command == AgeLineTo || m_command == AgeMoveTo) && m_path.size() - m_at >= 3) {
                m_next = m_at + 3;
                return true;
            }
            if (m_command == AgeEndFigure || m_command == AgeCloseFigure) {
                m_next = m_at + 1;
                --m_figures;
                return true;
            }
        }
        return NextRare();
    }
    AgeFixed Command() const { return m_command; }
    AgePoint Point() const { return {m_path[m_at + 1], m_path[m_at + 2]}; }
    /// The words of the command, the command word first.
    AgePathView Words() const { return m_path.subspan(m_at, m_next - m_at); }
    size_t Offset() const { return m_at; }
    size_t End() const { return m_next; }
    AgeResult Result() const { return m_result; }

    /// What follows the present command; false when that is not `command`.
    bool FollowedBy(AgeFixed command) const {
        return m_figures != 0 && m_next < m_path.size() && m_path[m_next] == command;
    }
    /// The same for `LineTo` and `MoveTo` with their point.
    bool FollowedBy(AgeFixed command, AgePoint& point) const {
        if (!FollowedBy(command) || m_path.size() - m_next < 3) return false;
        point = {m_path[m_next + 1], m_path[m_next + 2]};
        return true;
    }

private:
    bool NextRare();
    AgePathView m_path;
    const char* m_stage;
    Accepts m_accepts;
    AgeFixed m_figures;
    AgeFixed m_command = 0;
    size_t m_at = 0, m_next = 1;
    AgeResult m_result = AGE_SUCCESS;
};

/// Factors of a transform have more fraction bits than lengths: with 13 the far end of a sheet would lie pixels away.
constexpr int kAgeFactorBits = 21;
constexpr AgeFixed kAgeFactorOne = AgeFixed{1} << kAgeFactorBits;

/// 3 x 3 matrix for row vectors: x' = x m00 + y m10 + m20, y' = x m01 + y m11 + m21. m20 and m21 are lengths, all
/// others factors.
struct AgeTransform {
    AgeFixed m00 = kAgeFactorOne, m01 = 0, m02 = 0, m10 = 0, m11 = kAgeFactorOne, m12 = 0, m20 = 0, m21 = 0,
             m22 = kAgeFactorOne;
};

/// Checks every command and copies the words that the walk covers. Applies no transform.
AgeResult DoMergeAndTransformPath(AgePathView path, AgePath& copy);
/// The check alone.
AgeResult CheckAgePath(AgePathView path);
