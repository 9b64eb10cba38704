/*
 * Turns a font description into text that can be measured and drawn. TextFont::Make gets an
 * ordered list of faces from FindFaces, takes the em size from the first and keeps a scale for
 * each in Parts. Width and Outline both go through Parts::Walk, which decodes the UTF-16, gets a
 * shape for each character from Parts::Find and moves on by its advance. Glyphs stay in font
 * units, y upwards, until Outline scales, slants and turns them.
 */
#include "platform/gdi/font.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

#include "platform/gdi/font_face.h"
#include "platform/text.h"

namespace {

constexpr double kSlant = 0.21;  // of letters that are made italic

/// The characters of symbol fonts, from code 0x20; 0 = none. For faces that know them by their Unicode only.
constexpr char16_t kSymbols[] =
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼\0"
    u"\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\0〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭\0";
// One entry for each of 0xF020 to 0xF0FF plus the literal's own final zero; Find indexes the table
// without a further check.
static_assert(std::size(kSymbols) == 0xE0 + 1);

// Needs at < text.size() and moves it past one or two units. A pair is joined, D83D DE00 giving
// 0x10000 + 0xF400 + 0x200 = U+1F600; a lone surrogate is returned as it is.
char32_t Next(std::u16string_view text, size_t& at) {
    const char16_t unit = text[at++];
    if (unit >= 0xD800 && unit < 0xDC00 && at < text.size() && text[at] >= 0xDC00 && text[at] < 0xE000)
        return 0x10000 + ((char32_t{unit} - 0xD800) << 10) + (char32_t{text[at++]} - 0xDC00);
    return unit;
}

}  // namespace

int CodePageOfCharSet(uint8_t charSet) {
    switch (charSet) {
        case kSymbolCharSet: return 0;
        case 128: return 932;
        case 129:
        case 130: return 949;
        case 134: return 936;
        case 136: return 950;
        case 161: return 1253;
        case 162: return 1254;
        case 163: return 1258;
        case 177: return 1255;
        case 178: return 1256;
        case 186: return 1257;
        case 204: return 1251;
        case 222: return 874;
        case 238: return 1250;
        case 255: return 437;
        default: return 1252;
    }
}

std::u16string DecodeFontText(std::string_view bytes, uint8_t charSet) {
    if (charSet != kSymbolCharSet) return DecodeText(bytes, CodePageOfCharSet(charSet));
    std::u16string text;  // the private area in which symbol fonts keep their characters
    // The inner cast stops a signed char from spreading its sign bit: byte 0xE1 must become
    // U+F0E1, not U+FFE1.
    for (const char byte : bytes) text += static_cast<char16_t>(0xF000 | static_cast<uint8_t>(byte));
    return text;
}

struct TextFont::Parts {
    struct Source {
        std::shared_ptr<FontFace> face;
        double scale;  // font units to the description's units
        bool embolden, slant;
    };
    std::vector<Source> sources;
    double em = 0, widthFactor = 1;
    LogFont description;

    struct Shape {
        Source source;
        const Glyph* glyph;
        double Advance(double widthFactor) const { return glyph->advance * source.scale * widthFactor; }
    };

    // Weight and slope are imitated only where the face lacks them, so a face that is bold already
    // isn't thickened again. em must be set before this is called.
    Source MakeSource(const std::shared_ptr<FontFace>& face) const {
        return {face, em / face->UnitsPerEm(), description.weight >= 600 && !face->IsBold(),
                description.italic && !face->IsItalic()};
    }

    /// The character's shape from the first face that has it; else the box of the first face.
    Shape Find(char32_t character) const {
        // Index 0 means that the face lacks the character, so the loop goes on to the next source.
        for (const Source& source : sources)
            if (const unsigned index = source.face->IndexOf(character))
                return {source, &source.face->GlyphAt(index, source.embolden)};
        if (character >= 0xF020 && character <= 0xF0FF) {
            const char16_t symbol = kSymbols[character - 0xF020];
            // U+F061 reads entry 0x41, which is α, and starts the search again with it. The
            // table's characters lie outside the range tested above, so this recurses only once.
            if (symbol) return Find(symbol);
        }
        if (const auto face = FindFaceWith(character, description)) {
            const Source source = MakeSource(face);
            return {source, &face->GlyphAt(face->IndexOf(character), source.embolden)};
        }
        // Static because Shape keeps a bare pointer. The empty source has scale 0 and no face, so
        // such a shape has neither width nor outline.
        static const Glyph kNothing;
        if (sources.empty()) return {{}, &kNothing};
        return {sources[0], &sources[0].face->GlyphAt(0, false)};
    }

    /// Calls each(shape, start of the character); returns the length of the line.
    template <class Each>
    double Walk(std::u16string_view text, double extra, Each&& each) const {
        // The extra also follows the last character, while skipped control characters get none.
        // Three characters of advance 5 with extra 1 start at 0, 6 and 12, and the length is 18.
        double x = 0;
        for (size_t at = 0; at < text.size();) {
            const char32_t character = Next(text, at);
            if (character < 0x20) continue;  // line ends and tabs have no shape
            const Shape shape = Find(character);
            each(shape, x);
            x += shape.Advance(widthFactor) + extra;
        }
        return x;
    }
};

// Defined here because the unique_ptr can delete Parts only where that type is complete.
TextFont::~TextFont() = default;

std::shared_ptr<const TextFont> TextFont::Make(const LogFont& description) {
    const std::shared_ptr<TextFont> font(new TextFont);
    font->m_description = description;
    auto parts = std::make_unique<Parts>();
    parts->description = description;
    const auto faces = FindFaces(description);
    if (!faces.empty()) {
        const FontFace& face = *faces.front();
        const TextMetrics& units = face.Metrics();
        // A positive height is divided by the cell of the first face: 24 with 1000 units per em
        // and a cell of 1200 gives an em of 20, the same as height -20.
        parts->em = description.height > 0   ? description.height * face.UnitsPerEm() / units.height
                    : description.height < 0 ? -double(description.height)
                                             : 16;
        const double scale = parts->em / face.UnitsPerEm();
        TextMetrics& metrics = font->m_metrics;
        metrics = units;
        metrics.height = units.height * scale;
        metrics.ascent = units.ascent * scale;
        metrics.descent = units.descent * scale;
        metrics.internalLeading = units.internalLeading * scale;
        metrics.charSet = description.charSet;
        // The width sets a horizontal stretch from its magnitude alone: 6 against a natural
        // average of 10 gives 0.6. Heights are left as they are.
        if (description.width != 0 && units.averageWidth > 0)
            parts->widthFactor = std::abs(double(description.width)) / (units.averageWidth * scale);
        metrics.averageWidth = units.averageWidth * scale * parts->widthFactor;
        metrics.maxWidth = units.maxWidth * scale * parts->widthFactor;
        // Each face gets its own scale from the common em, so faces with 1000 and 2048 units per
        // em come out at one size.
        for (const auto& found : faces) parts->sources.push_back(parts->MakeSource(found));
    }
    font->m_parts = std::move(parts);
    return font;
}

double TextFont::Width(std::u16string_view text, double extra) const {
    return m_parts->Walk(text, extra, [](const Parts::Shape&, double) {});
}

double TextFont::CharWidth(char32_t character) const {
    return character < 0x20 ? 0 : m_parts->Find(character).Advance(m_parts->widthFactor);
}

bool TextFont::HasCharacter(char32_t character) const {
    // Asks the sources alone; a character reached through kSymbols or FindFaceWith doesn't count.
    return std::ranges::any_of(m_parts->sources,
                               [&](const Parts::Source& source) { return source.face->IndexOf(character) != 0; });
}

std::vector<PathPoint> TextFont::Outline(std::u16string_view text, double extra) const {
    const double angle = m_description.escapement * std::numbers::pi / 1800, c = std::cos(angle), s = std::sin(angle);
    std::vector<PathPoint> path;
    // Turns a point about the start of the baseline and flips y. With escapement 900, a point 10
    // along the line lands at (0, -10), which is straight up.
    const auto add = [&](double along, double up, uint8_t type) {
        path.push_back({along * c - up * s, -along * s - up * c, type});
    };
    const double width = m_parts->Walk(text, extra, [&](const Parts::Shape& shape, double start) {
        const double scale = shape.source.scale, slant = shape.source.slant ? kSlant : 0;
        // The slant grows with the height above the baseline, so points on it stay put: 1000 units
        // up moves 210 to the right.
        for (const PathPoint& point : shape.glyph->outline)
            add(start + (point.x + point.y * slant) * scale * m_parts->widthFactor, point.y * scale, point.type);
    });
    const auto bar = [&](double middle, double thickness) {
        const double low = middle - thickness / 2, high = middle + thickness / 2;
        add(0, low, kPathMove);
        add(0, high, kPathLine);
        add(width, high, kPathLine);
        add(width, low, kPathLine | kPathClose);
    };
    // The bars span the whole line, trailing extra included, and take their measures from the
    // first source even if other faces supplied the letters.
    if (width > 0 && !m_parts->sources.empty()) {
        const auto& first = m_parts->sources.front();
        const double thickness = first.face->UnderlineThickness() * first.scale;
        if (m_description.underline) bar(first.face->UnderlinePosition() * first.scale, thickness);
        if (m_description.strikeOut) bar(m_parts->em * 0.26, thickness);
    }
    return path;
}
