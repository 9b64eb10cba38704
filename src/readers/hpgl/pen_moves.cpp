#include <algorithm>

#include "readers/hpgl/arcs.h"
#include "readers/hpgl/instructions.h"
#include "readers/hpgl/labels.h"
#include "readers/hpgl/pens.h"

// PU, PD, PA, PR, arcs, circles, curves and encoded polylines.

namespace {

/// A point of PU, PD, PA or PR; relative ones add up.
bool NextPoint(HpglContext& context, HpglPoint& point) {
    if (!context.input.ReadPoint(point)) return false;
    if (context.relative) point += context.pen;
    return true;
}

/// One move of the pen, drawing or not; the figure that waits for its first point starts there.
void MovePen(HpglContext& context, HpglPoint to, bool draw) {
    if (context.polygonMode) {
        if (context.figurePending) OpenPendingFigure(context, to);
        else if (draw) AddLineTo(context, to);
        else AddMoveTo(context, to);
        context.pen = to;
        return;
    }
    if (draw) AddLineTo(context, to);
    context.pen = to;
    if (context.labels.symbolMode) DrawSymbolAtPen(context);
}

void SetPenDown(HpglContext& context, bool down) {
    context.penDown = down;
    if (!context.polygonMode) context.penDownOutside = down;
}

void LiftPen(HpglContext& context) {
    if (context.polygonMode) {
        if (!context.figurePending) AddMoveTo(context, context.pen);
    } else {
        FlushPen(context);
    }
    SetPenDown(context, false);
}

/// A dot, unless a line follows from here.
void LowerPen(HpglContext& context) {
    OpenPendingFigure(context, context.pen);
    AddLineTo(context, context.pen);
    SetPenDown(context, true);
}

void HpglPenUp(HpglContext& context, HpglArguments) {
    HpglPoint point;
    if (!context.polygonMode) FlushPen(context);
    bool moved = false;
    for (; NextPoint(context, point); moved = true) MovePen(context, point, false);
    if (!moved) return LiftPen(context);
    SetPenDown(context, false);
    SavePenPosition(context);
}

void HpglPenDown(HpglContext& context, HpglArguments) {
    HpglPoint point;
    bool moved = false;
    for (; NextPoint(context, point); moved = true) MovePen(context, point, true);
    if (!moved) return LowerPen(context);
    SetPenDown(context, true);
    SavePenPosition(context);
}

void PlotTo(HpglContext& context, bool relative) {
    context.relative = relative;
    for (HpglPoint point; NextPoint(context, point);) MovePen(context, point, context.penDown);
    SavePenPosition(context);
}

void HpglPlotAbsolute(HpglContext& context, HpglArguments) { PlotTo(context, false); }
void HpglPlotRelative(HpglContext& context, HpglArguments) { PlotTo(context, true); }

void ArcAround(HpglContext& context, HpglPoint centre, HpglArguments a) {
    const double radius = (context.pen - centre).Length();
    ArcAroundCentre(context, centre, a[2], ChordAngle(context, a, 3, radius, a[2]));
    SavePenPosition(context);
}

void HpglArcAbsolute(HpglContext& context, HpglArguments a) { ArcAround(context, {a[0], a[1]}, a); }
void HpglArcRelative(HpglContext& context, HpglArguments a) {
    ArcAround(context, context.pen + HpglPoint{a[0], a[1]}, a);
}

void HpglArcThreePoint(HpglContext& context, HpglArguments a) {
    ThreePointArc(context, {a[0], a[1]}, {a[2], a[3]}, a);
    SavePenPosition(context);
}

void HpglArcThreePointRelative(HpglContext& context, HpglArguments a) {
    ThreePointArc(context, context.pen + HpglPoint{a[0], a[1]}, context.pen + HpglPoint{a[2], a[3]}, a);
    SavePenPosition(context);
}

void HpglCircle(HpglContext& context, HpglArguments a) {
    const bool usable = a.size() < 2 || context.chordIsDeviation || (a[1] >= 0 && a[1] <= 360);
    Circle(context, a[0], ChordAngle(context, usable ? a : a.first(1), 1, a[0], 360));
}

void Curves(HpglContext& context, bool relative) {
    HpglPoint points[3];
    const auto next = [&](HpglPoint& point) {
        if (!context.input.ReadNumber(point.x) || !context.input.ReadNumber(point.y)) return false;
        if (relative) point += context.pen;  // where the last curve has ended
        return true;
    };
    while (next(points[0])) {
        if (!next(points[1]) || !next(points[2])) {
            context.error = 4;
            return;
        }
        OpenPendingFigure(context, context.pen);
        if (context.penDown || context.polygonMode) AddBezier(context, points[0], points[1], points[2]);
        context.pen = points[2];
    }
}

void HpglBezierAbsolute(HpglContext& context, HpglArguments) { Curves(context, false); }
void HpglBezierRelative(HpglContext& context, HpglArguments) { Curves(context, true); }

/// The state of one PE instruction.
class EncodedPolyline {
public:
    explicit EncodedPolyline(HpglContext& context) : m_context(context), m_input(context.input) {}

    void Run() {
        while (!m_input.AtEnd()) {
            const int byte = m_input.Next();
            double number;
            switch (byte) {
                case '\r':
                case '\n': continue;
                case '7': m_base32 = true; continue;
                case '9': m_rectangles = true; continue;
                case '=': m_relative = false; continue;
                case '<': m_penUp = true, m_rectangles = false; continue;
                case ';': return Finish();
                case ':':
                    if (!Number(number)) return Abandon();
                    SelectPen(m_context, number);
                    continue;
                case '>':
                    if (!Number(number)) return Abandon();
                    m_fractionBits = static_cast<int>(std::clamp(number, -30.0, 60.0));
                    continue;
                default:
                    m_input.MoveTo(m_input.Position() - 1);
                    if (!(m_rectangles ? Rectangle() : Point())) return Abandon();
            }
        }
        Finish();
    }

private:
    using PeNumber = HpglCursor::PeNumber;

    bool Number(double& value) { return m_input.ReadPeNumber(m_base32, 0, value) == PeNumber::Complete; }
    PeNumber Pair(HpglPoint& point) {
        const PeNumber x = m_input.ReadPeNumber(m_base32, m_fractionBits, point.x);
        return x == PeNumber::Complete ? m_input.ReadPeNumber(m_base32, m_fractionBits, point.y) : x;
    }

    // False when the data can't be understood; a flag in place of a number leaves the point out.
    bool Point() {
        HpglPoint point;
        if (const PeNumber read = Pair(point); read != PeNumber::Complete) return read == PeNumber::Flag;
        if (m_relative) point += m_context.pen;
        if (m_penUp && !m_context.polygonMode) FlushPen(m_context);
        MovePen(m_context, point, !m_penUp);
        SetPenDown(m_context, !m_penUp);
        m_penUp = false;
        m_relative = true;
        return true;
    }

    bool Rectangle() {
        HpglPoint corner, size;
        PeNumber read = Pair(corner);
        if (read == PeNumber::Complete) read = Pair(size);
        if (read != PeNumber::Complete) return read == PeNumber::Flag;
        if (m_relative) corner += m_context.pen;
        if (m_context.polygonMode) return true;
        FlushPen(m_context);
        m_context.polygon.Clear();
        m_context.polygonMode = true;
        m_context.pen = corner;
        RectangleFromPen(m_context, corner + size);
        m_context.polygonMode = false;
        FillPolygonBuffer(m_context);
        if (m_context.labels.symbolMode) DrawSymbolAtPen(m_context);
        m_relative = true;
        SetPenDown(m_context, false);
        return true;
    }

    void Finish() {
        if (m_penUp && !m_rectangles) LiftPen(m_context);
        SavePenPosition(m_context);
    }

    /// What is left of the data must not be taken for instructions.
    void Abandon() {
        m_context.error = 5;
        for (; !m_input.AtEnd() && m_input.Peek() != ';'; m_input.Next())
            if (m_input.AtSectionEnd()) break;
        SavePenPosition(m_context);
    }

    HpglContext& m_context;
    HpglCursor& m_input;
    bool m_base32 = false, m_rectangles = false, m_relative = true, m_penUp = false;
    int m_fractionBits = 0;
};

void HpglPolylineEncoded(HpglContext& context, HpglArguments) { EncodedPolyline(context).Run(); }

constexpr HpglInstruction kInstructions[] = {
    {"PU", "", 0, HpglPenUp},
    {"PD", "", 0, HpglPenDown},
    {"PA", "", 0, HpglPlotAbsolute},
    {"PR", "", 0, HpglPlotRelative},
    {"PE", "", 0, HpglPolylineEncoded},
    {"AA", "ccaa", 3, HpglArcAbsolute},
    {"AR", "ccaa", 3, HpglArcRelative},
    {"AT", "cccca", 4, HpglArcThreePoint},
    {"RT", "cccca", 4, HpglArcThreePointRelative},
    {"CI", "ca", 1, HpglCircle},
    {"BZ", "", 0, HpglBezierAbsolute},
    {"BR", "", 0, HpglBezierRelative},
};

}  // namespace

std::span<const HpglInstruction> PenMoveInstructions() { return kInstructions; }
