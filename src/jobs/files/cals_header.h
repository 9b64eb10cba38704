#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

/// Size of a one-bit raster file of the CALS family.
struct CalsSize {
    uint32_t width = 0, height = 0;  // pixels
    int dpi = 0;                     // 0: not told
};

/// The binary header of tiled files.
std::optional<CalsSize> ReadTiledHeader(std::string_view head);
/// Any kind: text header, tiled file or "IIN1" directory. The directory may lie behind the bytes given: then nothing.
std::optional<CalsSize> ReadCalsSize(std::string_view head);
