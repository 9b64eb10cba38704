/*
 * Writes a composed one-bit sheet as a Group 4 TIFF, as a plot file with raster blocks, or as a
 * CALS file. The three writers share one course: compose the visible regions, create the file,
 * write what describes the sheet, add the pixels coded by CodeStrips or CodeSheet, then finish or
 * commit. Each step runs only if the one before succeeded, so a failure returns before the new
 * file is put in place.
 */
#include "render/writers/raster_files.h"

#include <array>

#include "drawing/units.h"
#include "kits/tiff_writer.h"
#include "platform/files.h"
#include "platform/text.h"
#include "render/writers/fax_encoder.h"
#include "render/writers/strip_coder.h"

namespace {

constexpr int kRtlMargin = 100;

std::array<uint8_t, 4> BigEndian(uint32_t value) {
    return {static_cast<uint8_t>(value >> 24), static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
            static_cast<uint8_t>(value)};
}

/// HP-GL/2 and RTL commands; every "~" stands for ESC.
std::string Escaped(std::string text) {
    // Runs over the finished text, so a "~" among inserted values would change too; the callers
    // insert numbers only.
    for (char& c : text)
        if (c == '~') c = '\x1B';
    return text;
}

}  // namespace

Status WriteTiffG4(BandImage& image, const std::string& path, int rowsPerStrip, int page) {
    ComposeVisibleRegions(image);
    auto file = TiffWriter::Create(path, {.width = static_cast<uint32_t>(image.Width()),
                                          .height = static_cast<uint32_t>(image.Height()),
                                          .dpi = static_cast<uint32_t>(image.resolution),
                                          .rowsPerStrip = static_cast<uint32_t>(rowsPerStrip),
                                          .number = page});
    if (!file) return file.Failure();
    // CodeStrips calls this on the calling thread and in order, so the strips reach the file from
    // top to bottom.
    const Status coded = CodeStrips(image, rowsPerStrip, [&](auto strip) { return file.Value()->WriteStrip(strip); });
    return coded ? file.Value()->Finish() : coded;
}

Status WriteRtlBand(BandImage& image, const std::string& path, int rowsPerStrip) {
    ComposeVisibleRegions(image);
    auto created = ReplacingFile::Create(path);
    if (!created) return created.Failure();
    ReplacingFile& file = *created.Value();

    // Counts a started strip as a whole one, because every raster block below declares
    // rowsPerStrip rows. 1000 rows in strips of 300 make 4 strips, and the plot length covers 1200
    // rows.
    const int64_t strips = (image.Height() + rowsPerStrip - 1) / rowsPerStrip;
    // Takes 64 bits so that pixels times units can't overflow on long sheets. The margin is added
    // to the length and to the width.
    const auto plotUnits = [&](int64_t pixels) {
        return static_cast<int>(kRtlMargin + pixels * kPlotUnitsPerInch / image.resolution);
    };
    const int length = plotUnits(strips * rowsPerStrip), width = plotUnits(image.Width());
    // Index 1 is black, 0 white; six bytes describe the pixels: RGB, by planes, 1 bit an index, 8 bits a colour.
    const std::string head =
        Escaped(Format("~%%0BBP5,1;INPS%d,%dRO%dPU;PA0,0;~%%0A~*t%dR~*v0a0b0c1I~*v255a255b255c0I~*v6W", length, width,
                       width <= length ? 90 : 180, image.resolution));
    // The length is given because the six bytes begin with zeros; without it the string would end
    // at the first one.
    Status written = file.Write(head + std::string("\0\0\1\x8\x8\x8", 6));
    if (!written) return written;
    // Each strip becomes a raster of its own. The announced byte count includes the four bytes of
    // width that precede the strip: 1000 coded bytes are announced as 1004.
    written = CodeStrips(image, rowsPerStrip, [&](std::span<const uint8_t> strip) -> Status {
        const std::string start =
            Escaped(Format("~*r%ds%dt1A~*b8M~*b%zuW", image.Width(), rowsPerStrip, strip.size() + 4));
        if (const Status put = file.Write(start); !put) return put;
        if (const Status put = file.Write(BigEndian(static_cast<uint32_t>(image.Width()))); !put) return put;
        if (const Status put = file.Write(strip); !put) return put;
        return file.Write("\x1B*rC.");
    });
    return written ? file.Commit() : written;
}

Status WriteCalsType1(BandImage& image, const std::string& path) {
    ComposeVisibleRegions(image);
    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();

    constexpr size_t kRecord = 128, kRecords = 16;
    std::string head;
    for (const std::string& text :
         {std::string("srcdocid: NONE"), std::string("dstdocid: NONE"), std::string("txtfilid: NONE"),
          std::string("figid: NONE"), std::string("srcgph: NONE"), std::string("doccls: UNCLASS"),
          std::string("rtype: 1"), std::string("rorient: 000,270"),
          Format("rpelcnt: %06d,%06d", image.Width(), image.Height()), Format("rdensty: %04d", image.resolution),
          std::string("notes: NONE")}) {
        // Every text fills whole records of 128 bytes, padded with blanks.
        head += text;
        head.resize((head.size() + kRecord - 1) / kRecord * kRecord, ' ');
    }
    // The eleven texts take eleven records; blank ones bring the header to 16 x 128 = 2048 bytes,
    // and the pixels follow directly.
    head.resize(kRecord * kRecords, ' ');
    if (const Status written = file.Value()->Write(head); !written) return written;
    const Status coded = file.Value()->Write(CodeSheet(image));
    return coded ? file.Value()->Commit() : coded;
}
