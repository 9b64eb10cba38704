/*
 * Builds a little-endian TIFF in memory: header, all rows as one strip, two resolutions, then the
 * directory. The caller must pass rows of whole bytes that fit the width and height.
 */
#pragma once

#include <cstdint>
#include <string>
#include <utility>

/// A one-bit TIFF file without compression, 0 = white, of any resolutions and orientation.
inline std::string PlainTiff(uint32_t width, uint32_t height, uint32_t xDpi, uint32_t yDpi, uint32_t orientation,
                             const std::string& rows) {
    std::string file("II*\0", 4);
    const auto put = [&file](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
    };
    constexpr uint32_t kHead = 8;
    const auto size = static_cast<uint32_t>(rows.size()), resolutions = kHead + size;
    // The directory follows two fractions of 8 bytes. With 100 bytes of rows the resolutions start
    // at 108 and the directory at 124.
    put(resolutions + 16, 4);
    file += rows;
    for (const uint32_t dpi : {xDpi, yDpi}) put(dpi, 4), put(1, 4);
    const std::pair<uint32_t, uint32_t> entries[] = {
        {256, width},       {257, height},          {258, 1}, {259, 1},      {262, 0},
        {273, kHead},       {274, orientation},     {277, 1}, {278, height}, {279, size},
        {282, resolutions}, {283, resolutions + 8}, {296, 2}};
    put(std::size(entries), 2);
    for (const auto& [tag, value] : entries) {
        // A fraction doesn't fit into an entry, so its value is an offset.
        const bool fraction = tag == 282 || tag == 283;
        put(tag, 2), put(fraction ? 5 : 4, 2), put(1, 4), put(value, 4);
    }
    put(0, 4);
    return file;
}
