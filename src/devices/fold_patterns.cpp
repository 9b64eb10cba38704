#include "devices/fold_patterns.h"

#include <algorithm>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr char kSection[] = "FinishConfig", kOceFolder[] = "Oce Folder";
constexpr int kOceFolderType = 1;
constexpr char kExtension[] = ".fop";

using Values = std::vector<std::pair<const char*, std::string>>;

Result<std::string> Write(const std::string& name, const Values& values) {
    const auto folder = FoldPatternFolder();
    if (!folder) return folder.Failure();
    const std::string path = FindPathNoCase(JoinPath({folder.Value(), MakeFoldPatternName(name) + kExtension}));
    const IniWrite written = ChangeIniText(path, [&](IniText& text) {
        for (const auto& [key, value] : values) text.Set(kSection, key, value);
    });
    if (written == IniWrite::Done) return path;
    return Error{path +
                 (written == IniWrite::AccessDenied ? ": you may not write there." : ": the file can't be written.")};
}

std::string Flag(bool on) { return on ? "1" : "0"; }
std::string Millimetres(double length) { return Format("%.2f", length); }

}  // namespace

std::string MakeFoldPatternName(std::string name) {
    for (size_t i = 0; i < name.size(); ++i) {
        if (name[i] == '"') name.replace(i, 1, " in ");
        else if (std::string_view("\\/:*?<>|").find(name[i]) != std::string_view::npos) name[i] = ' ';
    }
    return name.starts_with('.') ? "_" + name : name;  // it would be hidden
}

Result<std::string> FoldPatternFolder() {
    const CSettingsManager settings;
    std::string folder = ToNativePath(settings.GetFoldPresetsPath());
    if (folder.empty()) {
        folder = SiteFolder() + "Fold Patterns/";
        if (!settings.SetFoldPresetsPath(folder))
            return Error{"The folder for fold patterns can't be stored in the settings."};
    }
    if (const Status made = MakeFolder(folder); !made) return made.Failure();
    return folder;
}

Result<std::string> SaveFoldPattern(const FoldPattern& pattern) {
    return Write(pattern.name, {{"Finisher", pattern.finisher},
                                {"Folder", kOceFolder},
                                {"FolderType", std::to_string(kOceFolderType)},
                                {"FoldMethod", pattern.method},
                                {"FirstFoldOnly", Flag(pattern.firstFoldOnly)},
                                {"Punch", Flag(pattern.punch)},
                                {"Reinforce", Flag(pattern.reinforce)},
                                {"Orientation", Flag(pattern.portrait)},
                                {"IsCustomFold", Flag(pattern.isCustom)},
                                {"CustomFoldWidth", Millimetres(pattern.width)},
                                {"CustomFoldLength", Millimetres(pattern.length)},
                                {"BindingStrip", Millimetres(pattern.bindingStrip)}});
}

std::optional<FoldPattern> LoadFoldPattern(const std::string& path) {
    const IniText text = ReadIniText(path);
    const auto read = [&](const char* key) { return text.Get(kSection, key, "0"); };
    const auto isSet = [&](const char* key) { return read(key).starts_with('1'); };
    if (ToInt(read("FolderType")) != kOceFolderType) return std::nullopt;
    return FoldPattern{.name = GetFilePart(path, FilePart::BareName),
                       .finisher = text.Get(kSection, "Finisher"),
                       .method = read("FoldMethod"),
                       .firstFoldOnly = isSet("FirstFoldOnly"),
                       .punch = isSet("Punch"),
                       .reinforce = isSet("Reinforce"),
                       .portrait = isSet("Orientation"),
                       .isCustom = isSet("IsCustomFold"),
                       .width = ToNumber(read("CustomFoldWidth")),
                       .length = ToNumber(read("CustomFoldLength")),
                       .bindingStrip = ToNumber(read("BindingStrip"))};
}

Result<std::string> SaveFoldPreset(const CDeviceInfo& device, const FoldPresetInfo& preset) {
    return Write(preset.PresetName, {{"Finisher", device.FolderName},
                                     {"Folder", device.FolderName},
                                     {"FolderType", std::to_string(device.FolderType)},
                                     {"FoldPreset", preset.PresetName},
                                     {"FoldPresetNumber", std::to_string(preset.PresetNumber)}});
}

std::vector<std::string> FindFoldPatterns(bool onlyOce) {
    const std::string filter = "*.fop;";
    std::vector<std::string> paths;
    FindFiles(ToNativePath(CSettingsManager().GetFoldPresetsPath()), "*.*", kFileArchive | kFileNormal, paths, nullptr,
              &filter);
    if (onlyOce)
        std::erase_if(paths, [](const std::string& path) {
            return ToInt(ReadIniString(path, kSection, "FolderType", "0")) != kOceFolderType;
        });
    return paths;
}
