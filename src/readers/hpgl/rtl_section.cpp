#include "readers/hpgl/rtl_section.h"

std::optional<uint32_t> PatternColour(const RtlRasterState&, int) { return {}; }

void RunRtlSection(HpglContext&, std::string_view data, size_t& position, int) {
    // Rasters aren't drawn yet: on to the end of the section.
    position = std::min(data.find("\x1b%", position), data.size());
}
