/*
 * Gives a view the sizes and bitmaps of a page from an image file. Load takes over the picture
 * that Open returns; without one the measures fall back on fixed values and Render gives a blank
 * bitmap. Pictures are drawn the way they are stored: Render maps the wanted part back through
 * Turn, draws it, turns the outcome and cuts out exactly what was asked for. Sizes change sides
 * when the turn lays the page on its side.
 */
#include "viewers/engine/image_source.h"

#include <algorithm>

#include "jobs/records/job_values.h"
#include "platform/ini.h"
#include "platform/text.h"
#include "render/targets/colour_adjustment.h"

namespace {

constexpr int kFrame = 10;  // pixels around a fitted page

// The smaller of the two ratios, so that both sides fit. A client of 1020 x 520 with a frame of 10
// leaves 1000 x 500, and a page of 1000 x 1000 gets 0.5. The lower limit of 1 keeps the factor
// above zero in a tiny window.
double FitInto(IntSize client, int frame, double width, double height) {
    const double room = std::max(client.cx - 2 * frame, 1), below = std::max(client.cy - 2 * frame, 1);
    return std::min(room / width, below / height);
}

/// The part of a larger picture.
Result<BitmapPtr> CutOut(const PicturePart& picture, const IntRect& part) {
    // When nothing has to be cut the caller gets the same bitmap, not a copy.
    if (picture.place == part) return picture.bitmap;
    auto cut = CreateDIB(part.Width(), part.Height(), picture.bitmap->BitsPerPixel());
    if (!cut) return cut;
    DeviceContext from, to;
    from.SelectBitmap(picture.bitmap);
    to.SelectBitmap(cut.Value());
    // Both rectangles count from the corner of the page: a part from 100 in a picture from 90
    // begins at its column 10.
    to.BitBlt(0, 0, part.Width(), part.Height(), &from, part.left - picture.place.left, part.top - picture.place.top, kSrcCopy);
    return cut;
}

}  // namespace

CImageSource::CImageSource(SourceClass kind) : m_class(kind) { CreateEmptyPenTable(m_penSet); }

Status CImageSource::Load() {
    // After a failed load there is no picture, not the former one. The page count is set before
    // Open, so a count that Open sets remains.
    m_picture.reset();
    m_nPageCount = 1;
    auto opened = Open();
    if (!opened) return opened.Failure();
    m_picture = std::move(opened.Value());
    return {};
}

// Keeps the angle at 0, 90, 180 or 270. From 0, a turn by -90 gives 270; angles between are
// rounded down, so 100 becomes 90.
void CImageSource::Rotate(int degrees) { m_rotation = ((m_rotation + degrees) % 360 + 360) % 360 / 90 * 90; }

PictureTurn CImageSource::Turn() const {
    const PictureTurn turn{m_mirrored, m_rotation / 90};
    // The file's own orientation comes first and the user's turn after it. The order matters,
    // because mirroring and turning can't be exchanged.
    return m_picture ? m_picture->Upright().Then(turn) : turn;
}

RealPoint CImageSource::GetResolution() const {
    if (!m_picture) return {400, 400};
    const IntSize pixels = m_picture->Pixels();
    const SheetSize inches = m_picture->Size();
    return {pixels.cx / double{inches.width}, pixels.cy / double{inches.height}};
}

IntSize CImageSource::GetImageSize() const {
    // At the 400 dots per inch assumed without a picture, a vector page counts as one inch square.
    if (!m_picture) return m_class == kVector ? IntSize{400, 400} : IntSize{1, 1};
    const IntSize pixels = m_picture->Pixels();
    return Turn().SwapsSides() ? IntSize{pixels.cy, pixels.cx} : pixels;
}

SheetSize CImageSource::GetPageSize() const {
    if (!m_picture) {
        const IntSize pixels = GetImageSize();
        return {static_cast<float>(pixels.cx) / 400, static_cast<float>(pixels.cy) / 400};
    }
    return Turn().SwapsSides() ? m_picture->Size().Turned() : m_picture->Size();
}

double CImageSource::GetFitZoom() const {
    const IntSize pixels = GetImageSize();
    return FitInto(m_client, kFrame, pixels.cx, pixels.cy) * 100;
}

// The size in pixels of the fitted page: 10 x 5 inches in a client of 1020 x 1020 give 100 pixels
// per inch and so 1000 x 500. It goes by inches, so a file with unequal resolutions keeps its true
// shape.
RealPoint CImageSource::GetScale() const {
    const SheetSize inches = GetPageSize();
    const double pixelsPerInch = FitInto(m_client, kFrame, inches.width, inches.height);
    return {inches.width * pixelsPerInch, inches.height * pixelsPerInch};
}

/// The size of the whole page before it is turned.
IntSize CImageSource::Stored(const ImageWindow& window) const {
    return Turn().SwapsSides() ? IntSize{window.whole.cy, window.whole.cx} : window.whole;
}

int CImageSource::Overhang(const _tagImageRenderParams& params, const ImageWindow& window) const {
    if (!m_picture || window.whole.cx < 1 || window.whole.cy < 1) return 0;
    return m_picture->Overhang({.whole = Stored(window), .dpi = window.dpi, .part = {}, .hairlines = !params.lineWidths});
}

Result<BitmapPtr> CImageSource::Render(const _tagImageRenderParams& params, const ImageWindow& window) {
    const IntRect& part = window.part;
    if (!m_picture) return CreateDIB(part.Width(), part.Height(), 1);
    const PictureTurn turn = Turn();
    const IntSize whole = Stored(window);
    auto drawn = Draw(params, {.whole = whole, .dpi = window.dpi, .part = turn.Undo(part, whole)});
    if (!drawn) return drawn.Failure();
    // The drawn picture may cover more than the part, so it is turned as a whole before CutOut
    // compares its place with the part.
    if (const Status turned = TurnPicture(drawn.Value(), turn, whole); !turned) return turned.Failure();
    auto picture = CutOut(drawn.Value(), part);
    if (picture && params.antialias && m_bColourSettings) AdjustColours(*picture.Value());
    return picture;
}

Result<BitmapPtr> CImageSource::GetPicture() {
    // The whole page at its own number of pixels, with the turn already in the size.
    const IntSize pixels = GetImageSize();
    return Render({}, {pixels, GetResolution().x, {0, 0, pixels.cx, pixels.cy}});
}

/// By the file's section of the job's colour-set file.
void CImageSource::AdjustColours(DeviceBitmap& picture) const {
    if (picture.BitsPerPixel() != 24 || !m_pJobFile || !m_pJobFile->record) return;
    const std::string path = GetColorSetPath(m_pJobSettings, nullptr);
    if (path.empty()) return;
    const std::string section = ReadField(m_pJobFile->record->fileId);
    const auto value = [&](const char* key, float missing) {
        // An empty text stands for a missing key, which then counts as 0 for the hue and 1 for the
        // other three.
        const std::string text = ReadIniString(path, section, key, "");
        return text.empty() ? missing : static_cast<float>(ToNumber(text));
    };
    const ColourAdjustment adjustment({value("Hue", 0), value("Saturation", 1), value("Intensity", 1), value("Contrast", 1)});
    // Goes row by row, since the rows of a 24-bit bitmap may end in padding that isn't pixels.
    for (int y = 0; y < picture.Height(); ++y)
        adjustment.Apply(picture.Row(y), static_cast<size_t>(picture.Width()), PixelOrder::BlueFirst);
}
