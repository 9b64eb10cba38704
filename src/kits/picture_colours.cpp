/*
 * Makes the converters from stored RGB, ink or Lab pixels to screen RGB. Create first tries a
 * transform of lcms2, from the picture's own profile or, for Lab, from a built-in one. Inks
 * without a usable profile fall back to PlainInks, which blends fixed mixtures in blocks of
 * kAtOnce pixels. RGB gets null when it has no usable profile or one that hardly changes colours,
 * and callers then take the pixels as they are.
 */
#include "kits/picture_colours.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

constexpr size_t kAtOnce = 256;
using Inks = std::array<std::array<float, kAtOnce>, 4>;  // from 0 to 1

/// The sixteen solid mixtures, by which PDF pages show inks, too.
constexpr uint8_t kMixtures[16][3] = {
    {255, 255, 255}, {35, 31, 32}, {255, 242, 0}, {28, 26, 0},  // from nothing; each time K, Y, Y and K are added
    {236, 0, 140},   {36, 0, 0},   {237, 28, 36}, {34, 0, 0},   // M
    {0, 173, 239},   {0, 15, 36},  {0, 166, 80},  {0, 19, 0},   // C
    {46, 49, 146},   {0, 0, 2},    {54, 54, 57},  {0, 0, 0}};   // C and M

/// Between so many mixtures from the first on.
template <size_t channel, size_t first = 0, size_t count = 16, size_t ink = 0>
inline float Mix(const Inks& inks, size_t pixel) {
    // Four inks halve the 16 mixtures down to one, which ends the recursion.
    if constexpr (count == 1) {
        return kMixtures[first][channel];
    } else {
        // The first half of the range lacks this ink and the second half has it, so the order of
        // kMixtures must match that of the stored inks: cyan splits by 8, magenta by 4, yellow by
        // 2, black by 1. Half cyan alone gives red 255 + (0 - 255) * 0.5 = 127.5, which MixAll
        // rounds to 128.
        const float without = Mix<channel, first, count / 2, ink + 1>(inks, pixel);
        const float with = Mix<channel, first + count / 2, count / 2, ink + 1>(inks, pixel);
        return without + (with - without) * inks[ink][pixel];
    }
}

using Colours = std::array<std::array<int, kAtOnce>, 3>;

/// All of them: a loop of a known length is worked off in parallel.
#ifdef __x86_64__
[[gnu::target_clones("default", "avx2")]]
#endif
void MixAll(const Inks& inks, Colours& colours) {
    for (size_t i = 0; i < kAtOnce; ++i) colours[0][i] = static_cast<int>(Mix<0>(inks, i) + 0.5f);
    for (size_t i = 0; i < kAtOnce; ++i) colours[1][i] = static_cast<int>(Mix<1>(inks, i) + 0.5f);
    for (size_t i = 0; i < kAtOnce; ++i) colours[2][i] = static_cast<int>(Mix<2>(inks, i) + 0.5f);
}

class PlainInks : public PictureColours {
public:
    void Convert(const uint8_t* stored, uint8_t* rgb, size_t count) const override {
        // MixAll works through all kAtOnce places even when fewer pixels are left, so the unused
        // ones need values too. Their results are not copied.
        Inks inks{};
        Colours colours;
        for (size_t done = 0; done < count; done += kAtOnce, stored += 4 * kAtOnce, rgb += 3 * kAtOnce) {
            const size_t some = std::min(kAtOnce, count - done);
            for (size_t i = 0; i < some; ++i)
                for (size_t ink = 0; ink < 4; ++ink) inks[ink][i] = static_cast<float>(stored[4 * i + ink]) * (1 / 255.f);
            MixAll(inks, colours);
            for (size_t i = 0; i < some; ++i)
                for (size_t c = 0; c < 3; ++c) rgb[3 * i + c] = static_cast<uint8_t>(colours[c][i]);
        }
    }
};

struct Closer {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, Closer>;

// Owns the transform and deletes it at the end.
class ByProfile : public PictureColours {
public:
    explicit ByProfile(cmsHTRANSFORM transform) : m_transform(transform) {}
    ~ByProfile() override { cmsDeleteTransform(m_transform); }
    void Convert(const uint8_t* stored, uint8_t* rgb, size_t count) const override {
        cmsDoTransform(m_transform, stored, rgb, static_cast<cmsUInt32Number>(count));
    }

private:
    const cmsHTRANSFORM m_transform;
};

/// As nearly all profiles of cameras and scanners that call themselves so.
bool KeepsColours(const PictureColours& colours) {
    // Tries 6 levels per channel, 0 to 255, so 216 colours. Each channel may be off by 2: 102 may
    // become 104, but 105 makes the profile count as one that changes colours.
    constexpr int kStep = 51, kSame = 2;
    for (int r = 0; r < 256; r += kStep)
        for (int g = 0; g < 256; g += kStep)
            for (int b = 0; b < 256; b += kStep) {
                const std::array from{static_cast<uint8_t>(r), static_cast<uint8_t>(g), static_cast<uint8_t>(b)};
                std::array<uint8_t, 3> to;
                colours.Convert(from.data(), to.data(), 1);
                for (size_t c = 0; c < 3; ++c)
                    if (std::abs(from[c] - to[c]) > kSame) return false;
            }
    return true;
}

}  // namespace

std::unique_ptr<const PictureColours> PictureColours::Create(Stored stored, std::span<const uint8_t> profile,
                                                             ColourFacts* facts) {
    struct Layout {
        cmsColorSpaceSignature space;
        cmsUInt32Number pixels, flags;
    };
    // The library's table for Lab has no place of its own for white.
    const Layout layout = stored == Stored::Inks  ? Layout{cmsSigCmykData, TYPE_CMYK_8, 0}
                          : stored == Stored::Lab ? Layout{cmsSigLabData, TYPE_Lab_8, cmsFLAGS_NOOPTIMIZE}
                                                  : Layout{cmsSigRgbData, TYPE_RGB_8, 0};
    std::unique_ptr<const PictureColours> colours;
    Profile from;
    // A profile passed along with Lab pixels is ignored.
    if (stored == Stored::Lab) from.reset(cmsCreateLab4Profile(nullptr));
    else if (!profile.empty())
        from.reset(cmsOpenProfileFromMem(profile.data(), static_cast<cmsUInt32Number>(profile.size())));
    // A profile for another colour space, such as a grey one in an RGB picture, is passed over:
    // its channels would not fit the pixel layout.
    if (from && cmsGetColorSpace(from.get()) == layout.space) {
        const Profile screen(cmsCreate_sRGBProfile());
        // The transform doesn't need the profiles once it is made, so both may close at the end of
        // their scopes.
        if (const cmsHTRANSFORM transform =
                cmsCreateTransform(from.get(), layout.pixels, screen.get(), TYPE_RGB_8, INTENT_RELATIVE_COLORIMETRIC,
                                   cmsFLAGS_BLACKPOINTCOMPENSATION | layout.flags))
            colours = std::make_unique<ByProfile>(transform);
    }
    // Has to come before the next steps: colours is set here only if a profile worked. So
    // hasProfile can be true although null is returned, and stays false for PlainInks.
    if (facts) *facts = {.hasProfile = colours && stored != Stored::Lab};
    if (stored == Stored::Rgb && colours && KeepsColours(*colours)) return nullptr;
    if (stored == Stored::Inks) {
        if (!colours) colours = std::make_unique<PlainInks>();
        constexpr uint8_t kBlackInk[] = {0, 0, 0, 255};
        // Records how full black ink alone looks on the screen; with PlainInks that is the second
        // mixture, 35, 31, 32.
        if (facts) colours->Convert(kBlackInk, facts->blackInk.data(), 1);
    }
    return colours;
}
