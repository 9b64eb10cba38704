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

    Result<PicturePart> Draw(IntSize whole, double, const IntRect& part) override {
        if (!m_reader) {
            auto again = PictureReader::Open(m_path, m_page);
            if (!again) return again.Failure();
            m_reader = std::move(again.Value());
        }
        auto drawn = m_info.bitsPerPixel > 1 ? DrawDots(whole, part) : whole == Stored() ? Copy(part) : Scale(whole);
        m_reader.reset();
        return drawn;
    }

private:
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

    Result<PicturePart> DrawDots(IntSize whole, const IntRect& part) {
        auto bitmap = CreateDIB(part.Width(), part.Height(), 1);
        if (!bitmap) return bitmap.Failure();
        std::vector<uint8_t> colours(m_info.bitsPerPixel == 24 ? m_reader->RowBytes() : 0);
        RowScaler scaler(Stored(), whole, part, 1, [&](std::span<uint8_t> row) -> Status {
            if (colours.empty()) return m_reader->ReadRow(row);
            if (const Status read = m_reader->ReadRow(colours); !read) return read;
            for (size_t x = 0; x < row.size(); ++x) row[x] = GreyOf(&colours[3 * x]);
            return {};
        });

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
    std::unique_ptr<PictureReader> m_reader;  // its rows can be read once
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
