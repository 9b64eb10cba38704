/*
 * Paints a sheet in layers: white paper, the finished picture, then crop, margins and failure
 * texts on top. The picture is made elsewhere and may be older than the paper's present place, so
 * ShownSheet keeps the paper it was made for and scales itself to the new one. Crop and margins
 * are taken from the last draw state, so the pipeline must have at least one.
 */
#include "windows/viewers/sheet_painting.h"

#include <algorithm>
#include <cstdlib>

#include "platform/paths.h"

namespace {

// With cropOption the crop is a blue frame and all stays visible. Without it, the paper around the
// crop is hatched and the crop itself left free.
void PaintCrop(QPainter& painter, const CAVGraphicsPipeline& pipeline, const IntRect& paper) {
    const CImageDrawState& file = *pipeline.DrawStates().back();
    if (!file.state.cropActive) return;
    const QRect crop = ToQt(file.transform->GetCropRect());
    if (file.state.cropOption) {
        painter.setPen(QPen(QColor(0, 0, 255), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(crop);
        return;
    }
    painter.save();
    // The region is the paper less the crop. Intersecting keeps the clip that PaintSheet has set,
    // and restore brings it back for the margins.
    painter.setClipRegion(QRegion(ToQt(paper)) - crop, Qt::IntersectClip);
    painter.fillRect(ToQt(paper), QBrush(Qt::black, Qt::DiagCrossPattern));
    painter.restore();
}

void PaintMargins(QPainter& painter, const CAVGraphicsPipeline& pipeline, const IntRect& paper) {
    const CImageDrawState& file = *pipeline.DrawStates().back();
    const SheetMargins& margins = file.state.margins;
    const auto distance = [&file](float inches) { return static_cast<int>(inches * file.transform->GetScale()); };
    painter.setPen(QPen(QColor(255, 0, 0), 2));
    const auto across = [&](int y) { painter.drawLine(paper.left, y, paper.right, y); };
    const auto down = [&](int x) { painter.drawLine(x, paper.top, x, paper.bottom); };
    if (margins.left) down(paper.left + distance(*margins.left));
    if (margins.top) across(paper.top + distance(*margins.top));
    if (margins.right) down(paper.right - distance(*margins.right));
    if (margins.bottom) across(paper.bottom - distance(*margins.bottom));
}

// Joins the general failure with those of the layers, each under the name of its file.
void PaintFailures(QPainter& painter, const CAVGraphicsPipeline& pipeline, const std::string& failure,
                   const IntRect& paper, double ratio) {
    QString text = QString::fromStdString(failure);
    for (const auto& layer : pipeline.DrawStates())
        if (!layer->failure.empty())
            text +=
                QString::fromStdString(GetFilePart(layer->state.path, FilePart::Name) + "\n" + layer->failure + "\n");
    if (text.isEmpty()) return;
    const IntSize view = pipeline.GetViewSize();
    painter.setPen(QColor(0xb0, 0x20, 0x20));
    QFont font = painter.font();
    font.setPixelSize(static_cast<int>(14 * ratio));
    painter.setFont(font);
    // Centred in the part of the paper that is in view, so the text can be read when the sheet is
    // magnified beyond the window.
    painter.drawText(ToQt(paper.Intersected({0, 0, view.cx, view.cy})).adjusted(8, 8, -8, -8),
                     Qt::AlignCenter | Qt::TextWordWrap, text);
}

}  // namespace

QImage ToImage(const BitmapPtr& bitmap) {
    const DeviceBitmap& bits = *bitmap;
    const QImage::Format format = bits.BitsPerPixel() == 1 ? QImage::Format_Mono : QImage::Format_BGR888;
    // This image only borrows the bits of the bitmap.
    QImage image(bits.Bits(), bits.Width(), bits.Height(), static_cast<qsizetype>(bits.Stride()), format);
    QList<QRgb> colours;
    for (const PaletteEntry& entry : bits.Palette()) colours << qRgb(entry.red, entry.green, entry.blue);
    if (!colours.isEmpty()) image.setColorTable(colours);
    // A copy in any case: the bits may end before the image.
    image = image.convertToFormat(QImage::Format_RGB32);
    // Rows of a bitmap that isn't top-down start at the bottom, while QImage starts at the top.
    return bits.IsTopDown() ? image : image.mirrored();
}

// Without a picture the image is null, and Paint then refuses it.
ShownSheet ShownSheet::Of(const SheetView& view, const IntRect& paper) {
    return {view.picture ? ToImage(view.picture) : QImage(), view.corner, paper};
}

// Lets an old picture follow a zoom or a move until a new one is there. If the paper was 400x300
// at 0, 0 and is now 800x600, the scale is 2 and a corner at x 100 lands 200 right of the new left
// edge.
bool ShownSheet::Paint(QPainter& painter, const IntRect& now) const {
    if (image.isNull() || paper.IsEmpty()) return false;
    const double scale = double(now.Width()) / paper.Width();
    // The scale comes from the widths, so the heights must agree too, but for rounding to whole
    // pixels. An 800x600 paper turned to 600x800 gives 0.75 and expects 450, not 800: the picture
    // is not used.
    if (std::abs(now.Height() - paper.Height() * scale) > 2 + scale) return false;
    painter.drawImage(QRectF(now.left + (corner.x - paper.left) * scale, now.top + (corner.y - paper.top) * scale,
                             image.width() * scale, image.height() * scale),
                      image);
    return true;
}

void PaintSheet(QPainter& painter, const CAVGraphicsPipeline& pipeline, const ShownSheet& shown,
                const std::string& failure, double ratio) {
    const IntRect paper = pipeline.DrawStates().back()->transform->GetPaperRect();
    painter.fillRect(ToQt(paper), Qt::white);
    // The result doesn't matter here: if the picture doesn't fit, the white paper stands until the
    // next one.
    shown.Paint(painter, paper);
    // Keeps the thick lines at the edges from spilling over the paper.
    painter.setClipRect(ToQt(paper));
    PaintCrop(painter, pipeline, paper);
    PaintMargins(painter, pipeline, paper);
    PaintFailures(painter, pipeline, failure, paper, ratio);
    painter.setClipping(false);
}
