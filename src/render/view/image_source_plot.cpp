/*
 * Opens pages of drawings through LoadVectorFile and draws them in black, in colours or in greys.
 * Greys are made by drawing black dots at four times the size and merging them. QueryPage and
 * CloseSourceFile use the same reader as Draw, so they wait for m_drawing.
 */
#include "render/view/image_source_plot.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <ctime>

#include "core/operator.h"
#include "core/settings.h"
#include "platform/log_file.h"
#include "readers/pdf/pdf_file_render.h"

namespace {

constexpr int kFrame = 20;     // pixels around the page that GetFitZoom goes by
constexpr std::chrono::milliseconds kPatience{400};
constexpr int kDotsOfGrey = 4;  // in each direction

}  // namespace

/// In plot units, not in pixels.
double CImageSourcePlot::GetFitZoom() const {
    const SheetSize inches = GetPageSize();
    // 100 percent means one screen pixel to a plot unit, so the fitted pixels per inch are divided
    // by the units per inch.
    return 100 / double{kPlotUnitsPerInch} * std::min(std::max(m_client.cx - 2 * kFrame, 1) / double{inches.width},
                                                      std::max(m_client.cy - 2 * kFrame, 1) / double{inches.height});
}

Result<std::unique_ptr<SheetPicture>> CImageSourcePlot::Open() {
    // The kept answer belongs to the page loaded before.
    m_query.reset();
    std::unique_ptr<Progress> bar;  // not for files that open at once
    const auto started = std::chrono::steady_clock::now();
    DrawingOptions options;
    options.loadOption = CSettingsManager().GetDWFUsePaperSettings() ? loadParamBlk_t::kUsePaperSettings : 0;
    // Looks m_cancelled up at each call, so a function set later is the one asked.
    options.cancelled = [this] { return m_cancelled && m_cancelled(); };
    // Refers to locals of Open, so it may be called only until Open returns.
    options.progress = [&](int percent, int64_t, bool& cancel) {
        if (!bar && !m_quiet && std::chrono::steady_clock::now() - started > kPatience)
            bar = BeginProgress("Processing File.", 100);
        if (bar) bar->SetPosition(percent);
        cancel = (bar && bar->Cancelled()) || options.cancelled();
    };
    const std::clock_t start = std::clock();
    int pages = 0;
    auto opened = LoadVectorFile(GetFileName(), m_fileType, m_nPage, m_drawnPens, options, pages);
    TraceLog("***LOAD TIME: %d", static_cast<int>(std::clock() - start));
    if (opened) m_nPageCount = std::max(pages, 1);
    return opened;
}

Result<PicturePart> CImageSourcePlot::Draw(const _tagImageRenderParams& params, PictureOrder order) {
    order.hairlines = !params.lineWidths;
    order.outlineFills = params.edgesOnly;
    order.bitsPerPixel = params.colour ? 24 : 1;
    // Colours need no merging. A side above INT_MAX / 4 would overflow when enlarged, so such a
    // page is drawn at its own size without greys.
    if (params.colour || !params.antialias || std::max(order.whole.cx, order.whole.cy) > INT_MAX / kDotsOfGrey)
        return m_picture->Draw(order);
    // Greys come from the dots of the print.
    const auto enlarged = [](int value) { return value * kDotsOfGrey; };
    // The part is kept in its own pixels for the merging: 100 x 50 pixels are drawn as 400 x 200
    // dots, 16 to a pixel.
    const IntRect part = order.part;
    order.whole = {enlarged(order.whole.cx), enlarged(order.whole.cy)};
    order.part = {enlarged(part.left), enlarged(part.top), enlarged(part.right), enlarged(part.bottom)};
    order.sheet.right = enlarged(order.sheet.right), order.sheet.bottom = enlarged(order.sheet.bottom);
    // Grows with the page, so that its size in inches stays the same.
    order.dpi *= kDotsOfGrey;
    auto dots = m_picture->Draw(order);
    if (!dots) return dots;
    auto greys = GreysOfDots(
        dots.Value().bitmap,
        {.whole = {part.Width(), part.Height()}, .part = {0, 0, part.Width(), part.Height()}, .bitsPerPixel = 24});
    // The merging counts from a corner at 0, 0, but CutOut goes by the place on the page.
    if (greys) greys.Value().place = part;
    return greys;
}

const _tagStructPenSet& CImageSourcePlot::QueryPage() {
    // An answer without a picture stays empty and is kept too, until the next Open.
    if (!m_query) {
        m_query = std::make_unique<_tagQueryPageParams>();
        m_query->page = m_nPage;
        const std::lock_guard lock(m_drawing);
        if (m_picture) m_picture->Reader()->QueryPage(*m_query);
    }
    return m_query->pens;
}

void CImageSourcePlot::CloseSourceFile() {
    const std::lock_guard lock(m_drawing);
    // With another reader, or without a picture, nothing happens.
    if (auto* const pdf = m_picture ? dynamic_cast<CPDFFileRender*>(m_picture->Reader()) : nullptr)
        pdf->CloseSourceFile();
}
