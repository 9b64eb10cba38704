/*
 * Decodes one row of 24-bit colours from commands that are coded against the row before it. That
 * row stays in m_seed between calls: it is copied to m_row, the commands replace pixels from left
 * to right, and the swap at the end makes the result the next seed. Rows therefore have to be
 * decoded in the order in which they were sent. When measuring, the commands are parsed just for
 * the length, and both rows stay as they are.
 */
#include <algorithm>
#include <limits>

#include "readers/raster/row_decoders.h"

namespace {

constexpr RasterColour kWhite{255, 255, 255};

/// Reads the commands of a transfer; after its end every byte is 0.
class Commands {
public:
    explicit Commands(std::span<const uint8_t> data) : m_data(data) {}
    bool AtEnd() const { return m_at >= m_data.size(); }
    uint8_t Byte() { return AtEnd() ? uint8_t{0} : m_data[m_at++]; }
    size_t Extension() {
        size_t sum = 0;
        while (!AtEnd()) {
            const uint8_t byte = Byte();
            sum += byte;
            if (byte != 255) break;
        }
        return sum;
    }

    /// A whole colour, or the differences to the pixel above.
    RasterColour ReadDeltaPixel(RasterColour above) {
        const uint8_t first = Byte();
        if (first & 0x80) {
            const int bits = first << 8 | Byte();
            // Extends the sign of 5 bits: 15 stays 15, 16 becomes -16 and 31 becomes -1.
            const auto difference = [bits](int shift) { return ((bits >> shift & 31) ^ 16) - 16; };
            const auto add = [](int value, int change) {
                return static_cast<uint8_t>(std::clamp(value + change, 0, 255));
            };
            return {add(above.red, difference(10)), add(above.green, difference(5)),
                    add(above.blue, 2 * difference(0))};
        }
        const uint32_t second = Byte(), third = Byte(), bits = uint32_t{first} << 16 | second << 8 | third;
        const auto red = static_cast<uint8_t>(bits >> 15), green = static_cast<uint8_t>(bits >> 7);
        const uint32_t blue = bits & 127;
        // Blue has one bit less than the others. For greys that bit comes from green: 128, 128 and
        // a blue of 64 would otherwise give 129 instead of 128.
        if (blue == green >> 1u && blue == red >> 1u) return {red, green, green};
        return {red, green, static_cast<uint8_t>(blue << 1 | blue >> 6)};
    }

private:
    std::span<const uint8_t> m_data;
    size_t m_at = 0;
};

enum Source { kNewPixel, kWest, kNorthEast, kCached };

}  // namespace

DecodedRows NearLosslessRows::DecodeNearLosslessDeltaRow(std::span<const uint8_t> data, const RasterRows& rows,
                                                         size_t pixels, bool fromWhiteRow) {
    // With 0 pixels colours read as white and writes are dropped; the parsing is not affected, as
    // no length depends on a colour.
    if (rows.Measures()) pixels = 0;
    else if (fromWhiteRow || m_seed.size() != pixels) m_seed.assign(pixels, kWhite);
    if (!rows.Measures()) m_row = m_seed;

    RasterColour cached = kWhite;
    const auto colourAt = [pixels](const std::vector<RasterColour>& row, size_t at) {
        return at < pixels ? row[at] : kWhite;
    };
    const auto put = [this, pixels](size_t at, RasterColour colour) {
        if (at < pixels) m_row[at] = colour;
        return colour;
    };

    Commands commands(data);
    size_t at = 0;
    while (!commands.AtEnd()) {
        const uint8_t command = commands.Byte();
        const auto source = static_cast<Source>(command >> 5 & 3);
        const bool run = command & 0x80, longCount = (command & 7) == 7;
        at += command >> 3 & 3;
        if ((command >> 3 & 3) == 3) at += commands.Extension();

        RasterColour first = cached;
        // What lies at `at` in m_row is not yet overwritten, so it is still the pixel above. The
        // cache takes this first pixel of a command, not those that readPixels reads.
        if (source == kNewPixel) first = cached = commands.ReadDeltaPixel(colourAt(m_row, at));
        else if (source == kWest) first = at > 0 ? colourAt(m_row, at - 1) : kWhite;
        else if (source == kNorthEast) first = colourAt(m_seed, at + 1);

        size_t count = command & 7;
        if (run) {
            // A count of 7 with an extension byte of 10 makes a run of 7 + 10 + 2 = 19 pixels.
            if (longCount) count += commands.Extension();
            const size_t end = at + count + 2;
            for (size_t i = at; i < std::min(end, pixels); ++i) m_row[i] = first;
            at = end;
            continue;
        }
        put(at++, first);
        const auto readPixels = [&](size_t more) {
            for (; more > 0 && !commands.AtEnd(); --more, ++at) put(at, commands.ReadDeltaPixel(colourAt(m_row, at)));
        };
        readPixels(count);
        // Here the extension bytes stand between the pixels: each tells how many pixels follow it,
        // and after 255 of them comes another such byte.
        for (bool more = longCount; more && !commands.AtEnd();) {
            const uint8_t extension = commands.Byte();
            readPixels(extension);
            more = extension == 255;
        }
    }

    if (!rows.Measures()) {
        const auto target = rows.Current();
        for (size_t i = 0; i < std::min(target.size() / 3, pixels); ++i) {
            target[3 * i] = m_row[i].red;
            target[3 * i + 1] = m_row[i].green;
            target[3 * i + 2] = m_row[i].blue;
        }
        m_seed.swap(m_row);
    }
    return {static_cast<uint32_t>(std::min<size_t>(3 * at, std::numeric_limits<uint32_t>::max())), 1};
}
