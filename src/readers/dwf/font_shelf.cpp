/*
 * Measures texts in ems, with the faces kept in a map under name, style and kind. Of asks Open for
 * the font's own face, changes to Arial if too many characters are missing, and divides the
 * metrics by the one size at which faces are opened.
 */
#include "readers/dwf/font_shelf.h"

#include <algorithm>

#include "platform/text.h"

namespace {
constexpr int kEm = 1000;
}

const TextFont& FontShelf::Open(const std::u16string& face, uint8_t style, uint8_t kind) {
    // A first request leaves an empty slot here, which is filled below. The map owns the font, so
    // the returned reference must not be used after Renew.
    auto& font = m_fonts[{face, style, kind}];
    if (!font) {
        LogFont description;
        description.height = -kEm;
        description.weight = style & W2dFont::Bold ? 700 : 400;
        description.italic = (style & W2dFont::Italic) != 0;
        description.pitchAndFamily = kind;  // chooses what is drawn in place of a face that isn't installed
        description.faceName = ToUtf8(face);
        description.own = m_page.OwnFonts(description.faceName);
        font = TextFont::Make(description);
    }
    return *font;
}

FontShelf::Measure FontShelf::Of(const W2dFont& font, const std::u16string& text) {
    const auto style = static_cast<uint8_t>(font.style & (W2dFont::Bold | W2dFont::Italic));
    const auto kind = static_cast<uint8_t>(font.pitch | font.family);
    const TextFont* face = &Open(font.name, style, kind);
    Measure measure{.face = font.name};
    const auto missing = std::ranges::count_if(text, [face](char16_t c) { return !face->HasCharacter(c); });
    // It takes more than half: 3 missing of 5 change the face, 2 of 4 don't, and an empty text
    // keeps its own.
    if (static_cast<size_t>(missing) > text.size() / 2) {
        measure.face = u"Arial";
        face = &Open(measure.face, style, kind);
    }
    const TextMetrics& metrics = face->Metrics();
    measure.width = face->Width(text) / kEm;
    measure.averageWidth = metrics.averageWidth / kEm;
    measure.ascent = metrics.ascent / kEm;
    measure.descent = metrics.descent / kEm;
    return measure;
}
