/*
 * Reads one frame of a little-endian TIFF file whose picture lies in tiles or in a single piece.
 * WalkDirectories follows the chain of directories; CountTiffFrames uses it to count them and
 * ReadTiffFrame to find the wanted one. TiffFrame then collects the entries of that directory, and
 * the pieces go to a CalsCanvas one after the other. Offsets and sizes come from the file, so they
 * are cut to its length before they are used.
 */
#include <algorithm>
#include <array>

#include "platform/byte_reader.h"
#include "readers/raster/cals_canvas.h"

namespace {

constexpr uint32_t kGroup4 = 4;

/// What the entries of a directory say. Arrays lie in the file.
class TiffFrame {
public:
    TiffFrame(std::span<const uint8_t> file, uint32_t directory) : m_file(file) {
        ByteReader entries(file);
        entries.MoveTo(directory);
        for (uint32_t left = entries.U16(); left > 0 && entries.Ok(); --left) {
            const uint32_t tag = entries.U16(), type = entries.U16(), count = entries.U32();
            const uint32_t value = entries.U32();
            if (!entries.Ok()) break;
            // A short fills only the lower half of the four value bytes; the upper half is masked
            // off.
            const uint32_t one = type == 3 ? value & 0xFFFF : value;
            switch (tag) {
                case 256: width = one; break;
                case 257: height = one; break;
                case 259: compression = one; break;
                case 273:
                // Strips and tiles share one list each for offsets and sizes, so the code behind
                // needn't tell them apart. If a directory has both tags, the later entry counts.
                case 324: m_arrays[0] = {type, count, value}; break;
                case 279:
                case 325: m_arrays[1] = {type, count, value}; break;
                case 282:
                case 283: resolution = ReadFraction(value); break;
                case 296: unit = one; break;
                case 322: tileWidth = one; break;
                case 323: tileHeight = one; break;
                case 33466: m_arrays[2] = {3, count, value}; break;
                case 33467: m_arrays[3] = {3, count, value}; break;
            }
        }
        std::vector<uint32_t>* const lists[] = {&offsets, &sizes, &compressions, &positions};
        // The arrays are read only after the entries, and `lists` has to keep the order of
        // m_arrays. A tag that didn't occur has the count 0 and gives an empty list.
        for (size_t i = 0; i < m_arrays.size(); ++i) *lists[i] = ReadArray(m_arrays[i]);
    }

    uint32_t width = 0, height = 0, compression = 1, unit = 2;
    uint32_t tileWidth = CalsCanvas::kTileSide, tileHeight = CalsCanvas::kTileSide;
    double resolution = 0;
    std::vector<uint32_t> offsets, sizes, compressions, positions;  // of the pieces

private:
    struct Array {
        uint32_t type = 0, count = 0, value = 0;
    };
    std::vector<uint32_t> ReadArray(const Array& array) const {
        // A single value stands in the entry itself, not at a place in the file.
        if (array.count == 1) return {array.type == 3 ? array.value & 0xFFFF : array.value};
        const size_t size = array.type == 3 ? 2 : 4;
        ByteReader from(m_file);
        from.MoveTo(array.value);
        // The count is limited by what the file still holds: whatever a damaged entry claims, 1000
        // bytes give at most 250 values of 4 bytes.
        std::vector<uint32_t> values(std::min<size_t>(array.count, from.Left() / size));
        for (uint32_t& one : values) one = static_cast<uint32_t>(from.Little(size));
        return values;
    }
    double ReadFraction(uint32_t at) const {
        ByteReader from(m_file);
        from.MoveTo(at);
        const double above = from.U32(), below = from.U32();
        // A resolution of 0 means unknown; ReadTiffFrame turns it into a dpi of 0, for which
        // Finish puts in its default.
        return below == 0 ? 0 : above / below;
    }
    std::span<const uint8_t> m_file;
    std::array<Array, 4> m_arrays;  // in the order of the lists
};

/// Calls `found` with the place of every directory until it answers false. False for a broken chain.
template <class Found>
bool WalkDirectories(std::span<const uint8_t> data, Found&& found) {
    ByteReader file(data);
    file.MoveTo(4);
    int left = 1 << 16;  // a chain may run in a circle
    for (uint32_t at = file.U32(); at != 0; at = file.U32()) {
        // After 65536 directories the chain counts as broken, which ends the walk when one points
        // back to an earlier one.
        if (at >= data.size() || left-- == 0) return false;
        if (!found(at)) return true;
        file.MoveTo(at);
        const uint64_t entries = file.U16();
        (void)file.Take(12 * entries);
        // Behind the entries of 12 bytes each stand four bytes with the place of the next
        // directory, 0 after the last.
        if (file.Left() < 4) return false;
    }
    return file.Ok();
}

}  // namespace

int CountTiffFrames(std::span<const uint8_t> file) {
    int count = 0;
    return WalkDirectories(file, [&count](uint32_t) { return ++count, true; }) ? count : 0;
}

Result<CalsPicture> ReadTiffFrame(std::span<const uint8_t> file, int frame) {
    // Counting walks the whole chain, so a break behind the wanted frame refuses the file too, and
    // the second walk needn't be checked.
    if (CountTiffFrames(file) < 1) return Error{"the file's directories are damaged."};
    uint32_t directory = 0;
    (void)WalkDirectories(file, [&](uint32_t at) {
        // No directory lies at 0, since that ends the chain, so 0 can stand for not found. A frame
        // that is negative or too high leaves it so.
        if (frame-- == 0) directory = at;
        return directory == 0;
    });
    if (directory == 0) return Error{"there is no such page."};
    const TiffFrame read(file, directory);
    if (read.offsets.empty()) return Error{"the picture is missing."};
    constexpr uint32_t kMostTileSide = 8192;
    // PlaceTile puts tiles at whole bytes and divides by the tile's sides, so widths that aren't
    // multiples of 8 and sides of 0 must stop here.
    if (read.tileWidth < 8 || read.tileHeight < 1 || read.tileWidth % 8 != 0 ||
        std::max(read.tileWidth, read.tileHeight) > kMostTileSide)
        return Error{"the picture has no usable tiles."};
    CalsCanvas canvas;
    if (const Status made = canvas.Create(read.width, read.height); !made) return made.Failure();
    const auto across = [](uint64_t side, uint64_t tile) { return (side + tile - 1) / tile; };
    const size_t pieces =
        std::min(read.offsets.size(), across(read.width, read.tileWidth) * across(read.height, read.tileHeight));
    for (size_t i = 0; i < pieces; ++i) {
        const size_t at = std::min<size_t>(read.offsets[i], file.size());
        // Without a size the piece reaches to the end of the file; the decoder stops by itself
        // once it has its rows.
        const size_t size = std::min<size_t>(i < read.sizes.size() ? read.sizes[i] : file.size(), file.size() - at);
        const bool coded = (i < read.compressions.size() ? read.compressions[i] : read.compression) == kGroup4;
        const CalsCanvas::Piece piece{file.subspan(at, size), coded};
        // A lone piece is taken as the whole picture, whatever tile size the directory gives.
        if (read.offsets.size() == 1) canvas.Fill(piece);
        else
            canvas.PlaceTile(piece, i < read.positions.size() ? read.positions[i] : i, read.tileWidth, read.tileHeight);
    }
    // Unit 3 is the centimetre: 118 dots per centimetre become 299.72, and with the half for
    // rounding 300. The cap keeps the conversion to int within range.
    const double dpi = read.resolution * (read.unit == 3 ? 2.54 : 1) + 0.5;
    return canvas.Finish(dpi < 1 ? 0 : static_cast<int>(std::min(dpi, 32767.0)));
}
