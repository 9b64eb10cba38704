/*
 * Opens a scanned picture and draws parts of it, in the size asked for, as dots, greys or colours.
 * A reader gives stored rows from the top down and can't go back, so Draw picks its path by the
 * depth of picture and order and by whether the rows are in memory. Tones go through a RowScaler
 * that stays between calls: bands asked for one below the other read the file once, while a jump
 * opens it again. Once Keep has run, the reader is gone and drawing starts from the rows in
 * memory. Drawing changes the reader, scaler and buffers of the picture, so calls for one picture
 * must not overlap.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <optional>

#include "drawing/engine/age_transforms.h"
#include "drawing/targets/colour_adjustment.h"
#include "drawing/targets/dither.h"
#include "drawing/targets/mdc.h"
#include "drawing/targets/mirror_bitmap.h"
#include "jobs/chosen_pens.h"
#include "jobs/file_checker.h"
#include "jobs/file_sizes.h"
#include "kits/pictures.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "readers/raster/cals_file.h"
#include "render/convert/row_scaler.h"
#include "render/convert/scan_rows.h"
#include "render/convert/sheet_picture.h"

namespace {

// The height of a strip that one thread scales, or that is dithered at a time. It bounds the greys
// held beside the result: 10000 pixels across take 640,000 bytes a strip.
constexpr int kRowsAtOnce = 64;
constexpr int kLastDither = kDitherCluster;  // halftones above are plain black and white

// The weights add up to 256, so the shift divides exactly and white stays 255; 128 rounds to the
// nearest grey.
uint8_t GreyOf(const uint8_t* rgb) {
    return static_cast<uint8_t>((77 * rgb[0] + 150 * rgb[1] + 29 * rgb[2] + 128) >> 8);
}

/// Black ink looks dark grey, but is black where there are no colours. So a pixel is darkened by as much black as it
/// holds, which its lightest part tells: tints of black keep their share, and pure inks nearly their grey.
class InkGreys {
public:
    // Fills a table with the grey to take off for each lightest part. A black ink of 35, 31, 32
    // has grey 32 and range 220: a pixel of that ink loses 32 and becomes 0, one whose lightest
    // part is 145 loses 16, and one with a part of 255 loses nothing. The range is at least 1, so
    // a white "black ink" can't divide by zero.
    explicit InkGreys(const std::array<uint8_t, 3>& blackInk) {
        const int grey = GreyOf(blackInk.data()), range = std::max(255 - std::ranges::max(blackInk), 1);
        for (int lightest = 0; lightest < 256; ++lightest)
            m_darker[static_cast<size_t>(lightest)] = (grey * (255 - lightest) + range / 2) / range;
    }
    // `rgb` must hold three bytes for each grey asked for. Pixels darker than the black ink would
    // fall below 0, as the table goes on rising for them, and are held at 0.
    void Convert(const uint8_t* rgb, std::span<uint8_t> greys) const {
        for (uint8_t& grey : greys) {
            grey = static_cast<uint8_t>(std::max(GreyOf(rgb) - m_darker[std::max({rgb[0], rgb[1], rgb[2]})], 0));
            rgb += 3;
        }
    }

private:
    std::array<int, 256> m_darker;
};

/// What only the reader of CALS files can open.
class CalsRows : public PictureReader {
public:
    // m_left is set from m_picture, not from the parameter, which has been moved from by then.
    // This relies on m_picture being declared first.
    explicit CalsRows(CalsPicture picture) : m_picture(std::move(picture)), m_left(m_picture.image->height) {
        m_info.width = static_cast<uint32_t>(m_picture.image->width);
        m_info.height = static_cast<uint32_t>(m_picture.image->height);
        m_info.xDpi = m_info.yDpi = m_picture.dpi;
        m_info.bitsPerPixel = m_info.storedBitsPerPixel = 1;
        m_info.orientation = m_picture.orientation;
    }
    const PictureInfo& Info() const override { return m_info; }
    // Counts down through the stored rows, which lie bottom-up: of 100 rows the first call copies
    // row 99 and the hundredth row 0. Only RowBytes() are copied, not the padding up to the
    // stride, so `row` needs room for just that many.
    Status ReadRow(std::span<uint8_t> row) override {
        if (m_left == 0) return Error{"There are no more rows."};
        const _tagPlotImage& image = *m_picture.image;
        std::copy_n(image.bits.data() + static_cast<size_t>(--m_left) * static_cast<size_t>(image.stride), RowBytes(),
                    row.begin());
        return {};
    }

private:
    const CalsPicture m_picture;
    int m_left;  // rows; the last one comes first
    PictureInfo m_info;
};

// Judges by the first 4096 bytes at most. A shorter file passes on just what was read, and one
// that can't be opened passes on no bytes.
bool IsCals(const std::string& path) {
    std::array<char, 4096> head{};
    std::ifstream file(path, std::ios::binary);
    file.read(head.data(), head.size());
    return ClassifyContent({head.data(), static_cast<size_t>(file.gcount())}, "") == kFileCals;
}

// The common reader comes first, and CALS is tried only after it fails. For other files the common
// reader's error is returned; for a CALS file it is that of ReadCalsFile, which says more about
// it.
Result<std::unique_ptr<PictureReader>> OpenPicture(const std::string& path, int page) {
    auto opened = PictureReader::Open(path, page);
    if (opened || !IsCals(path)) return opened;
    auto cals = ReadCalsFile(path, page);
    if (!cals) return cals.Failure();
    return std::unique_ptr<PictureReader>(std::make_unique<CalsRows>(std::move(cals.Value())));
}

class RasterPicture : public SheetPicture {
public:
    RasterPicture(std::string path, int page, std::unique_ptr<PictureReader> reader, const RasterOptions& options)
        : m_path(std::move(path)),
          m_page(page),
          m_reader(std::move(reader)),
          m_info(m_reader->Info()),
          m_colours(m_reader->Colours()),
          m_options(options) {
        // Info and colours are copies, since the reader is dropped and opened again while the
        // picture lives. A black ink whose grey is already 0 needs no correction, and m_inkGreys
        // stays empty.
        if (GreyOf(m_colours.blackInk.data()) != 0) m_inkGreys.emplace(m_colours.blackInk);
    }
    // Hands the reader over for good, so it must come before the first Draw, while no row has been
    // read. After a failure the picture has neither reader nor rows and is to be dropped.
    Status Keep() {
        auto rows = ScanRows::Read(std::move(m_reader), m_path, m_page);
        if (!rows) return rows.Failure();
        m_kept = std::move(rows.Value());
        return {};
    }

    // Inches, of the picture as stored and not yet turned: 3400 pixels at 400 dpi are 8.5. The
    // file's resolution counts when it is usable, or when an earlier layout was made with it;
    // otherwise that of the options does.
    SheetSize Size() const override {
        const auto sizeAt = [this](double xDpi, double yDpi) {
            return SheetSize{static_cast<float>(m_info.width / xDpi), static_cast<float>(m_info.height / yDpi)};
        };
        const bool isTold = AreUsableDpi(m_info.xDpi, m_info.yDpi) || IsLaidOutAt(sizeAt(m_info.xDpi, m_info.yDpi));
        return isTold ? sizeAt(m_info.xDpi, m_info.yDpi) : sizeAt(m_options.resolution.cx, m_options.resolution.cy);
    }
    IntSize Pixels() const override { return Stored(); }
    int BitsPerPixel() const override { return m_info.bitsPerPixel; }
    bool HasProfile() const override { return m_colours.hasProfile; }
    PictureTurn Upright() const override { return TurnOfOrientation(m_info.orientation); }

    Result<PicturePart> Draw(const PictureOrder& order) override {
        // Kept dots are handled apart from the other paths, which would need a reader for them.
        // Kept greys and colours go on to DrawTones or DrawDots, and both take their rows from
        // m_kept.
        if (m_kept && m_info.bitsPerPixel == 1) {
            const auto rows = m_kept->Whole(0, Stored().cy);
            if (!rows) return rows.Failure();
            // The part returned can be larger than the one ordered, so callers must go by the
            // place that comes with the bitmap.
            return order.bitsPerPixel == 1 && ReducesTones(order.whole) ? CutReduced(rows.Value(), order)
                                                                        : DrawKeptDots(rows.Value(), order);
        }
        if (order.bitsPerPixel > 1) return DrawTones(order);
        if (m_info.bitsPerPixel > 1) return DrawDots(order);
        if (const Status open = Reopen(); !open) return open.Failure();
        auto drawn = order.whole == Stored() ? Copy(order.part) : Scale(order);
        // Copy and Scale have used up rows, and no scaler is there to show it. Dropping the reader
        // makes the next Reopen start from the first row, also after a failure.
        m_reader.reset();
        return drawn;
    }

private:
    /// Earlier versions showed a film scan as small as its film: jobs that were laid out so keep their zoom.
    bool IsLaidOutAt(SheetSize size) const {
        // The drawing's size is compared with the upright picture, so the sides of one stored
        // lying down are swapped first.
        if (Upright().SwapsSides()) size = size.Turned();
        return IsSame({size.width, size.height}, m_options.drawing);
    }
    /// Rows can be read once, from the first on.
    Status Reopen() {
        // A scaler means that rows have been taken from the reader. A reader without one is
        // unread, as it came from loading, and is used as it is, which saves opening the file
        // twice for the first drawing.
        if (m_scaler) m_reader.reset();
        m_scaler.reset();
        if (m_reader) return {};
        // Pictures that aren't kept in memory come back to the path here, so the file has to stay
        // in place as long as they are drawn.
        auto again = OpenPicture(m_path, m_page);
        if (!again) return again.Failure();
        m_reader = std::move(again.Value());
        return {};
    }
    IntSize Stored() const { return {static_cast<int>(m_info.width), static_cast<int>(m_info.height)}; }

    /// The rows [top, bottom) as they are.
    Result<PicturePart> Copy(const IntRect& part) {
        // Takes the full width whatever the part's left and right are, so whole bytes can be read
        // straight into the bitmap. The place returned says so.
        auto bitmap = CreateDIB(Stored().cx, part.Height(), 1);
        if (!bitmap) return bitmap.Failure();
        std::vector<uint8_t> skipped(m_reader->RowBytes());
        // The reader can't jump, so the rows above the part are read and thrown away: for rows
        // 1000 to 1064 that is a thousand rows read for 64 kept.
        for (int y = 0; y < part.bottom; ++y) {
            const std::span<uint8_t> row = y < part.top ? std::span(skipped)
                                                        : std::span(bitmap.Value()->Row(y - part.top), skipped.size());
            if (const Status read = m_reader->ReadRow(row); !read) return read.Failure();
        }
        return PicturePart{bitmap.Value(), {0, part.top, Stored().cx, part.bottom}};
    }

    /// Greys come from all of the picture, but large ones repeat its pixels.
    bool ReducesTones(IntSize whole) const {
        // Only the width is compared: 1000 dots drawn 1999 wide are still scaled with tones, 2000
        // wide they are not. The stored size itself is left alone, as its dots can be copied.
        return m_options.keepTones && whole != Stored() && whole.cx < 2 * Stored().cx;
    }

    // Reads all of the picture first, since the rows are needed together. With tones the whole
    // reduced picture is returned rather than the part; without them DrawKeptDots cuts out what
    // was ordered.
    Result<PicturePart> Scale(const PictureOrder& order) {
        const IntSize whole = order.whole, stored = Stored();
        auto source = Copy({0, 0, stored.cx, stored.cy});
        if (!source) return source.Failure();
        if (!ReducesTones(whole)) return DrawKeptDots(source.Value().bitmap, order);
        auto reduced = Reduce(source.Value().bitmap, whole);
        if (!reduced) return reduced.Failure();
        return PicturePart{reduced.Value(), {0, 0, whole.cx, whole.cy}};
    }

    Result<BitmapPtr> Reduce(const BitmapPtr& dots, IntSize whole) const {
        auto reduced = CreateDIB(whole.cx, whole.cy, 1);
        if (!reduced) return reduced;
        DeviceContext from, to;
        from.SelectBitmap(dots);
        to.SelectBitmap(reduced.Value());
        // A percentage of 0 stands for a size without a quick way. The size wanted is then told
        // only by the bitmap that is selected in `to`.
        if (!CMirrorDIBitmap::ScaleMono(to, from, Percentage(whole), true)) return Error{"it can't be scaled."};
        return reduced;
    }

    /// A copy: the picture is scrolled, and parts of it are turned.
    Result<PicturePart> CutReduced(const BitmapPtr& dots, const PictureOrder& order) {
        const IntRect& part = order.part;
        // The reduced picture is made again only when the size changes. Its dots depend on nothing
        // else that can change, so scrolling at one zoom costs just the copy below.
        if (!m_reduced || IntSize{m_reduced->Width(), m_reduced->Height()} != order.whole) {
            auto reduced = Reduce(dots, order.whole);
            if (!reduced) return reduced.Failure();
            m_reduced = std::move(reduced.Value());
        }
        auto cut = CreateDIB(part.Width(), part.Height(), 1);
        if (!cut) return cut.Failure();
        DeviceContext from, to;
        from.SelectBitmap(m_reduced);
        to.SelectBitmap(cut.Value());
        if (!to.BitBlt(0, 0, part.Width(), part.Height(), &from, part.left, part.top, kSrcCopy))
            return Error{"a part of it can't be shown."};
        return PicturePart{cut.Value(), part};
    }

    /// The factors that have a quick way; 0 for all others.
    int Percentage(IntSize whole) const {
        const IntSize stored = Stored();
        for (const int factor : {2, 3, 4})
            if (whole == IntSize{stored.cx * factor, stored.cy * factor}) return factor * 100;
        for (const int part : {2, 4})
            if (whole == IntSize{(stored.cx + part - 1) / part, (stored.cy + part - 1) / part}) return 100 / part;
        return 0;
    }

    /// What DrawDots and Scale give of that part, from the rows in memory. The place may be larger.
    Result<PicturePart> DrawKeptDots(const BitmapPtr& rows, const PictureOrder& order) const {
        const IntSize whole = order.whole;
        if (order.bitsPerPixel > 1) return GreysOfDots(rows, order);
        const int percentage = whole == Stored() ? 100 : Percentage(whole);
        const AgeBitmap stored = DescribeBitmap(*rows);
        IntRect place = order.part;
        AgeBitmap source = stored;
        // The quick ways need a source that starts on a byte and a target that starts on a byte
        // and a whole block, so the left and top edges move outwards. At 200 percent, a part from
        // left 37 and top 5 is read from column 16 and row 2 and placed at 32 and 4. At 25
        // percent, left 37 is read from column 128 and placed at 32. AgeRect takes top before
        // left, unlike IntRect.
        if (percentage != 0) {  // whole bytes and blocks
            const int up = std::max(percentage / 100, 1), down = std::max(100 / percentage, 1), step = 8 * up;
            const AgeRect from{place.top / up * down, place.left / step * 8 * down,
                               std::min((place.bottom + up - 1) / up * down, stored.bottom),
                               std::min((place.right + up - 1) / up * down, stored.right)};
            source = {
                stored.Row(from.top) + from.left / 8, stored.rowStep, from.top, from.left, from.bottom, from.right, 1};
            place = {place.left / step * step, place.top / up * up, place.right, place.bottom};
        }
        auto drawn = CreateDIB(place.Width(), place.Height(), 1);
        if (!drawn) return drawn.Failure();
        AgeBitmap target = DescribeBitmap(*drawn.Value());
        if (percentage == 100) CopyRows(source, target);
        else if (percentage > 100) ExpandBits(source, target, percentage / 100);
        else if (percentage > 0) ReduceBits(source, target, 100 / percentage);
        else {
            // The target keeps its position within the whole scaled picture, and the source is all
            // of the stored one. Both are needed for the dots of neighbouring parts to come from
            // the same grid and meet without a seam.
            target.top = place.top, target.left = place.left, target.bottom = place.bottom, target.right = place.right;
            ScaleMonoPart(stored, whole.cx, whole.cy, target);
        }
        return PicturePart{drawn.Value(), place};
    }

    /// Colours are scaled as they are stored, all else as greys.
    bool ScalesColours(const PictureOrder& order) const {
        return m_info.bitsPerPixel == 24 && order.bitsPerPixel == 24 && !(order.becomesGrey && m_inkGreys);
    }
    /// A stored row as it is scaled; `greys` is room for one that isn't stored so.
    const uint8_t* ForScaling(const uint8_t* stored, int width, const PictureOrder& order,
                              std::vector<uint8_t>& greys) const {
        if (m_info.bitsPerPixel == 8 || ScalesColours(order)) return stored;
        greys.resize(static_cast<size_t>(width));
        if (m_inkGreys) {
            m_inkGreys->Convert(stored, greys);
            return greys.data();
        }
        for (size_t x = 0; x < greys.size(); ++x)
            greys[x] = m_info.bitsPerPixel == 24           ? GreyOf(&stored[3 * x])
                       : (stored[x / 8] & 0x80 >> x % 8) != 0 ? uint8_t{0}
                                                              : uint8_t{255};
        return greys.data();
    }
    RowScaler MakeScaler(IntSize from, const PictureOrder& order, RowScaler::Source source) const {
        return RowScaler(from, order.whole, order.part, ScalesColours(order) ? 3 : 1, std::move(source));
    }
    /// The next row as greys (1 byte a pixel) or as blue, green, red.
    Status NextRow(RowScaler& scaler, const PictureOrder& order, std::span<uint8_t> row) const {
        if (const Status scaled = scaler.Next(row); !scaled) return scaled;
        // The scaler hands out colours in the order red, green, blue, while the bitmap wants blue
        // first. Greys for a 24-bit bitmap fill just the first third of the row and are spread
        // from the right end: from the left, the copies of pixel 0 would overwrite pixels 1 and 2
        // before they are read.
        if (ScalesColours(order)) SwapRedAndBlue(row);
        else if (order.bitsPerPixel == 24)
            for (size_t x = row.size() / 3; x-- > 0;) std::fill_n(&row[3 * x], 3, uint8_t{row[x]});
        return {};
    }
    // Just the bytes of the pixels, without the padding of the row. It holds for 8 and 24 bits.
    static std::span<uint8_t> RowOf(DeviceBitmap& bitmap, int y) {
        return {bitmap.Row(y), static_cast<size_t>(bitmap.Width()) * static_cast<size_t>(bitmap.BitsPerPixel()) / 8};
    }

    /// What is at least so much smaller is as sharp when it is made from half the rows and columns.
    static constexpr int kFromHalf = 8;
    // A picture of 16000 by 12000 drawn at 1600 by 1200 comes from the half, as 2000 and 1500 are
    // enough. Otherwise the rows under the part are asked for, with a margin for those that
    // scaling blends in at the edges: with 8000 rows drawn as 2000, part rows 500 to 564 need 1999
    // to 2258. At the top edge the range starts at -1.
    Result<BitmapPtr> KeptRows(const PictureOrder& order) const {
        const IntSize stored = Stored(), whole = order.whole;
        if (m_kept->Half() && stored.cx / kFromHalf >= whole.cx && stored.cy / kFromHalf >= whole.cy)
            return m_kept->Half();
        const double scale = double(stored.cy) / whole.cy;
        return m_kept->Whole(static_cast<int>(order.part.top * scale) - 1,
                             static_cast<int>(order.part.bottom * scale) + 2);
    }
    /// All processors read the rows in memory.
    Status ScaleKept(const PictureOrder& order, DeviceBitmap& bitmap) const {
        const auto kept = KeptRows(order);
        if (!kept) return kept.Failure();
        const DeviceBitmap& from = *kept.Value();
        const IntRect& part = order.part;
        // 200 rows make four strips, the last of 8 rows. Each strip has its own scaler, row
        // counter and greys and writes only its own rows of the bitmap, so no lock is needed. Keep
        // anything that a strip changes inside this function.
        ForEachOnThreads((part.Height() + kRowsAtOnce - 1) / kRowsAtOnce, [&](int strip) {
            const int first = strip * kRowsAtOnce, last = std::min(first + kRowsAtOnce, part.Height());
            PictureOrder rows = order;
            rows.part = {part.left, part.top + first, part.right, part.top + last};
            std::vector<uint8_t> greys;
            int next = 0;
            RowScaler scaler = MakeScaler({from.Width(), from.Height()}, rows, [&]() -> Result<const uint8_t*> {
                return ForScaling(from.Row(next++), from.Width(), order, greys);
            });
            // Starts reading at the first stored row that the strip needs; otherwise each strip
            // would run through the picture from row 0. It must come before the first NextRow,
            // which fetches rows through this counter.
            next = scaler.SkipRows();
            for (int y = first; y < last; ++y) (void)NextRow(scaler, order, RowOf(bitmap, y));  // can't fail
        });
        return {};
    }

    /// Greys or colours.
    Result<PicturePart> DrawTones(const PictureOrder& order) {
        const IntRect& part = order.part;
        auto bitmap = CreateDIB(part.Width(), part.Height(), order.bitsPerPixel, order.spare);
        if (!bitmap) return bitmap.Failure();
        if (m_kept) {
            if (const Status scaled = ScaleKept(order, *bitmap.Value()); !scaled) return scaled.Failure();
            return PicturePart{bitmap.Value(), part};
        }
        // The next band goes on where the last one ended.
        const IntRect& last = m_last.part;
        // The scaler can go on only when the new band has the same size, depth and columns and
        // starts at the row where the last one ended. Else the reader has to begin again and the
        // rows above the band are run through once more.
        if (!m_scaler || order.whole != m_last.whole || order.bitsPerPixel != m_last.bitsPerPixel ||
            part.top != last.bottom || part.left != last.left || part.right != last.right) {
            if (const Status open = Reopen(); !open) return open.Failure();
            // The reader may have been null until Reopen, so the row's length can be asked for
            // only now.
            m_row.resize(m_reader->RowBytes());
            // The scaler outlives this call, so its source holds a copy of the order and fills
            // buffers that belong to the picture. It also holds `this`, which ties the scaler to
            // this object.
            m_scaler = std::make_unique<RowScaler>(MakeScaler(Stored(), order, [this, order]() -> Result<const uint8_t*> {
                if (const Status read = m_reader->ReadRow(m_row); !read) return read.Failure();
                return ForScaling(m_row.data(), Stored().cx, order, m_greys);
            }));
        }
        m_last = order;
        for (int y = 0; y < part.Height(); ++y)
            if (const Status scaled = NextRow(*m_scaler, order, RowOf(*bitmap.Value(), y)); !scaled)
                return scaled.Failure();
        return PicturePart{bitmap.Value(), part};
    }

    // Makes greys strip by strip and turns each into dots, so the whole part never lies in memory
    // as greys. DitherState goes from strip to strip, which keeps the strips from showing as
    // seams; it starts afresh with each call.
    Result<PicturePart> DrawDots(const PictureOrder& order) {
        const IntRect& part = order.part;
        auto bitmap = CreateDIB(part.Width(), part.Height(), 1);
        if (!bitmap) return bitmap.Failure();
        // Rows in memory are scaled by threads in strips of 64, so 1024 rows at once give them 16
        // pieces of work. Rows from a file come one after the other and gain nothing from more.
        const int rowsAtOnce = m_kept ? 16 * kRowsAtOnce : kRowsAtOnce;
        DitherState state;
        PictureOrder rows = order;
        rows.bitsPerPixel = 8;
        for (int top = part.top; top < part.bottom; top = rows.part.bottom) {
            // Each strip starts where the last one ended, which lets DrawTones go on with its
            // scaler. Of 200 rows from a file the strips are 0 to 64, 64 to 128, 128 to 192 and
            // 192 to 200.
            rows.part = {part.left, top, part.right, std::min(top + rowsAtOnce, part.bottom)};
            auto greys = DrawTones(rows);
            if (!greys) return greys;
            DeviceBitmap& strip = *greys.Value().bitmap;
            // Every grey becomes 0 or 255 before dithering, split at 128, so that the ditherer
            // finds no tones in between.
            if (m_options.halftone > kLastDither)
                for (uint8_t& grey : std::span(strip.Bits(), strip.ByteCount())) grey = grey < 128 ? 0 : 255;
            // Rows of greys and dots lie bottom-up.
            GrayToMonoDither(bitmap.Value()->Row(rows.part.bottom - 1 - part.top), part.Width(), strip.Height(),
                             strip.Bits(), top, std::max(m_options.halftone, kDitherDiffusion), &state);
        }
        return PicturePart{bitmap.Value(), part};
    }

    const std::string m_path;
    const int m_page;
    // Declared before m_info and m_colours because the constructor fills those from it, and
    // members are set in the order of their declaration. Null after Keep and after one-bit rows
    // were read from the file.
    std::unique_ptr<PictureReader> m_reader;
    std::unique_ptr<RowScaler> m_scaler;  // of the band drawn last
    PictureOrder m_last;
    // The row last read and its greys. The scaler's source hands out pointers into them, so they
    // have to live as long as it does.
    std::vector<uint8_t> m_row, m_greys;
    const PictureInfo m_info;
    const ColourFacts m_colours;
    std::optional<InkGreys> m_inkGreys;  // of a picture of inks
    const RasterOptions m_options;
    std::unique_ptr<ScanRows> m_kept;  // when wanted
    BitmapPtr m_reduced;               // their dots in the size that was seen last
};

}  // namespace

// A raster scaling in the pen set always wins. Without one the caller's preference counts, except
// when the path names an existing pen set that was chosen: its 0 is then taken as a decision
// against tones.
bool KeepsTones(const _tagStructPenSet& penSet, const std::string& penSetPath, bool preferred) {
    const bool isOwn = FileExists(penSetPath) && IsChosenPenSet(penSetPath);
    return penSet.rasterScaling != 0 || (preferred && !isOwn);
}

// A file that can't be opened fails here, and with keepInMemory so does one whose rows can't be
// read. Without it, damage further down the file shows only when Draw gets there.
Result<std::unique_ptr<SheetPicture>> LoadRasterImage(const std::string& path, int page, const RasterOptions& options) {
    auto reader = OpenPicture(path, page);
    if (!reader) return reader.Failure();
    auto picture = std::make_unique<RasterPicture>(path, page, std::move(reader.Value()), options);
    if (options.keepInMemory)
        if (const Status kept = picture->Keep(); !kept) return kept.Failure();
    return std::unique_ptr<SheetPicture>(std::move(picture));
}
