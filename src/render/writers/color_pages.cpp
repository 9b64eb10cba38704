#include "platform/files.h"
#include "platform/parallel.h"
#include "render/writers/color_writers.h"
#include "kits/deflater.h"
#include "render/writers/picture_pdf.h"
#include "render/writers/rgb_rows.h"
#include "render/writers/rtl_rows.h"
#include "render/writers/rtl_sheet.h"

namespace {

constexpr int kRowsPerPiece = 64;

/// HP-GL/2 with the sheet as a picture.
class RtlWriter : public ColorSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, m_notice);
        auto file = ReplacingFile::Create(sheet.path);
        if (!file) return file.Failure();
        m_file = std::move(file.Value());
        m_sheet =
            std::make_unique<RtlSheet>(sheet.size, 1.0 * sheet.size.cx / sheet.dpi, 1.0 * sheet.size.cy / sheet.dpi);
        m_row = 0;
        return {};
    }
    Status WriteBand(DeviceBitmap& band) override {
        struct Piece {
            size_t column;
            int first, end;  // rows of the band
        };
        const std::vector<int>& columns = m_sheet->Columns();
        std::vector<Piece> pieces;
        for (int y = 0, end; y < band.Height(); y = end) {
            end = std::min({y + kRowsPerPiece, band.Height(), m_sheet->EndOfRaster(m_row + y) - m_row});
            for (size_t column = 0; column + 1 < columns.size(); ++column) pieces.push_back({column, y, end});
        }
        m_row += band.Height();
        size_t put = 0;
        return PutPieces(
            static_cast<int>(pieces.size()),
            [&](int index) {
                const Piece& piece = pieces[static_cast<size_t>(index)];
                const auto left = static_cast<size_t>(columns[piece.column]),
                           width = static_cast<size_t>(columns[piece.column + 1]) - left;
                std::string text;
                RtlRowCoder coder(text, 1, true, false);
                for (int y = piece.first; y < piece.end; ++y) {
                    uint8_t* const pixels = band.Row(y) + 3 * left;
                    m_colours->Prepare(pixels, width);
                    coder.Add({pixels, 3 * width});
                }
                return std::vector<uint8_t>(text.begin(), text.end());
            },
            [&](std::span<const uint8_t> text) {
                const Piece& piece = pieces[put++];
                return m_file->Write(m_sheet->Add(
                    piece.column, {reinterpret_cast<const char*>(text.data()), text.size()}, piece.end - piece.first));
            });
    }
    Status EndSheet() override {
        const Status written = m_file->Write(RtlSheet::End());
        return written ? m_file->Commit() : written;
    }

private:
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<ReplacingFile> m_file;
    std::unique_ptr<RtlSheet> m_sheet;
    int m_row = 0;  // the first one of the next band
};

class PdfWriter : public ColorSheetWriter {
public:
    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, m_notice);
        auto file = PicturePdf::Create(sheet.path);
        if (!file) return file.Failure();
        m_file = std::move(file.Value());
        m_deflater =
            std::make_unique<Deflater>([this](std::span<const uint8_t> coded) { return m_file->AddBytes(coded); });
        const double dpi = sheet.dpi;
        return m_file->StartPage(
            {.width = sheet.size.cx, .height = sheet.size.cy, .xDpi = dpi, .yDpi = dpi, .bitsPerPixel = 24});
    }
    Status WriteBand(DeviceBitmap& band) override {
        const size_t width = static_cast<size_t>(band.Width());
        ForEachOnThreads(band.Height(), [&](int y) { m_colours->Prepare(band.Row(y), width); });
        for (int y = 0; y < band.Height(); ++y)
            if (const Status added = m_deflater->Add({band.Row(y), 3 * width}); !added) return added;
        return {};
    }
    Status EndSheet() override {
        Status done = m_deflater->Finish();
        if (done) done = m_file->EndPage();
        return done ? m_file->Finish() : done;
    }

private:
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<PicturePdf> m_file;
    std::unique_ptr<Deflater> m_deflater;
};

}  // namespace

std::unique_ptr<ColorSheetWriter> MakeRtlWriter(const ColorJob&) { return std::make_unique<RtlWriter>(); }
std::unique_ptr<ColorSheetWriter> MakePdfWriter(const ColorJob&) { return std::make_unique<PdfWriter>(); }
