#pragma once

#include <string>

#include "drawing/targets/colour_adjustment.h"
#include "kits/colours.h"
#include "platform/ini.h"

/// What the colours of a side mean: by themselves or by a profile.
enum ColorSpace { kColorSrgb = 1, kColorAdobeRgb = 2, kColorCmyk = 3, kColorProfile = 4 };

/// How one file of a job is printed in colours.
struct _tagColorPrintSettings {
    std::string inputProfile = {}, outputProfile = {};  // paths, as stored
    std::string printer = {}, mediaName = {};           // of the whole job, like the media's number
    std::string printPriority = {}, printQuality = {}, colorPreset = {};
    int mediaId = 0;
    int quality = 1;                          // 1 to 3 lines, 4 to 6 graphics: draft, normal, best
    int preset = 0, colorManagement = 0;
    int inType = kColorSrgb, outType = kColorSrgb;
    int intent = 0;                           // as in ColourTransform
    ColourSettings adjustments = {};
};

/// The colour settings in a job's colour-set file: a section for each file and one for the job.
class CColorPrintOptions {
public:
    /// A missing file or key gives the default.
    static _tagColorPrintSettings Load(const std::string& path, const std::string& section = "ColorSettings");
    static Status Save(const std::string& path, const std::string& section, const _tagColorPrintSettings& settings);

    /// For several changes at once, and for those that keep what others write meanwhile: see ChangeIniText.
    static _tagColorPrintSettings Read(const IniText& ini, const std::string& section);
    static void Write(IniText& ini, const std::string& section, const _tagColorPrintSettings& settings);
};

/// From which colours into which a file is converted; equal ones need no conversion.
struct ColorSides {
    ColourSpace input, output;
    bool operator==(const ColorSides&) const = default;
};
/// Fails when a side means nothing without a profile that isn't named.
Result<ColorSides> SidesOf(const _tagColorPrintSettings& settings);

/// Is a file printed in other colours than its own?
bool ChangeColors(const _tagColorPrintSettings& settings);

/// For drawing: the profiles by their native path.
_tagColorPrintSettings LoadColorSettings(const std::string& path, const std::string& section);
