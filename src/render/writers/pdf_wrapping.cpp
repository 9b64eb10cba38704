/*
 * Makes PDF files from raster pictures: one composed band image, or all pages of a TIFF. Every
 * page takes StartPage(), its coded bytes and EndPage(), in this order; Finish() follows once
 * after the last page. A failure skips whatever is left.
 */
#include "kits/pictures.h"
#include "kits/deflater.h"
#include "render/writers/fax_encoder.h"
#include "render/writers/picture_pdf.h"
#include "render/writers/raster_files.h"
#include "render/writers/strip_coder.h"

namespace {

Status AddRows(PictureReader& picture, PicturePdf& pdf) {
    const PictureInfo& info = picture.Info();
    std::vector<uint8_t> row(picture.RowBytes());
    // One-bit rows become a single Group 4 block, held in memory until the last row; deeper ones
    // go through zlib and reach the PDF as they are coded.
    if (info.bitsPerPixel == 1) {
        FaxEncoder encoder(static_cast<int>(info.width));
        for (uint32_t y = 0; y < info.height; ++y) {
            if (const Status read = picture.ReadRow(row); !read) return read;
            encoder.AddRow(row.data());
        }
        return pdf.AddBytes(encoder.Finish());
    }
    Deflater deflater([&pdf](std::span<const uint8_t> coded) { return pdf.AddBytes(coded); });
    for (uint32_t y = 0; y < info.height; ++y) {
        if (const Status read = picture.ReadRow(row); !read) return read;
        if (const Status added = deflater.Add(row); !added) return added;
    }
    return deflater.Finish();
}

}  // namespace

Status WritePdfPage(BandImage& image, const std::string& path) {
    // Has to come before CodeSheet(), which codes the image as it then stands.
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
    // One page is assumed until the first is open and tells the real count.
    for (int page = 0, pages = 1; page < pages; ++page) {
        auto picture = PictureReader::Open(tiffPath, page);
        if (!picture) return picture.Failure();
        const PictureInfo& info = picture.Value()->Info();
        pages = info.pages;
        // Both resolutions must be there: 300 by 0 counts as untold, and the usual one serves both
        // ways.
        const bool told = info.xDpi > 0 && info.yDpi > 0;
        Status done =
            pdf.Value()->StartPage({static_cast<int>(info.width), static_cast<int>(info.height),
                                    told ? info.xDpi : usualDpi, told ? info.yDpi : usualDpi, info.bitsPerPixel});
        if (done) done = AddRows(*picture.Value(), *pdf.Value());
        if (done) done = pdf.Value()->EndPage();
        if (!done) return done;
    }
    return pdf.Value()->Finish();
}
