#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "readers/hpgl/geometry.h"

/// What rasters, rectangles and text of RTL and PCL keep from section to section of a file.
struct RtlRasterState {
    HpglPoint cursor;             // decipoints
    /// Colours 0x00BBGGRR. Sections of HP-GL/2 that change pen colours write them here.
    std::array<uint32_t, 256> palette{};
};

/// The average colour of the pattern with this number, when there is one.
std::optional<uint32_t> PatternColour(const RtlRasterState& state, int identifier);
