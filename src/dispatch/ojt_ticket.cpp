#include <algorithm>
#include <array>

#include "devices/wire_text.h"
#include "dispatch/device_tickets.h"
#include "dispatch/fold_preset.h"
#include "platform/ini.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr double kMillimetres = 25.4;  // to the inch
constexpr double kShortestCut = 279, kLongestCut = 15000;  // millimetres

constexpr std::array kMedia{"Paper", "Vellum", "polyester weight 3.5 mil", "Polyester"};
constexpr std::array kZoomAdjustments{"off", "off", "noclip", "tofit"};
constexpr std::array kPlacements{"UpperLeft", "Top",       "UpperRight", "Left",      "Center",
                                 "Right",     "LowerLeft", "Bottom",     "LowerRight"};

/// The first text for codes that have none.
template <size_t Count>
const char* TextOf(const std::array<const char*, Count>& texts, int code) {
    return texts[code >= 0 && static_cast<size_t>(code) < Count ? static_cast<size_t>(code) : 0];
}

const char* ColorMediaText(int media) {
    switch (media) {
        case 101: return "paper colorbondcoated weight 24 lbs";
        case 102: return "paper premiumgrade weight 90 gm2";
        case 103:
        case 104: return "paper photogloss weight 175 gm2";
        case 105:
        case 106: return "film doublematt weight 95 mu";
        case 107: return "vellum color weight 20 lbs";
        default: return "paper standard weight 90 gm2";
    }
}

std::string OnOff(bool on) { return on ? "On" : "Off"; }
std::string Quoted(std::span<const char> field) { return "\"" + WireText(ReadField(field)) + "\""; }
std::string Millimetres(double inches) { return Format("%.2f", inches * kMillimetres); }

std::string FoldText(const Fold& fold) {
    std::string text = "method " + fold.method + " ";
    if (!fold.firstOnly) text += "edge " + fold.edge + " ";
    if (fold.custom) text += "size " + fold.width + " " + (fold.firstOnly ? "" : fold.length + " ");
    return text + "orientation " + (fold.portrait ? "portrait " : "auto ") + "type " +
           (fold.firstOnly ? "first " : "second ");
}

/// As a job or one of its files says.
template <class Record>
std::string FoldOf(const Record& record, bool portrait) {
    if (!Folds(record)) return "off";
    Fold fold{.edge = Millimetres(record.bindingEdge) + " mm",
              .width = Millimetres(record.customFoldWidth),
              .length = Millimetres(record.customFoldLength) + " mm",
              .firstOnly = record.firstFoldOnly != 0,
              .custom = record.foldMode == kJobFoldCustom,
              .portrait = portrait};
    if (fold.firstOnly) fold.width += " mm";
    if (record.foldMethod == kJobFoldEricsson) fold.method = "ericsson";
    if (record.foldMethod == kJobFoldAfnor) fold.method = "afnor";
    return FoldText(fold);
}

/// The text of a ticket, line by line.
class Ticket {
public:
    void Line(const std::string& text) { m_text += text + "\r\n"; }
    void Add(const char* keyword, const std::string& value) { Line(std::string("%!") + keyword + " " + value); }
    void Add(const char* keyword, size_t value) { Add(keyword, std::to_string(value)); }
    const std::string& Text() const { return m_text; }

private:
    std::string m_text;
};

/// Only the job can say it, and only of what is folded: it does for the site when that finishes all files so.
std::string Finish(const _tagJobSettings& settings, const JobFileList& files, int32_t _tagJobSettings::*ofJob,
                   int32_t _tagJobFileInfo::*ofSite) {
    if (settings.foldMode != kJobFoldNotSet) return OnOff(Folds(settings) && settings.*ofJob != 0);
    return OnOff(!files.empty() && std::ranges::all_of(files, [&](const auto& file) {
        return file && WhoFolds(settings, *file->record) == FoldedBy::Site && Folds(*file->record) &&
               (*file->record).*ofSite != 0;
    }));
}

void AddJob(Ticket& ticket, const _tagJobSettings& settings, const JobFileList& files, const std::string& source) {
    ticket.Line("*OceJobBegin");
    ticket.Add("BeginTicket", "2.0");
    ticket.Add("JobName", Quoted(settings.jobName));
    ticket.Add("UserName", Quoted(settings.userName));
    ticket.Add("JobCopies", std::to_string(settings.copies >= 2 && settings.copies <= 999 ? settings.copies : 1));
    ticket.Add("JobCollate", OnOff(settings.collate != 0));
    ticket.Add("AccountId", Quoted(settings.accountShort));
    ticket.Add("UserId", Quoted(settings.userNumber));
    ticket.Add("MediaSource", source);
    ticket.Add("Fold", FoldOf(settings, settings.portraitFold == 1));
    ticket.Add("Punch", Finish(settings, files, &_tagJobSettings::punch, &_tagJobFileInfo::punch));
    ticket.Add("Reinforce", Finish(settings, files, &_tagJobSettings::reinforce, &_tagJobFileInfo::reinforce));
    if (settings.rotation == kJobRotateAutomatic) {
        ticket.Add("AdjustRotate", "auto");
    } else if (settings.adjustments != 0) {
        ticket.Add("AdjustRotate", std::to_string(settings.rotation));
    }
}

void AddFileFold(Ticket& ticket, const _tagJobSettings& settings, const _tagJobFileInfo& file) {
    switch (WhoFolds(settings, file)) {
        case FoldedBy::Site: return ticket.Add("Fold", FoldOf(file, settings.portraitFold == 1));
        case FoldedBy::PrinterSetting: return ticket.Add("Fold", "on");
        case FoldedBy::Preset: return ticket.Add("Fold", FoldText(ReadFoldPreset(ReadField(file.foldPreset))));
        case FoldedBy::Job:
            if (file.foldPreset[0] == '\0') ticket.Line("");
    }
}

void AddColor(Ticket& ticket, const std::string& colorSet, const _tagJobFileInfo& file) {
    const int quality = ToInt(ReadIniString(colorSet, ReadField(file.fileId), "Quality", "1"));
    ticket.Add("ColorMode", "color");
    ticket.Add("Quality", quality == 2 || quality == 5   ? "normal"
                          : quality == 3 || quality == 6 ? "enhanced"
                                                         : "draft");
}

void AddOutput(Ticket& ticket, size_t number, const _tagJobSettings& settings, const _tagJobFileInfo& file,
               const std::string& source, const std::string& colorSet) {
    ticket.Add("BeginOutput", number);
    ticket.Add("IncludeBlock", number);
    if (file.copies > 1) ticket.Add("Copies", std::to_string(file.copies));
    ticket.Add("MediaSource", source);
    ticket.Add("MediaType",
               file.colorMode == kJobColorColor ? ColorMediaText(settings.mediaId) : TextOf(kMedia, file.media));
    if (file.addLeading > 0 || file.addTrailing > 0)
        ticket.Add("AddStrip", Format("leading %6.2f mm trailing %6.2f mm", file.addLeading * kMillimetres,
                                      file.addTrailing * kMillimetres));
    if (file.stripLeading > 0 || file.stripTrailing > 0)
        ticket.Add("RemoveStrip", "leading " + Millimetres(file.stripLeading) + " mm trailing " +
                                      Millimetres(file.stripTrailing) + " mm");
    const int policy = settings.sizePolicy != kJobSizeNotSet ? settings.sizePolicy : file.mediaFallback;
    const bool exact = settings.roll > 0 || policy == kJobSizeExact;
    ticket.Add("MediaFeed", exact ? "exact" : policy == kJobSizeAny ? "size any" : "size larger");
    ticket.Add("AdjustZoom", TextOf(kZoomAdjustments, file.zoomAdjustment));
    const float zoom = GetZoomPercent(file.zoom, file.zoomFraction);
    if (settings.adjustments != 0 && zoom != 100) ticket.Add("Zoom", Format("%.2f %.2f", zoom, zoom));
    if (file.placement >= 0 && file.placement <= 8) ticket.Add("AdjustShift", TextOf(kPlacements, file.placement));
    ticket.Add("CutMethod", file.cutting == kJobCutCustom ? Format("%6.2f mm", std::clamp(file.cutLength * kMillimetres,
                                                                                          kShortestCut, kLongestCut))
                            : file.cutting == kJobCutStandard ? "standard"
                                                              : "synchro");
    if (settings.colorMode == kJobColorColor) AddColor(ticket, colorSet, file);
    if (settings.rotation == kJobRotateAutomatic) {
        ticket.Add("AdjustRotate", "auto");
    } else if (settings.rotation == kJobRotateProductive) {
        ticket.Add("AdjustRotate", "productive");
    } else if (settings.adjustments != 0) {
        ticket.Add("AdjustRotate", std::to_string(file.rotation));
    }
    AddFileFold(ticket, settings, file);
    if (settings.stacker == 1) ticket.Add("MediaDeposit", "stacker 2");
    ticket.Line("%!EndOutput");
}

}  // namespace

bool COjtJobTicket::WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext& context,
                                std::vector<std::string>& output) {
    const std::string source = settings.roll == kJobRollManualFeed ? "manual"
                               : settings.roll > 0                 ? "roll " + std::to_string(settings.roll)
                                                                   : "auto";
    const std::string colorSet = GetColorSetPath(&settings, &context.folder);
    Ticket ticket;
    AddJob(ticket, settings, files, source);
    for (size_t i = 0; i < files.size(); ++i) {
        if (!files[i]) continue;
        ticket.Add("BeginBlock", i + 1);
        ticket.Add("InputSegment", i + 1);
        ticket.Add("InputEmulation", "AUTO");
        ticket.Add("EndBlock", "");
    }
    for (size_t i = 0; i < files.size(); ++i)
        if (files[i]) AddOutput(ticket, i + 1, settings, *files[i]->record, source, colorSet);
    ticket.Line("");
    ticket.Line("%!EndTicket");
    output.push_back(ticket.Text());
    return true;
}
