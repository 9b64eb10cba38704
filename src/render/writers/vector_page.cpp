/*
 * Builds the affine transform that takes a drawing to its sheet, mirrored, turned and scaled, and
 * carries boxes and directions through it.
 */
#include "render/writers/vector_page.h"

#include <cmath>
#include <numbers>

namespace {

PlotBox BoxOf(RealPoint p, RealPoint q) {
    PlotBox box = PlotBox::Empty();
    for (const RealPoint& corner : {p, q}) box.Grow(static_cast<float>(corner.x), static_cast<float>(corner.y));
    return box;
}

}  // namespace

SheetTransform::SheetTransform(const _tagVectorPageItem& item) {
    const double s = item.scale;
    const double x1 = item.box.x1, y1 = item.box.y1, x2 = item.box.x2, y2 = item.box.y2;
    switch (item.rotation) {
        // Each case puts the turned box's upper left corner at 0, 0. For 90 degrees x' = s (y -
        // y1) and y' = s (x2 - x), so the corner x2, y1 gets there.
        case 90: a = 0, b = -s, c = s, d = 0, e = -s * y1, f = s * x2; break;
        case 180: a = -s, d = -s, e = s * x2, f = s * y2; break;
        case 270: a = 0, b = s, c = -s, d = 0, e = s * y2, f = -s * x1; break;
        default: a = s, d = s, e = -s * x1, f = -s * y1; break;
    }
    if (item.mirrored) {  // x becomes x1 + x2 - x
        // Needs a and b as they were, so it comes before their signs change.
        e += a * (x1 + x2), f += b * (x1 + x2);
        a = -a, b = -b;
    }
    e += item.x, f += item.y;
}

PlotBox SheetTransform::Apply(const PlotBox& box) const { return BoxOf(Apply(box.x1, box.y1), Apply(box.x2, box.y2)); }

PlotBox SheetTransform::Undo(const PlotBox& box) const {
    const double area = a * d - b * c;
    const auto undo = [&](double x, double y) {
        x -= e, y -= f;
        return RealPoint{(d * x - c * y) / area, (a * y - b * x) / area};
    };
    return BoxOf(undo(box.x1, box.y1), undo(box.x2, box.y2));
}

double SheetTransform::Turn(double degrees) const {
    // y grows downwards, so the sine is negated going in and coming out: with a rotation of 90, 0
    // degrees become 90.
    const double angle = degrees * std::numbers::pi / 180, x = std::cos(angle), y = -std::sin(angle);
    return std::atan2(-(b * x + d * y), a * x + c * y) * 180 / std::numbers::pi;
}
