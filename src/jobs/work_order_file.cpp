#include "jobs/work_order_file.h"

#include <algorithm>
#include <set>

#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr const char* kMainSection = "DVWorkOrder";
/// The instructions with "\n" for each line break. Older stations know only the other key, where breaks are blanks.
constexpr const char* kInstructionLines = "InstructionLines";
constexpr uint64_t kMaxFileSize = 4 << 20;
constexpr int kMaxSections = 1000;

/// The texts of a record with their keys, in the order they are written, and the width of their field, which cuts what
/// is read; 0 for one that is never cut.
template <class Record>
struct TextKey {
    const char* key;
    std::string Record::*text;
    size_t width;
};

using Fields = _tagWorkOrderFields;
constexpr TextKey<Fields> kMainKeys[] = {
    {"Instructions", &Fields::Instructions, 0},    {"Reason", &Fields::Reason, 256},
    {"BillingCode", &Fields::BillingCode, 256},    {"DistributionFile", &Fields::DistributionFile, 256},
    {"DueDate", &Fields::DueDate, 32},             {"PO", &Fields::PO, 64},
    {"Project", &Fields::Project, 256},            {"TransmittalFile", &Fields::TransmittalFile, 256},
    {"UserName", &Fields::UserName, 256},          {"ReceivedDate", &Fields::ReceivedDate, 256},
    {"PrintedDate", &Fields::PrintedDate, 256},    {"ProjectPhase", &Fields::ProjectPhase, 256},
    {"CustomField", &Fields::CustomField, 64},
};

using Set = _tagMOSectionInfo;
constexpr TextKey<Set> kSetKeys[] = {{"Name", &Set::Name, kSetNameLength + 1},
                                     {"JobFileName", &Set::JobFileName, kSetNameLength + 1},
                                     {"Path", &Set::Path, kSetPathLength + 1},
                                     {"WOINFO", &Set::WOInfo, kSetNameLength + 1}};
constexpr TextKey<Set> kBindingKeys[] = {{"LargeBinding", &Set::LargeBinding, kSetBindingLength + 1},
                                         {"SmallBinding", &Set::SmallBinding, kSetBindingLength + 1}};

std::string OneLine(std::string text) {
    std::ranges::replace(text, '\r', ' ');
    std::ranges::replace(text, '\n', ' ');
    return text;
}

std::string EscapeBreaks(const std::string& text) {
    std::string escaped;
    for (const char c : text) escaped += c == '\\' ? "\\\\" : c == '\n' ? "\\n" : std::string(1, c);
    return OneLine(escaped);
}
std::string WithBreaks(const std::string& escaped) {
    std::string text;
    for (size_t i = 0; i < escaped.size(); ++i) {
        const bool isMark = escaped[i] == '\\' && i + 1 < escaped.size();
        text += !isMark ? escaped[i] : escaped[++i] == 'n' ? '\n' : escaped[i];
    }
    return text;
}

/// At most what a field of that many stored bytes holds.
std::string Cut(const std::string& text, size_t width) {
    std::string field(width, '\0');
    return WriteField(field, text) ? text : ReadField(field);
}

std::string ReadText(const IniText& file, const std::string& section, const char* key, size_t width) {
    const std::string text = file.Get(section, key, "ERROR");
    return width == 0 ? text : Cut(text, width);
}

template <class Record>
void WriteTexts(IniText& file, const std::string& section, std::span<const TextKey<Record>> keys,
                const Record& record) {
    for (const auto& [key, text, width] : keys) file.Set(section, key, OneLine(record.*text));
}

template <class Record>
void ReadTexts(const IniText& file, const std::string& section, std::span<const TextKey<Record>> keys, Record& record) {
    for (const auto& [key, text, width] : keys) record.*text = ReadText(file, section, key, width);
}

std::string SectionName(int index) {
    return "Section." + std::to_string(index);
}

}  // namespace

bool CDVWorkOrder::Write(const _tagWorkOrderData& order) {
    IniText file;
    if (FileExists(m_path)) {
        const auto bytes = ReadWholeFile(m_path, kMaxFileSize);
        if (!bytes) return false;
        file = IniText::Parse(bytes.Value());
    }
    file.RemoveSection(kMainSection);
    file.Set(kMainSection, "Name", OneLine(order.Fields.Name));
    file.Set(kMainSection, "Reimbursable", order.Fields.Reimbursable ? "1" : "0");
    file.Set(kMainSection, "Archive", order.Fields.Archive ? "1" : "0");
    WriteTexts<Fields>(file, kMainSection, kMainKeys, order.Fields);
    if (order.Fields.Instructions.find('\n') != std::string::npos)
        file.Set(kMainSection, kInstructionLines, EscapeBreaks(order.Fields.Instructions));
    file.Set(kMainSection, "NoOfSections", std::to_string(order.SectionCount));

    for (int i = 0; i < static_cast<int>(order.Sections.size()); ++i) {
        const Set& set = *order.Sections[static_cast<size_t>(i)];
        const std::string section = SectionName(i);
        file.RemoveSection(section);
        WriteTexts<Set>(file, section, kSetKeys, set);
        file.Set(section, "LargeMedia", std::to_string(set.LargeMedia));
        file.Set(section, "SmallMedia", std::to_string(set.SmallMedia));
        WriteTexts<Set>(file, section, kBindingKeys, set);
    }
    return bool(SaveWholeFile(m_path, file.ToBytes()));
}

bool CDVWorkOrder::Read(_tagWorkOrderData& order) {
    const auto bytes = ReadWholeFile(m_path, kMaxFileSize);
    if (!bytes) return false;
    const IniText file = IniText::Parse(bytes.Value());

    order.Fields.Name = ReadText(file, kMainSection, "Name", 512);
    order.Fields.Reimbursable = file.Get(kMainSection, "Reimbursable").starts_with('1');
    order.Fields.Archive = file.Get(kMainSection, "Archive").starts_with('1');
    ReadTexts<Fields>(file, kMainSection, kMainKeys, order.Fields);
    const std::string lines = WithBreaks(file.Get(kMainSection, kInstructionLines));
    if (!lines.empty() && TrimBlanks(OneLine(lines)) == TrimBlanks(file.Get(kMainSection, "Instructions")))
        order.Fields.Instructions = lines;

    // The stored count is only a claim.
    std::set<std::string> present;
    for (const std::string& section : file.Sections()) present.insert(FoldCase(section));
    const int claimed = std::clamp(ToInt(file.Get(kMainSection, "NoOfSections")), 0, kMaxSections);
    const std::string folder = GetFilePart(m_path, FilePart::Folder);
    order.SectionCount = 0;
    for (int i = 0; i < claimed && present.contains(FoldCase(SectionName(i))); ++i) {
        const std::string section = SectionName(i);
        auto set = std::make_unique<Set>();
        ReadTexts<Set>(file, section, kSetKeys, *set);
        set->LargeMedia = ToInt(file.Get(section, "LargeMedia").substr(0, 9));
        set->SmallMedia = ToInt(file.Get(section, "SmallMedia").substr(0, 9));
        ReadTexts<Set>(file, section, kBindingKeys, *set);
        if (!folder.empty()) set->JobPath = JoinPath({folder, ToNativePath(set->Path), set->JobFileName});
        order.Sections.push_back(std::move(set));
        ++order.SectionCount;
    }
    return true;
}
