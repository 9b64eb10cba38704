#include <zlib.h>

#include <cstring>

#include "drawing/targets/dither.h"
#include "kits/tiff_writer.h"
#include "platform/parallel.h"
#include "render/writers/color_writers.h"
#include "render/writers/rgb_rows.h"
#include "render/writers/rtl_rows.h"

namespace {

constexpr int kPackBits = 32773, kDeflate = 32946;

/// As TIFF wants them: always coded, also where they get longer.
void AppendPackBits(std::span<const uint8_t> row, std::vector<uint8_t>& coded, std::vector<uint8_t>& strip) {
    constexpr size_t kLongest = 128;
    if (CodePackBits(row, false, coded)) {
        strip.insert(strip.end(), coded.begin(), coded.end());
        return;
    }
    if (strip.empty()) strip.reserve(row.size() + row.size() / kLongest + 1);
    for (; !row.empty(); row = row.subspan(std::min(row.size(), kLongest))) {
        const auto piece = row.first(std::min(row.size(), kLongest));
        strip.push_back(static_cast<uint8_t>(piece.size() - 1));
        strip.insert(strip.end(), piece.begin(), piece.end());
    }
}

/// By runs of equal pixels: on drawings that is smaller and takes much less time than a search for repetitions.
std::vector<uint8_t> DeflateRow(std::span<uint8_t> row) {
    constexpr int kWindow = 12, kMemory = 6;  // runs need no larger window, which every row would take anew
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kWindow, kMemory, Z_RLE) != Z_OK)
        throw std::bad_alloc();
    const size_t most = deflateBound(&stream, static_cast<uLong>(row.size()));
    const auto coded = std::make_unique_for_overwrite<uint8_t[]>(most);
    stream.next_in = row.data();
    stream.avail_in = static_cast<uInt>(row.size());
    stream.next_out = coded.get();
    stream.avail_out = static_cast<uInt>(most);
    deflate(&stream, Z_FINISH);
    std::vector<uint8_t> strip(coded.get(), coded.get() + stream.total_out);
    deflateEnd(&stream);
    return strip;
}

TiffPage PageOf(const ColorSheet& sheet, int compression, int photometric, uint32_t rowsPerStrip) {
    TiffPage page;
    page.width = static_cast<uint32_t>(sheet.size.cx);
    page.height = static_cast<uint32_t>(sheet.size.cy);
    page.bitsPerSample = 8;
    page.compression = static_cast<uint16_t>(compression);
    page.photometric = static_cast<uint16_t>(photometric);
    page.dpi = static_cast<uint32_t>(sheet.dpi);
    page.rowsPerStrip = rowsPerStrip;
    return page;
}

class TiffSheetWriter : public ColorSheetWriter {
public:
    Status EndSheet() override {
        const Status done = m_file ? m_file->Finish() : Status(Error{"No sheet was started."});
        m_file.reset();
        return done;
    }

protected:
    Status Open(const std::string& path, const TiffPage& page) {
        auto file = TiffWriter::Create(path, page);
        if (!file) return file.Failure();
        m_file = std::move(file.Value());
        return {};
    }
    /// A strip for each row. Many rows of a drawing are the one above once more and aren't made again.
    Status PutRows(const DeviceBitmap& band, size_t rowBytes,
                   const std::function<std::vector<uint8_t>(int)>& makeStrip) {
        const int height = band.Height();
        std::vector<uint8_t> repeats(static_cast<size_t>(height) + 1);  // found out first: strips may change the pixels
        ForEachOnThreads(height - 1, [&](int y) {
            repeats[static_cast<size_t>(y) + 1] = std::memcmp(band.Row(y), band.Row(y + 1), rowBytes) == 0;
        });
        std::vector<uint8_t> last;
        const uint8_t* next = repeats.data();
        const Status done = PutPieces(
            height, [&](int y) { return repeats[static_cast<size_t>(y)] != 0 ? std::vector<uint8_t>() : makeStrip(y); },
            [&](std::span<const uint8_t> strip) {
                const bool isRepeated = *next++ != 0;
                if (!isRepeated && *next != 0) last.assign(strip.begin(), strip.end());
                return m_file->WriteStrip(isRepeated ? last : strip);
            });
        if (!done) m_file.reset();
        return done;
    }
    std::unique_ptr<TiffWriter> m_file;
};

class TiffRgbWriter : public TiffSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_rows = std::make_unique<RgbRows>(sheet.settings, m_notice);
        TiffPage page = PageOf(sheet, kPackBits, 2, 1);
        page.samplesPerPixel = 3;
        page.colourProfile = m_rows->Profile();
        return Open(sheet.path, page);
    }
    Status WriteBand(DeviceBitmap& band) override {
        const size_t width = static_cast<size_t>(band.Width());
        const auto makeStrip = [&](int y) {
            m_rows->Prepare(band.Row(y), width);
            std::vector<uint8_t> coded, strip;
            AppendPackBits({band.Row(y), 3 * width}, coded, strip);
            return strip;
        };
        return PutRows(band, 3 * width, makeStrip);
    }

private:
    std::unique_ptr<RgbRows> m_rows;
};

/// The sheets are as wide as their rows in memory: a multiple of 4 pixels.
ColorSheet Padded(ColorSheet sheet) {
    sheet.size.cx = (sheet.size.cx + 3) / 4 * 4;
    return sheet;
}

class TiffGray8Writer : public TiffSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        return Open(sheet.path, PageOf(Padded(sheet), kDeflate, 1, 1));
    }
    Status WriteBand(DeviceBitmap& band) override {
        return PutRows(band, band.Stride(), [&](int y) { return DeflateRow({band.Row(y), band.Stride()}); });
    }
};

class TiffGray2Writer : public TiffSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_sheet = Padded(sheet);
        m_errors = {};
        m_row = 0;
        m_file.reset();
        return {};
    }
    Status WriteBand(DeviceBitmap& band) override {
        const int height = band.Height();
        if (!m_file) {
            TiffPage page = PageOf(m_sheet, kPackBits, 0, static_cast<uint32_t>(height));
            page.bitsPerSample = 2;
            if (const Status open = Open(m_sheet.path, page); !open) return open;
        }
        constexpr int kRowsAtOnce = 64;
        const size_t width = band.Stride(), packed = width / 4;
        std::vector<uint8_t> rows(width * kRowsAtOnce), coded, strip;
        for (int top = 0; top < height; top += kRowsAtOnce) {
            const int count = std::min(kRowsAtOnce, height - top);
            for (int y = 0; y < count; ++y)
                std::copy_n(band.Row(top + y), width, &rows[width * static_cast<size_t>(y)]);
            GrayTo2BitDither(rows.data(), static_cast<int>(width), count, rows.data(), m_row, kDitherDiffusion,
                             &m_errors);
            m_row += count;
            for (size_t y = 0; y < static_cast<size_t>(count); ++y) {
                const std::span row(&rows[packed * y], packed);
                for (uint8_t& byte : row) byte = static_cast<uint8_t>(~byte);
                AppendPackBits(row, coded, strip);
            }
        }
        return m_file->WriteStrip(strip);
    }

private:
    ColorSheet m_sheet;
    DitherState m_errors;  // go on from band to band
    int m_row = 0;
};

}  // namespace

std::unique_ptr<ColorSheetWriter> MakeTiffRgbWriter(const ColorJob&) { return std::make_unique<TiffRgbWriter>(); }
std::unique_ptr<ColorSheetWriter> MakeTiffGray8Writer(const ColorJob&) { return std::make_unique<TiffGray8Writer>(); }
std::unique_ptr<ColorSheetWriter> MakeTiffGray2Writer(const ColorJob&) { return std::make_unique<TiffGray2Writer>(); }
