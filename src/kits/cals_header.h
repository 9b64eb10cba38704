#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

/// Size of a one-bit raster file of the CALS family.
struct CalsSize {
    uint32_t width = 0, height = 0;  // pixels
    int dpi = 0;                     // 0: not told
};

/// What stands behind a key like "rpelcnt:" in a text header; empty without it.
std::string_view CalsValue(std::string_view head, std::string_view key);
/// The first number of a value, and the one behind its comma; never negative.
uint32_t CalsNumber(std::string_view value);
uint32_t CalsSecondNumber(std::string_view value);
/// How the picture is stored, as in TIFF: 1 upright.
uint32_t CalsOrientation(std::string_view head);

/// The binary header of tiled files.
std::optional<CalsSize> ReadTiledHeader(std::string_view head);
/// Any kind: text header, tiled file or "IIN1" directory. The directory may lie behind the bytes given: then nothing.
std::optional<CalsSize> ReadCalsSize(std::string_view head);
