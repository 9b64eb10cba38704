#include <algorithm>

#include "readers/hpgl/rtl_colours.h"
#include "readers/hpgl/pcl_section.h"

namespace {

template <size_t Primary, uint8_t RasterColour::*Field>
bool SetComponent(PclSection& section, const PclValue& value) {
    const int white = section.state.colours.white[Primary], black = section.state.colours.black[Primary];
    const int limited = std::clamp(value.whole, std::min(white, black), std::max(white, black));
    section.component.*Field =
        white == black ? uint8_t{0} : static_cast<uint8_t>((limited - black) * 255 / (white - black));
    return true;
}

bool AssignColorIndex(PclSection& section, const PclValue& value) {
    RtlColours& colours = section.state.colours;
    const int bits = std::clamp(colours.format.bitsPerIndex, 1, 8);
    if (value.whole < 0 || value.whole >= 1 << bits) return true;
    const auto index = static_cast<size_t>(value.whole);
    if (colours.palette.size() <= index) colours.palette.resize(index + 1, {255, 255, 255});
    colours.palette[index] = section.component;
    colours.given.set(index);
    section.component = {};  // the next colour names only what isn't 0
    return true;
}

bool SetForegroundColor(PclSection& section, const PclValue& value) {
    const auto& palette = section.state.colours.palette;
    if (!palette.empty())
        section.foreground = palette[static_cast<size_t>(std::abs(int64_t{value.whole})) % palette.size()];
    return true;
}

bool SelectPatternType(PclSection& section, const PclValue& value) {
    if (value.whole < 0 || value.whole > 4) return true;
    section.patternColour = {};
    if (value.whole == 4)
        if (const auto colour = PatternColour(section.state, section.state.patternIdentifier))
            section.patternColour = ColourOfWord(*colour);
    return true;
}

bool PushOrPopPalette(PclSection& section, const PclValue& value) {
    RtlRasterState& state = section.state;
    constexpr size_t kDeepest = 1000;
    if (value.whole == 0 && state.savedColours.size() < kDeepest) state.savedColours.push_back(state.colours);
    if (value.whole != 1 || state.savedColours.empty()) return true;
    state.colours = std::move(state.savedColours.back());
    state.savedColours.pop_back();
    return true;
}

/// The one with the current number.
void DeletePattern(RtlRasterState& state) {
    std::erase_if(state.patterns, [&](const _tagPattern& p) { return p.identifier == state.patternIdentifier; });
}

bool DownloadPattern(PclSection& section, const PclValue& value) {
    if (!value.last) return false;
    const std::string_view data = section.Take(value.whole);
    const auto byte = [data](size_t i) { return static_cast<uint8_t>(data[i]); };
    if (data.size() < 8) return true;
    const size_t header = byte(0) >= 20 ? 12 : 8;
    const size_t bits = byte(2) == 1 ? 1 : 8;
    const size_t height = size_t{byte(4)} << 8 | byte(5), width = size_t{byte(6)} << 8 | byte(7);
    const size_t stride = (bits * width + 15) / 16 * 2;
    if (width == 0 || height == 0 || data.size() < header + stride * height) return true;

    const auto& palette = section.state.colours.palette;
    uint64_t red = 0, green = 0, blue = 0;
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x) {
            const size_t row = header + y * stride;
            RasterColour colour{255, 255, 255};
            if (bits == 1 && (byte(row + x / 8) >> (7 - x % 8) & 1)) colour = {};
            if (bits == 8 && !palette.empty()) colour = palette[byte(row + x) % palette.size()];
            red += colour.red, green += colour.green, blue += colour.blue;
        }
    const uint64_t pixels = width * height;
    const auto average = [pixels](uint64_t sum) { return static_cast<uint8_t>((sum + pixels / 2) / pixels); };
    // Later definitions of a number hold, and the older ones are of no use any more.
    DeletePattern(section.state);
    section.state.patterns.push_back({section.state.patternIdentifier, {average(red), average(green), average(blue)}});
    return true;
}

bool ControlPatterns(PclSection& section, const PclValue& value) {
    if (value.whole == 0 || value.whole == 1) section.state.patterns.clear();
    if (value.whole == 2) DeletePattern(section.state);
    return true;
}

constexpr PclCommand kCommands[] = {
    {"*v", 'a', PclCommand::Always, SetComponent<0, &RasterColour::red>},
    {"*v", 'b', PclCommand::Always, SetComponent<1, &RasterColour::green>},
    {"*v", 'c', PclCommand::Always, SetComponent<2, &RasterColour::blue>},
    {"*v", 'i', PclCommand::UnlessLocked, AssignColorIndex},
    {"*v", 'n', PclCommand::UnlessLocked,
     [](PclSection& s, const PclValue& v) { return s.raster.opaque = v.whole == 1, true; }},
    // Whether patterns are transparent: they are drawn in their average colours, which have no holes.
    {"*v", 'o', PclCommand::UnlessLocked, [](PclSection&, const PclValue&) { return true; }},
    {"*v", 's', PclCommand::UnlessLocked, SetForegroundColor},
    {"*v", 't', PclCommand::UnlessLocked, SelectPatternType},
    {"*p", 'p', PclCommand::UnlessLocked, PushOrPopPalette},
    {"*p", 'r', PclCommand::Always, [](PclSection&, const PclValue&) { return true; }},  // where patterns start
    {"*c", 'g', PclCommand::Always,
     [](PclSection& s, const PclValue& v) { return s.state.patternIdentifier = std::clamp(v.whole, 0, 32767), true; }},
    {"*c", 'q', PclCommand::Always, ControlPatterns},
    {"*c", 'w', PclCommand::Always, DownloadPattern},
};

}  // namespace

std::span<const PclCommand> PclColourCommands() { return kCommands; }

std::optional<uint32_t> PatternColour(const RtlRasterState& state, int identifier) {
    for (const _tagPattern& pattern : state.patterns)
        if (pattern.identifier == identifier) return ColourWord(pattern.average);
    return {};
}
