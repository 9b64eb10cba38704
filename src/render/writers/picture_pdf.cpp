/*
 * Streams a PDF to disk page by page, with one compressed picture filling each page. StartPage
 * opens the picture's stream, AddBytes passes coded bytes straight through, and EndPage closes the
 * stream and adds the objects that need its length. Offsets of objects gather in m_places by
 * number, and Finish turns them into the cross-reference table. Objects 1 and 2 are referred to
 * from the start but written last, when the list of pages is complete.
 */
#include "render/writers/picture_pdf.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"

namespace {

constexpr double kPointsPerInch = 72, kMostPoints = 14400;  // of a page, in its own units
/// Some programs stretch pictures over every pixel that they touch: the edges stay inside of theirs.
constexpr double kInset = 0.001;

}  // namespace

Result<std::unique_ptr<PicturePdf>> PicturePdf::Create(const std::string& path) {
    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();
    std::unique_ptr<PicturePdf> pdf(new PicturePdf);
    pdf->m_file = std::move(file.Value());
    // Bytes above 127 tell that the file isn't text.
    if (const Status written = pdf->m_file->Write("%PDF-1.6\n%\xE2\xE3\xCF\xD3\n"); !written) return written.Failure();
    return pdf;
}

int PicturePdf::StartObject(std::string& text) {
    const int number = static_cast<int>(m_places.size());
    // The offset counts what is in the file plus the text not yet written: 1000 bytes on disk and
    // 20 in text put the object at 1020. So the text must be the next thing written.
    m_places.push_back(m_file->Size() + text.size());
    text += Format("%d 0 obj\n", number);
    return number;
}

Status PicturePdf::StartPage(const Page& page) {
    m_page = page;
    std::string text;
    m_picture = StartObject(text);
    // The length is unknown until the bytes have passed, so it is a reference to the next object
    // number, which EndPage has to start before any other.
    text += Format(
        "<< /Type /XObject /Subtype /Image /Width %d /Height %d /BitsPerComponent %d /ColorSpace /%s /Length %d 0 R ",
        page.width, page.height, page.bitsPerPixel == 1 ? 1 : 8, page.bitsPerPixel == 24 ? "DeviceRGB" : "DeviceGray",
        m_picture + 1);
    if (page.bitsPerPixel == 1)
        text +=
            Format("/Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns %d /Rows %d >> ", page.width, page.height);
    else
        text += "/Filter /FlateDecode ";
    text += ">>\nstream\n";
    const Status written = m_file->Write(text);
    m_start = m_file->Size();
    return written;
}

Status PicturePdf::AddBytes(std::span<const uint8_t> coded) { return m_file->Write(coded); }

Status PicturePdf::EndPage() {
    const uint64_t length = m_file->Size() - m_start;
    std::string text = "\nendstream\nendobj\n";
    StartObject(text);
    text += Format("%llu\nendobj\n", static_cast<unsigned long long>(length));

    const double width = m_page.width / m_page.xDpi * kPointsPerInch,
                 height = m_page.height / m_page.yDpi * kPointsPerInch;
    // Larger pages get bigger units instead of more of them: 300 inches are 21600 points, which
    // gives a unit of 2 and a box of 10800.
    const double unit = std::max(1.0, std::ceil(std::max(width, height) / kMostPoints));
    const std::string content = Format("%.4f 0 0 %.4f %.4f %.4f cm /Im Do", width / unit - 2 * kInset,
                                       height / unit - 2 * kInset, kInset, kInset);
    const int contents = StartObject(text);
    text += Format("<< /Length %zu >>\nstream\n%s\nendstream\nendobj\n", content.size(), content.c_str());

    m_pages.push_back(StartObject(text));
    text += Format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 %.4f %.4f] /UserUnit %.0f /Contents %d 0 R "
                   "/Resources << /XObject << /Im %d 0 R >> >> >>\nendobj\n",
                   width / unit, height / unit, unit, contents, m_picture);
    return m_file->Write(text);
}

Status PicturePdf::Finish() {
    std::string text;
    m_places[1] = m_file->Size();
    text += "1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n";
    m_places[2] = m_file->Size() + text.size();
    text += "2 0 obj\n<< /Type /Pages /Kids [";
    for (const int page : m_pages) text += Format("%d 0 R ", page);
    text += Format("] /Count %zu >>\nendobj\n", m_pages.size());

    const uint64_t table = m_file->Size() + text.size();
    text += Format("xref\n0 %zu\n0000000000 65535 f \n", m_places.size());
    // Readers find entries by position, so each has exactly 20 bytes, the blank before the line
    // feed included. Object 0 heads the free list above.
    for (size_t i = 1; i < m_places.size(); ++i)
        text += Format("%010llu 00000 n \n", static_cast<unsigned long long>(m_places[i]));
    text += Format("trailer\n<< /Size %zu /Root 1 0 R >>\nstartxref\n%llu\n%%%%EOF\n", m_places.size(),
                   static_cast<unsigned long long>(table));
    if (const Status written = m_file->Write(text); !written) return written;
    return m_file->Commit();
}
