/*
 * Puts raster images and filled paths on the current page and widens its extents. Images widen
 * them only within the picture frame, areas by their whole box. The memory check comes before the
 * page gets a new node, so a refused object leaves none behind.
 */
#include "readers/hpgl/rtl_objects.h"

#include <algorithm>
#include <new>

#include "drawing/marker_attributes.h"

// The points may come in any order; the box has its smaller coordinates first.
PlotBox DecipointBox(HpglPoint first, HpglPoint last) {
    const PlotPoint a = (first * kPlotUnitsPerDecipoint).ToPlot(), b = (last * kPlotUnitsPerDecipoint).ToPlot();
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

void GrowPageInFrame(HpglContext& context, const PlotBox& box) {
    const RtlRasterState& state = context.rtl;
    PlotBox shown = box;
    // A frame counts only when both sides are positive. A box wholly outside it doesn't widen the
    // page.
    if (state.frameSize.x > 0 && state.frameSize.y > 0 &&
        !IntersectBoxes(box, DecipointBox(state.frameAnchor, state.frameAnchor + state.frameSize), shown))
        return;
    context.Page().extents.Grow(shown);
}

void EmitRasterImage(HpglContext& context, const PlotBox& box, std::shared_ptr<_tagPlotImage> image,
                     int logicalOperation, bool opaque) {
    // Some bytes can announce a sheet of gigabytes; many of them in one file mean no good.
    constexpr size_t kMostImages = size_t{8} << 30;
    // The sum runs over all images of the context and includes the refused one.
    if ((context.imageBytes += image->bits.size()) > kMostImages) throw std::bad_alloc();
    PlotImageNode& node = context.Page().AddImage(std::move(image));
    node.box = node.destination = box;
    node.rasterOperation = logicalOperation;
    node.opaque = opaque;
    GrowPageInFrame(context, box);
}

// The box isn't worked out from the path, so the caller must give one that encloses it.
void EmitArea(HpglContext& context, const PlotPathAttributes& attributes, MDCPath path, const PlotBox& box) {
    context.CheckMemory(path.size_bytes());
    _tagPlotPage& page = context.Page();
    PlotPathNode& node = page.GetOpenPathNode();
    node.operation = kPlotFill;
    page.SetAttributes(node, attributes);
    page.SetPath(node, path);
    node.box = box;
    page.extents.Grow(box);
}

void EmitFilledBox(HpglContext& context, const PlotBox& box, uint32_t colour, int shade) {
    PathBuilder path;
    path.MoveTo(box.x1, box.y1);
    path.LineTo(box.x2, box.y1);
    path.LineTo(box.x2, box.y2);
    path.LineTo(box.x1, box.y2);
    path.CloseFigure();

    PlotPathAttributes attributes;
    attributes.pen = 1;
    attributes.colour = colour;
    // From 100 up the fill type keeps its default.
    if (shade < 100) attributes.fillType = kFillShade, attributes.fillSpacing = static_cast<float>(shade);
    EmitArea(context, attributes, path.Words(), box);
}
