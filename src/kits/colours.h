#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/result.h"

// Colour management by ICC profiles. Pixels are red, green, blue.

/// Shows colours as an output device will print them. Threads may share one.
class ColourTransform {
public:
    enum Intent { kPerceptual, kRelative, kAbsolute, kSaturation };

    /// The input profile has to be one for red, green and blue.
    static Result<std::unique_ptr<const ColourTransform>> Create(const std::string& inputProfile,
                                                                 const std::string& outputProfile, int intent);
    virtual ~ColourTransform() = default;
    virtual void Apply(std::span<uint8_t> pixels) const = 0;
    /// What the new pixels mean, for files that can tell it: the output profile, or empty when that has inks.
    virtual const std::string& Profile() const = 0;
};

/// Finds colours that a screen can't show, when they come from the input profile.
class GamutCheck {
public:
    static Result<std::unique_ptr<const GamutCheck>> Create(const std::string& inputProfile,
                                                            const std::string& outputProfile);
    virtual ~GamutCheck() = default;
    /// Such colours become red, all others grey.
    virtual void Mark(std::span<uint8_t> pixels) const = 0;
};
