/*
 * Writes sheets as HP-GL/2 plots, with pictures and shaded triangles as RTL rasters in between.
 * The base class calls Stroke, Fill, Put and Shade; these enter the limits, bring pens, line types
 * and fills up to date, and then send the geometry. The drawer remembers what the plotter has in
 * force and sends a setting when it differs, so a command that changes plotter state must change
 * the matching member too. Text gathers in a PltOutput, which EnterLimits and the rows of rasters
 * relieve. The writer is opened, given its sheets and closed, and closing commits the file.
 */
#include "render/writers/plt_writer.h"

#include <array>
#include <cmath>
#include <numbers>

#include "drawing/line_types.h"
#include "drawing/targets/gouraud.h"
#include "drawing/targets/line_patterns.h"
#include "platform/notice.h"
#include "platform/text.h"
#include "render/writers/plt_picture.h"
#include "render/writers/rtl_sheet.h"

namespace {

constexpr int kDecipointsPerInch = 720, kPens = _tagStructPenSet::kPens;

class PltDrawer : public VectorSheetDrawer {
public:
    PltDrawer(PltOutput& output, const _tagVectorPageLayout& sheet)
        : m_output(output), m_out(output.text), m_width(RoundToInt(sheet.width)), m_length(RoundToInt(sheet.height)) {}

    void DrawSheet(const _tagVectorPageLayout& sheet) {
        // White areas hide what lies beneath them.
        m_out += Format("\x1B%%0BBPINPS%d,%dRO%dIP0,0,1016,1016SC0,%d,0,%dNP256CR0,255,0,255,0,255TR0;", m_length,
                        m_width, m_length < m_width ? 180 : 90, kPlotUnitsPerInch, kPlotUnitsPerInch);
        Draw(sheet);
        if (m_picturesReachOut) WhitenAround(sheet.shown);
        m_out += "PG;";
    }

private:
    void SetClipPath(std::span<const PathPoint>, bool) override {}  // its box is among the limits
    void SetWindow(const PlotBox*) override {}

    IntPoint At(double x, double y) const {
        static constexpr double kFarthest = 1 << 29;  // of damaged drawings; distances still fit
        const auto whole = [](double v) { return RoundToInt(std::clamp(v, -kFarthest, kFarthest)); };
        // The sheet's y runs down and the plotter's runs up, hence the flip.
        return {whole(x), whole(m_length - y)};
    }
    IntPoint At(const PathPoint& p) const { return At(p.x, p.y); }

    // Comes before the settings and the geometry, when no PE or BR is open that the IW would break
    // into.
    void EnterLimits() {
        m_output.Relieve();
        const PlotBox& box = Limits();
        if (box == m_limits) return;
        m_limits = box;
        const IntPoint first = At(box.x1, box.y2), last = At(box.x2, box.y1);
        m_out += Format("IW%d,%d,%d,%d;", first.x, first.y, last.x, last.y);
    }

    // Numbers to the base of 64; the last digit is marked.
    void Number(int value) {
        // The sign goes into the lowest bit: 5 becomes 10 and -5 becomes 11. Digits follow from
        // the lowest up, so 100 becomes 200 and is sent as the bytes 71 (8 + 63) and 194 (3 +
        // 191).
        uint64_t rest = value >= 0 ? uint64_t{2} * static_cast<uint32_t>(value)
                                   : uint64_t{1} + 2 * static_cast<uint64_t>(-int64_t{value});
        for (; rest >= 64; rest /= 64) m_out += static_cast<char>(rest % 64 + 63);
        m_out += static_cast<char>(rest + 191);
    }
    void Jump(IntPoint to) {
        // The marks mean pen up and absolute for this one point. The command stays open, so that
        // Line can go on with relative points; a command open before must have been ended by the
        // caller.
        m_out += "PE<=";
        Number(to.x);
        Number(to.y);
        m_at = to;
        m_encoded = true;
        m_penUp = true;
    }
    void Line(IntPoint to) {
        if (!m_encoded) {
            EndCommand();
            m_out += "PE";
        }
        m_encoded = true;
        m_penUp = false;
        Number(to.x - m_at.x);
        Number(to.y - m_at.y);
        m_at = to;
    }
    void EndCommand() {
        if (m_encoded || m_curve) m_out += ';';
        m_encoded = m_curve = false;
    }
    void Curve(const PathPoint* points) {
        if (!m_curve) {
            EndCommand();
            m_out += m_penUp ? "PD;BR" : "BR";
        } else {
            m_out += ',';
        }
        m_penUp = false;
        m_curve = true;
        IntPoint end;
        for (int i = 0; i < 3; ++i) {
            // BR counts all three points from the start of the curve, so m_at may move only after
            // the last of them.
            end = At(points[i]);
            m_out += Format(i < 2 ? "%d,%d," : "%d,%d", end.x - m_at.x, end.y - m_at.y);
        }
        m_at = end;
    }
    /// A figure at a time; gives the number of points used.
    size_t Figure(std::span<const PathPoint> points, bool close) {
        const IntPoint start = m_at;
        for (size_t i = 1; i < points.size(); ++i) {
            // A later move begins another figure, and its index tells Fill where to go on. Since
            // the loop starts at 1, at least one point is used and Fill always advances.
            if ((points[i].type & ~kPathClose) == kPathMove) return i;
            if ((points[i].type & ~kPathClose) == kPathBezier) {
                // A curve without all its points is left out, and the rest counts as used.
                if (i + 2 >= points.size()) break;
                Curve(&points[i]);
                i += 2;
            } else {
                Line(At(points[i]));
            }
            // After a curve, i stands on its last point, which is the one that carries the closing
            // flag.
            if (close && points[i].type & kPathClose) Line(start);
        }
        return points.size();
    }

    /// Colour 0x00BBGGRR. Pen 0 would put the pen away.
    void SelectPen(int pen, ColorRef colour) {
        const size_t number = pen > 0 && pen < kPens ? static_cast<size_t>(pen) : kPens - 1;
        // Without the top byte a colour can't equal the initial value of m_colours, so the first
        // use of a pen always defines it.
        colour &= kWhite;
        if (m_colours[number] != colour) {
            m_colours[number] = colour;
            m_out += Format("PC%zu,%d,%d,%d;", number, RedOf(colour), GreenOf(colour), BlueOf(colour));
            // Forces the SP below, even for the pen that was already selected.
            m_pen = 0;
        }
        if (m_pen != number) m_out += Format("SP%zu;", m_pen = number);
    }
    void SetMerge(int merge) {
        if (merge == m_merge) return;
        m_merge = merge;
        m_out += merge == kEffectOpaque ? "MC0;" : Format("MC1,%d;", merge);
    }

    void SetLineEnds(const MarkerAttributes& a) {
        const uint32_t end = a.lineEnd & 0x0F00, join = a.lineJoin & 0xF000;
        // Gathers pairs of kind and value, each with a comma in front; the first comma is cut off
        // at the end.
        std::string values;
        if (end != m_end) {
            m_end = end;
            values += end == kEndRound ? ",1,4" : end == kEndSquare ? ",1,2" : end == kEndTriangle ? ",1,3" : ",1,1";
        }
        const float miter = std::max(1.0f, a.miterLimit);
        // The limit matters to mitered joins alone. A change under another join is left for later,
        // and m_miter keeps what was really sent. It starts at 0, below the least limit of 1, so
        // the first mitered join sends it.
        const bool mitered = join == kJoinMiter || join == kJoinMiterBevel, sharper = mitered && miter != m_miter;
        if (join != m_join || sharper) {
            m_join = join;
            values += join == kJoinRound ? ",2,4" : join == kJoinBevel ? ",2,5" : join == kJoinMiterBevel ? ",2,2"
                      : join == kJoinTriangle ? ",2,3" : join == kJoinNone ? ",2,6" : ",2,1";
        }
        if (sharper) values += Format(",3,%.3f", double{m_miter = miter});
        if (!values.empty()) m_out += "LA" + values.substr(1) + ";";
    }

    /// Types whose pattern is another one than the plotter knows are defined first.
    void SetLineType(const Style& style) {
        const MarkerAttributes& a = style.attributes;
        const double sum = DashSum(a);
        std::string text = "LT;";
        if (IsDotted(a)) text = "LT0;";
        else if ((a.style & 7) != 0 && sum > 0) {
            // Dashes without a type number of their own borrow type 8, which is redefined whenever
            // their pattern changes.
            const int type = a.lineType != 0 ? std::clamp(a.lineType, -8, 8) : 8;
            DefineLineType(type, a, sum);
            text = Format("LT%d,%.2f,1;", type, sum * style.scale / kPlotUnitsPerMillimetre);
        }
        if (text != m_lineType) m_out += m_lineType = text;
    }
    void DefineLineType(int type, const MarkerAttributes& a, double sum) {
        auto& known = m_types[static_cast<size_t>(type + 8)];
        if (!known.lineType) known = *DefaultLineType(type);
        const auto count = static_cast<size_t>(a.dashCount);
        bool same = known.count == a.dashCount;
        // Known segments are percentages of the pattern, here turned back into the units of the
        // dashes. Dashes of 30 and 10 have the sum 40 and match segments of 75 and 25; about one
        // unit of rounding is let through.
        for (size_t i = 0; same && i < count; ++i) same = std::abs(known.segments[i] * sum / 100 - a.dashes[i]) < 1.01;
        if (same) return;
        known.count = a.dashCount;
        std::string text = Format("UL%d", type);
        for (size_t i = 0; i < count; ++i)
            text += Format(",%.2f", double{known.segments[i] = static_cast<float>(a.dashes[i] * 100 / sum)});
        m_out += text + ";";
        // The same LT text may now stand for another pattern, so it has to be sent again.
        m_lineType.clear();
        // The adaptive type follows the fixed one.
        if (type > 0) m_types[static_cast<size_t>(8 - type)] = {.lineType = -type, .count = 0, .segments = {}};
    }

    void SetLine(const Style& style) {
        SetMerge(style.merge);
        SetLineEnds(style.attributes);
        SetLineType(style);
        const std::string width =
            Format("PW%.5f;", std::abs(style.attributes.width) * style.scale / kPlotUnitsPerMillimetre);
        if (width != m_penWidth) m_out += m_penWidth = width;
        SelectPen(style.pen, style.attributes.colour);
    }

    void Stroke(const Style& style, std::span<const PathPoint> line, bool) override {
        EnterLimits();
        SetLine(style);
        Jump(At(line[0]));
        // A single point gets a line of no length; the jump alone would leave the pen up and draw
        // nothing.
        if (line.size() == 1) Line(m_at);
        Figure(line, true);
        EndCommand();
    }

    void SetFill(const std::string& type) {
        if (type != m_fillType) m_out += m_fillType = type;
    }
    void SetHatch(const Style& style) {
        const MarkerAttributes& a = style.attributes;
        const double spacing = std::max(1.0, a.hatchSpacing * style.scale);
        // Half a turn gives the same lines, so angles are kept from 0 up to 180: -30 becomes 150
        // and 200 becomes 20.
        double angle = std::fmod(style.transform.Turn(a.hatchAngle), 180);
        if (angle < 0) angle += 180;
        // The same lines from an anchor near the origin: it rarely changes then, and some programs draw only above it.
        const RealPoint at = style.transform.Apply(a.hatchAnchorX, a.hatchAnchorY);
        const double x = at.x, y = m_length - at.y, c = std::cos(angle * std::numbers::pi / 180),
                     s = std::sin(angle * std::numbers::pi / 180);
        // Takes the anchor apart along and across the lines, drops whole double spacings from both
        // and turns the rest back. At angle 0 and spacing 100, the plotter point (250, 1030)
        // becomes (50, 30): ten spacings lower, where the lines fall on the same places.
        const double along = std::fmod(x * c + y * s, 2 * spacing), across = std::fmod(y * c - x * s, 2 * spacing);
        const std::string corner =
            Format("AC%d,%d;", RoundToInt(along * c - across * s), RoundToInt(along * s + across * c));
        if (corner != m_anchor) m_out += m_anchor = corner;
        SetFill(Format("FT%d,%.7g,%.7g;", a.fillType, spacing, angle));
    }
    void Fill(const Style& style, std::span<const PathPoint> area) override {
        const MarkerAttributes& a = style.attributes;
        EnterLimits();
        if (a.fillType == kFillHatch || a.fillType == kFillCrossHatch) {
            SetLine(style);
            SetHatch(style);
        } else {
            SetMerge(style.merge);
            SetFill(a.fillType == kFillShade ? Format("FT10,%.2f;", double{a.hatchSpacing}) : "FT1;");
            SelectPen(style.pen, a.colour);
        }
        for (bool first = true; !area.empty(); first = false) {
            Jump(At(area[0]));
            // The first point is reached before PM0, because polygon mode takes the pen's position
            // as the first corner. Later figures jump within the mode, after the PM1 that closed
            // the one before. An area with a hole thus runs: jump, PM0, outline, PM1, jump, hole,
            // PM2.
            if (first) {
                EndCommand();
                m_out += "PM0;";
            }
            const size_t used = Figure(area, false);
            EndCommand();
            area = area.subspan(used);
            m_out += area.empty() ? "PM2;" : "PM1;";
        }
        // FP1 fills by winding number, plain FP by the even-odd rule.
        m_out += a.winding ? "FP1;" : "FP;";
    }

    /// Windows limit lines and areas, but no rasters.
    void WhitenAround(const PlotBox& shown) {
        // Fills the whole sheet in white with the shown box as a hole, which the even-odd rule
        // leaves alone; an empty box makes no hole. This must come last: it would cover later
        // drawing, and the bare IW lifts the window without telling m_limits.
        SetMerge(kEffectOpaque);
        SetFill("FT1;");
        SelectPen(kPens - 1, kWhite);
        m_out += Format("IWPUPA0,0PM0PD%d,0,%d,%d,0,%d,0,0PM1", m_width, m_width, m_length, m_length);
        if (shown.x1 < shown.x2 && shown.y1 < shown.y2) {
            const IntPoint first = At(shown.x1, shown.y2), last = At(shown.x2, shown.y1);
            m_out += Format("PU%d,%dPD%d,%d,%d,%d,%d,%d,%d,%dPM1", first.x, first.y, last.x, first.y, last.x, last.y,
                            first.x, last.y, first.x, first.y);
        }
        m_out += "PM2FP;";
    }

    /// The raster begins at the pen.
    void StartRaster(IntPoint corner, bool opaque, int rasterOperation) {
        EnterLimits();
        SetMerge(kEffectOpaque);
        m_out += Format("PUPA%d,%d;\x1B%%1A\x1B*v%dN", corner.x, corner.y, opaque);
        if (rasterOperation != kEffectOpaque)
            m_out += Format("\x1B*l%dO", rasterOperation == 266 ? 136 : std::min(rasterOperation, 255));
    }
    void EndRaster(int rasterOperation) {
        // Back to the plain operation, since StartRaster sends none for opaque pictures and relies
        // on that.
        if (rasterOperation != kEffectOpaque) m_out += Format("\x1B*l%dO", kEffectOpaque);
        m_out += "\x1B%0BTR0;";
    }
    static int Decipoints(double units) {
        // Cuts the fraction off, but a raster keeps at least one decipoint: half an inch gives
        // 360.
        return std::max(1, static_cast<int>(std::abs(units) / kPlotUnitsPerInch * kDecipointsPerInch));
    }
    /// In a place of that size, from there to the right and down; as one raster, or as several where it is very long.
    void PutRaster(const Image& image, PictureOnSheet rows, RealPoint corner, double width, double height,
                   bool deltas) {
        const int pixels = rows.Width(), lines = rows.Height();
        const std::vector<int> across = CutForRtl(pixels, width / kPlotUnitsPerInch),
                               down = CutForRtl(lines, height / kPlotUnitsPerInch);
        const bool indexed = !image.view.palette.empty();
        // Corners are computed from the whole size, not added up piece by piece. Neighbours
        // therefore share the same rounded edge, and errors don't grow along a long picture.
        const auto at = [&](size_t i, size_t j) {
            return At(corner.x + width * across[i] / pixels, corner.y + height * down[j] / lines);
        };
        for (size_t j = 0; j + 1 < down.size(); ++j)
            for (size_t i = 0; i + 1 < across.size(); ++i) {
                const IntPoint from = at(i, j), to = at(i + 1, j + 1);
                rows.Select({across[i], down[j], across[i + 1], down[j + 1]});
                StartRaster(from, image.opaque, image.rasterOperation);
                // Saves the palette, which the picture's colours overwrite. It is restored after
                // the raster, so that the pens still have the colours noted in m_colours.
                if (indexed) m_out += "\x1B*p0P";
                // Pieces with a neighbour are measured between their rounded corners; the last one
                // in each direction gets what remains of the exact size.
                AppendRtlPicture(m_output, rows, image.view,
                                 i + 2 < across.size() ? DecipointsOver(to.x - from.x)
                                                       : Decipoints(width * (pixels - across[i]) / pixels),
                                 j + 2 < down.size() ? DecipointsOver(from.y - to.y)
                                                     : Decipoints(height * (lines - down[j]) / lines),
                                 deltas);
                if (indexed) m_out += "\x1B*p1P";
                EndRaster(image.rasterOperation);
            }
    }

    void Put(const Image& image) override {
        // The corner opposite the top left one. Together they span the box, whichever way the
        // picture is turned or mirrored.
        const double right = image.topRight.x + image.bottomLeft.x - image.topLeft.x,
                     bottom = image.topRight.y + image.bottomLeft.y - image.topLeft.y;
        const PlotBox& shown = Limits();
        // Once set, this stays for the sheet and makes DrawSheet paint the margins white at the
        // end. One unit over the limits is ignored.
        m_picturesReachOut = m_picturesReachOut || std::min(image.topLeft.x, right) < shown.x1 - 1 ||
                             std::max(image.topLeft.x, right) > shown.x2 + 1 ||
                             std::min(image.topLeft.y, bottom) < shown.y1 - 1 ||
                             std::max(image.topLeft.y, bottom) > shown.y2 + 1;
        PutRaster(image, PictureOnSheet(image.view, image.topLeft, image.topRight, image.bottomLeft),
                  {std::min(image.topLeft.x, right), std::min(image.topLeft.y, bottom)},
                  std::abs(right - image.topLeft.x), std::abs(bottom - image.topLeft.y), true);
    }

    void Shade(std::span<const PlotVertex, 3> triangle) override {
        PlotBox box = PlotBox::Empty(), seen;
        for (const PlotVertex& v : triangle) box.Grow(v.x, v.y);
        if (!IntersectBoxes(box, Limits(), seen)) return;
        const auto pixels = [](double units) { return RoundToInt(units * kInternalResolution / kPlotUnitsPerInch); };
        const int width = std::max(1, pixels(seen.x2 - seen.x1)), height = std::max(1, pixels(seen.y2 - seen.y1));
        const auto bitmap = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = 24});
        if (!bitmap) return Notice("A shaded area is missing in the plot: " + bitmap.Failure().text);
        // White together with a raster that isn't opaque lets the drawing beneath show through
        // around the triangle.
        bitmap.Value()->Fill(kWhite);
        DeviceContext target;
        target.SelectBitmap(bitmap.Value());
        std::array<ColorRef, 3> colours{};
        std::array<IntPoint, 3> points;
        for (size_t i = 0; i < 3; ++i) {
            colours[i] = triangle[i].colour;
            // Measured from the visible box, so corners cut off by the limits may lie outside of
            // the bitmap.
            points[i] = {pixels(triangle[i].x - seen.x1), pixels(triangle[i].y - seen.y1)};
        }
        CGouraudTriangle renderer;
        renderer.SetTarget(target, 1);
        renderer.SetDeviceVertices(colours, points);
        renderer.Draw();
        const Image image{.view = PictureView::Of(*bitmap.Value()), .opaque = false};
        // These corners only say that the rows lie upright; place and size follow separately.
        PutRaster(image, PictureOnSheet(image.view, {0, 0}, {1, 0}, {0, 1}), {seen.x1, seen.y1},
                  double{seen.x2} - seen.x1, double{seen.y2} - seen.y1, false);
    }

    PltOutput& m_output;
    std::string& m_out;
    const int m_width, m_length;

    // What the plotter has in force.
    PlotBox m_limits;
    IntPoint m_at;
    bool m_encoded = false, m_curve = false;  // a PE or BR that can go on
    bool m_penUp = true;
    bool m_picturesReachOut = false;  // of the limits
    std::array<ColorRef, kPens> m_colours = [] {
        std::array<ColorRef, kPens> none{};
        none.fill(~ColorRef{0});
        return none;
    }();
    size_t m_pen = 0;
    int m_merge = kEffectOpaque;
    uint32_t m_end = ~0u, m_join = ~0u;
    float m_miter = 0;
    // The types start as what is in force after the plot begins, while the empty texts make the
    // first width and anchor be sent.
    std::string m_lineType = "LT;", m_penWidth, m_fillType = "FT1;", m_anchor;
    std::array<LineTypeDefinition, 17> m_types{};  // from -8 to 8
};

}  // namespace

Status CPltWriter::Open(const std::string& path) {
    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();
    m_file = std::move(file.Value());
    return {};
}

Status CPltWriter::Write(const _tagVectorPageLayout& sheet) {
    if (!m_file) return Error{"The plot file is not open."};
    PltOutput output(*m_file);
    // Each sheet gets a new drawer, because its BP puts the plotter back to its defaults and the
    // remembered settings must start over with it.
    PltDrawer(output, sheet).DrawSheet(sheet);
    return output.Flush();
}

Status CPltWriter::Close() {
    if (!m_file) return {};
    const Status closed = m_file->Commit();
    // The file is let go even if the commit failed, so a second Close does nothing and succeeds.
    m_file.reset();
    return closed;
}
