#include <cstring>

#include "kits/pictures.h"
#include "render/convert/row_scaler.h"
#include "render/convert/sheet_picture.h"
#include "render/targets/dither.h"
#include "render/targets/mirror_bitmap.h"

namespace {

constexpr double kLeastDpi = 2, kMostDpi = 20000;
constexpr int kRowsAtOnce = 64;
constexpr int kLastDither = kDitherCluster;  // halftones above are plain black and white

uint8_t GreyOf(const uint8_t* rgb) { return static_cast<uint8_t>((77 * rgb[0] + 150 * rgb[1] + 29 * rgb[2] + 128) >> 8); }

class RasterPicture : public SheetPicture {
public:
    RasterPicture(std::string path, int page, std::unique_ptr<PictureReader> reader, IntSize resolution, int halftone,
                  bool keepTones)
        : m_path(std::move(path)), m_page(page), m_reader(std::move(reader)), m_info(m_reader->Info()),
          m_resolution(resolution), m_halftone(halftone), m_keepTones(keepTones) {}

    SheetSize Size() const override {
        const bool told = m_info.xDpi >= kLeastDpi && m_info.yDpi >= kLeastDpi && m_info.xDpi <= kMostDpi && m_info.yDpi <= kMostDpi;
        return {static_cast<float>(m_info.width / (told ? m_info.xDpi : m_resolution.cx)),
                static_cast<float>(m_info.height / (told ? m_info.yDpi : m_resolution.cy))};
    }
    PictureTurn Upright() const override { return TurnOfOrientation(m_info.orientation); }

    Result<PicturePart> Draw(const PictureOrder& order) override {
        if (order.bitsPerPixel > 1) return DrawColours(order);
        if (const Status open = Reopen(); !open) return open.Failure();
        auto drawn = m_info.bitsPerPixel > 1 ? DrawDots(order.whole, order.part)
                     : order.whole == Stored() ? Copy(order.part) : Scale(order.whole);
        m_reader.reset();
        return drawn;
    }

private:
    /// Rows can be read once, from the first on.
    Status Reopen() {
        if (!m_reader) {
            auto again = PictureReader::Open(m_path, m_page);
            if (!again) return again.Failure();
            m_reader = std::move(again.Value());
        }
        return {};
    }
    IntSize Stored() const { return {static_cast<int>(m_info.width), static_cast<int>(m_info.height)}; }

    /// The rows [top, bottom) as they are.
    Result<PicturePart> Copy(const IntRect& part) {
        auto bitmap = CreateDIB(Stored().cx, part.Height(), 1);
        if (!bitmap) return bitmap.Failure();
        std::vector<uint8_t> skipped(m_reader->RowBytes());
        for (int y = 0; y < part.bottom; ++y) {
            const std::span<uint8_t> row = y < part.top ? std::span(skipped)
                                                        : std::span(bitmap.Value()->Row(y - part.top), skipped.size());
            if (const Status read = m_reader->ReadRow(row); !read) return read.Failure();
        }
        return PicturePart{bitmap.Value(), {0, part.top, Stored().cx, part.bottom}};
    }

    Result<PicturePart> Scale(IntSize whole) {
        const IntSize stored = Stored();
        auto source = Copy({0, 0, stored.cx, stored.cy});
        if (!source) return source.Failure();
        auto scaled = CreateDIB(whole.cx, whole.cy, 1);
        if (!scaled) return scaled.Failure();
        DeviceContext from, to;
        from.SelectBitmap(source.Value().bitmap);
        to.SelectBitmap(scaled.Value());
        CMirrorDIBitmap::ScaleMono(to, from, Percentage(whole), m_keepTones);
        return PicturePart{scaled.Value(), {0, 0, whole.cx, whole.cy}};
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

    /// The next row of the file as greys (1 byte a pixel) or as blue, green, red.
    Status ReadRow(std::span<uint8_t> row, size_t channels) {
        m_row.resize(m_reader->RowBytes());
        if (const Status read = m_reader->ReadRow(m_row); !read) return read;
        for (size_t x = 0; x < m_info.width; ++x) {
            uint8_t* const pixel = &row[x * channels];
            if (m_info.bitsPerPixel == 24) {
                const uint8_t* const rgb = &m_row[3 * x];
                if (channels == 1) *pixel = GreyOf(rgb);
                else pixel[0] = rgb[2], pixel[1] = rgb[1], pixel[2] = rgb[0];
            } else {
                const bool black = m_info.bitsPerPixel == 1 && (m_row[x / 8] & 0x80 >> x % 8) != 0;
                std::fill_n(pixel, channels, m_info.bitsPerPixel == 8 ? m_row[x] : black ? uint8_t{0} : uint8_t{255});
            }
        }
        return {};
    }
    RowScaler MakeScaler(IntSize whole, const IntRect& part, int channels) {
        return RowScaler(Stored(), whole, part, channels, [this, channels](std::span<uint8_t> row) {
            return ReadRow(row, static_cast<size_t>(channels));
        });
    }

    Result<PicturePart> DrawColours(const PictureOrder& order) {
        const IntRect& part = order.part;
        auto bitmap = CreateDIB(part.Width(), part.Height(), order.bitsPerPixel);
        if (!bitmap) return bitmap.Failure();
        // The next band goes on where the last one ended.
        const IntRect& last = m_last.part;
        if (!m_scaler || order.whole != m_last.whole || order.bitsPerPixel != m_last.bitsPerPixel || part.top != last.bottom ||
            part.left != last.left || part.right != last.right) {
            if (m_scaler) m_reader.reset();
            if (const Status open = Reopen(); !open) return open.Failure();
            m_scaler = std::make_unique<RowScaler>(MakeScaler(order.whole, part, order.bitsPerPixel / 8));
        }
        m_last = order;
        for (int y = 0; y < part.Height(); ++y)
            if (const Status scaled = m_scaler->Next({bitmap.Value()->Row(y), bitmap.Value()->Stride()}); !scaled)
                return scaled.Failure();
        return PicturePart{bitmap.Value(), part};
    }

    Result<PicturePart> DrawDots(IntSize whole, const IntRect& part) {
        auto bitmap = CreateDIB(part.Width(), part.Height(), 1);
        if (!bitmap) return bitmap.Failure();
        RowScaler scaler = MakeScaler(whole, part, 1);

        // Rows of greys and dots lie bottom-up.
        const int width = part.Width(), height = part.Height();
        const size_t stride = (static_cast<size_t>(width) + 3) / 4 * 4;
        std::vector<uint8_t> greys(stride * kRowsAtOnce);
        DitherState state;
        for (int top = 0; top < height; top += kRowsAtOnce) {
            const int rows = std::min(kRowsAtOnce, height - top);
            for (int y = 0; y < rows; ++y) {
                const std::span row(greys.data() + stride * static_cast<size_t>(rows - 1 - y), static_cast<size_t>(width));
                if (const Status scaled = scaler.Next(row); !scaled) return scaled.Failure();
                if (m_halftone > kLastDither)
                    for (uint8_t& grey : row) grey = grey < 128 ? 0 : 255;
            }
            GrayToMonoDither(bitmap.Value()->Row(top + rows - 1), width, rows, greys.data(), part.top + top,
                             std::max(m_halftone, kDitherDiffusion), &state);
        }
        return PicturePart{bitmap.Value(), part};
    }

    const std::string m_path;
    const int m_page;
    std::unique_ptr<PictureReader> m_reader;
    std::unique_ptr<RowScaler> m_scaler;  // of the band drawn last
    PictureOrder m_last;
    std::vector<uint8_t> m_row;
    const PictureInfo m_info;
    const IntSize m_resolution;
    const int m_halftone;
    const bool m_keepTones;
};

}  // namespace

Result<std::unique_ptr<SheetPicture>> LoadRasterImage(const std::string& path, int page, IntSize resolution,
                                                      int halftone, bool keepTones) {
    auto reader = PictureReader::Open(path, page);
    if (!reader) return reader.Failure();
    return std::unique_ptr<SheetPicture>(
        std::make_unique<RasterPicture>(path, page, std::move(reader.Value()), resolution, halftone, keepTones));
}
