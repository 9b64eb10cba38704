#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/result.h"

// Colour management by ICC profiles. Pixels are red, green, blue.

/// What the numbers of colours mean.
struct ColourSpace {
    enum Kind { Srgb, AdobeRgb, Profile } kind = Srgb;
    std::string path = {};  // of a profile
    bool operator==(const ColourSpace&) const = default;
};

/// Shows colours as an output device will print them. Threads may share one.
class ColourTransform {
public:
    enum Intent { kPerceptual, kRelative, kAbsolute, kSaturation };

    /// The input has to be red, green and blue.
    static Result<std::unique_ptr<const ColourTransform>> Create(const ColourSpace& input, const ColourSpace& output,
                                                                 int intent);
    virtual ~ColourTransform() = default;
    virtual void Apply(std::span<uint8_t> pixels) const = 0;
    /// What the new pixels mean, for files that can tell it: the output profile, or empty when that has inks.
    virtual const std::string& Profile() const = 0;
};

/// Finds colours that a screen can't show, when they come from the input.
class GamutCheck {
public:
    static Result<std::unique_ptr<const GamutCheck>> Create(const ColourSpace& input, const ColourSpace& output);
    virtual ~GamutCheck() = default;
    /// Such colours become red, all others grey.
    virtual void Mark(std::span<uint8_t> pixels) const = 0;
};
