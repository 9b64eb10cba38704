/*
 * Allocates and frees the pixel memory of bitmaps and turns colours into pixel values and back for
 * each depth. Create takes the bits from the heap, from large pages or from a mapped scratch file,
 * and m_mapped tells the destructor how to give them back. A bitmap made by Rows owns no bits but
 * holds the one that does. SetPalette also works out m_greyRamp, which decides how PixelOf
 * searches, so a table changed past it would leave that search wrong.
 */
#include "platform/gdi/bitmap.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <limits>
#include <string>

#include "platform/memory.h"
#include "platform/paths.h"

namespace {

// Readers that take whole words may look a little beyond the last row.
constexpr size_t kSpareBytes = 16;
// Compared after the size has been multiplied out. Even 2^31 - 1 pixels of 4 bytes in 2^31 - 1
// rows, plus the spare bytes, fit into 64 bits, so the product can't wrap and slip below the
// limit.
constexpr size_t kMaxBytes = size_t{1} << 39;

// The weights add up to 1000, so a grey comes back unchanged; 500 rounds. Pure red gives (76245 +
// 500) / 1000 = 76.
int Luminance(int red, int green, int blue) { return (299 * red + 587 * green + 114 * blue + 500) / 1000; }

uint8_t* MapScratchFile(size_t bytes, std::string& failure) {
    // mkostemp writes the final name over the X's, so the path must be a string of our own.
    std::string path = JoinPath({PrivateTempFolder(), "picture-XXXXXX"});
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0) {
        failure = path + ": " + std::strerror(errno);
        return nullptr;
    }
    // The mapping keeps the nameless file alive; its space is freed with the last use, even when
    // the process dies.
    unlink(path.c_str());
    // The disk space is taken now: a full disk is told here and not by a signal while drawing.
    const int error = posix_fallocate(file, 0, static_cast<off_t>(bytes));
    // posix_fallocate returns its error and leaves errno alone, hence the two sources of the
    // message below.
    void* bits = error ? MAP_FAILED : mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (bits == MAP_FAILED) failure = "A scratch file of " + std::to_string(bytes >> 20) + " MB: " +
                                      std::strerror(error ? error : errno);
    // The mapping outlives the handle.
    close(file);
    return bits == MAP_FAILED ? nullptr : static_cast<uint8_t*>(bits);
}

}  // namespace

std::vector<PaletteEntry> GreyPalette(int count) {
    // At least two entries, or the division below would be by zero. With 16 entries the steps are
    // 17 apart: 0, 17 … 255.
    std::vector<PaletteEntry> palette(static_cast<size_t>(std::max(count, 2)));
    for (size_t i = 0; i < palette.size(); ++i) {
        const auto grey = static_cast<uint8_t>(255 * i / (palette.size() - 1));
        palette[i] = {grey, grey, grey, 0};
    }
    return palette;
}

Result<BitmapPtr> DeviceBitmap::Create(const Layout& layout) {
    const int depth = layout.bitsPerPixel;
    if (depth != 1 && depth != 4 && depth != 8 && depth != 16 && depth != 24 && depth != 32)
        return Error{"A picture can't have " + std::to_string(depth) + " bits per pixel."};
    // The smallest int has no positive counterpart, so std::abs couldn't turn it into a height.
    if (layout.width <= 0 || layout.height == 0 || layout.height == std::numeric_limits<int>::min())
        return Error{"The picture is empty."};

    // Early returns below run the destructor on a half-made bitmap: m_bits is null and m_mapped
    // false until the memory is there, and free takes null.
    const BitmapPtr bitmap(new DeviceBitmap);
    bitmap->m_width = layout.width;
    bitmap->m_height = std::abs(layout.height);
    bitmap->m_bitsPerPixel = depth;
    bitmap->m_topDown = layout.height < 0;
    // Rounded up to whole 32-bit words: 11 pixels of 24 bits are 264 bits, (264 + 31) / 32 = 9
    // words, 36 bytes.
    bitmap->m_stride = (static_cast<size_t>(layout.width) * static_cast<size_t>(depth) + 31) / 32 * 4;
    const size_t bytes = bitmap->ByteCount() + kSpareBytes;
    if (bytes > kMaxBytes) return Error{"The picture is too large."};
    if (layout.place == Place::ScratchFile) {
        std::string failure;
        bitmap->m_bits = MapScratchFile(bytes, failure);
        if (!bitmap->m_bits) return Error{failure};
        bitmap->m_mapped = true;
    } else {
        const bool large = bytes >= kLargePageSize;
        bitmap->m_bits = static_cast<uint8_t*>(large ? MapLargePages(bytes) : calloc(bytes, 1));
        if (!bitmap->m_bits)
            return Error{"There is not enough memory for a picture of " + std::to_string(layout.width) + " x " +
                         std::to_string(bitmap->m_height) + " pixels."};
        bitmap->m_mapped = large;
    }
    if (depth <= 8) {
        if (depth == 1)
            bitmap->m_palette = {{255, 255, 255, 0}, {0, 0, 0, 0}};
        else
            bitmap->m_palette = GreyPalette(1 << depth);
        // Called for an empty list too, since it sets m_greyRamp for the default table.
        bitmap->SetPalette(layout.palette);
    }
    return bitmap;
}

BitmapPtr DeviceBitmap::Rows(const BitmapPtr& whole, int top, int height) {
    BitmapPtr part(new DeviceBitmap);
    part->m_width = whole->m_width;
    part->m_height = height;
    part->m_bitsPerPixel = whole->m_bitsPerPixel;
    part->m_topDown = whole->m_topDown;
    part->m_greyRamp = whole->m_greyRamp;
    part->m_stride = whole->m_stride;
    // The part's row that comes first in memory. Bottom-up with 100 rows, top 10 and height 20
    // start at Row(29), 70 strides in; the part's own Row(0) lies 19 strides further, at 89, where
    // the whole has its row 10.
    part->m_bits = whole->Row(whole->m_topDown ? top : top + height - 1);
    // A copy: later changes to either table don't reach the other.
    part->m_palette = whole->m_palette;
    part->m_owner = whole;
    return part;
}

DeviceBitmap::~DeviceBitmap() {
    if (m_owner) return;
    if (m_mapped)
        UnmapLargePages(m_bits, ByteCount() + kSpareBytes);
    else
        free(m_bits);
}

void DeviceBitmap::SetPalette(std::span<const PaletteEntry> entries, size_t first) {
    for (size_t i = 0; i < entries.size() && first + i < m_palette.size(); ++i) m_palette[first + i] = entries[i];
    // A ramp is all grey and never gets darker from one entry to the next, as the binary search in
    // PixelOf requires. Two-entry tables are left to the distance search.
    m_greyRamp = m_palette.size() > 2;
    for (size_t i = 0; i < m_palette.size() && m_greyRamp; ++i) {
        const PaletteEntry& entry = m_palette[i];
        m_greyRamp = entry.red == entry.green && entry.green == entry.blue &&
                     (i == 0 || entry.red >= m_palette[i - 1].red);
    }
}

uint32_t DeviceBitmap::PixelOf(ColorRef color) const {
    const uint32_t red = RedOf(color), green = GreenOf(color), blue = BlueOf(color);
    if (m_bitsPerPixel >= 24) return red << 16 | green << 8 | blue;
    if (m_bitsPerPixel == 16) return red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
    if (m_greyRamp) {
        const int grey = Luminance(RedOf(color), GreenOf(color), BlueOf(color));
        const auto above = std::lower_bound(m_palette.begin(), m_palette.end(), grey,
                                            [](const PaletteEntry& entry, int value) { return entry.red < value; });
        if (above == m_palette.end()) {
            // The last step may be shared by several entries; the first of them is the answer for every brighter grey.
            return static_cast<uint32_t>(std::lower_bound(m_palette.begin(), m_palette.end(), m_palette.back().red,
                                                          [](const PaletteEntry& entry, int value) {
                                                              return entry.red < value;
                                                          }) -
                                         m_palette.begin());
        }
        auto best = above;
        // Of the two neighbours the nearer wins, and a tie goes to the brighter. In a table of 16
        // greys, 20 lies between 17 and 34; 3 is less than 14, so the index is 1.
        if (above != m_palette.begin() && grey - (above - 1)->red < above->red - grey) best = above - 1;
        return static_cast<uint32_t>(best - m_palette.begin());
    }
    uint32_t best = 0;
    int64_t bestDistance = std::numeric_limits<int64_t>::max();
    for (size_t i = 0; i < m_palette.size(); ++i) {
        const int64_t r = m_palette[i].red - int(red), g = m_palette[i].green - int(green),
                      b = m_palette[i].blue - int(blue);
        const int64_t distance = 299 * r * r + 587 * g * g + 114 * b * b;
        // Only a smaller distance replaces the best, so among equal entries the lowest index wins.
        if (distance < bestDistance) {
            bestDistance = distance;
            best = static_cast<uint32_t>(i);
        }
    }
    return best;
}

ColorRef DeviceBitmap::ColorOf(uint32_t pixel) const {
    if (m_bitsPerPixel >= 24)
        return Rgb(static_cast<int>(pixel >> 16), static_cast<int>(pixel >> 8), static_cast<int>(pixel));
    if (m_bitsPerPixel == 16) {
        const auto widen = [pixel](int shift) {
            const int five = static_cast<int>(pixel >> shift & 31);
            // The high bits are repeated below, so 31 becomes 255 and not 248, and 16 becomes 132.
            // PixelOf shifts them out again.
            return five << 3 | five >> 2;
        };
        return Rgb(widen(10), widen(5), widen(0));
    }
    return pixel < m_palette.size() ? m_palette[pixel].Color() : kBlack;
}

uint32_t DeviceBitmap::GetPixelValue(int x, int y) const {
    const uint8_t* row = Row(y);
    const auto column = static_cast<size_t>(x);
    switch (m_bitsPerPixel) {
        // Column 10 is in byte 1, shifted down by 5.
        case 1: return row[column / 8] >> (7 - column % 8) & 1u;
        case 4: return row[column / 2] >> (column % 2 ? 0 : 4) & 15u;
        case 8: return row[column];
        case 16: return row[2 * column] | static_cast<uint32_t>(row[2 * column + 1]) << 8;
        default: {
            // The spare byte of 32-bit pixels is not read; the top byte of the answer is 0.
            const uint8_t* pixel = row + column * static_cast<size_t>(m_bitsPerPixel / 8);
            return pixel[0] | static_cast<uint32_t>(pixel[1]) << 8 | static_cast<uint32_t>(pixel[2]) << 16;
        }
    }
}

void DeviceBitmap::SetPixelValue(int x, int y, uint32_t pixel) {
    uint8_t* row = Row(y);
    const auto column = static_cast<size_t>(x), depth = static_cast<size_t>(m_bitsPerPixel);
    if (depth >= 8) {
        for (size_t i = 0; i < depth / 8; ++i) row[column * depth / 8 + i] = static_cast<uint8_t>(pixel >> 8 * i);
        return;
    }
    const size_t shift = 8 - depth - column * depth % 8;
    uint8_t& byte = row[column * depth / 8];
    // The pixel must fit the depth, or its upper bits would run into the neighbours on the left.
    byte = static_cast<uint8_t>((byte & ~(((1u << depth) - 1) << shift)) | pixel << shift);
}

void DeviceBitmap::Fill(ColorRef color) {
    const uint32_t pixel = PixelOf(color);
    if (m_bitsPerPixel <= 8 || color == kWhite || color == kBlack) {
        // Factors by depth that repeat an index through a byte: 0xFF for 1 bit, 0x11 for 4 (index
        // 5 gives 0x55), 1 for 8. Deeper black and white have equal bytes throughout; the bits
        // this sets beyond the colour are ignored by ColorOf.
        static constexpr uint32_t kRepeat[] = {0, 0xFF, 0, 0, 0x11, 0, 0, 0, 1};
        const uint32_t byte = m_bitsPerPixel <= 8 ? pixel * kRepeat[m_bitsPerPixel] : color & 255;
        std::memset(m_bits, static_cast<int>(byte), ByteCount());
        return;
    }
    // The first row in memory is built byte by byte, then copied with its padding to the others.
    uint8_t* first = m_bits;
    const auto bytes = static_cast<size_t>(m_bitsPerPixel / 8);
    for (size_t i = 0; i < static_cast<size_t>(m_width) * bytes; ++i)
        first[i] = i % bytes == 3 ? 0 : static_cast<uint8_t>(pixel >> 8 * (i % bytes));
    for (int row = 1; row < m_height; ++row)
        std::memcpy(m_bits + static_cast<size_t>(row) * m_stride, first, m_stride);
}
