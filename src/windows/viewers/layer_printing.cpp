/*
 * Prints one layer on a page. The sheet is turned and shrunk to suit the page, then image and
 * paper are worked out as rectangles in page pixels, and only the part of the image that lies on
 * both sheet and page is rendered and copied.
 */
#include "windows/viewers/layer_printing.h"

#include <algorithm>
#include <cmath>

#include "platform/gdi/device_context.h"

namespace {

constexpr double kLongSide = 11, kShortSide = 8.5;  // inches that are used at most

struct PagePlace {
    bool turned = false;
    double scale = 1;
};

PagePlace PlaceSheet(SheetSize sheet, const DeviceCaps& page) {
    // Turns the sheet when its proportions are nearer to those of the page on its side. For a
    // sheet of 34 x 22 on 2400 x 3150 pixels, 1.55 is nearer to 1.31 than to 0.76, so it is
    // turned. At 300 dpi 8 x 10.5 inches are usable, and the scale is the smaller of 8/22 and
    // 10.5/34, about 0.31.
    const double ratio = double{sheet.width} / sheet.height, across = double(page.horzRes) / page.vertRes;
    const bool turned = std::abs(ratio - 1 / across) <= std::abs(ratio - across);
    const bool landscape = page.vertRes < page.horzRes;
    const double width = std::min(landscape ? kLongSide : kShortSide, double(page.horzRes) / page.logPixelsX);
    const double height = std::min(landscape ? kShortSide : kLongSide, double(page.vertRes) / page.logPixelsY);
    if (turned) sheet = sheet.Turned();
    return {turned, std::min({width / sheet.width, height / sheet.height, 1.0})};
}

}  // namespace

Status PrintLayer(const CImageDrawState& layer, DeviceContext& page) {
    const CImageCommandState& state = layer.state;
    const SheetSize sheet{state.paperWidth, state.paperHeight}, own = layer.transform->GetImageInches();
    const DeviceCaps& caps = page.GetDeviceCaps();
    // Written this way the test also refuses NaN, and it keeps PlaceSheet from dividing by zero.
    if (!(sheet.width > 0) || !(sheet.height > 0)) return Error{"The sheet has no size."};
    const auto [turned, scale] = PlaceSheet(sheet, caps);
    const double dpi = scale * caps.logPixelsX;
    IntRect image =
        PlacePicture({own.width * state.imageZoom, own.height * state.imageZoom}, {state.offsetX, state.offsetY}, dpi);
    IntRect paper{0, 0, static_cast<int>(sheet.width * dpi), static_cast<int>(sheet.height * dpi)};
    if (turned) {  // the sheet's left edge stands on the lower edge of the page
        const auto standing = [bottom = caps.vertRes](const IntRect& r) {
            // On a page 3000 high, a rectangle from 0,0 to 2000,1000 becomes one from 0,1000 to
            // 1000,3000.
            return IntRect{r.top, bottom - r.right, r.bottom, bottom - r.left};
        };
        image = standing(image);
        paper = standing(paper);
    }
    const IntRect shown = image.Intersected(paper).Intersected({0, 0, caps.horzRes, caps.vertRes});
    // A picture wholly beside the sheet or the page prints nothing and is no error.
    if (shown.IsEmpty()) return {};

    PageLook look = layer.source->GetLook(layer.frameBuffer->look);
    // The content has to turn along with the rectangles: 0 becomes 270, and 90 becomes 0.
    if (turned) look.rotation = (look.rotation + 270) % 360;
    // The visible part is given relative to the image's own corner. The bitmap holds just that
    // part, which is why it is copied from 0,0 below.
    const ImageWindow window{
        {image.Width(), image.Height()},
        dpi * state.imageZoom,
        {shown.left - image.left, shown.top - image.top, shown.right - image.left, shown.bottom - image.top}};
    auto drawn = layer.source->RenderAs(look, window);
    if (!drawn) return drawn.Failure();
    DeviceContext picture;
    picture.SelectBitmap(drawn.Value());
    if (!page.BitBlt(shown.left, shown.top, shown.Width(), shown.Height(), &picture, 0, 0, kSrcCopy))
        return Error{"The drawing could not be put on the page."};
    return {};
}
