/*
 * Builds the brushes; both pattern factories expand their source into 1024 colours, row by row, so
 * that painting needn't know the source's format.
 */
#include "platform/gdi/pens.h"

DeviceBrush DeviceBrush::Solid(ColorRef color) {
    DeviceBrush brush;
    brush.m_kind = Kind::Solid;
    brush.m_color = color & kWhite;
    return brush;
}

DeviceBrush DeviceBrush::Hatch(HatchStyle style, ColorRef color) {
    DeviceBrush brush = Solid(color);
    brush.m_kind = Kind::Hatch;
    brush.m_hatch = style;
    return brush;
}

DeviceBrush DeviceBrush::Pattern(PatternBits bits, ColorRef clear, ColorRef set) {
    const auto tile = std::make_shared<std::array<ColorRef, 1024>>();
    for (size_t i = 0; i < tile->size(); ++i) (*tile)[i] = bits[i / 8] >> (7 - i % 8) & 1 ? set : clear;
    DeviceBrush brush;
    brush.m_kind = Kind::Pattern;
    // Brushes compare this pointer and not the colours: copies are equal, two patterns built from
    // the same bits are not.
    brush.m_tile = tile;
    return brush;
}

DeviceBrush DeviceBrush::Pattern(const DeviceBitmap& bitmap) {
    const int width = bitmap.Width(), height = bitmap.Height();
    // The tile must repeat without a seam: 8 x 16 fits, while a width of 24 leaves 8 over.
    if (32 % width || 32 % height) return Null();
    const auto tile = std::make_shared<std::array<ColorRef, 1024>>();
    for (int i = 0; i < 1024; ++i)
        (*tile)[static_cast<size_t>(i)] = bitmap.ColorOf(bitmap.GetPixelValue(i % 32 % width, i / 32 % height));
    DeviceBrush brush;
    brush.m_kind = Kind::Pattern;
    brush.m_tile = tile;
    return brush;
}
