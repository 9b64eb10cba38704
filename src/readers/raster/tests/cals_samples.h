/*
 * Builds small files of the CALS family in memory for the tests, with TestPixel as the one source
 * of the picture. RawPart turns it into packed rows, Coded compresses them through a temporary
 * file, and Tiles does both for squares of 512 pixels. The builders of the single formats wrap
 * these bytes in headers, tables or directories, using Little and Big for numbers. CalsSamples
 * lists the results with the size and resolution a reader has to find.
 */
#pragma once

#include <tiffio.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

// Scans of one drawing in every form of the CALS family.

inline bool TestPixel(int x, int y) { return (x * x / 700 + y * y / 500) % 2 != 0; }

/// A part of the test picture in rows of whole bytes; white outside of it.
inline std::string RawPart(int left, int top, int width, int height, int pictureWidth, int pictureHeight) {
    // The buffer has the full size asked for and starts as zeros, which are white. Only the part
    // inside the picture is drawn: the tile at left = 512 of a picture 601 wide gets 89 columns,
    // and the rest stays white.
    std::string rows(static_cast<size_t>((width + 7) / 8 * height), '\0');
    for (int y = 0; y < std::min(height, pictureHeight - top); ++y)
        for (int x = 0; x < std::min(width, pictureWidth - left); ++x)
            if (TestPixel(left + x, top + y)) {
                char& byte = rows[static_cast<size_t>(y * ((width + 7) / 8) + x / 8)];
                // The shift binds tighter than the or, so x = 10 sets 0x20 in byte 1 of the row.
                // The cast is needed because the operands are promoted to int.
                byte = static_cast<char>(byte | 0x80 >> x % 8);
            }
    return rows;
}

/// Group 4, coded by the TIFF library.
inline std::string Coded(const std::string& rows, int width, int height) {
    char path[] = "/tmp/cals_XXXXXX";
    // mkstemp writes the name into the array, which therefore can't be a constant. Its descriptor
    // is closed at once because the library opens the file by name.
    close(mkstemp(path));
    TIFF* tiff = TIFFOpen(path, "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    // One strip takes the whole height, so strip 0 read back below is the complete coded picture.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height);
    // Zero bits mean white here, as in RawPart; the other setting would swap the colours.
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    // The library takes a pointer to non-const data, so it gets a copy.
    std::string copy = rows;
    TIFFWriteEncodedStrip(tiff, 0, copy.data(), static_cast<tmsize_t>(copy.size()));
    // Closing writes out the strip and the directory, without which the file couldn't be opened
    // for reading.
    TIFFClose(tiff);
    tiff = TIFFOpen(path, "r");
    std::string coded(static_cast<size_t>(TIFFRawStripSize(tiff, 0)), '\0');
    // A raw read returns the strip still compressed. Its size comes from the file, as it depends
    // on the picture.
    TIFFReadRawStrip(tiff, 0, coded.data(), static_cast<tmsize_t>(coded.size()));
    TIFFClose(tiff);
    std::remove(path);
    return coded;
}

// The lowest `count` bytes, the least significant first: Little(700, 2) is BC 02, and Big gives 02
// BC. Higher bytes are dropped without notice, so the value has to fit.
inline std::string Little(uint64_t value, int count) {
    std::string bytes;
    for (int i = 0; i < count; ++i) bytes += static_cast<char>(value >> (8 * i));
    return bytes;
}
inline std::string Big(uint64_t value, int count) {
    const std::string bytes = Little(value, count);
    return {bytes.rbegin(), bytes.rend()};
}

// Records are padded with spaces to 128 bytes each and the header to 2048, where the data of a
// type 1 file starts. A record must not exceed 128 characters, or the unsigned subtraction wraps
// to a huge length.
inline std::string TextHeader(int type, int width, int height) {
    std::string head;
    for (const std::string& record :
         {"rtype: " + std::to_string(type), std::string("rorient: 000,270"),
          "rpelcnt: " + std::to_string(width) + "," + std::to_string(height), std::string("rdensty: 0300")})
        head += record + std::string(128 - record.size(), ' ');
    return head + std::string(2048 - head.size(), ' ');
}

struct SampleTile {
    std::string data;
    bool coded = true;
};
/// Of 512 pixels a side; the first one is not coded when `mixed`.
inline std::vector<SampleTile> Tiles(int width, int height, bool mixed = false) {
    // Tiles go from left to right, then down: 1100 by 700 pixels give three columns and two rows.
    // Those at the right and bottom edges still have the full 512 by 512 pixels, filled up with
    // white.
    std::vector<SampleTile> tiles;
    for (int top = 0; top < height; top += 512)
        for (int left = 0; left < width; left += 512) {
            const std::string rows = RawPart(left, top, 512, 512, width, height);
            if (mixed && tiles.empty()) tiles.push_back({rows, false});
            else tiles.push_back({Coded(rows, 512, 512)});
        }
    return tiles;
}

// Identifier, length and contents as in ASN.1. Below 128 the length is one byte; above that 83
// announces three more, so 300 bytes give 83 00 01 2C. An open element has 80 for its length and
// is ended by two zero bytes instead.
inline std::string Element(int identifier, const std::string& contents, bool open = false) {
    const std::string length = open                    ? "\x80"
                               : contents.size() < 128 ? Big(contents.size(), 1)
                                                       : "\x83" + Big(contents.size(), 3);
    return Big(static_cast<uint64_t>(identifier), 1) + length + contents + (open ? std::string(2, '\0') : "");
}

/// The header tells a wrong size: that in the data counts.
inline std::string Type2(int width, int height, bool tiled, bool open) {
    // The last byte is added as a string of one character because it may be zero, which would end
    // a literal.
    const std::string coding = "\x58\x03\x07" + std::string(1, tiled ? '\x05' : '\x00');
    const std::string profile =
        Element(0xA0, Element(0xA2, Element(0xAA, Element(0xA0, Element(0xAA, Element(0x86, coding))))));
    const std::string size = Element(0x31, Element(0xA2, Element(0x80, Big(static_cast<uint64_t>(width), 2)) +
                                                             Element(0x81, Big(static_cast<uint64_t>(height), 2))));
    std::string content;
    // Untiled data is a single element; tiled data has one element per tile, in the order of
    // Tiles.
    if (!tiled) content = Element(0x04, Coded(RawPart(0, 0, width, height, width, height), width, height));
    else for (const SampleTile& tile : Tiles(width, height)) content += Element(0x04, tile.data);
    // An integer has two bytes and no length.
    return TextHeader(2, 50, 60) + profile + Element(0xA3, size + "\x02\x01\x02" + Element(0x30, content, open), open);
}

inline std::string TiledG4(int width, int height) {
    std::string table, data;
    for (const SampleTile& tile : Tiles(width, height, true)) {
        // Four bytes per tile: its number, a flag for uncoded data and the size. The uncoded tile
        // has 64 * 512 = 32768 bytes, which still fits the two bytes of the size.
        table += Little(table.size() / 4, 1) + (tile.coded ? '\0' : '\x80') + Little(tile.data.size(), 2);
        data += tile.data;
    }
    const size_t dataAt = 128 + table.size();
    // The width is stored in bytes, so it must be a multiple of 8: 896 becomes 112. The place of
    // the data is written with its high byte first, unlike the numbers around it; with four tiles
    // it is 128 + 16 = 144.
    std::string head = Little(128, 4) + Little(static_cast<uint64_t>(height), 2) +
                       Little(static_cast<uint64_t>(width / 8), 2) + Big(dataAt, 4) + Little(table.size() / 4, 1);
    head.resize(36, '\0');
    head += Little(4, 2) + Little(240, 2);
    head.resize(128, '\0');
    return head + table + data;
}

/// Tiles in reverse order, told by their positions. Each frame holds the same picture.
inline std::string TiffOfTiles(int width, int height, int frames = 1) {
    std::string file = "IIN1" + Little(0, 4);
    size_t link = 4;  // where the next directory's place goes
    for (; frames > 0; --frames) {
        std::vector<SampleTile> tiles = Tiles(width, height, true);
        std::reverse(tiles.begin(), tiles.end());
        std::string offsets, sizes, codings, positions;
        for (size_t i = 0; i < tiles.size(); ++i) {
            offsets += Little(file.size(), 4), sizes += Little(tiles[i].data.size(), 4);
            // Undoes the reversal: of six tiles the first one written gets position 5, the last
            // one 0. A reader that ignores the positions would show the tiles in the wrong places.
            codings += Little(tiles[i].coded ? 4 : 1, 2), positions += Little(tiles.size() - 1 - i, 2);
            file += tiles[i].data;
        }
        // Appends the bytes and returns the place where they start.
        const auto store = [&file](const std::string& bytes) { return file += bytes, file.size() - bytes.size(); };
        const size_t count = tiles.size();
        // The braces are evaluated in order, so the arrays are appended one after another before
        // the directory itself. The resolution is 118 per centimetre, or 299.72 per inch, which
        // CalsSamples expects as 300.
        const size_t entries[][4] = {{256, 3, 1, static_cast<size_t>(width)},
                                     {257, 3, 1, static_cast<size_t>(height)},
                                     {259, 3, 1, 4},
                                     {282, 5, 1, store(Little(118, 4) + Little(1, 4))},
                                     {296, 3, 1, 3},
                                     {324, 4, count, store(offsets)},
                                     {325, 4, count, store(sizes)},
                                     {33466, 3, count, store(codings)},
                                     {33467, 3, count, store(positions)}};
        // Only now is the directory's place known, since the calls of `store` have moved the end
        // of the file. It goes into the header for the first frame and into the previous directory
        // for later ones.
        file.replace(link, 4, Little(file.size(), 4));
        file += Little(std::size(entries), 2);
        for (const auto& entry : entries)
            file += Little(entry[0], 2) + Little(entry[1], 2) + Little(entry[2], 4) + Little(entry[3], 4);
        // Zero ends the chain until another frame overwrites it.
        link = file.size();
        file += Little(0, 4);
    }
    return file;
}

// Rows lie uncompressed right after the 8 bytes of the header. No resolution is written, so the
// 400 in CalsSamples has to come from the reader itself.
inline std::string TiffOfRows(int width, int height) {
    const std::string rows = RawPart(0, 0, width, height, width, height);
    std::string file = "IIN1" + Little(8 + rows.size(), 4) + rows + Little(5, 2);
    for (const auto& [tag, value] :
         {std::pair<size_t, size_t>{256, width}, {257, height}, {259, 1}, {273, 8}, {279, rows.size()}})
        file += Little(tag, 2) + Little(4, 2) + Little(1, 4) + Little(value, 4);
    return file + Little(0, 4);
}

struct CalsSample {
    const char* name;
    int width, height, dpi;
    std::string file;
};
// The width 601 leaves 7 unused bits in the last byte of a row, 896 leaves none, and 1100 needs a
// third column of tiles.
inline std::vector<CalsSample> CalsSamples(int height) {
    return {{"type 1", 601, height, 300,
             TextHeader(1, 601, height) + Coded(RawPart(0, 0, 601, height, 601, height), 601, height)},
            {"type 2", 601, height, 300, Type2(601, height, false, false)},
            {"type 2, tiled", 601, height, 300, Type2(601, height, true, false)},
            {"type 2, without lengths", 1100, height, 300, Type2(1100, height, true, true)},
            {"tiled Group 4", 896, height, 240, TiledG4(896, height)},
            {"a directory of tiles", 1100, height, 300, TiffOfTiles(1100, height)},
            {"a directory of rows", 601, height, 400, TiffOfRows(601, height)}};
}
