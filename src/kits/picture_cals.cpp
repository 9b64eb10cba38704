/*
 * Wraps the codes of a CALS file in a TIFF file built in memory and passes that to OpenTiff.
 * OpenCals reads the whole stream, takes size, density and orientation from the text header, then
 * overwrites those 2048 bytes with a TIFF header and directory. The codes themselves stay at
 * offset 2048 and are not changed.
 */
#include <array>
#include <cstring>

#include "kits/cals_header.h"
#include "kits/picture_formats.h"

// CALS Type 1: 16 records of 128 characters, then one block of Group 4 codes. The TIFF library decodes it.

namespace {

constexpr size_t kHeadBytes = 2048;

}  // namespace

bool IsCals(std::string_view head) {
    return head.size() == kHeadBytes && head.find("rpelcnt:") != head.npos && head.find("rtype:") != head.npos;
}

PictureResult OpenCals(std::unique_ptr<PictureSource> source) {
    std::string bytes;
    std::array<char, 1 << 16> buffer;
    for (size_t count = 0; (count = std::fread(buffer.data(), 1, buffer.size(), source->file.get())) > 0;) {
        // Tested before appending, so bytes can pass the limit by at most one buffer.
        if (bytes.size() > kMaxPictureBuffer) return Error{source->name + ": the picture is too large."};
        bytes.append(buffer.data(), count);
    }
    if (bytes.size() <= kHeadBytes) return Error{source->name + ": the picture is missing."};
    const std::string head = bytes.substr(0, kHeadBytes);
    if (CalsNumber(CalsValue(head, "rtype:")) != 1)
        return Error{source->name + ": only CALS files of type 1 can be read."};
    const std::string_view size = CalsValue(head, "rpelcnt:");

    // The header's place is taken by that of a TIFF file around the same block.
    const uint32_t dpi = CalsNumber(CalsValue(head, "rdensty:")), height = CalsSecondNumber(size);
    constexpr uint32_t kShort = 3, kLong = 4, kFraction = 5, kFractionAt = 1024;
    // Each entry is tag, type and value, and TIFF wants the tags in ascending order. All codes
    // form one strip: it starts at kHeadBytes (273), spans the full height (278) and takes the
    // remaining bytes (279).
    const uint32_t entries[][3] = {{256, kLong, CalsNumber(size)},
                                   {257, kLong, height},
                                   {258, kShort, 1},
                                   {259, kShort, 4},
                                   {262, kShort, 0},
                                   {273, kLong, kHeadBytes},
                                   {274, kShort, CalsOrientation(head)},
                                   {277, kShort, 1},
                                   {278, kLong, height},
                                   {279, kLong, static_cast<uint32_t>(bytes.size() - kHeadBytes)},
                                   {282, kFraction, kFractionAt},
                                   {283, kFraction, kFractionAt},
                                   {296, kShort, 2}};
    // The zeros also serve as the end of the directory: the offset of a next one, behind the last
    // entry, stays 0.
    std::fill_n(bytes.begin(), kHeadBytes, '\0');
    const auto put = [&bytes](size_t at, uint32_t value, size_t count) {
        for (size_t i = 0; i < count; ++i) bytes[at + i] = static_cast<char>(value >> (8 * i));
    };
    bytes.replace(0, 3, "II*");
    put(4, 8, 4);
    put(8, std::size(entries), 2);
    for (size_t i = 0; i < std::size(entries); ++i) {
        const size_t at = 10 + 12 * i;
        // Entries take 12 bytes from offset 10 on, so the 13 end at 166, well before kFractionAt.
        // As the byte order is little-endian, a short written as 4 bytes still lies in the first
        // two.
        put(at, entries[i][0], 2), put(at + 2, entries[i][1], 2), put(at + 4, 1, 4), put(at + 8, entries[i][2], 4);
    }
    // Both resolutions share this fraction, such as 300 / 1.
    put(kFractionAt, dpi, 4), put(kFractionAt + 4, 1, 4);

    auto picture = std::make_unique<PictureSource>();
    picture->name = source->name;
    picture->bytes = std::move(bytes);
    // The stream reads directly from picture->bytes, so it is opened only after the move and the
    // string must not change afterwards.
    picture->file.reset(fmemopen(picture->bytes.data(), picture->bytes.size(), "rb"));
    if (!picture->file) return Error{source->name + ": there is not enough memory."};
    return OpenTiff(std::move(picture), 0);
}
