/*
 * Collects outlines in the context's one polygon buffer and draws them as edges or areas. PM opens
 * and closes the buffer for the instructions between, and EP and FP draw what it holds. Rectangles
 * and wedges go through DrawShape, which uses the same buffer and so replaces a polygon collected
 * before. FT and RF only store how areas are to be filled. The table at the end is what the rest
 * of the reader gets to see.
 */
#include <algorithm>

#include "readers/hpgl/arcs.h"
#include "readers/hpgl/instructions.h"

// PM, the shapes that are closed by themselves, and how areas are filled.

namespace {

// Outside the mode only 0 has an effect, and inside only 1 and 2 have. 1 closes a figure and stays
// in the mode; 2 closes the last one and leaves it.
void HpglPolygonMode(HpglContext& context, HpglArguments a) {
    const double mode = a.empty() ? 0 : a[0];
    if (!context.polygonMode) {
        if (mode != 0) return;
        FlushPen(context);
        // Kept for EP and FP, which put it back after drawing; leaving the mode with 2 doesn't.
        context.penDownOutside = context.penDown;
        context.polygon.Clear();
        context.polygonMode = true;
        context.figurePending = false;
        context.figureStart = context.penBeforePolygon = context.pen;
        AddMoveTo(context, context.pen);
    } else if (mode == 1) {
        AddCloseFigure(context);
        context.pen = context.figureStart;
        context.figurePending = true;
    } else if (mode == 2) {
        AddCloseFigure(context);
        context.polygonMode = context.figurePending = false;
        // The pen returns to where it was when the mode began, whatever was drawn meanwhile.
        context.pen = context.penBeforePolygon;
    }
}

void HpglEdgePolygon(HpglContext& context, HpglArguments) {
    if (context.polygonMode) return;
    FlushPen(context);
    EdgePolygonBuffer(context);
    context.penDown = context.penDownOutside;
}

void HpglFillPolygon(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    // Set anew by every FP, so one without a number goes back from method 1 to the other.
    context.fillMethod = !a.empty() && a[0] == 1;
    FillPolygonBuffer(context);
    context.penDown = context.penDownOutside;
}

/// Collects one shape in the polygon's place and draws it.
template <class Shape>
void DrawShape(HpglContext& context, bool fill, Shape shape) {
    // An open polygon owns the buffer, and the Clear below would lose its figures.
    if (context.polygonMode) return;
    FlushPen(context);
    context.polygon.Clear();
    // The mode is on only while the shape adds its lines, so that they are collected; it must be
    // off again before the buffer is drawn.
    context.polygonMode = true;
    shape();
    context.polygonMode = false;
    if (fill) FillPolygonBuffer(context);
    else EdgePolygonBuffer(context);
}

void Rectangle(HpglContext& context, HpglPoint corner, bool fill) {
    DrawShape(context, fill, [&] { RectangleFromPen(context, corner); });
}

/// One without width or height still shows.
HpglPoint RelativeCorner(const HpglContext& context, HpglArguments a) {
    // A zero becomes one unit: 0, 500 with the pen at 100, 100 gives the corner 101, 600.
    return context.pen + HpglPoint{a[0] == 0 ? 1 : a[0], a[1] == 0 ? 1 : a[1]};
}

void HpglEdgeRectAbsolute(HpglContext& context, HpglArguments a) { Rectangle(context, {a[0], a[1]}, false); }
void HpglFillRectAbsolute(HpglContext& context, HpglArguments a) { Rectangle(context, {a[0], a[1]}, true); }
void HpglEdgeRectRelative(HpglContext& context, HpglArguments a) {
    Rectangle(context, RelativeCorner(context, a), false);
}
void HpglFillRectRelative(HpglContext& context, HpglArguments a) {
    Rectangle(context, RelativeCorner(context, a), true);
}

void DrawWedge(HpglContext& context, HpglArguments a, bool fill) {
    // DrawShape asks the same, but a full circle doesn't pass through it.
    if (context.polygonMode) return;
    const double chord = ChordAngle(context, a, 3, a[0], a[2]);
    // An edge of exactly 360 degrees is a plain circle, without the two radii a wedge would show.
    if (!fill && a[2] == 360) return Circle(context, a[0], chord);
    DrawShape(context, fill, [&] { Wedge(context, a[0], a[1], a[2], chord); });
}

void HpglEdgeWedge(HpglContext& context, HpglArguments a) { DrawWedge(context, a, false); }
void HpglFillWedge(HpglContext& context, HpglArguments a) { DrawWedge(context, a, true); }

void HpglFillType(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    const int type = a.empty() ? 1 : static_cast<int>(a[0]);
    // Must be read before the new type is stored. Options left out keep their values when the type
    // stays the same and take the defaults when it changes: FT4 after FT3,100,45 starts with the
    // defaults.
    const bool known = context.fillType == type;
    const auto option = [&](size_t index, double& stored, double otherwise) {
        if (index < a.size()) stored = a[index];
        else if (!known) stored = otherwise;
    };
    double& first = context.fillOption1;
    double& second = context.fillOption2;
    context.fillType = type;
    switch (type) {
        case 2: break;
        case 3:
        case 4:
            // The default is a hundredth of the diagonal. Only a spacing given just now is
            // converted below; a kept one has been converted already and would be scaled twice.
            option(1, first, 0.01 * context.GetDiagonal());
            option(2, second, 0);
            // What the instruction gives is in user units.
            if (a.size() > 1) first = context.matrix.ApplyVector({first, 0}).Length();
            break;
        case 10: option(1, first, 50); break;
        case 11:
            option(1, first, 1);
            option(2, second, 0);
            if (second != 1) second = 0;
            break;
        case 21:
            option(1, first, 1);
            if (first < 1 || first > 6) first = 1;
            break;
        case 22: option(1, first, 0); break;
        // Type 1 and unknown types end here. The options stay, but count for nothing once another
        // type is chosen.
        default: context.fillType = 1;
    }
}

void HpglRasterFillDefinition(HpglContext& context, HpglArguments a) {
    auto& fills = context.rasterFills;
    if (a.empty()) fills = {};
    if (a.empty() || a[0] < 1 || a[0] > static_cast<double>(fills.size())) return;
    HpglRasterFill& fill = fills[static_cast<size_t>(a[0]) - 1];
    // A number without a usable size leaves this one definition empty.
    fill = {};
    if (a.size() < 3 || a[1] < 1 || a[1] > 255 || a[2] < 1 || a[2] > 255) return;
    const size_t size = static_cast<size_t>(a[1]) * static_cast<size_t>(a[2]);
    std::vector<uint8_t> pens;
    // The pens aren't among the arguments but are read straight from the input, at most width
    // times height of them. RF1,2,2,1,0 reads 1 and 0, and the two missing ones become 0.
    for (double pen; pens.size() < size && context.input.ReadNumber(pen);)
        pens.push_back(static_cast<uint8_t>(std::clamp(pen, 0.0, 255.0)));
    if (pens.empty()) return;
    pens.resize(size);  // what isn't given is paper
    fill = {static_cast<int>(a[1]), static_cast<int>(a[2]), std::move(pens)};
}

// The number in each row is how many arguments its handler reads without checking; those with 0
// check for themselves. The fourth of a wedge is optional and goes to ChordAngle.
constexpr HpglInstruction kInstructions[] = {
    {"PM", "i", 0, HpglPolygonMode},       {"EP", "", 0, HpglEdgePolygon},
    {"FP", "i", 0, HpglFillPolygon},       {"EA", "cc", 2, HpglEdgeRectAbsolute},
    {"RA", "cc", 2, HpglFillRectAbsolute}, {"ER", "cc", 2, HpglEdgeRectRelative},
    {"RR", "cc", 2, HpglFillRectRelative}, {"EW", "caaa", 3, HpglEdgeWedge},
    {"WG", "caaa", 3, HpglFillWedge},      {"FW", "caaa", 3, HpglFillWedge},
    {"FT", "icr", 0, HpglFillType},        {"RF", "iii", 0, HpglRasterFillDefinition},
};

}  // namespace

std::span<const HpglInstruction> PolygonInstructions() { return kInstructions; }
