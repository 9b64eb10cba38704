#pragma once

#include <string>

#include "drawing/targets/colour_adjustment.h"
#include "platform/ini.h"

/// How one file of a job is printed in colours.
struct _tagColorPrintSettings {
    std::string inputProfile = {}, outputProfile = {};  // paths, as stored
    std::string printer = {}, mediaName = {};           // of the whole job, like the media's number
    std::string printPriority = {}, printQuality = {}, colorPreset = {};
    int mediaId = 0;
    int quality = 1;                          // 1 to 3 lines, 4 to 6 graphics: draft, normal, best
    int preset = 0, colorManagement = 0;
    int inType = 1, outType = 1;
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

/// For drawing: the profiles by their native path.
_tagColorPrintSettings LoadColorSettings(const std::string& path, const std::string& section);
