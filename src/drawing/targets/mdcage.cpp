/*
 * Draws paths into a one-bit bitmap through the engine, with colours turned into tiles of 32 by 32
 * pixels. Ready brings the engine up to date with the selected bitmap and clip region, then
 * LoadAttributes translates the record into m_context and narrows the region that Ready has set
 * up, so the order matters. A fill hands over all figures at once, so that the fill rule works
 * across them, while a stroke draws each figure as it ends.
 */
#include "drawing/targets/mdcage.h"

#include <bit>
#include <cmath>
#include <numbers>

#include "platform/log_file.h"

namespace {

/// What the engine calls a code of the attributes; an unknown one is told in the log and becomes the plainest.
template <size_t N>
int32_t EngineCode(const int32_t (&codes)[N], uint32_t value, int shift, const char* what) {
    // The shifted value is the index: a line end of 0x0100 reads entry 1, while 0x0500 lies past
    // the four entries, is logged and gives 0.
    if (value >> shift < N) return codes[value >> shift];
    TraceLog("setMarkerAttributes entered with invalid %s value: %i", what, static_cast<int>(value));
    return 0;
}

constexpr AgeFixed kThinLine = 3 * kAgeOne;

/// Whether every segment of a figure is neither too level nor too steep for the turned pattern.
class DiagonalTest {
public:
    void Add(const PathStep& step) {
        if (step.command > PathCommand::MoveTo) {
            m_diagonal = false;
            return;
        }
        const PlotPoint p = step.Point();
        if (m_any) {
            const float dx = std::abs(p.x - m_last.x), dy = std::abs(p.y - m_last.y);
            // Holds for dy between 0.4 and 2.4 times dx: 10 by 10 passes, 10 by 4 fails because 20
            // < 20 is false. A segment of no length fails too, and one failure lasts for the
            // figure.
            m_diagonal = m_diagonal && 2 * dx < 5 * dy && 5 * dy < 12 * dx;
        }
        m_last = p;
        m_any = true;
    }
    bool Result() const { return m_diagonal && m_any; }

private:
    PlotPoint m_last;
    bool m_any = false, m_diagonal = true;
};

}  // namespace

AgeTile RotatePattern45(const AgeTile& pattern) {
    AgeTile turned{};
    for (int r = 0; r < 32; ++r)
        for (int j = 0; j < 32; ++j) {
            // 31 - r keeps the sum from going negative. A step down and to the right keeps the row
            // and moves on by one bit, so a source row runs along a diagonal; r = 0, j = 0 reads
            // row 15, column 15.
            const int row = (31 - r + j) / 2 % 16,
                      bit = (r + j) / 2 % 16;  // of the left 16 columns, the last one is bit 0
            const int column = 15 - bit;
            if (pattern[static_cast<size_t>(row * 4 + column / 8)] & 0x80 >> column % 8)
                turned[static_cast<size_t>(r * 4 + j / 8)] |= static_cast<uint8_t>(0x80 >> j % 8);
        }
    return turned;
}

AgeTile MDCAGE::AtBrushOrg(const AgeTile& pattern, bool back) const {
    IntPoint by = GetBrushOrg();
    // Both shifts are taken modulo 32, so the two directions cancel out: an origin of 3 is undone
    // by -3, which & 31 makes 29.
    if (back) by = {-by.x, -by.y};
    by = {by.x & 31, by.y & 31};
    if (by == IntPoint{}) return pattern;
    AgeTile moved;
    for (size_t y = 0; y < 32; ++y) {
        // The unsigned wrap-around comes out right because 32 divides the range of size_t: row 0
        // with a shift of 3 reads row 29.
        const uint8_t* const from = &pattern[(y - static_cast<size_t>(by.y)) % 32 * 4];
        // The first byte becomes the highest, so turning the bits to the right moves pixels to the
        // right across byte borders.
        const uint32_t row =
            std::rotr(uint32_t{from[0]} << 24 | uint32_t{from[1]} << 16 | uint32_t{from[2]} << 8 | from[3], by.x);
        for (size_t i = 0; i < 4; ++i) moved[y * 4 + i] = static_cast<uint8_t>(row >> (24 - 8 * i));
    }
    return moved;
}

// Nothing is rebuilt while the bitmap and the clip region are those of last time. Both drawing
// methods call it, so a change between two paths is noticed without another PrepareTarget.
bool MDCAGE::Ready() {
    const BitmapPtr& bitmap = GetCurrentBitmap();
    if (!bitmap || bitmap->BitsPerPixel() != 1) return false;
    const DeviceRegion* const clip = GetClipRgn();
    const bool sameClip = clip ? m_clip && *m_clip == *clip : !m_clip;
    if (bitmap == m_bitmap && sameClip) return true;
    m_bitmap = bitmap;
    m_context.bitmap = DescribeBitmap(*bitmap);
    m_region = AgeRegion(m_context.bitmap.Place());
    m_clip.reset();
    if (clip) {
        m_clip = *clip;
        AgeRegion region;
        for (const IntRect& r : clip->Rects())
            region.rects.push_back({.top = r.top, .left = r.left, .bottom = r.bottom, .right = r.right});
        m_region = RegionCombine(region, m_region, kRegionAnd);
    }
    m_context.clipRegion = m_region;
    // The engine's region has just been reset, so the remembered limit must be too, or
    // LoadAttributes could take a clip rectangle for already applied.
    m_limit = m_context.bitmap.Place();
    return true;
}

int MDCAGE::PrepareTarget() { return Ready(); }

AgePoint MDCAGE::ToDevice(AgeFixed x, AgeFixed y) const {
    const AgeTransform& t = m_context.transform;
    const auto map = [&](AgeFixed a, AgeFixed b, AgeFixed offset) {
        const __int128 sum = static_cast<__int128>(x) * a + static_cast<__int128>(y) * b;  // far points need the room
        return ClampToDevice(static_cast<AgeFixed>(sum >> kAgeFactorBits) + offset);
    };
    return {map(t.m00, t.m10, t.m20), map(t.m01, t.m11, t.m21)};
}

IntPoint MDCAGE::MapPoint(float x, float y) const {
    AgeFixed fixedX = 0, fixedY = 0;
    // A coordinate that doesn't convert gives the default point.
    if (!ToAgeFixed(x, fixedX) || !ToAgeFixed(y, fixedY)) return {};
    const AgePoint device = ToDevice(fixedX, fixedY);
    return {AgeFloorPixel(device.x), AgeFloorPixel(device.y)};
}

void MDCAGE::LoadAttributes(const MarkerAttributes& a, bool fill) {
    const double scale = static_cast<double>(m_context.transform.m00) * kAgeOne / kAgeFactorOne;
    // Uses the x scale only, without sign as the mapping may mirror. The cap comes before the
    // cast, which is undefined for a double too large for the integer.
    const auto length = [scale](double logical) {
        return ClampToDevice(static_cast<AgeFixed>(std::min(std::abs(logical * scale), 1e15)));
    };
    // By pixels, not by the engine's own clip rectangle, which would make thin lines wider.
    AgeRect limit = m_context.bitmap.Place();
    if (a.clipValid) {
        AgeRect clip{.top = a.clip.top, .left = a.clip.left, .bottom = a.clip.bottom, .right = a.clip.right};
        AgeDeviceRect(clip, m_context.transform);
        limit = IntersectRects(limit, clip);
    }
    // Paths with the same limit share the region. It is cut from m_region, not from the last
    // result, so a larger rectangle can widen it again.
    if (limit != m_limit) {
        m_context.clipRegion = RegionCombine(m_region, AgeRegion(limit), kRegionAnd);
        m_limit = limit;
    }
    const int luminance = ColourLuminance(a.colour);
    m_context.pattern =
        a.luminanceHalftone ? m_halftone.ForLuminance(luminance) : m_halftone.ForGreyLevel(a.greyLevel, a.colour);

    AgeDashes& dashes = m_context.dashes;
    dashes.lengths.clear();
    dashes.fitted = false;
    const uint32_t style = a.style & 15;
    if (style == kMarkerDashed) {
        const int count = std::clamp(a.dashCount, 0, MarkerAttributes::kMaxDashes);
        for (int i = 0; i < count; ++i) dashes.lengths.push_back(length(a.dashes[static_cast<size_t>(i)]));
        dashes.fitted = count % 2 == 1;
    } else if (style != kMarkerSolid && style != kMarkerNoPattern) {
        TraceLog("setMarkerAttributes entered with invalid pen style value: %i", static_cast<int>(style));
    }

    static constexpr int32_t kCaps[] = {3, 1, 0, 2}, kJoins[] = {3, 1, 2, 5, 4, 0};
    m_context.pen.endCap = EngineCode(kCaps, a.lineEnd & 0x0F00, 8, "line end");
    m_context.pen.lineJoin = EngineCode(kJoins, a.lineJoin & 0xF000, 12, "line join");
    m_context.pen.width = length(a.width);
    m_context.pen.miterLimit = static_cast<AgeFixed>(std::clamp(a.miterLimit, 0.0f, 1e6f) * 8192);

    m_context.fillMode = 0;
    if (fill && (a.fillType == kFillHatch || a.fillType == kFillCrossHatch)) {
        m_context.fillMode = 3;
        m_context.hatches.resize(a.fillType == kFillHatch ? 1 : 2);
        // Makes the angle positive, and the loop takes it below 180: -30 becomes 150, and the
        // crossing hatch gets 240, which is 60.
        double angle = std::isfinite(a.hatchAngle) ? std::fmod(a.hatchAngle, 180.0) + 180 : 0;
        for (AgeHatch& hatch : m_context.hatches) {
            hatch.angle = std::llround(std::fmod(angle, 180.0) * std::numbers::pi / 180 * 8192);
            hatch.spacings.assign(1, length(std::isfinite(a.hatchSpacing) ? a.hatchSpacing : 0));
            hatch.anchor = ToDevice(a.hatchAnchorX * kAgeOne, a.hatchAnchorY * kAgeOne);
            angle += 90;
        }
    } else if (fill && a.fillType == kFillShade) {
        const double shade = std::isfinite(a.hatchSpacing) ? a.hatchSpacing : 100;
        // Full, it is as dark as a solid area of the same pen.
        const int full = a.luminanceHalftone ? luminance
                         : a.greyLevel >= 0  ? std::min(a.greyLevel, 16) * 255 / 16
                                             : (a.colour & kWhite) == kWhite ? 255 : 0;
        // For a shade hatchSpacing is a percentage. Black at 25 gives 0 + 75 * 255 / 100 = 191.25,
        // so level 191.
        const int level = RoundToInt(full * shade / 100 + (100 - shade) * 255 / 100);
        m_context.pattern = m_halftone.ForLuminance(std::clamp(level, 0, 255));
    }
    // Comes last, when the tile is final; StrokePath counts on this shift and takes it back before
    // turning.
    m_context.pattern = AtBrushOrg(m_context.pattern);
    m_context.rasterOperation = a.rop2;
    m_context.fillRule = a.winding ? kFillNonzero : kFillEvenOdd;
}

int MDCAGE::FillPath(const MarkerAttributes& attributes, MDCPath path) {
    if (!CanDraw(path) || !Ready()) return 0;
    m_enginePath.Clear();
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) AddToEnginePath(step, true);
    if (!IsSound("mdcage", "FillPath", path, walker) || !m_enginePath.Finite()) {
        m_lastResult = AGE_PATH_HAS_BAD_COMMAND;
        return 0;
    }
    LoadAttributes(attributes, true);
    // One call for the whole path: figures filled one by one couldn't cut holes into each other.
    m_lastResult = AgeFillPath(m_enginePath.Path(), m_context);
    return m_lastResult == AGE_SUCCESS;
}

int MDCAGE::StrokePath(const MarkerAttributes& attributes, MDCPath path) {
    if (!CanDraw(path) || !Ready()) return 0;
    LoadAttributes(attributes, false);
    // Middle greys would put thin diagonals on pixels that are all black or all white.
    const ColorRef c = attributes.colour;
    const int luminance = static_cast<int>(0.587 * GreenOf(c) + 0.299 * RedOf(c) + 0.114 * BlueOf(c));
    const bool mayTurn =
        attributes.luminanceHalftone && m_context.pen.width <= kThinLine && luminance >= 120 && luminance <= 135;

    bool done = true;
    m_lastResult = AGE_SUCCESS;
    m_enginePath.Clear();
    DiagonalTest diagonal;
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {
        AddToEnginePath(step, false);
        if (step.command < PathCommand::EndFigure) {
            if (mayTurn) diagonal.Add(step);
            continue;
        }
        const bool turn = mayTurn && diagonal.Result();
        const AgeTile upright = m_context.pattern;
        // The shift is undone before the turn, since RotatePattern45 reads the upper left quarter,
        // and applied again afterwards.
        if (turn) m_context.pattern = AtBrushOrg(RotatePattern45(AtBrushOrg(upright, true)));
        const AgeResult result =
            m_enginePath.Finite() ? AgeStrokePath(m_enginePath.Path(), m_context) : AGE_PATH_HAS_BAD_COMMAND;
        if (turn) m_context.pattern = upright;
        if (result != AGE_SUCCESS) {
            // The remaining figures are still drawn; LastResult tells the last failure.
            done = false;
            m_lastResult = result;
        }
        m_enginePath.Clear();
        diagonal = {};
    }
    // Figures before the damage are already in the bitmap by now; the result is 0 all the same.
    if (IsSound("mdcage", "StrokePath", path, walker)) return done;
    m_lastResult = AGE_PATH_HAS_BAD_COMMAND;
    return 0;
}

int MDCAGE::PathToRegion(MDCPath path, std::optional<DeviceRegion>& region) {
    bool isRectangle = false;
    const auto toPixel = [this](double x, double y) { return MapPoint(static_cast<float>(x), static_cast<float>(y)); };
    // Uses the even-odd rule, as there is no record to ask. The region is set in both cases; the
    // result tells only whether it is the enlarged rectangle.
    region = RegionOf(path, FillRule::Alternate, toPixel, isRectangle);
    if (isRectangle) region = GrownClipRectangle(*region);
    return isRectangle;
}
