/*
 * Checks the rules behind the colour settings without opening a window. Tables of cases cover
 * which controls can be used and how stored names are found again. The sliders are tested by
 * sending positions through their stored values and back.
 */
#include "windows/jobsettings/color_rules.h"

#include <gtest/gtest.h>

TEST(ColorRules, WhatCanBeUsed) {
    using enum ColorControl;
    // One letter per control; the expected strings list them in this order, and case matters: 'o'
    // is the output type, 'O' its profile.
    constexpr std::pair<ColorControl, char> kLetters[] = {
        {JobColor, 'J'},   {Save, 'S'},          {Printer, 'P'},   {Management, 'M'},
        {Preset, 'R'},     {Quality, 'Q'},       {Intent, 'I'},    {Adjustments, 'A'},
        {OutputType, 'o'}, {OutputProfile, 'O'}, {InputType, 'i'}, {InputProfile, 'N'}};
    struct Case { bool job, file; const char* printer; int outType, inType; const char* usable; };
    // A job without a file leaves only J and S. Type 4 adds the profile on its side, O or N, while
    // for "Roz 8000" the preset R replaces the quality, intent, adjustments and types.
    for (const Case& c : {Case{false, false, "", 1, 1, ""},
                          {false, true, "", 1, 1, ""},
                          {true, false, "", 1, 1, "JS"},
                          {true, true, "", 1, 1, "JSPMQIAoi"},
                          {true, true, "Plotter 80", 4, 1, "JSPMQIAoOi"},
                          {true, true, "ROZ 7000", 1, 4, "JSPMQIAoiN"},
                          {true, true, "Roz 8000", 4, 4, "JSPMR"}}) {
        _tagColorPrintSettings file;
        file.printer = c.printer;
        file.outType = c.outType;
        file.inType = c.inType;
        std::string usable;
        for (const auto& [control, letter] : kLetters)
            if (CanUseColorControl(control, c.job, c.file ? &file : nullptr)) usable += letter;
        EXPECT_EQ(usable, c.usable) << c.printer;
    }
}

TEST(ColorRules, SlidersStayWhereTheyWerePut) {
    for (const ColorSlider& slider : ColorSliders())
        for (int position = 0; position <= 100; ++position) {
            ColourSettings settings;
            // std::to_string keeps six decimals, so the position has to survive that loss.
            settings.*slider.value = std::stof(std::to_string(slider.toValue(position)));  // as it is stored
            EXPECT_EQ(slider.PositionOf(settings), position) << slider.caption;
        }
    const auto position = [](size_t slider, float value) {
        ColourSettings settings;
        settings.*ColorSliders()[slider].value = value;
        return ColorSliders()[slider].PositionOf(settings);
    };
    EXPECT_EQ(position(0, 0.8f), 25);
    EXPECT_EQ(position(0, 1), 50);
    EXPECT_EQ(position(1, 1.5f), 100) << "harder to the right";
    EXPECT_EQ(position(3, -100), 0);
    // Values beyond the end are held at the last position.
    EXPECT_EQ(position(3, 1e9f), 100);
    EXPECT_EQ(ColorSliders()[3].toValue(75), 50);
}

TEST(ColorRules, StoredNamesMeanThemselves) {
    const std::vector<std::string> names = {"HP 500", "HP 50", "Long name"};
    struct Case { const char* stored; size_t longest; int found; };
    // Case is ignored, but a mere beginning such as "HP 5" doesn't count. Names cut to the longest
    // length still match: "Long n" finds entry 2. With length 5 "HP 500" would also read "HP 50",
    // yet the full match at 1 wins.
    for (const Case& c : {Case{"hp 50", 63, 1}, {"HP 5", 63, -1}, {"", 63, -1}, {"Long n", 6, 2}, {"HP 50", 5, 1}})
        EXPECT_EQ(FindStoredName(names, c.stored, c.longest), c.found) << c.stored;
}
