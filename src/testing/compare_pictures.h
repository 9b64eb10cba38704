#pragma once

#include <algorithm>
#include <cstdint>

#include <QImage>

/// The share of the pixels whose colour lies outside of what the other picture has around the place: edges may be soft
/// or hard, and a pixel aside.
inline double StrangePixels(const QImage& picture, const QImage& other, int tolerance = 24) {
    const QImage a = picture.convertToFormat(QImage::Format_RGB32), b = other.convertToFormat(QImage::Format_RGB32);
    const int width = std::min(a.width(), b.width()), height = std::min(a.height(), b.height());
    int64_t strange = 0;
    for (int y = 1; y + 1 < height; ++y) {
        const uint8_t *const row = a.constScanLine(y), *const near[] = {b.constScanLine(y - 1), b.constScanLine(y),
                                                                        b.constScanLine(y + 1)};
        for (int x = 1; x + 1 < width; ++x) {
            bool found = true;
            for (int i = 0; found && i < 3; ++i) {
                const int part = row[4 * x + i];
                if (std::abs(part - near[1][4 * x + i]) <= tolerance) continue;
                int low = 255, high = 0;
                for (const uint8_t* line : near)
                    for (int u = 4 * (x - 1) + i; u <= 4 * (x + 1) + i; u += 4)
                        low = std::min<int>(low, line[u]), high = std::max<int>(high, line[u]);
                found = part >= low - tolerance && part <= high + tolerance;
            }
            strange += !found;
        }
    }
    return static_cast<double>(strange) / (double(width) * height);
}
