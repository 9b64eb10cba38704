#include "render/writers/color_print_options.h"

#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr size_t kPathLength = 259, kMediaLength = 127, kNameLength = 63;

/// Calls `visit` with the section, key and field of everything that is stored, and the longest text.
template <class Settings, class Visit>
void ForEachSetting(const std::string& section, Settings& settings, const Visit& visit) {
    const std::string job = "Job";
    visit(section, "InputProfile", settings.inputProfile, kPathLength);
    visit(section, "OutputProfile", settings.outputProfile, kPathLength);
    visit(section, "PrintPriority", settings.printPriority, kNameLength);
    visit(section, "PrintQuality", settings.printQuality, kNameLength);
    visit(section, "ColorPreset", settings.colorPreset, kNameLength);
    visit(section, "Intent", settings.intent, 0);
    visit(section, "InType", settings.inType, 0);
    visit(section, "OutType", settings.outType, 0);
    visit(section, "Hue", settings.adjustments.hue, 0);
    visit(section, "Saturation", settings.adjustments.saturation, 0);
    visit(section, "Intensity", settings.adjustments.intensity, 0);
    visit(section, "Contrast", settings.adjustments.contrast, 0);
    visit(section, "Quality", settings.quality, 0);
    visit(section, "Preset", settings.preset, 0);
    visit(section, "ColorManagement", settings.colorManagement, 0);
    visit(job, "MediaID", settings.mediaId, 0);
    visit(job, "Printer", settings.printer, kPathLength);
    visit(job, "MediaName", settings.mediaName, kMediaLength);
}

}  // namespace

_tagColorPrintSettings CColorPrintOptions::Load(const std::string& path, const std::string& section) {
    return Read(ReadIniText(path), section);
}

_tagColorPrintSettings CColorPrintOptions::Read(const IniText& ini, const std::string& section) {
    _tagColorPrintSettings settings;
    ForEachSetting(section, settings, [&ini](const std::string& from, const char* key, auto& field, size_t longest) {
        const std::string* const text = ini.Find(from, key);
        if (!text) return;
        if constexpr (std::is_same_v<decltype(field), std::string&>) field = CutText(*text, longest);
        else if (text->empty()) return;  // such a value would make the sheet black
        else if constexpr (std::is_same_v<decltype(field), int&>) field = ToInt(*text);
        else field = static_cast<float>(ToNumber(*text));
    });
    // Earlier versions went by two profiles alone, whatever the types said. A type that is chosen now takes its profile away.
    if (!settings.inputProfile.empty() && !settings.outputProfile.empty())
        settings.inType = settings.outType = kColorProfile;
    return settings;
}

void CColorPrintOptions::Write(IniText& ini, const std::string& section, const _tagColorPrintSettings& settings) {
    ForEachSetting(section, settings, [&ini](const std::string& to, const char* key, const auto& field, size_t) {
        if constexpr (std::is_same_v<decltype(field), const std::string&>) ini.Set(to, key, field);
        else if constexpr (std::is_same_v<decltype(field), const int&>) ini.Set(to, key, std::to_string(field));
        else ini.Set(to, key, Format("%f", double{field}));
    });
}

Status CColorPrintOptions::Save(const std::string& path, const std::string& section,
                                const _tagColorPrintSettings& settings) {
    const IniWrite written = ChangeIniText(path, [&](IniText& ini) { Write(ini, section, settings); });
    return written == IniWrite::Done ? Status() : Error{path + ": the colour settings can't be saved."};
}

Result<ColorSides> SidesOf(const _tagColorPrintSettings& settings) {
    const auto side = [](int type, const std::string& profile, const char* name) -> Result<ColourSpace> {
        if (type == kColorAdobeRgb) return ColourSpace{ColourSpace::AdobeRgb};
        if (type != kColorProfile && type != kColorCmyk) return ColourSpace{};
        if (type == kColorProfile && !profile.empty()) return ColourSpace{ColourSpace::Profile, profile};
        return Error{std::string(name) +
                     (type == kColorCmyk ? ": CMYK needs a profile, as \"FILE\"." : ": no profile is chosen.")};
    };
    const auto input = side(settings.inType, settings.inputProfile, "Input Type");
    if (!input) return input.Failure();
    const auto output = side(settings.outType, settings.outputProfile, "Output Type");
    if (!output) return output.Failure();
    return ColorSides{input.Value(), output.Value()};
}

bool ChangeColors(const _tagColorPrintSettings& settings) {
    const auto sides = SidesOf(settings);
    return settings.adjustments != ColourSettings() || !sides || sides.Value().input != sides.Value().output;
}

_tagColorPrintSettings LoadColorSettings(const std::string& path, const std::string& section) {
    _tagColorPrintSettings settings = CColorPrintOptions::Load(path, section);
    for (std::string* const profile : {&settings.inputProfile, &settings.outputProfile})
        *profile = FindPathNoCase(ToNativePath(*profile));
    return settings;
}
