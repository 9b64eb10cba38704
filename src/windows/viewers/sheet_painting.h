#pragma once

#include <QImage>
#include <QPainter>

#include "render/view/graphics_pipeline.h"

inline QRect ToQt(const IntRect& rect) { return {rect.left, rect.top, rect.Width(), rect.Height()}; }
/// The bitmap has 1 or 24 bits per pixel.
QImage ToImage(const BitmapPtr& bitmap);

/// A picture of a sheet in a window.
struct ShownSheet {
    QImage image;
    IntPoint corner;
    IntRect paper;  // the whole one, when the picture was made
    static ShownSheet Of(const SheetView& view, const IntRect& paper);
    /// In the place that the paper has now; false when another paper would have to be shown.
    bool Paint(QPainter& painter, const IntRect& paperNow) const;
};

/// The sheet with its crop and margins, and why a file can't be seen; the ratio is that of the screen's pixels.
void PaintSheet(QPainter& painter, const CAVGraphicsPipeline& pipeline, const ShownSheet& shown,
                const std::string& failure, double ratio);
