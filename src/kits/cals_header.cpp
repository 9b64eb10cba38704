#include "kits/cals_header.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"

namespace {

/// Little-endian numbers; 0 behind the end.
uint32_t Number(std::string_view bytes, size_t at, size_t size) {
    if (at > bytes.size() || size > bytes.size() - at) return 0;
    uint32_t value = 0;
    for (size_t i = size; i-- > 0;) value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
    return value;
}

std::optional<CalsSize> ReadTextHeader(std::string_view head) {
    const std::string_view count = CalsValue(head, "rpelcnt:");
    if (count.find(',') == count.npos) return std::nullopt;
    return CalsSize{CalsNumber(count), CalsSecondNumber(count),
                    static_cast<int>(CalsNumber(CalsValue(head, "rdensty:")))};
}

/// The directory has the form of TIFF's.
std::optional<CalsSize> ReadDirectory(std::string_view head) {
    const size_t directory = Number(head, 4, 4);
    const uint32_t count = Number(head, directory, 2);
    CalsSize size;
    double dpi = 0, unit = 1;
    for (uint32_t i = 0; i < count; ++i) {
        const size_t entry = directory + 2 + size_t{i} * 12;
        if (entry + 12 > head.size()) return std::nullopt;
        const uint32_t value = Number(head, entry + 8, Number(head, entry + 2, 2) == 3 ? 2 : 4);
        switch (Number(head, entry, 2)) {
            case 256: size.width = value; break;
            case 257: size.height = value; break;
            case 282:
            case 283:
                dpi = static_cast<double>(Number(head, value, 4)) / std::max(1u, Number(head, size_t{value} + 4, 4));
                break;
            case 296: unit = value == 3 ? 2.54 : 1; break;
        }
    }
    size.dpi = static_cast<int>(std::min(dpi * unit + 0.5, 32000.0));
    return size;
}

}  // namespace

std::string_view CalsValue(std::string_view head, std::string_view key) {
    constexpr size_t kHeadBytes = 2048, kRecordBytes = 128;
    const size_t at = head.substr(0, kHeadBytes).find(key);
    return at == head.npos ? std::string_view() : head.substr(at + key.size(), kRecordBytes - key.size());
}

uint32_t CalsNumber(std::string_view value) { return static_cast<uint32_t>(std::max(0, ToInt(value))); }
uint32_t CalsSecondNumber(std::string_view value) {
    const size_t comma = value.find(',');
    return comma == value.npos ? 0 : CalsNumber(value.substr(comma + 1));
}

// The directions of pixels and rows in degrees, counter-clockwise from the right, as a TIFF orientation.
uint32_t CalsOrientation(std::string_view head) {
    const std::string_view value = CalsValue(head, "rorient:");
    if (value.empty()) return 1;
    static constexpr uint32_t kDirections[][2] = {{0, 270}, {180, 270}, {180, 90}, {0, 90},
                                                  {270, 0}, {270, 180}, {90, 180}, {90, 0}};
    for (uint32_t i = 0; i < std::size(kDirections); ++i)
        if (CalsNumber(value) == kDirections[i][0] && CalsSecondNumber(value) == kDirections[i][1]) return i + 1;
    return 1;
}

std::optional<CalsSize> ReadTiledHeader(std::string_view head) {
    if (head.size() < 50) return std::nullopt;
    const uint32_t rows = Number(head, 4, 2), rowBytes = Number(head, 6, 2);
    const uint32_t tiles = (rows + 511) / 512 * ((rowBytes + 63) / 64);
    const uint32_t shown = Number(head, 12, 1), kind = Number(head, 36, 1);
    if (tiles == 0 || !(tiles <= 252 ? shown == tiles && kind == 4 : shown == 0 && kind == 6)) return std::nullopt;
    const uint32_t dpi = Number(head, 38, 2);
    return CalsSize{rowBytes * 8, rows, dpi == 0 ? 200 : static_cast<int>(dpi)};
}

std::optional<CalsSize> ReadCalsSize(std::string_view head) {
    std::optional<CalsSize> size = head.starts_with("IIN1") ? ReadDirectory(head) : ReadTextHeader(head);
    if (!size) size = ReadTiledHeader(head);
    return size && size->width > 0 && size->height > 0 ? size : std::nullopt;
}
