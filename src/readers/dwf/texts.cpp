/*
 * Turns a W2D text into a text node of the page, with a font, a position and a bounding box in
 * page units. The size comes from the font and the transform, or from the text's bounds when these
 * span an area. Width and spacing are rounded before the alignment and the box are worked out, so
 * that both match what the node holds. A text outside the clip adds no node and does not grow the
 * page.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/rounding.h"
#include "platform/text.h"
#include "readers/dwf/ellipse_points.h"
#include "readers/dwf/render_pass.h"

namespace {

// Width scale and spacing count in 1024ths, with 1024 for unchanged: a spacing of 2048 adds one
// average width per character.
constexpr double kNatural = 1024;
constexpr int kTenthsOfTurn = 3600;

// The C++ remainder keeps the sign, so -90 degrees is first -900 and then 2700. Rounding comes
// before the remainder, so 359.99 degrees gives 0 and not 3600.
int Tenths(double radians) {
    const int angle = RoundToInt(radians * kTenthsOfTurn / (2 * std::numbers::pi)) % kTenthsOfTurn;
    return angle < 0 ? angle + kTenthsOfTurn : angle;
}

}  // namespace

void DwfRenderPass::On(const W2dText& text) {
    if (!IsDrawn() || text.text.empty()) return;
    Settle(text.position);
    const DwfTransform& transform = m_state.transform;
    const FontShelf::Measure measure = m_state.fonts.Of(m_font, text.text);
    const auto characters = static_cast<double>(text.text.size());
    const double widened = m_font.widthScale / kNatural;
    PlotPoint at = Map(text.position);

    double em = transform.Scale() * m_font.height;
    double angle = std::atan2(transform.xy, transform.xx) + W2dRadians(m_font.rotation);
    double extra = (m_font.spacing / kNatural - 1) * measure.averageWidth * em, stretch = widened;
    bool boxed = false;
    if (text.bounds) {
        // The text fills the box, whatever its font says.
        const auto side = [&](size_t from, size_t to) {
            const W2dPoint a = (*text.bounds)[from], b = (*text.bounds)[to];
            return transform.Turn(double(b.x) - a.x, double(b.y) - a.y);
        };
        const PlotPoint along = side(0, 1), up = side(0, 3);
        const double length = std::hypot(along.x, along.y);
        // The cross product gives the height square to the base, also in a slanted box: base (30,
        // 0) and side (5, -12) give 360 / 30 = 12. Without a height the font's own size stays.
        const double height = length > 0 ? std::abs(double(along.x) * up.y - double(along.y) * up.x) / length : 0;
        if (height > 0) {
            boxed = true;
            // Page y grows downward while the angle counts counter-clockwise, hence the minus.
            angle = std::atan2(-along.y, along.x);
            em = height / measure.Cell();
            extra = (m_font.spacing / kNatural - 1) * measure.averageWidth * em;
            const double natural = measure.width * em * widened + extra * characters;
            // Glyphs and gaps stretch by one factor: a natural length of 80 in a box of 100 gives
            // 1.25.
            const double fit = natural > 0 ? length / natural : 1;
            stretch *= fit;
            extra *= fit;
            if (text.position == (*text.bounds)[0]) {
                // The box begins below the baseline.
                const double rise = measure.descent * em / std::hypot(up.x, up.y);
                at = {static_cast<float>(at.x + up.x * rise), static_cast<float>(at.y + up.y * rise)};
            }
        }
    }
    // Also stops an em that is not a number.
    if (!(em > 0)) return;

    PlotFont font;
    font.height = -std::max(1, RoundToInt(em));
    font.escapement = font.orientation = Tenths(angle);
    const int naturalWidth = std::max(1, RoundToInt(measure.averageWidth * em));
    const int width = std::max(1, RoundToInt(measure.averageWidth * em * stretch));
    // With a natural width of 10, a stretch of 1.02 rounds back to 10 and leaves the width unset;
    // 1.3 sets 13.
    if (width != naturalWidth) font.width = width;  // else exactly as the face has it
    font.weight = m_font.style & W2dFont::Bold ? 700 : 400;
    font.italic = (m_font.style & W2dFont::Italic) || m_font.oblique != 0;
    font.underline = (m_font.style & W2dFont::Underlined) != 0;
    font.charSet = 1;
    font.pitchAndFamily = static_cast<uint8_t>(m_font.pitch | m_font.family);
    WriteField(font.faceName, ToUtf8(measure.face));

    const int characterExtra = RoundToInt(extra);
    const double drawnWidth = measure.width * em * (font.width ? double{1} * width / (measure.averageWidth * em) : 1) +
                              characterExtra * characters;
    const double cell = measure.Cell() * em, turn = font.escapement * 2 * std::numbers::pi / kTenthsOfTurn;
    const double c = std::cos(turn), s = std::sin(turn);
    if (!boxed) {
        // An alignment of 1 moves the text back by half its width, 2 by all of it.
        const double back = drawnWidth * m_alignment / 2;
        at = {static_cast<float>(at.x - c * back), static_cast<float>(at.y + s * back)};
    }
    PlotBox box = PlotBox::Empty();
    for (const double along : {0.0, drawnWidth})
        for (const double up : {-measure.descent * em, cell - measure.descent * em})
            box.Grow(static_cast<float>(at.x + along * c - up * s), static_cast<float>(at.y - along * s - up * c));
    if (!m_state.IsInClip(box)) return;

    // One character above 126 makes the whole text two bytes per character, low byte first.
    const bool wide = std::ranges::any_of(text.text, [](char16_t character) { return character > 126; });
    std::string bytes;
    for (const char16_t character : text.text) {
        bytes += static_cast<char>(character);
        if (wide) bytes += static_cast<char>(character >> 8);
    }
    m_state.CheckMemory(bytes.size() + sizeof(PlotTextNode));
    PlotTextNode& node = m_state.page.AddText(bytes, wide);
    node.font = font;
    node.characterExtra = characterExtra;
    node.x = RoundToInt(at.x);
    node.y = RoundToInt(at.y);
    node.pen = m_pen;
    node.colour = Rgb(m_colour.red, m_colour.green, m_colour.blue);
    node.box = box;
    m_state.GrowPage(box);
}
