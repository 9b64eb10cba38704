#include <zlib.h>

#include "platform/files.h"
#include "render/writers/color_writers.h"
#include "render/writers/picture_pdf.h"
#include "render/writers/rgb_rows.h"
#include "render/writers/rtl_rows.h"
#include "render/writers/rtl_sheet.h"

namespace {

constexpr int kRowsPerPiece = 64;

/// Pieces of so many rows that are prepared and coded side by side.
template <class Code, class Put>
Status PutRows(DeviceBitmap& band, const RgbRows& colours, const Code& code, const Put& put) {
    const int height = band.Height();
    const size_t rowBytes = 3 * static_cast<size_t>(band.Width());
    return PutPieces((height + kRowsPerPiece - 1) / kRowsPerPiece, [&](int piece) {
        std::vector<uint8_t> rows;
        for (int y = piece * kRowsPerPiece, end = std::min(y + kRowsPerPiece, height); y < end; ++y) {
            colours.Prepare(band.Row(y), static_cast<size_t>(band.Width()));
            rows.insert(rows.end(), band.Row(y), band.Row(y) + rowBytes);
        }
        return code(std::span(rows));
    }, put);
}

/// HP-GL/2 with the sheet as a picture.
class RtlWriter : public ColorSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, ColourTransform::kPerceptual, m_notice);
        auto file = ReplacingFile::Create(sheet.path);
        if (!file) return file.Failure();
        m_file = std::move(file.Value());
        return m_file->Write(RtlSheetStart(sheet.size, 1.0 * sheet.size.cx / sheet.dpi, 1.0 * sheet.size.cy / sheet.dpi));
    }
    Status WriteBand(DeviceBitmap& band) override {
        const size_t rowBytes = 3 * static_cast<size_t>(band.Width());
        return PutRows(band, *m_colours, [rowBytes](std::span<uint8_t> rows) {
            std::string text;
            RtlRowCoder coder(text, 1, true, false);
            for (; !rows.empty(); rows = rows.subspan(rowBytes)) coder.Add(rows.first(rowBytes));
            return std::vector<uint8_t>(text.begin(), text.end());
        }, [this](std::span<const uint8_t> text) { return m_file->Write(text); });
    }
    Status EndSheet() override {
        const Status written = m_file->Write(RtlSheetEnd());
        return written ? m_file->Commit() : written;
    }

private:
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<ReplacingFile> m_file;
};

class PdfWriter : public ColorSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, ColourTransform::kPerceptual, m_notice);
        auto file = PicturePdf::Create(sheet.path);
        if (!file) return file.Failure();
        m_file = std::move(file.Value());
        m_sum = adler32(0, nullptr, 0);
        const double dpi = sheet.dpi;
        const Status started = m_file->StartPage({.width = sheet.size.cx, .height = sheet.size.cy, .xDpi = dpi, .yDpi = dpi, .bitsPerPixel = 24});
        return started ? m_file->AddBytes(std::array<uint8_t, 2>{0x78, 0x9C}) : started;
    }
    /// Pieces that end at a whole byte make one stream. Each carries its length and sum at its end.
    Status WriteBand(DeviceBitmap& band) override {
        return PutRows(band, *m_colours, [](std::span<uint8_t> rows) {
            z_stream stream{};
            std::vector<uint8_t> coded;
            if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
            coded.resize(deflateBound(&stream, static_cast<uLong>(rows.size())) + 16);
            stream.next_in = rows.data();
            stream.avail_in = static_cast<uInt>(rows.size());
            stream.next_out = coded.data();
            stream.avail_out = static_cast<uInt>(coded.size());
            deflate(&stream, Z_SYNC_FLUSH);
            coded.resize(stream.total_out);
            deflateEnd(&stream);
            const std::array<uint64_t, 2> end{rows.size(), adler32(adler32(0, nullptr, 0), rows.data(), static_cast<uInt>(rows.size()))};
            const auto* const bytes = reinterpret_cast<const uint8_t*>(end.data());
            coded.insert(coded.end(), bytes, bytes + sizeof end);
            return coded;
        }, [this](std::span<const uint8_t> coded) {
            std::array<uint64_t, 2> end;
            const size_t size = coded.size() - sizeof end;
            std::memcpy(end.data(), &coded[size], sizeof end);
            m_sum = adler32_combine(m_sum, end[1], static_cast<z_off_t>(end[0]));
            return m_file->AddBytes(coded.first(size));
        });
    }
    Status EndSheet() override {
        const auto byte = [this](int shift) { return static_cast<uint8_t>(m_sum >> shift); };
        Status done = m_file->AddBytes(std::array<uint8_t, 6>{3, 0, byte(24), byte(16), byte(8), byte(0)});
        if (done) done = m_file->EndPage();
        return done ? m_file->Finish() : done;
    }

private:
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<PicturePdf> m_file;
    uLong m_sum = 0;
};

}  // namespace

std::unique_ptr<ColorSheetWriter> MakeRtlWriter(const ColorJob&) { return std::make_unique<RtlWriter>(); }
std::unique_ptr<ColorSheetWriter> MakePdfWriter(const ColorJob&) { return std::make_unique<PdfWriter>(); }
