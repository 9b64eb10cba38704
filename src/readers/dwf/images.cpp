/*
 * Decodes the pictures in a W2D stream and places them on the page. The handler maps the picture's
 * corners, skips it if it lies outside the clip, and has it decoded by DecodePicture when the data
 * is a whole file or by DecodePixels when it is bare rows. Both return a bitmap, or nothing on
 * failure, and report through `opaque` whether pure white has to be taken as transparent.
 */
#include <algorithm>

#include "drawing/targets/bitmap_layout.h"
#include "platform/byte_reader.h"
#include "readers/dwf/group3x.h"
#include "readers/dwf/render_pass.h"
#include "readers/raster/plot_image.h"

namespace {

constexpr uint32_t kPureWhite = 0xFFFFFF, kAlmostWhite = 0xFEFEFE;

// Red is highest and blue lowest, as in 0xRRGGBB; alpha is dropped.
uint32_t Stored(const W2dRgba& c) { return uint32_t{c.blue} | uint32_t{c.green} << 8 | uint32_t{c.red} << 16; }

/// What is transparent is stored as pure white, so white itself becomes a little darker. False without any.
bool StorePalette(std::span<const W2dRgba> colours, _tagPlotImage& image) {
    const bool transparent = std::ranges::any_of(colours, [](const W2dRgba& c) { return c.alpha == 0; });
    image.palette.clear();
    for (const W2dRgba& colour : colours) {
        const uint32_t stored = Stored(colour);
        // With a transparent colour in the list, an opaque 0xFFFFFF becomes 0xFEFEFE, and a red
        // with alpha 0 becomes 0xFFFFFF. Without one, white stays as it is.
        image.palette.push_back(!transparent || (colour.alpha != 0 && stored != kPureWhite) ? stored
                                : colour.alpha == 0 ? kPureWhite : kAlmostWhite);
    }
    return transparent;
}

/// Do zeros in the pixels of a TIFF file mean black?
bool IsZeroBlack(const std::string& tiff) {
    ByteReader file({reinterpret_cast<const uint8_t*>(tiff.data()), tiff.size()});
    const bool big = tiff.starts_with("MM");
    const auto number = [&](size_t size) { return big ? file.Big(size) : file.Little(size); };
    // The offset of the first directory is at byte 4. An entry has 12 bytes: the tag, 6 bytes of
    // type and count, and 4 for the value. A short value fills the first two of these in either
    // byte order, so reading two and skipping two works for both.
    file.MoveTo(4);
    file.MoveTo(number(4));
    for (uint64_t left = number(2); left > 0 && file.Ok(); --left) {
        const uint64_t tag = number(2);
        file.Take(6);
        const uint64_t value = number(2);
        file.Take(2);
        if (tag == 262) return value == 1;
    }
    return false;
}

}  // namespace

/// Whole files within the drawing.
std::shared_ptr<_tagPlotImage> DwfRenderPass::DecodePicture(const W2dImage& image, bool& opaque) const {
    const auto picture = PictureReader::OpenBytes(image.data);
    if (!picture) {
        m_state.Miss(Error{"a picture can't be read: " + picture.Failure().text});
        return {};
    }
    const bool marked = picture.Value()->MarkTransparent();
    Status damage;
    auto decoded = ReadPlotImage(*picture.Value(), damage);
    // Damage is only reported; whatever could be decoded is still used.
    if (!damage) m_state.Miss(Error{"a picture is damaged: " + damage.Failure().text});
    if (decoded && marked) {
        const auto pixel = static_cast<size_t>(decoded->bitsPerPixel / 8),
                   stride = static_cast<size_t>(decoded->stride);
        const auto isWhite = [](uint8_t part) { return part == 255; };
        // One white pixel is enough to make the picture transparent, and both loops end as soon as
        // it is found.
        for (size_t y = 0; opaque && y < static_cast<size_t>(decoded->height); ++y)
            for (size_t x = 0; opaque && x < static_cast<size_t>(decoded->width); ++x)
                opaque = !std::ranges::all_of(std::span(decoded->bits).subspan(y * stride + x * pixel, pixel), isWhite);
    }
    if (decoded && image.format == W2dImage::Group4X && image.colours.size() == 2 && decoded->bitsPerPixel == 1) {
        // The decoded bits are 1 for black; the colours count by the bits in the file.
        std::array<W2dRgba, 2> colours{image.colours[0], image.colours[1]};
        // If 0 is black in the file, it is decoded as 1, so the colour for 0 has to move to place
        // 1.
        if (IsZeroBlack(image.data)) std::swap(colours[0], colours[1]);
        opaque = !StorePalette(colours, *decoded);
    }
    return decoded;
}

/// Rows from the top, without padding but to whole bytes.
std::shared_ptr<_tagPlotImage> DwfRenderPass::DecodePixels(const W2dImage& image, bool& opaque) const {
    const bool bits = image.format == W2dImage::Bitonal || image.format == W2dImage::Group3X;
    const bool indexed = image.format == W2dImage::Indexed || image.format == W2dImage::Mapped;
    const size_t width = image.columns, height = image.rows;
    const size_t channels = image.format == W2dImage::Rgba ? 4 : image.format == W2dImage::Rgb ? 3 : 1;
    // Rows fill whole bytes: 10 bitonal pixels take 2 bytes, 10 RGB pixels take 30.
    const size_t rowBytes = bits ? (width + 7) / 8 : width * channels;
    const std::span<const uint8_t> data(reinterpret_cast<const uint8_t*>(image.data.data()), image.data.size());
    // Dividing instead of multiplying keeps huge dimensions from overflowing. Group3X is exempt,
    // as its coded rows can be shorter than rowBytes.
    if (rowBytes == 0 || height == 0 || (image.format != W2dImage::Group3X && data.size() / rowBytes < height))
        return {};

    auto decoded = std::make_shared<_tagPlotImage>();
    decoded->width = image.columns;
    decoded->height = image.rows;
    decoded->bitsPerPixel = bits ? 1 : indexed ? 8 : 24;
    const size_t stride = BitmapRowBytes(decoded->width, decoded->bitsPerPixel, true);
    decoded->stride = static_cast<int32_t>(stride);
    // Rows can be coded in some bits each, but not in none.
    if (image.format == W2dImage::Group3X && data.size() * 8 / 3 < height) return {};
    // The new bytes are zero, which DecodeGroup3X relies on, as it only sets the black bits.
    decoded->bits.resize(stride * height);
    if (image.format == W2dImage::Group3X) {
        // Rows decoded before the damage are kept, so the picture is still shown.
        if (!DecodeGroup3X(data, image.columns, image.rows, decoded->bits, stride))
            m_state.Miss(Error{"a picture is damaged."});
        FlipBitmapVertical(decoded->bits.data(), decoded->width, decoded->height, 1, true);
    } else {
        for (size_t y = 0; y < height; ++y) {
            const auto from = data.subspan(y * rowBytes, rowBytes);
            // The bitmap keeps its bottom row first, the data its top row, so the rows change
            // places. The Group3X branch gets the same with a flip afterwards.
            uint8_t* const to = &decoded->bits[(height - 1 - y) * stride];
            if (channels == 1) std::ranges::copy(from, to);
            else
                for (size_t x = 0; x < width; ++x)
                    for (size_t c = 0; c < 3; ++c) to[3 * x + c] = from[channels * x + 2 - c];
        }
    }
    if (channels > 1) return decoded;
    std::span<const W2dRgba> colours = image.colours;
    // Pictures without colours of their own use the current palette, which must hold at least 256
    // entries for indexed ones.
    if (colours.empty()) colours = std::span(m_palette).first(bits ? 2 : 256);
    opaque = !StorePalette(colours, *decoded);
    // A short palette is filled up with black, so that every pixel value has an entry.
    decoded->palette.resize(bits ? 2 : 256);
    return decoded;
}

void DwfRenderPass::On(const W2dImage& image) {
    if (!m_visible) return;
    Settle(image.low);
    // Mapping can swap the corners, so the box is put in order before it is compared. A picture
    // that merely touches the clip is skipped.
    const PlotPoint a = Map(image.low), b = Map(image.high);
    const PlotBox box = {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    const PlotBox& clip = m_state.clip;
    if (box.x1 >= clip.x2 || box.x2 <= clip.x1 || box.y1 >= clip.y2 || box.y2 <= clip.y1) return;
    const bool file = image.format >= W2dImage::Jpeg;
    bool opaque = true;
    auto decoded = file ? DecodePicture(image, opaque) : DecodePixels(image, opaque);
    if (!decoded) return m_state.Miss(Error{"a picture can't be read."});
    // Only bare true-colour pixels follow the merge control; files and pictures with a palette use
    // 252. This must be worked out before `decoded` is moved away.
    const bool mixes = !file && decoded->palette.empty();
    const int operation = !mixes                                    ? 252
                          : m_merge == W2dMergeControl::Merge       ? 266
                          : m_merge == W2dMergeControl::Transparent ? 102
                                                                    : 252;
    m_state.AddImage(std::move(decoded), box, operation, opaque);
}
