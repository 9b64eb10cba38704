/*
 * Holds a drawing state with the bitmap it applies to, and carries out clipping, pixel access and
 * text output with them. The clip area, the pen and brush inks and the text font are made from the
 * state on first use and kept. A setter that alters an input of one of these drops it, except that
 * a new pen is noticed later, in PenInk. Clipping runs through one cached area, which pixel access
 * asks before it touches the bitmap. Text becomes an outline in device pixels, which is either
 * added to the path being recorded or filled at once.
 */
#include "platform/gdi/device_context.h"

#include <cmath>
#include <utility>

#include "platform/gdi/device_content.h"

using std::exchange;

// The rectangles must come in order from top to bottom: the box takes its top from the first and
// its bottom from the last, and Run does a binary search on the bottoms. Left and right need the
// scan. {0,0,10,5} and {4,5,20,9} give the box {0,0,20,9}.
ClipArea::ClipArea(std::vector<IntRect> rects) : m_rects(std::move(rects)) {
    if (m_rects.empty()) return;
    m_box = m_rects.front();
    for (const IntRect& rect : m_rects) {
        m_box.left = std::min(m_box.left, rect.left);
        m_box.right = std::max(m_box.right, rect.right);
    }
    m_box.bottom = m_rects.back().bottom;
}

const ClipArea& DeviceContext::Content::Clip() {
    if (!clipArea) {
        std::vector<IntRect> rects;
        const IntRect bounds = Bounds();
        if (!state.clip) {
            if (!bounds.IsEmpty()) rects.push_back(bounds);
        } else {
            // A clip region may reach beyond the bitmap, so each rectangle is cut to the bounds.
            // Pixel access relies on this: a visible point is also a point inside the bitmap.
            // Cutting keeps the order that ClipArea needs.
            for (const IntRect& rect : state.clip->Rects())
                if (const IntRect part = rect.Intersected(bounds); !part.IsEmpty()) rects.push_back(part);
        }
        clipArea.emplace(std::move(rects));
    }
    return *clipArea;
}

// Needs a bitmap, as it is dereferenced here. A null background colour stands for transparent
// mode. Whatever is passed here from the state must drop the cached inks when it changes.
Ink DeviceContext::Content::MakeInk(const DeviceBrush& brush, int rop2) const {
    return Ink(*bitmap, brush, rop2, state.transparent ? nullptr : &state.bkColor, state.brushOrg);
}

const Ink& DeviceContext::Content::PenInk() {
    // Pens are often exchanged for a single line and back.
    if (!penInk || penInkBrush != state.pen.ink) {
        penInk = MakeInk(state.pen.ink, state.rop2);
        penInkBrush = state.pen.ink;
    }
    return *penInk;
}

const Ink& DeviceContext::Content::BrushInk() {
    if (!brushInk) brushInk = MakeInk(state.brush, state.rop2);
    return *brushInk;
}

const TextFont& DeviceContext::Content::Font() {
    if (!state.textFont) state.textFont = TextFont::Make(state.font);
    return *state.textFont;
}

DeviceContext::DeviceContext() : m(std::make_unique<Content>()) {}
DeviceContext::~DeviceContext() = default;
// The source gets a fresh Content, so m is never null and a moved-from context can still be used,
// with default state and no bitmap.
DeviceContext::DeviceContext(DeviceContext&& other) noexcept : m(exchange(other.m, std::make_unique<Content>())) {}
DeviceContext& DeviceContext::operator=(DeviceContext&& other) noexcept {
    if (this != &other) m = exchange(other.m, std::make_unique<Content>());
    return *this;
}

void DeviceContext::Attach(DeviceContext&& other) { DeviceContext::operator=(std::move(other)); }

BitmapPtr DeviceContext::SelectBitmap(BitmapPtr bitmap) {
    // The clip goes with the old bitmap, so drawing on the new one starts unclipped. States
    // already saved keep their own clip.
    m->state.clip.reset();
    m->Changed();
    return exchange(m->bitmap, std::move(bitmap));
}
const BitmapPtr& DeviceContext::GetCurrentBitmap() const { return m->bitmap; }

int DeviceContext::SaveDC() {
    m->saved.push_back(m->state);
    return static_cast<int>(m->saved.size());
}

bool DeviceContext::RestoreDC(int state) {
    const auto count = static_cast<int>(m->saved.size());
    // Negative numbers count back from the latest save. With three saved, -1 becomes 3 and -3
    // becomes 1, while -4 becomes 0 and is refused.
    if (state < 0) state += count + 1;
    if (state < 1 || state > count) return false;
    const auto at = static_cast<size_t>(state - 1);
    m->state = std::move(m->saved[at]);
    // The restored state and those saved after it are dropped: restoring 2 of 3 leaves one. The
    // bitmap and the recorded path are not part of a state and stay as they are.
    m->saved.resize(at);
    m->Changed();
    return true;
}

const Mapping& DeviceContext::GetMapping() const { return m->state.mapping; }
void DeviceContext::SetMapping(const Mapping& mapping) { m->state.mapping = mapping; }
MapMode DeviceContext::SetMapMode(MapMode mode) { return m->state.mapping.SetMapMode(mode); }
IntSize DeviceContext::SetWindowExt(int cx, int cy) { return m->state.mapping.SetWindowExt({cx, cy}); }
IntSize DeviceContext::SetViewportExt(int cx, int cy) { return m->state.mapping.SetViewportExt({cx, cy}); }
IntPoint DeviceContext::SetWindowOrg(int x, int y) { return m->state.mapping.SetWindowOrg({x, y}); }
IntPoint DeviceContext::SetViewportOrg(int x, int y) { return m->state.mapping.SetViewportOrg({x, y}); }

DevicePen DeviceContext::SelectPen(DevicePen pen) { return exchange(m->state.pen, std::move(pen)); }
DeviceBrush DeviceContext::SelectBrush(DeviceBrush brush) {
    m->brushInk.reset();
    return exchange(m->state.brush, std::move(brush));
}
LogFont DeviceContext::SelectFont(const LogFont& font) {
    // Selecting an equal font keeps the one already made.
    if (font != m->state.font) m->state.textFont.reset();
    return exchange(m->state.font, font);
}
int DeviceContext::SetROP2(int operation) {
    // A value outside 1 to 16 changes nothing, and the current operation is returned.
    if (operation < 1 || operation > 16) return m->state.rop2;
    if (operation != m->state.rop2) {
        m->penInk.reset();
        m->brushInk.reset();
    }
    return exchange(m->state.rop2, operation);
}
FillRule DeviceContext::SetPolyFillMode(FillRule rule) { return exchange(m->state.polyFill, rule); }
double DeviceContext::SetMiterLimit(double limit) { return exchange(m->state.miterLimit, std::max(1.0, limit)); }
StretchMode DeviceContext::SetStretchBltMode(StretchMode mode) { return exchange(m->state.stretch, mode); }
IntPoint DeviceContext::SetBrushOrg(int x, int y) {
    m->penInk.reset();
    m->brushInk.reset();
    return exchange(m->state.brushOrg, IntPoint{x, y});
}

// The pointer leads into the state, so it holds only until the clip is changed or a state is
// restored. Null means no clip is selected.
const DeviceRegion* DeviceContext::GetClipRgn() const { return m->state.clip ? &*m->state.clip : nullptr; }
IntPoint DeviceContext::GetBrushOrg() const { return m->state.brushOrg; }
ArcDirection DeviceContext::SetArcDirection(ArcDirection direction) {
    return exchange(m->state.arcDirection, direction);
}
ColorRef DeviceContext::SetTextColor(ColorRef color) { return exchange(m->state.textColor, color & kWhite); }
bool DeviceContext::SetBkTransparent(bool transparent) {
    m->brushInk.reset();
    m->penInk.reset();
    return exchange(m->state.transparent, transparent);
}
TextAlign DeviceContext::SetTextAlign(TextAlign align) { return exchange(m->state.align, align); }
int DeviceContext::SetTextCharacterExtra(int extra) { return exchange(m->state.characterExtra, extra); }
const DeviceCaps& DeviceContext::GetDeviceCaps() const { return m->caps; }
void DeviceContext::SetDeviceCaps(const DeviceCaps& caps) { m->caps = caps; }

// Clipping

void DeviceContext::SelectClipRgn(const DeviceRegion* region) {
    if (region)
        m->state.clip = *region;
    else
        m->state.clip.reset();
    m->clipArea.reset();
}

void DeviceContext::CombineClipRgn(const DeviceRegion& region, CombineMode mode) {
    if (mode == CombineMode::Copy) return SelectClipRgn(&region);
    // Without a clip the whole bitmap is the starting region, so excluding {0,0,10,50} from a 100
    // by 50 bitmap leaves {10,0,100,50}.
    DeviceRegion clip = m->state.clip ? *m->state.clip : DeviceRegion(m->Bounds());
    clip.Combine(region, mode);
    SelectClipRgn(&clip);
}

void DeviceContext::IntersectClipRect(const IntRect& logical) {
    // A mapping with a negative scale swaps edges, hence the Normalized call.
    CombineClipRgn(DeviceRegion(LPtoDP(logical).Normalized()), CombineMode::And);
}
void DeviceContext::ExcludeClipRect(const IntRect& logical) {
    CombineClipRgn(DeviceRegion(LPtoDP(logical).Normalized()), CombineMode::Diff);
}
IntRect DeviceContext::GetClipBox() const { return DPtoLP(m->Clip().Box()).Normalized(); }

bool DeviceContext::PtVisible(int x, int y) const {
    const IntPoint p = LPtoDP(IntPoint{x, y});
    bool visible = false;
    // Tests a run one pixel wide. The comparison with the right edge comes first so that p.x + 1
    // cannot overflow.
    if (p.x < m->Clip().Box().right) m->Clip().Run(p.y, p.x, p.x + 1, [&](int, int, int) { visible = true; });
    return visible;
}

// Pixels

bool DeviceContext::SetPixel(int x, int y, ColorRef color) {
    // Without a bitmap the clip area is empty, so this check also guards the dereference below.
    if (!PtVisible(x, y)) return false;
    const IntPoint p = LPtoDP(IntPoint{x, y});
    m->bitmap->SetPixelValue(p.x, p.y, m->bitmap->PixelOf(color));
    return true;
}

ColorRef DeviceContext::GetPixel(int x, int y) const {
    if (!PtVisible(x, y)) return 0xFFFFFFFF;
    const IntPoint p = LPtoDP(IntPoint{x, y});
    return m->bitmap->ColorOf(m->bitmap->GetPixelValue(p.x, p.y));
}

// Texts

bool DeviceContext::TextOut(int x, int y, std::string_view bytes) {
    return TextOut(x, y, DecodeFontText(bytes, m->state.font.charSet));
}

bool DeviceContext::TextOut(int x, int y, std::u16string_view text) {
    const TextFont& font = m->Font();
    const double extra = m->state.characterExtra;
    // Texts stand upright whatever the signs of the mapping are.
    const double scaleX = std::abs(m->state.mapping.ScaleX()), scaleY = std::abs(m->state.mapping.ScaleY());
    // The escapement is in tenths of a degree: 900 gives a right angle, with along (0,-1) running
    // up the bitmap and down (1,0) pointing right.
    const double angle = font.Description().escapement * 3.14159265358979323846 / 1800;
    const RealPoint along{std::cos(angle), -std::sin(angle)}, down{std::sin(angle), std::cos(angle)};
    const RealPoint origin = m->state.mapping.ToDevice({double(x), double(y)});
    // With TopLeft the given point is the top of the cell, so the text moves down by the ascent;
    // otherwise the point lies on the baseline. An ascent of 12 at scale 2 moves unturned text by
    // 24 pixels.
    const double baseline = m->state.align == TextAlign::TopLeft ? font.Metrics().ascent : 0;
    const auto place = [&](double px, double py, uint8_t type) {
        return PathPoint{origin.x + (px + down.x * baseline) * scaleX, origin.y + (py + down.y * baseline) * scaleY,
                         type};
    };
    std::vector<PathPoint> outline = font.Outline(text, extra);
    for (PathPoint& point : outline) point = place(point.x, point.y, point.type);
    // Recording needs no bitmap and takes the outline only, without the background cell.
    if (m->recording) {
        m->Record(outline);
        return true;
    }
    if (!m->bitmap) return false;
    if (!m->state.transparent) {
        const double width = font.Width(text, extra), top = -font.Metrics().ascent, bottom = font.Metrics().descent;
        const auto corner = [&](double u, double v, int type) {
            return place(along.x * u + down.x * v, along.y * u + down.y * v, static_cast<uint8_t>(type));
        };
        const PathPoint cell[] = {corner(0, top, kPathMove), corner(width, top, kPathLine),
                                  corner(width, bottom, kPathLine), corner(0, bottom, kPathLine | kPathClose)};
        // The background is filled before the glyphs, or it would cover them. Its ink is made
        // apart from the cached ones and with kRop2CopyPen, so the selected operation does not
        // affect it.
        m->Fill(cell, m->MakeInk(DeviceBrush::Solid(m->state.bkColor), kRop2CopyPen), FillRule::Winding);
    }
    if (m->bitmap->BitsPerPixel() >= 16)
        m->FillSmooth(outline, m->state.textColor);
    else
        m->FillText(outline, m->state.textColor);
    return true;
}

// The size is in logical units, before the scale that TextOut applies, and ignores the escapement.
// Halves round away from zero, so 41.5 becomes 42.
IntSize DeviceContext::GetTextExtent(std::u16string_view text) const {
    const TextFont& font = m->Font();
    return {static_cast<int>(std::lround(font.Width(text, m->state.characterExtra))),
            static_cast<int>(std::lround(font.Metrics().height))};
}
IntSize DeviceContext::GetTextExtent(std::string_view bytes) const {
    return GetTextExtent(DecodeFontText(bytes, m->state.font.charSet));
}

Result<DeviceContext> CreateBitmapContext(const DeviceBitmap::Layout& layout) {
    Result<BitmapPtr> bitmap = DeviceBitmap::Create(layout);
    // A failure is handed on, so a context returned from here has a bitmap selected.
    if (!bitmap) return bitmap.Failure();
    bitmap.Value()->Fill(kWhite);
    DeviceContext context;
    context.SelectBitmap(bitmap.Value());
    return context;
}
