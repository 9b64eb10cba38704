#include "windows/jobsettings/color_rules.h"

#include <algorithm>

#include "platform/text.h"

namespace {

enum Needs : unsigned {
    kJob = 1,
    kFile = 2,
    kPresetPrinter = 4,  // makes the quality by its presets alone
    kOtherPrinter = 8,
    kOutputProfile = 16,
    kInputProfile = 32
};

struct Rule {
    ColorControl control;
    unsigned needs;
};
constexpr Rule kRules[] = {
    {ColorControl::JobColor, kJob},
    {ColorControl::Save, kJob},
    {ColorControl::Printer, kFile},
    {ColorControl::Media, kFile},
    {ColorControl::Management, kFile},
    {ColorControl::Preset, kFile | kPresetPrinter},
    {ColorControl::Quality, kFile | kOtherPrinter},
    {ColorControl::Intent, kFile | kOtherPrinter},
    {ColorControl::Adjustments, kFile | kOtherPrinter},
    {ColorControl::OutputType, kFile | kOtherPrinter},
    {ColorControl::OutputProfile, kFile | kOtherPrinter | kOutputProfile},
    {ColorControl::InputType, kFile | kOtherPrinter},
    {ColorControl::InputProfile, kFile | kOtherPrinter | kInputProfile},
    {ColorControl::ApplyToFiles, kFile},
};

constexpr ColorSlider kSliders[] = {
    {"Brightness", &ColourSettings::intensity,
     [](double value) { return value < 1 ? (value - 0.6) / 0.4 * 50 : value * 50; },
     [](double position) { return position < 50 ? position / 50 * 0.4 + 0.6 : position / 50; }},
    {"Contrast", &ColourSettings::contrast, [](double value) { return 50 + (value - 1) * 100; },
     [](double position) { return (position - 50) / 100 + 1; }},
    {"Saturation", &ColourSettings::saturation, [](double value) { return value * 50; },
     [](double position) { return position / 50; }},
    {"Hue", &ColourSettings::hue, [](double value) { return 50 + value / 2; },
     [](double position) { return (position - 50) * 2; }},
};

}  // namespace

bool CanUseColorControl(ColorControl control, bool hasJob, const _tagColorPrintSettings* file) {
    unsigned facts = hasJob ? unsigned{kJob} : 0;
    if (hasJob && file) {
        const std::string printer = FoldCase(file->printer);
        const bool presets = printer.find("roz") != printer.npos && printer.find("80") != printer.npos;
        facts |= kFile | (presets ? kPresetPrinter : kOtherPrinter);
        if (file->outType == kColorProfile) facts |= kOutputProfile;
        if (file->inType == kColorProfile) facts |= kInputProfile;
    }
    const unsigned needs = std::ranges::find(kRules, control, &Rule::control)->needs;
    return (facts & needs) == needs;
}

int ColorSlider::PositionOf(const ColourSettings& settings) const {
    // Stored values have six digits: each position comes back as it was.
    return static_cast<int>(std::clamp(toPosition(double{settings.*value}) + 0.001, 0.0, 100.0));
}

std::span<const ColorSlider> ColorSliders() { return kSliders; }

int FindStoredName(const std::vector<std::string>& names, const std::string& stored, size_t longest) {
    const auto find = [&](auto&& matches) {
        const auto found = std::ranges::find_if(names, matches);
        return found == names.end() ? -1 : static_cast<int>(found - names.begin());
    };
    if (stored.empty()) return -1;
    const int exact = find([&](const std::string& name) { return SameNoCase(name, stored); });
    if (exact >= 0 || stored.size() < longest) return exact;
    return find([&](const std::string& name) { return FoldCase(name).starts_with(FoldCase(stored)); });
}
