#include <algorithm>

#include "platform/rounding.h"
#include "platform/text.h"
#include "readers/hpgl/label_fonts.h"
#include "readers/hpgl/rtl_colours.h"
#include "readers/hpgl/pcl_section.h"
#include "readers/hpgl/rtl_objects.h"

namespace {

void DrawWithFont(PclSection& section, std::string_view bytes) {
    const std::string text = LabelCharacters(section.state.symbolSet, bytes);
    PlotFont font = section.state.font;
    font.escapement = font.orientation = 0;
    const LabelExtent extent = MeasureLabelText(font, text, 0);
    const HpglPoint at = section.raster.cursor * (double{kPlotUnitsPerInch} / section.state.resolution);
    const PlotPoint low = (at + HpglPoint{0, extent.descent - extent.height}).ToPlot();
    const PlotPoint high = (at + HpglPoint{extent.width, extent.descent}).ToPlot();

    section.context.CheckMemory(0);
    PlotTextNode& node = section.context.Page().AddText(text);
    node.font = font;
    node.x = RoundToInt(at.x), node.y = RoundToInt(at.y);
    const int level = std::clamp(RoundToInt((100 - section.context.textShading) * 2.55), 0, 255);
    node.colour = static_cast<uint32_t>(level) * 0x010101;
    node.box = {low.x, low.y, high.x, high.y};
    section.context.Page().extents.Grow(node.box);
}

/// Draws the characters of a font that the file brings.
class DownloadedText {
public:
    DownloadedText(PclSection& section, const _tagDownloadFont& font)
        : m_section(section), m_font(font), m_unit(double{kPlotUnitsPerInch} / section.state.resolution),
          m_pen(section.raster.cursor * m_unit) {}

    void Draw(std::string_view text) {
        for (const char byte : text) {
            const auto found = std::ranges::find_if(m_section.state.characters, [&](const _tagDownloadCharacter& c) {
                return c.font == m_font.identifier && c.code == static_cast<uint8_t>(byte);
            });
            if (found == m_section.state.characters.end()) continue;
            m_section.context.CheckMemory(0);
            if (found->format == _tagDownloadCharacter::Bitmap) DrawBitmap(*found);
            else DrawOutline(*found);
        }
    }

private:
    void DrawBitmap(const _tagDownloadCharacter& c) {
        if (c.width > 0 && c.height > 0) {
            auto image = std::make_shared<_tagPlotImage>();
            image->width = c.width, image->height = c.height;
            image->bitsPerPixel = 1;
            image->stride = (c.width + 31) / 32 * 4;
            image->bits = c.bits;
            // White letters must not be taken for the white that lets the page through.
            RasterColour ink = m_section.foreground.value_or(RasterColour{});
            if (ink == RasterColour{255, 255, 255}) ink.red = 254;
            image->palette = {0xFFFFFF, uint32_t{ink.red} << 16 | uint32_t{ink.green} << 8 | ink.blue};
            const HpglPoint corner = m_pen + HpglPoint{double(c.left), double(-c.top)} * m_unit;
            const HpglPoint size = HpglPoint{double(c.width), double(c.height)} * m_unit;
            const PlotPoint low = corner.ToPlot(), high = (corner + size).ToPlot();
            EmitRasterImage(m_section.context, {low.x, low.y, high.x, high.y}, std::move(image), 252, false);
        }
        m_pen.x += c.advance / 4.0 * m_unit;
    }

    void DrawOutline(const _tagDownloadCharacter& c) {
        const double scale = m_section.state.font.height / double(std::max(m_font.scale, 1));
        const auto place = [&](double x, double y) { return (m_pen + HpglPoint{x, -y} * scale).ToPlot(); };
        PathBuilder path;
        PlotBox box = PlotBox::Empty();
        int left = INT32_MAX, right = INT32_MIN;
        for (const auto& contour : c.contours) {
            if (contour.empty()) continue;
            for (const auto& point : contour) left = std::min(left, point.x), right = std::max(right, point.x);
            AddContour(path, contour, place, box);
        }
        if (!path.Figures()) return;
        PlotPathAttributes attributes;
        attributes.fillMode = 1;
        attributes.colour = ColourWord(m_section.patternColour);
        EmitArea(m_section.context, attributes, path.Words(), box);
        // The file's widths aren't kept with the outlines; both sides of a letter get the same space.
        m_pen.x += std::max(left + right, 0) * scale;
    }

    /// Points off the curve are control points; two of them in a row have a point of the curve between them.
    template <class Place>
    static void AddContour(PathBuilder& path, const std::vector<_tagDownloadCharacter::Point>& contour, Place&& place,
                           PlotBox& box) {
        const size_t count = contour.size();
        const auto at = [&](size_t i) -> const auto& { return contour[i % count]; };
        struct Position {
            double x, y;
        };
        const auto middle = [](const auto& a, const auto& b) { return Position{(a.x + b.x) / 2.0, (a.y + b.y) / 2.0}; };
        size_t first = 0;
        while (first < count && !at(first).onCurve) ++first;
        const bool hasStart = first < count;
        if (!hasStart) first = 0;
        Position pen = hasStart ? Position{double(at(first).x), double(at(first).y)} : middle(at(count - 1), at(0));
        const PlotPoint start = place(pen.x, pen.y);
        path.MoveTo(start.x, start.y);
        box.Grow(start.x, start.y);
        for (size_t i = hasStart ? 1 : 0; i < count + (hasStart ? 1 : 0); ++i) {
            const auto& point = at(first + i);
            if (point.onCurve) {
                pen = {double(point.x), double(point.y)};
                const PlotPoint p = place(pen.x, pen.y);
                path.LineTo(p.x, p.y);
                box.Grow(p.x, p.y);
                continue;
            }
            const auto& next = at(first + i + 1);
            const Position end = next.onCurve ? Position{double(next.x), double(next.y)} : middle(point, next);
            const PlotPoint curve[] = {place(pen.x, pen.y), place((pen.x + 2 * point.x) / 3, (pen.y + 2 * point.y) / 3),
                                       place((end.x + 2 * point.x) / 3, (end.y + 2 * point.y) / 3),
                                       place(end.x, end.y)};
            path.Bezier(curve);
            GrowByCurve(box, curve);
            pen = end;
            i += next.onCurve;
        }
        path.CloseFigure();
    }

    PclSection& m_section;
    const _tagDownloadFont& m_font;
    const double m_unit;   // plot units of a dot
    HpglPoint m_pen;
};

void DrawRun(PclSection& section, std::string_view text) {
    if (text.empty()) return;
    const std::string_view face = section.state.font.faceName;
    for (const _tagDownloadFont& font : section.state.fonts)
        if (!section.state.characters.empty() && SameNoCase(font.name, face))
            return DownloadedText(section, font).Draw(text);
    DrawWithFont(section, text);
}

}  // namespace

void PclDrawText(PclSection& section) {
    constexpr char kFormFeed = 12;
    const size_t end = std::min(section.data.find('\x1b', section.at), section.data.size());
    while (section.at < end) {
        const std::string_view rest = section.data.substr(section.at, end - section.at);
        const size_t length = std::min(rest.find_first_of("\r\n\f"), rest.size());
        DrawRun(section, rest.substr(0, length));
        section.at += length;
        if (section.at == end) return;
        const char control = section.data[section.at++];
        if (control == '\r') section.raster.cursor.x = 0;
        else if (control == kFormFeed) section.NewPage();
        else section.raster.cursor.y += section.state.resolution / 6.0;  // six lines to an inch
    }
}
