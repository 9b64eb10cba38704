#pragma once

#include <array>
#include <string_view>

#include "drawing/plot.h"

/// A font as SD and AD describe it, by the number of the value.
struct HpglFontDefinition {
    enum Kind { SymbolSet = 1, Spacing, Pitch, Height, Posture, StrokeWeight, Typeface };
    static constexpr int kDownloaded = 531;  // the symbol set of characters that the drawing brings

    std::array<double, 8> values{0, 0, 0, 9, 11.5, 0, 0, 48};
    double operator[](Kind kind) const { return values[kind]; }
    int SymbolSetNumber() const { return static_cast<int>(values[SymbolSet]); }
    bool IsDownloaded() const { return SymbolSetNumber() == kDownloaded; }
};

/// Character set, weight, posture, pitch and face; sizes and angles are left at 0.
PlotFont MakeLabelFont(const HpglFontDefinition& definition);
/// The character set of the display list for a plotter's symbol set.
uint8_t SymbolSetToCharset(int symbolSet);
/// A text's bytes in the code page of that character set. Texts whose symbol set was never named (0) hold Windows
/// characters already.
std::string LabelCharacters(int symbolSet, std::string_view text);
std::string_view PclTypefaceName(int typeface);

/// The size of a text in plot units. The height is that of all lines, the width that of the last one.
struct LabelExtent {
    double width = 0, height = 0;
    double descent = 0;            // below the baseline
    int lines = 0;
};
LabelExtent MeasureLabelText(const PlotFont& font, std::string_view text, double characterExtra);
LabelExtent MeasureLabelTextWide(const PlotFont& font, std::u16string_view text, double characterExtra);
