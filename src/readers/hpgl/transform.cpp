#include "readers/hpgl/transform.h"

#include <algorithm>
#include <cmath>

namespace {

/// How the drawing lies on the page: x' = (xx u + xy v) + the page's width or length where an axis runs backwards.
struct Turn {
    int xx, xy, yx, yy;
};
constexpr Turn kNone{1, 0, 0, 1};
/// By quarter turns; a page wider than tall is turned by three more.
constexpr Turn kTurns[] = {{0, 1, 1, 0}, {1, 0, 0, -1}, {0, -1, -1, 0}, {-1, 0, 0, 1}};

const Turn& TurnOf(const HpglContext& context) {
    const int rotation = context.rotation;
    if (rotation % 90 != 0 || rotation < 0 || rotation > 270) return kNone;
    return kTurns[(rotation / 90 + (context.page.width > context.page.length ? 3 : 0)) % 4];
}

}  // namespace

HpglMatrix ScalingMatrix(const HpglContext& context) {
    HpglMatrix m;
    if (!context.scalingOn) return m;
    const HpglPoint range = context.p2 - context.p1;
    const double rangeX = context.xMax - context.xMin, rangeY = context.yMax - context.yMin;
    if (context.scaling == HpglScaling::PointFactor) {
        m.a = context.xMax, m.e = context.yMax;
    } else {
        m.a = range.x / rangeX, m.e = range.y / rangeY;
    }
    if (context.scaling == HpglScaling::Isotropic) {
        const double scale = std::min(std::abs(m.a), std::abs(m.e));
        m.a = std::copysign(scale, m.a), m.e = std::copysign(scale, m.e);
        // What one axis leaves free is shared out.
        m.c = context.left * (range.x - m.a * rangeX), m.f = context.bottom * (range.y - m.e * rangeY);
    }
    m.c += context.p1.x - context.xMin * m.a;
    m.f += context.p1.y - context.yMin * m.e;
    return m;
}

void ComputeUserToPlotMatrix(HpglContext& context) {
    const HpglMatrix m = ScalingMatrix(context);
    const HpglSheet& page = context.page;
    const Turn& t = TurnOf(context);
    context.matrix = {t.xx * m.a, t.xy * m.e, t.xx * m.c + t.xy * m.f + (t.xx + t.xy < 0 ? page.width : 0),
                      t.yx * m.a, t.yy * m.e, t.yx * m.c + t.yy * m.f + (t.yx + t.yy < 0 ? page.length : 0)};
}

HpglPoint PageCorner(const HpglContext& context) {
    const double length = context.page.length, width = context.page.width;
    return TurnOf(context).xx ? HpglPoint{width, length} : HpglPoint{length, width};
}

void DefaultP1P2(HpglContext& context) {
    context.p1 = {}, context.p2 = PageCorner(context);
    context.ownP1P2 = false;
}

HpglPoint OrientVector(const HpglContext& context, HpglPoint v) {
    const Turn& t = TurnOf(context);
    return {t.xx * v.x + t.xy * v.y, t.yx * v.x + t.yy * v.y};
}
