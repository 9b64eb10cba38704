#include "dispatch/fold_preset.h"

#include "devices/wire_text.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/notice.h"
#include "platform/text.h"

bool IsOceFoldPreset(const std::string& path) {
    if (IsNoFile(path)) return false;
    if (!FileExists(path)) Notice("Folded as the job says: the fold preset " + path + " is missing.");
    return ReadIniString(path, "FinishConfig", "FolderType", "0") == "1";
}

Fold ReadFoldPreset(const std::string& path) {
    const auto read = [&](const char* key) { return WireText(ReadIniString(path, "FinishConfig", key, "0")); };
    Fold fold{.edge = read("BindingStrip"),
              .width = read("CustomFoldWidth"),
              .length = read("CustomFoldLength"),
              .firstOnly = read("FirstFoldOnly") == "1",
              .custom = read("IsCustomFold") == "1",
              .portrait = read("Orientation") == "1"};
    const std::string method = read("FoldMethod");
    for (const char* known : {"Afnor", "Ericsson", "Standard"})
        if (method.find(known) != std::string::npos) fold.method = method;
    return fold;
}

FoldedBy WhoFolds(const _tagJobSettings& settings, const _tagJobFileInfo& file) {
    const std::string preset = ReadField(file.foldPreset);
    if (SameNoCase(preset, "Automatic")) return FoldedBy::PrinterSetting;
    if (!preset.empty() && IsOceFoldPreset(preset)) return FoldedBy::Preset;
    return settings.foldMode != kJobFoldNotSet || file.foldMode == kJobFoldNotSet ? FoldedBy::Job : FoldedBy::Site;
}
