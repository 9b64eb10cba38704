/*
 * Loads a drawing and offers it as a sheet picture that can draw parts of itself at a wanted size.
 * LoadVectorFile picks a reader for the file type, loads the file, checks the page and hands the
 * reader to VectorPicture. Draw translates an order into render parameters through Mapping and
 * Window, then lets the reader draw into a new bitmap. Where the plot has pages, several bands may
 * be drawn at once; they share the reader and a flag for failure.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>

#include "drawing/targets/mdcage.h"
#include "drawing/targets/mdcgdi.h"
#include "platform/parallel.h"
#include "platform/text.h"
#include "readers/factory/create_vector_file.h"
#include "render/convert/sheet_picture.h"

namespace {

// 1000 rows give three bands; from 4096 rows on it stays at sixteen.
constexpr int kLeastBandRows = 256, kMostBands = 16;

class VectorPicture : public SheetPicture {
public:
    // The reader has been moved into the member by the time the body runs, so the calls go through
    // m_reader.
    VectorPicture(std::unique_ptr<CVectorFile> reader, int page, const _tagStructPenSet& penSet,
                  const DrawingOptions& options)
        : m_reader(std::move(reader)), m_page(page), m_penSet(penSet), m_options(options) {
        m_reader->GetLogicalExtents(m_extents, page);
        m_reader->GetLogicalSize(m_size, page);
        m_options.progress = nullptr;  // loading is over
    }

    // In inches. The cast comes before the division to keep the fraction.
    SheetSize Size() const override {
        return {static_cast<float>(m_size.cx) / kPlotUnitsPerInch, static_cast<float>(m_size.cy) / kPlotUnitsPerInch};
    }

    int Overhang(const PictureOrder& order) const override {
        // By so much small pictures round thin lines on their edge.
        return m_reader->Plot().PageCount() > 0 ? std::max(2, m_reader->Overhang(Mapping(order))) : 0;
    }
    // Widened to 64 bits, because the product with the resolution can exceed an int. A side that
    // comes to zero counts as one inch, a negative one as a single pixel.
    IntSize Pixels() const override {
        const auto pixels = [](int from, int to) {
            const int64_t side = (int64_t{to} - from) * kInternalResolution / kPlotUnitsPerInch;
            return side == 0 ? kInternalResolution : static_cast<int>(std::clamp<int64_t>(side, 1, INT32_MAX));
        };
        return {pixels(m_extents.left, m_extents.right), pixels(m_extents.top, m_extents.bottom)};
    }
    CVectorFile* Reader() override { return m_reader.get(); }

    // Draws the ordered part into a bitmap of its own, with the part's corner as origin. Failures
    // of the reader or of a target come back as an error in place of the bitmap.
    Result<PicturePart> Draw(const PictureOrder& order) override {
        const IntRect& part = order.part;
        auto bitmap = CreateDIB(part.Width(), part.Height(), order.bitsPerPixel, order.spare);
        if (!bitmap) return bitmap.Failure();
        const bool oneBit = order.bitsPerPixel == 1;
        _tagRenderParams params = Mapping(order);
        // The furthest the part reaches beyond the picture on one of its sides: columns -5 to 1010
        // of a picture 1000 wide give 10.
        params.overhang =
            std::max({0, -part.left, -part.top, part.right - order.whole.cx, part.bottom - order.whole.cy});
        params.origin = {part.left, part.top};
        params.resolution = RoundToInt(order.dpi);
        params.bitsPerPixel = order.bitsPerPixel;
        params.directColour = !oneBit;
        params.greyConversion = order.bitsPerPixel == 8;
        params.outlineFills = order.outlineFills;

        // These two ways of making dots from greys apply to one-bit bitmaps; the steps win if both
        // are set.
        const bool greySteps = oneBit && m_options.greySteps != 0;
        const bool greyStrips = oneBit && (m_options.greyStrips || m_penSet.colourDither == 1);
        // Atomic, since bands on several threads may clear it.
        std::atomic<bool> drawn = true;
        // Each call has its own targets and its own copy of the parameters, so bands running
        // together don't disturb one another.
        const auto draw = [&](const BitmapPtr& rows, int top) {
            MDCAGE dots;
            MDCGDI colours;
            MDC& target = oneBit ? static_cast<MDC&>(dots) : colours;
            target.SelectBitmap(rows);
            if (target.PrepareTarget() == 0) drawn = false;
            _tagRenderParams own = params;
            // Shifts the band to its rows of the sheet: with the part at row 100, a band from its
            // row 512 on starts at 612.
            own.origin.y += top;
            if (greySteps) return m_reader->RenderGdiToGray(own, target, m_options.greySteps == 5 ? 3 : 2);
            if (greyStrips) return m_reader->RenderGdiToMono(own, target);
            m_reader->Render(own, target);
            return true;
        };
        // The display list is only read, and every height of bands gives the same sheet. Dots made from greys go on
        // from row to row, and PDF pages share themselves out.
        const int height = part.Height();
        const bool inBands = !greySteps && !greyStrips && m_reader->Plot().PageCount() > 0;
        const int bands = inBands ? std::clamp(height / kLeastBandRows, 1, kMostBands) : 1;
        ForEachOnThreads(bands, [&](int band) {
            // The end of one band is the start of the next, without gap or overlap: 1000 rows in
            // three bands split at 333 and 666. The product is taken in 64 bits to avoid overflow.
            const int top = static_cast<int>(int64_t{height} * band / bands);
            const int bottom = static_cast<int>(int64_t{height} * (band + 1) / bands);
            if (!draw(bands == 1 ? bitmap.Value() : DeviceBitmap::Rows(bitmap.Value(), top, bottom - top), top))
                drawn = false;
        });
        // Asked first, as the reader's own words say more than the general message below.
        if (!m_reader->Failure().empty()) return Error{m_reader->Failure()};
        if (!drawn) return Error{"there is not enough memory to draw it."};
        return PicturePart{bitmap.Value(), part};
    }

private:
    // What Overhang and Draw have in common; origin, resolution and depth are added by Draw.
    _tagRenderParams Mapping(const PictureOrder& order) const {
        _tagRenderParams params;
        params.page = m_page;
        params.window = Window(order);
        params.pageRect = {0, 0, static_cast<float>(order.whole.cx), static_cast<float>(order.whole.cy)};
        params.penSet = &m_penSet;
        params.hairlines = order.hairlines;
        params.cancelled = m_options.cancelled;
        return params;
    }
    // The part of the drawing, in its own units, that is spread over the whole picture. A larger
    // window makes the drawing smaller.
    PlotBox Window(const PictureOrder& order) const {
        double width = m_size.cx, height = m_size.cy;
        if (m_reader->Plot().PageCount() > 0) {
            // Display lists are drawn with a pixel more in their window: that would make the drawing smaller.
            const double unitsPerPixel = kPlotUnitsPerInch / order.dpi;
            // In small pictures the right and lower edge, ten units before the end, are rounded to the pixel behind the
            // last one: where the sheet ends there, the drawing becomes a pixel smaller.
            const auto side = [&](int units, int pixels, int sheetEnd) {
                // Takes one pixel's worth of units off, to make up for the additional pixel.
                const double whole = pixels * unitsPerPixel - std::round(unitsPerPixel);
                const double edge = units - 10, rounding = 2;
                // With 4000 units on 100 pixels the line above gives 3960 and this one about
                // 3992.4, so the larger window wins. On 1000 pixels it is 3996 against 3992.0, and
                // the first stays. The lower bound of 1 avoids a division by zero for a single
                // pixel.
                const double inside = (edge + rounding) / std::max(pixels - 1, 1) * pixels * pixels / (pixels + 1);
                // Applies where the sheet ends at most one pixel away from the picture's end.
                return std::abs(sheetEnd - pixels) < 2 ? std::max(whole, inside) : whole;
            };
            width = side(m_size.cx, order.whole.cx, order.sheet.right);
            height = side(m_size.cy, order.whole.cy, order.sheet.bottom);
        }
        return {static_cast<float>(m_extents.left), static_cast<float>(m_extents.top),
                static_cast<float>(m_extents.left + width), static_cast<float>(m_extents.top + height)};
    }

    std::unique_ptr<CVectorFile> m_reader;
    const int m_page;
    // A reference, not a copy: the pen set must outlive this picture.
    const _tagStructPenSet& m_penSet;
    DrawingOptions m_options;
    // Gives the corner of the window and the pixel count, while Size and the window's extent come
    // from m_size.
    IntRect m_extents;
    IntSize m_size;
};

}  // namespace

// The page counts from zero. The number of pages is handed out once the file has loaded, even if
// the page is then refused.
Result<std::unique_ptr<SheetPicture>> LoadVectorFile(const std::string& path, int fileType, int page,
                                                     const _tagStructPenSet& penSet, const DrawingOptions& options,
                                                     int& pages) {
    std::unique_ptr<CVectorFile> reader = CreateVectorFile(fileType);
    if (!reader) return Error{"this kind of drawing can't be read."};
    std::error_code missing;  // the reader tells about that
    // On an error file_size returns the largest value, not 0, so a missing file passes on to the
    // reader.
    if (std::filesystem::file_size(path, missing) == 0) return Error{"the file is empty."};
    reader->progress = options.progress;
    loadParamBlk_t load{.page = page, .options = options.loadOption};
    if (!reader->LoadFile(path, load)) return Error{reader->Failure()};
    // The reader lives on in the picture and must not report progress while drawing.
    reader->progress = nullptr;
    pages = load.pages;
    // Messages count from one: index 4 of a file with four pages is reported as page 5. When the
    // reader gives no count, the upper limit isn't checked.
    if (page < 0 || (load.pages > 0 && page >= load.pages)) return Error{Format("there is no page %d.", page + 1)};
    return std::unique_ptr<SheetPicture>(std::make_unique<VectorPicture>(std::move(reader), page, penSet, options));
}
