#include <algorithm>
#include <cmath>

#include "drawing/units.h"
#include "platform/rounding.h"
#include "readers/hpgl/label_fonts.h"
#include "readers/hpgl/pcl_section.h"

// Fonts of PCL text: chosen by their characteristics, or brought by the file.

namespace {

/// Reads downloaded fonts: highest byte first, 0 after the end.
class FontData {
public:
    explicit FontData(std::string_view data) : m_data(data) {}
    bool Has(size_t at, size_t count) const { return at <= m_data.size() && count <= m_data.size() - at; }
    uint8_t U8(size_t at) const { return Has(at, 1) ? static_cast<uint8_t>(m_data[at]) : uint8_t{0}; }
    int U16(size_t at) const { return U8(at) << 8 | U8(at + 1); }
    int I16(size_t at) const { return static_cast<int16_t>(U16(at)); }
    std::string_view Text(size_t at, size_t count) const {
        const std::string_view text = Has(at, 0) ? m_data.substr(at, count) : std::string_view{};
        return text.substr(0, text.find('\0'));
    }

private:
    std::string_view m_data;
};

void ReadFontHeader(PclSection& section, const FontData& data) {
    constexpr size_t kName = 48, kNameLength = 16, kScale = 64;
    const int format = data.U8(2);
    if ((format != 0 && format != 16 && format != 20) || !data.Has(kName, kNameLength)) return;
    _tagDownloadFont font{section.downloadFont, std::string(data.Text(kName, kNameLength)),
                          format == 0 ? 300 : data.U16(kScale)};
    font.name.erase(font.name.find_last_not_of(' ') + 1);
    std::erase_if(section.state.fonts,
                  [&](const _tagDownloadFont& known) { return known.identifier == font.identifier; });
    section.state.fonts.push_back(std::move(font));
}

bool ReadBitmap(const FontData& data, _tagDownloadCharacter& character) {
    constexpr size_t kBits = 16;
    constexpr int kUncompressed = 1;
    character.left = data.I16(6), character.top = data.I16(8);
    character.width = data.U16(10), character.height = data.U16(12);
    character.advance = data.I16(14);
    if (!data.Has(0, kBits)) return false;
    const size_t width = static_cast<size_t>(character.width), height = static_cast<size_t>(character.height);
    const size_t rowBytes = (width + 7) / 8, stride = (width + 31) / 32 * 4;
    const bool readable = data.U8(3) == kUncompressed;
    if (!data.Has(kBits, readable ? rowBytes * height : height)) return false;
    if (!readable) return true;  // a blank: whoever draws it finds no bits
    character.bits.resize(stride * height);
    for (size_t y = 0; y < height; ++y) {
        const size_t row = (height - 1 - y) * stride;
        for (size_t x = 0; x < rowBytes; ++x) character.bits[row + x] = data.U8(kBits + y * rowBytes + x);
    }
    return true;
}

/// A simple glyph of a TrueType font.
bool ReadOutline(const FontData& data, _tagDownloadCharacter& character) {
    enum : uint8_t { kOnCurve = 1, kShortX = 2, kShortY = 4, kRepeat = 8, kSameX = 16, kSameY = 32 };
    size_t at = 2 + size_t{data.U8(2)} + 4;
    const int contours = data.I16(at);
    at += 10;
    if (contours < 1 || !data.Has(at, static_cast<size_t>(contours) * 2 + 2)) return false;
    std::vector<size_t> ends;
    for (int i = 0; i < contours; ++i, at += 2) ends.push_back(static_cast<size_t>(data.U16(at)) + 1);
    if (!std::ranges::is_sorted(ends)) return false;
    at += 2 + static_cast<size_t>(data.U16(at));

    std::vector<uint8_t> flags;
    while (flags.size() < ends.back()) {
        if (!data.Has(at, 1)) return false;
        const uint8_t flag = data.U8(at++);
        const size_t count = flag & kRepeat ? size_t{data.U8(at++)} + 1 : 1;
        flags.insert(flags.end(), std::min(count, ends.back() - flags.size()), flag);
    }
    std::vector<_tagDownloadCharacter::Point> points(flags.size());
    const auto readAxis = [&](uint8_t isShort, uint8_t same, int _tagDownloadCharacter::Point::*axis) {
        int position = 0;
        for (size_t i = 0; i < flags.size(); ++i) {
            if (flags[i] & isShort) position += flags[i] & same ? data.U8(at) : -data.U8(at), ++at;
            else if (!(flags[i] & same)) position += data.I16(at), at += 2;
            points[i].*axis = position;
        }
    };
    readAxis(kShortX, kSameX, &_tagDownloadCharacter::Point::x);
    readAxis(kShortY, kSameY, &_tagDownloadCharacter::Point::y);
    if (!data.Has(at, 0)) return false;
    for (size_t i = 0; i < points.size(); ++i) points[i].onCurve = flags[i] & kOnCurve;
    for (size_t start = 0; const size_t end : ends) {
        character.contours.emplace_back(points.begin() + static_cast<ptrdiff_t>(start),
                                        points.begin() + static_cast<ptrdiff_t>(end));
        start = end;
    }
    return true;
}

void ReadCharacter(PclSection& section, const FontData& data) {
    _tagDownloadCharacter character;
    character.font = section.downloadFont;
    character.code = section.downloadCode;
    character.format = static_cast<_tagDownloadCharacter::Format>(data.U8(0));
    if (character.format == _tagDownloadCharacter::Bitmap ? !ReadBitmap(data, character)
        : character.format != _tagDownloadCharacter::Outline || !ReadOutline(data, character))
        return;
    std::erase_if(section.state.characters, [&](const _tagDownloadCharacter& known) {
        return known.font == character.font && known.code == character.code;
    });
    section.state.characters.push_back(std::move(character));
}

void Download(PclSection& section, std::string_view data, char bracket) {
    const auto expected = section.download;
    if (bracket == ')' && expected == PclSection::Download::Font) ReadFontHeader(section, FontData(data));
    if (bracket == '(' && expected == PclSection::Download::Character) ReadCharacter(section, FontData(data));
    if (bracket == ')') section.download = PclSection::Download::None;
}

void SetFaceName(PlotFont& font, std::string_view name) {
    std::ranges::fill(font.faceName, '\0');
    name.copy(font.faceName, sizeof font.faceName - 1);
}

/// False for a letter that doesn't belong here.
bool SetSymbolSet(PclSection& section, const PclValue& value) {
    RtlRasterState& state = section.state;
    switch (value.letter) {
        case '@': case 'b': case 'n': case 'w': case 'y': return true;
        case 'f': state.font.charSet = 0; return true;
        case 'u':
            state.symbolSet = std::clamp(value.whole, 0, 1023) * 32 + 21;
            state.font.charSet = SymbolSetToCharset(state.symbolSet);
            return true;
        case 'x': {
            const auto font = std::ranges::find(state.fonts, value.whole, &_tagDownloadFont::identifier);
            if (font != state.fonts.end()) SetFaceName(state.font, font->name);
            return true;
        }
        default: state.font.charSet = 1; return false;
    }
}

bool SetCharacteristic(PclSection& section, const PclValue& value, char bracket) {
    PlotFont& font = section.state.font;
    const int whole = RoundToInt(value.number);
    switch (value.letter) {
        case 'b': {
            const int weight = std::clamp(whole, -7, 7);
            font.weight = RoundToInt(weight < 0 ? (weight + 7) * 500 / 7.0 : weight * 400 / 7.0 + 500);
            return true;
        }
        case 's': case 'q': font.italic = whole & 1; return true;
        case 't': SetFaceName(font, PclTypefaceName(whole)); return true;
        case 'v':
            font.height = std::clamp(RoundToInt(value.number / 72 * kPlotUnitsPerInch), 0, 1 << 20), font.width = 0;
            return true;
        case 'h': case 'p': case 'u': return true;
        case 'w': Download(section, section.Take(value.whole), bracket); return true;
        default: return false;
    }
}

}  // namespace

void PclParseFont(PclSection& section) {
    const char bracket = section.data[section.at - 1];
    const bool characteristics = !section.AtEnd() && section.data[section.at] == 's';
    section.at += characteristics;
    while (const auto value = section.ReadValue()) {
        if (characteristics ? SetCharacteristic(section, *value, bracket) : SetSymbolSet(section, *value)) continue;
        section.at = value->start;
        return;
    }
}
