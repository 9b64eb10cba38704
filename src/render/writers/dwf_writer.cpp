/*
 * Draws a laid-out plot sheet as a W2D stream and packs the stream, with its fonts, into a DWF
 * package. The drawer receives strokes, fills, texts, pictures and shaded shapes; for each it
 * brings the clip up to date, then writes attributes and shape. Own dash patterns, hatches and
 * oversized areas are broken into plain lines and smaller areas. Clip, line style and the mark of
 * an empty sheet last from shape to shape, so the order of calls matters. A package gathers its
 * fonts first, because texts in a drawing's font depend on whether it could be embedded.
 */
#include "render/writers/dwf_writer.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "drawing/line_types.h"
#include "drawing/targets/line_patterns.h"
#include "drawing/units.h"
#include "kits/dwf/dwf_package_writer.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/writers/areas.h"
#include "render/writers/w2d_picture.h"

namespace {

constexpr int kNatural = 1024;          // of widths and spacings
constexpr size_t kMostCorners = 65000;  // of a figure

/// The line patterns for the types 0 to 8.
constexpr int kPatterns[] = {1, 3, 2, 7, 4, 11, 12, 14, 16};

int32_t JoinOf(uint32_t join) {
    constexpr int32_t kJoins[] = {W2dLineStyle::Round, W2dLineStyle::Bevel,   W2dLineStyle::Miter,
                                  W2dLineStyle::Bevel, W2dLineStyle::Diamond, W2dLineStyle::Bevel};
    // The join sits in bits 12 to 15: 0x2000 gives index 2, a miter. The four bits reach beyond
    // the table, so larger indexes become miters too.
    const uint32_t index = join >> 12 & 15;
    return index < std::size(kJoins) ? kJoins[index] : int32_t{W2dLineStyle::Miter};
}
int32_t CapOf(uint32_t end) {
    constexpr int32_t kCaps[] = {W2dLineStyle::RoundCap, W2dLineStyle::Square, W2dLineStyle::Butt,
                                 W2dLineStyle::DiamondCap};
    // Bits 8 and 9 alone count, so the index can't leave the table of four: 0x200 gives a butt
    // cap.
    return kCaps[end >> 8 & 3];
}

W2dRgba ColourOf(ColorRef colour) { return {RedOf(colour), GreenOf(colour), BlueOf(colour), 255}; }

/// Is the line drawn as everybody knows its type?
bool IsUsualPattern(const MarkerAttributes& a, double sum) {
    // Type 0 has no usual pattern, and another number of dashes rules one out before the lengths
    // are compared.
    const LineTypeDefinition* const usual = a.lineType ? DefaultLineType(a.lineType) : nullptr;
    if (!usual || usual->count != a.dashCount) return false;
    // The usual segments are hundredths of the whole pattern: with a sum of 400, a segment of 25
    // asks for a dash of 100, give or take 1.01.
    for (size_t i = 0; i < static_cast<size_t>(a.dashCount); ++i)
        if (std::abs(usual->segments[i] * sum / 100 - a.dashes[i]) > 1.01) return false;
    return true;
}

/// The fonts that came with the drawings. A package has one by each name.
std::vector<LogFont> FontsOf(const _tagVectorPageLayout& layout) {
    // The first loaded font of a name wins and later ones are dropped. PutText() therefore
    // compares `own` as well, to notice a text that uses another font of the same name.
    std::vector<LogFont> fonts;
    for (const _tagVectorPageItem& item : layout.items) {
        if (!item.page) continue;
        for (const PlotEmbeddedFont& font : item.page->embeddedFonts)
            if (font.loaded && std::ranges::find(fonts, font.faceName, &LogFont::faceName) == fonts.end())
                fonts.push_back({.faceName = font.faceName, .own = item.page->OwnFonts(font.faceName)});
    }
    return fonts;
}

// Serves one sheet, since DrawSheet() finishes the stream. It keeps references to the layout and
// to the fonts that are sent, so both have to outlive it.
class W2dDrawer : public VectorSheetDrawer {
public:
    W2dDrawer(const _tagVectorPageLayout& layout, const std::vector<LogFont>& fonts, const W2dWriter::Sink& sink)
        : m_layout(layout), m_drawingFonts(FontsOf(layout)), m_fonts(fonts), m_stream(sink) {}

    Status DrawSheet() {
        // y runs upwards in the stream, so the sheet lies below zero, from (0, 0) down to (width,
        // -height). At() turns the sign of y to match.
        m_stream.Write(W2dView{{0, -RoundToInt(m_layout.height)}, {RoundToInt(m_layout.width), 0}});
        const PlotBox& shown = m_layout.shown;
        m_cropped = std::ranges::any_of(m_layout.items, [&](const _tagVectorPageItem& item) {
            const PlotBox box = SheetTransform(item).Apply(item.box);
            return box.x1 < shown.x1 || box.y1 < shown.y1 || box.x2 > shown.x2 || box.y2 > shown.y2;
        });
        // Makes the first shape write the viewport. When no item reaches out, the stream starts
        // without one.
        m_clipChanged = m_cropped;
        Draw(m_layout);
        return m_stream.Finish();
    }

private:
    static W2dPoint At(double x, double y) {
        static constexpr double kFarthest = 1 << 29;  // of damaged drawings; distances still fit
        const auto whole = [](double v) { return RoundToInt(std::clamp(v, -kFarthest, kFarthest)); };
        return {whole(x), whole(-y)};
    }
    // Neighbours that round to the same unit become one corner: (0.2, 0) and (0.4, 0) leave just
    // (0, 0). Callers must expect fewer corners than points, down to a single one.
    static std::vector<W2dPoint> Corners(std::span<const RealPoint> points) {
        std::vector<W2dPoint> corners;
        for (const RealPoint& p : points)
            if (const W2dPoint at = At(p.x, p.y); corners.empty() || corners.back() != at) corners.push_back(at);
        return corners;
    }
    static W2dContours Contours(const Area& area) {
        W2dContours contours;
        for (const FlatFigure& figure : area) {
            const std::vector<W2dPoint> corners = Corners(figure.points);
            // Rounding has left no area. Skipping the figure before either list grows keeps the
            // counts in step with the points.
            if (corners.size() < 3) continue;
            contours.counts.push_back(static_cast<uint32_t>(corners.size()));
            contours.points.insert(contours.points.end(), corners.begin(), corners.end());
        }
        return contours;
    }

    // Only notes the change; the viewport is written when the next shape comes, so several changes
    // in a row cost one. An empty path takes the clip path away.
    void SetClipPath(std::span<const PathPoint> path, bool winding) override {
        m_hasClipPath = !path.empty();
        m_clipPath = MakeArea(path, winding);
        m_clipChanged = true;
    }
    void SetWindow(const PlotBox* window) override {
        m_window = window ? std::optional(*window) : std::nullopt;
        m_clipChanged = true;
    }
    /// Everything that is drawn goes through here. False when the clip lets nothing through.
    bool EnterClip() {
        // m_empty falls only if the shape can be seen, because Put() relies on it to know that the
        // paper is still blank.
        if (std::exchange(m_clipChanged, false)) ChangeClip();
        if (m_visible) m_empty = false;
        return m_visible;
    }
    void ChangeClip() {
        PlotBox box = m_layout.shown;
        // The shown part is the outermost limit and a window can only narrow it. A window that
        // misses it hides everything until the next change.
        m_visible = !m_window || IntersectBoxes(box, *m_window, box);
        // Stays without contours when neither path, window nor crop limits the drawing, which
        // takes back a clip written earlier.
        W2dViewport viewport;
        if (m_hasClipPath) viewport = {u"Image_Clip", Contours(ClipArea(m_clipPath, box))};
        else if (m_window || m_cropped)
            viewport = {u"Image_Clip",
                        Contours({{{{box.x1, box.y1}, {box.x2, box.y1}, {box.x2, box.y2}, {box.x1, box.y2}}, true}})};
        // Contours without points differ from no contours: the clip has no area left, so nothing
        // may be drawn. Such a viewport isn't written.
        m_visible = m_visible && (!viewport.contours || !viewport.contours->points.empty());
        if (m_visible) m_stream.Write(viewport);
    }

    void SetMerge(int mode) {
        // The four lowest bits decide: 0x16 counts as 6 and gives Transparent.
        const int low = mode & 15;
        m_stream.Write(W2dMergeControl{low == 6   ? W2dMergeControl::Transparent
                                       : low == 8 ? W2dMergeControl::Merge
                                                  : W2dMergeControl::Opaque});
    }

    /// False for a pattern that has to be drawn dash by dash.
    bool SetLine(const Style& style, bool curved) {
        // m_line is changed in place, so what isn't set here, such as the miter angle of another
        // join, keeps its last value.
        const MarkerAttributes& a = style.attributes;
        const double sum = DashSum(a);
        const bool dashed = (a.style & 7) != 0 && !IsDotted(a) && sum > 0, usual = dashed && IsUsualPattern(a, sum);
        SetMerge(style.merge);
        m_stream.Write(W2dColour{ColourOf(a.colour)});
        m_stream.Write(W2dLineWeight{RoundToInt(std::abs(a.width) * style.scale)});
        m_line.join = JoinOf(a.lineJoin);
        m_line.startCap = m_line.endCap = m_line.dashStartCap = m_line.dashEndCap =
            IsDotted(a) ? int32_t{W2dLineStyle::RoundCap} : CapOf(a.lineEnd);
        // A limit of 2 gives asin(1 / 2), 30 degrees. Raising smaller limits to 1 keeps the
        // division and the arcsine defined.
        if (m_line.join == W2dLineStyle::Miter)
            m_line.miterAngle =
                RoundToInt(std::asin(1 / std::max(1.0, std::abs(double{a.miterLimit}))) * 180 / std::numbers::pi);
        // Negative types fit their pattern to the sides of a figure. Curves are excluded here as
        // in PutDashes(), since they are flattened into many short sides.
        if (usual) {
            m_line.adaptPatterns = a.lineType < 0 && !curved;
            m_line.patternScale = std::round(sum * style.scale * 100) / 100;
        }
        m_stream.Write(m_line);
        // The sign of the type is dropped for the index, so each type that IsUsualPattern()
        // accepts needs its entry in kPatterns. A pattern of the drawing's own gets 1, like an
        // undashed line, and its dashes follow as single lines.
        m_stream.Write(W2dLinePattern{usual ? kPatterns[std::abs(a.lineType)] : 1});
        return !dashed || usual;
    }

    void PutLine(std::span<const RealPoint> points) {
        W2dPolyline line{Corners(points)};
        // A lone corner is doubled so that the line has a start and an end. Dotted lines get their
        // dots this way, from the round caps.
        if (line.points.size() == 1) line.points.push_back(line.points[0]);
        m_stream.Write(line);
    }
    /// Patterns of the drawing's own.
    void PutDashes(const FlatFigure& figure, const Style& style, bool curved) {
        const MarkerAttributes& a = style.attributes;
        const PlotBox& limits = Limits();
        const IntRect visible{RoundToInt(limits.x1), RoundToInt(limits.y1), RoundToInt(limits.x2),
                              RoundToInt(limits.y2)};
        const auto put = [&](const FlatFigure& line, double fit) {
            std::vector<double> dashes;
            for (int i = 0; i < a.dashCount; ++i)
                dashes.push_back(a.dashes[static_cast<size_t>(i)] * style.scale * fit);
            // Dashes and gaps have to pair up: 5, 2, 5 becomes 5, 2, 5, 0, so the next round
            // begins with a dash again.
            if (dashes.size() % 2) dashes.push_back(0);
            ForEachDash(line, dashes, visible, std::abs(a.width) * style.scale + 2, true,
                        [this](std::span<const RealPoint> dash) { PutLine(dash); });
        };
        // Other types, and curves, run one unstretched pattern along the whole figure; below, each
        // side gets its own.
        if (a.lineType >= 0 || curved) return put(figure, 1);
        const size_t count = figure.points.size();
        // A closed figure of four points has four sides, the last one back to point 0; an open one
        // has three.
        for (size_t i = 0; i + (figure.closed ? 0 : 1) < count; ++i) {
            const RealPoint p = figure.points[i], q = figure.points[(i + 1) % count];
            // The ratio tells how many patterns the side holds: 250 units with a pattern of 100
            // give 2.5. The result stretches or shrinks the dashes of this side alone.
            put({{p, q}, false}, AdaptiveScale(std::hypot(q.x - p.x, q.y - p.y) / (DashSum(a) * style.scale)));
        }
    }

    void Stroke(const Style& style, std::span<const PathPoint> path, bool curved) override {
        if (!EnterClip()) return;
        const bool whole = SetLine(style, curved);
        for (FlatFigure& figure : FlattenPath(path)) {
            if (IsDotted(style.attributes)) {
                for (const RealPoint& p : figure.points) PutLine({&p, 1});
            } else if (!whole) {
                PutDashes(figure, style, curved);
            } else {
                // The polyline gets nothing but points, so the first one is repeated to close it.
                // PutDashes() goes by `closed` instead and must get the figure without the repeat.
                if (figure.closed) figure.points.push_back(figure.points[0]);
                PutLine(figure.points);
            }
        }
    }

    void PutArea(const Area& area) {
        const bool fits =
            std::ranges::all_of(area, [](const FlatFigure& figure) { return figure.points.size() <= kMostCorners; });
        if (fits && area.size() <= kMostCorners) return m_stream.Write(Contours(area));
        // In two halves.
        PlotBox first = BoundsOf(area), second = first;
        // Cuts across the longer side at a whole unit, so both halves share an edge that rounding
        // can't move: 0 to 101 is cut at 51.
        if (first.x2 - first.x1 > first.y2 - first.y1) first.x2 = second.x1 = std::round((first.x1 + first.x2) / 2);
        else first.y2 = second.y1 = std::round((first.y1 + first.y2) / 2);
        // Ends the recursion: between 0 and 1 the middle rounds to 1, and the first half would be
        // the whole again.
        if (first == BoundsOf(area) || second == BoundsOf(area)) return;  // all of it within a unit
        PutArea(ClipArea(area, first)), PutArea(ClipArea(area, second));
    }
    void Fill(const Style& style, std::span<const PathPoint> path) override {
        const MarkerAttributes& a = style.attributes;
        if (!EnterClip()) return;
        const Area area = MakeArea(path, a.winding != 0);
        if (a.fillType == kFillHatch || a.fillType == kFillCrossHatch) return Hatch(style, area);
        SetMerge(style.merge);
        // A shade has no lines; its spacing goes into ShadeOf() instead, and the area is filled
        // with the one colour that results.
        m_stream.Write(W2dColour{ColourOf(a.fillType == kFillShade ? ShadeOf(a.colour, a.hatchSpacing) : a.colour)});
        PutArea(area);
    }
    void Hatch(const Style& style, const Area& area) {
        const bool whole = SetLine(style, false);
        const auto lines = [&](double degrees) {
            std::vector<std::pair<RealPoint, RealPoint>> all;
            ForEachHatchLine(
                style.attributes, degrees, style.shown, 0, [&](const PathPoint& from, const PathPoint& to) {
                    // The area is already in sheet units, so the ends of the lines are transformed
                    // before they are cut against it.
                    all.emplace_back(style.transform.Apply(from.x, from.y), style.transform.Apply(to.x, to.y));
                });
            ForEachPieceInside(area, all, [&](RealPoint from, RealPoint to) {
                const FlatFigure line{{from, to}, false};
                if (whole) PutLine(line.points);
                else PutDashes(line, style, false);
            });
        };
        lines(style.attributes.hatchAngle);
        if (style.attributes.fillType == kFillCrossHatch) lines(style.attributes.hatchAngle + 90.0);
    }

    // False means that nothing has been written and the text must be drawn another way, so all the
    // tests come before EnterClip(). True means done, even if the clip hides the text.
    bool PutText(const Style& style, const PlotTextNode& node, const TextFont& font, RealPoint at) override {
        const SheetTransform& t = style.transform;
        const LogFont& description = font.Description();
        std::u16string text = node.Characters();
        std::erase_if(text, [](char16_t c) { return c < ' '; });  // they have no shape
        // A negative determinant mirrors the text, which height, width and rotation can't express.
        if (t.a * t.d - t.b * t.c < 0 || description.strikeOut || text.empty()) return false;
        const auto isMeant = [&](const LogFont& other) { return SameNoCase(other.faceName, description.faceName); };
        if (std::ranges::any_of(m_drawingFonts, isMeant)) {
            // A drawing's font must be among those sent, be the same font and not just the same
            // name, and have every character. Other fonts go by name without this test.
            const auto sent = std::ranges::find_if(m_fonts, isMeant);
            if (sent == m_fonts.end() || sent->own != description.own ||
                !std::ranges::all_of(text, [&](char16_t c) { return font.HasCharacter(c); }))
                return false;
        }

        const TextMetrics& metrics = font.Metrics();
        double natural = metrics.averageWidth;
        // Width 0 asks for the natural width. Otherwise the same font is made without a width, to
        // learn what the stated one is relative to.
        if (description.width != 0) {
            LogFont plain = description;
            plain.width = 0;
            natural = TextFont::Make(plain)->Metrics().averageWidth;
        }
        if (!(natural > 0)) return false;
        // With a natural average of 20, a width of 30 gives 1.5 and 5 extra units give a spacing
        // of 1.25.
        const double width = description.width ? std::abs(description.width) / natural : 1,
                     spacing = 1 + node.characterExtra / natural;
        const int height = RoundToInt((metrics.height - metrics.internalLeading) * style.scale);
        const double degrees = t.Turn(description.escapement / 10.0), angle = degrees * std::numbers::pi / 180;
        // Both factors are written times kNatural in 16 bits: 60 * 1024 = 61440 fits, 64 * 1024
        // would not.
        constexpr double kMost = 60;
        if (height < 1 || width > kMost || spacing < 0 || spacing > kMost) return false;
        if (!EnterClip()) return true;

        // One byte holds pitch and family: 0x31 splits into pitch 1 and family 0x30.
        W2dFont written{.name = ToUtf16(description.faceName),
                        .charSet = description.charSet,
                        .pitch = static_cast<uint8_t>(description.pitchAndFamily & 3),
                        .family = static_cast<uint8_t>(description.pitchAndFamily & 0xF0)};
        written.style = static_cast<uint8_t>((description.weight >= 600 ? W2dFont::Bold : 0) |
                                             (description.italic ? W2dFont::Italic : 0) |
                                             (description.underline ? W2dFont::Underlined : 0));
        written.height = height;
        // A full turn is 65536, so 90 degrees give 16384. The cast wraps: -90 degrees become
        // 49152, the same as 270.
        written.rotation = static_cast<uint16_t>(std::lround(degrees * 65536 / 360));
        written.widthScale = static_cast<uint16_t>(RoundToInt(width * kNatural));
        written.spacing = static_cast<uint16_t>(RoundToInt(spacing * kNatural));
        SetMerge(style.merge);
        m_stream.Write(written);
        m_stream.Write(W2dColour{ColourOf(style.attributes.colour)});
        W2dText words{At(at.x, at.y), text, {}};
        if (written.rotation != 0) {
            const double length = font.Width(text, node.characterExtra) * style.scale, c = std::cos(angle),
                         s = std::sin(angle);
            // Goes `along` the baseline and `up` from it. y still runs downwards here, hence the
            // minus: at 90 degrees the end of the text lies `length` above its start.
            const auto corner = [&](double along, double up) {
                return At(at.x + (along * c - up * s), at.y - (along * s + up * c));
            };
            const double low = -metrics.descent * style.scale, high = metrics.ascent * style.scale;
            words.bounds = {corner(0, low), corner(length, low), corner(length, high), corner(0, high)};
        }
        m_stream.Write(words);
        return true;
    }

    void Put(const Image& image) override {
        // Has to be read before EnterClip(), which clears the mark.
        const bool empty = m_empty;
        if (!EnterClip()) return;
        SetMerge(kEffectOpaque);
        // On the empty paper white is white.
        const bool first = empty && (image.rasterOperation & 15) == 8,
                   opaque = first || image.opaque || !image.view.HasWhitePaper();
        WriteW2dPicture(m_stream, image.view, first ? kEffectOpaque : image.rasterOperation, opaque, image.topLeft,
                        image.topRight, image.bottomLeft);
    }

    // Keeps points and colours in step. Unlike Corners() it drops no repeated point, as a triangle
    // needs all three.
    static void Add(W2dShadedLine& line, const PlotVertex& vertex) {
        line.points.push_back(At(vertex.x, vertex.y));
        line.colours.push_back(ColourOf(vertex.colour));
    }
    void Shade(std::span<const PlotVertex, 3> triangle) override {
        if (!EnterClip()) return;
        W2dShadedTriangles shaded;
        for (const PlotVertex& vertex : triangle) Add(shaded, vertex);
        m_stream.Write(shaded);
    }
    void ShadeLine(const Style&, std::span<const PlotVertex> line) override {
        if (!EnterClip()) return;
        W2dShadedLine shaded;
        for (const PlotVertex& vertex : line) Add(shaded, vertex);
        m_stream.Write(shaded);
    }

    const _tagVectorPageLayout& m_layout;
    const std::vector<LogFont> m_drawingFonts;  // that came with the drawings
    const std::vector<LogFont>& m_fonts;        // of these, what goes with the stream
    W2dWriter m_stream;
    W2dLineStyle m_line;
    Area m_clipPath;
    // Tells no clip path, which limits nothing, from a path without area, which hides everything.
    bool m_hasClipPath = false;
    std::optional<PlotBox> m_window;
    bool m_cropped = false;  // something would reach out of the part that is shown
    bool m_clipChanged = false, m_visible = true;
    bool m_empty = true;     // nothing has been drawn
};

}  // namespace

Status WriteW2dFromPlot(const _tagVectorPageLayout& layout, const W2dWriter::Sink& sink,
                        const std::vector<LogFont>& fonts) {
    return W2dDrawer(layout, fonts, sink).DrawSheet();
}

Status WriteDwfPackage(const std::string& path, const _tagVectorPageLayout& layout, const std::string& name,
                       bool adds) {
    // The lambda below holds this list by reference. It is filled before write() passes the sheet
    // on, so the drawing sees all the fonts that go with it.
    std::vector<LogFont> fonts;
    DwfSheetToWrite sheet{
        .title = layout.title,
        .name = name,
        .width = layout.width / kPlotUnitsPerInch,
        .height = layout.height / kPlotUnitsPerInch,
        .fonts = {},
        .writeDrawing = [&](const DwfSheetToWrite::Sink& sink) { return WriteW2dFromPlot(layout, sink, fonts); }};
    for (const LogFont& font : FontsOf(layout)) {
        auto data = MakeEmbeddedFont(font);
        // A font that can't be embedded doesn't stop the sheet: it stays out of both lists, and
        // PutText() then refuses its texts.
        if (!data) {
            TraceLog("%s", data.Failure().text.c_str());
            continue;
        }
        sheet.fonts.push_back({font.faceName, std::move(data.Value())});
        fonts.push_back(font);
    }
    const auto write = [&](const std::string& target) -> Status {
        const auto writer = DwfPackageWriter::Create(target);
        if (!writer) return writer.Failure();
        const Status added = writer.Value()->AddSheet(sheet);
        return added ? writer.Value()->Finish() : added;
    };
    // With nothing to add to, the package is written straight to its place.
    if (!adds || !FileExists(path)) return write(path);
    const auto single = MakeTempFile(PrivateTempFolder(), "sheet", ".dwf");
    if (!single) return single.Failure();
    Status done = write(single.Value());
    // The old package is named first, so the new sheet comes behind its sheets. If writing the
    // single sheet failed, the old package isn't touched.
    if (done) done = MergeDwfFiles({{path}, {single.Value()}}, path);
    // Reached after success and failure alike, so the temporary file doesn't stay behind.
    std::remove(single.Value().c_str());
    return done;
}
