#include "kits/colours.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

// These come with Ghostscript.
ColourSpace ProfileOf(const char* name) {
    return {ColourSpace::Profile, std::string("/usr/share/color/icc/ghostscript/") + name + ".icc"};
}

using Pixels = std::vector<uint8_t>;
const Pixels kColours{255, 255, 255, 255, 255, 255, 0,  0,   0,  128, 128, 128,
                      250, 20,  20,  10,  240, 30,  10, 240, 30, 0,   0,   255};

TEST(Colours, ComeOutAsTheOutputProfileSays) {
    struct Case {
        const char* output;
        Pixels wanted;
        int tolerance;
        bool keepsProfile;
    };
    // The numbers are those of another program. In the wide space colours have smaller numbers.
    for (const Case& c :
         {Case{"srgb", kColours, 1, true},
          Case{"rommrgb",
               {255, 255, 255, 255, 255, 255, 0,   0,   0,  109, 109, 109,
                175, 71,  31,  129, 219, 76,  129, 219, 76, 86,  35,  235},
               2,
               true},
          Case{"default_cmyk",
               {255, 255, 255, 255, 255, 255, 0, 0, 0, 97, 115, 115, 255, 0, 0, 83, 255, 0, 83, 255, 0, 19, 51, 255},
               3,
               false}}) {
        SCOPED_TRACE(c.output);
        const auto transform =
            ColourTransform::Create(ProfileOf("srgb"), ProfileOf(c.output), ColourTransform::kPerceptual);
        ASSERT_TRUE(transform) << transform.Failure().text;
        Pixels found = kColours;
        transform.Value()->Apply(found);
        for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.wanted[i], c.tolerance) << "byte " << i;
        EXPECT_EQ(!transform.Value()->Profile().empty(), c.keepsProfile);
    }
}

TEST(Colours, TheNamedSpacesAreBuiltIn) {
    for (const auto& [space, profile] : {std::pair{ColourSpace::Srgb, "srgb"}, {ColourSpace::AdobeRgb, "a98"}}) {
        const auto transform = ColourTransform::Create({space}, ProfileOf(profile), ColourTransform::kRelative);
        const auto back = ColourTransform::Create(ProfileOf(profile), {space}, ColourTransform::kRelative);
        ASSERT_TRUE(transform && back);
        for (const auto& same : {&transform, &back}) {
            Pixels found = kColours;
            same->Value()->Apply(found);
            for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], kColours[i], 1) << profile;
        }
        EXPECT_FALSE(back.Value()->Profile().empty());
    }
}

TEST(Colours, UnfitProfilesAreRefused) {
    for (const auto& [input, output] : {std::pair{"default_cmyk", "srgb"}, {"none", "srgb"}, {"srgb", "none"}})
        EXPECT_FALSE(ColourTransform::Create(ProfileOf(input), ProfileOf(output), 0)) << input << " to " << output;
    EXPECT_FALSE(ColourTransform::Create({ColourSpace::Profile, __FILE__}, ProfileOf("srgb"), 0));
}

TEST(Colours, TheGamutCheckMarksWhatScreensCantShow) {
    for (const auto& [input, marked] : {std::pair{"rommrgb", true}, {"srgb", false}}) {
        const auto check = GamutCheck::Create(ProfileOf(input), ProfileOf("default_cmyk"));
        ASSERT_TRUE(check) << check.Failure().text;
        Pixels pixels{100, 100, 100, 0, 255, 0};
        check.Value()->Mark(pixels);
        EXPECT_EQ(pixels, marked ? (Pixels{100, 100, 100, 255, 0, 0}) : (Pixels{100, 100, 100, 150, 150, 150}))
            << input;
    }
}

}  // namespace
