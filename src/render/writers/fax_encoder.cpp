#include "render/writers/fax_encoder.h"

#include <array>
#include <bit>
#include <cstring>

#include "readers/raster/fax_codes.h"

namespace {

struct CodeWord {
    uint16_t bits = 0;
    uint8_t length = 0;
};
/// The code words of runs 0 to 63, then 64, 128 … 2560.
using RunWords = std::array<CodeWord, 64 + 40>;

constexpr RunWords MakeRunWords(std::string_view words) {
    RunWords table{};
    size_t next = 0;
    for (const std::string_view list : {words, fax_codes::kLongRuns})
        for (const char c : list) {
            if (c == ' ') {
                ++next;
                continue;
            }
            table[next].bits = static_cast<uint16_t>(table[next].bits * 2 + (c == '1'));
            ++table[next].length;
        }
    return table;
}
constexpr RunWords kRunWords[] = {MakeRunWords(fax_codes::kWhite), MakeRunWords(fax_codes::kBlack)};

constexpr CodeWord kPass{1, 4}, kHorizontal{1, 3};
/// By the place of the change against the one above, from 3 to the left to 3 to the right.
constexpr CodeWord kVertical[] = {{2, 7}, {2, 6}, {2, 3}, {1, 1}, {3, 3}, {3, 6}, {3, 7}};
constexpr int kLongestRun = 2560;

}  // namespace

FaxEncoder::FaxEncoder(int width) : m_width(width), m_changes(4, width), m_above(4, width) {}

void FaxEncoder::FindChanges(const uint8_t* row) {
    // Room for a change in every column, so that no push has to be checked.
    m_changes.resize(static_cast<size_t>(m_width) + 4);
    int* out = m_changes.data();
    uint64_t before = 0;  // the last pixel, in the highest place
    const int whole = m_width / 64 * 64;
    const auto mark = [&](uint64_t word, int column) {
        uint64_t changes = word ^ (word >> 1 | before);
        before = word << 63;
        for (; changes != 0; changes &= ~(uint64_t{1} << 63 >> std::countl_zero(changes)))
            *out++ = column + std::countl_zero(changes);
    };
    for (int column = 0; column < whole; column += 64) {
        uint64_t word;
        std::memcpy(&word, row + column / 8, 8);
        mark(__builtin_bswap64(word), column);
    }
    if (whole < m_width) {
        uint64_t word = 0;
        std::memcpy(&word, row + whole / 8, static_cast<size_t>(m_width - whole + 7) / 8);
        word = __builtin_bswap64(word);
        // The last pixel goes on behind the edge: no change there.
        const uint64_t behind = ~uint64_t{0} >> (m_width - whole);
        const bool black = (word >> (63 - (m_width - whole - 1)) & 1) != 0;
        mark(black ? word | behind : word & ~behind, whole);
    }
    for (int i = 0; i < 4; ++i) *out++ = m_width;
}

void FaxEncoder::MakeRoom(size_t bytes) {
    if (m_bytes.size() - m_size < bytes) m_bytes.resize(std::max(m_size + bytes, 2 * m_bytes.size()));
}

void FaxEncoder::Put(uint32_t code, int bits) {
    if (bits > m_free) {
        const int rest = bits - m_free;
        const uint64_t word = __builtin_bswap64(m_bits | (m_free != 0 ? uint64_t{code} >> rest : 0));
        std::memcpy(m_bytes.data() + m_size, &word, 8);
        m_size += 8;
        m_free = 64 - rest;
        m_bits = uint64_t{code} << m_free;
    } else {
        m_free -= bits;
        m_bits |= uint64_t{code} << m_free;
    }
}

void FaxEncoder::PutRun(int run, bool black) {
    const RunWords& words = kRunWords[black];
    const auto put = [&](size_t index) { Put(words[index].bits, words[index].length); };
    for (; run >= kLongestRun + 64; run -= kLongestRun) put(64 + kLongestRun / 64 - 1);
    if (run >= 64) put(64 + static_cast<size_t>(run) / 64 - 1);
    put(static_cast<size_t>(run) % 64);
}

void FaxEncoder::AddRow(const uint8_t* row) {
    if (m_finished) {
        m_above.assign(4, m_width);
        m_size = 0, m_bits = 0, m_free = 64;
        m_finished = false;
    }
    FindChanges(row);
    // No row takes more: two pixels in a horizontal code of 12 bits, and the long runs.
    MakeRoom(static_cast<size_t>(m_width) + 64);

    const int* next = m_changes.data();      // the next change of this row
    const int* const above = m_above.data();
    size_t over = 0;                         // the change above that counts: same kind, to the right of here
    bool black = false;
    for (int at = -1; at < m_width;) {
        while (above[over] <= at && above[over] < m_width) over += 2;
        if (above[over + 1] < *next) {
            Put(kPass.bits, kPass.length);
            at = above[over + 1];
            continue;
        }
        const int shift = *next - above[over];
        if (shift >= -3 && shift <= 3) {
            Put(kVertical[shift + 3].bits, kVertical[shift + 3].length);
            at = *next++;
            black = !black;
            over = over > 0 ? over - 1 : 1;
        } else {
            Put(kHorizontal.bits, kHorizontal.length);
            PutRun(next[0] - std::max(at, 0), black);
            PutRun(next[1] - next[0], !black);
            at = next[1];
            next += 2;
        }
    }
    std::swap(m_changes, m_above);
}

std::span<const uint8_t> FaxEncoder::Finish() {
    MakeRoom(16);
    Put(1, 12), Put(1, 12);  // the end of the block
    const int used = (64 - m_free + 7) / 8;
    const uint64_t word = __builtin_bswap64(m_bits);
    std::memcpy(m_bytes.data() + m_size, &word, 8);
    m_finished = true;
    return {m_bytes.data(), m_size + static_cast<size_t>(used)};
}
