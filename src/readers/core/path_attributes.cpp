/*
 * Works out how a path is to look, from its own record, its pen and the options of the pen set.
 * BuildPathAttributes fills m_attributes with the help of LineWidth, ColourOf and WhiteAsBlack,
 * then ends in SetDashes, which reads the style, line type and width stored just before.
 * RasterOperationOf stands apart, since its result depends on whether the node is stroked or
 * filled. Widths rest on m_ratio and on the target's mapping, so SetMapping has to come first.
 */
#include <algorithm>
#include <cmath>

#include "platform/rounding.h"
#include "readers/core/plot_renderer.h"

// What the pen set and the options make of a drawing's own attributes.

namespace {

/// A length of dashes is in the drawing's units or in millimetres.
double PlotUnits(double length, int32_t unit) { return unit ? length * kPlotUnitsPerMillimetre : length; }

/// The line styles of pens from 1 on: dashes and gaps in widths of the line.
struct PenDashes {
    // Dashes and gaps take turns, beginning with a dash, so the count is even.
    int count;
    int widths[6];
};
// Indexed by the pen's line style less one: style 2 finds {1, 3}, a dash of one width and a gap of
// three.
constexpr PenDashes kPenStyles[] = {{2, {8, 4}}, {2, {1, 3}}, {4, {10, 4, 1, 4}}, {6, {10, 4, 1, 4, 1, 4}}};

}  // namespace

// The comparison is under the mask kWhite, so bits beyond the mask don't keep a colour from
// counting as white. A whiteAsBlack other than 1 changes nothing.
uint32_t PlotRenderer::WhiteAsBlack(uint32_t colour) const {
    return m_penSet.whiteAsBlack == 1 && (colour & kWhite) == kWhite ? kBlack : colour;
}

uint32_t PlotRenderer::ColourOf(uint32_t drawing, const PenEntry& pen) const {
    const uint32_t colour = Uses(kColourFromDrawing) ? drawing : pen.colour;
    // Grey is made only for direct colour, and only where the target has at most 8 bits a pixel;
    // deeper targets keep the colour.
    if (!m_params.directColour || !m_params.greyConversion || m_target.GetCurrentBitmap()->BitsPerPixel() > 8)
        return colour;
    // The weights add up to 128, which the shift by 7 divides out: white stays 38 * 255 + 75 * 255
    // + 15 * 255 >> 7 = 255, and pure red becomes 9690 >> 7 = 75.
    const int grey = (38 * RedOf(colour) + 75 * GreenOf(colour) + 15 * BlueOf(colour)) >> 7;
    return Rgb(grey, grey, grey);
}

// The steps have an order: the width in its own unit, then the scale, then the limits. The limits
// are in pixels of the target, so applying them before the scale would let the division move the
// width out of them again.
int32_t PlotRenderer::LineWidth(const PlotPathAttributes& node, const PenEntry& pen) const {
    if (m_params.hairlines) return 0;
    // Parts of a pixel are dropped, 2.7 counting as 2, and the size goes through the mapping in
    // force. The sign is taken off because an axis may run backwards.
    const auto pixels = [this](float count) {
        const int whole = RoundToInt(std::trunc(count));
        return std::abs(m_target.DPtoLP(IntSize{whole, whole}).cx);
    };
    int width;
    if (Uses(kWidthFromDrawing)) width = RoundToInt(double{node.width} * kPlotUnitsPerMillimetre);
    else if (pen.widthUnit == kUnitInch) width = RoundToInt(double{pen.width} * kPlotUnitsPerInch);
    else if (pen.widthUnit == kUnitPixel) width = pixels(pen.width);
    else if (pen.widthUnit == kUnitTenthMillimetre) width = RoundToInt(pen.width * (kPlotUnitsPerMillimetre / 10.0));
    else width = RoundToInt(double{pen.width} * kPlotUnitsPerMillimetre);
    // Dividing by the ratio undoes the zoom: at a ratio of 0.5 a width of 100 becomes 200 units,
    // which the mapping halves again, so the line covers as many pixels as at a ratio of 1.
    if (!m_penSet.scaleWidths) width = RoundToInt(std::trunc(width / m_ratio));
    if (m_penSet.minimumWidth != 0) width = std::max(width, pixels(m_penSet.minimumWidth));
    // Applied last, so the maximum wins where the two limits cross. Zero stands for no limit in
    // both.
    if (m_penSet.maximumWidth != 0) width = std::min(width, pixels(m_penSet.maximumWidth));
    return width;
}

// Takes merge modes of drawings as well as effects of pens. Numbers from 1 to 16 pass as they are,
// a few others are translated, and an unknown one ends as 13.
int32_t PlotRenderer::RasterOperation(int mergeMode) const {
    int operation = 13;
    if (mergeMode >= 1 && mergeMode <= 16) operation = mergeMode;
    else if (mergeMode == 90) operation = 6;
    else if (mergeMode == 102 || mergeMode == 204) operation = 7;
    else if (mergeMode == 160 || mergeMode == 168) operation = 15;
    // The depth of the target has the last word: mode 90 gives 6, which becomes 7 in one bit and
    // stays 6 elsewhere. Mode 160 gives 15, which one-bit targets keep and deeper ones replace by
    // 9.
    if (m_target.GetCurrentBitmap()->BitsPerPixel() == 1) return operation == 6 ? 7 : operation;
    return operation == 13 || operation == 6 ? operation : 9;
}

/// Areas take part in XOR by the light of their colour, as on plotters: drawn before and after a black shape, they
/// leave the shape in their own colour and nothing around it. Lines invert what lies beneath, or black ones would be
/// lost.
int32_t PlotRenderer::RasterOperationOf(const PlotPathAttributes& node, bool stroke) const {
    constexpr int kXor = 90;
    // Without the option the pen's effect decides for lines and areas alike, and the special case
    // for areas below is not reached.
    if (!Uses(kMergeFromDrawing)) return RasterOperation(m_penSet.Pen(node.pen).effect);
    if (stroke || node.mergeMode != kXor) return RasterOperation(node.mergeMode);
    return m_target.GetCurrentBitmap()->BitsPerPixel() == 1 ? kRop2NotXorPen : kRop2XorPen;
}

// What is built here holds for every node that shares the record, so nothing may depend on a
// single node. DrawPathNode adds the box, the clip, the raster operation and the final grey level
// for each.
void PlotRenderer::BuildPathAttributes(const PlotPathAttributes& node) {
    const PenEntry& pen = m_penSet.Pen(node.pen);
    // Starting from blank attributes keeps dashes or hatching of the previous record from showing
    // up in this one.
    MarkerAttributes& a = m_attributes = {};
    a.greyLevel = pen.greyIndex;
    a.width = LineWidth(node, pen);
    a.colour = ColourOf(node.colour, pen);
    if (Uses(kLineTypeFromDrawing)) {
        a.patternUnit = node.patternUnit;
        if (node.hasLineType) {
            a.style = kMarkerDashed;
            a.lineType = node.lineType;
            a.patternLength = RoundToInt(std::trunc(node.patternLength));
        }
    } else if (pen.lineStyle >= 1 && pen.lineStyle <= static_cast<int>(std::size(kPenStyles))) {
        // Here lineType is a pen style from 1 to 4 and not a key of m_lineTypes. SetDashes tells
        // the two apart by the same option.
        a.style = kMarkerDashed;
        a.lineType = pen.lineStyle;
    }
    if (Uses(kFillFromDrawing)) {
        a.fillType = node.fillType;
        a.hatchSpacing = node.fillSpacing;
        a.hatchAngle = node.fillAngle;
    }
    // Has to come before WhiteAsBlack, so that a pen made white by its grey index is still turned
    // black where the pen set asks for it.
    if (!Uses(kShadedHalftone) && a.greyLevel == 16) a.colour = kWhite;
    a.colour = WhiteAsBlack(a.colour);
    a.winding = node.fillMode;
    const bool capsFromDrawing = Uses(kCapsFromDrawing);
    a.lineEnd = static_cast<uint32_t>(capsFromDrawing ? node.lineCap : pen.endCap);
    a.lineJoin = static_cast<uint32_t>(capsFromDrawing ? node.lineJoin : pen.join);
    a.miterLimit = capsFromDrawing ? node.miterLimit : pen.miterLimit;
    a.hatchAnchorX = RoundToInt(node.hatchAnchorX), a.hatchAnchorY = RoundToInt(node.hatchAnchorY);
    a.colourTarget = m_params.directColour;
    a.luminanceHalftone = Uses(kShadedHalftone);
    // On thin and on dotted lines nobody sees the shape of ends and joins.
    const bool dotted = node.hasLineType && node.lineType >= -1 && node.lineType <= 1;
    // With a ratio of 1 this takes in widths up to 20 units, with 0.5 up to 40.
    if (2 * m_ratio * a.width <= 40 || dotted) a.lineEnd = kEndRound, a.lineJoin = kJoinRound;
    // Comes last, as the dashes are derived from the style, pattern and width set above.
    SetDashes();
}

void PlotRenderer::SetDashes() {
    MarkerAttributes& a = m_attributes;
    if (!Uses(kLineTypeFromDrawing)) {
        if (a.style != kMarkerDashed) return;
        // The index is in range, because without line types of the drawing the style is dashed
        // only for pen styles the table has.
        const PenDashes& style = kPenStyles[a.lineType - 1];
        // The upper bound keeps the products in range: the longest entry gives 10 * 2^24, well
        // below 2^31.
        const int width = std::clamp(a.width, kPlotUnitsPerMillimetre / 4, 1 << 24);  // or thin ones would look solid
        a.dashCount = style.count;
        for (size_t i = 0; i < static_cast<size_t>(style.count); ++i) a.dashes[i] = style.widths[i] * width;
        return;
    }
    const LineTypeEntry* const type = m_lineTypes.Find(a.lineType);
    // Type 0 counts only where the record asked for a line type. An unknown type leaves the line
    // without dashes.
    if (!type || (a.lineType == 0 && a.style != kMarkerDashed)) return;
    // The total is taken over the segments that are kept, so the pattern keeps its full length
    // even when the list is cut.
    const int count = std::clamp(type->count, 0, MarkerAttributes::kMaxDashes);
    double total = 0;
    for (size_t i = 0; i < static_cast<size_t>(count); ++i) total += type->segments[i];
    if (total <= 0) return;
    a.dashCount = count;
    // Segments are shares of the pattern's length: 3 and 1 in a length of 1000 give 750 and 250.
    const double length = PlotUnits(a.patternLength, a.patternUnit);
    for (size_t i = 0; i < static_cast<size_t>(a.dashCount); ++i)
        a.dashes[i] = RoundToInt(std::trunc(0.5 + length * type->segments[i] / total));
}
