/*
 * Keeps track of where paper, page and crop lie on the screen, and changes that by command. Sizes
 * and offsets in the state are inches; m_scale is screen pixels per inch and m_scroll shifts the
 * paper in pixels, and the rectangles are worked out from these on each call. Changes of zoom,
 * anchor or rotation end in Realign, which settles the offsets and derives the state's crop from
 * m_crop, the same crop measured from the page's corner. Restore goes the other way, from the
 * state's crop to m_crop.
 */
#include "render/view/image_transform.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "jobs/size_texts.h"
#include "platform/rounding.h"
#include "records/job_values.h"

namespace {

constexpr int kPaperCorner = 10;
constexpr double kFitReserve = 0.91;           // of the view is filled by a fitted sheet
constexpr IntSize kFitFrame{18, 21};           // pixels that it leaves free beforehand
constexpr double kMostZoom = 1500, kLeastZoom = 2;  // percent, for steps of the view

// Quarter turns from 0 to 3: -90 gives 3 and 450 gives 1.
int Quarters(int angle) { return ((angle / 90) % 4 + 4) % 4; }

SheetRect Moved(const SheetRect& part, double x, double y) {
    const auto moved = [](float value, double by) { return static_cast<float>(value + by); };
    return {moved(part.left, x), moved(part.top, y), moved(part.right, x), moved(part.bottom, y)};
}

// Limited before the cast, since a double beyond the range of int has no defined result; the limit
// also leaves room to add corner and scroll.
int Pixel(double value) { return static_cast<int>(std::clamp(value, -1e9, 1e9)); }

}  // namespace

// Each round is a quarter clockwise: on a sheet of 8 x 10, the part 1, 2, 3, 5 becomes 5, 1, 8, 3.
// The sheet turns along, because the next round measures from its new height.
SheetRect Turned(SheetRect part, SheetSize sheet, int quarters) {
    for (; quarters > 0; --quarters) {
        part = {sheet.height - part.bottom, part.left, sheet.height - part.top, part.right};
        sheet = sheet.Turned();
    }
    return part;
}

ImageWindow ImagePlace::Window(int overhang) const {
    // An image at -50, 10, 350, 310 with an overhang of 5 in a view of 200 x 200 shows 0, 5, 200,
    // 200. Counted from the image's corner that is 50, -5, 250, 190; the negative edge is ink
    // beyond the page.
    const IntRect shown =
        IntRect{image.left - overhang, image.top - overhang, image.right + overhang, image.bottom + overhang}
            .Intersected({0, 0, view.cx, view.cy});
    const auto fromCorner = [this](const IntRect& r) {
        return IntRect{r.left - image.left, r.top - image.top, r.right - image.left, r.bottom - image.top};
    };
    return {{image.Width(), image.Height()}, dpi, fromCorner(shown), fromCorner(paper)};
}

CImageTransform::CImageTransform(CImageSource& source, CImageCommandState& state) : m_source(source), m_state(state) {
    // The state arrives with a crop measured from the paper; m_crop has to be derived before a
    // command moves the page.
    Restore();
}

void CImageTransform::SetViewSize(IntSize client) {
    m_view = client;
    // The source's fit zoom and scale depend on the client area, and the zoom in percent is worked
    // out from both.
    m_source.SetOwnerWindow(client);
}

SheetSize CImageTransform::Zoomed() const {
    const SheetSize own = m_source.GetPageSize();
    return {own.width * m_state.imageZoom, own.height * m_state.imageZoom};
}

IntRect CImageTransform::GetPaperRect() const {
    // With no scroll the paper starts at 10, 10. The 0.5 rounds the sides, as Pixel cuts off
    // fractions.
    const int left = kPaperCorner + m_scroll.x, top = kPaperCorner + m_scroll.y;
    return {left, top, left + Pixel(m_state.paperWidth * m_scale + 0.5),
            top + Pixel(m_state.paperHeight * m_scale + 0.5)};
}

IntRect CImageTransform::OnPaper(const IntRect& rect) const {
    const IntRect paper = GetPaperRect();
    return {rect.left + paper.left, rect.top + paper.top, rect.right + paper.left, rect.bottom + paper.top};
}

IntRect CImageTransform::GetImageRect() const {
    return OnPaper(PlacePicture(Zoomed(), {m_state.offsetX, m_state.offsetY}, m_scale));
}

IntRect CImageTransform::GetCropRect() const {
    if (!m_state.cropActive) return {};
    const SheetRect& crop = m_state.crop;
    // Crop values are inches of the page before its zoom, measured from the paper's corner: 2
    // inches at a scale of 100 and a zoom of 0.5 lie 100 pixels in.
    const double inch = m_scale * m_state.imageZoom;
    return OnPaper({CropPixel(crop.left * inch), CropPixel(crop.top * inch), CropPixel(crop.right * inch),
                    CropPixel(crop.bottom * inch)});
}

double CImageTransform::GetShownZoom() const {
    // The fitted zoom times the ratio of the present scale to the fitted one: 20 percent at 50
    // pixels per inch becomes 40 at 100, before the image's own zoom is applied.
    return m_source.GetFitZoom() * m_scale * m_source.GetPageSize().width / m_source.GetScale().x * m_state.imageZoom;
}

// A reduced page counts with its reduced size, an enlarged one only with its own, so it may reach
// out of the view. The scroll position is kept.
void CImageTransform::Fit() { FitPaperAnd(m_state.imageZoom < 1 ? Zoomed() : m_source.GetPageSize()); }

void CImageTransform::FitPaperAnd(SheetSize image) {
    // The larger of paper and page counts in each direction, and 0.01 avoids a division by zero. A
    // view of 818 x 621 leaves 800 x 600, so paper of 8 x 12 gets 0.91 * 50 = 45.5 pixels per
    // inch.
    const double width = std::max({m_state.paperWidth, image.width, 0.01f});
    const double height = std::max({m_state.paperHeight, image.height, 0.01f});
    m_scale = kFitReserve *
              std::min(std::max(m_view.cx - kFitFrame.cx, 1) / width, std::max(m_view.cy - kFitFrame.cy, 1) / height);
}

void CImageTransform::FitBoth() {
    m_scroll = {};
    FitPaperAnd(Zoomed());
}

void CImageTransform::SetTotalZoom(double percent) {
    // Written this way round, the test turns away NaN as well.
    if (!(percent > 0)) return;
    // GetShownZoom solved for the scale, so the image's own zoom is divided out.
    m_scale = std::min(percent, kMostZoom) / m_source.GetFitZoom() * m_source.GetScale().x / Zoomed().width;
}

void CImageTransform::Enlarge(double factor, IntPoint point, IntPoint place) {
    const IntRect paper = GetPaperRect();
    // Finds the scroll that brings the point to the given place. With the corner at 10, a point at
    // 110, factor 2 and place 300, the scroll is 300 - 10 - 200 = 90.
    const auto moved = [factor](int at, int corner, int to) {
        return to - kPaperCorner - Pixel((at - corner) * factor);
    };
    m_scroll = {moved(point.x, paper.left, place.x), moved(point.y, paper.top, place.y)};
    m_scale *= factor;
}

void CImageTransform::Scroll(int dx, int dy) { m_scroll = {m_scroll.x + dx, m_scroll.y + dy}; }

void CImageTransform::ZoomInAtPoint(IntPoint point, int step) {
    // A step beyond the limit is refused as a whole, so scale and scroll stay as they were.
    if (step * GetShownZoom() > kMostZoom) return;
    const IntRect paper = GetPaperRect();
    // Brings the point close to the middle: at 300 in a view of 800, unscrolled, step 2 scrolls by
    // 400 - 600 = -200. A point that stays in the first half adds no shift, and one beside the
    // paper counts as its edge.
    const auto centred = [step](int scroll, int at, int from, int to, int view) {
        const int after = std::clamp(at, from, to) * step;
        return scroll * step + std::min(view / 2 - after, 0);
    };
    m_scroll = {centred(m_scroll.x, point.x, paper.left, paper.right, m_view.cx),
                centred(m_scroll.y, point.y, paper.top, paper.bottom, m_view.cy)};
    m_scale *= step;
}

void CImageTransform::ZoomOutAtPoint(IntPoint point) {
    const IntRect paper = GetPaperRect();
    const auto centred = [](int scroll, int at, int from, int to, int view) {
        // Scrolled by -600, a point at 300 in a view of 800 gives -300 + 400 - 150 = -50, which
        // puts it near the middle. The outer limit keeps the paper from moving inwards past its
        // corner.
        return std::min(scroll / 2 + std::max(view / 2 - std::clamp(at, from, to) / 2, 0), 0);
    };
    m_scroll = {centred(m_scroll.x, point.x, paper.left, paper.right, m_view.cx),
                centred(m_scroll.y, point.y, paper.top, paper.bottom, m_view.cy)};
    m_scale /= 2;
}

/// The paper under the point stays there.
void CImageTransform::ZoomAround(IntPoint point, double factor) {
    const auto kept = [factor](int scroll, int at) {
        const int corner = at - kPaperCorner;
        // For a point at 110, doubling an unscrolled view gives 100 - 100 * 2 = -100: the point
        // was 100 from the corner, is now 200 from it, and so still lies at 110.
        return RoundToInt(corner - (corner - scroll) * factor);
    };
    m_scroll = {kept(m_scroll.x, point.x), kept(m_scroll.y, point.y)};
    m_scale *= factor;
}

void CImageTransform::ZoomInWheel(IntPoint point) {
    if (2 * GetShownZoom() <= kMostZoom) ZoomAround(point, 2);
}

void CImageTransform::ZoomOutWheel(IntPoint point) {
    if (2 * GetShownZoom() < kLeastZoom) return;
    ZoomAround(point, 0.5);
    // Halving around a point at 110 would scroll an unscrolled view to 50; the paper goes back to
    // its corner instead, and the point gives way.
    m_scroll = {std::min(m_scroll.x, 0), std::min(m_scroll.y, 0)};
}

void CImageTransform::ZoomToRectangle(const IntRect& band) {
    // Whole steps only: a band of 250 x 100 in a view of 800 x 600 gives min(3, 6) = 3. A band
    // larger than the view gives 0, which is raised to 1 and merely scrolls.
    const int step = std::min(m_view.cx / std::max(band.Width(), 1), m_view.cy / std::max(band.Height(), 1));
    ZoomInAtPoint({band.left + band.Width() / 2, band.top + band.Height() / 2}, std::max(step, 1));
}

void CImageTransform::SetImageZoom(double percent) {
    m_state.imageZoom = static_cast<float>(std::clamp(percent, 1.0, 32767.0) / 100);
    Realign();
}

void CImageTransform::Align(int anchor) {
    m_state.anchor = anchor;
    Realign();
}

void CImageTransform::Realign() {
    const SheetSize image = Zoomed();
    // An anchor out of range is treated as a free position.
    if (m_state.anchor < 0 || m_state.anchor > kJobPlaceTitleBlock) m_state.anchor = kJobPlaceByOffset;
    GetAlignmentOffsets(image.width, image.height, m_state.paperWidth, m_state.paperHeight, m_state.anchor,
                        m_state.offsetX, m_state.offsetY);
    if (m_state.cropActive)
        m_state.crop = Moved(m_crop, m_state.offsetX / m_state.imageZoom, m_state.offsetY / m_state.imageZoom);
}

void CImageTransform::Restore() {
    // The zoom is a divisor below and in Realign, so zero, negative values and NaN become 1.
    if (!(m_state.imageZoom > 0)) m_state.imageZoom = 1;
    // Realign overwrites the state's crop from the old m_crop. The copy is what the new m_crop is
    // made from, with the settled offsets, and it is put back at the end.
    const SheetRect crop = m_state.crop;
    Realign();
    m_crop = Moved(crop, -m_state.offsetX / m_state.imageZoom, -m_state.offsetY / m_state.imageZoom);
    m_state.crop = crop;
}

bool CImageTransform::StartDrag(IntPoint point) {
    const IntRect image = GetImageRect();
    // Drag gives up the anchor, so it is remembered with the offsets for EndDrag.
    m_beforeDrag = {m_state.anchor, m_state.offsetX, m_state.offsetY};
    return m_dragging =
               point.x >= image.left && point.x <= image.right && point.y >= image.top && point.y <= image.bottom;
}

void CImageTransform::Drag(int dx, int dy) {
    if (!m_dragging) return;
    m_state.offsetX += static_cast<float>(dx / m_scale);
    m_state.offsetY += static_cast<float>(dy / m_scale);
    // With any other anchor, Realign could set the page back to its aligned place.
    Align(kJobPlaceByOffset);
}

void CImageTransform::EndDrag() {
    // The drag ends in any case. Only a page that lies wholly beside the paper goes back to where
    // it started.
    if (!std::exchange(m_dragging, false) || !GetImageRect().Intersected(GetPaperRect()).IsEmpty()) return;
    std::tie(m_state.anchor, m_state.offsetX, m_state.offsetY) = m_beforeDrag;
    Realign();
}

void CImageTransform::RotatePaperAndImage(int angle) {
    const int quarters = Quarters(angle);
    const SheetSize paper{m_state.paperWidth, m_state.paperHeight}, image = Zoomed();
    const SheetRect placed{m_state.offsetX, m_state.offsetY, m_state.offsetX + image.width,
                           m_state.offsetY + image.height};
    // Has to use the paper's old sides, so it comes before their swap. On paper of 8 x 10, a page
    // of 3 x 4 at 1, 2 moves to 4, 1.
    const SheetRect turned = Turned(placed, paper, quarters);
    m_state.offsetX = turned.left;
    m_state.offsetY = turned.top;
    SheetMargins& margins = m_state.margins;
    for (int i = 0; i < quarters; ++i) margins = {margins.bottom, margins.left, margins.top, margins.right};
    if (quarters % 2 != 0) std::swap(m_state.paperWidth, m_state.paperHeight);
    // Comes last, because its Realign works with the new paper and offsets.
    RotateImage(angle);
}

void CImageTransform::RotateImage(int angle) {
    // Measured before the source turns, since its page size swaps sides afterwards.
    m_crop = Turned(m_crop, m_source.GetPageSize(), Quarters(angle));
    m_source.Rotate(angle);
    // Read back, because the source brings the angle into the range 0 to 270.
    m_state.rotation = m_source.GetRotation();
    Align(kJobPlaceByOffset);
}

void CImageTransform::SwapPaper() {
    std::swap(m_state.paperWidth, m_state.paperHeight);
    m_state.sheetChoice = ChoiceOfChangedSheet(m_state.sheetChoice);
    SheetMargins& margins = m_state.margins;
    margins = {margins.top, margins.left, margins.bottom, margins.right};
    // The page itself is not turned and keeps its anchor, so it is aligned again on the changed
    // paper.
    Realign();
}

void CImageTransform::MirrorImage() {
    const SheetSize own = m_source.GetPageSize();
    // The mirror axis belongs to the picture: after a quarter turn it lies flat, and top and
    // bottom change places instead of left and right. On a page 8 wide, a crop from 1 to 3 moves
    // to 5 to 7.
    if (m_source.GetRotation() % 180 != 0)
        m_crop = {m_crop.left, own.height - m_crop.bottom, m_crop.right, own.height - m_crop.top};
    else m_crop = {own.width - m_crop.right, m_crop.top, own.width - m_crop.left, m_crop.bottom};
    m_state.mirrored = m_source.ToggleMirror();
    Realign();
}

void CImageTransform::SetMarginAtPoint(MarginCommand command, IntPoint point) {
    const IntRect paper = GetPaperRect();
    const float x = static_cast<float>((point.x - paper.left) / m_scale),
                y = static_cast<float>((point.y - paper.top) / m_scale);
    SheetMargins& margins = m_state.margins;
    // Beside the paper there is none.
    const auto set = [](std::optional<float>& margin, float distance, float side) {
        // Otherwise the earlier margin stays. Right and bottom margins are measured from their own
        // edge.
        if (distance > 0 && distance < side) margin = distance;
    };
    switch (command) {
        case MarginCommand::Left: set(margins.left, x, m_state.paperWidth); break;
        case MarginCommand::Top: set(margins.top, y, m_state.paperHeight); break;
        case MarginCommand::Right: set(margins.right, m_state.paperWidth - x, m_state.paperWidth); break;
        case MarginCommand::Bottom: set(margins.bottom, m_state.paperHeight - y, m_state.paperHeight); break;
        case MarginCommand::Clear: margins = {}; break;
    }
}

void CImageTransform::SetCropViewRect(const IntRect& crop) {
    const IntRect paper = GetPaperRect(), band = crop.Normalized();
    const auto inches = [this](int pixels) { return static_cast<float>(pixels / (m_scale * m_state.imageZoom)); };
    // An empty band removes the crop.
    m_state.cropActive = !band.IsEmpty();
    m_state.crop = m_state.cropActive ? SheetRect{inches(band.left - paper.left), inches(band.top - paper.top),
                                                  inches(band.right - paper.left), inches(band.bottom - paper.top)}
                                      : SheetRect{};
    // Derives m_crop from the new crop, so that it follows the page from now on.
    Restore();
}
