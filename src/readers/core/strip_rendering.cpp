/*
 * Renders a drawing in greys, strip by strip, and dithers each strip into a one-bit target. The
 * same grey bitmap serves for all strips, and only the origin moves down the page; the dither
 * state and the phase are handed on, so that the strips join up. Rows are written from the end of
 * the target's memory to its start.
 */
#include <algorithm>

#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/dither.h"
#include "drawing/targets/mdcgdi.h"
#include "platform/log_file.h"
#include "readers/core/vector_file.h"

namespace {

constexpr int64_t kStripPixels = 337478400;
constexpr int kMinimumRows = 300;
constexpr int kMonoMode = 0;

/// A context with a grey bitmap, as high as memory allows; `rows` gets its height.
Result<DeviceContext> CreateGreyStripDC(int width, int& rows) {
    // Halves the height after each failure: 1000, 500, then 300 instead of 250, and a failure
    // there is final.
    for (;; rows = std::max(rows / 2, kMinimumRows)) {
        Result<DeviceContext> made = CreateBitmapContext({.width = width, .height = rows, .bitsPerPixel = 8});
        if (made || rows <= kMinimumRows) return made;
    }
}

}  // namespace

bool CVectorFile::RenderGdiToMono(const _tagRenderParams& params, MDC& target, int stripRows) {
    return RenderStrips(params, target, kMonoMode, stripRows);
}

// Every mode but 3 is taken as 2.
bool CVectorFile::RenderGdiToGray(const _tagRenderParams& params, MDC& target, int mode, int stripRows) {
    return RenderStrips(params, target, mode == 3 ? 3 : 2, stripRows);
}

bool CVectorFile::RenderStrips(const _tagRenderParams& params, MDC& target, int mode, int stripRows) {
    const BitmapPtr bitmap = target.GetCurrentBitmap();
    if (!bitmap || bitmap->BitsPerPixel() != 1) return false;
    // A grey pixel stands for one dot, or for a cell of 2 x 2.
    const int dots = mode == kMonoMode ? 1 : 2;
    // An odd width is rounded up, so that the last column has a grey pixel too; the height is
    // rounded down, so that no cell reaches past the last row.
    const int width = (bitmap->Width() + dots - 1) / dots, height = bitmap->Height() / dots;
    if (height < 1) return false;
    int rows = static_cast<int>(std::clamp<int64_t>(kStripPixels / width, kMinimumRows, height));
    if (stripRows > 0) rows = stripRows;
    rows = std::min(rows, height);

    // May lower `rows`, so the loop below must use the value after this call.
    Result<DeviceContext> strip = CreateGreyStripDC(width, rows);
    if (!strip) {
        TraceLog("The drawing can't be rendered in greys: %s", strip.Failure().text.c_str());
        return false;
    }
    MDCGDI greys;
    greys.Attach(std::move(strip.Value()));
    greys.PrepareTarget();
    const BitmapPtr pixels = greys.GetCurrentBitmap();

    // The caller's parameters stay as they are; the copy is set to the coarser grid of grey
    // pixels.
    _tagRenderParams part = params;
    part.bitsPerPixel = 8;
    part.directColour = true;
    part.resolution /= dots;
    part.pageRect.x2 = part.pageRect.x1 + (part.pageRect.x2 - part.pageRect.x1) / static_cast<float>(dots);
    part.pageRect.y2 = part.pageRect.y1 + (part.pageRect.y2 - part.pageRect.y1) / static_cast<float>(dots);
    part.origin = {params.origin.x / dots, params.origin.y / dots};
    const int top = part.origin.y;
    const int method = params.penSet ? params.penSet->rasterDither : kDitherCluster;

    // The target lies bottom-up in memory, as the dithering wants it; the top of the page is at its end.
    uint8_t* const bits = bitmap->Bits();
    const size_t stride = bitmap->Stride();
    // One state for the whole page: a new one for each strip would show as seams.
    DitherState state;
    for (int done = 0; done < height; done += rows) {
        const int count = std::min(rows, height - done);
        // The bitmap still holds the previous strip.
        pixels->Fill(kWhite);
        part.origin.y = top + done;
        Render(part, greys);
        if (!Failure().empty()) return false;  // the next strip would hide it
        greys.DeviceContext::SetMapping(Mapping{});
        // With 1000 rows in strips of 400, the strips begin at rows 600, 200 and 0 of the memory,
        // the last one being 200 high.
        uint8_t* const out = bits + static_cast<size_t>(height - done - count) * static_cast<size_t>(dots) * stride;
        uint8_t* const grey = pixels->Row(count - 1);
        const int phase = height + done;  // goes on from row to row
        if (mode == kMonoMode) GrayToMonoDither(out, width, count, grey, phase, method, &state);
        else if (mode == 3) GrayToCellDither(out, bitmap->Width(), count, grey, phase, method, &state);
        else GrayTo2BitDither(out, bitmap->Width(), count, grey, phase, method, &state);
    }
    // Rows were written bottom-up in any case, so a target that is top-down is turned over at the
    // end, over the rows that were filled.
    if (bitmap->IsTopDown()) FlipBitmapVertical(bits, bitmap->Width(), height * dots, 1, true);
    return true;
}
