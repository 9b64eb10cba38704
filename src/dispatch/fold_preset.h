#pragma once

#include <string>

struct _tagJobFileInfo;

/// How a sheet is folded, as the tickets of Oce controllers say it; lengths with their unit.
struct Fold {
    std::string method = "standard", edge, width, length;
    bool firstOnly = false, custom = false, portrait = false;
};

/// A preset file is for one kind of folding unit.
bool IsOceFoldPreset(const std::string& path);
/// It holds millimetres, which stay as they are written.
Fold ReadFoldPreset(const std::string& path);

/// Who says how a file is folded: it itself, then its preset, then the job.
enum class FoldedBy { File, PrinterSetting, Preset, Job };
FoldedBy WhoFolds(const _tagJobFileInfo& file);
