/*
 * Opens a raster picture from a path or from memory and hands it to the opener for its format.
 * Both public functions wrap their input in a PictureSource, and OpenSource checks it, looks at
 * its first bytes and moves it on, so the chosen opener receives the name, the stream and the
 * bytes together. ReadExif is separate: it takes orientation and density from an EXIF block.
 */
#include "kits/pictures.h"

#include <cstring>

#include "kits/picture_formats.h"

namespace {

// A missing file is explained by errno, so nothing that can change errno belongs between the
// callers' opening of the stream and this check.
PictureResult OpenSource(std::unique_ptr<PictureSource> source, int page) {
    if (!source->file) return Error{source->name + ": " + std::strerror(errno)};
    if (page < 0) return Error{source->name + ": there is no such page."};
    unsigned char start[2048];
    const size_t count = std::fread(start, 1, sizeof start, source->file.get());
    // The test read has moved the stream on; the openers get it at its first byte again.
    std::rewind(source->file.get());
    if (count == 0) return Error{source->name + ": the file is empty or can't be read."};

    // A file shorter than 8 bytes gives a shorter head, and the comparisons below then simply
    // fail.
    const std::string_view whole(reinterpret_cast<char*>(start), count), head = whole.substr(0, 8);
    if (head.starts_with("II") || head.starts_with("MM")) return OpenTiff(std::move(source), page);
    const bool png = head == "\x89PNG\r\n\x1a\n", jpeg = head.starts_with("\xFF\xD8"), bmp = head.starts_with("BM");
    const bool cals = IsCals(whole);
    // These four hold one picture, so a higher page is refused here; TIFF and Qt get the page
    // number instead.
    if ((png || jpeg || bmp || cals) && page > 0) return Error{source->name + ": there is no such page."};
    if (png) return OpenPng(std::move(source));
    if (jpeg) return OpenJpeg(std::move(source));
    if (bmp) return OpenBmp(std::move(source));
    if (cals) return OpenCals(std::move(source));
    return OpenWithQt(std::move(source), page);
}

/// TIFF's directory as it lies in EXIF blocks, in both byte orders.
class ExifReader {
public:
    explicit ExifReader(std::span<const uint8_t> data) : m_data(data), m_little(!data.empty() && data[0] == 'I') {}
    uint32_t Number(size_t at, size_t size) const {
        // Subtracting keeps the check from overflowing: with 10 bytes, 4 from place 8 fail because
        // only 2 are left. Anything outside reads as 0.
        if (at > m_data.size() || size > m_data.size() - at) return 0;
        uint32_t value = 0;
        // The highest byte goes in first: 2C 01 in little order is taken as 01, then 2C, which
        // makes 300.
        for (size_t i = 0; i < size; ++i) value = value << 8 | m_data[at + (m_little ? size - 1 - i : i)];
        return value;
    }
    double Fraction(size_t at) const {
        const uint32_t below = Number(at + 4, 4);
        return below == 0 ? 0 : static_cast<double>(Number(at, 4)) / below;
    }

private:
    std::span<const uint8_t> m_data;
    bool m_little;
};

}  // namespace

void ReadExif(std::span<const uint8_t> exif, PictureInfo& info) {
    const ExifReader reader(exif);
    // An offset outside the block makes the count 0, and the loop doesn't run.
    const size_t directory = reader.Number(4, 4);
    const uint32_t count = reader.Number(directory, 2);
    double x = 0, y = 0, unit = 1;
    // Entries of 12 bytes follow a count of 2: with the directory at 8, the third starts at 34.
    // The block's end stops a count that is too large.
    for (uint32_t i = 0; i < count && directory + 2 + i * 12 < exif.size(); ++i) {
        const size_t entry = directory + 2 + i * 12;
        // A short lies at the front of its four-byte field. In big order 6 is 00 06 00 00, which
        // read as four bytes would be 393216.
        const uint32_t value = reader.Number(entry + 8, 2);
        switch (reader.Number(entry, 2)) {
            case 0x112: if (value >= 1 && value <= 8) info.orientation = static_cast<int>(value); break;
            // A fraction doesn't fit into the entry, which holds its offset instead.
            case 0x11A: x = reader.Fraction(reader.Number(entry + 8, 4)); break;
            case 0x11B: y = reader.Fraction(reader.Number(entry + 8, 4)); break;
            case 0x128: unit = value == 3 ? 2.54 : 1; break;
        }
    }
    // A density that the picture itself told stays. The unit is applied only here because its
    // entry may come after x and y: 118 per centimetre becomes 299.72 dpi.
    if (info.xDpi == 0 && x > 0 && y > 0) {
        info.xDpi = x * unit;
        info.yDpi = y * unit;
    }
}

Result<std::unique_ptr<PictureReader>> PictureReader::Open(const std::string& path, int page) {
    auto source = std::make_unique<PictureSource>();
    source->name = path;
    source->file.reset(std::fopen(path.c_str(), "rbe"));
    return OpenSource(std::move(source), page);
}

Result<std::unique_ptr<PictureReader>> PictureReader::OpenBytes(std::string bytes, int page) {
    if (bytes.empty()) return Error{"The picture is empty."};
    auto source = std::make_unique<PictureSource>();
    source->name = "Picture";
    // The stream reads straight from this buffer, so the bytes move in first and the pointer is
    // taken from their final place. The source has to live as long as the stream.
    source->bytes = std::move(bytes);
    source->file.reset(fmemopen(source->bytes.data(), source->bytes.size(), "rb"));
    return OpenSource(std::move(source), page);
}
