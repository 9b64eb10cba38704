#include <zlib.h>

#include "kits/pictures.h"
#include "render/writers/fax_encoder.h"
#include "render/writers/picture_pdf.h"
#include "render/writers/raster_files.h"
#include "render/writers/strip_coder.h"

namespace {

/// Deflates rows into a page.
class Deflater {
public:
    explicit Deflater(PicturePdf& pdf) : m_pdf(pdf) {
        if (deflateInit(&m_stream, Z_DEFAULT_COMPRESSION) != Z_OK) m_failure = Error{"There is not enough memory."};
    }
    ~Deflater() { deflateEnd(&m_stream); }
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    Status Add(std::span<uint8_t> row, bool last) {
        m_stream.next_in = row.data();
        m_stream.avail_in = static_cast<uInt>(row.size());
        do {
            m_stream.next_out = m_buffer.data();
            m_stream.avail_out = static_cast<uInt>(m_buffer.size());
            if (m_failure) deflate(&m_stream, last ? Z_FINISH : Z_NO_FLUSH);
            if (m_failure) m_failure = m_pdf.AddBytes(std::span(m_buffer).first(m_buffer.size() - m_stream.avail_out));
        } while (m_failure && m_stream.avail_out == 0);
        return m_failure;
    }

private:
    PicturePdf& m_pdf;
    z_stream m_stream{};
    std::vector<uint8_t> m_buffer = std::vector<uint8_t>(1 << 16);
    Status m_failure;
};

Status AddRows(PictureReader& picture, PicturePdf& pdf) {
    const PictureInfo& info = picture.Info();
    std::vector<uint8_t> row(picture.RowBytes());
    if (info.bitsPerPixel == 1) {
        FaxEncoder encoder(static_cast<int>(info.width));
        for (uint32_t y = 0; y < info.height; ++y) {
            if (const Status read = picture.ReadRow(row); !read) return read;
            encoder.AddRow(row.data());
        }
        return pdf.AddBytes(encoder.Finish());
    }
    Deflater deflater(pdf);
    for (uint32_t y = 0; y < info.height; ++y) {
        if (const Status read = picture.ReadRow(row); !read) return read;
        if (const Status added = deflater.Add(row, y + 1 == info.height); !added) return added;
    }
    return {};
}

}  // namespace

Status WritePdfPage(BandImage& image, const std::string& path) {
    ComposeVisibleRegions(image);
    auto pdf = PicturePdf::Create(path);
    if (!pdf) return pdf.Failure();
    const double dpi = image.resolution;
    Status done = pdf.Value()->StartPage({.width = image.Width(), .height = image.Height(), .xDpi = dpi, .yDpi = dpi});
    if (done) done = pdf.Value()->AddBytes(CodeSheet(image));
    if (done) done = pdf.Value()->EndPage();
    return done ? pdf.Value()->Finish() : done;
}

Status WrapTiffAsPdf(const std::string& tiffPath, const std::string& pdfPath, double usualDpi) {
    auto pdf = PicturePdf::Create(pdfPath);
    if (!pdf) return pdf.Failure();
    for (int page = 0, pages = 1; page < pages; ++page) {
        auto picture = PictureReader::Open(tiffPath, page);
        if (!picture) return picture.Failure();
        const PictureInfo& info = picture.Value()->Info();
        pages = info.pages;
        const bool told = info.xDpi > 0 && info.yDpi > 0;
        Status done = pdf.Value()->StartPage({static_cast<int>(info.width), static_cast<int>(info.height),
                                              told ? info.xDpi : usualDpi, told ? info.yDpi : usualDpi, info.bitsPerPixel});
        if (done) done = AddRows(*picture.Value(), *pdf.Value());
        if (done) done = pdf.Value()->EndPage();
        if (!done) return done;
    }
    return pdf.Value()->Finish();
}
