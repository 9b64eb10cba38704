/*
 * Turns lines, areas, text outlines and recorded paths into runs of pixels in the selected bitmap.
 * The drawing calls map logical coordinates to device points and pass them to Lines or Shape,
 * which add them to the path while one is recorded and otherwise go on to Stroke and Fill. There
 * curves are flattened, and PaintRun clips and inks the resulting runs; rectangle fills go to
 * PaintRect directly. The path and figureOpen outlive single calls, so BeginPath, drawing, EndPath
 * and the call that uses the path up belong in this order. The scanner member is shared too and
 * must be cleared before polygons are added.
 */
#include <cmath>
#include <numbers>

#include "platform/gdi/device_content.h"
#include "platform/gdi/stroke.h"

namespace {

constexpr uint8_t kLineClose = kPathLine | kPathClose;

/// The pen's dash list in pixels, an even number of entries; empty for a solid line.
std::vector<double> DashesOf(const DevicePen& pen, double width, double scale) {
    std::vector<double> dashes;
    // User dashes are logical lengths and follow the mapping; the built-in patterns are pixels for
    // thin lines and multiples of the width for wide ones.
    if (pen.style == PenStyle::User) {
        for (const int dash : pen.dashes) dashes.push_back(std::max(0, dash) * scale);
        // Dashes and gaps alternate, so an odd list gets an empty gap at its end: {5} becomes {5,
        // 0}, has no real gap and ends up solid below.
        if (dashes.size() % 2) dashes.push_back(0);
    } else if (pen.style != PenStyle::Solid) {
        static const std::vector<double> kThin[] = {{18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
        static const std::vector<double> kWide[] = {{3, 1}, {1, 1}, {3, 1, 1, 1}, {3, 1, 1, 1, 1, 1}};
        const auto kind = static_cast<size_t>(pen.style) - 1;
        dashes = width > 1 ? kWide[kind] : kThin[kind];
        // Width 4 with round caps turns {3, 1} into {12, 8}: the caps take 2 pixels at either end
        // of the gap, which leaves 4 open.
        if (width > 1)
            for (size_t i = 0; i < dashes.size(); ++i)
                dashes[i] =
                    (dashes[i] + (i % 2 && pen.cap != PenCap::Flat ? 1 : 0)) * width;  // caps reach into the gaps
    }
    double total = 0, gaps = 0;
    for (size_t i = 0; i < dashes.size(); ++i) {
        total += dashes[i];
        if (i % 2) gaps += dashes[i];
    }
    // Without gaps, or finer than pixels can show, it is a solid line.
    if (gaps <= 0 || total < 0.5) dashes.clear();
    return dashes;
}

/// The ellipse in the box from one angle by a sweep (radians, from x to y), after a first point of the given type.
void AddArc(std::vector<PathPoint>& path, RealPoint center, RealPoint radius, double angle, double sweep,
            uint8_t first) {
    // The point of the ellipse at angle a, moved along the tangent there; a tangent of 0 gives the
    // point itself, other values give control points.
    const auto at = [&](double a, double tangent, uint8_t type) {
        return PathPoint{center.x + radius.x * (std::cos(a) - tangent * std::sin(a)),
                         center.y + radius.y * (std::sin(a) + tangent * std::cos(a)), type};
    };
    path.push_back(at(angle, 0, first));
    // One curve covers a quarter turn at most. The tiny subtraction keeps rounding from adding a
    // piece, so a full turn gives 4; a sweep of 0 still gives 1.
    const int pieces = std::max(1, static_cast<int>(std::ceil(std::abs(sweep) / (std::numbers::pi / 2) - 1e-9)));
    // For a quarter turn the tangent is 4/3 tan(22.5 degrees), about 0.5523. A negative sweep
    // makes both values negative, and the same formulas run backwards.
    const double step = sweep / pieces, tangent = 4.0 / 3 * std::tan(step / 4);
    for (int i = 0; i < pieces; ++i, angle += step) {
        path.push_back(at(angle, tangent, kPathBezier));
        path.push_back(at(angle + step, -tangent, kPathBezier));
        path.push_back(at(angle + step, 0, kPathBezier));
    }
}

/// All pixels that the path may touch.
IntRect PixelsAround(std::span<const PathPoint> path) {
    static constexpr double kFar = 1e9;
    RealPoint low{kFar, kFar}, high{-kFar, -kFar};
    // Control points count too: a Bezier curve stays within the hull of its points, so the box may
    // be too large but not too small.
    for (const PathPoint& point : path) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }
    const auto pixel = [](double value, int more) {
        return static_cast<int>(std::clamp(std::floor(value), -kFar, kFar)) + more;
    };
    // Right and bottom are exclusive, hence their larger margin: x from 2.3 to 5.7 gives 1 to 8,
    // the pixels 1 to 7. An empty path gives a box whose left lies beyond its right.
    return {pixel(low.x, -1), pixel(low.y, -1), pixel(high.x, 3), pixel(high.y, 3)};
}

}  // namespace

void DeviceContext::Content::PaintRun(const Ink& ink, int y, int x0, int x1) {
    Clip().Run(y, x0, x1, [&](int row, int left, int right) { ink.Paint(bitmap->Row(row), row, left, right); });
}

// The bitmap must exist, which the callers test first. An empty height needs no test, as the row
// loop then does nothing.
void DeviceContext::Content::PaintRect(const Ink& ink, const IntRect& device) {
    for (const IntRect& clip : Clip().Rects()) {
        const IntRect part = clip.Intersected(device);
        if (part.left >= part.right) continue;
        for (int y = part.top; y < part.bottom; ++y) ink.Paint(bitmap->Row(y), y, part.left, part.right);
    }
}

void DeviceContext::Content::Record(std::span<const PathPoint> device) {
    if (device.empty()) return;
    // MoveTo records nothing, it only ends the open figure; the move is added here once a line
    // follows. MoveTo and two LineTo calls thus record one move and two lines.
    if (device.front().type != kPathMove && !figureOpen)
        path.push_back(ToDevice(state.position.x, state.position.y, kPathMove));
    path.insert(path.end(), device.begin(), device.end());
    figureOpen = !(path.back().type & kPathClose);
}

// Needs at least one point. Points without a leading move start at the current position, so
// callers may change that position only after this call.
void DeviceContext::Content::Lines(std::span<const PathPoint> device) {
    if (recording) return Record(device);
    if (device.front().type == kPathMove) return Stroke(device);
    std::vector<PathPoint> whole{ToDevice(state.position.x, state.position.y, kPathMove)};
    whole.insert(whole.end(), device.begin(), device.end());
    Stroke(whole);
}

void DeviceContext::Content::Shape(std::span<const PathPoint> device) {
    if (recording) {
        Record(device);
        // A later LineTo must not continue the shape: with no figure open, Record starts it at the
        // current position, which shapes leave alone.
        figureOpen = false;
        return;
    }
    if (!bitmap) return;
    if (state.brush.GetKind() != DeviceBrush::Kind::Null) Fill(device, BrushInk(), state.polyFill);
    Stroke(device);
}

void DeviceContext::Content::Stroke(std::span<const PathPoint> device) {
    if (!bitmap || state.pen.style == PenStyle::Null || Clip().Box().IsEmpty()) return;
    // The pen follows the horizontal scale only; the absolute value is for mirrored mappings,
    // whose scale is negative.
    const double scale = std::abs(state.mapping.ScaleX()), width = state.pen.width * scale;
    const Ink& ink = PenInk();
    const std::vector<double> dashes = DashesOf(state.pen, width, scale);
    if (width <= 1) {
        const auto put = [&](int y, int x0, int x1) { PaintRun(ink, y, x0, x1); };
        for (const FlatFigure& figure : FlattenPath(device)) ThinFigure(figure, dashes, Clip().Box(), put);
        return;
    }
    const StrokeStyle style{width, state.pen.cap, state.pen.join, state.miterLimit, dashes};
    scanner.Clear();
    // Lines of an even width lie between the pixel centres: there their round ends are symmetrical.
    const double shift = std::lround(width) % 2 ? 0 : -0.5;
    for (FlatFigure& figure : FlattenPath(device)) {
        // Width 4 around x = 10 would span 8 to 12, with both borders on pixel centres; shifted it
        // spans 7.5 to 11.5 and covers the pixels 8 to 11. Width 3 spans 8.5 to 11.5 and needs no
        // shift.
        for (RealPoint& point : figure.points) point = {point.x + shift, point.y + shift};
        AddStroke(scanner, figure, style, Clip().Box());
    }
    // All figures share one scan: painted one by one, an operation such as kRop2XorPen would undo
    // itself where they cross.
    scanner.Scan(Clip().Box(), FillRule::Winding, [&](int y, int x0, int x1) { PaintRun(ink, y, x0, x1); });
}

void DeviceContext::Content::Fill(std::span<const PathPoint> device, const Ink& ink, FillRule rule) {
    if (!bitmap) return;
    scanner.Clear();
    for (const FlatFigure& figure : FlattenPath(device)) scanner.AddPolygon(figure.points);
    // The clip box only limits the scan; the exact clip region is applied in PaintRun.
    scanner.Scan(Clip().Box(), rule, [&](int y, int x0, int x1) { PaintRun(ink, y, x0, x1); });
}

// Scans the outlines by rows and again by columns, the second time for thin parts only. Both paint
// one colour as a plain copy, so a pixel hit twice comes out the same.
void DeviceContext::Content::FillText(std::span<const PathPoint> device, ColorRef color) {
    const IntRect clip = Clip().Box();
    const Ink ink = MakeInk(DeviceBrush::Solid(color), kRop2CopyPen);
    ScanConverter &rows = scanner, &columns = turnedScanner;
    rows.Clear(), columns.Clear();
    for (FlatFigure& figure : FlattenPath(device)) {
        rows.AddPolygon(figure.points);
        // Swaps in place, so the rows must have received the figure before.
        for (RealPoint& p : figure.points) std::swap(p.x, p.y);
        columns.AddPolygon(figure.points);
    }
    rows.Scan(clip, FillRule::Winding, [&](int y, int x0, int x1) { PaintRun(ink, y, x0, x1); }, ThinParts::Keep);
    const IntRect turned{clip.top, clip.left, clip.bottom, clip.right};
    columns.Scan(turned, FillRule::Winding, [&](int x, int y0, int y1) {
        for (int y = y0; y < y1; ++y) PaintRun(ink, y, x, x + 1);
    }, ThinParts::Only);
}

// Antialiases by counting: the outline is scanned on a grid of 16 by 4 samples per pixel, covered
// adds up the samples hit in one pixel row, and flush mixes the colour in by their share of 64.
void DeviceContext::Content::FillSmooth(std::span<const PathPoint> device, ColorRef color) {
    constexpr int kColumns = 16, kRows = 4, kFull = kColumns * kRows;  // samples of a pixel
    const IntRect box = PixelsAround(device).Intersected(Clip().Box());
    if (!bitmap || box.IsEmpty()) return;
    scanner.Clear();
    for (FlatFigure& figure : FlattenPath(device)) {
        // Centres are whole numbers on both grids: pixel 0 reaches from -0.5 to 0.5, which becomes
        // -0.5 to 15.5, the fine columns 0 to 15.
        for (RealPoint& p : figure.points) p = {(p.x + 0.5) * kColumns - 0.5, (p.y + 0.5) * kRows - 0.5};
        scanner.AddPolygon(figure.points);
    }
    const Ink ink = MakeInk(DeviceBrush::Solid(color), kRop2CopyPen);
    std::vector<int> covered(static_cast<size_t>(box.Width()));
    // low and high enclose the touched pixels of the row. Here low is not below high, which means
    // none, so a flush before the first run paints nothing.
    int row = box.top, low = box.right, high = box.left;
    const auto flush = [&] {
        for (int x = low; x < high;) {
            const int cover = covered[static_cast<size_t>(x - box.left)];
            int end = x + 1;
            while (end < high && covered[static_cast<size_t>(end - box.left)] == cover) ++end;
            if (cover == kFull) {
                PaintRun(ink, row, x, end);
            } else if (cover > 0) {
                // With 16 of 64 samples, black over 255 gives 255 - 63 = 192; the division drops
                // the fraction.
                const auto mix = [=](int from, int to) { return from + (to - from) * cover / kFull; };
                Clip().Run(row, x, end, [&](int y, int left, int right) {
                    if (bitmap->BitsPerPixel() == 24) {
                        uint8_t* pixel = bitmap->Row(y) + 3 * static_cast<size_t>(left);
                        for (int px = left; px < right; ++px, pixel += 3) {
                            pixel[0] = static_cast<uint8_t>(mix(pixel[0], BlueOf(color)));
                            pixel[1] = static_cast<uint8_t>(mix(pixel[1], GreenOf(color)));
                            pixel[2] = static_cast<uint8_t>(mix(pixel[2], RedOf(color)));
                        }
                        return;
                    }
                    for (int px = left; px < right; ++px) {
                        const ColorRef old = bitmap->ColorOf(bitmap->GetPixelValue(px, y));
                        bitmap->SetPixelValue(px, y, bitmap->PixelOf(Rgb(mix(RedOf(old), RedOf(color)),
                                                                         mix(GreenOf(old), GreenOf(color)),
                                                                         mix(BlueOf(old), BlueOf(color)))));
                    }
                });
            }
            x = end;
        }
        if (low < high) std::fill(covered.begin() + (low - box.left), covered.begin() + (high - box.left), 0);
        low = box.right;
        high = box.left;
    };
    // Bitmaps are at most 2^31 pixels wide, texts are drawn on those that fit the finer grid.
    if (box.right > (1 << 27) || box.bottom > (1 << 28)) return Fill(device, ink, FillRule::Winding);
    const IntRect fine{box.left * kColumns, box.top * kRows, box.right * kColumns, box.bottom * kRows};
    scanner.Scan(fine, FillRule::Winding, [&](int y, int x0, int x1) {
        // Relies on rows coming in ascending order: all four fine rows of a pixel row must be
        // counted before it is mixed into the bitmap, or it would be blended twice.
        if (y / kRows != row) {
            flush();
            row = y / kRows;
        }
        // A run from 20 to 40 touches the pixels 1 and 2: the first gets 32 - 20 = 12 samples, the
        // second 40 - 32 = 8.
        const int first = x0 / kColumns, last = (x1 - 1) / kColumns;
        for (int x = first; x <= last; ++x)
            covered[static_cast<size_t>(x - box.left)] +=
                std::min(x1, (x + 1) * kColumns) - std::max(x0, x * kColumns);
        low = std::min(low, first);
        high = std::max(high, last + 1);
    });
    // No later run follows the last row to trigger its flush.
    flush();
}

// Works with a scanner of its own and within Bounds() instead of the clip box. Each run becomes a
// rectangle one pixel high, in the order of the scan.
DeviceRegion DeviceContext::Content::RegionOf(std::span<const PathPoint> device, FillRule rule) {
    ScanConverter scanner;
    for (const FlatFigure& figure : FlattenPath(device)) scanner.AddPolygon(figure.points);
    std::vector<IntRect> rows;
    scanner.Scan(Bounds(), rule, [&](int y, int x0, int x1) { rows.push_back({x0, y, x1, y + 1}); });
    return DeviceRegion::FromSortedRects(rows);
}

// Lines

IntPoint DeviceContext::GetCurrentPosition() const {
    // The position may have fractions, which ArcTo and PolyDraw can leave behind. Only this answer
    // is rounded; the next line starts at the exact place.
    return {static_cast<int>(std::lround(m->state.position.x)), static_cast<int>(std::lround(m->state.position.y))};
}

IntPoint DeviceContext::MoveTo(int x, int y) {
    const IntPoint old = GetCurrentPosition();
    m->state.position = {double(x), double(y)};
    m->figureOpen = false;
    return old;
}

bool DeviceContext::LineTo(int x, int y) {
    const PathPoint end = m->ToDevice(x, y, kPathLine);
    m->Lines({&end, 1});
    m->state.position = {double(x), double(y)};
    return true;
}

bool DeviceContext::PolyDraw(std::span<const PathPoint> points) {
    // All types are checked before anything is drawn or recorded, so a refused list changes
    // nothing.
    for (size_t i = 0; i < points.size(); ++i) {
        const int kind = points[i].type & ~kPathClose;
        if (points[i].type == (kPathMove | kPathClose) ||
            (kind != kPathMove && kind != kPathLine && kind != kPathBezier))
            return false;
        if (kind != kPathBezier) continue;
        // Bezier points come in threes, and only the third may close the figure; a list that ends
        // after two is refused.
        if (i + 2 >= points.size() || points[i].type != kPathBezier || points[i + 1].type != kPathBezier ||
            (points[i + 2].type & ~kPathClose) != kPathBezier)
            return false;
        i += 2;
    }
    if (points.empty()) return true;
    std::vector<PathPoint> device(points.begin(), points.end());
    for (PathPoint& point : device) point = m->ToDevice(point.x, point.y, point.type);
    m->Lines(device);
    m->state.position = {points.back().x, points.back().y};
    return true;
}

// Begins with a move of its own, so the current position is neither used nor changed.
bool DeviceContext::Polyline(std::span<const IntPoint> points) {
    if (points.size() < 2) return false;
    std::vector<PathPoint> device;
    for (const IntPoint& point : points)
        device.push_back(m->ToDevice(point.x, point.y, device.empty() ? kPathMove : kPathLine));
    m->Lines(device);
    return true;
}

bool DeviceContext::ArcTo(const IntRect& box, RealPoint start, RealPoint end) {
    const RealPoint a = m->state.mapping.ToDevice({double(box.left), double(box.top)});
    const RealPoint b = m->state.mapping.ToDevice({double(box.right), double(box.bottom)});
    const RealPoint center{(a.x + b.x) / 2, (a.y + b.y) / 2}, radius{std::abs(b.x - a.x) / 2, std::abs(b.y - a.y) / 2};
    // The radii are divisors below.
    if (radius.x == 0 || radius.y == 0) return false;
    // Dividing by the radii turns the ellipse into a circle, so this is the parameter AddArc
    // expects, not the plain angle of the ray.
    const auto angle = [&](RealPoint logical) {
        const RealPoint p = m->state.mapping.ToDevice(logical);
        return std::atan2((p.y - center.y) / radius.y, (p.x - center.x) / radius.x);
    };
    const double first = angle(start);
    double sweep = angle(end) - first;
    // Device y grows downwards, so a positive sweep runs clockwise. From 0 to pi/2
    // counter-clockwise becomes pi/2 - 2 pi = -3 pi/2, three curves; equal rays give the whole
    // ellipse.
    if (m->state.arcDirection == ArcDirection::CounterClockwise) {
        if (sweep >= 0) sweep -= 2 * std::numbers::pi;
    } else if (sweep <= 0) {
        sweep += 2 * std::numbers::pi;
    }
    std::vector<PathPoint> device;
    AddArc(device, center, radius, first, sweep, kPathLine);
    m->Lines(device);
    m->state.position = m->state.mapping.ToLogical({device.back().x, device.back().y});
    return true;
}

// Areas

bool DeviceContext::Rectangle(const IntRect& rect) {
    const IntRect r = LPtoDP(rect).Normalized();
    // A device rectangle from 10 to 20 ends with pixel 19, so its edge runs through the centres of
    // 10 and 19.
    const double left = r.left, top = r.top, right = r.right - 1.0, bottom = r.bottom - 1.0;
    if (right < left || bottom < top) return true;
    const PathPoint corners[] = {{left, top, kPathMove}, {right, top, kPathLine}, {right, bottom, kPathLine},
                                 {left, bottom, kLineClose}};
    m->Shape(corners);
    return true;
}

bool DeviceContext::Ellipse(const IntRect& box) {
    const IntRect r = LPtoDP(box).Normalized();
    if (r.IsEmpty()) return true;
    std::vector<PathPoint> path;
    // A box from 0 to 10 gives centre 4.5 and radius 4.5, which reaches from pixel centre 0 to 9.
    AddArc(path, {(r.left + r.right - 1) / 2.0, (r.top + r.bottom - 1) / 2.0},
           {(r.Width() - 1) / 2.0, (r.Height() - 1) / 2.0}, 0, 2 * std::numbers::pi, kPathMove);
    path.back().type |= kPathClose;
    m->Shape(path);
    return true;
}

bool DeviceContext::Polygon(std::span<const IntPoint> points) {
    // With a single point the close flag would land on the move.
    if (points.size() < 2) return false;
    std::vector<PathPoint> device;
    for (const IntPoint& point : points)
        device.push_back(m->ToDevice(point.x, point.y, device.empty() ? kPathMove : kPathLine));
    device.back().type |= kPathClose;
    m->Shape(device);
    return true;
}

bool DeviceContext::FillRect(const IntRect& rect, const DeviceBrush& brush) {
    if (!m->bitmap) return false;
    // Paints at once, also while a path is being recorded; the same holds for FrameRect, FillRgn
    // and PatBlt.
    m->PaintRect(m->MakeInk(brush, kRop2CopyPen), LPtoDP(rect).Normalized());
    return true;
}

bool DeviceContext::FillSolidRect(const IntRect& rect, ColorRef color) {
    return FillRect(rect, DeviceBrush::Solid(color));
}

bool DeviceContext::FrameRect(const IntRect& rect, const DeviceBrush& brush) {
    if (!m->bitmap) return false;
    const IntRect r = LPtoDP(rect).Normalized();
    if (r.IsEmpty()) return true;
    const Ink ink = m->MakeInk(brush, kRop2CopyPen);
    m->PaintRect(ink, {r.left, r.top, r.right, r.top + 1});
    m->PaintRect(ink, {r.left, r.bottom - 1, r.right, r.bottom});
    // The corners are painted twice, which a plain copy doesn't show.
    m->PaintRect(ink, {r.left, r.top, r.left + 1, r.bottom});
    m->PaintRect(ink, {r.right - 1, r.top, r.right, r.bottom});
    return true;
}

bool DeviceContext::FillRgn(const DeviceRegion& region, const DeviceBrush& brush) {
    if (!m->bitmap) return false;
    const Ink ink = m->MakeInk(brush, m->state.rop2);
    for (const IntRect& rect : region.Rects()) m->PaintRect(ink, rect);
    return true;
}

bool DeviceContext::PatBlt(int x, int y, int width, int height, uint32_t operation) {
    if (!m->bitmap) return false;
    const IntRect rect = LPtoDP(IntRect{x, y, x + width, y + height}).Normalized();
    // Painted as colours with a plain copy, not as an operation on the bits of the pixels.
    if (operation == kBlackness || operation == kWhiteness) {
        m->PaintRect(m->MakeInk(DeviceBrush::Solid(operation == kWhiteness ? kWhite : kBlack), kRop2CopyPen), rect);
        return true;
    }
    // Without a source, bits 4 p + d of the code are the table of a binary operation.
    const int code = static_cast<int>(operation >> 16 & 255), rop2 = ((code & 3) | (code >> 4 & 3) << 2) + 1;
    // Equal pairs mean that the pattern has no influence, as with kDstInvert, so the selected
    // brush isn't needed.
    const bool usesPattern = (code & 3) != (code >> 4 & 3);
    m->PaintRect(m->MakeInk(usesPattern ? m->state.brush : DeviceBrush::Solid(kBlack), rop2), rect);
    return true;
}

// Paths

void DeviceContext::BeginPath() {
    m->path.clear();
    m->recording = true;
    m->figureOpen = false;
}

bool DeviceContext::EndPath() { return std::exchange(m->recording, false); }

// Flags the last point and adds none. The current position stays where it was, so the next LineTo
// doesn't start at the beginning of the closed figure.
void DeviceContext::CloseFigure() {
    if (!m->recording || !m->figureOpen || m->path.empty()) return;
    if (m->path.back().type != kPathMove) m->path.back().type |= kPathClose;
    m->figureOpen = false;
}

// The path is kept in device coordinates, so a mapping changed since the recording yields other
// logical values than those passed in.
std::vector<PathPoint> DeviceContext::GetPath() const {
    std::vector<PathPoint> path = m->path;
    for (PathPoint& point : path) {
        const RealPoint p = m->state.mapping.ToLogical({point.x, point.y});
        point.x = p.x;
        point.y = p.y;
    }
    return path;
}

bool DeviceContext::StrokePath() {
    if (m->recording) return false;
    m->Stroke(std::exchange(m->path, {}));
    return true;
}

bool DeviceContext::FillPath() {
    // Tested before the path is taken, so a refused call keeps it.
    if (m->recording || !m->bitmap) return false;
    m->Fill(std::exchange(m->path, {}), m->BrushInk(), m->state.polyFill);
    return true;
}

bool DeviceContext::SelectClipPath(CombineMode mode) {
    if (m->recording) return false;
    CombineClipRgn(PathToRegion(), mode);
    return true;
}

// The fill rule is the one in force now, not the one during recording.
DeviceRegion DeviceContext::PathToRegion() { return m->RegionOf(std::exchange(m->path, {}), m->state.polyFill); }
