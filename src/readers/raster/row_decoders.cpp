/*
 * Decodes rows of bytes in several codings into the place that RasterRows gives. The block
 * decoders write through Put and Repeat, which cut at the end of the row, while their own position
 * runs on. Their result is thus the length that the data asks for, and with an empty row they
 * merely measure. Codings that build on an earlier row first copy it with StartFrom and then
 * replace parts of it.
 */
#include "readers/raster/row_decoders.h"

#include <cstring>
#include <limits>

namespace {

// Stops at the highest value instead of wrapping, so that an enormous length does not look short.
uint32_t Narrow(size_t count) {
    return static_cast<uint32_t>(std::min<size_t>(count, std::numeric_limits<uint32_t>::max()));
}

/// Puts as much of the bytes as the row holds.
void Put(std::span<uint8_t> row, size_t at, std::span<const uint8_t> bytes) {
    if (at >= row.size() || bytes.empty()) return;
    std::memcpy(row.data() + at, bytes.data(), std::min(bytes.size(), row.size() - at));
}

void Repeat(std::span<uint8_t> row, size_t at, size_t count, uint8_t value) {
    if (at < row.size()) std::memset(row.data() + at, value, std::min(count, row.size() - at));
}

void StartFrom(std::span<uint8_t> row, std::span<const uint8_t> seed) {
    Put(row, 0, seed);
    // A seed that is shorter, or missing, leaves zeros in the rest of the row.
    if (seed.size() < row.size()) Repeat(row, seed.size(), row.size(), 0);
}

size_t CopyBytes(std::span<const uint8_t> data, std::span<uint8_t> row) {
    Put(row, 0, data);
    return data.size();
}

size_t RunLength(std::span<const uint8_t> data, std::span<uint8_t> row) {
    size_t at = 0;
    // Pairs of a count less one and a value: 0 gives the value once, 255 gives it 256 times. A
    // last byte without a partner is ignored.
    for (size_t i = 0; i + 1 < data.size(); i += 2) {
        const size_t count = size_t{data[i]} + 1;
        Repeat(row, at, count, data[i + 1]);
        at += count;
    }
    return at;
}

size_t PackBits(std::span<const uint8_t> data, std::span<uint8_t> row) {
    size_t at = 0;
    for (size_t i = 0; i < data.size();) {
        // Read as a signed number: 2 copies the next 3 bytes, 254 is -2 and repeats the next byte
        // 3 times, and -128 does nothing.
        const int control = static_cast<int8_t>(data[i++]);
        if (control >= 0) {
            const size_t count = std::min<size_t>(static_cast<size_t>(control) + 1, data.size() - i);
            Put(row, at, data.subspan(i, count));
            at += count, i += count;
        } else if (control != -128 && i < data.size()) {
            const size_t count = static_cast<size_t>(1 - control);
            Repeat(row, at, count, data[i++]);
            at += count;
        }
    }
    return at;
}

/// Adds the bytes that lengthen a full field; a byte of 255 means that another one follows.
size_t Extend(std::span<const uint8_t> data, size_t& i) {
    size_t sum = 0;
    while (i < data.size()) {
        sum += data[i];
        if (data[i++] != 255) break;
    }
    return sum;
}

size_t DeltaRow(std::span<const uint8_t> data, std::span<uint8_t> row) {
    size_t at = 0;
    for (size_t i = 0; i < data.size();) {
        const uint8_t command = data[i++];
        // The low 5 bits skip bytes, counted from the end of the last replacement, and the high 3
        // bits are the count less one: 0x42 skips 2 bytes and replaces 3. Skipped bytes keep what
        // the seed put there.
        at += command & 31;
        if ((command & 31) == 31) at += Extend(data, i);
        const size_t count = std::min<size_t>((command >> 5) + 1u, data.size() - i);
        Put(row, at, data.subspan(i, count));
        at += count, i += count;
    }
    return at;
}

DecodedRows FillRest(size_t written, const RasterRows& rows) {
    const auto row = rows.Current();
    // Comes after the decoding, so that just the part that was not written is cleared.
    if (rows.zeroFills && written < row.size()) Repeat(row, written, row.size() - written, 0);
    return {Narrow(written), 1};
}

using BlockDecoder = size_t (*)(std::span<const uint8_t>, std::span<uint8_t>);
// Indexed by the command byte in DecodeAdaptiveRows, so the order is part of the format and has to
// agree with kDeltaBlock.
constexpr BlockDecoder kBlockDecoders[] = {CopyBytes, RunLength, PackBits, DeltaRow};
constexpr uint8_t kDeltaBlock = 3, kEmptyRows = 4, kRepeatedRows = 5;

}  // namespace

DecodedRows RtlRowCopy(std::span<const uint8_t> data, const RasterRows& rows) {
    return FillRest(CopyBytes(data, rows.Current()), rows);
}

DecodedRows RtlRowRunLength(std::span<const uint8_t> data, const RasterRows& rows) {
    return FillRest(RunLength(data, rows.Current()), rows);
}

DecodedRows RtlRowPackBits(std::span<const uint8_t> data, const RasterRows& rows) {
    return FillRest(PackBits(data, rows.Current()), rows);
}

DecodedRows RtlRowDeltaRow(std::span<const uint8_t> data, const RasterRows& rows, bool fromEmptyRow) {
    StartFrom(rows.Current(), fromEmptyRow ? std::span<const uint8_t>{} : rows.Above());
    // Does without FillRest, since the bytes behind the last replacement are to stay as in the
    // seed.
    return {Narrow(DeltaRow(data, rows.Current())), 1};
}

DecodedRows RtlRowBlock(std::span<const uint8_t> data, const RasterRows& rows, uint32_t bitsPerPixel) {
    if (data.size() < 4) return {0, 1};
    const uint64_t width = uint32_t{data[0]} << 24 | uint32_t{data[1]} << 16 | uint32_t{data[2]} << 8 | data[3];
    data = data.subspan(4);
    const uint64_t rowBytes = (width * (rows.planes > 1 ? 1 : bitsPerPixel) + 7) / 8;
    if (rowBytes == 0) return {0, 0};
    // Counts whole rows of all planes: a width of 10 in 3 planes takes 3 times 2 bytes, so 20
    // bytes hold 3 rows and the last 2 are dropped. Rows beyond the block are counted, but not
    // written.
    const size_t count = data.size() / rowBytes / std::max(rows.planes, 1u);
    for (size_t y = 0; y < count && rows.row + y < rows.height; ++y)
        for (uint32_t plane = 0; plane < rows.planes; ++plane, data = data.subspan(rowBytes))
            Put(rows.At(static_cast<int64_t>(y), plane), 0, data.first(rowBytes));
    return {Narrow(rowBytes), Narrow(count)};
}

DecodedRows DecodeAdaptiveRows(std::span<const uint8_t> data, const RasterRows& rows) {
    const uint32_t planes = std::max(rows.planes, 1u);
    uint64_t done = 0;  // rows of planes
    size_t longest = 0;
    while (data.size() >= 3) {
        const uint8_t command = data[0];
        // Bytes of data for the block codings, but a number of rows for the empty and repeated
        // ones, which carry no data.
        const size_t count = size_t{data[1]} << 8 | data[2];
        data = data.subspan(3);
        if (command > kRepeatedRows) break;
        const auto row = static_cast<int64_t>(done / planes);
        const auto plane = static_cast<uint32_t>(done % planes);
        if (command < kEmptyRows) {
            if (count > data.size()) break;
            const auto target = rows.At(row, plane);
            // The first row of a transfer starts from zeros, not from the row that lies above it
            // in the block.
            if (command == kDeltaBlock) StartFrom(target, row > 0 ? rows.At(row - 1, plane) : std::span<uint8_t>{});
            longest = std::max(longest, kBlockDecoders[command](data.first(count), target));
            data = data.subspan(count);
            ++done;
            continue;
        }
        // Ends at the last row of the block, however many rows are announced; `done` still
        // advances by the full count.
        for (uint64_t i = done; i < done + count && rows.row + i / planes < rows.height; ++i) {
            const auto y = static_cast<int64_t>(i / planes);
            const auto target = rows.At(y, static_cast<uint32_t>(i % planes));
            if (command == kEmptyRows) StartFrom(target, {});
            else if (y > 0) StartFrom(target, rows.At(y - 1, static_cast<uint32_t>(i % planes)));
        }
        done += count;
    }
    // A row of which some planes are missing is not counted.
    return {Narrow(longest), Narrow(done / planes)};
}

DecodedRows DecodeReplacementDeltaRow(std::span<const uint8_t> data, const RasterRows& rows, bool fromEmptyRow) {
    const auto row = rows.Current();
    StartFrom(row, fromEmptyRow ? std::span<const uint8_t>{} : rows.Above());
    size_t at = 0;
    for (size_t i = 0; i < data.size();) {
        const uint8_t command = data[i++];
        const bool run = command & 0x80;
        // A run has 2 bits of offset and 5 of count, other commands 4 and 3: 0xA3 skips 1 byte and
        // repeats a value 3 + 2 = 5 times, 0x12 skips 2 and replaces 2 + 1 = 3.
        size_t offset = run ? command >> 5 & 3 : command >> 3 & 15;
        size_t count = run ? command & 31 : command & 7;
        // The extension of the offset precedes that of the count in the data, so these two lines
        // cannot change places.
        if (offset == (run ? 3u : 15u)) offset += Extend(data, i);
        if (count == (run ? 31u : 7u)) count += Extend(data, i);
        at += offset, count += run ? 2 : 1;
        if (run) {
            if (i < data.size()) Repeat(row, at, count, data[i++]);
        } else {
            const size_t given = std::min(count, data.size() - i);
            Put(row, at, data.subspan(i, given));
            i += given;
        }
        at += count;
    }
    return {Narrow(at), 1};
}
