#pragma once

#include <string>
#include <vector>

#include "drawing/pen_set.h"
#include "drawing/plot.h"
#include "platform/gdi/bitmap.h"

// A sheet for the writers of vector formats: drawings and pictures, each with its place. Lengths are in plot units,
// from the sheet's upper left corner.

struct _tagVectorPageItem {
    /// Either a page of a display list …
    const _tagPlotPage* page = nullptr;
    const _tagStructPenSet* penSet = nullptr;
    /// … or a picture that fills the box.
    BitmapPtr picture = {};
    bool darkens = false;          // the picture adds its ink to what lies beneath

    PlotBox box;                   // the part of the drawing that comes onto the sheet
    double x = 0, y = 0;           // of its upper left corner there, turned and scaled
    double scale = 1;
    int rotation = 0;              // 0, 90, 180 or 270 degrees counter-clockwise
    bool mirrored = false;         // left to right, before it is turned
};

struct _tagVectorPageLayout {
    double width = 0, height = 0;
    std::string title;             // of the page, for formats with an outline
    bool grey = false;             // without colours, for formats that can
    std::vector<_tagVectorPageItem> items;  // first the file, then its overlays
    PlotBox shown;                 // what lies outside stays white
    PlotBox cutOut;                // made white before the overlays come; without a size for none
};

/// The way from a drawing to its sheet: x' = a x + c y + e, y' = b x + d y + f.
struct SheetTransform {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    explicit SheetTransform(const _tagVectorPageItem& item);
    RealPoint Apply(double x, double y) const { return {a * x + c * y + e, b * x + d * y + f}; }
    PlotBox Apply(const PlotBox& box) const;
    PlotBox Undo(const PlotBox& box) const;
    /// The direction that a line has on the sheet; degrees, counter-clockwise.
    double Turn(double degrees) const;
};
