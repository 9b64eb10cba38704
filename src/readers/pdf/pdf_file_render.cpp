#include "readers/pdf/pdf_file_render.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <future>
#include <thread>

#include "Include/LogFile.h"
#include "render/targets/dither.h"

namespace {

constexpr int kPlotReaderKind = 2;
constexpr int64_t kPixelsAtOnce = 64'000'000;
constexpr int kMostThreads = 4;  // every one interprets the page again

int Truncate(double value) { return static_cast<int>(std::clamp(std::trunc(value), -2147483000.0, 2147483000.0)); }

/// The resolution at which the window of the page fills its place. Sizes are whole numbers there; a whole resolution that
/// is as good to the pixel is the one that was meant.
double ResolutionOf(double pixels, double plotUnits) {
    const double inches = plotUnits / kPlotUnitsPerInch, dpi = pixels / inches, whole = std::round(dpi);
    return whole > 0 && std::abs(whole - dpi) * inches <= 1 ? whole : dpi;
}

/// Puts slices of the page into a bitmap, from the top down.
class SliceWriter {
public:
    SliceWriter(DeviceBitmap& bitmap, const _tagStructPenSet* penSet) : m_bitmap(bitmap) {
        if (!penSet) return;
        m_method = std::max<int>(penSet->rasterDither, kDitherDiffusion);
        m_tones = PrepareToneTable(penSet->intensity);
    }

    void Put(const QImage& slice, int left, int top) {
        if (m_bitmap.BitsPerPixel() == 1) return PutDots(slice, left, top);
        const int width = slice.width();
        for (int y = 0; y < slice.height(); ++y) {
            uint8_t* const row = m_bitmap.Row(top + y);
            const uchar* const from = slice.constScanLine(y);
            if (m_bitmap.BitsPerPixel() == 24)
                for (int x = 0; x < width; ++x) std::memcpy(row + 3 * (left + x), from + 4 * x, 3);
            else if (m_bitmap.BitsPerPixel() == 32)
                std::memcpy(row + 4 * left, from, static_cast<size_t>(width) * 4);
            else
                for (int x = 0; x < width; ++x)
                    row[left + x] = static_cast<uint8_t>(m_bitmap.PixelOf(Rgb(from[x], from[x], from[x])));
        }
    }

private:
    /// Dots are made on whole rows that lie bottom-up.
    void PutDots(const QImage& slice, int left, int top) {
        const int width = m_bitmap.Width(), rows = slice.height(), drawn = slice.width();
        const size_t stride = (static_cast<size_t>(width) + 3) / 4 * 4, dotStride = m_bitmap.Stride();
        m_greys.assign(stride * static_cast<size_t>(rows), 255);
        for (int y = 0; y < rows; ++y) {
            const uchar* const from = slice.constScanLine(y);
            uint8_t* const to = m_greys.data() + stride * static_cast<size_t>(rows - 1 - y) + left;
            for (int x = 0; x < drawn; ++x) to[x] = m_tones[from[x]];
        }
        m_dots.resize(dotStride * static_cast<size_t>(rows));
        GrayToMonoDither(m_dots.data(), width, rows, m_greys.data(), top, m_method, &m_state);
        for (int y = 0; y < rows; ++y)
            std::memcpy(m_bitmap.Row(top + y), m_dots.data() + dotStride * static_cast<size_t>(rows - 1 - y), dotStride);
    }

    DeviceBitmap& m_bitmap;
    int m_method = kDitherCluster;
    ToneTable m_tones = PrepareToneTable(50);
    DitherState m_state;
    std::vector<uint8_t> m_greys, m_dots;
};

}  // namespace

bool CPDFFileRender::LoadFile(const std::string& path, loadParamBlk_t& params) {
    params.pages = 0;
    m_failure.clear();
    auto opened = PdfDocument::Open(path);
    if (!opened) {
        m_document.reset();
        m_failure = opened.Failure().text;
        return false;
    }
    m_document = std::move(opened.Value());
    m_path = path;
    params.pages = m_document->PageCount();
    return true;
}

int CPDFFileRender::QueryFile(_tagQueryFileParams& out) {
    out = {kPlotReaderKind, m_document ? m_document->PageCount() : 0};
    return 0;
}

int CPDFFileRender::QueryPage(_tagQueryPageParams& io) {
    io.pens = {};
    io.paper = io.extents = {};
    if (!m_document) return 0;
    if (const auto page = m_document->Page(io.page))
        io.paper = io.extents = {0, 0, static_cast<float>(page.Value().width * kPlotUnitsPerInch),
                                 static_cast<float>(page.Value().height * kPlotUnitsPerInch)};
    return 0;
}

void CPDFFileRender::GetLogicalSize(IntSize& out, int page) {
    IntRect extents;
    GetLogicalExtents(extents, page);
    out = {std::max(extents.Width(), 1), std::max(extents.Height(), 1)};
}

void CPDFFileRender::GetLogicalExtents(IntRect& out, int page) {
    _tagQueryPageParams query;
    query.page = page;
    QueryPage(query);
    out = {0, 0, Truncate(query.extents.x2), Truncate(query.extents.y2)};
}

void CPDFFileRender::Render(const _tagRenderParams& params, MDC& target) {
    const BitmapPtr bitmap = target.GetCurrentBitmap();
    const int depth = bitmap ? bitmap->BitsPerPixel() : 0;
    m_failure.clear();
    if (!m_document || (depth != 1 && depth != 8 && depth != 24 && depth != 32)) return;
    const int x = Truncate(params.window.x1), y = Truncate(params.window.y1);
    const int width = Truncate(params.window.x2) - x, height = Truncate(params.window.y2) - y;
    const int pageWidth = Truncate(std::abs(params.pageRect.x2 - params.pageRect.x1));
    const int pageHeight = Truncate(std::abs(params.pageRect.y2 - params.pageRect.y1));
    if (width <= 0 || height <= 0 || pageWidth <= 0 || pageHeight <= 0) return;
    const double dpi = width > height ? ResolutionOf(pageWidth, width) : ResolutionOf(pageHeight, height);

    // The bitmap's place on the page, in pixels of the page; outside the window and the page it keeps what it has.
    const IntPoint start{Truncate(std::round(x * dpi / kPlotUnitsPerInch)), Truncate(std::round(y * dpi / kPlotUnitsPerInch))};
    const IntPoint corner{start.x + params.origin.x, start.y + params.origin.y};
    const IntRect part = IntRect{corner.x, corner.y, corner.x + bitmap->Width(), corner.y + bitmap->Height()}.Intersected(
        {std::max(start.x, 0), std::max(start.y, 0), start.x + pageWidth, start.y + pageHeight});
    if (part.IsEmpty()) return;

    // Slices are drawn side by side, each thread with the file open for itself.
    const int threads = std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, kMostThreads);
    const int rows = static_cast<int>(std::clamp<int64_t>(kPixelsAtOnce / threads / part.Width(), 1, part.Height()));
    const auto draw = [&](const PdfDocument& document, int top) {
        return document.Render(params.page, dpi, part.left, top, part.Width(), std::min(rows, part.bottom - top),
                               {.gray = depth <= 8, .smooth = depth != 1});
    };
    const auto drawAlone = [&](int top) -> Result<QImage> {
        const auto document = PdfDocument::Open(m_path);
        return document ? draw(*document.Value(), top) : document.Failure();
    };
    SliceWriter writer(*bitmap, params.penSet);
    for (int top = part.top; top < part.bottom;) {
        std::vector<std::future<Result<QImage>>> others;
        for (int i = 1; i < threads && top + i * rows < part.bottom; ++i)
            others.push_back(std::async(std::launch::async, drawAlone, top + i * rows));
        const auto put = [&](const Result<QImage>& slice) {
            if (!slice) m_failure = slice.Failure().text;
            else if (m_failure.empty()) writer.Put(slice.Value(), part.left - corner.x, top - corner.y);
            top += rows;
        };
        put(draw(*m_document, top));
        for (auto& other : others) put(other.get());
        if (!m_failure.empty()) return TraceLog("%s", m_failure.c_str());
    }
}
