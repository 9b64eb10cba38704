/*
 * Runs through a W2D stream without drawing anything and yields the middle of the area that its
 * visible objects cover within the clip. ReadW2d hands the objects to an ExtentsPass: attributes
 * such as the font or the marker size are remembered, while geometry is reduced to a Box and
 * passed to Add, which cuts it to the current clip and grows the total. Attributes therefore act
 * only on geometry that comes after them, and Middle is asked for once the stream has been read.
 */
#include "readers/dwf/extents_pass.h"

#include <algorithm>
#include <cmath>

#include "platform/rounding.h"
#include "readers/dwf/ellipse_points.h"

namespace {

constexpr double kFar = 333333333;

// Starts inside out, so the first Grow sets both corners, and a Box that never grew is empty. One
// without width or height isn't empty: a horizontal line still counts.
struct Box {
    double x1 = kFar, y1 = kFar, x2 = -kFar, y2 = -kFar;
    void Grow(double x, double y) {
        x1 = std::min(x1, x), y1 = std::min(y1, y);
        x2 = std::max(x2, x), y2 = std::max(y2, y);
    }
    bool IsEmpty() const { return x2 < x1 || y2 < y1; }
};

class ExtentsPass : public W2dHandler {
public:
    using W2dHandler::On;
    explicit ExtentsPass(FontShelf& fonts) : m_fonts(fonts) {}

    void On(const W2dVisibility& o) override { m_visible = o.visible; }
    void On(const W2dFont& o) override { m_font = o; }
    void On(const W2dTextAlignment& o) override { m_alignment = std::min<uint8_t>(o.place, 2); }
    void On(const W2dMarkerSymbol& o) override { m_symbol = o.symbol; }
    void On(const W2dMarkerSize& o) override { m_size = o.size; }
    void On(const W2dViewport& o) override {
        if (o.contours && !o.contours->points.empty()) m_clip = BoxOf(o.contours->points);
    }
    void On(const W2dContours& o) override { Add(BoxOf(o.points)); }
    void On(const W2dPolyline& o) override {
        if (!o.filled || o.points.size() > 2) Add(BoxOf(o.points));
    }
    void On(const W2dTriangles& o) override {
        if (o.points.size() > 2) Add(BoxOf(o.points));
    }
    void On(const W2dShadedLine& o) override { Add(BoxOf(o.points)); }
    void On(const W2dShadedTriangles& o) override {
        if (o.points.size() > 2) Add(BoxOf(o.points));
    }
    void On(const W2dMarkers& o) override { Add(BoxOf(o.points, m_symbol ? m_size : 0)); }
    void On(const W2dImage& o) override { Add(BoxOf(std::array{o.low, o.high})); }
    void On(const W2dEllipse& o) override {
        // A full turn is 65536, so this counts steps of two degrees: a quarter, 16384, gives 45. A
        // filled piece of less than one step is left out.
        const auto steps = static_cast<uint32_t>(uint64_t{o.end - o.start} * 180 >> 16);
        if (o.filled && steps == 0) return;
        Box box;
        if (o.filled) box.Grow(o.centre.x, o.centre.y);
        const uint32_t count = std::max(2u, steps + 1);
        for (uint32_t i = 0; i < count; ++i) {
            const RealPoint point = EllipsePoint(o, i, count);
            box.Grow(std::trunc(point.x), std::trunc(point.y));
        }
        Add(box);
    }
    void On(const W2dText& o) override {
        if (o.bounds) return Add(BoxOf(*o.bounds));
        const FontShelf::Measure measure = m_fonts.Of(m_font, o.text);
        // 1024 stands for normal width and spacing. A spacing of 1536 adds half an average
        // character width per character, the last one included.
        const double em = std::abs(double(m_font.height)), extra = (m_font.spacing / 1024.0 - 1) * measure.averageWidth;
        const double width =
            em * (measure.width * m_font.widthScale / 1024.0 + extra * static_cast<double>(o.text.size()));
        const double c = std::cos(W2dRadians(m_font.rotation)), s = std::sin(W2dRadians(m_font.rotation));
        // Alignment 0 starts the text at its position, 1 centres it there and 2 ends it there,
        // which is why On limits the value to 2.
        const double start = -width * m_alignment / 2;
        Box box;
        for (const double along : {start, start + width})
            for (const double up : {-measure.descent * em, measure.ascent * em})
                box.Grow(std::trunc(o.position.x + along * c - up * s), std::trunc(o.position.y + along * s + up * c));
        Add(box);
    }

    RealPoint Middle() const {
        return m_extents.IsEmpty() ? RealPoint{}
                                   : RealPoint{(m_extents.x1 + m_extents.x2) / 2, (m_extents.y1 + m_extents.y2) / 2};
    }

private:
    static Box BoxOf(std::span<const W2dPoint> points, double around = 0) {
        Box box;
        for (const W2dPoint& point : points)
            box.Grow(point.x - around, point.y - around), box.Grow(point.x + around, point.y + around);
        return box;
    }
    // Objects without points or wholly outside the clip come out empty here and are dropped, so
    // the handlers needn't check for them.
    void Add(const Box& box) {
        const Box shown{std::max(box.x1, m_clip.x1), std::max(box.y1, m_clip.y1), std::min(box.x2, m_clip.x2),
                        std::min(box.y2, m_clip.y2)};
        if (!m_visible || shown.IsEmpty()) return;
        m_extents.Grow(shown.x1, shown.y1);
        m_extents.Grow(shown.x2, shown.y2);
    }

    FontShelf& m_fonts;
    bool m_visible = true;
    W2dFont m_font;
    uint8_t m_alignment = 0;
    int32_t m_symbol = 0, m_size = 0;
    Box m_clip{-kFar, -kFar, kFar, kFar}, m_extents;
};

}  // namespace

RealPoint ScanW2dExtents(ByteStream stream, FontShelf& fonts) {
    ExtentsPass pass(fonts);
    ReadW2d(std::move(stream), pass);
    return pass.Middle();
}
