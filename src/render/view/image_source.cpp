/*
 * Turns one stored page into the bitmap a viewer asks for. Load takes the picture from the
 * subclass's Open; after that the measuring methods report the page as it is turned. RenderAs
 * translates the wanted window back to the stored page, lets the subclass Draw it, then turns,
 * cuts and colours the result. What may change meanwhile arrives in a PageLook, and m_drawing
 * guards the pens, the stop question and the gamut check while a picture is drawn.
 */
#include "render/view/image_source.h"

#include <algorithm>

#include "records/job_values.h"
#include "platform/log_file.h"
#include "platform/parallel.h"
#include "platform/text.h"
#include "drawing/targets/colour_adjustment.h"

namespace {

constexpr int kFrame = 10;  // pixels around a fitted page

// Pixels per unit of the page, by the tighter side: a client of 820 x 620 with a frame of 10 gives
// a page of 8 x 12 min(800 / 8, 600 / 12) = 50. A client smaller than its frame counts as one
// pixel, so the result stays positive.
double FitInto(IntSize client, int frame, double width, double height) {
    const double room = std::max(client.cx - 2 * frame, 1), below = std::max(client.cy - 2 * frame, 1);
    return std::min(room / width, below / height);
}

/// The part of a larger picture.
Result<BitmapPtr> CutOut(const PicturePart& picture, const IntRect& part) {
    // No copy is made here, so later steps change the drawn bitmap itself.
    if (picture.place == part) return picture.bitmap;
    auto cut = CreateDIB(part.Width(), part.Height(), picture.bitmap->BitsPerPixel());
    if (!cut) return cut;
    DeviceContext from, to;
    from.SelectBitmap(picture.bitmap);
    to.SelectBitmap(cut.Value());
    if (!to.BitBlt(0, 0, part.Width(), part.Height(), &from, part.left - picture.place.left,
                   part.top - picture.place.top, kSrcCopy))
        return Error{"a part of it can't be shown."};
    return cut;
}

/// The size of the whole page before it is turned.
IntSize StoredSize(IntSize whole, PictureTurn turn) { return turn.SwapsSides() ? IntSize{whole.cy, whole.cx} : whole; }

void AdjustColours(DeviceBitmap& picture, const ColourSettings& settings) {
    if (picture.BitsPerPixel() != 24) return;
    const ColourAdjustment adjustment(settings);
    for (int y = 0; y < picture.Height(); ++y)
        adjustment.Apply(picture.Row(y), static_cast<size_t>(picture.Width()), PixelOrder::BlueFirst);
}

}  // namespace

CImageSource::CImageSource(SourceClass kind) : m_class(kind) { m_drawnPens = CreateEmptyPenTable(m_penSet); }

Status CImageSource::Load() {
    // Dropped before Open, so that a failure leaves the page white instead of showing the earlier
    // picture.
    m_picture.reset();
    m_nPageCount = 1;
    // Set before Open, because a drawing's Open passes m_drawnPens to its reader.
    m_drawnPens = m_penSet;
    auto opened = Open();
    if (!opened) return opened.Failure();
    m_picture = std::move(opened.Value());
    return {};
}

// Ends on a quarter turn from 0 to 270: from 0, -90 gives 270, and 100 is cut down to 90.
void CImageSource::Rotate(int degrees) { m_rotation = ((m_rotation + degrees) % 360 + 360) % 360 / 90 * 90; }

PictureTurn CImageSource::Turn(int rotation, bool mirrored) const {
    const PictureTurn turn{mirrored, rotation / 90};
    // The turn that sets the stored picture upright comes first, the operator's own after it.
    return m_picture ? m_picture->Upright().Then(turn) : turn;
}

RealPoint CImageSource::GetResolution() const {
    if (!m_picture) return {400, 400};
    const IntSize pixels = m_picture->Pixels();
    const SheetSize inches = m_picture->Size();
    return {pixels.cx / double{inches.width}, pixels.cy / double{inches.height}};
}

IntSize CImageSource::GetImageSize() const {
    // Never zero, since the fit divides by these sides. GetPageSize makes one inch square of the
    // 400 pixels.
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

RealPoint CImageSource::GetScale() const {
    const SheetSize inches = GetPageSize();
    const double pixelsPerInch = FitInto(m_client, kFrame, inches.width, inches.height);
    return {inches.width * pixelsPerInch, inches.height * pixelsPerInch};
}

PageLook CImageSource::GetLook(const _tagImageRenderParams& params) const {
    // The colour file is read here, on the caller's thread; RenderAs works from the copy.
    return {
        params, m_rotation, m_mirrored, m_penSet, params.antialias && m_bColourSettings ? ReadColours() : std::nullopt,
        {}};
}

int CImageSource::OverhangAs(const PageLook& look, const ImageWindow& window) {
    if (!m_picture || window.whole.cx < 1 || window.whole.cy < 1) return 0;
    const std::lock_guard lock(m_drawing);
    m_drawnPens = look.pens;
    const IntSize whole = StoredSize(window.whole, Turn(look.rotation, look.mirrored));
    return m_picture->Overhang({.whole = whole, .dpi = window.dpi, .part = {}, .hairlines = !look.params.lineWidths});
}

Result<BitmapPtr> CImageSource::RenderAs(const PageLook& look, const ImageWindow& window) {
    const IntRect& part = window.part;
    if (!m_picture) return CreateDIB(part.Width(), part.Height(), 1);
    // Taken before the pens are replaced, as another thread may still be drawing with them.
    const std::lock_guard lock(m_drawing);
    m_drawnPens = look.pens;
    m_cancelled = look.isStopped;
    const PictureTurn turn = Turn(look.rotation, look.mirrored);
    const IntSize whole = StoredSize(window.whole, turn);
    // The window counts pixels of the turned page, Draw those of the stored one: after a quarter
    // turn, 300 x 200 is asked for as 200 x 300.
    auto drawn = Draw(
        look.params,
        {.whole = whole, .dpi = window.dpi, .part = turn.Undo(part, whole), .sheet = turn.Undo(window.sheet, whole)});
    if (!drawn) return drawn.Failure();
    if (const Status turned = TurnPicture(drawn.Value(), turn, whole); !turned) return turned.Failure();
    auto picture = CutOut(drawn.Value(), part);
    // Colours come after the cut, so only wanted pixels are worked on, and the gamut is judged by
    // the adjusted ones.
    if (picture && look.colours) AdjustColours(*picture.Value(), look.colours->adjustments);
    if (picture && look.colours && look.params.gamutCheck) MarkGamut(*picture.Value(), *look.colours);
    return picture;
}

/// By the file's section of the job's colour-set file.
std::optional<_tagColorPrintSettings> CImageSource::ReadColours() const {
    const std::string path =
        m_pJobFile && m_pJobFile->record ? GetColorSetPath(m_pJobSettings, nullptr) : std::string();
    if (path.empty()) return std::nullopt;
    _tagColorPrintSettings settings = LoadColorSettings(path, ReadField(m_pJobFile->record->fileId));
    // A picture with its own profile counts as sRGB, whatever input the settings name.
    if (m_picture && m_picture->HasProfile()) settings.inType = kColorSrgb;
    return settings;
}

void CImageSource::MarkGamut(DeviceBitmap& picture, const _tagColorPrintSettings& settings) {
    const auto sides = SidesOf(settings);
    if (picture.BitsPerPixel() != 24 || !sides || sides.Value().input == sides.Value().output) return;
    if (sides.Value() != m_gamutSides) {
        // Noted before Create, so a pair of profiles that fails is neither tried nor logged again
        // until the pair changes.
        m_gamutSides = sides.Value();
        m_gamut.reset();
        auto check = GamutCheck::Create(m_gamutSides.input, m_gamutSides.output);
        if (check) m_gamut = std::move(check.Value());
        else TraceLog("%s", check.Failure().text.c_str());
    }
    if (!m_gamut) return;
    const size_t bytes = 3 * static_cast<size_t>(picture.Width());
    ForEachOnThreads(picture.Height(), [&](int y) {
        const std::span row(picture.Row(y), bytes);
        // Mark gets red first while the bitmap holds blue first, hence the swap back afterwards.
        // Each row is handled on its own.
        SwapRedAndBlue(row);
        m_gamut->Mark(row);
        SwapRedAndBlue(row);
    });
}
