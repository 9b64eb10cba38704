#include "windows/workorders/last_used.h"

#include "core/settings.h"
#include "platform/ini.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr char kSection[] = "WorkOrder";
constexpr size_t kLongestValue = 259;

constexpr struct {
    const char* key;
    std::string LastUsedValues::*text;
    bool ofProject;
} kTexts[] = {
    {"User", &LastUsedValues::User, false},
    {"Project", &LastUsedValues::Project, true},
    {"Reason", &LastUsedValues::Reason, true},
    {"BillCode", &LastUsedValues::BillingCode, true},
    {"ProjectPhase", &LastUsedValues::ProjectPhase, true},
    {"Destination", &LastUsedValues::Destination, false},
};

std::string Path() { return PrivateTempFolder() + "lastusedwo.ini"; }

}  // namespace

void LastUsedValues::Load() {
    const CSettingsManager settings;
    const IniText file = ReadIniText(Path());
    const bool withProject = settings.GetDefaultToLastProjectInfo() == 0;
    for (const auto& [key, text, ofProject] : kTexts)
        this->*text = withProject || !ofProject ? CutText(file.Get(kSection, key), kLongestValue) : std::string();
    Reimbursable = withProject && !file.Get(kSection, "Reimbursable", "0").starts_with('0');
    QueueHistory = settings.GetDefaultQueueList();
}

void LastUsedValues::Save() const {
    const IniWrite written = ChangeIniText(Path(), [this](IniText& file) {
        for (const auto& [key, text, ofProject] : kTexts) file.Set(kSection, key, this->*text);
        file.Set(kSection, "Reimbursable", Reimbursable ? "1" : "0");
        file.Set(kSection, "SelID", std::to_string(SelID));
        file.Set(kSection, "SelType", std::to_string(SelType));
    });
    const bool listed = CSettingsManager().SetDefaultQueueList(QueueHistory);
    if (written != IniWrite::Done || !listed)
        TraceLog("%s: the last work order's choices were not kept", Path().c_str());
}
