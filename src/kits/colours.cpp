#include "kits/colours.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/files.h"

namespace {

constexpr uint64_t kLargestProfile = 64 << 20;
constexpr size_t kAtOnce = 512;

struct Closer {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
struct Deleter {
    void operator()(void* transform) const { cmsDeleteTransform(transform); }
};
struct ContextDeleter {
    void operator()(cmsContext context) const { cmsDeleteContext(context); }
};
using Context = std::unique_ptr<std::remove_pointer_t<cmsContext>, ContextDeleter>;
using Profile = std::unique_ptr<void, Closer>;
using Transform = std::unique_ptr<void, Deleter>;

/// Colours of 1998 with a gamma of 563/256.
Profile MakeAdobeRgb() {
    const cmsCIExyY white{0.3127, 0.3290, 1};
    const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
    const std::unique_ptr<cmsToneCurve, decltype(&cmsFreeToneCurve)> gamma(cmsBuildGamma(nullptr, 563 / 256.0),
                                                                           cmsFreeToneCurve);
    cmsToneCurve* const curves[] = {gamma.get(), gamma.get(), gamma.get()};
    return Profile(cmsCreateRGBProfile(&white, &primaries, curves));
}

/// `bytes` gets what other programs can read.
Result<Profile> OpenProfile(const ColourSpace& space, std::string* bytes = nullptr) {
    if (space.kind != ColourSpace::Profile) {
        Profile made = space.kind == ColourSpace::AdobeRgb ? MakeAdobeRgb() : Profile(cmsCreate_sRGBProfile());
        cmsUInt32Number size = 0;
        if (bytes && cmsSaveProfileToMem(made.get(), nullptr, &size)) {
            bytes->resize(size);
            cmsSaveProfileToMem(made.get(), bytes->data(), &size);
        }
        return made;
    }
    const std::string& path = space.path;
    auto read = ReadWholeFile(path, kLargestProfile);
    if (!read) return read.Failure();
    Profile profile(cmsOpenProfileFromMem(read.Value().data(), static_cast<cmsUInt32Number>(read.Value().size())));
    if (!profile) return Error{path + ": this is no colour profile."};
    if (bytes) *bytes = std::move(read.Value());
    return profile;
}

/// Calls `change` for pieces of the pixels in which every colour that stands several times in a row is there once: most
/// of a drawing is flat.
template <class Change>
void ForDistinctPixels(std::span<uint8_t> pixels, const Change& change) {
    std::array<uint8_t, 3 * kAtOnce> colours;
    std::array<size_t, kAtOnce> ends;
    const size_t count = pixels.size() / 3;
    for (size_t at = 0; at < count;) {
        const size_t start = at;
        size_t found = 0;
        while (at < count && found < kAtOnce) {
            const uint8_t* const colour = &pixels[3 * at];
            std::memcpy(&colours[3 * found], colour, 3);
            while (++at < count && std::memcmp(&pixels[3 * at], colour, 3) == 0) {}
            ends[found++] = at;
        }
        change(colours.data(), found);
        for (size_t i = 0, to = start; i < found; ++i)
            for (; to < ends[i]; ++to) std::memcpy(&pixels[3 * to], &colours[3 * i], 3);
    }
}

class ProfileTransform : public ColourTransform {
public:
    ProfileTransform(Transform transform, cmsColorSpaceSignature inks, std::string profile)
        : m_transform(std::move(transform)), m_inks(inks), m_profile(std::move(profile)) {}

    void Apply(std::span<uint8_t> pixels) const override {
        ForDistinctPixels(pixels, [this](uint8_t* colours, size_t count) {
            if (m_inks != cmsSigCmykData) {
                cmsDoTransform(m_transform.get(), colours, colours, static_cast<cmsUInt32Number>(count));
                if (m_inks == cmsSigCmyData)
                    for (uint8_t& ink : std::span(colours, 3 * count)) ink = static_cast<uint8_t>(255 - ink);
                return;
            }
            std::array<uint8_t, 4 * kAtOnce> inks;
            cmsDoTransform(m_transform.get(), colours, inks.data(), static_cast<cmsUInt32Number>(count));
            for (size_t i = 0; i < count; ++i)
                for (size_t c = 0; c < 3; ++c)
                    colours[3 * i + c] = static_cast<uint8_t>(255 - std::min(255, inks[4 * i + c] + inks[4 * i + 3]));
        });
    }
    const std::string& Profile() const override { return m_profile; }

private:
    const Transform m_transform;
    const cmsColorSpaceSignature m_inks;
    const std::string m_profile;
};

class ScreenCheck : public GamutCheck {
public:
    /// No colour of a picture comes out as this one.
    static constexpr std::array<cmsUInt16Number, cmsMAXCHANNELS> kMark{0x1357, 0xACE1, 0x2468, 0xBDF3};

    ScreenCheck(Context context, Transform transform, bool fromInks, size_t channels)
        : m_context(std::move(context)),
          m_transform(std::move(transform)),
          m_fromInks(fromInks),
          m_channels(channels) {}

    void Mark(std::span<uint8_t> pixels) const override {
        ForDistinctPixels(pixels, [this](uint8_t* colours, size_t count) {
            for (uint8_t* rgb = colours; count > 0; --count, rgb += 3) {
                std::array<cmsUInt16Number, 4> from{}, to{};
                for (size_t c = 0; c < 3; ++c)
                    from[c] = static_cast<cmsUInt16Number>((m_fromInks ? 255 - rgb[c] : rgb[c]) * 257);
                cmsDoTransform(m_transform.get(), from.data(), to.data(), 1);
                const auto grey = static_cast<uint8_t>((30 * rgb[0] + 59 * rgb[1] + 11 * rgb[2]) / 100);
                const bool outside =
                    std::equal(to.begin(), to.begin() + static_cast<ptrdiff_t>(m_channels), kMark.begin());
                rgb[0] = outside ? 255 : grey;
                rgb[1] = rgb[2] = outside ? 0 : grey;
            }
        });
    }

private:
    const Context m_context;  // holds the mark
    const Transform m_transform;
    const bool m_fromInks;
    const size_t m_channels;
};

/// For messages: either may be the damaged one.
std::string ProfilesOf(const ColourSpace& input, const ColourSpace& output) {
    return input.path + (input.path.empty() || output.path.empty() ? "" : ", ") + output.path;
}

struct PixelLayout {
    cmsUInt32Number bytes, words;
    size_t channels;
};
PixelLayout LayoutOf(cmsColorSpaceSignature space) {
    if (space == cmsSigCmykData) return {TYPE_CMYK_8, TYPE_CMYK_16, 4};
    if (space == cmsSigCmyData) return {TYPE_CMY_8, TYPE_CMY_16, 3};
    return {TYPE_RGB_8, TYPE_RGB_16, 3};
}

}  // namespace

Result<std::unique_ptr<const ColourTransform>> ColourTransform::Create(const ColourSpace& input, const ColourSpace& output,
                                                                       int intent) {
    auto inputProfile = OpenProfile(input);
    if (!inputProfile) return inputProfile.Failure();
    std::string bytes;
    auto outputProfile = OpenProfile(output, &bytes);
    if (!outputProfile) return outputProfile.Failure();
    void* const from = inputProfile.Value().get();
    void* const to = outputProfile.Value().get();
    if (cmsGetColorSpace(from) != cmsSigRgbData)
        return Error{input.path + ": this profile isn't for red, green and blue."};
    constexpr cmsUInt32Number kIntents[] = {INTENT_PERCEPTUAL, INTENT_RELATIVE_COLORIMETRIC,
                                            INTENT_ABSOLUTE_COLORIMETRIC, INTENT_SATURATION};
    const cmsColorSpaceSignature inks = cmsGetColorSpace(to);
    Transform transform(cmsCreateTransform(from, TYPE_RGB_8, to, LayoutOf(inks).bytes,
                                           kIntents[std::clamp(intent, 0, 3)], cmsFLAGS_NOCACHE));
    if (!transform) return Error{ProfilesOf(input, output) + ": colours can't be converted with it."};
    if (inks != cmsSigRgbData) bytes.clear();
    return std::unique_ptr<const ColourTransform>(
        std::make_unique<ProfileTransform>(std::move(transform), inks, std::move(bytes)));
}

Result<std::unique_ptr<const GamutCheck>> GamutCheck::Create(const ColourSpace& input, const ColourSpace& output) {
    auto inputProfile = OpenProfile(input), outputProfile = OpenProfile(output);
    if (!inputProfile) return inputProfile.Failure();
    if (!outputProfile) return outputProfile.Failure();
    void* const from = inputProfile.Value().get();
    void* const to = outputProfile.Value().get();
    const cmsColorSpaceSignature inks = cmsGetColorSpace(from);
    const PixelLayout layout = LayoutOf(cmsGetColorSpace(to));
    Context context(cmsCreateContext(nullptr, nullptr));
    cmsSetAlarmCodesTHR(context.get(), ScreenCheck::kMark.data());
    const Profile screen(cmsCreate_sRGBProfile());
    Transform transform(cmsCreateProofingTransformTHR(context.get(), from, LayoutOf(inks).words, to, layout.words,
                                                      screen.get(), INTENT_PERCEPTUAL, INTENT_PERCEPTUAL,
                                                      cmsFLAGS_GAMUTCHECK | cmsFLAGS_NOCACHE));
    if (!transform) return Error{ProfilesOf(input, output) + ": colours can't be checked with it."};
    return std::unique_ptr<const GamutCheck>(std::make_unique<ScreenCheck>(
        std::move(context), std::move(transform), inks == cmsSigCmykData || inks == cmsSigCmyData, layout.channels));
}
