/*
 * Turns the written code words into tables that are indexed with the next bits of the data, so one
 * lookup gives both the meaning and the length of a word. Enter puts a word into all entries that
 * begin with it; MakeRunTable and MakeModeTable feed it their lists. A decoder peeks as many bits
 * as the table is wide, looks up the entry and skips only the `bits` it names. The tables are
 * constants, so a wrong list fails the build rather than the decoding.
 */
#pragma once

#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>

// The code words of ITU-T T.4 and T.6 as lookup tables, made by the compiler.

/// What the next bits mean: `bits` of them belong to the code word, 0 when there is none.
struct FaxRunCode {
    uint8_t bits = 0;
    // Lengths of 64 and above are followed by further words of the same colour: a white 11011 and
    // 0111 are 64 + 2 = 66 pixels.
    int16_t run = 0;  // below 64: the run ends with it
};

enum class FaxMode : uint8_t { Invalid, Pass, Horizontal, Vertical, Extension, EndOfLine };
struct FaxModeCode {
    // The words of MakeModeTable fill the 128 entries completely, so a lookup never gives Invalid.
    FaxMode mode = FaxMode::Invalid;
    uint8_t bits = 0;
    // Positive is to the right.
    int8_t offset = 0;  // Vertical: of the change from the one above
};

// These are the lengths of the longest words, and a reader has to peek exactly this many bits for
// the index to fit.
constexpr int kWhiteCodeBits = 12, kBlackCodeBits = 13, kModeCodeBits = 7;

namespace fax_codes {

// Runs of 0 to 63, then 64, 128 … 1728.
constexpr std::string_view kWhite =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 101010 101011 "
    "0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 00000010 00000011 00011010 "
    "00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 00101001 00101010 00101011 00101100 00101101 "
    "00000100 00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 01011000 01011001 01011010 "
    "01011011 01001010 01001011 00110010 00110011 00110100 "
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 011010010 "
    "011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011 ";
constexpr std::string_view kBlack =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 000011000 "
    "0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 00000010111 00000011000 "
    "000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 000001101010 000001101011 000011010010 "
    "000011010011 000011010100 000011010101 000011010110 000011010111 000001101100 000001101101 000011011010 000011011011 "
    "000001010100 000001010101 000001010110 000001010111 000001100100 000001100101 000001010010 000001010011 000000100100 "
    "000000110111 000000111000 000000100111 000000101000 000001011000 000001011001 000000101011 000000101100 000001011010 "
    "000001100110 000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 0000001101101 "
    "0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 0000001110100 0000001110101 "
    "0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 0000001011011 "
    "0000001100100 0000001100101 ";
// Runs of 1792, 1856 … 2560 of both colours.
constexpr std::string_view kLongRuns =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 000000010111 "
    "000000011100 000000011101 000000011110 000000011111 ";

// A word of n bits leaves Bits - n bits free, and any value of these must lead to it. White 0111
// has the value 7 and 8 free bits, so it takes the entries 7 * 256 = 1792 to 2047. `Code` needs a
// member `bits` that isn't 0 in entered codes, since 0 marks a free entry.
template <int Bits, class Code>
constexpr void Enter(std::array<Code, size_t{1} << Bits>& table, std::string_view word, Code code) {
    size_t value = 0;
    for (const char bit : word) value = value * 2 + (bit == '1');
    const size_t free = Bits - word.size();
    for (size_t i = value << free; i < (value + 1) << free; ++i) {
        // Reached only when one word is the beginning of another or stands there twice; in a
        // constant expression the throw stops compilation.
        if (table[i].bits) throw std::logic_error("two code words begin alike");
        table[i] = code;
    }
}

template <int Bits>
constexpr std::array<FaxRunCode, size_t{1} << Bits> MakeRunTable(std::string_view words) {
    std::array<FaxRunCode, size_t{1} << Bits> table{};
    const auto enterAll = [&table](std::string_view list, int run) {
        while (!list.empty()) {
            const size_t end = list.find(' ');
            Enter<Bits>(table, list.substr(0, end), FaxRunCode{static_cast<uint8_t>(end), static_cast<int16_t>(run)});
            list.remove_prefix(end + 1);
            // Steps of 1 lead up to 63 and then to 64; from there on they are 64, also for the
            // long runs, which start at 1792.
            run += run < 64 ? 1 : 64;
        }
    };
    enterAll(words, 0);
    // The long runs are the same for both colours, and with at most 12 bits they fit either table.
    enterAll(kLongRuns, 1792);
    return table;
}

constexpr std::array<FaxModeCode, size_t{1} << kModeCodeBits> MakeModeTable() {
    struct Word {
        std::string_view bits;
        FaxMode mode;
        int8_t offset = 0;
    };
    std::array<FaxModeCode, size_t{1} << kModeCodeBits> table{};
    for (const Word& word :
         {Word{"0001", FaxMode::Pass}, Word{"001", FaxMode::Horizontal}, Word{"1", FaxMode::Vertical, 0},
          Word{"011", FaxMode::Vertical, 1}, Word{"000011", FaxMode::Vertical, 2},
          Word{"0000011", FaxMode::Vertical, 3}, Word{"010", FaxMode::Vertical, -1},
          Word{"000010", FaxMode::Vertical, -2}, Word{"0000010", FaxMode::Vertical, -3},
          Word{"0000001", FaxMode::Extension}, Word{"0000000", FaxMode::EndOfLine}})
        Enter<kModeCodeBits>(table, word.bits,
                             FaxModeCode{word.mode, static_cast<uint8_t>(word.bits.size()), word.offset});
    return table;
}

}  // namespace fax_codes

inline constexpr auto kWhiteCodes = fax_codes::MakeRunTable<kWhiteCodeBits>(fax_codes::kWhite);
inline constexpr auto kBlackCodes = fax_codes::MakeRunTable<kBlackCodeBits>(fax_codes::kBlack);
inline constexpr auto kModeCodes = fax_codes::MakeModeTable();
