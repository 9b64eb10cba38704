#pragma once

#include <map>
#include <memory>
#include <string>
#include <tuple>

#include "drawing/plot.h"
#include "kits/dwf/w2d_objects.h"

/// Measures texts in the fonts of a drawing. Every face is opened once, at one size; all others follow from it.
class FontShelf {
public:
    explicit FontShelf(const _tagPlotPage& page) : m_page(page) {}

    /// The size of a text that is as tall as its em square; everything is in ems.
    struct Measure {
        std::u16string face;  // the font's own, or Arial when that lacks most of the characters
        double width = 0;     // of the whole text
        double averageWidth = 0, ascent = 0, descent = 0;
        double Cell() const { return ascent + descent; }
    };
    Measure Of(const W2dFont& font, const std::u16string& text);
    /// The page has got another font.
    void Renew() { m_fonts.clear(); }

private:
    const TextFont& Open(const std::u16string& face, uint8_t style, uint8_t kind);
    const _tagPlotPage& m_page;
    std::map<std::tuple<std::u16string, uint8_t, uint8_t>, std::shared_ptr<const TextFont>> m_fonts;
};
