/*
 * Turns the codes and records that a printer reports into what people and other programs read:
 * texts and colours of job states, the cells of the printer's job list, lines for rolls and inks,
 * and the PrinterInfo section of an ini file. Codes are looked up by their distance from a first
 * code, with a fallback for those outside the table. RollLines serves both the panel and
 * WritePrinterInfo, which counts on its lines having the same places as the media.
 */
#include "windows/monitor/device_texts.h"

#include <algorithm>

#include "core/strings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace {

constexpr int kPrintJob = 350, kFirstState = 250, kInterrupted = 303;
constexpr int kTextUnknown = 383;

struct StateRow {
    int text;
    uint32_t color;
};
constexpr StateRow kStates[] = {  // from kFirstState on
    {370, 0x000000}, {371, 0x000000}, {372, 0x000000}, {373, 0xE7C818}, {374, 0x0000FF},
    {375, 0x00FF00}, {376, 0xC0C0C0}, {377, 0xC0C0C0}, {378, 0xFF0000}, {379, 0xFF0000},
    {380, 0x000000}, {381, 0x000000}, {382, 0x000000}};

// State 254 is place 4 and gives text 374. State 263 is place 13, just past the 13 rows, and gets
// the unknown text in black, as does a state below 250.
StateRow RowOf(int state) {
    const int place = state - kFirstState;
    return place >= 0 && place < static_cast<int>(std::size(kStates)) ? kStates[place] : StateRow{kTextUnknown, 0};
}

// The texts stand for consecutive codes: with first 300, code 302 takes the third one. A code
// outside the list gives "-", which PrinterJobCells takes to mean that there is no reason to show.
std::string TextFrom(int code, int first, std::initializer_list<int> texts) {
    const int place = code - first;
    return place >= 0 && place < static_cast<int>(texts.size()) ? LoadResString(texts.begin()[place]) : "-";
}

bool IsEmpty(const _tagMediaInfo& roll) { return SameNoCase(roll.state, "Empty") || SameNoCase(roll.state, "None"); }

// One type of printer states its number of rolls itself; for others each media entry counts as a
// roll.
int RollCount(const CDeviceInfo& device, const std::vector<_tagMediaInfo>& media) {
    return device.PrinterType == kPrinterRoz ? device.Rolls : static_cast<int>(media.size());
}

}  // namespace

uint32_t GetJobStateColor(int state) { return RowOf(state).color; }
std::string GetJobStateText(int state) { return LoadResString(RowOf(state).text); }

std::string GetJobHoldStateText(int holdState, const std::string& stateText) {
    if (holdState == kInterrupted && !stateText.empty()) return stateText;
    return TextFrom(holdState, 300, {384, 385, 386, 387});
}

std::string GetJobErrorText(int code) {
    return TextFrom(code, 230, {388, 389, 390, 391, 392, 393, 394, kTextUnknown, 395});
}

std::vector<std::string> PrinterJobCells(const _tagJobInfo& job) {
    const std::string reason = GetJobErrorText(job.reason);
    return {std::to_string(job.jobNumber),
            job.jobName,
            job.sender,
            job.jobType == kPrintJob ? "Print" : "Request",
            std::to_string(job.sets),
            std::to_string(job.sheets),
            GetJobStateText(job.jobState),
            GetJobHoldStateText(job.scheduleState, job.text4),
            reason == "-" ? job.text4 : reason};
}

std::vector<RollLine> RollLines(const CDeviceInfo& device, const std::vector<_tagMediaInfo>& media) {
    std::vector<RollLine> lines;
    // Both limits are needed, as the device's own count can be smaller or larger than the media
    // list.
    for (size_t i = 0; i < media.size() && static_cast<int>(i) < RollCount(device, media); ++i) {
        const _tagMediaInfo& roll = media[i];
        // The line is added before the test below, so that a skipped roll keeps its place and line
        // i still belongs to media[i].
        lines.emplace_back();
        if (roll.mediaKind.empty() || SameNoCase(roll.feedKind, "Manual")) continue;
        lines.back().text = roll.mediaKind + " " + roll.size;
        // A remainder of -1 is left out. Kind "Bond", size "A0" and 40 remaining give "Bond
        // A0-40%".
        if (roll.remaining != -1) lines.back().text += "-" + std::to_string(roll.remaining) + "%";
        lines.back().empty = IsEmpty(roll);
    }
    return lines;
}

std::string InkText(const std::vector<InkInfo>& inks) {
    std::string text;
    for (const InkInfo& ink : inks)
        text += (text.empty() ? "Ink Info:\n" : "\n") + ink.name + ": " + std::to_string(ink.level) + "%";
    return text;
}

Status WritePrinterInfo(const std::string& file, const CDeviceInfo& device, const std::vector<_tagMediaInfo>& media) {
    // Held until the method returns, so it spans reading, changing and saving.
    const FileLock lock(file, 1000);
    const auto old = ReadWholeFile(file);
    IniText ini = IniText::Parse(old ? old.Value() : "");
    // Taken after parsing, so that a mere difference between the file's layout and that of ToBytes
    // doesn't count as a change.
    const std::string before = ini.ToBytes();
    const auto set = [&](const std::string& key, const std::string& value) { ini.Set("PrinterInfo", key, value); };
    set("Rolls", std::to_string(RollCount(device, media)));
    const std::vector<RollLine> lines = RollLines(device, media);
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].text.empty()) continue;
        // Rolls count from 1 in the file: media[0] becomes ROLL1, ROLL1Status, ROLL1Size and
        // ROLL1Units.
        const std::string key = "ROLL" + std::to_string(i + 1);
        set(key, lines[i].text);
        set(key + "Status", lines[i].empty ? "0" : "1");
        set(key + "Size", Format("%.2f", static_cast<double>(media[i].width)));
        set(key + "Units", std::to_string(media[i].unit));
    }
    // An unchanged file isn't written again. One that could not be read is saved in any case.
    return old && ini.ToBytes() == before ? Status() : SaveWholeFile(file, ini.ToBytes());
}
