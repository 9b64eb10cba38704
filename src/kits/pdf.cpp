/*
 * Answers questions about one PDF file with three helpers: poppler gives page counts, boxes and
 * turns, PdfDrawer makes the pixels, and qpdf reads what lies in the objects, such as units,
 * portfolios and attachments. Render gathers the slices of Draw in one picture, and IsColor looks
 * at a small picture from Render. Sizes and resolutions both pass through UserUnit, so that they
 * agree on large sheets. The qpdf objects and the units are loaded on first need and kept, which
 * means that even const methods change shared state.
 */
#include "kits/pdf.h"

#include <poppler-document.h>
#include <poppler-page.h>

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/BufferInputSource.hh>
#include <qpdf/Pl_Function.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFEmbeddedFileDocumentHelper.hh>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <map>
#include <utility>

#include "kits/pdf_drawer.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// Takes poppler's messages and drops them; by default they would go to the error output.
void Silent(const std::string&, void*) {}

// Tries the plain name, then numbers from 2: "plan.pdf", "plan (2).pdf", "plan (3).pdf". Without
// an extension the dot is left out too.
std::string FreeName(const std::string& folder, const std::string& name) {
    std::string path = JoinPath({folder, name});
    const std::string base = GetFilePart(name, FilePart::BareName), extension = GetFilePart(name, FilePart::Extension);
    for (int i = 2; FileExists(path); ++i)
        path =
            JoinPath({folder, Format("%s (%d)%s%s", base.c_str(), i, extension.empty() ? "" : ".", extension.c_str())});
    return path;
}

/// Without reading all the others, which takes long in files of thousands of pages. Null where the page isn't found.
QPDFObjectHandle FindPage(QPDF& pdf, int page) {
    // A damaged tree may contain itself; the limit ends the descent then, and the result is null.
    constexpr int kDeepest = 100;
    // The number of pages below a node: its /Count if it has children, with negative values taken
    // as 0, or 1 for a page.
    const auto countOf = [](QPDFObjectHandle node) {
        return node.hasKey("/Kids") ? std::max(0, node.getKey("/Count").getIntValueAsInt()) : 1;
    };
    QPDFObjectHandle node = pdf.getRoot().getKey("/Pages");
    // On each level `page` counts within the current node. With children of 10, 10 and 5 pages,
    // page 12 passes the first child, becomes 2 and goes down into the second.
    for (int depth = 0; depth < kDeepest && node.isDictionary(); ++depth) {
        QPDFObjectHandle kids = node.getKey("/Kids");
        if (!kids.isArray()) return node;
        const int count = kids.getArrayNItems();
        int at = 0;
        // As many pages as children means that each child is a page, so the right one is taken by
        // its index without opening the others. Within that child the index is 0.
        if (countOf(node) == count) at = std::exchange(page, 0);
        else
            for (int pages; at < count && (pages = countOf(kids.getArrayItem(at))) <= page; ++at) page -= pages;
        if (at >= count) break;
        node = kids.getArrayItem(at);
    }
    return QPDFObjectHandle::newNull();
}

class PopplerDocument : public PdfDocument {
public:
    PopplerDocument(std::string path, std::unique_ptr<poppler::document> document, std::string password)
        : m_path(std::move(path)), m_document(std::move(document)), m_password(std::move(password)) {}

    int PageCount() const override { return m_document->pages(); }

    // Boxes are in points, 72 to the inch, times the page's unit: 1440 points with a unit of 10
    // are 200 inches. A box may name its corners in either order, hence the absolute values.
    Result<PdfPage> Page(int page) const override {
        const auto opened = OpenPage(page);
        if (!opened) return NoPage(page);
        const poppler::rectf box = opened->page_rect(poppler::crop_box);
        PdfPage size{std::abs(box.width()) / 72 * UserUnit(page), std::abs(box.height()) / 72 * UserUnit(page)};
        const auto turned = opened->orientation();
        // The box is that of the unturned page; a quarter turn either way swaps its sides.
        if (turned == poppler::page::landscape || turned == poppler::page::seascape) std::swap(size.width, size.height);
        return size;
    }

    Result<QImage> Render(int page, double dpi, int x, int y, int width, int height,
                          const PdfRenderOptions& options) const override {
        // Written as !(dpi > 0) so that a resolution that is not a number is refused too.
        if (!(dpi > 0) || dpi > 20000 || x < 0 || y < 0 || width <= 0 || height <= 0)
            return Error{m_path + ": an empty part."};
        const int64_t bytesPerPixel = options.gray ? 1 : 4;
        // Counted in 64 bits, as large parts exceed an int. In colour, 16384 x 16384 pixels are
        // exactly the limit and still pass.
        if (int64_t{width} * height * bytesPerPixel > kMaxPart)
            return Error{m_path + ": the part is too large to be drawn."};
        QImage picture(width, height, options.gray ? QImage::Format_Grayscale8 : QImage::Format_RGB32);
        if (picture.isNull()) return Error{m_path + ": there is not enough memory to draw it."};
        const Status drawn = Draw({page, dpi, x, y, width, height}, options, [&](const PdfSlice& slice) {
            for (int row = 0; row < slice.height; ++row)
                PutRow(slice, row, width, picture.scanLine(slice.y - y + row), bytesPerPixel);
        });
        if (!drawn) return drawn.Failure();
        return picture;
    }

    Status Draw(const PdfArea& part, const PdfRenderOptions& options,
                const std::function<void(const PdfSlice&)>& take) const override {
        // Comes before UserUnit, which would otherwise remember a unit for a page that doesn't
        // exist.
        if (part.page < 0 || part.page >= PageCount()) return NoPage(part.page);
        PdfArea scaled = part;
        // The drawing program knows nothing of the unit. A page with a unit of 2 asked for at 150
        // dpi is therefore drawn at 300.
        scaled.dpi *= UserUnit(part.page);
        PdfRenderOptions own = options;
        // Compares the caller's resolution, not the scaled one, since that is what counts on the
        // sheet.
        own.smoothLines = options.smooth && options.smoothLines && part.dpi < kPrintDpi;
        return m_drawer.Draw(scaled, own, take);
    }

    Result<bool> IsColor(int page, const std::function<bool()>& cancelled) const override {
        const auto size = Page(page);
        if (!size) return size.Failure();
        const auto [width, height] = size.Value();
        // The longer side gets about 1000 pixels, but never more than 100 dpi: 8.5 x 11 inches are
        // drawn at about 91 dpi, 5 x 8 inches at 100. The 0.01 keeps a page without size from
        // dividing by zero.
        const double dpi = std::min(100.0, kColorTestSide / std::max({width, height, 0.01}));
        // Gray stays off, so the picture is Format_RGB32 and its rows can be read as QRgb below.
        // At least one pixel each way is asked for, as Render refuses empty parts.
        const auto picture = Render(
            page, dpi, 0, 0, std::max(1, static_cast<int>(width * dpi)), std::max(1, static_cast<int>(height * dpi)),
            {.smooth = false, .cancelled = cancelled, .timeLimit = kColorTestTime});  // thin lines stay whole
        if (!picture) return picture.Failure();
        for (int y = 0; y < picture.Value().height(); ++y) {
            const auto* row = reinterpret_cast<const QRgb*>(picture.Value().constScanLine(y));
            for (int x = 0; x < picture.Value().width(); ++x) {
                // Grey has equal channels. 200, 190, 180 differ by 20 and still count as grey;
                // 200, 190, 170 differ by 30, and the first such pixel settles it.
                const auto [least, most] = std::minmax({qRed(row[x]), qGreen(row[x]), qBlue(row[x])});
                if (most - least > kGreyTolerance) return true;
            }
        }
        return false;
    }

    bool HasAttachments() const override { return m_document->has_embedded_files(); }

    // A file that qpdf can't read gives false, the same as one without a collection.
    bool IsPortfolio() const override {
        try {
            QPDF pdf;
            Load(pdf);
            return pdf.getRoot().hasKey("/Collection");
        } catch (const std::exception&) { return false; }
    }

    // All or nothing: the first failure ends the loop, and the files written so far are removed
    // again.
    Result<std::vector<std::string>> ExtractAttachments(const std::string& folder) const override {
        std::vector<std::string> written;
        std::string failure;
        try {
            QPDF pdf;
            Load(pdf);
            for (const auto& [key, attachment] : QPDFEmbeddedFileDocumentHelper(pdf).getEmbeddedFiles()) {
                std::string name = attachment->getFilename();
                if (name.empty()) name = key;
                // Names may come with folders in the Windows manner; with slashes, "docs\a.txt" is
                // cut to its last part like "docs/a.txt".
                std::ranges::replace(name, '\\', '/');
                // Earlier attachments are already in the folder, so a second one of the same name
                // finds it taken and gets a number.
                const std::string path = FreeName(folder, SafeComponent(GetFilePart(name, FilePart::Name)));
                const Status saved = SaveStream(attachment->getEmbeddedFileStream(), path);
                // Only finished files enter the list, so the cleaning up below touches nothing
                // that was there before.
                if (saved) written.push_back(path);
                else failure = saved.Failure().text;
                if (!saved) break;
            }
        } catch (const std::exception&) { failure = m_path + ": the attachments can't be read."; }
        if (failure.empty()) return written;
        std::error_code ignored;
        for (const std::string& half : written) std::filesystem::remove(half, ignored);
        return Error{failure};
    }

private:
    static constexpr double kPrintDpi = 200;
    static constexpr int64_t kMaxPart = int64_t{1} << 30;
    static constexpr double kColorTestSide = 1000;
    static constexpr std::chrono::seconds kColorTestTime{20};
    static constexpr int kGreyTolerance = 24;  // grey photos that were stored as colour are not exactly grey

    // Turns one row of a slice into the picture's format; `row` counts from the top of the slice.
    // White slices need no bytes, and for greys and colours the rows follow each other without
    // gaps.
    static void PutRow(const PdfSlice& slice, int row, int width, uchar* to, int64_t bytesPerPixel) {
        const size_t pixels = static_cast<size_t>(width), line = static_cast<size_t>(row);
        if (slice.pixels == PdfPixels::White) {
            std::memset(to, 0xFF, pixels * static_cast<size_t>(bytesPerPixel));
        } else if (slice.pixels == PdfPixels::Dots) {
            // Each row of dots begins at a whole byte: 10 pixels take 2 bytes.
            const uint8_t* const from = slice.bytes + line * ((pixels + 7) / 8);
            // The highest bit is the leftmost pixel, and a set bit is black. Pixel 10 is in byte
            // 1, shifted by 5. Dots are only ordered for gray pictures, so each fills one byte.
            for (size_t x = 0; x < pixels; ++x) to[x] = from[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
        } else {
            const size_t length = pixels * static_cast<size_t>(bytesPerPixel);
            std::memcpy(to, slice.bytes + line * length, length);
        }
    }

    std::unique_ptr<poppler::page> OpenPage(int page) const {
        if (page < 0 || page >= m_document->pages()) return nullptr;
        return std::unique_ptr<poppler::page>(m_document->create_page(page));
    }
    Error NoPage(int page) const { return Error{Format("%s: page %d can't be read.", m_path.c_str(), page + 1)}; }
    /// Sheets above 200 inches are stored with larger units, which poppler leaves out.
    double UserUnit(int page) const {
        // The entry is made with 1 before anything can throw. A page whose unit can't be read thus
        // keeps 1 and isn't looked up again.
        const auto [known, isNew] = m_userUnits.try_emplace(page, 1);
        if (!isNew) return known->second;
        try {
            if (!m_objects) Load(*(m_objects = std::make_unique<QPDF>()));
            QPDFObjectHandle found = FindPage(*m_objects, page);
            QPDFObjectHandle unit = found.isDictionary() ? found.getKey("/UserUnit") : found;
            // Missing, zero, negative or absurdly large units leave the 1 in place.
            if (unit.isNumber() && unit.getNumericValue() > 0 && unit.getNumericValue() <= 1000)
                known->second = unit.getNumericValue();
        } catch (const std::exception&) {  // damaged: poppler may still read it
        }
        return known->second;
    }

    // Throws when qpdf can't read the file, and each caller catches that.
    void Load(QPDF& pdf) const {
        // The library reads the table of all objects line by line, which takes long from the disk.
        constexpr uintmax_t kMostBytes = 8 << 20;
        std::error_code missing;
        pdf.setSuppressWarnings(true);
        // If the size can't be told or reading the file whole fails, qpdf opens it itself below
        // and reports the trouble in its own way.
        if (std::filesystem::file_size(m_path, missing) <= kMostBytes && !missing)
            if (const auto bytes = ReadWholeFile(m_path))
                return pdf.processInputSource(std::make_shared<BufferInputSource>(m_path, bytes.Value()),
                                              m_password.c_str());
        pdf.processFile(m_path.c_str(), m_password.c_str());
    }

    // Unpacks the attachment into a new file, and commits it only when the whole stream came
    // through and every write succeeded.
    static Status SaveStream(QPDFObjectHandle stream, const std::string& path) {
        auto file = ReplacingFile::Create(path);
        if (!file) return file.Failure();
        Status written;
        Pl_Function sink("attachment", nullptr, [&](const unsigned char* data, size_t size) {
            // Called for each piece of the data. After the first failed write the remaining pieces
            // are skipped, so that failure is the one reported.
            if (written) written = file.Value()->Write(std::span(data, size));
        });
        if (!stream.isStream() || !stream.pipeStreamData(&sink, 0, qpdf_dl_all))
            return Error{path + ": the attachment is damaged."};
        return written ? file.Value()->Commit() : written;
    }

    std::string m_path;
    std::unique_ptr<poppler::document> m_document;
    std::string m_password;
    // Built from the path and the password, so it has to be declared after both.
    mutable PdfDrawer m_drawer{m_path, m_password};
    mutable std::unique_ptr<QPDF> m_objects;
    mutable std::map<int, double> m_userUnits;  // of the pages that were asked for
};

}  // namespace

// The password is tried in both roles, as the caller needn't know which one it is.
Result<std::unique_ptr<PdfDocument>> PdfDocument::Open(const std::string& path, const std::string& password) {
    poppler::set_debug_error_function(Silent, nullptr);
    if (!FileExists(path)) return Error{path + ": the file does not exist."};
    std::unique_ptr<poppler::document> document(poppler::document::load_from_file(path, password, password));
    if (!document) return Error{path + ": this is no readable PDF file."};
    // Asked before the page count, so that a locked file is reported as locked and not as one
    // without pages.
    if (document->is_locked())
        return Error{path + (password.empty() ? ": the file needs a password." : ": the password is wrong.")};
    if (document->pages() <= 0) return Error{path + ": the PDF file has no pages."};
    return std::unique_ptr<PdfDocument>(std::make_unique<PopplerDocument>(path, std::move(document), password));
}
