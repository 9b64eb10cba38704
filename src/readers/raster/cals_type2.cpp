/*
 * Walks the nested elements of the data once from front to back and decodes tiles as they come.
 * Type2Reader keeps the identifiers of the open elements in m_path and their ends in m_ends;
 * MatchCalsPath tells from the path what a simple element means. Size and coding have to stand
 * before the first tile, because that tile creates the canvas with the values known by then.
 * Lengths are cut to the enclosing element, so damaged ones can't lead out of the data.
 */
#include <algorithm>
#include <array>
#include <vector>

#include "platform/byte_reader.h"
#include "readers/raster/cals_canvas.h"

// CALS Type 2: the picture lies in nested elements, each an identifier, a length and the contents.

namespace {

constexpr uint64_t kTiledCoding = 88375;

enum class Meaning { None, Tile, Width, Height, Coding };

/// By the identifiers of all open elements, the outermost first.
Meaning MatchCalsPath(const std::vector<uint8_t>& path) {
    struct Known {
        Meaning meaning;
        std::vector<uint8_t> path;
    };
    static const std::array<Known, 4> kKnown{{{Meaning::Tile, {0xA3, 0x30, 0x04}},
                                              {Meaning::Width, {0xA3, 0x31, 0xA2, 0x80}},
                                              {Meaning::Height, {0xA3, 0x31, 0xA2, 0x81}},
                                              {Meaning::Coding, {0xA0, 0xA2, 0xAA, 0xA0, 0xAA, 0x86}}}};
    // The path has to match in full: the same identifiers deeper down or under another parent mean
    // nothing.
    const auto found = std::ranges::find(kKnown, path, &Known::path);
    return found == kKnown.end() ? Meaning::None : found->meaning;
}

uint8_t ReadBerIdentifier(ByteReader& data) {
    const uint8_t first = data.U8();
    // Five set bits say that the tag goes on in further bytes, up to one without the high bit.
    // They are skipped, and the first byte alone stands for the element.
    if ((first & 0x1F) == 0x1F)
        while (data.U8() & 0x80) {}
    return first;
}

struct Length {
    uint64_t bytes = 0;
    bool open = false;  // up to two zeros
};
Length ReadBerLength(ByteReader& data, uint8_t identifier) {
    // No length is read here; the element gets two bytes, enough for a length octet of 1 and the
    // byte after it. No known path holds 0x02, so the contents are dropped.
    if (identifier == 0x02) return {2};
    const uint8_t first = data.U8();
    if (first == 0x80) return {0, true};
    if (!(first & 0x80)) return {first};
    // In the long form the low bits count the octets that follow: 82 01 F4 is 500. The cap at 32
    // bits keeps the shift and later sums from overflowing.
    const auto octets = data.Take(first & 0x7F);
    uint64_t bytes = 0;
    for (const uint8_t octet : octets) bytes = std::min<uint64_t>(bytes << 8 | octet, UINT32_MAX);
    return {bytes};
}

// Numbers are big-endian, so 06 A4 is 1700. For 0x86 the octets are strung together as decimals
// instead: 58 03 07 05 gives 88, 883, 8837 and at last 88375, which is kTiledCoding.
uint64_t ReadBerValue(std::span<const uint8_t> contents, uint8_t identifier) {
    uint64_t value = 0;
    for (const uint8_t octet : contents)
        value = std::min<uint64_t>(identifier == 0x86 ? value * 10 + octet : value << 8 | octet, UINT32_MAX);
    return value;
}

class Type2Reader {
public:
    Type2Reader(std::span<const uint8_t> data, uint64_t width, uint64_t height)
        : m_data(data), m_width(width), m_height(height) {}

    /// Fails when the size that the elements give is no picture's.
    Status Read() {
        while (m_data.Left() > 0) {
            const uint8_t identifier = ReadBerIdentifier(m_data);
            const Length length = ReadBerLength(m_data, identifier);
            if (identifier == 0 && length.bytes == 0) CloseOpenEnd();
            else if (const Status read = Open(identifier, length); !read) return read;
            while (!m_ends.empty() && m_ends.back().at <= m_data.Position()) Close();
        }
        return {};
    }
    CalsCanvas canvas;

private:
    struct End {
        uint64_t at;
        bool open;
    };
    Status Open(uint8_t identifier, Length length) {
        const uint64_t at = m_data.Position(),
                       end = m_ends.empty() ? at + m_data.Left() : std::max<uint64_t>(m_ends.back().at, at);
        const uint64_t bytes = length.open ? end - at : std::min(length.bytes, end - at);
        const bool constructed = identifier == 0x30 || identifier == 0x31 || (identifier & 0xF0) == 0xA0;
        m_path.push_back(identifier);
        m_ends.push_back({at + bytes, length.open});
        // A constructed element leaves the position at its contents, so the next pass of Read
        // finds its first child. Others are consumed at once, after the push, as Element looks at
        // the path with their identifier in it.
        return constructed && bytes > 0 ? Status() : Element(identifier, m_data.Take(bytes));
    }
    void Close() {
        m_path.pop_back();
        m_ends.pop_back();
    }
    /// The two zeros end the innermost element without a length.
    void CloseOpenEnd() {
        const auto open = std::ranges::find_if(m_ends.rbegin(), m_ends.rend(), &End::open);
        // Zeros outside any element of open length are padding and change nothing.
        if (open == m_ends.rend()) return;
        // Elements inside the open one are closed with it. The loop runs on a count because Close
        // removes entries and makes the iterator invalid; two elements further in give 2, and
        // three are closed.
        for (auto count = open - m_ends.rbegin(); count >= 0; --count) Close();
    }

    Status Element(uint8_t identifier, std::span<const uint8_t> contents) {
        switch (MatchCalsPath(m_path)) {
            case Meaning::Width: m_width = ReadBerValue(contents, identifier); break;
            case Meaning::Height: m_height = ReadBerValue(contents, identifier); break;
            case Meaning::Coding: m_tiled = ReadBerValue(contents, identifier) == kTiledCoding; break;
            case Meaning::Tile:
                if (!canvas.IsOpen())
                    if (const Status made = canvas.Create(m_width, m_height); !made) return made;
                if (m_tiled) canvas.PlaceTile({contents}, m_tile);
                else if (m_tile == 0) canvas.Fill({contents});
                // Empty tiles count too, so that the ones after them keep their places. Without
                // tiled coding only the first piece is used.
                ++m_tile;
                break;
            case Meaning::None: break;
        }
        return {};
    }

    ByteReader m_data;
    uint64_t m_width, m_height;
    bool m_tiled = false;
    uint64_t m_tile = 0;
    std::vector<uint8_t> m_path;  // of the open elements
    std::vector<End> m_ends;
};

}  // namespace

Result<CalsPicture> ReadCalsType2(std::span<const uint8_t> data, uint32_t width, uint32_t height, int dpi) {
    Type2Reader reader(data, width, height);
    if (const Status read = reader.Read(); !read) return read.Failure();
    if (!reader.canvas.IsOpen()) return Error{"the file holds no picture."};
    return reader.canvas.Finish(dpi);
}
