/*
 * Finds out which of several scan formats the bytes hold and hands them to the matching reader.
 * ReadCalsFile loads the file and passes a view of it to DecodeCalsStream, which tests for TIFF
 * first, then for the tiled layout, and takes what remains as text headed. ReadTiledG4 relies on
 * IsTiledG4 having accepted the same bytes, since it doesn't check the tile table again.
 */
#include "readers/raster/cals_file.h"

#include <new>

#include "kits/cals_header.h"
#include "platform/byte_reader.h"
#include "platform/files.h"
#include "readers/raster/cals_canvas.h"

namespace {

constexpr size_t kHeadBytes = 2048;

bool IsTiff(std::string_view head) {
    using namespace std::string_view_literals;
    // The literal needs its sv suffix: as a plain C string it would end before the zero byte and
    // match on three characters only.
    return head.starts_with("II*\0"sv) || head.starts_with("IIN1");
}

Result<CalsPicture> ReadTextHeaded(std::span<const uint8_t> file, std::string_view head) {
    // This is the last format tried, so the three keys decide whether the file is one at all.
    for (const char* key : {"rtype:", "rpelcnt:", "rdensty:"})
        if (CalsValue(head, key).empty()) return Error{"this is no CALS file."};
    const std::string_view size = CalsValue(head, "rpelcnt:");
    const uint32_t width = CalsNumber(size), height = CalsSecondNumber(size),
                   type = CalsNumber(CalsValue(head, "rtype:"));
    const int dpi = static_cast<int>(CalsNumber(CalsValue(head, "rdensty:")));
    const auto data = file.subspan(std::min(kHeadBytes, file.size()));
    if (data.empty()) return Error{"the picture is missing."};
    if (type == 2) return ReadCalsType2(data, width, height, dpi);
    if (type != 1) return Error{"CALS files of this type can't be read."};
    CalsCanvas canvas;
    if (const Status made = canvas.Create(width, height); !made) return made.Failure();
    // In type 1 everything behind the header is one Group 4 piece that covers the whole picture.
    canvas.Fill({data});
    return canvas.Finish(dpi);
}

}  // namespace

Result<CalsPicture> DecodeCalsStream(std::span<const uint8_t> file, int frame) {
    const std::string_view head(reinterpret_cast<const char*>(file.data()), std::min(kHeadBytes, file.size()));
    if (IsTiff(head)) return ReadTiffFrame(file, frame);
    // Only the TIFF reader knows further frames, so any other number is refused before the
    // remaining formats are tried.
    if (frame != 0) return Error{"there is no such page."};
    if (IsTiledG4(file)) return ReadTiledG4(file);
    auto picture = ReadTextHeaded(file, head);
    if (picture) picture.Value().orientation = static_cast<int>(CalsOrientation(head));
    return picture;
}

Result<CalsPicture> ReadCalsFile(const std::string& path, int frame) {
    try {
        const auto file = ReadWholeFile(path);
        if (!file) return file.Failure();
        auto picture =
            DecodeCalsStream({reinterpret_cast<const uint8_t*>(file.Value().data()), file.Value().size()}, frame);
        // Failures of decoding get the path put in front here; a failure to read the file is
        // passed on as it came.
        if (!picture) return Error{path + ": " + picture.Failure().text};
        return picture;
    } catch (const std::bad_alloc&) {
        return Error{path + ": the picture needs more memory than there is."};
    }
}

// No signature is looked for, so the layout has to agree with itself: the count of tiles must
// follow from the size, and the table must number them in order.
bool IsTiledG4(std::span<const uint8_t> data) {
    constexpr size_t kLeastBytes = 121, kMostNumbered = 252;
    if (data.size() < kLeastBytes) return false;
    ByteReader file(data);
    const uint64_t table = file.U32(), height = file.U16(), rowBytes = file.U16(), tileData = file.Big(4);
    // Tiles are 512 square and partial ones count in full: a height of 1100 and rows of 200 bytes,
    // or 1600 pixels, give 3 * 4 = 12.
    const uint64_t tiles = (height + 511) / 512 * ((rowBytes * 8 + 511) / 512);
    if (tiles == 0 || file.U8() != (tiles <= kMostNumbered ? tiles : 0)) return false;
    file.MoveTo(table);
    for (uint64_t i = 0; i < tiles && file.Ok(); ++i) {
        const uint64_t number = file.U8(), flags = file.U8(), size = file.U16();
        // Numbers go up to 252 and are 0 from there on. A size of 0x8000 is 512 * 512 / 8, a whole
        // tile without coding, so it must carry the flag that says so.
        if (tileData + size > data.size() || number != (i <= kMostNumbered ? i : 0) ||
            (size == 0x8000 && flags != 0x80))
            return false;
    }
    return file.Ok();
}

Result<CalsPicture> ReadTiledG4(std::span<const uint8_t> data) {
    // Two readers run over the same bytes: `file` walks the table while `tiles` walks the tile
    // data, which lies in table order without gaps. Skipping a size would shift the tiles that
    // follow.
    ByteReader file(data), tiles(data);
    const uint64_t table = file.U32(), height = file.U16(), width = file.U16() * uint64_t{8};
    tiles.MoveTo(file.Big(4));
    file.MoveTo(38);
    const int dpi = file.U16();
    CalsCanvas canvas;
    if (const Status made = canvas.Create(width, height); !made) return made.Failure();
    const uint64_t count = (height + 511) / 512 * ((width + 511) / 512);
    file.MoveTo(table);
    for (uint64_t i = 0; i < count; ++i) {
        (void)file.U8();
        const bool coded = file.U8() == 0;
        const uint64_t size = file.U16();
        // A file that was cut off holds a part of its last tile.
        canvas.PlaceTile({tiles.Take(std::min<uint64_t>(size, tiles.Left())), coded}, i);
    }
    return canvas.Finish(dpi == 0 ? 200 : dpi);
}
