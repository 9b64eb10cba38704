/*
 * Checks PictureReader against pictures whose pixels are known beforehand, written by libtiff,
 * libjpeg, libpng and Qt or put together byte by byte. A test opens a picture by path or from
 * bytes, compares what Info() says, makes a buffer of RowBytes() and calls ReadRow from top to
 * bottom. Rows are expected as bits with 1 for black, as one grey byte a pixel, or as red, green
 * and blue. A false from ReadRow stands both for the end of the picture and for damage, so the
 * tests of damaged files look at how many rows came before it.
 */
#include "kits/pictures.h"

#include <cstdio>

#include <gtest/gtest.h>
#include <jpeglib.h>
#include <png.h>
#include <tiffio.h>

#include <QBuffer>
#include <QImage>
#include <QImageWriter>
#include <QTemporaryDir>
#include <random>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// Google Test makes a new object for each test, so a test never meets files of another one. Within
// a test, cases may use the same name again, such as map.tif or colours; the later case then
// overwrites the file, which must have been read by that time.
class Pictures : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }

    /// A one-bit sheet whose pixel is black where (x / 3 + y) % 5 is 0.
    static bool Black(uint32_t x, uint32_t y) { return (x / 3 + y) % 5 == 0; }

    // One way to store the same sheet. The name becomes the file name, so two kinds in one test
    // need different names. `tile` is both width and height of a tile, and TIFF wants multiples of
    // 16 there.
    struct Tiff {
        const char* name;
        uint16_t compression, photometric;
        uint32_t tile;  // 0: strips
        int pages;
    };
    // Writes `pages` sheets with the same pattern, each one row taller than the one before: with a
    // height of 50, three pages have 50, 51 and 52 rows. A reader that opens the wrong page is
    // thus found out by its height.
    std::string WriteOneBit(const Tiff& kind, uint32_t width, uint32_t height) {
        const std::string path = Path(std::string(kind.name) + ".tif");
        TIFF* tiff = TIFFOpen(path.c_str(), "w");
        for (int page = 0; page < kind.pages; ++page) {
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height + static_cast<uint32_t>(page));
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
            TIFFSetField(tiff, TIFFTAG_COMPRESSION, kind.compression);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, kind.photometric);
            // This is orientation 6 in the file. Being other than the default of 1, it shows that
            // the tag is really read.
            TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP);
            // Both ways mean 400 by 200 dots per inch. Strips give it per centimetre, 400 / 2.54 =
            // 157.48, which the reader has to convert; tiles give 400 without a unit, which it has
            // to take as it is.
            const double unit = kind.tile ? 1 : 2.54;
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, kind.tile ? RESUNIT_NONE : RESUNIT_CENTIMETER);
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 400 / unit);
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 200 / unit);
            // The number of pixels that one call of `row` makes: a tile's width, or the whole line
            // for strips.
            const uint32_t cell = kind.tile ? kind.tile : width;
            if (kind.tile) {
                TIFFSetField(tiff, TIFFTAG_TILEWIDTH, kind.tile);
                TIFFSetField(tiff, TIFFTAG_TILELENGTH, kind.tile);
            } else {
                // The height is no multiple of 7, so the last strip is a short one: 50 rows make
                // seven full strips and one of a single row.
                TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 7);
            }
            // The pattern is first made with 1 for black. Where the smallest value means black,
            // all bits are turned over, those that fill up the last byte included.
            const uint8_t flip = kind.photometric == PHOTOMETRIC_MINISBLACK ? 0xFF : 0;
            // Makes the bits from column `left` on, leftmost pixel in the highest bit. In tiles it
            // runs on past the edges of the sheet: with a width of 77 and tiles of 32, the third
            // tile covers columns 64 to 95. The pattern simply continues there, and the test
            // compares only columns below the width.
            const auto row = [&](uint32_t left, uint32_t y) {
                std::vector<uint8_t> bits((cell + 7) / 8, 0);
                for (uint32_t x = 0; x < cell; ++x)
                    if (Black(left + x, y)) bits[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                for (uint8_t& b : bits) b ^= flip;
                return bits;
            };
            if (!kind.tile)
                for (uint32_t y = 0; y < height + static_cast<uint32_t>(page); ++y)
                    TIFFWriteScanline(tiff, row(0, y).data(), y);
            else
                for (uint32_t top = 0; top < height + static_cast<uint32_t>(page); top += cell)
                    for (uint32_t left = 0; left < width; left += cell) {
                        // libtiff takes whole tiles only, so the rows below the sheet's last one
                        // are filled too. Each row of a tile begins at a new byte, which holds as
                        // the tile widths are multiples of 8.
                        std::vector<uint8_t> tile;
                        for (uint32_t y = 0; y < cell; ++y)
                            for (uint8_t b : row(left, top + y)) tile.push_back(b);
                        TIFFWriteTile(tiff, tile.data(), left, top, 0, 0);
                    }
            // Ends this page and clears the fields for the next one, which is why the loop sets
            // all of them again for each page.
            TIFFWriteDirectory(tiff);
        }
        // Must come before anyone reads the path, as parts of the file may still be in memory
        // until then.
        TIFFClose(tiff);
        return path;
    }

    /// A row of pixels; `alpha`: every second one is transparent, or half so where colours are stored multiplied with it.
    static void WriteColours(const std::string& path, const std::vector<uint8_t>& pixels, size_t samples, int photometric,
                             const std::string& profile, bool separate, uint16_t alpha) {
        // `pixels` has `samples` bytes for each pixel, pixel after pixel, whatever layout the file
        // gets. `clear` adds one more sample for the opacity; `multiplied` says that the colours
        // are scaled by it.
        const bool clear = alpha != EXTRASAMPLE_UNSPECIFIED, multiplied = alpha == EXTRASAMPLE_ASSOCALPHA;
        TIFF* tiff = TIFFOpen(path.c_str(), "w");
        const size_t width = pixels.size() / samples, stored = samples + (clear ? 1 : 0);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, static_cast<uint32_t>(width));
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, static_cast<int>(stored));
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, separate ? PLANARCONFIG_SEPARATE : PLANARCONFIG_CONTIG);
        // The number of samples per pixel has to be set before this, since libtiff checks the
        // count of extra samples against it.
        if (clear) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
        if (!profile.empty())
            TIFFSetField(tiff, TIFFTAG_ICCPROFILE, static_cast<uint32_t>(profile.size()), profile.data());
        std::vector<uint8_t> row;
        // Goes through the bytes in the order of the file and finds pixel and sample for each.
        // With 6 pixels of 4 samples, byte 7 is sample 3 of pixel 1 when samples lie together, but
        // sample 1 of pixel 1 when each has a plane of its own.
        for (size_t i = 0; i < width * stored; ++i) {
            const size_t x = separate ? i % width : i / stored, sample = separate ? i / width : i % stored;
            const int opacity = x % 2 == 0 ? 255 : multiplied ? 128 : 0;
            // The extra sample starts as 255, so that the scaling below turns it into the opacity
            // itself. A colour of 180 at opacity 128 is stored as 180 * 128 / 255 = 90 if
            // multiplied; otherwise it stays 180, even where the pixel is fully transparent.
            const int value = sample < samples ? pixels[x * samples + sample] : 255;
            row.push_back(static_cast<uint8_t>(sample == samples || multiplied ? value * opacity / 255 : value));
        }
        // Samples that lie together are one line, written in one call. Separate planes need a call
        // each, with `width` bytes from the place where the plane begins in `row`.
        for (size_t plane = 0; plane < (separate ? stored : 1); ++plane)
            TIFFWriteScanline(tiff, &row[plane * width], 0, static_cast<uint16_t>(plane));
        TIFFClose(tiff);
    }

    // JPEG codes blocks of 8 x 8, and colour at half the resolution makes such a block cover 16
    // pixels. With 16 columns for each colour, no block holds two of them.
    static constexpr size_t kJpegCell = 16;  // pixels, so that neighbours don't mix
    // Spreads each pixel over a cell of 16 columns and 8 rows, so six pixels make a picture of 96
    // x 8. Four samples are taken as inks, others as RGB. `inverted` stores the complement of each
    // value and adds the Adobe marker, which tells readers of inks to turn them back.
    static void WriteJpeg(const std::string& path, const std::vector<uint8_t>& pixels, size_t samples,
                          const std::string& profile, bool inverted) {
        jpeg_compress_struct jpeg;
        jpeg_error_mgr errors;
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_compress(&jpeg);
        std::FILE* file = std::fopen(path.c_str(), "wb");
        jpeg_stdio_dest(&jpeg, file);
        jpeg.image_width = static_cast<JDIMENSION>(pixels.size() / samples * kJpegCell);
        jpeg.image_height = 8;
        jpeg.input_components = static_cast<int>(samples);
        jpeg.in_color_space = samples == 4 ? JCS_CMYK : JCS_RGB;
        // Chooses its settings by the colour space and the number of components, so these come
        // first. Quality and marker come after it, or they would be overwritten: for inks the
        // defaults switch the Adobe marker on.
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, 100, TRUE);
        jpeg.write_Adobe_marker = inverted;
        jpeg_start_compress(&jpeg, TRUE);
        // libjpeg accepts the profile only between the start of compression and the first line of
        // pixels.
        if (!profile.empty())
            jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET*>(profile.data()),
                                   static_cast<unsigned>(profile.size()));
        std::vector<uint8_t> row;
        // Finds the pixel for each byte of the wide line. For RGB, byte 50 is in column 16, which
        // belongs to cell 1, and is its third sample: index 1 * 3 + 2 = 5.
        for (size_t i = 0; i < jpeg.image_width * samples; ++i)
            row.push_back(pixels[i / samples / kJpegCell * samples + i % samples] ^ (inverted ? 0xFF : 0));
        JSAMPROW line = row.data();
        while (jpeg.next_scanline < jpeg.image_height) jpeg_write_scanlines(&jpeg, &line, 1);
        // Writes out what is still buffered, so the file has to stay open until after it.
        jpeg_finish_compress(&jpeg);
        jpeg_destroy_compress(&jpeg);
        std::fclose(file);
    }

    // Removed with all its files when the object of the test goes.
    QTemporaryDir m_folder;
};

// Width 77 leaves three unused bits in the last byte of a row, and 50 rows end within a strip or a
// row of tiles. The same pattern must come out whatever compression, layout or meaning of 0 was
// used.
TEST_F(Pictures, OneBitTiffsOfAllKindsGiveTheSameRows) {
    const uint32_t width = 77, height = 50;
    for (const Tiff& kind : {Tiff{"g4", COMPRESSION_CCITTFAX4, PHOTOMETRIC_MINISWHITE, 0, 1},
                             {"g3", COMPRESSION_CCITTFAX3, PHOTOMETRIC_MINISWHITE, 0, 1},
                             {"packed", COMPRESSION_PACKBITS, PHOTOMETRIC_MINISBLACK, 0, 1},
                             {"pages", COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 0, 3},
                             {"tiles", COMPRESSION_CCITTFAX4, PHOTOMETRIC_MINISWHITE, 32, 2},
                             {"tiles-lzw", COMPRESSION_LZW, PHOTOMETRIC_MINISBLACK, 16, 1}}) {
        SCOPED_TRACE(kind.name);
        const std::string path = WriteOneBit(kind, width, height);
        auto bytes = ReadWholeFile(path);
        ASSERT_TRUE(bytes);
        for (const bool memory : {false, true}) {
            // Opens the last page, so files with more than one page also show that the number is
            // heeded.
            const int page = kind.pages - 1;
            auto opened = memory ? PictureReader::OpenBytes(bytes.Value(), page) : PictureReader::Open(path, page);
            ASSERT_TRUE(opened) << opened.Failure().text;
            PictureReader& reader = *opened.Value();
            EXPECT_EQ(reader.Info().height, height + page);
            EXPECT_EQ(reader.Info().bitsPerPixel, 1);
            EXPECT_EQ(reader.Info().pages, kind.pages);
            EXPECT_EQ(reader.Info().orientation, 6);
            EXPECT_NEAR(reader.Info().xDpi, 400, 0.01);
            EXPECT_NEAR(reader.Info().yDpi, 200, 0.01);
            std::vector<uint8_t> row(reader.RowBytes());
            const uint32_t start = memory ? reader.RowsApart() : 0;  // the second strip or row of tiles
            // Makes sure that the second round really starts further down; a distance of 0 would
            // only repeat the first one.
            EXPECT_EQ(start != 0, memory);
            // Called before the first ReadRow. The row that comes next must then be row `start` of
            // the picture, which the comparison with Black(x, y) proves.
            reader.StartAt(start);
            for (uint32_t y = start; y < reader.Info().height; ++y) {
                ASSERT_TRUE(reader.ReadRow(row));
                for (uint32_t x = 0; x < width; ++x)
                    ASSERT_EQ(row[x / 8] >> (7 - x % 8) & 1, Black(x, y)) << x << "," << y;
            }
            EXPECT_FALSE(reader.ReadRow(row)) << "a row after the last one";
        }
        // Pages count from 0, so this is the first number behind the last page.
        EXPECT_FALSE(PictureReader::Open(path, kind.pages));
    }
}

// A picture called reduced counts as a page unless a larger one is there for it to be a copy of.
// Masks don't count here. The number of pages may thus be smaller than that of the pictures in the
// file.
TEST_F(Pictures, SmallerCopiesAndMasksBehindThePagesAreNone) {
    // `kind` is the bit field of the TIFF tag: 1 for a reduced picture, 4 for a mask, 5 for a
    // reduced mask.
    struct Stored { uint32_t kind, width; };
    struct Case { const char* name; std::vector<Stored> pictures; int pages; };
    for (const Case& c : {Case{"a map", {{0, 32}, {1, 16}, {1, 8}}, 1},
                          {"a map with a mask", {{0, 32}, {4, 32}, {1, 16}, {5, 16}}, 1},
                          {"two maps", {{0, 16}, {0, 32}, {1, 8}, {1, 16}}, 2},
                          {"all called reduced", {{1, 32}, {1, 16}, {1, 32}, {1, 16}}, 4},
                          {"called reduced, but as large", {{0, 32}, {1, 32}}, 2}}) {
        SCOPED_TRACE(c.name);
        TIFF* tiff = TIFFOpen(Path("map.tif").c_str(), "w");
        for (const Stored& picture : c.pictures) {
            TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, picture.kind);
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, picture.width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
            // Four bytes are enough for the widest picture, 32 pixels of one bit, which is
            // libtiff's default depth. Only sizes matter here, so the row stays empty.
            TIFFWriteScanline(tiff, std::array<uint8_t, 4>().data(), 0);
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
        EXPECT_EQ(PictureReader::Open(Path("map.tif")).Value()->Info().pages, c.pages);
        // Jobs of earlier versions may have a row for each.
        const int last = static_cast<int>(c.pictures.size()) - 1;
        // Pictures that aren't counted can still be opened by their place in the file. In "a map"
        // there is 1 page, yet number 2 gives the copy of width 8. The count in Info() is
        // therefore no limit for the number passed to Open.
        EXPECT_EQ(PictureReader::Open(Path("map.tif"), last).Value()->Info().width, c.pictures.back().width);
    }
}

/// What Qt wrote is compared pixel by pixel with what came back.
TEST_F(Pictures, FormatsOfPhotosAndScreens) {
    // All values stay within a byte: red goes up to 240, green to 220, and blue falls from 200 to
    // 140. Red and blue run against each other, so exchanged channels show. The odd width makes
    // one-bit rows end within a byte.
    QImage color(61, 23, QImage::Format_RGB32);
    for (int y = 0; y < color.height(); ++y)
        for (int x = 0; x < color.width(); ++x) color.setPixel(x, y, qRgb(x * 4, y * 10, 200 - x));
    // Dots per metre: 7874 * 0.0254 is 200 per inch, 11811 * 0.0254 is 300. Set before the
    // conversions below, which carry it over to the other images.
    color.setDotsPerMeterX(7874);
    color.setDotsPerMeterY(11811);
    const QImage grey = color.convertToFormat(QImage::Format_Grayscale8);
    const QImage mono = color.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither);
    const QImage palette = color.convertToFormat(QImage::Format_Indexed8);
    // `bits` is the depth of the rows handed out, `stored` the depth reported for the file. A
    // palette of 8 bits is handed out as 24 bits of colour. Only JPEG, which loses detail even at
    // quality 100, gets a tolerance.
    struct Case { const char* name; const QImage& image; int bits; int stored; int tolerance; };
    for (const Case& c : {Case{"color.png", color, 24, 24, 0},
                          {"grey.png", grey, 8, 8, 0},
                          {"mono.png", mono, 1, 1, 0},
                          {"palette.png", palette, 24, 8, 0},
                          {"color.jpg", color, 24, 24, 40},
                          {"grey.jpg", grey, 8, 8, 6},
                          {"color.bmp", color, 24, 24, 0},
                          {"mono.bmp", mono, 1, 1, 0},
                          {"palette.bmp", palette, 24, 8, 0},
                          {"color.ppm", color, 24, 32, 0}}) {
        SCOPED_TRACE(c.name);
        QImageWriter writer(QString::fromStdString(Path(c.name)));
        writer.setQuality(100);
        ASSERT_TRUE(writer.write(c.image));
        auto opened = PictureReader::Open(Path(c.name));
        ASSERT_TRUE(opened) << opened.Failure().text;
        PictureReader& reader = *opened.Value();
        EXPECT_EQ(reader.Info().bitsPerPixel, c.bits);
        EXPECT_EQ(reader.Info().storedBitsPerPixel, c.stored);
        // PPM has no place for a resolution.
        if (!std::string(c.name).ends_with("ppm")) {
            EXPECT_NEAR(reader.Info().xDpi, 200, 0.5);
            EXPECT_NEAR(reader.Info().yDpi, 300, 0.5);
        }
        std::vector<uint8_t> row(reader.RowBytes());
        for (int y = 0; y < c.image.height(); ++y) {
            ASSERT_TRUE(reader.ReadRow(row));
            for (int x = 0; x < c.image.width(); ++x) {
                const QRgb want = c.image.pixel(x, y);
                // Rows have no gaps between pixels: at 24 bits, pixel 2 begins at byte 6. One-bit
                // pixels have no byte of their own and are picked out by a shift instead.
                const uint8_t* p = c.bits == 1 ? nullptr : &row[x * c.bits / 8];
                const QRgb got = c.bits == 1   ? (row[x / 8] >> (7 - x % 8) & 1 ? qRgb(0, 0, 0) : qRgb(255, 255, 255))
                                 : c.bits == 8 ? qRgb(p[0], p[0], p[0])
                                               : qRgb(p[0], p[1], p[2]);
                ASSERT_LE(std::abs(qRed(want) - qRed(got)), c.tolerance) << x << "," << y;
                ASSERT_LE(std::abs(qBlue(want) - qBlue(got)), c.tolerance) << x << "," << y;
            }
        }
    }
}

/// Inks and colours of a profile, as numbers of another program say.
TEST_F(Pictures, InksAndProfilesGiveTheColoursThatTheyMean) {
    // Each table below holds six pixels, so its length tells the samples per pixel: 24 values make
    // 4 inks, 18 make 3 colours.
    constexpr uint32_t kWidth = 6;
    const std::vector<uint8_t> inks{0,  0,  0,  0, 180, 40, 220, 20, 20,  180, 220, 40,
                                    0,  0,  0,  128, 255, 255, 0, 0, 100, 80,  80,  0};
    const std::vector<uint8_t> rgb{200, 100, 50, 64, 160, 64, 255, 255, 255, 128, 128, 128, 255, 0, 0, 0, 0, 0};
    const std::vector<uint8_t> byProfile{255, 255, 255, 81, 152, 82, 195, 94, 49, 147, 149, 152, 46, 48, 146, 162, 162, 163};
    const std::vector<uint8_t> plain{255, 255, 255, 74, 155, 73, 193, 76, 41, 145, 143, 144, 46, 49, 146, 158, 159, 159};
    const std::vector<uint8_t> wide{227, 100, 42, 0, 161, 52, 255, 255, 255, 129, 129, 129, 255, 0, 0, 0, 0, 0};
    // As signed numbers around 0: L, a, b of the colours in `rgb`.
    const std::vector<uint8_t> lab{138, 38, 46, 150, 212, 40, 255, 0, 0, 137, 0, 0, 138, 81, 70, 0, 0, 0};
    // The JPEG kinds must stay last, as the code below recognises them by `>= kJpeg`.
    enum Kind { kTiff, kLabTiff, kSeparateTiff, kClearTiff, kHalfClearTiff, kJpeg, kInvertedJpeg };
    struct Case {
        Kind kind;
        const std::vector<uint8_t>& stored;
        const char* profile;
        const std::vector<uint8_t>& wanted;
        int tolerance = 2;
    };
    for (const Case& c : {Case{kTiff, inks, "", plain},
                          {kSeparateTiff, inks, "", plain},
                          {kClearTiff, inks, "", plain},
                          {kHalfClearTiff, inks, "default_cmyk", byProfile, 3},
                          {kLabTiff, lab, "", rgb, 2},
                          {kTiff, inks, "default_cmyk", byProfile},
                          {kTiff, inks, "a98", plain},  // one for other pixels
                          {kTiff, rgb, "a98", wide},
                          {kTiff, rgb, "srgb", rgb, 0},
                          {kJpeg, inks, "", plain, 8},
                          {kInvertedJpeg, inks, "default_cmyk", byProfile, 8},
                          {kJpeg, rgb, "a98", wide, 12}}) {
        SCOPED_TRACE(testing::Message() << "kind " << c.kind << ", profile " << c.profile);
        std::string profile;
        // The profiles are those that Ghostscript installs, so the machine that runs this test
        // needs them in that folder.
        if (*c.profile)
            profile = ReadWholeFile(std::string("/usr/share/color/icc/ghostscript/") + c.profile + ".icc").Value();
        const std::string path = Path("colours");
        const size_t samples = c.stored.size() / kWidth;
        if (c.kind >= kJpeg) WriteJpeg(path, c.stored, samples, profile, c.kind == kInvertedJpeg);
        else
            WriteColours(path, c.stored, samples,
                         c.kind == kLabTiff ? PHOTOMETRIC_CIELAB
                         : samples == 4     ? PHOTOMETRIC_SEPARATED
                                            : PHOTOMETRIC_RGB,
                         profile, c.kind == kSeparateTiff,
                         c.kind == kClearTiff       ? EXTRASAMPLE_UNASSALPHA
                         : c.kind == kHalfClearTiff ? EXTRASAMPLE_ASSOCALPHA
                                                    : EXTRASAMPLE_UNSPECIFIED);
        const auto picture = PictureReader::Open(path);
        ASSERT_TRUE(picture) << picture.Failure().text;
        std::vector<uint8_t> row(picture.Value()->RowBytes());
        ASSERT_TRUE(picture.Value()->ReadRow(row));
        for (size_t x = 0; x < kWidth; ++x)
            for (size_t i = 3 * x; i < 3 * x + 3; ++i) {
                // For JPEG this looks at the middle of the cell, furthest from its neighbours. Red
                // of pixel 1 has i = 3, which gives 3 + 45 + 24 = 72, the first byte of column 24,
                // or 8 columns into the cell that starts at 16.
                const size_t from = c.kind >= kJpeg ? i + x * 3 * (kJpegCell - 1) + 3 * kJpegCell / 2 : i;
                // How much white shows through, out of 255. Odd pixels were written with opacity 0
                // or 128, which leaves 255 or 127; even ones are opaque.
                const int paper = x % 2 == 0 ? 0 : c.kind == kClearTiff ? 255 : c.kind == kHalfClearTiff ? 127 : 0;
                // Transparent pixels are expected as if laid on white paper. A wanted 81 under
                // half opacity becomes (81 * 128 + 255 * 127) / 255 = 167.
                EXPECT_NEAR(row[from], (c.wanted[i] * (255 - paper) + 255 * paper) / 255, c.tolerance) << "pixel " << x;
            }
    }
}

// A PNG of 16 bits can hold amounts of light instead of screen values. 14146 of 65535 is about
// 0.216 of full light, which the sRGB curve turns into 0.502, or 128 of 255. Merely dropping the
// low byte would give 55.
TEST_F(Pictures, LightIsShownAsTheScreenCodesIt) {
    for (const png_uint_32 format : {PNG_FORMAT_LINEAR_Y, PNG_FORMAT_LINEAR_RGB}) {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = image.height = 1;
        image.format = format;
        const std::array<uint16_t, 3> half{14146, 14146, 14146};
        // The first 0 keeps 16 bits with linear values; converting to 8 bits here would apply the
        // curve before the reader sees it. The grey format uses only the first of the three
        // numbers.
        ASSERT_TRUE(png_image_write_to_file(&image, Path("light.png").c_str(), 0, half.data(), 0, nullptr));
        const auto picture = PictureReader::Open(Path("light.png"));
        ASSERT_TRUE(picture) << picture.Failure().text;
        std::vector<uint8_t> row(picture.Value()->RowBytes());
        ASSERT_TRUE(picture.Value()->ReadRow(row));
        EXPECT_NEAR(row[0], 128, 2);
    }
}

/// The directory of an icon file may tell another size and depth than the picture has.
TEST_F(Pictures, IconsGoByTheirPictureNotByTheirDirectory) {
    QImage dot(2, 2, QImage::Format_RGB32);
    dot.fill(QColor(10, 20, 30));
    QByteArray png;
    QBuffer buffer(&png);
    buffer.open(QIODevice::WriteOnly);
    ASSERT_TRUE(dot.save(&buffer, "PNG"));
    // The length is given because the text contains zeros, at the first of which a plain
    // conversion to a string would stop.
    std::string icon("\0\0\1\0\1\0" "\xFF\xFF\0\0\1\0\x18\0", 14);
    // The size of the PNG, low byte first. Two bytes do for this tiny picture. The offset that
    // follows, 0x16 or 22, is the length of all that precedes the PNG: 14 + 2 + 6 bytes.
    icon += static_cast<char>(png.size());
    icon += static_cast<char>(png.size() >> 8);
    icon += std::string("\0\0\x16\0\0\0", 6) + png.toStdString();

    auto picture = PictureReader::OpenBytes(icon);
    ASSERT_TRUE(picture) << picture.Failure().text;
    EXPECT_EQ(picture.Value()->Info().width, 2u);
    EXPECT_EQ(picture.Value()->Info().height, 2u);
    std::vector<uint8_t> row(picture.Value()->RowBytes());
    ASSERT_TRUE(picture.Value()->ReadRow(row));
    // Two pixels in the order red, green, blue, with no filling at the end of the row.
    EXPECT_EQ(row, (std::vector<uint8_t>{10, 20, 30, 10, 20, 30}));
}

TEST_F(Pictures, GarbageBehindDamagedFaxCodesIsNoPicture) {
    const std::string path = WriteOneBit({"g4", COMPRESSION_CCITTFAX4, PHOTOMETRIC_MINISWHITE, 0, 1}, 1000, 800);
    std::string bytes = ReadWholeFile(path).Value();
    for (size_t i = 0; i < 8; ++i) bytes[200 + i] = '\0';  // no code begins with so many zeros
    // The result of OpenBytes is gone after this statement, so the reader is moved out of it.
    // Opening has to succeed despite the damage; it is reading that must fail.
    auto picture = std::move(PictureReader::OpenBytes(bytes).Value());
    std::vector<uint8_t> row(picture->RowBytes());
    bool whole = true;
    // Stops at the first row that is refused. Which one that is doesn't matter, as long as not all
    // 800 are passed off as good.
    for (uint32_t y = 0; whole && y < 800; ++y) whole = bool(picture->ReadRow(row));
    EXPECT_FALSE(whole);
}

/// 100 x 60 pixels. Codes of 8 bits: a pixel each, and a new beginning before they would get longer.
std::string MakeGif() {
    std::string gif = "GIF89a" + std::string("\x64\0\x3C\0\xE6\0\0", 7);
    for (int i = 0; i < 128; ++i) gif += std::string(3, static_cast<char>(2 * i));
    gif += std::string("\x21\xF9\4\0\0\0\0\0,\0\0\0\0\x64\0\x3C\0\0\7", 19);
    // A block of 0x65 = 101 bytes: the code 0x80, which clears the table, and 100 pixels. New
    // entries start at 130, and 100 pixels add 99 of them, up to 228. That stays below 256, where
    // codes would grow to 9 bits and no longer fit bytes.
    for (int y = 0; y < 60; ++y) gif += "\x65\x80" + std::string(100, static_cast<char>(y));
    return gif + std::string("\1\x81\0;", 4);
}

TEST_F(Pictures, AGifMayBeAsLargeAsAScan) {
    // Changes the size in the header alone, low bytes first: 0x2000 by 0x1800. The frame inside
    // keeps its 60 rows, so the expected height is that of the header. No rows are read.
    const std::string gif = MakeGif().replace(6, 4, "\0\x20\0\x18", 4);  // 8192 x 6144 pixels
    const auto picture = PictureReader::OpenBytes(gif);
    ASSERT_TRUE(picture) << picture.Failure().text;
    EXPECT_EQ(picture.Value()->Info().height, 6144u);
}

/// Grey noise of 32 rows of blocks.
std::string MakeNoisyJpeg(bool progressive, int restartRows) {
    jpeg_compress_struct jpeg{};
    jpeg_error_mgr errors{};
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // libjpeg allocates the buffer and may replace it while it grows. Pointer and size are final
    // only after jpeg_finish_compress, and the caller frees the buffer.
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = jpeg.image_height = 256;
    jpeg.input_components = 1;
    jpeg.in_color_space = JCS_GRAYSCALE;
    jpeg_set_defaults(&jpeg);
    if (progressive) jpeg_simple_progression(&jpeg);
    jpeg.restart_in_rows = restartRows;
    jpeg_start_compress(&jpeg, TRUE);
    std::minstd_rand noise;
    std::vector<uint8_t> row(jpeg.image_width);
    // The body fills the line and the loop's last part writes it. That call also advances
    // next_scanline, which ends the loop.
    for (JSAMPROW start = row.data(); jpeg.next_scanline < jpeg.image_height; jpeg_write_scanlines(&jpeg, &start, 1))
        for (uint8_t& grey : row) grey = static_cast<uint8_t>(noise());
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    const std::string file(reinterpret_cast<const char*>(bytes), size);
    std::free(bytes);
    return file;
}

TEST_F(Pictures, ACutJpegWithItsEndMarkIsRefusedUnlessLittleIsLost) {
    // Keeps the first part of the file and puts an end mark behind it, so that the loss can't be
    // told from a file that simply stops. `marker` goes in between.
    const auto cut = [](const std::string& whole, size_t percent, const std::string& marker = "") {
        return whole.substr(0, whole.size() * percent / 100) + marker + "\xFF\xD9";
    };
    const std::string plain = MakeNoisyJpeg(false, 0), passes = MakeNoisyJpeg(true, 0);
    const std::string restarts = MakeNoisyJpeg(false, 4);
    struct Case { const char* name; std::string bytes; bool isRead; };
    // One of 32 rows of blocks is about 3 percent, so 99 percent ends in the last row and 95 in
    // the one before. With marks after every 4 rows an interval is 12.5 percent: the last starts
    // near 87.5, between the cuts at 85 and 90. The height put behind the cut at 50 percent is
    // 0x78 = 120, less than the roughly 128 rows that are left.
    for (const Case& c : {Case{"more bytes", plain + "more", true},
                          {"in the last row of blocks", cut(plain, 99), true},
                          {"in the row before", cut(plain, 95), false},
                          {"its true height follows", cut(plain, 50, {"\xFF\xDC\0\4\0\x78", 6}), true},
                          {"in the last interval", cut(restarts, 90), true},
                          {"in the interval before", cut(restarts, 85), false},
                          {"a short interval", std::string(restarts).erase(restarts.find("\xFF\xD2") - 99, 99), true},
                          {"in its only interval", cut(MakeNoisyJpeg(false, 32), 50), false},
                          {"in a pass that refines", cut(passes, 90), true},
                          {"in an early pass", cut(passes, 10), false}}) {
        const auto reader = PictureReader::OpenBytes(c.bytes);
        // Even the pictures to be refused open without failure; the refusal comes from ReadRow.
        ASSERT_TRUE(reader) << c.name;
        std::vector<uint8_t> row(reader.Value()->RowBytes());
        uint32_t rows = 0;
        while (reader.Value()->ReadRow(row)) ++rows;
        // Compared with the height that the reader itself tells, not with 256, as one case brings
        // its own height.
        EXPECT_EQ(rows == reader.Value()->Info().height, c.isRead) << c.name;
    }
}

// Whole files must be read and halves refused. For other damage either answer will do, as long as
// there is one: no crash and no endless work.
TEST_F(Pictures, DamagedFilesEndInAnAnswer) {
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::red);
    std::vector<std::string> files;
    for (const char* name : {"a.png", "a.jpg", "a.bmp"}) {
        ASSERT_TRUE(image.save(QString::fromStdString(Path(name))));
        files.push_back(Path(name));
    }
    files.push_back(WriteOneBit({"g4", COMPRESSION_CCITTFAX4, PHOTOMETRIC_MINISWHITE, 0, 1}, 40, 30));
    files.push_back(WriteOneBit({"tiles", COMPRESSION_PACKBITS, PHOTOMETRIC_MINISBLACK, 16, 1}, 40, 30));
    std::string cals;
    for (const char* record :
         {"srcdocid: NONE", "rtype: 1", "rorient: 000,270", "rpelcnt: 000040,000030", "rdensty: 0200"})
        cals.append(record).resize((cals.size() + 127) / 128 * 128, ' ');
    cals.resize(2048, ' ');
    files.push_back(Path("white.cal"));
    ASSERT_TRUE(SaveWholeFile(files.back(), cals + std::string("\xFF\xFF\xFF\xFC\0\x40\x04", 7)));
    files.push_back(Path("grey.gif"));
    ASSERT_TRUE(SaveWholeFile(files.back(), MakeGif()));
    // True if the picture opens and its rows can be read, up to 100 of them. The undamaged files
    // have 60 rows at most, so the limit matters only where damage has made the height huge.
    const auto readAll = [](std::string bytes) {
        auto opened = PictureReader::OpenBytes(std::move(bytes));
        if (!opened) return false;
        if (opened.Value()->Info().width > 100'000) return false;  // of a damaged header: memory alone
        std::vector<uint8_t> row(opened.Value()->RowBytes());
        for (uint32_t y = 0; y < std::min(opened.Value()->Info().height, 100u); ++y)
            if (!opened.Value()->ReadRow(row)) return false;
        return true;
    };
    for (const std::string& file : files) {
        SCOPED_TRACE(file);
        const std::string good = ReadWholeFile(file).Value();
        EXPECT_TRUE(readAll(good));
        EXPECT_FALSE(readAll(good.substr(0, good.size() / 2)));
        // Tries every shorter length, the empty file included, and every single byte with its bits
        // turned over. The answers are ignored, since a changed byte may just give another valid
        // picture. The time grows with the square of the file size, so the files should stay
        // small.
        for (size_t i = 0; i < good.size(); ++i) {
            readAll(good.substr(0, i));
            std::string bad = good;
            bad[i] = static_cast<char>(bad[i] ^ 0xFF);
            readAll(bad);
        }
    }
}

}  // namespace
