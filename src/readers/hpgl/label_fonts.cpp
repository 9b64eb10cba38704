#include "readers/hpgl/label_fonts.h"

#include <algorithm>
#include <utility>

#include "platform/text.h"

namespace {

using Name = std::pair<int, std::string_view>;

constexpr Name kTypefaces[] = {
    {0, "Line Printer or Line Draw"}, {1, "Pica"}, {2, "Elite"}, {3, "Courier New"}, {4, "Helvetica"},
    {5, "Times New Roman"}, {6, "Letter Gothic"}, {7, "Script"}, {8, "Prestige"}, {9, "Caslon"}, {10, "Orator"},
    {11, "Presentation"}, {13, "Serifa"}, {14, "Futura"}, {15, "Palatino Linotype"}, {16, "ITC Souvenir"},
    {17, "Optima"}, {18, "ITC Garamond"}, {20, "Coronet"}, {21, "Broadway"}, {23, "Century Schoolbook"},
    {24, "University Roman"}, {27, "ITC Korinna"}, {28, "Naskh (generic Arabic typeface)"}, {29, "Cloister Black"},
    {30, "ITC Galliard"}, {31, "ITC Avant Garde Gothic"}, {32, "Brush"}, {33, "Blippo"}, {34, "Hobo"},
    {35, "Windsor"}, {38, "Peignot"}, {39, "Baskerville"}, {41, "Trade Gothic"}, {42, "Goudy Old Style"},
    {43, "ITC Zapf Chancery"}, {44, "Clarendon"}, {45, "ITC Zapf Dingbats"}, {46, "Cooper"}, {47, "ITC Bookman"},
    {48, "Stick (default"}, {49, "HP-GL drafting"}, {50, "HP-GL fixed arc"}, {51, "Gill Sans"}, {52, "Univers"},
    {53, "Bodoni"}, {54, "Rockwell"}, {55, "Melior"}, {56, "ITC Tiffany"}, {57, "ITC Clearface"}, {58, "Amelia"},
    {59, "Park Avenue"}, {60, "Handel Gothic"}, {61, "Dom Casual"}, {62, "ITC Benguiat"}, {63, "ITC Cheltenham"},
    {64, "Century Expanded"}, {65, "Franklin Gothic"}, {68, "Plantin"}, {69, "Trump Mediaeval"}, {70, "Futura Black"},
    {71, "ITC American Typewriter"}, {72, "Antique Olive"}, {73, "Uncial"}, {74, "ITC Bauhaus"},
    {75, "Century Oldstyle"}, {76, "ITC Eras"}, {77, "ITC Friz Quadrata"}, {78, "ITC Lubalin Graph"},
    {79, "Eurostile"}, {80, "MS Mincho"}, {81, "ITC Serif Gothic"}, {82, "Signet Roundhand"}, {83, "Souvenir Gothic"},
    {84, "Stymie"}, {87, "Bernhard Modern"}, {89, "Excelsior"}, {90, "Grand Ronde Script"}, {91, "Ondine"},
    {92, "P.T.Barnum"}, {93, "Kaufman"}, {94, "ITC Bolt Bold"}, {96, "Helv Monospaced"}, {97, "Revue"},
    {101, "Garamond (Stempel"}, {102, "Garth Graphic"}, {103, "ITC Ronda"}, {104, "OCR-A"}, {105, "ITC Century"},
    {106, "Englische Schreibschrift"}, {107, "Flash"}, {108, "Gothic Outline (URW"}, {109, "Stensil (ATF"},
    {110, "OCR-B"}, {111, "Akzidenz-Grotesk"}, {112, "TD Logos"}, {113, "Shannon"}, {114, "ITC Century"},
    {152, "Maru Gosikku"}, {153, "Gosikku (Kaku"}, {154, "Socho"}, {155, "Kyokasho"}, {156, "Kaisho"},
};

constexpr Name kPclTypefaces[] = {
    {0, "Line Printer"}, {4101, "CG Times"},      {4119, "CG Century Schoolbook"}, {4127, "ITC Avant Garde"},
    {4148, "Univers"},   {4168, "Antique Olive"}, {4362, "Albertus Extra Bold"},   {16602, "Arial"},
};

std::string_view FindName(std::span<const Name> names, int number, std::string_view otherwise) {
    const auto found = std::ranges::find(names, number, &Name::first);
    return found != names.end() ? found->second : otherwise;
}

/// Newer numbers have the maker's in front of the family's.
std::string_view TypefaceName(int typeface) {
    constexpr int kFamilies = 4096;
    const std::string_view name = FindName(kTypefaces, typeface, FindName(kPclTypefaces, typeface, ""));
    return !name.empty() ? name : FindName(kTypefaces, typeface % kFamilies, "Courier");
}

uint8_t TypefaceToFamily(int typeface) {
    switch (typeface) {
        case 5: case 24: return 16;  // roman
        case 7: case 90: return 64;  // script
        case 87: return 48;          // modern
        default: return 0;
    }
}

int StrokeWeightToFontWeight(int weight) {
    constexpr int kWeights[] = {100, 200, 200, 300, 300, 400, 400, 500, 600, 600, 700, 800, 800, 900, 900};
    return weight >= -7 && weight <= 7 ? kWeights[weight + 7] : 400;
}

}  // namespace

/// The character sets of stored fonts for the symbol sets that have one; 1 lets the code page decide.
uint8_t SymbolSetToCharset(int symbolSet) {
    switch (symbolSet) {
        case 21: return 0;      // ANSI US ASCII
        case 245: case 341: return 255;   // OEM-1, PC-8
        case 565: return 238;   // PC-852
        case 263: return 161;   // Greek-8
        case 276: return 162;   // Turkish-8
        case 8: case 264: return 177;   // Hebrew
        case 22: case 278: return 178;  // Arabic
        case 20: return 222;    // Thai-8
        case 595: return 2;     // special symbols
        default: return 1;
    }
}

PlotFont MakeLabelFont(const HpglFontDefinition& definition) {
    const auto whole = [&](HpglFontDefinition::Kind kind) { return static_cast<int>(definition[kind]); };
    const int typeface = whole(HpglFontDefinition::Typeface);
    PlotFont font;
    font.weight = StrokeWeightToFontWeight(whole(HpglFontDefinition::StrokeWeight));
    font.italic = definition[HpglFontDefinition::Posture] != 0;
    font.charSet = SymbolSetToCharset(whole(HpglFontDefinition::SymbolSet));
    const int pitch = definition[HpglFontDefinition::Spacing] == 0 ? 1 : 2;
    font.pitchAndFamily = static_cast<uint8_t>(pitch | TypefaceToFamily(typeface));
    TypefaceName(typeface).copy(font.faceName, sizeof font.faceName - 1);
    return font;
}

std::string LabelCharacters(int symbolSet, std::string_view text) {
    struct Recoding {
        int symbolSet, from, to;
    };
    constexpr Recoding kRecodings[] = {{277, 1051, 1252}, {405, 850, 1252}, {565, 852, 1250}};
    const auto found = std::ranges::find(kRecodings, symbolSet, &Recoding::symbolSet);
    std::string characters(text);
    if (found != std::end(kRecodings) && std::ranges::any_of(text, [](char c) { return c & 0x80; }))
        (void)EncodeText(DecodeText(text, found->from), found->to, characters);
    return characters;
}

std::string_view PclTypefaceName(int typeface) { return FindName(kPclTypefaces, typeface, "Times New Roman"); }

LabelExtent MeasureLabelText(const PlotFont& font, std::string_view text, double characterExtra) {
    return MeasureLabelTextWide(font, DecodeFontText(text, font.charSet), characterExtra);
}

LabelExtent MeasureLabelTextWide(const PlotFont& font, std::u16string_view text, double characterExtra) {
    LabelExtent extent;
    if (text.empty()) return extent;
    const auto measure = TextFont::Make(ToLogFont(font));
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
        extent.width = measure->Width(text.substr(start, end - start), characterExtra);
        extent.lines += end == text.size() || text[end] == u'\n';
        start = end + 1;
    }
    extent.height = extent.lines * measure->Metrics().height;
    extent.descent = measure->Metrics().descent;
    return extent;
}
