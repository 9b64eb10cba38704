#pragma once

#include <functional>
#include <memory>

#include "kits/colours.h"
#include "platform/gdi/bitmap.h"
#include "render/writers/color_print_options.h"

/// Gives the rows of a sheet their printed colours: the adjustments of its settings, then its colour management.
class RgbRows {
public:
    /// `notice` tells why there is no colour management though it is wanted.
    RgbRows(const _tagColorPrintSettings& settings, std::string& notice);
    /// From blue, green, red to red, green, blue.
    void Prepare(uint8_t* row, size_t width) const;
    /// ICC, empty for none.
    std::string Profile() const { return m_transform ? m_transform->Profile() : std::string(); }

private:
    ColourAdjustment m_adjustment;
    std::unique_ptr<const ColourTransform> m_transform;
};

/// Makes `count` pieces on all processors and puts them in their order on this thread. A failure ends the work.
Status PutPieces(int count, const std::function<std::vector<uint8_t>(int piece)>& make,
                 const std::function<Status(std::span<const uint8_t>)>& put);
