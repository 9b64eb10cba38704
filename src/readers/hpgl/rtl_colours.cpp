/*
 * Turns three colour commands into the state that later rasters are decoded with: the coding of
 * the pixels, the palette, and the values for white and black. SetSimpleColor and
 * ConfigureImageData may install one of the fixed palettes, while ConfigureRasterData describes
 * inks and leaves the palette alone. Each command replaces the coding of the one before, so the
 * last accepted one counts.
 */
#include "readers/hpgl/rtl_colours.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr RasterColour kWhite{255, 255, 255}, kBlack{}, kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255},
    kYellow{255, 255, 0}, kMagenta{255, 0, 255}, kCyan{0, 255, 255};

struct SimplePalette {
    int planes;
    std::vector<RasterColour> colours;
};

const SimplePalette& FindPalette(int planes) {
    // The bits of an index are the planes, lowest first. With 3, index 5 is red and blue, thus
    // magenta; with -3, index 3 is cyan and magenta, thus blue. With -4 the lowest bit is black,
    // so each odd index is black. The entry 0 matches any number and has to stay last, so that the
    // search always finds something.
    static const SimplePalette palettes[] = {
        {1, {kWhite, kBlack}},
        {3, {kBlack, kRed, kGreen, kYellow, kBlue, kMagenta, kCyan, kWhite}},
        {-3, {kWhite, kCyan, kMagenta, kBlue, kYellow, kGreen, kRed, kBlack}},
        {-4,
         {kWhite, kBlack, kCyan, kBlack, kMagenta, kBlack, kBlue, kBlack, kYellow, kBlack, kGreen, kBlack, kRed, kBlack,
          kBlack, kBlack}},
        {0, {}},
    };
    return *std::ranges::find_if(palettes,
                                 [planes](const SimplePalette& p) { return p.planes == planes || p.planes == 0; });
}

void InstallPalette(RtlRasterState& state, int planes) {
    const SimplePalette& found = FindPalette(planes);
    // Numbers without a palette of their own keep the one in force.
    if (found.colours.empty()) return;
    state.colours.palette = found.colours;
    for (size_t i = 0; i < found.colours.size(); ++i) state.colours.given.set(i);
    state.paletteInstalled = true;
}

uint8_t Byte(std::string_view data, size_t i) { return static_cast<uint8_t>(data[i]); }
// High byte first: 1 and 44 give 300. Without the cast in Byte, a char above 127 could become
// negative and spoil the sum. Callers check the length.
uint16_t Word(std::string_view data, size_t i) { return static_cast<uint16_t>(Byte(data, i) << 8 | Byte(data, i + 1)); }

/// The inks by their resolutions: the coarsest one makes the pixels.
void ScaleInks(RasterFormat& format) {
    int32_t across = 0, down = 0;
    for (const _tagComponentData& c : format.components) {
        // One ink without a resolution leaves all of them unscaled, as nothing has been written
        // yet.
        if (c.horizontalResolution < 1 || c.verticalResolution < 1) return;
        across = across ? std::min(across, c.horizontalResolution) : c.horizontalResolution;
        down = down ? std::min(down, c.verticalResolution) : c.verticalResolution;
    }
    constexpr int32_t kFinest = 8;
    for (_tagComponentData& c : format.components) {
        // Inks of 600 and 300 dots per inch make pixels of 300, with 2 dots across for the first
        // and 1 for the second. The division rounds down, and 8 is the most.
        c.dotsAcross = std::min(c.horizontalResolution / across, kFinest);
        c.dotsDown = std::min(c.verticalResolution / down, kFinest);
    }
    // Pixels that aren't square keep the page's resolution.
    if (across == down) format.resolution = across;
}

/// The older form: black, cyan, magenta and yellow with 6 bytes each, always in planes.
void ReadInks(RasterFormat& format, std::string_view data) {
    constexpr int32_t kInks[] = {0, 1, 2, 3, 52, 53};
    // Three inks have no black and start at cyan; any other count starts at black. Beyond the
    // sixth, the last entry of the table repeats.
    const size_t count = Byte(data, 1), first = count == 3 ? 1 : 0;
    for (size_t i = 0; i < count; ++i) {
        const size_t at = 2 + 6 * i;
        format.components.push_back({.horizontalResolution = Word(data, at),
                                     .verticalResolution = Word(data, at + 2),
                                     .levels = Word(data, at + 4),
                                     .planeMode = 1,
                                     .ink = kInks[std::min<size_t>(first + i, 5)],
                                     .lowestFirst = true});
    }
    ScaleInks(format);
}

}  // namespace

void SetSimpleColor(RtlRasterState& state, int planes) {
    InstallPalette(state, planes);
    state.colours.format.components.clear();
    state.colours.format.encoding = kIndexedByPlane;
    // The inner clamp comes first because abs can't represent the smallest int; the outer one
    // makes 0 a single bit.
    state.colours.format.bitsPerIndex = std::clamp(std::abs(std::clamp(planes, -8, 8)), 1, 8);
}

void ConfigureImageData(RtlRasterState& state, std::string_view data) {
    // Other lengths change nothing. With 18 bytes, three words for white start at 6 and three for
    // black at 12.
    if (data.size() != 6 && data.size() < 18) return;
    RasterFormat& format = state.colours.format;
    format = {};
    format.encoding = std::min<int>(Byte(data, 1), kDirectByPixel);
    format.bitsPerIndex = Byte(data, 2);
    for (size_t i = 0; i < 3; ++i) {
        format.primaryBits[i] = std::min<uint8_t>(Byte(data, 3 + i), 8);
        // Without the longer form white is the largest value of the bits: 31 for 5 bits, 255 for
        // 8.
        state.colours.white[i] = static_cast<uint16_t>((1 << format.primaryBits[i]) - 1);
        state.colours.black[i] = 0;
        if (data.size() < 18) continue;
        state.colours.white[i] = Word(data, 6 + 2 * i);
        state.colours.black[i] = Word(data, 12 + 2 * i);
    }
    // One bit per primary in planes is the same as an index of three bits. Rewritten before the
    // palette is chosen, so that it gets one too.
    if (format.encoding == kDirectByPlane && format.primaryBits == std::array<uint8_t, 3>{1, 1, 1}) {
        format.encoding = kIndexedByPlane;
        format.bitsPerIndex = 3;
    }
    if (format.bitsPerIndex == 1) InstallPalette(state, 1);
    else if (format.encoding <= kIndexedByPixel && format.bitsPerIndex == 3)
        InstallPalette(state, data[0] == 1 ? -3 : 3);
    // Comes after the choice of a palette, so a size taken from the primaries installs none.
    if (format.bitsPerIndex == 0) format.bitsPerIndex = std::ranges::max(format.primaryBits);
    format.bitsPerIndex = std::clamp(format.bitsPerIndex, 1, 8);
}

bool ConfigureRasterData(RtlRasterState& state, std::string_view data, bool mergesInks) {
    // The length must fit the count exactly, as 26 bytes for 4 inks; ReadInks relies on it.
    const bool olderForm = data.size() >= 8 && Byte(data, 0) == 2 && data.size() == 2 + size_t{6} * Byte(data, 1);
    // The newer form needs its 4 leading bytes and at least one entry of 8.
    if (data.size() <= 11 && !olderForm) return false;
    const bool inPlanes = olderForm || data[2] != 0;
    RasterFormat& format = state.colours.format;
    format = {};
    int planes = 0;
    if (olderForm) {
        ReadInks(format, data);
        for (const _tagComponentData& component : format.components) planes += component.Planes();
    }
    // Stops at the end of the data even when the count promises more entries.
    for (size_t i = 0, at = 4; !olderForm && i < Byte(data, 1) && at + 8 <= data.size(); ++i, at += 8) {
        const _tagComponentData component{Word(data, at), Word(data, at + 2), Word(data, at + 4), Byte(data, at + 6),
                                          Byte(data, at + 7)};
        planes += component.Planes();
        // Without merging, the planes are only counted and together form an index.
        if (inPlanes && mergesInks) format.components.push_back(component);
    }
    format.encoding = inPlanes ? kIndexedByPlane : kIndexedByPixel;
    format.bitsPerIndex = inPlanes ? std::max(planes, 1) : 1;
    state.colours.white = {255, 255, 255};
    return true;
}
