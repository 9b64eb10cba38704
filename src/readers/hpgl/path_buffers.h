#pragma once

#include <cstdint>
#include <vector>

#include "drawing/plot.h"
#include "readers/hpgl/geometry.h"

struct HpglContext;

/// Figures in user units.
class HpglPath {
public:
    enum Command : uint32_t { MoveTo, LineTo, Bezier, EndFigure, CloseFigure };  // a curve takes three steps
    struct Step {
        HpglPoint point;
        Command command;
    };
    void Clear() { m_steps.clear(), m_figures = 0; }
    bool Empty() const { return m_steps.empty(); }
    void Add(Command command, HpglPoint point) { m_steps.push_back({point, command}); }
    void End(Command command) { m_steps.push_back({{}, command}), ++m_figures; }
    std::vector<Step>& Steps() { return m_steps; }
    const std::vector<Step>& Steps() const { return m_steps; }
    uint32_t Figures() const { return m_figures; }

private:
    std::vector<Step> m_steps;
    uint32_t m_figures = 0;
};

/// Strokes of equal attributes that will share one node of the display list; plot units.
struct HpglNodeBuffer {
    std::vector<uint32_t> words;  // a path as drawing/path.h has it; empty or with figures
    PlotPathAttributes attributes;
    PlotBox box;
};

// What is drawn passes through three stations: the open path, then the node buffer, then the display list. Whoever adds
// a node of his own to the page calls FlushNodeBuffer first, so that the order of drawing holds; whoever changes an
// attribute of lines calls FlushPen first.

// These add to the open path, in polygon mode to the polygon. An open path begins by itself at the context's pen, so
// the pen is moved after the call.
void AddMoveTo(HpglContext& context, HpglPoint point);
void AddLineTo(HpglContext& context, HpglPoint point);
void AddBezier(HpglContext& context, HpglPoint control1, HpglPoint control2, HpglPoint end);
/// Nothing when the last figure of a polygon is closed already.
void AddCloseFigure(HpglContext& context);

/// Ends the open path and hands it on; the next line starts a new one at the pen.
void FlushPen(HpglContext& context);
/// Puts the collected strokes into the display list.
void FlushNodeBuffer(HpglContext& context);
/// Draws the outline of the polygon; figures that end with a pen-up move stay open.
void EdgePolygonBuffer(HpglContext& context);
void FillPolygonBuffer(HpglContext& context);
