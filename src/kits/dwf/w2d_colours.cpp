/*
 * Computes 256-entry colour maps from short rules and joins them with fixed text into the two
 * strings that decoding starts from. HueMap and CubeMap fill the maps, MapBytes lays one out as
 * bytes, and DigitGroups supplies a long run of digits. The dictionary holds the newer map and the
 * history is built from the dictionary, so a change in that map reaches both strings. Compressed
 * data names earlier bytes by distance, so lengths and order must stay exact.
 */
#include "kits/dwf/w2d_colours.h"

#include <cstring>
#include <initializer_list>

namespace {

using ColourMap = std::array<W2dRgba, 256>;

constexpr W2dRgba Colour(uint32_t rgb) {
    return {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb), 255};
}

/// 24 hues in five levels, each also half way to grey, between ten first and six last colours.
ColourMap HueMap(std::initializer_list<uint32_t> first, const int (&levels)[5], std::initializer_list<uint32_t> last) {
    // The published maps round these up.
    struct Rounding { int level, components[2]; };
    // Cutting off the fraction gives one too few here: 165 * 3 / 4 is 123 and becomes 124; its
    // grey, (123 + 165) / 2 = 144 from the uncorrected 123, becomes 145.
    constexpr Rounding kRoundings[] = {{165, {123, 144}}, {149, {111, 130}}, {114, {85, 99}}};
    // Ten first colours, 24 * 5 * 2 hues and six last ones make 256; the iterator isn't checked,
    // so the lists must keep these lengths.
    ColourMap map;
    auto next = map.begin();
    for (const uint32_t colour : first) *next++ = Colour(colour);
    for (int hue = 0; hue < 24; ++hue) {
        const int f = hue % 4;
        // In each row one component moves by quarters while the others rest at full or none. Hue 5
        // at level 255 takes row 1 with f = 1: {3, 4, 0} gives 191, 255, 0, and its grey is 223,
        // 255, 127.
        const int quarters[6][3] = {{4, f, 0}, {4 - f, 4, 0}, {0, 4, f}, {0, 4 - f, 4}, {f, 0, 4}, {4, 0, 4 - f}};
        for (const int level : levels) {
            const auto put = [&](auto component) {
                uint8_t parts[3];
                for (int i = 0; i < 3; ++i) {
                    int part = component(level * quarters[hue / 4][i] / 4);
                    for (const Rounding& rounding : kRoundings)
                        if (rounding.level == level &&
                            (part == rounding.components[0] || part == rounding.components[1]))
                            ++part;
                    parts[i] = static_cast<uint8_t>(part);
                }
                *next++ = {parts[0], parts[1], parts[2], 255};
            };
            put([](int pure) { return pure; });
            put([level](int pure) { return (pure + level) / 2; });
        }
    }
    for (const uint32_t colour : last) *next++ = Colour(colour);
    return map;
}

ColourMap CubeMap() {
    ColourMap map;
    auto next = map.begin();
    for (const uint32_t colour :
         {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080, 0xC0C0C0, 0xC0DCC0, 0xA6CAF0})
        *next++ = Colour(colour);
    // Counts in base 6 with blue fastest: 37 has the digits 1, 0, 1 and gives 0x330033. No
    // component carries into the next, as 5 * 0x33 is 0xFF.
    for (uint32_t i = 0; i < 216; ++i) *next++ = Colour((i / 36 << 16 | i / 6 % 6 << 8 | i % 6) * 0x33);
    for (const uint32_t grey : {0x00, 0x0D, 0x1A, 0x28, 0x35, 0x43, 0x50, 0x5D, 0x6B, 0x78,
                                0x86, 0x93, 0xA1, 0xAE, 0xBB, 0xC9, 0xD6, 0xE4, 0xF1, 0xFF})
        *next++ = Colour(grey * 0x010101);
    for (const uint32_t colour :
         {0xFFFBF0, 0xA0A0A4, 0x808080, 0xFF0000, 0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF})
        *next++ = Colour(colour);
    return map;
}

// Four bytes a colour, blue first, so 1024 for a map.
std::string MapBytes(const ColourMap& map) {
    std::string bytes;
    for (const W2dRgba& c : map)
        for (const uint8_t part : {c.blue, c.green, c.red, uint8_t{255}}) bytes += static_cast<char>(part);
    return bytes;
}

/// All groups of four digits, each once, in the smallest order: Lyndon words of 1, 2 and 4 digits in a row.
std::string DigitGroups() {
    // Each step repeats the word to four digits, drops trailing nines and raises the last digit.
    // "0009" becomes "001", which is passed over as 3 doesn't divide 4, then "0011". After "9"
    // nothing is left and the loop ends.
    std::string digits, word = "0";
    while (!word.empty()) {
        if (4 % word.size() == 0) digits += word;
        const std::string repeated = word + word + word + word;
        word = repeated.substr(0, 4);
        while (!word.empty() && word.back() == '9') word.pop_back();
        if (!word.empty()) ++word.back();
    }
    // The 10000 digits form a ring; three zeros repeat its start so that groups across the seam,
    // such as 9000, appear too.
    return digits + "000";
}

}  // namespace

const std::array<W2dRgba, 256>& DefaultW2dColours(int version) {
    static const ColourMap newer = CubeMap();
    static const ColourMap older =
        HueMap({0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0x000000, 0x808080, 0xDCDCDC},
               {255, 221, 184, 149, 114}, {0x545454, 0x767676, 0x989898, 0xBABABA, 0xDCDCDC, 0xFFFFFF});
    return version < 38 ? older : newer;
}

const std::string& W2dZlibDictionary() {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes; a plain literal would end at the first one.
    static const std::string dictionary =
        "(DashPattern (LineStyle (Copyright (Keywords (Viewport (CodePage \x7B\x04\x04\0\0\x01\0\0"s +
        MapBytes(DefaultW2dColours(600)) +
        "(NamedView (Author (Background (Bezier (Bounds (Clip (Color (ColorMap (Comment (Created (Creator (Description (DrawingInfo "
        ")(Embed 'image/vnd.dwg;' 'AutoCAD-r13' 'unknown.dwg' '')(View (Gouraud (Image (Layer (LineCap (LineJoin (LinePattern "
        "(LineWeight (Modified (Projection (Scale (SourceCreated (SourceFilename (SourceModified (Text (URL "
        "'http://www.com')'ftp://ftp." +
        DigitGroups() + "\x7B\x04\x04\0\0\x01\0\0\xFF"s;
    return dictionary;
}

const std::string& W2dLzHistory() {
    // The dictionary's final 0xFF is left off before the two hue maps follow.
    static const std::string history =
        W2dZlibDictionary().substr(0, W2dZlibDictionary().size() - 1) +
        MapBytes(
            HueMap({0xFFFFFF, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0x000000, 0x808080, 0xC0C0C0},
                   {255, 165, 127, 76, 38}, {0x000000, 0x2D2D2D, 0x5B5B5B, 0x898989, 0xB7B7B7, 0xB3B3B3})) +
        MapBytes(
            HueMap({0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0},
                   {255, 204, 153, 127, 76}, {0x333333, 0x5B5B5B, 0x848484, 0xADADAD, 0xD6D6D6, 0xFFFFFF}));
    return history;
}
