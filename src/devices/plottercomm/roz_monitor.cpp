#include "devices/plottercomm/roz_monitor.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLongestFile = 4 << 20;

std::string RollKey(int roll, const char* what = "") { return "Roll" + std::to_string(roll) + what; }
std::string CustomMediaKey(int number) { return "CustomMedia" + std::to_string(number); }

/// What a line of the status file tells of; 0: of nothing that is watched.
int FlagOf(const std::string& key) {
    static constexpr const char* kState[] = {"Online", "DoorOpen", "PrinterPaused"};
    if (std::ranges::count(kState, key) > 0) return kRozStateFlag;
    const bool media = key.starts_with("Roll") || key.starts_with("CustomMedia") || key == "ForceUnits" ||
                       key.ends_with("TonerAmountRemaining");
    return media ? kRozMediaFlag : 0;
}

int16_t Short(int number) { return static_cast<int16_t>(std::clamp(number, -32768, 32767)); }

int16_t RozRollSizeCode(const std::string& text) {
    const auto width = static_cast<float>(ToNumber(text));
    for (const auto unit : {&RozRollSize::millimetres, &RozRollSize::inches}) {
        const auto* found = std::ranges::find(kRozRollSizes, width, unit);
        if (width > 0 && found != std::end(kRozRollSizes)) return static_cast<int16_t>(found - kRozRollSizes);
    }
    return -1;
}

}  // namespace

CRozMonitor::CRozMonitor(std::string address, RozCancel cancel)
    : m_address(std::move(address)), m_cancel(std::move(cancel)) {}

std::string CRozMonitor::Status::Get(const std::string& key) const {
    const auto found = values.find(key);
    return found == values.end() ? "" : found->second;
}

int CRozMonitor::Status::Number(const std::string& key) const { return ToInt(Get(key)); }

void CRozMonitor::ReadStatusFile(const std::string& bytes, Status& status) {
    std::vector<std::string> lines;
    SplitString(bytes, "\r\n", lines);
    for (const std::string& line : lines) {
        const size_t equals = line.find('=');
        if (equals == line.npos) continue;
        const std::string key = TrimBlanks(line.substr(0, equals));
        if (FlagOf(key) != 0) status.values.emplace(key, FromStored(line.substr(equals + 1)));
    }
}

/// 'Roll 1: 36" Bond - 80% Roll 2: …' on one line.
void CRozMonitor::ReadRollFile(const std::string& bytes, Status& status) {
    const std::string line = bytes.substr(0, bytes.find('\n'));
    const auto marker = [](int roll) { return "Roll " + std::to_string(roll) + ": "; };
    for (int roll = 1; roll <= 5; ++roll) {
        const size_t at = line.find(marker(roll));
        if (at == line.npos) continue;
        const size_t start = at + marker(roll).size();
        const std::string text = TrimBlanks(line.substr(start, line.find(marker(roll + 1), start) - start));
        const size_t quote = std::min(text.find('"'), text.size()),
                     dash = std::min(text.find(" - ", quote), text.size());
        if (text.empty()) continue;
        status.values[RollKey(roll)] = text.substr(0, quote);
        const size_t media = std::min(quote + 1, dash);
        status.values[RollKey(roll, "Media")] = FromStored(text.substr(media, dash - media));
        status.values[RollKey(roll, "Remain")] =
            std::to_string(ToInt(text.substr(std::min(dash + 3, text.size()))) / 25);
    }
}

int CRozMonitor::CompareStatus(const Status& now, const Status& before) {
    int flags = now.jobs == before.jobs ? 0 : kRozJobsFlag;
    for (const auto& [one, other] : {std::pair(&now, &before), {&before, &now}})
        for (const auto& [key, value] : one->values)
            if (other->Get(key) != value) flags |= FlagOf(key);
    return flags;
}

std::optional<CRozMonitor::Status> CRozMonitor::ReadFiles() const {
    if (!DownloadStatusFiles(m_address, m_cancel)) return std::nullopt;
    const auto read = [folder = RozFolder(m_address)](const char* name) {
        return ReadWholeFile(folder + name, kLongestFile);
    };
    Status status;
    if (const auto values = read(kRozStatus))
        ReadStatusFile(values.Value(), status);
    else if (const auto rolls = read(kRozRolls))
        ReadRollFile(rolls.Value(), status);
    if (auto jobs = read(kRozJobList)) status.jobs = std::move(jobs.Value());
    return status;
}

int CRozMonitor::Poll() {
    std::optional<Status> now = ReadFiles();
    const std::lock_guard lock(m_mutex);
    if (m_cancel->Test()) return 0;
    int flags = 0;
    if (now && !m_firstPoll) flags = CompareStatus(*now, m_status.value_or(Status{})) | (m_status ? 0 : kRozStateFlag);
    if (!now && m_status) flags = kRozStateFlag;
    if (now) m_firstPoll = false;
    m_status = std::move(now);
    return flags;
}

std::optional<CRozMonitor::Status> CRozMonitor::Current() const {
    const std::lock_guard lock(m_mutex);
    return m_status;
}

int CRozMonitor::GetPrinterStatus(_tagRozPrinterStatus& record) const {
    const auto status = Current();
    if (!status) return -1;
    record = {};
    record.online = record.ready = !SameNoCase(TrimBlanks(status->Get("Online")), "False");
    record.doorOpen = status->Number("DoorOpen") == 1;
    record.error = status->Number("PrinterPaused") == 1;
    record.toner = Short(status->Number("TonerAmountRemaining"));
    return 0;
}

int CRozMonitor::GetTonerLevels(TonerLevels& levels) const {
    const auto status = Current();
    if (!status) return -1;
    levels = {status->Number("CyanTonerAmountRemaining"), status->Number("MagentaTonerAmountRemaining"),
              status->Number("YellowTonerAmountRemaining"), status->Number("TonerAmountRemaining")};
    return 0;
}

std::string CRozMonitor::GetCustomMediaName(int number) const {
    const auto status = Current();
    return status ? status->Get(CustomMediaKey(number)) : "";
}

int CRozMonitor::MediaKindFromName(const Status& status, std::string name) {
    if (const int custom = ToInt(name); custom >= 1) name = status.Get(CustomMediaKey(custom));
    static constexpr struct {
        std::string_view name;
        int kind;
    } kKinds[] = {{"Transparent", 1}, {"Film", 2}, {"Vellum", 4}};
    const auto* found = std::ranges::find_if(kKinds, [&](const auto& entry) {
        return SameNoCase(std::string_view(name).substr(0, entry.name.size()), entry.name);
    });
    return found == std::end(kKinds) ? 0 : found->kind;
}

int CRozMonitor::GetRollInfo(_tagRozRollInfo& rolls) const {
    const auto status = Current();
    if (!status) return -1;
    int number = 0;
    for (_tagRozRoll& roll : rolls.rolls) {
        ++number;
        std::string media = TrimBlanks(status->Get(RollKey(number, "Media")));
        if (media.starts_with('{')) media.erase(0, 1);
        if (media.ends_with('}')) media.pop_back();
        roll.mediaKind = Short(MediaKindFromName(*status, media));
        roll.customMedia = Short(ToInt(media));
        roll.size = RozRollSizeCode(status->Get(RollKey(number)));
        roll.remaining = Short(status->Number(RollKey(number, "Remain")));
        roll.empty = roll.remaining == 0;
    }
    return 0;
}
