/*
 * Turns a page layout into PDF content in two passes. CollectResources gathers the pictures and
 * shaded triangles, which need objects of their own; WritePageContent then draws everything and
 * refers to them by name. The second pass finds them by counting, so both passes have to meet them
 * in the same order, with the same layout. PdfScale brings the drawing's units to points of the
 * page.
 */
#include "render/pdf/pdf_page.h"

#include <cmath>

#include "drawing/targets/line_patterns.h"
#include "drawing/units.h"
#include "platform/text.h"

namespace {

constexpr double kPointsPerInch = 72, kMostPoints = 14400;
// Added to the first state's number: with 4 the page uses G4, G5 and G6.
constexpr int kPlainState = 0, kDarkenState = 1, kLightenState = 2;

/// By the low bits of a raster operation.
int StateOf(int operation) {
    return (operation & 15) == 8 ? kDarkenState : (operation & 15) == 14 ? kLightenState : kPlainState;
}

class ResourceCollector : public VectorSheetDrawer {
public:
    explicit ResourceCollector(PdfPageResources& resources) : m_resources(resources) { m_picturesOnly = true; }

private:
    void SetClipPath(std::span<const PathPoint>, bool) override {}
    void SetWindow(const PlotBox*) override {}
    void Stroke(const Style&, std::span<const PathPoint>, bool) override {}
    void Fill(const Style&, std::span<const PathPoint>) override {}
    // Settles the use of the picture once, so that the page and the number of its objects agree on
    // it.
    void Put(const Image& image) override {
        m_resources.images.push_back({image.view, PdfImageUse::Of(image.view, image.rasterOperation, image.opaque),
                                      image.rasterOperation, image.opaque});
    }
    void Shade(std::span<const PlotVertex, 3> t) override { m_resources.triangles.push_back({t[0], t[1], t[2]}); }

    PdfPageResources& m_resources;
};

class PageDrawer : public VectorSheetDrawer {
public:
    PageDrawer(const PdfPageResources& resources, const PdfResourceNames& names, const PdfScale& scale, bool grey,
               const Deflater::Sink& sink)
        : m_resources(resources), m_names(names), m_scale(scale), m_content(sink, grey) {}

    Status DrawPage(const _tagVectorPageLayout& layout) {
        m_content.Save();
        const PlotBox& shown = layout.shown;
        // A clip is needed only where the shown part is smaller than the page.
        if (shown.x1 > 0 || shown.y1 > 0 || shown.x2 < layout.width || shown.y2 < layout.height) ClipTo(shown);
        Draw(layout);
        // Matches the Save above only if Draw has ended its clip and its window by then.
        m_content.Restore();
        return m_content.Finish();
    }

private:
    void SetClipPath(std::span<const PathPoint> path, bool winding) override {
        // A PDF clip can only shrink, so the old one is undone before a new one is set. This also
        // brings back the colours and line settings from before it, in the viewer and in m_now
        // alike.
        if (m_hasClip) m_content.Restore();
        m_hasClip = !path.empty();
        if (!m_hasClip) return;
        m_content.Save();
        Clip(path, winding);
    }
    void SetWindow(const PlotBox* window) override {
        // Window and clip share one stack, and Restore undoes the innermost. A window set inside a
        // clip therefore has to end before the clip changes.
        if (m_hasWindow) m_content.Restore();
        m_hasWindow = window != nullptr;
        if (!window) return;
        m_content.Save();
        ClipTo(*window);
    }
    void ClipTo(const PlotBox& box) {
        // The box's larger y is its lower edge on the page, where PDF rectangles start.
        const double left = m_scale.X(box.x1), bottom = m_scale.Y(box.y2);
        m_content.AddRectangle(left, bottom, m_scale.X(box.x2) - left, m_scale.Y(box.y1) - bottom);
        m_content.Do("W n");
    }
    void Clip(std::span<const PathPoint> path, bool winding) {
        Add(path);
        m_content.Do(winding ? "W n" : "W* n");
    }
    void Add(std::span<const PathPoint> path) {
        // Converts a copy, as the caller's points are const; the member keeps its memory from path
        // to path.
        m_path.assign(path.begin(), path.end());
        for (PathPoint& p : m_path) p.x = m_scale.X(p.x), p.y = m_scale.Y(p.y);
        m_content.Add(m_path);
    }

    void SetState(int state) { m_content.SetGraphicsState(Format("G%d", m_names.state + state)); }

    /// Lengths of the drawing in points.
    double Points(const Style& style, double length) const { return length * style.scale * m_scale.factor; }
    void SetDashes(const Style& style, double fit = 1) {
        const MarkerAttributes& a = style.attributes;
        std::vector<double> dashes;
        // Solid and dotted lines get an empty pattern, and so does one whose lengths add up to
        // nothing, because the format forbids dashes that are all zero.
        if ((a.style & 7) != 0 && !IsDotted(a) && DashSum(a) > 0)
            for (int i = 0; i < a.dashCount; ++i)
                dashes.push_back(Points(style, a.dashes[static_cast<size_t>(i)] * fit));
        m_content.SetDashes(dashes);
    }
    void SetLine(const Style& style) {
        const MarkerAttributes& a = style.attributes;
        const uint32_t end = a.lineEnd & 0x0F00, join = a.lineJoin & 0xF000;
        SetState(StateOf(style.merge));
        m_content.SetColour(a.colour & kWhite, true);
        m_content.SetLineWidth(Points(style, std::abs(a.width)));
        // Dots need round ends, since a line without length leaves a mark through them.
        m_content.SetLineEnds(IsDotted(a) || end == kEndRound ? 1 : end == kEndFlat ? 0 : 2,
                              join == kJoinRound ? 1 : join == kJoinMiter ? 0 : 2, a.miterLimit);
        SetDashes(style);
    }

    void Stroke(const Style& style, std::span<const PathPoint> line, bool curved) override {
        SetLine(style);
        if (IsDotted(style.attributes)) {
            // Every point becomes a path of its own that goes nowhere; the round ends of SetLine
            // make it a dot.
            for (const PathPoint& p : line) {
                const PathPoint dot[] = {{p.x, p.y, kPathMove}, {p.x, p.y, kPathLine}};
                Add(dot);
            }
        } else if (style.attributes.lineType < 0 && !curved && (style.attributes.style & 7) != 0) {
            // Leaves here because it strokes each of its runs itself.
            return StrokeAdaptive(style, line);
        } else {
            Add(line);
        }
        m_content.Do("S");
    }

    /// Whole repeats of the pattern on every segment; those of one length are drawn together.
    void StrokeAdaptive(const Style& style, std::span<const PathPoint> line) {
        std::vector<PathPoint> points(line.begin(), line.end());
        // The closing edge becomes a real segment, so that its dashes are fitted like the others.
        // The line must not be empty.
        if (points.back().type & kPathClose) {
            points.back().type = kPathLine;
            points.push_back({points[0].x, points[0].y, kPathLine});
        }
        // At least 1 before scaling, as the fitted length is divided by it.
        const double pattern = std::max(1.0, DashSum(style.attributes)) * style.scale;
        double fitted = -1;
        size_t first = 0;
        // Strokes the run from `first` up to, but without, `end`. Segments of 100, 100, 300 and
        // 300 at scale 1 give two runs: points 0 to 2, then 2 to 4. The call for the first segment
        // finds a single point and draws nothing.
        const auto draw = [&](size_t end) {
            if (end - first < 2) return;
            SetDashes(style, AdaptiveScale(fitted / pattern));
            // The point shared with the run before starts this one; that run is written already
            // and keeps its line to it.
            points[first].type = kPathMove;
            Add(std::span(points).subspan(first, end - first));
            m_content.Do("S");
        };
        for (size_t i = 1; i < points.size(); ++i) {
            const double length = std::hypot(points[i].x - points[i - 1].x, points[i].y - points[i - 1].y);
            // Compares with the first segment of the run, not the one before, so that small
            // differences can't add up.
            if (fitted >= 0 && std::abs(length - fitted) <= 10 * style.scale) continue;
            draw(i);
            first = i - 1;
            fitted = length;
        }
        // The loop draws a run when the next one starts, which leaves the last.
        draw(points.size());
    }

    void Fill(const Style& style, std::span<const PathPoint> area) override {
        const MarkerAttributes& a = style.attributes;
        if (a.fillType == kFillHatch || a.fillType == kFillCrossHatch) return Hatch(style, area);
        SetState(StateOf(style.merge));
        // A shade is drawn as one even colour, worked out from the colour and hatchSpacing.
        m_content.SetColour(a.fillType == kFillShade ? ShadeOf(a.colour, a.hatchSpacing) : a.colour & kWhite, false);
        Add(area);
        m_content.Do(a.winding ? "f" : "f*");
    }

    void Hatch(const Style& style, std::span<const PathPoint> area) {
        const MarkerAttributes& a = style.attributes;
        // Comes before the paths, since the format allows no change of settings between the start
        // of a path and its S. The clip keeps the lines inside the area, and all of them are
        // stroked as one path.
        SetLine(style);
        m_content.Save();
        Clip(area, a.winding != 0);
        const auto lines = [&](double degrees) {
            ForEachHatchLine(a, degrees, style.shown, 0, [&](const PathPoint& from, const PathPoint& to) {
                // The hatch lines come in the style's own coordinates and are brought into the
                // drawing's here.
                const RealPoint p = style.transform.Apply(from.x, from.y), q = style.transform.Apply(to.x, to.y);
                const PathPoint ends[] = {{p.x, p.y, kPathMove}, {q.x, q.y, kPathLine}};
                Add(ends);
            });
        };
        lines(a.hatchAngle);
        if (a.fillType == kFillCrossHatch) lines(a.hatchAngle + 90.0);
        m_content.Do("S");
        m_content.Restore();
    }

    void Put(const Image& image) override {
        const PdfImageUse& use = m_resources.images[m_nextImage++].use;
        const int first = m_names.image + m_objects;
        // Counted before a hidden picture is left out, because its object has a number too. With
        // 10 as the first number, a pair takes I10 and I11 and the next picture is I12.
        m_objects += use.Objects();
        if (use.hidden) return;
        // Pictures start in their lower left corner.
        const auto at = [&](const RealPoint& p) { return RealPoint{m_scale.X(p.x), m_scale.Y(p.y)}; };
        const RealPoint top = at(image.topLeft), right = at(image.topRight), origin = at(image.bottomLeft);
        // Some programs stretch pictures over every pixel that they touch: the edges stay inside of theirs.
        constexpr double kInset = 0.001;
        // The vectors from the image's lower left corner along its width and up its height, which
        // the matrix gives to the unit square of a PDF image. They also carry turning and
        // mirroring.
        const double ax = right.x - top.x, ay = right.y - top.y, cx = top.x - origin.x, cy = top.y - origin.y;
        // Takes the inset off both ends: a side of 10 becomes 9.998 and starts 0.001 later, so it
        // ends at 9.999. Negative sides shrink the same way and a zero stays zero.
        const auto less = [](double side) { return side > 0 ? side - 2 * kInset : side < 0 ? side + 2 * kInset : 0; };
        const auto edge = [](double side) { return side > 0 ? kInset : side < 0 ? -kInset : 0; };
        const std::string matrix = Format("%.4f %.4f %.4f %.4f %.4f %.4f cm\r", less(ax), less(ay), less(cx), less(cy),
                                          origin.x + edge(ax) + edge(cx), origin.y + edge(ay) + edge(cy));
        for (int i = 0; i < use.Objects(); ++i) {
            // Each object needs its own Save, because a second cm would be multiplied with the
            // first.
            m_content.Save();
            m_content.Write(matrix);
            // An image mask has no colours and takes the fill colour in force.
            if (use.kind == PdfImageUse::Mask) m_content.SetColour(use.paint, false);
            const bool darkens = use.kind == PdfImageUse::Darken || (use.kind == PdfImageUse::Pair && i == 0);
            const bool lightens = use.kind == PdfImageUse::Lighten || use.kind == PdfImageUse::Pair;
            SetState(darkens ? kDarkenState : lightens ? kLightenState : kPlainState);
            m_content.Do(Format("/I%d Do", first + i).c_str());
            m_content.Restore();
        }
    }

    void Shade(std::span<const PlotVertex, 3>) override {
        // An earlier mark may have left a darkening or lightening state. The corners aren't needed
        // here, as the first pass has collected them.
        SetState(kPlainState);
        m_content.Do(Format("/S%d sh", m_names.shading + m_nextShading++).c_str());
    }

    const PdfPageResources& m_resources;
    const PdfResourceNames& m_names;
    const PdfScale& m_scale;
    PdfContent m_content;
    std::vector<PathPoint> m_path;
    bool m_hasClip = false, m_hasWindow = false;
    size_t m_nextImage = 0;
    int m_objects = 0, m_nextShading = 0;
};

}  // namespace

PdfScale::PdfScale(const _tagVectorPageLayout& layout) {
    const double points = kPointsPerInch / kPlotUnitsPerInch;
    // Pages beyond 14400 points, or 200 inches, get a larger unit: 500 inches are 36000 points,
    // 2.5 times the limit, so the unit becomes 3 and the page 12000 long.
    unit = std::max(1.0, std::ceil(std::max(layout.width, layout.height) * points / kMostPoints));
    factor = points / unit;
    width = std::max(1, static_cast<int>(std::lround(layout.width * factor)));
    height = std::max(1, static_cast<int>(std::lround(layout.height * factor)));
}

int PdfPageResources::ImageObjects() const {
    int count = 0;
    // A pair counts twice, as in the numbering of PageDrawer, and a hidden mask still counts once.
    for (const Image& image : images) count += image.use.Objects();
    return count;
}

PdfPageResources CollectResources(const _tagVectorPageLayout& layout) {
    PdfPageResources resources;
    ResourceCollector(resources).Draw(layout);
    return resources;
}

Status WritePageContent(const _tagVectorPageLayout& layout, const PdfPageResources& resources,
                        const PdfResourceNames& names, const PdfScale& scale, bool grey, const Deflater::Sink& sink) {
    return PageDrawer(resources, names, scale, grey, sink).DrawPage(layout);
}
