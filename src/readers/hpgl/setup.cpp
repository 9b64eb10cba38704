/*
 * Turns the parameters of page and coordinate instructions into fields of the context, from which
 * ComputeUserToPlotMatrix derives the way from user units to the page. The scanner finds a handler
 * through the table at the end and passes it just the values it could read, so handlers decide by
 * their count. Those that change the matrix call FlushPen first.
 */
#include <algorithm>
#include <cmath>

#include "platform/rounding.h"
#include "readers/hpgl/instructions.h"
#include "readers/hpgl/labels.h"
#include "readers/hpgl/pens.h"
#include "readers/hpgl/transform.h"

// Page, coordinate system and the settings that hold for everything; comments and what has no effect on a drawing.

namespace {

/// The way to the page changes, but the pen stays where it is on the page.
template <class Change>
void ChangeScaling(HpglContext& context, Change change) {
    // Both positions are kept in user units, so they go to the page with the old matrix and back
    // with the new one. If a unit grows from 2 to 4 plot units, a pen at 10 becomes 5 and still
    // stands at 20.
    const HpglPoint pen = context.matrix.Apply(context.pen), saved = context.matrix.Apply(context.labels.savedPen);
    change();
    ComputeUserToPlotMatrix(context);
    context.pen = context.matrix.InverseTransformPoint(pen);
    context.labels.savedPen = context.matrix.InverseTransformPoint(saved);
}

void MovePenHome(HpglContext& context) {
    context.relative = context.penDown = context.penDownOutside = false;
    context.pen = {};
    SavePenPosition(context);
}

void HpglDefaults(HpglContext& context, HpglArguments) {
    FlushPen(context);
    FlushNodeBuffer(context);  // it still belongs to the window
    context.anchorCorner = {};
    context.fillType = 1;
    context.rasterFills = {};
    context.lineCap = 0x200, context.lineJoin = 0x2000, context.miterLimit = 5;
    context.inputWindow = {};
    context.lineType.present = context.lineType.unit = 0;
    context.lineType.patternLength = static_cast<float>(0.04 * context.GetDiagonal());
    context.savedLineType.patternLength = 0, context.savedLineType.unit = 0;
    context.relative = false;
    context.polygon.Clear();
    ChangeScaling(context, [&] { context.scalingOn = false; });
    SetDefaultLineTypes(context);
    context.colourRange = {0, 255, 0, 255, 0, 255};
    context.chordIsDeviation = context.mergeMode = false;
    context.screenType = 0;
    context.transparency = 1;
    SavePenPosition(context);
}

// Also marks the points as the drawing's own, which keeps a later plot size from replacing them by
// the default corners.
void SetP1P2(HpglContext& context, HpglPoint p1, HpglPoint p2) {
    // Without a distance between them nothing could be scaled.
    if (p2.x == p1.x) ++p2.x;
    if (p2.y == p1.y) ++p2.y;
    context.p1 = p1, context.p2 = p2;
    context.ownP1P2 = true;
    ComputeUserToPlotMatrix(context);
}

/// Both points; or the first one, and the second keeps its distance; or none: the corners of the page.
void InputP1P2(HpglContext& context, HpglArguments a, HpglPoint unit) {
    if (context.polygonMode) return;
    FlushPen(context);
    if (a.size() < 2) {
        DefaultP1P2(context);
        return ComputeUserToPlotMatrix(context);
    }
    const auto point = [&](size_t i) {
        return HpglPoint{double(RoundToInt(a[i] * unit.x)), double(RoundToInt(a[i + 1] * unit.y))};
    };
    const HpglPoint p1 = point(0);
    // With P1 (0, 0) and P2 (1000, 800), a lone new P1 of (100, 50) moves P2 to (1100, 850). A
    // third value without a fourth is ignored.
    SetP1P2(context, p1, a.size() >= 4 ? point(2) : context.p2 + (p1 - context.p1));
}

void HpglInputP1P2(HpglContext& context, HpglArguments a) { InputP1P2(context, a, {1, 1}); }
void HpglInputRelativeP1P2(HpglContext& context, HpglArguments a) { InputP1P2(context, a, PageCorner(context) * 0.01); }

void HpglInputWindow(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    FlushNodeBuffer(context);
    context.inputWindow = {};
    if (a.size() < 4) return;
    // The corners go through the matrix now, so a later change of scaling doesn't move the window.
    const PlotPoint first = context.matrix.Apply({a[0], a[1]}).ToPlot(),
                    last = context.matrix.Apply({a[2], a[3]}).ToPlot();
    context.inputWindow = {std::min(first.x, last.x), std::min(first.y, last.y), std::max(first.x, last.x),
                           std::max(first.y, last.y)};
}

void HpglScale(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    if (a.empty()) return ChangeScaling(context, [&] { context.scalingOn = false; });
    const double type = a.size() > 4 ? a[4] : 0;
    if (a.size() < 4 || type < 0 || type > 2) return;
    const bool byFactor = type == 2;
    // Type 2 needs exactly five values, with factors other than zero in second and fourth place;
    // the other types need two different limits on each axis. So 0,0,0,10 is refused, and the old
    // scaling stays.
    if (byFactor ? a.size() != 5 || a[1] == 0 || a[3] == 0 : a[0] == a[1] || a[2] == a[3]) return;
    // A share of 25 becomes 0.25; a missing one, or one outside 0 to 100, becomes one half.
    const auto share = [&](size_t i) { return i < a.size() && a[i] >= 0 && a[i] <= 100 ? a[i] / 100 : 0.5; };
    ChangeScaling(context, [&] {
        context.scalingOn = true;
        context.scaling = static_cast<HpglScaling>(static_cast<int>(type));
        context.xMin = a[0], context.xMax = a[1], context.yMin = a[2], context.yMax = a[3];
        context.left = share(5), context.bottom = share(6);
    });
}

void HpglRotate(HpglContext& context, HpglArguments a) {
    if (!context.polygonMode) {
        FlushPen(context);
        const int angle = a.empty() ? 0 : static_cast<int>(a[0]);
        // Other angles, such as 45 or -90, count as 0. Unlike in ChangeScaling the pen keeps its
        // user coordinates, so its place on the page turns with the axes.
        context.rotation = angle == 90 || angle == 180 || angle == 270 ? angle : 0;
        ComputeUserToPlotMatrix(context);
    }
    SavePenPosition(context);
}

void HpglPlotSize(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    const auto side = [&](size_t i, int otherwise) {
        return i < a.size() && a[i] >= 1 ? static_cast<int>(a[i]) : otherwise;
    };
    // A missing side comes from the sheet, which itself changes only when both are given. With a
    // sheet of 1000 by 800, a lone 500 gives a page of 500 by 800, and a later call without values
    // restores 1000 by 800.
    context.page = {side(0, context.sheet.length), side(1, context.sheet.width)};
    if (a.size() >= 2) context.sheet = context.page;
    if (!a.empty())
        context.Page().paper = {0, 0, static_cast<float>(context.page.width), static_cast<float>(context.page.length)};
    if (!context.ownP1P2) DefaultP1P2(context);
    ComputeUserToPlotMatrix(context);
}

void HpglAdvancePage(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    FlushNodeBuffer(context);
    // Many programs begin with it; only with a value it feeds an empty page too.
    if (!a.empty() || context.Page().HasContent()) context.AddPage();
    MovePenHome(context);
}

void HpglInitialize(HpglContext& context, HpglArguments) {
    // A polygon that was never finished ends here.
    context.polygonMode = context.figurePending = false;
    HpglDefaults(context, {});
    ResetLabels(context);
    MovePenHome(context);
    context.page = context.sheet;
    context.rotation = context.job.PclMode() == 1 ? UprightRotation(context.page) : 0;
    // No values means the corners of the page, so the page is set before. With polygonMode still
    // on, the call would do nothing.
    HpglInputP1P2(context, {});
    context.penWidthRelative = false;
    ResetPenWidths(context);
    context.penCount = kPensByDefault;
}

void HpglAnchorCorner(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    context.anchorCorner = a.size() < 2 ? HpglPoint{0, PageCorner(context).y} : HpglPoint{a[0], a[1]};
}

void HpglChordTolerance(HpglContext& context, HpglArguments a) {
    if (!context.polygonMode) context.chordIsDeviation = !a.empty() && a[0] == 1;
}

void HpglTransparency(HpglContext& context, HpglArguments a) {
    if (!context.polygonMode) context.transparency = a.empty() || a[0] != 0;
}

void HpglMergeControl(HpglContext& context, HpglArguments a) {
    if (context.polygonMode) return;
    FlushPen(context);
    const bool known = !a.empty() && (a[0] == 0 || a[0] == 1);
    context.mergeMode = known && a[0] == 1;
    // A valid second value replaces the opcode of the mode: 1 gives 168, 1,102 gives 102, but
    // 5,102 gives 252, since an unknown mode voids both. Raster sections take the opcode over as
    // their logical operation.
    context.mergeOpcode = context.mergeMode ? 168 : 252;
    if (known && a.size() > 1 && a[1] >= 0 && a[1] <= 255) context.mergeOpcode = static_cast<int>(a[1]);
}

// Text without quotes is passed over up to the semicolon, which stays unread; otherwise FindPair
// would take its letters for instructions.
void HpglComment(HpglContext& context, HpglArguments) {
    if (context.input.ReadQuotedString()) return;
    context.error = 4;
    // A comment without quotes ends with the instruction.
    while (!context.input.AtEnd() && context.input.Peek() != ';' && !context.input.AtSectionEnd()) context.input.Next();
}

void HpglBeginPlot(HpglContext& context, HpglArguments) {
    double kind, value;
    // The table lists no parameters, so the pairs are read here: 1 brings a quoted text, 2 to 5 a
    // number. After another kind nothing is skipped, and the next number counts as a kind.
    while (context.input.ReadNumber(kind))
        if (kind == 1) (void)context.input.ReadQuotedString();
        else if (kind >= 2 && kind <= 5) (void)context.input.ReadNumber(value);
}

// Having an entry makes these count as known instructions in the scanner, though the handler does
// nothing.
void HpglClearErrorState(HpglContext&, HpglArguments) {}

// One letter per parameter tells the scanner how to limit the value. The 0 means that none is
// required, so a handler must check the count before it reads one.
constexpr HpglInstruction kInstructions[] = {
    {"IN", "n", 0, HpglInitialize},
    {"DF", "", 0, HpglDefaults},
    {"IP", "nnnn", 0, HpglInputP1P2},
    {"IR", "aarr", 0, HpglInputRelativeP1P2},
    {"IW", "cccc", 0, HpglInputWindow},
    {"SC", "ccccnaa", 0, HpglScale},
    {"RO", "i", 0, HpglRotate},
    {"PS", "cc", 0, HpglPlotSize},
    {"PG", "n", 0, HpglAdvancePage},
    {"AC", "cc", 0, HpglAnchorCorner},
    {"CT", "i", 0, HpglChordTolerance},
    {"TR", "i", 0, HpglTransparency},
    {"MC", "ii", 0, HpglMergeControl},
    {"BP", "", 0, HpglBeginPlot},
    {"CO", "", 0, HpglComment},
    {"RP", "n", 0, HpglClearErrorState},
    {"SB", "n", 0, HpglClearErrorState},
    {"TD", "n", 0, HpglClearErrorState},
};

}  // namespace

// The scanner's table keeps pointers to these entries, so they must live as long as the program.
std::span<const HpglInstruction> SetupInstructions() { return kInstructions; }
