#pragma once

#include <string>

#include "records/job_records.h"

/// How a sheet is folded, as the tickets of Oce controllers say it; lengths with their unit.
struct Fold {
    std::string method = "standard", edge, width, length;
    bool firstOnly = false, custom = false, portrait = false;
};

/// A preset file is for one kind of folding unit.
bool IsOceFoldPreset(const std::string& path);
/// It holds millimetres, which stay as they are written.
Fold ReadFoldPreset(const std::string& path);

/// Who says how a file is folded: its own preset, then the job, also when that is not to be folded, then the site, whose
/// defaults are in the file's other fields.
enum class FoldedBy { PrinterSetting, Preset, Job, Site };
FoldedBy WhoFolds(const _tagJobSettings& settings, const _tagJobFileInfo& file);
/// The record says that it is folded, and how.
template <class Record>
bool Folds(const Record& record) {
    return record.foldMode == kJobFoldOn || record.foldMode == kJobFoldCustom;
}
