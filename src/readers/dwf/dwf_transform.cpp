/*
 * Builds transforms from row-major matrices, and measures and checks them.
 */
#include "readers/dwf/dwf_transform.h"

#include <algorithm>
#include <cmath>

DwfTransform DwfTransform::FromMatrix(std::span<const double> matrix, size_t columns, double factor) {
    const auto at = [&](size_t row, size_t column) {
        const size_t place = row * columns + column;
        // Places beyond a short matrix read as 0.
        return place < matrix.size() ? matrix[place] * factor : 0;
    };
    // With three columns the offset comes from places 6 and 7.
    return {at(0, 0), at(0, 1), at(1, 0), at(1, 1), at(columns - 1, 0), at(columns - 1, 1)};
}

double DwfTransform::Scale() const { return std::max(std::abs(xx), std::abs(xy)); }

bool DwfTransform::IsUsable() const {
    // A zero determinant would flatten the drawing.
    const double area = xx * yy - xy * yx;
    return std::isfinite(area) && area != 0 && std::isfinite(dx) && std::isfinite(dy);
}
