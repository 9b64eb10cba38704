/*
 * Copies a site's prepared values from an INI file into the user's settings, the job defaults file
 * and the list of upload locations. The Copy mode in the file governs the run: NEVER ends it,
 * ALWAYS replaces existing texts and paths, and anything else fills only empty ones. A table ties
 * the INI keys to their setters and to the way their text is read, and one loop works through it.
 * Numbers and switches follow the file in both working modes. A failed copy of the job defaults or
 * a location that can't be stored raises a notice and doesn't stop the start.
 */
#include "core/site_defaults.h"

#include <variant>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLargestFile = 16 << 20;
constexpr char kJobDefaultsName[] = "DravikDefaults.dvs";

enum class Take {
    Text,    // when not empty; an existing value only gives way in the mode "ALWAYS"
    Path,    // the same for paths, which the file holds as all stations of the site write them
    Switch,  // 1 for the number 1, else 0
    Number,
    UnitCode,  // 1 or 2; others are no units
    FilePath   // a path that takes the place of the present one in every mode
};

using SetText = bool (CSettingsManager::*)(const std::string&) const;
using SetNumber = bool (CSettingsManager::*)(int) const;
using SetFlag = bool (CSettingsManager::*)(bool) const;

// One row of the table. The alternative held in set has to fit take: Text, Path and FilePath need
// a SetText, since std::get throws std::bad_variant_access for another one, while the numeric
// kinds need SetNumber or SetFlag. Text and Path also need get, which is called without a check
// for null.
struct SiteValue {
    const char* section;
    const char* key;
    const char* missing;  // counts when the file doesn't have the key
    Take take;
    std::variant<SetText, SetNumber, SetFlag> set;
    std::string (CSettingsManager::*get)() const = nullptr;  // for Text and Path
};

using S = CSettingsManager;
// An empty third column leaves the setting alone when the key is absent, whereas "0" resets it.
// Without ProjectRequired in the file, the text becomes "0" and the switch is written as 0, even
// in the mode that fills only empty values.
const SiteValue kSiteValues[] = {
    {"Global", "ServerShare", "", Take::Path, &S::SetServerShare, &S::GetServerShare},
    {"Accounting", "DropListProject", "0", Take::Switch, &S::SetDropListProject},
    {"Accounting", "DropListReason", "0", Take::Switch, &S::SetDropListReason},
    {"Accounting", "ProjectRequired", "0", Take::Switch, &S::SetProjectRequired},
    {"Accounting", "ReasonRequired", "0", Take::Switch, &S::SetReasonRequired},
    {"Accounting", "AccountingFile", "", Take::FilePath, &S::SetAccountingFile},
    // Not 0 means that the last project is not taken over, whatever the setting's name says.
    {"Accounting", "DonotDefaultLastUsedProjectInfo", "0", Take::Number, &S::SetDefaultToLastProjectInfo},
    {"Settings", "Antialiasing", "", Take::Switch, &S::SetAntialiasing},
    {"Settings", "BestPageSizeAuto", "", Take::Switch, &S::SetBestPageSizeAuto},
    {"Settings", "DefaultMedia", "", Take::Number, &S::SetDefaultMedia},
    {"Settings", "DefaultPenFile", "", Take::Path, &S::SetDefaultPenFile, &S::GetDefaultPenFile},
    {"Settings", "DefaultPenPath", "", Take::Path, &S::SetDefaultPenPath, &S::GetDefaultPenPath},
    {"Settings", "DefaultQPath", "", Take::Path, &S::SetDefaultQPath, &S::GetDefaultQPath},
    {"Settings", "DefaultQueueList", "", Take::Text, &S::SetDefaultQueueList, &S::GetDefaultQueueList},
    {"Settings", "DWFUsePaperSettings", "", Take::Switch, &S::SetDWFUsePaperSettings},
    {"Settings", "HideCmdLineWnd", "", Take::Switch, &S::SetHideCmdLineWnd},
    {"Settings", "PdfEngineOption", "", Take::Number, &S::SetPdfEngineOption},
    {"Settings", "PromptQueueJobAcct", "", Take::Switch, &S::SetPromptQueueJobAcct},
    {"Settings", "PromptWOQJobs", "", Take::Switch, &S::SetPromptWOQJobs},
    {"Settings", "PsCmdLine", "", Take::Path, &S::SetPsCmdLine, &S::GetPsCmdLine},
    {"Settings", "RasterScalingOption", "", Take::Number, &S::SetRasterScalingOption},
    {"Settings", "SheetOptions", "", Take::Text, &S::SetSheetOptions, &S::GetSheetOptions},
    {"Settings", "SortFiles", "", Take::Switch, &S::SetSortFiles},
    {"Settings", "ToggleHairline", "", Take::Switch, &S::SetToggleHairline},
    {"Settings", "LastDestType", "", Take::Number, &S::SetLastDestType},
    {"Settings", "SingleClkMode", "", Take::Number, &S::SetSingleClkMode},
    {"Settings", "IdentifySmallPDFAsOffice", "", Take::Number, &S::SetIdentifySmallPDFAsOffice},
    {"Settings", "Units", "", Take::UnitCode, &S::SetUnits},
    {"Settings", "FoldPresetsPath", "", Take::Path, &S::SetFoldPresetsPath, &S::GetFoldPresetsPath},
    {"Settings", "DestinationsPath", "", Take::Path, &S::SetDestinationsPath, &S::GetDestinationsPath},
};

// The type of the setter decides: one that takes int gets the number as it is, one that takes bool
// gets false for 0 and true for anything else. For a SetText neither line matches and nothing is
// written.
void WriteNumber(const CSettingsManager& settings, const SiteValue& value, int number) {
    if (const auto* set = std::get_if<SetNumber>(&value.set)) (settings.**set)(number);
    if (const auto* set = std::get_if<SetFlag>(&value.set)) (settings.**set)(number != 0);
}

void TakeOver(const SiteValue& value, const IniText& file, bool always) {
    const CSettingsManager settings;
    const std::string* found = file.Find(value.section, value.key);
    const std::string text = found ? *found : value.missing;
    // A key that is found with an empty text ends here too and keeps the present setting, while a
    // missing key has fallen back to the third column.
    if (text.empty()) return;
    const int number = ToInt(text);
    switch (value.take) {
        case Take::Text:
        case Take::Path:
            if (always || (settings.*value.get)().empty())
                (settings.*std::get<SetText>(value.set))(value.take == Take::Path ? ToNativePath(text) : text);
            break;
        case Take::FilePath: (settings.*std::get<SetText>(value.set))(ToNativePath(text)); break;
        // Just 1 counts as on: 2 or -1 is written as 0, whereas the Number case hands them on.
        case Take::Switch: WriteNumber(settings, value, number == 1); break;
        case Take::UnitCode:
            if (number == 1 || number == 2) WriteNumber(settings, value, number);
            break;
        default: WriteNumber(settings, value, number);
    }
}

void CopyJobDefaults(const std::string& source, bool always) {
    const std::string target = SiteFolder() + kJobDefaultsName;
    // Job defaults that already lie in the site folder stay unless the mode is ALWAYS. The source
    // is read whole before the target is written, so an unreadable source leaves the target alone.
    if (source.empty() || (!always && FileExists(target))) return;
    const auto bytes = ReadWholeFile(ToNativePath(source), kLargestFile);
    const Status copied = bytes ? SaveWholeFile(target, bytes.Value()) : Status(bytes.Failure());
    if (!copied) Notice("The site's job defaults were not taken over: " + copied.Failure().text);
}

void TakeUploadLocation(const IniText& file, CFtpLocationList& ftpLocations) {
    constexpr char kSection[] = "KestrinUpload";
    _tagFTPLocation location;
    location.FtpAddress = file.Get(kSection, "Address");
    if (location.FtpAddress.empty()) return;
    location.FtpUserName = file.Get(kSection, "User");
    location.FtpPassword = file.Get(kSection, "Pwd");
    location.FtpFolder = file.Get(kSection, "Folder");
    location.IsPassive = ToInt(file.Get(kSection, "Passive"));
    location.LocationName = file.Get(kSection, "DisplayName");
    // The display name decides whether the location is new. Update relies on the LocationID that
    // was passed to FindIdByName; without this lookup each start would add the location again.
    const bool known = ftpLocations.FindIdByName(location.LocationName, location.LocationID);
    if (!(known ? ftpLocations.Update(location, true) : ftpLocations.Add(location, true)))
        Notice("The upload location of the site's defaults could not be stored.");
}

}  // namespace

SiteDefaultsResult ImportSiteDefaults(CFtpLocationList& ftpLocations) {
    SiteDefaultsResult result;
    const std::string path = CSettingsManager().GetDefaultSettingsFilePath();
    if (path.empty()) return result;
    const auto bytes = ReadWholeFile(ToNativePath(path), kLargestFile);
    if (!bytes) {
        Notice("The site's defaults were not taken over: " + bytes.Failure().text);
        return result;
    }
    const IniText file = IniText::Parse(bytes.Value());

    const std::string copyMode = file.Get("Global", "Copy", "IFEMPTY");
    if (SameNoCase(copyMode, "NEVER")) return result;
    const bool always = SameNoCase(copyMode, "ALWAYS");
    for (const SiteValue& value : kSiteValues) TakeOver(value, file, always);
    // Read outside the table because it goes into the result and not into a setting. The first
    // character decides, so "10" turns it on as well.
    result.WorkOrderSummaryAsHtml = file.Get("Settings", "GenerateWorkOrderSummaryAsHTML").starts_with('1');
    CopyJobDefaults(file.Get("Settings", "JobDefaultsFilePath"), always);
    TakeUploadLocation(file, ftpLocations);
    return result;
}
