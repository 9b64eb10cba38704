/*
 * Turns a stamp's lines into outlines and barcodes, and paints them. Create checks the state, then
 * Layout walks the lines, placing characters and barcodes along the turned baseline and noting the
 * box they cover. At the end it shifts all of them so that the box begins at (0, 0). Bars and Draw
 * work from that result alone and need neither the state nor the font. Barcodes stay rows of
 * modules until Bars is told the resolution, since the width of a bar depends on it.
 */
#include "drawing/stamps/stamp_renderer.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "drawing/pattern_brush.h"
#include "platform/text.h"

namespace {

constexpr size_t kMostCharacters = 50'000;
constexpr double kLargestSide = 1e6;
constexpr char kTooLarge[] = "The stamp is too large.";
constexpr int kMiddleShade = 8;

// A barcode is a picture of 50 rows, scaled to the line's height in whole steps.
constexpr int kBarcodeRows = 50, kRowsAboveBars = 2, kQuietModules = 11;

struct Markup {
    // A view into the text given to ReadMarkup, so it must not outlive that line.
    std::string_view type;
    std::string data;
    size_t length;  // of the whole markup
};

/// Reads the markup at the text's beginning.
std::optional<Markup> ReadMarkup(std::string_view text) {
    constexpr std::string_view kStart = "<Barcode:";
    const size_t end = text.find('>');
    if (!text.starts_with(kStart) || end == text.npos) return std::nullopt;
    const std::string_view content = text.substr(kStart.size(), end - kStart.size());
    // Without a blank the whole content is the type and the data stays empty. "<Barcode:Code39  AB
    // 12>" gives type "Code39", data "AB12" and length 23.
    const size_t blank = std::min(content.find(' '), content.size());
    Markup markup{content.substr(0, blank), std::string(content.substr(blank)), end + 1};
    std::erase(markup.data, ' ');
    return markup;
}

// Counts a UTF-8 lead byte with its continuation bytes: C3 A9 gives 2. The result is at least 1,
// even for a stray continuation byte, so SetLine moves on with each step.
size_t LengthOfCharacter(std::string_view text) {
    size_t length = 1;
    while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
    return length;
}

/// What a turned block covers.
struct Box {
    double left = 0, top = 0, right = 0, bottom = 0;
    bool empty = true;
    void Add(RealPoint p) {
        // The first point sets all four sides; starting from the zeros would stretch the box to
        // the origin.
        if (empty) left = right = p.x, top = bottom = p.y, empty = false;
        left = std::min(left, p.x), right = std::max(right, p.x);
        top = std::min(top, p.y), bottom = std::max(bottom, p.y);
    }
};

}  // namespace

/// Sets the lines one below the other along the turned baseline. Without turned characters each stands upright with its
/// upper left corner on the line.
class CStampRenderer::Layout {
public:
    // The font gets the turn as its escapement because SetCharacter only shifts the outline points
    // and does not turn them.
    Layout(CStampRenderer& stamp, const CStampState& state)
        : m_stamp(stamp),
          m_state(state),
          m_turnsText(state.m_nRotationMode == CStampState::kCharacters),
          m_angle((m_turnsText ? state.m_nCharRotation : state.m_nBaselineRotation) % 3600 * std::numbers::pi / 1800),
          m_font(TextFont::Make({.height = state.m_nFontSize,
                                 .escapement = m_turnsText ? state.m_nCharRotation % 3600 : 0,
                                 .weight = state.m_nWeight,
                                 .italic = state.m_bItalic,
                                 .faceName = state.m_strFaceName})),
          m_lineHeight(m_font->Metrics().height * state.m_fLineSpacing) {}

    void Run() {
        for (size_t i = 0; i < m_state.m_Lines.size(); ++i)
            SetLine(m_state.m_Lines[i], static_cast<double>(i) * m_lineHeight);
        m_stamp.m_block.height = static_cast<double>(m_state.m_Lines.size()) * m_lineHeight;
        // With turned characters the whole block counts, blank ends of short lines included.
        // Otherwise SetCharacter and SetBarcode have already added what each piece covers.
        if (m_turnsText) AddCorners(0, 0, m_stamp.m_block.width, m_stamp.m_block.height);
        // When no line has moved along, the block still has a height. Clearing the box makes the
        // canvas 0 x 0.
        if (m_stamp.m_block.width == 0) m_box = {};
        for (PathPoint& point : m_stamp.m_text) point.x -= m_box.left, point.y -= m_box.top;
        for (Barcode& barcode : m_stamp.m_barcodes) barcode.at.x -= m_box.left, barcode.at.y -= m_box.top;
        m_stamp.m_canvas = {m_box.right - m_box.left, m_box.bottom - m_box.top};
    }

private:
    /// From a place in the upright block.
    RealPoint Turn(double along, double down) const {
        // Counter-clockwise while y grows downwards: at 90 degrees the place 10 along and 0 down
        // becomes (0, -10).
        const double c = std::cos(m_angle), s = std::sin(m_angle);
        return {along * c + down * s, down * c - along * s};
    }
    void AddCorners(double left, double top, double right, double bottom) {
        for (const double x : {left, right})
            for (const double y : {top, bottom}) m_box.Add(Turn(x, y));
    }

    void SetLine(std::string_view line, double top) {
        double along = 0;
        while (!line.empty()) {
            // Markup is looked for before each character, so a barcode may stand in the middle of
            // a line. Text that only resembles one is set as plain characters.
            if (const auto markup = ReadMarkup(line)) {
                along += SetBarcode(*markup, along, top);
                line.remove_prefix(markup->length);
                continue;
            }
            const size_t length = LengthOfCharacter(line);
            along += SetCharacter(ToUtf16(line.substr(0, length)), along, top);
            line.remove_prefix(length);
        }
        m_stamp.m_block.width = std::max(m_stamp.m_block.width, along);
    }

    double SetCharacter(const std::u16string& character, double along, double top) {
        const double width = m_font->Width(character), ascent = m_font->Metrics().ascent;
        const RealPoint corner = Turn(along, top);
        // The outline starts on the baseline. The ascent is turned along with turned characters,
        // but goes straight down from the corner of upright ones.
        const RealPoint onBaseline = m_turnsText ? Turn(along, top + ascent) : RealPoint{corner.x, corner.y + ascent};
        for (const PathPoint& point : m_font->Outline(character))
            m_stamp.m_text.push_back({onBaseline.x + point.x, onBaseline.y + point.y, point.type});
        if (!m_turnsText) {
            m_box.Add(corner);
            m_box.Add({corner.x + width, corner.y + m_font->Metrics().height});
        }
        // Spacing changes the step, not the box: at 2 a character 20 wide steps 40 and covers 20.
        return width * m_state.m_fCharSpacing;
    }

    double SetBarcode(const Markup& markup, double along, double top) {
        // Markup without a type or data takes no room and gives no message, unlike data that can't
        // be encoded.
        if (markup.type.empty() || markup.data.empty()) return 0;
        auto modules = EncodeBarcode(markup.type, markup.data);
        if (!modules) {
            m_stamp.m_problem += (m_stamp.m_problem.empty() ? "" : "\n") + modules.Failure().text;
            return 0;
        }
        // Rounded to whole units, at least 1: a line height of 74 gives 1, and 75 gives 2.
        const int module = std::max(1, static_cast<int>(m_lineHeight / kBarcodeRows + 0.5));
        // The quiet zone is counted at both ends: 40 modules of 2 units take 2 * (40 + 22) = 124.
        const double width = module * (static_cast<double>(modules.Value().size()) + 2 * kQuietModules);
        if (!m_turnsText) AddCorners(along, top, along + width, top + m_lineHeight);
        const double margin = m_lineHeight * kRowsAboveBars / kBarcodeRows;
        // Bars turn with the line in both modes, even where the letters stay upright. At a line
        // height of 100 the margins are 4 and the bars 92 high.
        m_stamp.m_barcodes.push_back({Turn(along + module * kQuietModules, top + margin), m_angle,
                                      m_lineHeight - 2 * margin, module, std::move(modules.Value())});
        return width;
    }

    CStampRenderer& m_stamp;
    const CStampState& m_state;
    // Members are initialised in the order of declaration, and m_angle, m_font and m_lineHeight
    // are worked out from members above them.
    const bool m_turnsText;
    const double m_angle;  // radians
    const std::shared_ptr<const TextFont> m_font;
    const double m_lineHeight;
    Box m_box;
};

Result<CStampRenderer> CStampRenderer::Create(const CStampState& state) {
    CStampRenderer stamp;
    stamp.m_pattern = state.m_nPattern;
    size_t characters = 0;
    for (const std::string& line : state.m_Lines) characters += line.size();
    // Comes before the other checks, so a stamp without text succeeds even if its font has no
    // size.
    if (characters == 0) return stamp;
    // The count is in bytes. Lines are limited as well because empty ones add nothing to it.
    if (characters > kMostCharacters || state.m_Lines.size() > kMostCharacters)
        return Error{"The stamp has too much text."};
    if (state.m_nFontSize < 1) return Error{"The stamp's font has no size."};
    // Put as a negation so that NaN, for which each comparison is false, is refused too; the same
    // holds for the size checks below.
    if (!(state.m_fCharSpacing > 0 && state.m_fLineSpacing > 0))
        return Error{"The stamp's spacing leaves no room for its text."};
    // Has to come before Layout, which casts a share of the line height to int for barcodes.
    if (!(double{state.m_fLineSpacing} * state.m_nFontSize <= kLargestSide)) return Error{kTooLarge};
    Layout(stamp, state).Run();
    if (!(stamp.m_canvas.width <= kLargestSide && stamp.m_canvas.height <= kLargestSide)) return Error{kTooLarge};
    return stamp;
}

DeviceBrush CStampRenderer::Fill(bool blackAndWhite) const {
    if (m_pattern == 0 && !blackAndWhite) return DeviceBrush::Solid(Rgb(128, 128, 128));
    DeviceBrush brush;
    // Pattern 1 is shade 0, pattern 5 is shade 4, and negative ones count as 1. Grey on a black
    // and white target becomes the middle shade.
    CPatternBrush().Create(brush, m_pattern == 0 ? kMiddleShade : std::max(1, m_pattern) - 1, kBlack, false, false);
    return brush;
}

std::vector<CStampRenderer::Bar> CStampRenderer::Bars(double pixelsPerUnit) const {
    std::vector<Bar> bars;
    for (const Barcode& barcode : m_barcodes) {
        const double pixels = barcode.module * pixelsPerUnit;
        // At 400 dpi a module of 1 unit is 4.17 pixels; it is cut to 4, or 0.96 units. Below one
        // pixel the cut would leave no width, so the module stays as it is.
        const double module = pixels < 1 ? barcode.module : std::floor(pixels) / pixelsPerUnit;
        const double c = std::cos(barcode.angle), s = std::sin(barcode.angle);
        const auto corner = [&](size_t column, double down) {
            const double along = static_cast<double>(column) * module;
            return RealPoint{barcode.at.x + along * c + down * s, barcode.at.y + down * c - along * s};
        };
        const BarcodeModules& modules = barcode.modules;
        // Equal neighbours are joined, so no seam can show within a bar: modules 1 1 0 1 give bars
        // over columns 0 to 2 and 3 to 4.
        for (size_t i = 0, end; i < modules.size(); i = end) {
            end = i + 1;
            while (end < modules.size() && modules[end] == modules[i]) ++end;
            if (modules[i])
                bars.push_back({corner(i, 0), corner(end, 0), corner(end, barcode.height), corner(i, barcode.height)});
        }
    }
    return bars;
}

void CStampRenderer::Draw(DeviceContext& target, RealPoint corner, double pixelsPerUnit) const {
    if (!target.GetCurrentBitmap()) return;
    const int before = target.SaveDC();
    // The points are converted to device pixels here, so a mapping left on the context would scale
    // them twice. RestoreDC brings the caller's settings back.
    target.SetMapping({});
    target.SetPolyFillMode(FillRule::Winding);
    const auto fill = [&](std::vector<PathPoint> path, const DeviceBrush& brush) {
        for (PathPoint& point : path)
            point.x = corner.x + point.x * pixelsPerUnit, point.y = corner.y + point.y * pixelsPerUnit;
        target.SelectBrush(brush);
        target.BeginPath();
        target.PolyDraw(path);
        target.EndPath();
        target.FillPath();
    };
    fill(m_text, Fill(target.GetCurrentBitmap()->BitsPerPixel() == 1));
    std::vector<PathPoint> bars;
    for (const Bar& bar : Bars(pixelsPerUnit))
        for (size_t i = 0; i < bar.size(); ++i)
            bars.push_back({bar[i].x, bar[i].y,
                            static_cast<uint8_t>(i == 0  ? kPathMove
                                                 : i < 3 ? kPathLine
                                                         : kPathLine | kPathClose)});
    // Bars are solid black whatever the pattern of the letters.
    fill(bars, DeviceBrush::Solid(kBlack));
    target.RestoreDC(before);
}
