/*
 * Keeps the drawing state that the attribute objects of a W2D stream set, and turns it into plot
 * attributes. The On overloads store colours, palette and alignment in the pass, and paper and
 * transform in the shared DwfReadState. Settle checks the transform once, against a first point,
 * and may move the drawing. Attributes then combines the stored state with the transform's scale,
 * so its result depends on what came earlier in the stream.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "kits/dwf/w2d_colours.h"
#include "readers/dwf/paper_size.h"
#include "readers/dwf/render_pass.h"

namespace {

constexpr double kMillimetresPerInch = 25.4;
/// Drawings don't begin so far from their paper, in plot units.
constexpr double kFarAway = 100 * kPlotUnitsPerInch;

// Hatch lines closer than this get their spacing worked out anew in Attributes.
constexpr double kClosestHatch = 16;  // plot units

/// The line types of plots for the line patterns 0 to 35.
constexpr int8_t kLineTypes[] = {0, 0, 2, 1, 4, 2, 2, 3, 2, 2, 3, 5, 6, 5, 7, 4, 8, 8,
                                 3, 2, 4, 7, 7, 1, 5, 6, 4, 8, 7, 7, 7, 7, 0, 0, 0, 0};

struct Hatch {
    int32_t type;
    float angle;
};
/// For the fill patterns 0 to 10.
constexpr Hatch kHatches[] = {{1, 0},   {1, 0},  {4, 0},  {4, 45}, {4, 45}, {3, 0},
                              {3, 135}, {3, 45}, {4, 90}, {3, 90}, {1, 0}};

constexpr int32_t kCaps[] = {0x200, 0x100, 0, 0x300};    // butt, square, round, diamond
constexpr int32_t kJoins[] = {0x2000, 0x1000, 0, 0x4000};  // miter, bevel, round, diamond

template <class T, size_t N>
const T& At(const T (&table)[N], int32_t index) {
    // An index outside the table falls back to the first entry: fill pattern 11 gives the same
    // hatch as pattern 0.
    return table[index >= 0 && index < static_cast<int32_t>(N) ? index : 0];
}

uint32_t ColourOf(const W2dRgba& c) { return Rgb(c.red, c.green, c.blue); }

}  // namespace

DwfRenderPass::DwfRenderPass(DwfReadState& state) : m_state(state), m_palette(DefaultW2dColours(600)) {}

// This replaces the whole palette, so it also undoes earlier changes to it.
void DwfRenderPass::On(const W2dHeader& header) { m_palette = DefaultW2dColours(header.version); }

void DwfRenderPass::On(const W2dColour& colour) {
    if (colour.index >= 0) {
        // Indices above 255 share the last palette entry, which keeps the lookup inside the table.
        m_pen = std::min(colour.index, 255);
        m_colour = m_palette[static_cast<size_t>(m_pen)];
        m_colour.alpha = 255;
        return;
    }
    m_colour = colour.colour;
    // This applies to colours given directly; indexed ones have returned above. The alpha stays as
    // it was.
    if (m_state.whiteToBlack && ColourOf(m_colour) == kWhite) m_colour = {0, 0, 0, m_colour.alpha};
    // A direct colour still needs a pen number, so the palette entry with the smallest squared
    // distance lends its own. Differences of 3, 4 and 0 give 25. On a tie the lowest index wins,
    // and m_colour itself stays exact.
    int nearest = std::numeric_limits<int>::max();
    for (size_t i = 0; i < m_palette.size(); ++i) {
        const int red = m_palette[i].red - m_colour.red, green = m_palette[i].green - m_colour.green,
                  blue = m_palette[i].blue - m_colour.blue;
        const int distance = red * red + green * green + blue * blue;
        if (distance < nearest) nearest = distance, m_pen = static_cast<int32_t>(i);
    }
}

/// A drawing on black prints black on white.
void DwfRenderPass::On(const W2dBackground& background) {
    const W2dRgba colour =
        background.index < 0 ? background.colour : m_palette[static_cast<size_t>(std::min(background.index, 255))];
    if (ColourOf(colour) != kBlack) return;
    // Swapping the entries affects indexed colours chosen from now on; the current m_colour is not
    // changed.
    for (W2dRgba& entry : m_palette) {
        if (ColourOf(entry) == kBlack) entry = {255, 255, 255, entry.alpha};
        else if (ColourOf(entry) == kWhite) entry = {0, 0, 0, entry.alpha};
    }
}

void DwfRenderPass::On(const W2dColourMap& map) { std::ranges::copy(map.entries, m_palette.begin()); }

void DwfRenderPass::On(const W2dTextAlignment& alignment) {
    // Other values leave the previous alignment in force.
    if (alignment.place <= 2) m_alignment = alignment.place;
}

void DwfRenderPass::On(const W2dEmbeddedFont& font) {
    m_state.Miss(m_state.AddFont(font.logfont, font.typeface, font.data));
}

/// A stream that nobody placed fills the paper with its view.
void DwfRenderPass::On(const W2dView& view) {
    // Converted to double first, because the difference of two large coordinates may not fit an
    // integer.
    const double width = double(view.high.x) - view.low.x, height = double(view.high.y) - view.low.y;
    if (m_state.placed) {
        // Some writers leave out the way from their drawing to the paper: the paper is where the view is.
        const PlotPoint a = Map(view.low), b = Map(view.high);
        // The centre of the view decides whether it is on the paper. With y downwards and the
        // lower left corner at (0, 0), places on the paper have a y from minus the height to 0.
        const double x = (double(a.x) + b.x) / 2, y = (double(a.y) + b.y) / 2;
        const bool onPaper = x >= 0 && x <= m_state.paperWidth * kPlotUnitsPerInch && y <= 0 &&
                             y >= -m_state.paperHeight * kPlotUnitsPerInch;
        // After Settle the corner stays as it is. The smallest x and largest y make the lower left
        // one.
        if (!m_state.settled && !onPaper) m_state.paperCorner = {std::min(a.x, b.x), std::max(a.y, b.y)};
        return;
    }
    if (m_state.plotInfo || !(width > 0 && height > 0)) return;
    // The larger ratio wins, so the view covers the paper both ways and may run over in one. A
    // view of 1000 x 500 on 10 x 10 inches takes 0.02 inch per unit and becomes 20 inches wide.
    const double scale = kPlotUnitsPerInch * std::max(m_state.paperWidth / width, m_state.paperHeight / height);
    m_state.transform = {scale, 0, 0, scale, -view.low.x * scale, -view.low.y * scale};
}

void DwfRenderPass::On(const W2dPlotInfo& info) {
    const DwfPaperSize paper = PaperSizeOf(info);
    const double factor = paper.inches ? kPlotUnitsPerInch : kPlotUnitsPerMillimetre;
    // The matrix has three columns; the factor turns its paper units into plot units, as it does
    // for the margins below.
    DwfTransform transform = DwfTransform::FromMatrix(info.toPaper, 3, factor);
    transform.dx += factor * info.left;
    transform.dy += factor * info.bottom;
    if (!transform.IsUsable()) return;
    // Kept even for a placed stream, since Settle can fall back on it.
    m_state.plotInfo = transform;
    if (m_state.placed) return;
    m_state.transform = transform;
    m_state.paperWidth = paper.width;
    m_state.paperHeight = paper.height;
    // Margins are stored in inches: 25.4 millimetres become 1.
    const double unit = paper.inches ? 1 : kMillimetresPerInch;
    m_state.marginLeft = info.left / unit;
    m_state.marginBottom = info.bottom / unit;
}

// Works once per read state; later calls return at once. A first point more than 100 inches beyond
// the paper's size shows that the transform doesn't suit the drawing.
void DwfRenderPass::Settle(W2dPoint first) {
    if (m_state.settled) return;
    m_state.settled = true;
    const auto isFar = [&](const DwfTransform& transform) {
        const PlotPoint point = transform.Map(first);
        return std::abs(point.x) > kFarAway + m_state.paperWidth * kPlotUnitsPerInch ||
               std::abs(point.y) > kFarAway + m_state.paperHeight * kPlotUnitsPerInch;
    };
    DwfTransform& transform = m_state.transform;
    if (!isFar(transform)) return;
    const DwfTransform before = transform;
    // The stream's own plot information is preferred when it brings the point near the paper.
    if (m_state.plotInfo && !isFar(*m_state.plotInfo)) {
        transform = *m_state.plotInfo;
    } else {
        // Otherwise scale and rotation stay, and the offset is chosen so that the first point
        // falls on (0, 0).
        transform.dx = -(first.x * transform.xx + first.y * transform.yx);
        transform.dy = -(first.x * transform.xy + first.y * transform.yy);
    }
    // The shift is recorded as the difference of the offsets, which is why the old transform was
    // copied.
    m_state.movedX = transform.dx - before.dx;
    m_state.movedY = transform.dy - before.dy;
    m_state.paperCorner = {};
}

PlotPathAttributes DwfRenderPass::Attributes(PlotOperation operation) const {
    const double scale = m_state.transform.Scale();
    PlotPathAttributes attributes;
    attributes.pen = m_pen;
    attributes.colour = ColourOf(m_colour);
    if (m_merge == W2dMergeControl::Merge) attributes.mergeMode = 168, attributes.mergeFlag = 1;
    if (m_merge == W2dMergeControl::Transparent) attributes.mergeMode = 102;
    if (operation == kPlotFill) {
        const Hatch& hatch = At(kHatches, m_fill.number);
        double spacing = m_fill.scale * 10.16 * scale;
        // In fine units the lines would run together: there the scale counts tenths of an inch on the paper.
        if (spacing < kClosestHatch) spacing = m_fill.scale * kPlotUnitsPerInch / 10;
        attributes.fillSpacing = static_cast<float>(std::clamp(spacing, 0.0, 1e6));
        // A spacing of 0 can't make a hatch, so type 1 is used instead.
        attributes.fillType = attributes.fillSpacing > 0 ? hatch.type : 1;
        attributes.fillAngle = hatch.angle;
    } else if (operation == kPlotStroke) {
        // The weight goes from drawing units through plot units to millimetres. Without one the
        // line is 0.35 mm wide; a weight of 0 stays 0.
        attributes.width =
            m_weight ? static_cast<float>(std::clamp(*m_weight * scale / kPlotUnitsPerMillimetre, 0.0, 1e4)) : 0.35f;
        attributes.lineCap = At(kCaps, m_style.endCap);
        attributes.lineJoin = At(kJoins, m_style.join);
        attributes.miterLimit = static_cast<float>(m_style.miterLength);
        // The limit is the reciprocal of the sine: 30 degrees give 2. Near 0 or 180 degrees it
        // would grow without bound, so there the miter length set above remains.
        if (const double sine = std::sin(m_style.miterAngle * std::numbers::pi / 180); std::abs(sine) > 1e-3)
            attributes.miterLimit = static_cast<float>(1 / std::abs(sine));
        if (m_pattern != 1) {
            attributes.hasLineType = 1;
            // A negative line type carries the wish to adapt patterns: pattern 4 gives 4 or -4.
            attributes.lineType = At(kLineTypes, m_pattern) * (m_style.adaptPatterns ? -1 : 1);
            const double length = std::abs(m_style.patternScale * scale);
            // Lengths below 1, from a million up, or NaN are replaced by 101.
            attributes.patternLength = length >= 1 && length < 1e6 ? static_cast<float>(length) : 101.0f;
        }
    }
    return attributes;
}
