#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

/// Converts pixels of three or four components (`parts`) by interpolating in a grid of colours that were converted
/// once. The library works off a colour profile anew for each pixel, which takes longer than the rest of the drawing.
class ColourTable {
public:
    /// `convert` is the exact conversion, which writes `bytes` for each pixel. It is called once, for the Size(parts)
    /// points of the grid.
    ColourTable(int parts, int bytes, const std::function<void(uint8_t* pixels, uint8_t* to, int count)>& convert);
    void Convert(const uint8_t* pixels, uint8_t* to, int count) const;
    static constexpr size_t Size(int parts) {
        return parts == 3 ? size_t{kThree} * kThree * kThree : size_t{kFour} * kFour * kFour * kFour;
    }

private:
    static constexpr uint32_t kThree = 52, kFour = 18;  // points along each side, on whole values
    struct Place {
        uint32_t point;  // of the grid, below the value
        uint32_t share;  // of the next point, in 256ths
    };
    template <size_t kParts, size_t kBytes>
    void ConvertAll(const uint8_t* pixels, uint8_t* to, int count) const;

    const size_t m_parts, m_bytes;
    const uint32_t m_points;  // along each side
    std::array<Place, 256> m_places;
    std::vector<uint8_t> m_colours;
    bool m_isSame = false;  // pixels stay as they are: most photos have the profile of screens
};
