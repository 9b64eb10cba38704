/*
 * Renders a page in grey and returns the box around its dark pixels, so that tests can measure
 * where something was printed.
 */
#pragma once

#include <QImage>
#include <algorithm>

#include "kits/pdf.h"

// Starts inside out, so the first black pixel sets all four sides. On a blank page left stays
// greater than right, which tells it from a real box.
struct Box {
    double left = 1e9, top = 1e9, right = 0, bottom = 0;
};

/// Where the page is black, in millimetres.
inline Box BlackPart(const PdfDocument& document, int page) {
    constexpr double kDpi = 254;  // ten pixels a millimetre
    const PdfPage size = document.Page(page).Value();
    const QImage image = document.Render(page, kDpi, 0, 0, static_cast<int>(size.width * kDpi),
                                         static_cast<int>(size.height * kDpi), {.gray = true}).Value();
    Box box;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (image.constScanLine(y)[x] < 128)
                box = {std::min(box.left, x / 10.0), std::min(box.top, y / 10.0), std::max(box.right, (x + 1) / 10.0),
                       std::max(box.bottom, (y + 1) / 10.0)};
    return box;
}
