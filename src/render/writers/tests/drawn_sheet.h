#pragma once

#include <QImage>

#include "readers/core/tests/hand_made_drawing.h"
#include "render/writers/vector_page.h"

/// A sheet of 6000 x 4000 plot units with the whole drawing.
inline _tagVectorPageLayout SheetOf(HandMadeFile& file) {
    _tagVectorPageLayout sheet;
    sheet.width = 6000, sheet.height = 4000;
    sheet.shown = {0, 0, 6000, 4000};
    sheet.items.emplace_back();
    sheet.items[0].page = &file.Page();
    sheet.items[0].box = sheet.shown;
    return sheet;
}

/// The same sheet in colours, at 200 dpi; `shift` is where the drawing's own origin lies.
inline QImage RasterOf(CVectorFile& file, PlotPoint shift = {}) {
    constexpr int kWidth = 6000 * 200 / 1016, kHeight = 4000 * 200 / 1016;
    const auto target = MakeSheet<MDCGDI>(kWidth, kHeight, 24);
    target->GetCurrentBitmap()->Fill(kWhite);
    _tagRenderParams params = WholePage(kWidth, kHeight, 24);
    params.window = {-shift.x, -shift.y, 5995 - shift.x, 3995 - shift.y};  // the renderer adds a pixel
    file.Render(params, *target);
    const DeviceBitmap& bitmap = *target->GetCurrentBitmap();
    QImage image(kWidth, kHeight, QImage::Format_RGB888);
    for (int y = 0; y < kHeight; ++y) std::copy_n(bitmap.Row(y), 3 * kWidth, image.scanLine(y));
    return image.rgbSwapped();
}

/// A large sheet in colours, from its corner, so many pixels to the inch.
inline QImage WholeSheetOf(CVectorFile& file, int width, int height, int dpi) {
    const auto target = MakeSheet<MDCGDI>(width, height, 24);
    target->GetCurrentBitmap()->Fill(kWhite);
    _tagRenderParams params = WholePage(width, height, 24);
    const auto units = [dpi](int pixels) { return static_cast<float>((pixels - 1) * 1016 / dpi); };
    params.window = {0, 0, units(width), units(height)};  // the renderer adds a pixel
    file.Render(params, *target);
    const DeviceBitmap& bitmap = *target->GetCurrentBitmap();
    QImage image(width, height, QImage::Format_RGB888);
    for (int y = 0; y < height; ++y) std::copy_n(bitmap.Row(y), 3 * width, image.scanLine(y));
    return image.rgbSwapped();
}

/// Areas and ends that are large enough to be missed: a ring, merged lines, thick square ends, hatches falling to the
/// right, ink up to all edges.
inline void DrawAreas(HandMadeFile& file) {
    file.Add(BoxPath(0, 0, 6000, 4000), Pen(0xE0C0A0, 0), kPlotFill);
    PathBuilder ring = BoxPath(300, 300, 1800, 1800);
    ring.MoveTo(700, 700);
    for (const auto& [x, y] : {std::pair{1400.0f, 700.0f}, {1400.0f, 1400.0f}, {700.0f, 1400.0f}}) ring.LineTo(x, y);
    ring.CloseFigure();
    PlotPathAttributes area = Pen(0x0000C0, 0);
    file.Add(ring, area, kPlotFill);
    PlotPathAttributes pen = Pen(0x800000, 12);
    pen.lineCap = kEndSquare;
    file.Add(LinePath(800, 2600, 2600, 2600), pen);
    pen.mergeFlag = 1, pen.mergeMode = 168;
    pen.colour = 0x00FF80;
    file.Add(LinePath(2400, 1000, 4400, 1000), pen);
    pen.colour = 0x4040FF;
    file.Add(LinePath(3400, 500, 3400, 1600), pen);
    PlotPathAttributes hatch = Pen(0, 1);
    hatch.fillType = kFillHatch, hatch.fillSpacing = 200, hatch.fillAngle = -30, hatch.hatchAnchorX = 3000;
    file.Add(BoxPath(3000, 2200, 4800, 3400), hatch, kPlotFill);
}

/// What the large drawing lacks: pictures of all depths, with and without their white, over a dark bar.
inline void DrawPictures(HandMadeFile& file) {
    file.Add(BoxPath(0, 1700, 6000, 2300), Pen(0x404000, 0), kPlotFill);
    float x = 200;
    for (const int depth : {1, 4, 8, 24})
        for (const int opaque : {1, 0}) {
            auto image = std::make_shared<_tagPlotImage>();
            image->width = 50, image->height = 150, image->bitsPerPixel = depth;
            image->stride = (50 * depth + 31) / 32 * 4;
            image->bits.resize(static_cast<size_t>(image->stride) * 150);
            const uint32_t colours[] = {0xFFFFFF, 0x0000FF, 0xFF8000, 0x000000};
            if (depth < 24) image->palette.assign(colours, colours + (depth == 1 ? 2 : 4));
            for (int y = 0; y < 150; ++y)
                for (int i = 0; i < 50; ++i) {
                    const auto colour = static_cast<uint32_t>((y / 50 + i / 25) % (depth == 1 ? 2 : 4));
                    uint8_t* const row = &image->bits[static_cast<size_t>(image->stride) * static_cast<size_t>(y)];
                    if (depth < 24) row[i * depth / 8] |= static_cast<uint8_t>(colour << (8 - depth - i * depth % 8));
                    else
                        for (int part = 0; part < 3; ++part)
                            row[3 * i + part] = static_cast<uint8_t>(colours[colour] >> 8 * part);
                }
            PlotImageNode& node = file.Page().AddImage(image);
            node.opaque = opaque;
            node.destination = node.box = {x, 1000, x + 500, 2500};
            x += 700;
        }
}
