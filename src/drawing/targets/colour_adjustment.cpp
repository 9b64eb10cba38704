/*
 * Changes hue, saturation, lightness and contrast of three-byte pixels. The constructor turns
 * usable settings into factors and tables, leaving out tables without effect; Apply walks through
 * a row in either byte order, and Adjusted takes one pixel through the steps. Each step hands
 * whole bytes to the next, so their order affects the result.
 */
#include "drawing/targets/colour_adjustment.h"

#include <algorithm>
#include <cmath>
#include <cstring>

void SwapRedAndBlue(std::span<uint8_t> pixels) {
    // Testing i + 2 avoids an underflow for short spans; an incomplete triple at the end stays as
    // it is.
    for (size_t i = 0; i + 2 < pixels.size(); i += 3) std::swap(pixels[i], pixels[i + 2]);
}

ColourAdjustment::ColourAdjustment(const ColourSettings& settings) {
    const auto usable = [](float value) { return std::isfinite(value) && value >= 0; };
    // The sign is kept, so the hue lies between -360 and 360, a range Recolour relies on.
    if (std::isfinite(settings.hue)) m_hue = std::fmod(settings.hue, 360.0f);
    if (usable(settings.saturation)) m_saturation = settings.saturation;
    // An intensity of 0 is refused because the gamma table divides by it.
    if (usable(settings.intensity) && settings.intensity > 0 && settings.intensity != 1)
        m_intensity = BuildGammaTable(settings.intensity);
    if (usable(settings.contrast) && settings.contrast != 1) m_contrast = BuildContrastTable(settings.contrast);
}

ColourAdjustment::Curve ColourAdjustment::BuildGammaTable(float intensity) {
    Curve curve{};
    // Entry 0 stays 0, as it has no logarithm. Intensity 2 takes the square root, so luminance 64
    // becomes about 0.5.
    for (size_t i = 1; i < curve.size(); ++i) curve[i] = std::exp(std::log(static_cast<float>(i) / 255) / intensity);
    return curve;
}

/// An S around the middle grey.
ColourAdjustment::Curve ColourAdjustment::BuildContrastTable(float contrast) {
    Curve curve{};
    // Both halves reach 0.5 in the middle, at 127 and 128. With contrast 2, 64 falls to about 0.13
    // and 192 rises to 0.875.
    for (size_t i = 1; i < 128; ++i) curve[i] = 0.5f * std::pow(static_cast<float>(i) / 127, contrast);
    for (size_t i = 128; i < 255; ++i) curve[i] = 1 - 0.5f * std::pow(static_cast<float>(256 - i) / 128, contrast);
    curve[255] = 1;
    return curve;
}

ColourAdjustment::Pixel ColourAdjustment::Recolour(const Pixel& pixel, float hue, float saturation) {
    const auto [low, high] = std::minmax({pixel[0], pixel[1], pixel[2]});
    // This return also keeps range and value from being 0 in the divisions below.
    if (low == high) return pixel;  // greys have no hue
    const float value = high, range = static_cast<float>(high - low);
    const auto part = [&](size_t a, size_t b) { return static_cast<float>(pixel[a] - pixel[b]) / range; };
    // In sixths of the circle, from red over green to blue.
    float sixth = pixel[2] == high ? part(0, 1) + 4 : pixel[1] == high ? part(2, 0) + 2 : part(1, 2);
    // Adding 12 keeps the sum positive, as fmod would pass on a minus sign. Pure red with hue 120
    // gives 14, hence sector 2 and pure green.
    sixth = std::fmod(sixth + hue / 60 + 12, 6.0f);
    const int sector = static_cast<int>(sixth);
    // Without the limit of 1, p could turn negative and not fit a byte.
    const float rest = sixth - static_cast<float>(sector), strength = std::min(range / value * saturation, 1.0f);
    const auto byte = [](float v) { return static_cast<uint8_t>(v + 0.001f); };  // whole numbers stay themselves
    const uint8_t v = high, p = byte(value * (1 - strength)), q = byte(value * (1 - strength * rest)),
                  t = byte(value * (1 - strength * (1 - rest)));
    const Pixel sectors[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
    return sectors[sector % 6];
}

ColourAdjustment::Pixel ColourAdjustment::Relight(const Pixel& pixel, const Curve& curve) {
    const int luminance = (30 * pixel[0] + 59 * pixel[1] + 11 * pixel[2]) / 100;
    // One factor for all channels keeps their proportions until one is cut at 255. A luminance of
    // 0 meets curve[0], which is 0, so the pixel becomes black.
    const float factor = curve[static_cast<size_t>(luminance)] * 255 / static_cast<float>(std::max(luminance, 1));
    const auto light = [&](uint8_t channel) {
        return static_cast<uint8_t>(std::min(static_cast<float>(channel) * factor, 255.0f));
    };
    return {light(pixel[0]), light(pixel[1]), light(pixel[2])};
}

ColourAdjustment::Pixel ColourAdjustment::Adjusted(Pixel pixel) const {
    if (m_hue != 0) pixel = Recolour(pixel, -m_hue, 1);  // the settings count from red over blue to green
    if (m_saturation != 1) pixel = Recolour(pixel, 0, m_saturation);
    if (m_intensity) pixel = Relight(pixel, *m_intensity);
    if (m_contrast) pixel = Relight(pixel, *m_contrast);
    return pixel;
}

void ColourAdjustment::Apply(uint8_t* pixels, size_t count, PixelOrder order) const {
    if (m_hue == 0 && m_saturation == 1 && !m_intensity && !m_contrast) return;
    const size_t red = order == PixelOrder::RedFirst ? 0 : 2, blue = 2 - red;
    // Most of a drawing is flat: equal neighbours are worked out once.
    uint8_t last[3] = {}, result[3] = {};
    for (size_t i = 0; i < count; ++i, pixels += 3) {
        if (i == 0 || std::memcmp(pixels, last, 3) != 0) {
            // The original bytes are kept, since the next pixel has to be compared with them and
            // not with the result.
            std::memcpy(last, pixels, 3);
            const Pixel adjusted = Adjusted({pixels[red], pixels[1], pixels[blue]});
            result[red] = adjusted[0], result[1] = adjusted[1], result[blue] = adjusted[2];
        }
        std::memcpy(pixels, result, 3);
    }
}

void AdjustBitmapColors(DeviceContext& target, const ColourSettings& settings) {
    const BitmapPtr& bitmap = target.GetCurrentBitmap();
    if (!bitmap || bitmap->BitsPerPixel() != 24) return;
    const ColourAdjustment adjustment(settings);
    // Going row by row leaves any padding between the rows alone.
    for (int y = 0; y < bitmap->Height(); ++y)
        adjustment.Apply(bitmap->Row(y), static_cast<size_t>(bitmap->Width()), PixelOrder::BlueFirst);
}
