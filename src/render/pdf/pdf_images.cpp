/*
 * Chooses how a picture is shown on a PDF page and writes it as one or two image objects.
 * PdfImageUse::Of picks the kind from the raster operation, the opacity and the palette; Write
 * turns the kind into a Coding, by which WriteOne changes colours and entries. One-bit pictures
 * become Group 4 data, photos JPEG and the rest Flate. An indexed image names its colour table
 * before that exists, so WritePalette has to follow it before another indexed image starts.
 */
#include "render/pdf/pdf_images.h"

#include <array>
#include <bitset>

#include "kits/jpeg_writer.h"
#include "platform/text.h"
#include "render/pdf/pdf_content.h"
#include "kits/deflater.h"
#include "render/writers/fax_encoder.h"

namespace {

// The first two are compared with the low four bits of an operation. 266 has 10 there and needs
// its own test.
constexpr int kRopDarken = 8, kRopLighten = 14, kAlsoDarkens = 266;
constexpr size_t kFewLevels = 16;  // more make a photo

bool IsWhite(const PaletteEntry& entry) { return entry.Color() == kWhite; }
bool IsBlack(const PaletteEntry& entry) { return entry.Color() == kBlack; }

// Says whether an index can serve as the grey value itself, give or take 2: entry 100 may be 98,
// 101, 102. Shorter palettes don't qualify.
bool IsGreyRamp(std::span<const PaletteEntry> palette) {
    for (int i = 0; i < static_cast<int>(palette.size()); ++i)
        for (const int value : {palette[static_cast<size_t>(i)].red, palette[static_cast<size_t>(i)].green,
                                palette[static_cast<size_t>(i)].blue})
            if (std::abs(value - i) > 2) return false;
    return palette.size() == 256;
}

// Counts the different byte values, in 24 bits those of all three channels together, and stops
// after the row that brings the 17th.
bool HasManyLevels(const PictureView& picture) {
    std::bitset<256> seen;
    for (int y = 0; y < picture.height; ++y) {
        const uint8_t* const row = picture.Row(y);
        for (size_t i = 0; i < picture.RowBytes(); ++i) seen.set(row[i]);
        if (seen.count() > kFewLevels) return true;
    }
    return false;
}

uint8_t GreyOf(int red, int green, int blue) { return static_cast<uint8_t>((30 * red + 59 * green + 11 * blue) / 100); }

/// An operation that shows the picture's negative.
bool Inverts(int rasterOperation, bool opaque) {
    // True for the low four bits 2, 3, 6 and 7.
    return opaque && (rasterOperation & 2) != 0 && (rasterOperation & 8) == 0;
}

std::string Head(const PictureView& picture, int bits) {
    return Format("/Type/XObject/Subtype/Image\r/Width %d/Height %d/BitsPerComponent %d\r", picture.width,
                  picture.height, bits);
}
std::string Group4(const PictureView& picture) {
    return Format("/Filter /CCITTFaxDecode\r/DecodeParms <</K -1 /Columns %d /Rows %d>>\r", picture.width,
                  picture.height);
}

}  // namespace

PdfImageUse PdfImageUse::Of(const PictureView& picture, int rasterOperation, bool opaque) {
    const int blend = rasterOperation == kAlsoDarkens ? kRopDarken : rasterOperation & 15;
    if (blend == kRopLighten) return {Lighten};
    // A one-bit picture with a white entry can be a mask: the other entry paints and white stays
    // open. With black as entry 0, white as entry 1 and operation 13 that gives painted 0 in
    // black. Without a white entry the tests below decide.
    if (picture.bitsPerPixel == 1 && (!opaque || blend == kRopDarken))
        for (const int white : {0, 1})
            if (IsWhite(picture.palette[static_cast<size_t>(white)])) {
                // The low two bits tell what the painting pixels leave: 3 paints them white, 2
                // leaves no mark, and otherwise they keep their palette colour.
                const bool inWhite = (rasterOperation & 3) == 3;
                return {Mask, 1 - white, inWhite ? kWhite : picture.palette[static_cast<size_t>(1 - white)].Color(),
                        (rasterOperation & 3) == 2};
            }
    if (blend == kRopDarken) return {Darken};
    if (!opaque && picture.HasWhitePaper()) return {Pair};
    return {Plain};
}

/// What an object makes of the pixels.
struct PdfImageWriter::Coding {
    int mask = -1;                // the palette entry that paints
    // Black changes nothing when it lightens, so white pixels then leave the page as it is.
    bool blackForWhite = false;
    bool inverted = false;
};

Status PdfImageWriter::Write(int number, const PictureView& picture, const PdfImageUse& use, int rasterOperation,
                             bool opaque) {
    switch (use.kind) {
        case PdfImageUse::Mask: return WriteOne(number, picture, {.mask = use.painted});
        case PdfImageUse::Lighten: return WriteOne(number, picture, {.blackForWhite = true});
        // Per channel, with 200 on the page, a pixel of 120 and a darkest value of 40: the first
        // object brings the page down to 40, the second up to 120. Under a white pixel neither
        // changes the 200. A palette picture is its own first object, since darkening and then
        // lightening with one colour gives that colour.
        case PdfImageUse::Pair: {
            const Status first =
                picture.bitsPerPixel == 24 ? WriteStencil(number, picture) : WriteOne(number, picture, {});
            return first ? WriteOne(number + 1, picture, {.blackForWhite = true}) : first;
        }
        default: return WriteOne(number, picture, {.inverted = Inverts(rasterOperation, opaque)});
    }
}

// Doesn't use up the number: WritePalette takes the same one and then moves on.
std::string PdfImageWriter::Indexed() const { return Format("/ColorSpace %d 0 R\r", m_nextPalette); }

void PdfImageWriter::WritePalette(std::span<const PaletteEntry> palette) {
    std::vector<uint8_t> colours;
    for (const PaletteEntry& entry : palette) {
        const uint8_t grey = GreyOf(entry.red, entry.green, entry.blue);
        for (const uint8_t part : {entry.red, entry.green, entry.blue}) colours.push_back(m_grey ? grey : part);
    }
    // Takes two numbers, such as 20 for the colour space and 21 for its bytes. The number after
    // DeviceRGB is the highest index, not the count. Entries keep three bytes on a grey page too,
    // as the base stays RGB.
    m_objects.Put(m_nextPalette, Format("[/Indexed /DeviceRGB %zu %d 0 R]\r", palette.size() - 1, m_nextPalette + 1));
    m_objects.StartStream(m_nextPalette + 1, "");
    (void)m_objects.AddBytes(colours);
    m_objects.EndStream();
    m_nextPalette += 2;
}

Status PdfImageWriter::WriteOne(int number, const PictureView& picture, const Coding& coding) {
    const auto sink = [this](std::span<const uint8_t> bytes) { return m_objects.AddBytes(bytes); };
    // A copy, because white may be replaced and the entries swapped for this object alone.
    std::vector<PaletteEntry> palette = picture.palette;
    if (coding.blackForWhite)
        for (PaletteEntry& entry : palette)
            if (IsWhite(entry)) entry = {};

    if (picture.bitsPerPixel == 1) {
        // The decoder turns the bits over.
        if (!coding.inverted) std::swap(palette[0], palette[1]);
        std::string entries = Head(picture, 1);
        // Black with white does without a colour table. Entries of black and white are swapped to
        // white and black and take the reversed Decode; for a negative they aren't swapped and go
        // without it. In a mask a decoded 0 paints, which is entry 1 after the turning over, so
        // entry 0 needs the reversed Decode.
        bool indexed = false;
        if (coding.mask >= 0) entries += coding.mask == 0 ? "/ImageMask true/Decode [1 0]\r" : "/ImageMask true\r";
        else if (IsBlack(palette[0]) && IsWhite(palette[1])) entries += "/ColorSpace /DeviceGray\r";
        else if (IsWhite(palette[0]) && IsBlack(palette[1])) entries += "/ColorSpace /DeviceGray/Decode [1 0]\r";
        else entries += Indexed(), indexed = true;
        m_objects.StartStream(number, entries + Group4(picture));
        FaxEncoder encoder(picture.width);
        for (int y = 0; y < picture.height; ++y) encoder.AddRow(picture.Row(y));
        const Status written = sink(encoder.Finish());
        m_objects.EndStream();
        // Comes after EndStream, since the table consists of objects of its own, which can't start
        // inside a stream.
        if (indexed) WritePalette(palette);
        return written;
    }

    const bool colours = picture.bitsPerPixel == 24, greys = picture.bitsPerPixel == 8 && IsGreyRamp(picture.palette);
    const bool fits = std::max(picture.width, picture.height) <= JpegWriter::kMostPixels;
    // JPEG loses detail, so pictures with few levels, or too large for the writer, are stored
    // exactly.
    const bool photo = (colours || greys) && fits && HasManyLevels(picture);
    // A grey ramp that isn't a photo stays indexed too.
    const bool indexed = !colours && !photo;
    const int channels = colours && !m_grey ? 3 : 1;
    std::vector<uint8_t> buffer(static_cast<size_t>(picture.width) * 3);
    // Gives a row as the chosen coding wants it. Converted rows share one buffer, so each has to
    // be used before the next is asked for.
    const auto rowOf = [&](int y) -> std::span<const uint8_t> {
        const uint8_t* from = picture.Row(y);
        // Indexed rows go out unchanged; replaced white is in the palette already.
        if (indexed) return {from, picture.RowBytes()};
        uint8_t* to = buffer.data();
        for (int x = 0; x < picture.width; ++x, from += colours ? 3 : 1) {
            // Pixels lie as blue, green, red, while the object wants red first.
            const int blue = from[0], green = colours ? from[1] : blue, red = colours ? from[2] : blue;
            const bool white = coding.blackForWhite && (red & green & blue) == 255;
            if (channels == 1) {
                *to++ = white ? uint8_t{0} : colours ? GreyOf(red, green, blue) : static_cast<uint8_t>(blue);
                continue;
            }
            for (const int part : {red, green, blue}) *to++ = white ? uint8_t{0} : static_cast<uint8_t>(part);
        }
        return {buffer.data(), to};
    };

    std::string entries = Head(picture, indexed ? picture.bitsPerPixel : 8);
    entries += indexed ? Indexed() : channels == 3 ? "/ColorSpace /DeviceRGB\r" : "/ColorSpace /DeviceGray\r";
    m_objects.StartStream(number, entries + (photo ? "/Filter /DCTDecode\r" : "/Filter /FlateDecode\r"));
    Status done;
    if (photo) {
        const auto writer = JpegWriter::Create(picture.width, picture.height, channels, sink);
        if (!writer) return writer.Failure();
        for (int y = 0; done && y < picture.height; ++y) done = writer.Value()->AddRow(rowOf(y));
        if (done) done = writer.Value()->Finish();
    } else {
        Deflater deflater(sink);
        for (int y = 0; done && y < picture.height; ++y) done = deflater.Add(rowOf(y));
        if (done) done = deflater.Finish();
    }
    m_objects.EndStream();
    if (indexed) WritePalette(palette);
    return done;
}

Status PdfImageWriter::WriteStencil(int number, const PictureView& picture) {
    // The least value of each channel, perhaps a colour that no pixel has: 200, 50, 90 and 60,
    // 180, 100 give 60, 50, 90. No painted pixel is darker in any channel, so the second object
    // can lighten each to its own colour. An all-white picture leaves it white, which darkens
    // nothing.
    PaletteEntry darkest{255, 255, 255, 0};
    const std::array palette{PaletteEntry{}, PaletteEntry{255, 255, 255, 0}};
    // The table is named here but written last, when the darkest colour is known.
    m_objects.StartStream(number, Head(picture, 1) + Indexed() + Group4(picture));
    FaxEncoder encoder(picture.width);
    std::vector<uint8_t> row((static_cast<size_t>(picture.width) + 7) / 8);
    for (int y = 0; y < picture.height; ++y) {
        // The bits are only ever set below, so those of the row before have to go.
        std::ranges::fill(row, uint8_t{0});
        const uint8_t* pixel = picture.Row(y);
        for (int x = 0; x < picture.width; ++x, pixel += 3) {
            if ((pixel[0] & pixel[1] & pixel[2]) == 255) continue;
            // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1.
            row[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>(0x80 >> x % 8);
            darkest = {std::min(darkest.blue, pixel[0]), std::min(darkest.green, pixel[1]),
                       std::min(darkest.red, pixel[2]), 0};
        }
        encoder.AddRow(row.data());
    }
    const Status written = m_objects.AddBytes(encoder.Finish());
    m_objects.EndStream();
    WritePalette(std::array{darkest, palette[1]});
    return written;
}
