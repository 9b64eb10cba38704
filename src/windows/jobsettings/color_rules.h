#pragma once

#include <span>
#include <string>
#include <vector>

#include "render/writers/color_print_options.h"

// What the colour pane shows and lets the operator use, apart from its controls.

enum class ColorControl {
    JobColor, Printer, Media, Management, Save,       // of the job
    Preset, Quality, Intent, Adjustments,             // of the file
    OutputType, OutputProfile, InputType, InputProfile,
    ApplyToFiles
};
/// Null without a file.
bool CanUseColorControl(ColorControl control, bool hasJob, const _tagColorPrintSettings* file);

/// A slider from 0 to 100.
struct ColorSlider {
    const char* caption;
    float ColourSettings::*value;
    double (*toPosition)(double value);
    double (*toValue)(double position);

    int PositionOf(const ColourSettings& settings) const;
};
std::span<const ColorSlider> ColorSliders();

/// The entry that a stored name means; -1: none. Job records cut long names to so many bytes.
int FindStoredName(const std::vector<std::string>& names, const std::string& stored, size_t longest);
