#pragma once

#include <string_view>

#include "readers/hpgl/rtl_state.h"

// What sets the coding and the palette of rasters.

/// As ESC*r[planes]U: 1 single plane, 3 red, green and blue, -3 cyan, magenta and yellow, -4 with black.
void SetSimpleColor(RtlRasterState& state, int planes);
/// The data of ESC*v[n]W; 6 or 18 bytes.
void ConfigureImageData(RtlRasterState& state, std::string_view data);
/// The data of ESC*g[n]W. Inks in planes of their own are merged: those of its older form always, of the newer one when
/// asked. False, and nothing changed, when it is too short.
bool ConfigureRasterData(RtlRasterState& state, std::string_view data, bool mergesInks);

inline uint32_t ColourWord(RasterColour c) { return uint32_t{c.blue} << 16 | uint32_t{c.green} << 8 | c.red; }
inline RasterColour ColourOfWord(uint32_t word) {
    return {static_cast<uint8_t>(word), static_cast<uint8_t>(word >> 8), static_cast<uint8_t>(word >> 16)};
}
