#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "platform/gdi/device_context.h"

/// The four picture adjustments of a job's colour settings, in their order. What can't be used as a value changes
/// nothing.
struct ColourSettings {
    float hue = 0;         // degrees
    float saturation = 1;  // factor
    float intensity = 1;   // gamma; above 1 lightens
    float contrast = 1;    // exponent; above 1 hardens
    bool operator==(const ColourSettings&) const = default;
};

enum class PixelOrder { BlueFirst, RedFirst };

/// The pixels have three bytes.
void SwapRedAndBlue(std::span<uint8_t> pixels);

/// Prepared once for a picture, then used for all its rows.
class ColourAdjustment {
public:
    explicit ColourAdjustment(const ColourSettings& settings);
    /// Pixels of three bytes, in place.
    void Apply(uint8_t* pixels, size_t count, PixelOrder order) const;

private:
    /// By luminance, 0 to 1.
    using Curve = std::array<float, 256>;
    using Pixel = std::array<uint8_t, 3>;  // red, green, blue
    static Curve BuildGammaTable(float intensity);
    static Curve BuildContrastTable(float contrast);
    static Pixel Recolour(const Pixel& pixel, float hue, float saturation);
    static Pixel Relight(const Pixel& pixel, const Curve& curve);
    Pixel Adjusted(Pixel pixel) const;

    float m_hue = 0, m_saturation = 1;
    std::optional<Curve> m_intensity, m_contrast;
};

/// Adjusts the 24-bit bitmap selected into the context; others stay as they are.
void AdjustBitmapColors(DeviceContext& target, const ColourSettings& settings);
