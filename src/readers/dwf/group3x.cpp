/*
 * Decodes bitonal rows that follow each other in one bit stream, without padding between them. Two
 * bits in front of a row tell whether it holds runs, runs of differences from the row above, or
 * plain pixels. BitReader gives zeros behind the end and remembers that it went too far, so the
 * decoders ask Ok after reading.
 */
#include "readers/dwf/group3x.h"

#include <algorithm>

#include "readers/raster/fax_codes.h"
#include "readers/raster/fax_rows.h"

namespace {

/// One run of bits, the lowest of each byte first.
class BitReader {
public:
    explicit BitReader(std::span<const uint8_t> data) : m_data(data) {}
    /// The next bits, the first of them highest; zeros behind the end.
    uint32_t Peek(int count) const {
        // The lowest bit of a byte comes first but ends up highest in the value: a byte of 0x02
        // gives 0, then 1, so two bits make 1.
        uint32_t value = 0;
        for (uint64_t at = m_at; at < m_at + static_cast<unsigned>(count); ++at)
            value = value << 1 | (at / 8 < m_data.size() ? m_data[at / 8] >> at % 8 & 1u : 0u);
        return value;
    }
    uint32_t Take(int count) {
        const uint32_t value = Peek(count);
        m_at += static_cast<unsigned>(count);
        return value;
    }
    bool Ok() const { return m_at <= uint64_t{m_data.size()} * 8; }

private:
    std::span<const uint8_t> m_data;
    uint64_t m_at = 0;
};

// Only sets black bits, so the row must start out as zeros. White comes first; a row that begins
// with black needs a white run of 0.
bool DecodeRuns(BitReader& in, uint32_t width, std::span<uint8_t> row) {
    bool black = false;
    for (uint32_t x = 0; x < width;) {
        const FaxRunCode code = black ? kBlackCodes[in.Peek(kBlackCodeBits)] : kWhiteCodes[in.Peek(kWhiteCodeBits)];
        if (code.bits == 0) return false;
        (void)in.Take(code.bits);
        const auto run = static_cast<uint32_t>(code.run);
        if (!in.Ok() || run > width - x) return false;
        if (black) SetBitRun(row, x, run);
        x += run;
        // Runs of 64 and more are continued in the same colour: 70 pixels are a code for 64 and
        // one for 6.
        if (run < 64) black = !black;
    }
    return true;
}

}  // namespace

bool DecodeGroup3X(std::span<const uint8_t> data, uint32_t width, uint32_t height, std::span<uint8_t> bits,
                   size_t stride) {
    enum RowKind : uint32_t { kRuns, kDifferences, kPlain };
    BitReader in(data);
    for (size_t y = 0; y < height; ++y) {
        const std::span<uint8_t> row = bits.subspan(y * stride, stride);
        const uint32_t kind = in.Take(2);
        if (kind > kPlain) return false;
        if (kind == kPlain) {
            for (uint32_t x = 0; x < width; ++x)
                row[x / 8] = static_cast<uint8_t>(row[x / 8] | in.Take(1) << (7 - x % 8));
        } else if (!DecodeRuns(in, width, row)) {
            return false;
        }
        // The decoded bits mark the pixels that change, so the row above must already be in its
        // final form. The first row has none above and stays as decoded.
        if (kind == kDifferences && y > 0)
            for (size_t i = 0; i < stride; ++i) row[i] ^= bits[(y - 1) * stride + i];
        if (!in.Ok()) return false;
    }
    return true;
}
