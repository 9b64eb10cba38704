#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "kits/pictures.h"

/// What the stored pixels of a picture look like on a screen. Threads may share one.
class PictureColours {
public:
    enum class Stored {
        Rgb,
        Inks,  // cyan, magenta, yellow and black; 255 covers the paper
        Lab    // the two colours around 128
    };

    /// `profile`: the ICC one that the picture brought along. Without a usable one inks look as they do on PDF pages.
    /// Null: the pixels are those of a screen. `facts` is set where it is given.
    static std::unique_ptr<const PictureColours> Create(Stored stored, std::span<const uint8_t> profile,
                                                        ColourFacts* facts = nullptr);
    virtual ~PictureColours() = default;
    /// To red, green, blue; these may be converted in place.
    virtual void Convert(const uint8_t* stored, uint8_t* rgb, size_t count) const = 0;
};
