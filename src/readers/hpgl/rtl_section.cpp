/*
 * Runs one raster section amid HP-GL/2: fills in what the context lacks, copies merge opcode,
 * transparency, cursor and palette into a PclSection, lets it parse, and copies them back.
 * Positions cross between decipoints, which outlast the section, and dots, which depend on the
 * resolution. In PCL mode 1 the outcome also sets pens and page.
 */
#include "readers/hpgl/rtl_section.h"

#include <algorithm>
#include <cmath>

#include "platform/rounding.h"
#include "readers/hpgl/label_fonts.h"
#include "readers/hpgl/rtl_colours.h"
#include "readers/hpgl/pcl_section.h"
#include "readers/hpgl/rtl_objects.h"
#include "readers/hpgl/transform.h"

namespace {

/// Dots per inch of a section that hasn't been told: the job's, else the user units of an inch.
int DefaultResolution(const HpglContext& context) {
    if (context.job.resolution > 0) return std::min(context.job.resolution, 32767);
    const HpglMatrix& m = context.matrix;
    const double scale = std::max({std::abs(m.a), std::abs(m.b), std::abs(m.d), std::abs(m.e)});
    // If the largest matrix entry makes a user unit 1/300 inch, the result is 300. A matrix of
    // zeros gives 300 too, without a division by zero.
    return scale > 0 ? std::clamp(RoundToInt(kPlotUnitsPerInch / scale), 1, 32767) : 300;
}

/// PCL sets pens and page for the HP-GL/2 that follows.
void HandOverPclPage(HpglContext& context) {
    const RtlRasterState& state = context.rtl;
    for (size_t i = 0; i < context.pens.size(); ++i) {
        context.pens[i].colour = state.palette[i];
        // Pen 0 counts as given even when the drawing never set its colour.
        context.pens[i].isGiven = i == 0 || state.colours.given[i];
    }
    const bool hasFrame = state.frameSize.x > 0 && state.frameSize.y > 0;
    const HpglPoint frame = (hasFrame ? state.frameSize : state.PageSize()) * kPlotUnitsPerDecipoint;
    context.sheet = context.page = {RoundToInt(frame.y), RoundToInt(frame.x)};
    context.rotation = UprightRotation(context.page);
    if (!context.ownP1P2) DefaultP1P2(context);
}

}  // namespace

void RunRtlSection(HpglContext& context, std::string_view data, size_t& position, int entry) {
    RtlRasterState& state = context.rtl;
    if (state.resolution < 1) state.resolution = DefaultResolution(context);

    if (!state.font.faceName[0]) PclTypefaceName(-1).copy(state.font.faceName, sizeof state.font.faceName - 1);
    if (!state.font.height) state.font.height = 12 * kPlotUnitsPerInch / 72;

    PclSection section(context, data, position);
    section.resetResolution = state.resolution;
    section.raster.logicalOperation = context.mergeOpcode;
    section.raster.opaque = !context.transparency;
    if (section.pclMode == 2)
        section.raster.compression = section.raster.defaultCompression = RtlRasterGraphics::kNearLossless;
    if (entry == 1) state.cursor = context.matrix.Apply(context.pen) * (1 / kPlotUnitsPerDecipoint);
    // An inch has 720 decipoints, so at 300 dots per inch a cursor at 1440 becomes 600.
    section.raster.cursor = state.cursor * (state.resolution / 720.0);
    std::vector<RasterColour>& palette = state.colours.palette;
    palette.resize(state.palette.size());
    std::ranges::transform(state.palette, palette.begin(), ColourOfWord);

    section.PclParse();

    position = section.at;
    context.mergeOpcode = section.raster.logicalOperation;
    context.transparency = !section.raster.opaque;
    // The smaller size bounds the copy: a palette resized during the section can't run past the
    // array, and entries beyond a short one keep their old colours.
    std::transform(palette.begin(),
                   palette.begin() + static_cast<ptrdiff_t>(std::min(palette.size(), state.palette.size())),
                   state.palette.begin(), ColourWord);
    state.cursor = section.raster.cursor * (720.0 / state.resolution);
    // Comes after the palette is copied back, since the pens take their colours from
    // state.palette.
    if (section.pclMode == 1) HandOverPclPage(context);
}
