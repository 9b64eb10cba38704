/*
 * Decodes fax data of Group 3 and Group 4 into rows of bits in which 1 is black. DecodeFaxRows
 * runs the loop: it finds the start of a row, lets FaxRowDecoder turn code words into a list of
 * changes, and paints the black runs between them. The decoder keeps the row before, as
 * two-dimensional coding describes a row by its differences from it, so rows have to be decoded in
 * order, even those that aren't stored. Both work on the same BitReader, whose position also tells
 * whether a row was there at all.
 */
#include "readers/raster/fax_rows.h"

#include <bit>
#include <cstring>

#include "readers/raster/fax_codes.h"

namespace {

/// The coded bits; after the end come zeros, which are no code word.
class BitReader {
public:
    explicit BitReader(std::span<const uint8_t> data) : m_data(data), m_left(uint64_t{data.size()} * 8) {}
    /// The next 1 to 25 bits.
    uint32_t Peek(int count) {
        if (m_ready < count) Refill();
        // The unread bits stand at the upper end of m_bits. A count of 0 would shift by 64, which
        // isn't defined.
        return static_cast<uint32_t>(m_bits >> (64 - count));
    }
    void Skip(int count) {
        if (m_ready < count) Refill();
        m_bits <<= count;
        m_ready -= count;
        const auto taken = static_cast<uint64_t>(count);
        // m_ready includes the zeros added behind the end, so only m_left can tell that a word
        // used bits that don't exist.
        m_overrun |= taken > m_left;
        m_left -= std::min(m_left, taken);
    }
    uint64_t Left() const { return m_left; }
    /// A code word went beyond the end.
    bool Overrun() const { return m_overrun; }
    /// Moves behind the next end-of-line word; false when there is none.
    bool SkipEndOfLine() {
        int zeros = 0;
        while (m_left > 0) {
            const uint32_t next = Peek(16);
            if (next == 0) {
                // Sixteen zeros are more than the word needs; 11 is enough to make the next set
                // bit its end, however many fill bits come between.
                Skip(16), zeros = 11;
                continue;
            }
            // Peek gives 16 bits in a 32-bit number, hence the 16 taken off. In 0000 0000 0001
            // 0110 `before` is 11, and 12 bits are skipped.
            const int before = std::countl_zero(next) - 16;
            const bool found = zeros + before >= 11;
            Skip(before + 1), zeros = 0;
            if (found) return true;
        }
        return false;
    }

private:
    void Refill() {
        // Bytes are added below the bits that are ready until at least 57 are there, more than any
        // Peek asks for.
        for (; m_ready <= 56; m_ready += 8)
            m_bits |= uint64_t{m_at < m_data.size() ? m_data[m_at++] : uint8_t{0}} << (56 - m_ready);
    }
    std::span<const uint8_t> m_data;
    size_t m_at = 0;
    uint64_t m_bits = 0, m_left;
    int m_ready = 0;
    bool m_overrun = false;
};

// EndOfLine means that the decoder met the zeros of that word and left them unread; after Damaged
// the faulty bits have been skipped, so decoding moves on.
enum class RowEnd { Complete, Damaged, EndOfLine };

/// Decodes row after row. A row is the list of the pixels at which its white and black runs end, in turn.
class FaxRowDecoder {
public:
    // Closing an empty row makes an all-white one, which the first row of two-dimensional coding
    // refers to.
    FaxRowDecoder(std::span<const uint8_t> data, uint32_t width) : m_bits(data), m_width(width) { CloseRow(); }

    BitReader& Bits() { return m_bits; }
    std::span<const uint32_t> Changes() const { return std::span(m_row).first(m_row.size() - kClosing); }

    RowEnd DecodeOneD() {
        BeginRow();
        RowEnd end = RowEnd::Complete;
        for (bool black = false; end == RowEnd::Complete && IsOpen(); black = !black) end = ReadRun(black);
        CloseRow();
        return end;
    }

    RowEnd DecodeTwoD() {
        BeginRow();
        const RowEnd end = DecodeChanges();
        CloseRow();
        return end;
    }

private:
    // While a row is open, `above` in DecodeChanges stands at most on the second of these. A Pass
    // then reads the third and moves on to the fourth, so with fewer the lookup would leave the
    // list.
    static constexpr size_t kClosing = 4;  // changes at the width that end every row, so that it can be the one above

    /// Damaged data can hold any number of empty runs; a real row has no more runs than pixels.
    bool IsOpen() const { return m_position < m_width && m_row.size() < size_t{m_width} + 2; }

    void BeginRow() {
        m_above.swap(m_row);
        m_row.clear();
        m_position = 0;
    }

    void EndRun(uint64_t position) {
        m_position = position;
        // Positions beyond the width are all stored as width + 1, which fits 32 bits and lets
        // CloseRow recognise them.
        m_row.push_back(static_cast<uint32_t>(std::min<uint64_t>(position, uint64_t{m_width} + 1)));
    }

    /// Runs that pass the width are taken back; what is missing becomes white.
    void CloseRow() {
        // An odd number of changes means that a black run has begun. If the row broke off inside
        // it, it ends at the position reached.
        if (m_position < m_width && m_row.size() % 2) EndRun(m_position);
        while (!m_row.empty() && m_row.back() > m_width) m_row.pop_back();
        // With a width of 10, white 4 and black 9 give 4 and 11. The 11 has been removed, and a
        // second 4 makes the black run empty.
        if (m_row.size() % 2 && m_row.back() < m_width) m_row.push_back(m_row.back());
        m_row.insert(m_row.end(), kClosing, m_width);
    }

    RowEnd ReadRun(bool black) {
        uint64_t length = 0;
        for (;;) {
            const FaxRunCode code =
                black ? kBlackCodes[m_bits.Peek(kBlackCodeBits)] : kWhiteCodes[m_bits.Peek(kWhiteCodeBits)];
            // No run word begins with eight zeros, so an end-of-line word always lands on an empty
            // entry and has to be told from a fault here.
            if (code.bits == 0) return m_bits.Peek(11) == 0 ? RowEnd::EndOfLine : SkipFault(black);
            m_bits.Skip(code.bits);
            length += static_cast<uint64_t>(code.run);
            if (code.run < 64) break;
        }
        EndRun(m_position + length);
        return RowEnd::Complete;
    }

    RowEnd SkipFault(bool black) {
        m_bits.Skip(black ? kBlackCodeBits : kWhiteCodeBits);
        return RowEnd::Damaged;
    }

    RowEnd DecodeChanges() {
        size_t above = 0;  // the change above that counts next: of the colour of the run in hand
        while (IsOpen()) {
            const FaxModeCode code = kModeCodes[m_bits.Peek(kModeCodeBits)];
            switch (code.mode) {
                case FaxMode::Vertical: {
                    // Signed, because an offset to the left of change 0 is negative. A change left
                    // of the current position can't be real and ends the row.
                    const int64_t position = int64_t{m_above[above]} + code.offset;
                    if (position < static_cast<int64_t>(m_position)) return m_bits.Skip(code.bits), RowEnd::Damaged;
                    m_bits.Skip(code.bits);
                    EndRun(static_cast<uint64_t>(position));
                    // The colour turns, so the next change above must be of the other parity.
                    // After a step to the left it can be the one before: with changes above at 5
                    // and 6 and a new change at 3, the 5 still lies ahead. The loop below passes
                    // those already behind.
                    above = code.offset < 0 && above > 0 ? above - 1 : above + 1;
                    break;
                }
                case FaxMode::Pass:
                    m_bits.Skip(code.bits);
                    // The run in hand goes on below the whole run above, so the position moves but
                    // no change is stored.
                    m_position = m_above[above + 1];
                    above += 2;
                    break;
                case FaxMode::Horizontal: {
                    m_bits.Skip(code.bits);
                    // An even number of stored changes means white is in hand. A run after a Pass
                    // counts from the moved position and so joins the part passed over.
                    const bool black = m_row.size() % 2;
                    for (const bool colour : {black, !black})
                        if (const RowEnd end = ReadRun(colour); end != RowEnd::Complete) return end;
                    break;
                }
                default:
                    if (code.mode == FaxMode::Extension) m_bits.Skip(code.bits);
                    EndRun(m_width);
                    return code.mode == FaxMode::EndOfLine ? RowEnd::EndOfLine : RowEnd::Damaged;
            }
            while (m_above[above] <= m_position && m_above[above] < m_width) above += 2;
        }
        return RowEnd::Complete;
    }

    BitReader m_bits;
    uint32_t m_width;
    uint64_t m_position = 0;
    std::vector<uint32_t> m_row, m_above;
};

DecodedRows DecodeWithWidth(FaxCoding coding, std::span<const uint8_t> data, const RasterRows& rows) {
    if (data.size() < 5) return {};
    // The width stands in front of the data as four bytes, highest first: 00 00 06 C0 is 1728.
    const uint32_t width = uint32_t{data[0]} << 24 | uint32_t{data[1]} << 16 | uint32_t{data[2]} << 8 | data[3];
    return DecodeFaxRows(coding, data.subspan(4), width, rows);
}

}  // namespace

void SetBitRun(std::span<uint8_t> row, size_t start, size_t count) {
    const size_t end = std::min(start + count, row.size() * 8);
    if (start >= end) return;
    const size_t first = start / 8, last = end / 8;
    // Bits count from the highest of a byte. Start 3 and count 10 end at 13: `from` is 0x1F for
    // the first byte and `to` is 0xF8 for the second.
    const auto from = static_cast<uint8_t>(0xFF >> start % 8), to = static_cast<uint8_t>(~(0xFF >> end % 8));
    if (first == last) {
        row[first] |= from & to;
        return;
    }
    row[first] |= from;
    std::memset(row.data() + first + 1, 0xFF, last - first - 1);
    // When the run ends at a byte boundary, `to` is 0 and `last` may lie behind the row, so it
    // mustn't be touched.
    if (to) row[last] |= to;
}

void FillBlackRuns(std::span<uint8_t> row, std::span<const uint32_t> changes) {
    // Changes at even places begin black and the next ones end it. A single one left over begins
    // nothing that could be painted.
    for (size_t i = 0; i + 1 < changes.size(); i += 2) SetBitRun(row, changes[i], changes[i + 1] - changes[i]);
}

DecodedRows DecodeFaxRows(FaxCoding coding, std::span<const uint8_t> data, uint32_t width, const RasterRows& rows) {
    constexpr uint32_t kMaxWidth = 0x7FFFFFFF;
    // The upper limit keeps width + 7 here and width + 1 in EndRun within 32 bits.
    if (width == 0 || width > kMaxWidth) return {};
    DecodedRows decoded{(width + 7) / 8, 0};
    FaxRowDecoder decoder(data, width);
    BitReader& bits = decoder.Bits();
    // When only measuring, the data alone decides how many rows there are.
    const uint32_t wanted = rows.Measures() ? kMaxWidth : rows.height - std::min(rows.row, rows.height);
    while (bits.Left() > 0 && decoded.rows < wanted) {
        bool twoD = coding == FaxCoding::Group4;
        if (!twoD) {
            if (!bits.SkipEndOfLine()) break;
            // The bit behind the end-of-line word tells the coding of this row: 1 for
            // one-dimensional, 0 for two-dimensional.
            if (coding == FaxCoding::Group3TwoD) twoD = bits.Peek(1) == 0, bits.Skip(1);
        }
        const uint64_t before = bits.Left();
        const RowEnd end = twoD ? decoder.DecodeTwoD() : decoder.DecodeOneD();
        if (end == RowEnd::EndOfLine && bits.Left() == before) {  // no row: the marks that end a sheet
            if (coding == FaxCoding::Group4) break;
            continue;
        }
        if (const auto target = rows.At(decoded.rows, 0); !target.empty()) {
            // Painting only sets bits, so the row must be cleared first.
            std::memset(target.data(), 0, target.size());
            FillBlackRuns(target, decoder.Changes());
        }
        // Fewer bits than a white code word after an unfinished row are the remains of the data,
        // not a row. It has been painted by then but isn't counted.
        const bool cutOff = bits.Overrun() || (end != RowEnd::Complete && bits.Left() < kWhiteCodeBits);
        if (cutOff || (end == RowEnd::EndOfLine && coding == FaxCoding::Group4)) break;
        ++decoded.rows;
    }
    return decoded;
}

DecodedRows DecodeFaxG3Rows(std::span<const uint8_t> data, const RasterRows& rows) {
    return DecodeWithWidth(FaxCoding::Group3, data, rows);
}
DecodedRows DecodeFaxG3TwoDRows(std::span<const uint8_t> data, const RasterRows& rows) {
    return DecodeWithWidth(FaxCoding::Group3TwoD, data, rows);
}
DecodedRows DecodeFaxG4Rows(std::span<const uint8_t> data, const RasterRows& rows) {
    return DecodeWithWidth(FaxCoding::Group4, data, rows);
}
