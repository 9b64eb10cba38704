/*
 * Draws a window of a PDF page straight into a bitmap. LoadFile opens the document, which the
 * queries and Render then share; without one the queries tell of no pages and Render does nothing.
 * Render finds the resolution and the place of the bitmap on the page, and has the document draw
 * just the part that shows. That part arrives in slices, which SliceWriter turns into the bitmap's
 * depth. For dots the slices must come from the top down, because dithering carries its errors
 * from one to the next.
 */
#include "readers/pdf/pdf_file_render.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ranges>

#include "drawing/targets/dither.h"
#include "platform/log_file.h"
#include "platform/parallel.h"

namespace {

constexpr int kPlotReaderKind = 2;

// Cuts towards zero, so -2.7 becomes -2. The limits come before the cast, as casting a double that
// doesn't fit an int is undefined.
int Truncate(double value) { return static_cast<int>(std::clamp(std::trunc(value), -2147483000.0, 2147483000.0)); }

/// The resolution at which the window of the page fills its place. Sizes are whole numbers there; a whole resolution
/// that is as good to the pixel is the one that was meant.
double ResolutionOf(double pixels, double plotUnits) {
    // Example: 8602 units are 8.4665 inches, and at 300 dpi they give 2539.96 pixels, cut to 2539.
    // Dividing back yields 299.89; 300 is off by 0.96 pixels over the whole length, so 300 is
    // taken. Below 0.5 dpi the rounded value is 0 and the exact one stays.
    const double inches = plotUnits / kPlotUnitsPerInch, dpi = pixels / inches, whole = std::round(dpi);
    return whole > 0 && std::abs(whole - dpi) * inches <= 1 ? whole : dpi;
}

/// Puts slices of the page into a bitmap, from the top down.
class SliceWriter {
public:
    // Without a pen set the defaults of the members hold. With one, a dither setting below
    // kDitherDiffusion counts as kDitherDiffusion.
    SliceWriter(DeviceBitmap& bitmap, const _tagStructPenSet* penSet) : m_bitmap(bitmap) {
        if (!penSet) return;
        m_method = std::max<int>(penSet->rasterDither, kDitherDiffusion);
        m_tones = PrepareToneTable(penSet->intensity);
    }

    /// `width` pixels a row.
    void Put(const PdfSlice& slice, int width, int left, int top) {
        const int depth = m_bitmap.BitsPerPixel();
        if (depth >= 24) return PutColours(slice, width, left, top);
        // Set by the first grey slice and kept for the rest of the drawing. Up to then slices of
        // dots are copied as they are, which is much less work than dithering.
        if (depth == 1 && !m_hasGreys) m_hasGreys = slice.pixels == PdfPixels::Greys;
        if (depth == 1 && m_hasGreys && !StaysAsItIs(slice)) return PutTones(slice, width, left, top);
        if (depth == 1) return PutDots(slice, width, left, top);
        PutGreys(slice, width, left, top);
    }

private:
    /// Black and white do in every way of making dots, unless greys above have errors to hand on.
    bool StaysAsItIs(const PdfSlice& slice) const {
        // Dots and white can skip dithering if no error is waiting to be spread. Before the first
        // dithered slice the errors are those of a fresh state.
        return slice.pixels != PdfPixels::Greys &&
               (m_method != kDitherDiffusion ||
                std::ranges::all_of(m_state.errors, [](int16_t error) { return error == 0; }));
    }

    /// On all processors where that is worth their start.
    static void ForEachRow(int rows, const std::function<void(int)>& put) {
        // 200 rows make 4 parts, the last one with 8 rows; up to 64 rows stay in one part. Rows of
        // different parts run at the same time, so `put` may write to its own row only.
        constexpr int kRowsAtOnce = 64;
        ForEachOnThreads((rows + kRowsAtOnce - 1) / kRowsAtOnce, [&](int part) {
            for (int y = part * kRowsAtOnce, end = std::min(y + kRowsAtOnce, rows); y < end; ++y) put(y);
        });
    }

    static bool IsFilledWith(uint8_t value, const uint8_t* bytes, size_t count) {
        // Needs at least one byte: the first is read in any case, and a count of 0 would wrap
        // around in `count - 1`.
        return *bytes == value && std::memcmp(bytes, bytes + 1, count - 1) == 0;  // each is like the one before it
    }
    // Copying 4 bytes at a time is quicker than 3. For two pixels, bytes 0 to 3 are written first
    // and then 3 to 5, which puts the stray byte right.
    static void DropFourthBytes(const uint8_t* from, uint8_t* to, size_t pixels) {
        // It is written over by the next pixel.
        for (size_t x = 0; x + 1 < pixels; ++x) std::memcpy(to + 3 * x, from + 4 * x, 4);
        // The last pixel gets exactly 3 bytes, since a fourth would land beyond the pixels that
        // belong to this call.
        std::memcpy(to + 3 * (pixels - 1), from + 4 * (pixels - 1), 3);
    }

    void PutColours(const PdfSlice& slice, int width, int left, int top) {
        constexpr size_t kAtOnce = 256;  // pixels; most of a sheet is white, and goes by at once
        // From here on depth is in bytes per pixel, 3 or 4.
        const size_t pixels = static_cast<size_t>(width), depth = static_cast<size_t>(m_bitmap.BitsPerPixel()) / 8;
        ForEachRow(slice.height, [&](int y) {
            uint8_t* const row = m_bitmap.Row(top + y) + depth * static_cast<size_t>(left);
            // Rows of the slice follow each other without padding, unlike those of the bitmap. A
            // white slice is filled in without a look at its bytes.
            const uint8_t* const from = slice.bytes + static_cast<size_t>(y) * pixels * 4;
            if (slice.pixels == PdfPixels::White) {
                std::memset(row, 0xFF, pixels * depth);
            } else if (depth == 4) {
                std::memcpy(row, from, pixels * 4);
            } else {
                for (size_t x = 0; x < pixels; x += kAtOnce) {
                    const size_t count = std::min(kAtOnce, pixels - x);
                    // The test includes the fourth bytes. Should one of them differ, the run is
                    // merely copied pixel by pixel, with the same result.
                    if (IsFilledWith(0xFF, from + 4 * x, 4 * count)) std::memset(row + 3 * x, 0xFF, 3 * count);
                    else DropFourthBytes(from + 4 * x, row + 3 * x, count);
                }
            }
        });
    }

    void PutGreys(const PdfSlice& slice, int width, int left, int top) {
        uint8_t pixels[256];
        bool isPlain = true;
        for (int grey = 0; grey < 256; ++grey) {
            // Looks up each grey once instead of once per pixel. If every grey is its own pixel
            // value, the second pass over the rows is left out.
            pixels[grey] = static_cast<uint8_t>(m_bitmap.PixelOf(Rgb(grey, grey, grey)));
            isPlain = isPlain && pixels[grey] == grey;
        }
        ForEachRow(slice.height, [&](int y) {
            uint8_t* const row = m_bitmap.Row(top + y) + left;
            CopyGreys(slice, y, static_cast<size_t>(width), row);
            // Works in place: CopyGreys has put greys into the row, and here each is exchanged for
            // its pixel value.
            for (int x = 0; x < width && !isPlain; ++x) row[x] = pixels[row[x]];
        });
    }

    /// On all processors: the system takes its time to hand out the bitmap's memory when it is written first.
    void PutDots(const PdfSlice& slice, int width, int left, int top) {
        constexpr size_t kWorthThread = 2 << 20;
        const size_t bytes = (static_cast<size_t>(width) + 7) / 8;
        // One part more for each full 2 MiB, up to 17. Rows of 5000 bytes, 2000 of them, are
        // 10,000,000 bytes and give 4 + 1 parts.
        const int parts =
            static_cast<int>(std::min<size_t>(bytes * static_cast<size_t>(slice.height) / kWorthThread, 16)) + 1;
        ForEachOnThreads(parts, [&](int part) {
            // Shares out the rows without gaps or overlaps: 10 rows in 3 parts begin at 0, 3 and
            // 6, and the end is 10. The product is made in 64 bits so that it can't overflow.
            const auto first = [&](int of) { return static_cast<int>(int64_t{slice.height} * of / parts); };
            for (int y = first(part); y < first(part + 1); ++y) {
                uint8_t* const row = m_bitmap.Row(top + y);
                const bool white = slice.pixels == PdfPixels::White;
                // Zero bits are white here. The whole row of the bitmap is tested, so a row with
                // something beside the part is still cleared, but only within the part.
                if (!white || !IsFilledWith(0, row, m_bitmap.Stride()))  // memory that was never written costs nothing
                    CopyBits(white ? nullptr : slice.bytes + bytes * static_cast<size_t>(y), row, width, left);
            }
        });
    }

    /// Null: white. What surrounds the row stays.
    static void CopyBits(const uint8_t* from, uint8_t* row, int width, int left) {
        if (left % 8 == 0) {
            const size_t whole = static_cast<size_t>(width) / 8;
            row += left / 8;
            if (from) std::memcpy(row, from, whole);
            else std::memset(row, 0, whole);
            if (const int rest = width % 8; rest != 0) {
                // Covers the pixels of the last, partly used byte. For 12 pixels the rest is 4 and
                // the mask 0xF0, so the low four bits keep what they had.
                const uint8_t mask = static_cast<uint8_t>(0xFF00 >> rest);
                row[whole] = static_cast<uint8_t>((row[whole] & ~mask) | ((from ? from[whole] : 0) & mask));
            }
            return;
        }
        // The rows of slice and bitmap don't share byte borders, so each bit moves alone. With
        // left at 3, pixel 0 goes to bit 0x10 of the first byte and pixel 5 to bit 0x80 of the
        // second.
        for (int x = 0; x < width; ++x) {
            const uint8_t bit = static_cast<uint8_t>(0x80 >> (left + x) % 8);
            uint8_t& byte = row[(left + x) / 8];
            const bool black = from && (from[x / 8] >> (7 - x % 8) & 1) != 0;
            byte = static_cast<uint8_t>(black ? byte | bit : byte & ~bit);
        }
    }

    // Brings each kind of slice to one byte per pixel, so PutGreys and PutTones need to know only
    // greys: white is 255, a set dot 0.
    static void CopyGreys(const PdfSlice& slice, int y, size_t width, uint8_t* to) {
        const size_t row = static_cast<size_t>(y);
        if (slice.pixels == PdfPixels::Greys) {
            std::memcpy(to, slice.bytes + row * width, width);
            return;
        }
        std::memset(to, 0xFF, width);
        if (slice.pixels != PdfPixels::Dots) return;
        const uint8_t* const from = slice.bytes + row * ((width + 7) / 8);
        for (size_t x = 0; x < width; ++x) {
            // A byte without dots is passed over at once: 7 is added here and 1 by the loop. In
            // the last byte this may go beyond the width, which just ends the loop.
            if (x % 8 == 0 && from[x / 8] == 0) x += 7;
            else if (from[x / 8] >> (7 - x % 8) & 1) to[x] = 0;
        }
    }

    /// Dots are made on whole rows that lie bottom-up.
    void PutTones(const PdfSlice& slice, int drawn, int left, int top) {
        const int width = m_bitmap.Width(), rows = slice.height;
        // Grey rows are padded to 4 bytes: a width of 50 takes 52.
        const size_t stride = (static_cast<size_t>(width) + 3) / 4 * 4, dotStride = m_bitmap.Stride();
        m_greys.assign(stride * static_cast<size_t>(rows), 255);
        for (int y = 0; y < rows; ++y) {
            // The first row of the slice goes last. The copy into the bitmap below turns the rows
            // around again.
            uint8_t* const to = m_greys.data() + stride * static_cast<size_t>(rows - 1 - y) + left;
            CopyGreys(slice, y, static_cast<size_t>(drawn), to);
            // The middle of the table stands for all of it: if 128 stays 128, the greys are left
            // as they are.
            for (int x = 0; x < drawn && m_tones[128] != 128; ++x) to[x] = m_tones[to[x]];
        }
        m_dots.resize(dotStride * static_cast<size_t>(rows));
        // The same state goes into every call, so the errors of the last row reach the next slice.
        GrayToMonoDither(m_dots.data(), width, rows, m_greys.data(), top, m_method, &m_state);
        for (int y = 0; y < rows; ++y)
            std::memcpy(m_bitmap.Row(top + y), m_dots.data() + dotStride * static_cast<size_t>(rows - 1 - y),
                        dotStride);
    }

    DeviceBitmap& m_bitmap;
    int m_method = kDitherCluster;
    ToneTable m_tones = PrepareToneTable(50);
    DitherState m_state;
    bool m_hasGreys = false;  // from the first one on all rows are dithered, for the errors that they hand on
    // Members, so that the next slice can use their memory again.
    std::vector<uint8_t> m_greys, m_dots;
};

}  // namespace

// A failed load also drops the document from before, so the reader doesn't go on showing an old
// file under a new name.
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

// The answer is 0 even if there is no such page; callers can tell by the empty extents. A page 10
// inches wide is 10160 units wide.
int CPDFFileRender::QueryPage(_tagQueryPageParams& io) {
    io.pens = {};
    io.paper = io.extents = {};
    if (!m_document) return 0;
    if (const auto page = m_document->Page(io.page))
        io.paper = io.extents = {0, 0, static_cast<float>(page.Value().width * kPlotUnitsPerInch),
                                 static_cast<float>(page.Value().height * kPlotUnitsPerInch)};
    return 0;
}

// At least 1 x 1, even for a page that isn't there, so a scale can be worked out from it without
// dividing by zero.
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
    // No bitmap counts as depth 0, which the next check turns away together with the depths that
    // SliceWriter can't write.
    const int depth = bitmap ? bitmap->BitsPerPixel() : 0;
    m_failure.clear();
    if (!m_document || (depth != 1 && depth != 8 && depth != 24 && depth != 32)) return;
    const int x = Truncate(params.window.x1), y = Truncate(params.window.y1);
    const int width = Truncate(params.window.x2) - x, height = Truncate(params.window.y2) - y;
    const int pageWidth = Truncate(std::abs(params.pageRect.x2 - params.pageRect.x1));
    const int pageHeight = Truncate(std::abs(params.pageRect.y2 - params.pageRect.y1));
    if (width <= 0 || height <= 0 || pageWidth <= 0 || pageHeight <= 0) return;
    // The longer side is measured, because a pixel lost to rounding matters least there. A window
    // of 2032 x 1016 units on 400 x 200 pixels is 2 inches on 400 pixels, so 200 dpi.
    const double dpi = width > height ? ResolutionOf(pageWidth, width) : ResolutionOf(pageHeight, height);

    // The bitmap's place on the page, in pixels of the page; outside the window and the page it keeps what it has.
    const IntPoint start{Truncate(std::round(x * dpi / kPlotUnitsPerInch)),
                         Truncate(std::round(y * dpi / kPlotUnitsPerInch))};
    // The origin moves the bitmap within the window: with an origin of 48, 96 and a window at 0,
    // 0, the bitmap's first pixel is pixel 48, 96 of the page.
    const IntPoint corner{start.x + params.origin.x, start.y + params.origin.y};
    // A window can begin before the page does; the maximum with 0 leaves out what lies to its left
    // or above.
    const IntRect part =
        IntRect{corner.x, corner.y, corner.x + bitmap->Width(), corner.y + bitmap->Height()}.Intersected(
            {std::max(start.x, 0), std::max(start.y, 0), start.x + pageWidth, start.y + pageHeight});
    if (part.IsEmpty()) return;

    SliceWriter writer(*bitmap, params.penSet);
    const Status drawn = m_document->Draw({params.page, dpi, part.left, part.top, part.Width(), part.Height()},
                                          {.gray = depth <= 8, .smooth = depth != 1, .cancelled = params.cancelled},
                                          [&](const PdfSlice& slice) {
        // Slices give their row in pixels of the page, so the corner is taken off to get the row
        // of the bitmap. The cut above keeps the left edge from being negative.
        writer.Put(slice, part.Width(), part.left - corner.x, slice.y - corner.y);
    });
    // Slices that came before a failure stay in the bitmap. Render returns nothing, so the message
    // is the only sign.
    if (drawn) return;
    m_failure = drawn.Failure().text;
    // The text is passed as an argument and not as the format, since a path in it may contain a
    // percent sign.
    TraceLog("%s", m_failure.c_str());
}
