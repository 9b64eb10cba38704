/*
 * Shows a stamp as a picture. One-bit orders and those of high resolution are drawn straight from
 * the stamp; smaller greys and colours are made from dots in full resolution, which the first such
 * call draws and m_dots keeps for the later ones. Draw changes the object that way, so calls on
 * one picture have to come one after another.
 */
#include <cmath>

#include "drawing/stamps/stamp_renderer.h"
#include "render/convert/sheet_picture.h"

namespace {

class StampPicture : public SheetPicture {
public:
    explicit StampPicture(CStampRenderer stamp) : m_stamp(std::move(stamp)) {}

    SheetSize Size() const override {
        // At least one unit, so that a stamp without extent still has a size above zero.
        const auto inches = [](double units) {
            return static_cast<float>(std::max(1.0, units) / CStampRenderer::kUnitsPerInch);
        };
        return {inches(m_stamp.Canvas().width), inches(m_stamp.Canvas().height)};
    }
    IntSize Pixels() const override {
        // Rounded up, so that the smallest stamp still gets a pixel.
        const auto pixels = [](float inches) { return static_cast<int>(std::ceil(inches * kInternalResolution)); };
        return {pixels(Size().width), pixels(Size().height)};
    }
    int BitsPerPixel() const override { return 1; }

    Result<PicturePart> Draw(const PictureOrder& order) override {
        // Smaller pictures in greys come from the dots of the print.
        if (order.bitsPerPixel == 1 || order.dpi >= kInternalResolution)
            return DrawPart(order.part, order.dpi, order.bitsPerPixel);
        if (!m_dots) {
            auto dots = DrawPart({0, 0, Pixels().cx, Pixels().cy}, kInternalResolution, 1);
            if (!dots) return dots;
            m_dots = dots.Value().bitmap;
        }
        return GreysOfDots(m_dots, order);
    }

private:
    Result<PicturePart> DrawPart(const IntRect& part, double dpi, int bitsPerPixel) const {
        auto bitmap = CreateDIB(part.Width(), part.Height(), bitsPerPixel);
        if (!bitmap) return bitmap.Failure();
        DeviceContext target;
        target.SelectBitmap(bitmap.Value());
        target.SetBrushOrg(-part.left, -part.top);  // the patterns go on from band to band
        // The stamp is shifted against the bitmap: for a part that begins at 300 its origin lies
        // at -300.
        m_stamp.Draw(target, {-double(part.left), -double(part.top)}, dpi / CStampRenderer::kUnitsPerInch);
        return PicturePart{bitmap.Value(), part};
    }

    const CStampRenderer m_stamp;
    BitmapPtr m_dots;
};

}  // namespace

Result<std::unique_ptr<SheetPicture>> MakeStampPicture(const CStampState& state, std::string& notice) {
    auto stamp = CStampRenderer::Create(state);
    if (!stamp) return stamp.Failure();
    // Read before the stamp is moved into the picture.
    notice = stamp.Value().Problem();
    return std::unique_ptr<SheetPicture>(std::make_unique<StampPicture>(std::move(stamp.Value())));
}
