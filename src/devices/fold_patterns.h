#pragma once

#include <optional>
#include <string>
#include <vector>

#include "devices/device_record.h"
#include "platform/result.h"

// Fold patterns are small INI files (".fop") in one folder of the site. Jobs name them; the tickets of printers with a
// folding unit read them.

/// How an Oce folder folds a sheet. Lengths in millimetres.
struct FoldPattern {
    std::string name;
    std::string finisher = {};  // the folding unit's name
    std::string method = {};    // "Standard", "Afnor", "Ericsson"
    bool firstFoldOnly = false, punch = false, reinforce = false;
    bool portrait = false;  // else automatic
    bool isCustom = false;
    double width = 0, length = 0;  // of a custom fold
    double bindingStrip = 0;       // 0: none
    bool operator==(const FoldPattern&) const = default;
};

/// The name as that of a file.
std::string MakeFoldPatternName(std::string name);
/// The setting; where there is none, a folder of the site, which becomes the setting.
Result<std::string> FoldPatternFolder();

/// Writes into the file of this name; what else an existing one holds stays. The file's path.
Result<std::string> SaveFoldPattern(const FoldPattern& pattern);
/// Nothing for a file that holds no pattern of an Oce folder.
std::optional<FoldPattern> LoadFoldPattern(const std::string& path);
/// A preset that the device's own folding unit told of.
Result<std::string> SaveFoldPreset(const CDeviceInfo& device, const FoldPresetInfo& preset);
/// The paths of all patterns, also in sub-folders.
std::vector<std::string> FindFoldPatterns(bool onlyOce);
