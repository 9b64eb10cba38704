#include <algorithm>

#include "devices/wire_text.h"
#include "dispatch/device_tickets.h"
#include "dispatch/fold_preset.h"
#include "platform/text.h"

namespace {

/// A file's place in the job, as the controller counts it.
enum BlockPosition { kOnlyFile = 0, kFirstFile = 1, kLastFile = 2, kMiddleFile = 3 };

std::string Record(const char* keyword, const std::string& value) {
    return std::string(keyword) + " " + value + ";\r\n";
}
std::string Data(const char* number, const std::string& fields) {
    return Record("APPLDATA", std::string(number) + " \"" + fields + "\"");
}

/// The fields of a record are parted by commas, the records by semicolons.
std::string Name(std::span<const char> field) { return WireText(ReadField(field), ",;"); }

std::string JobFields(const _tagJobSettings& settings, BlockPosition position) {
    const int copies = position == kOnlyFile || position == kFirstFile ? settings.copies : 1;
    const std::string block = position == kMiddleFile ? "" : Format("JB=%d, ", position);
    return Format("CO=%d, LP=1, JI=%s, AI=%s, UI=%s, %sAC=1, CM=1, DU=1", copies, Name(settings.jobName).c_str(),
                  Name(settings.accountShort).c_str(), Name(settings.userNumber).c_str(), block.c_str());
}

std::string MediaFields(const _tagJobSettings& settings, const _tagJobFileInfo& file) {
    const bool automatic = settings.roll == kJobRollAutomatic;
    return Format("ME=%d, AF=%d, BY=%d, RM=%d, RN=%d, RS=%d", file.media, automatic,
                  file.manualFeed != 0 || settings.roll == kJobRollManualFeed, settings.sizePolicy != kJobSizeExact,
                  settings.roll < 1 ? 0 : settings.roll & 0xFF, automatic);
}

/// What the ticket says of folding; lengths in inches.
struct RcfFold {
    int mode, method;
    bool firstOnly, punch, reinforce;
    float length, width, edge;
};

template <class Record>
RcfFold FoldOf(const Record& record) {
    return {record.foldMode,       record.foldMethod,       record.firstFoldOnly != 0, record.punch != 0,
            record.reinforce != 0, record.customFoldLength, record.customFoldWidth,    record.bindingEdge};
}

RcfFold FoldOf(const Fold& preset) {
    const auto inches = [](const std::string& length) { return static_cast<float>(ToNumber(length) / 25.4); };
    const int method = preset.method.find("Ericsson") != std::string::npos ? kJobFoldEricsson
                       : preset.method.find("Afnor") != std::string::npos  ? kJobFoldAfnor
                                                                           : kJobFoldStandard;
    return {preset.custom ? kJobFoldCustom : kJobFoldOn,
            method,
            preset.firstOnly,
            false,
            false,
            inches(preset.length),
            inches(preset.width),
            inches(preset.edge)};
}

RcfFold FoldFor(const _tagJobSettings& settings, const _tagJobFileInfo& file) {
    switch (WhoFolds(settings, file)) {
        case FoldedBy::Site: return FoldOf(file);
        case FoldedBy::PrinterSetting: return {kJobFoldOn, kJobFoldStandard, false, false, false, 0, 0, 0};
        case FoldedBy::Preset: return FoldOf(ReadFoldPreset(ReadField(file.foldPreset)));
        case FoldedBy::Job: break;
    }
    if (Folds(settings)) return FoldOf(settings);
    return Folds(file) ? RcfFold{} : FoldOf(file);
}

std::string FoldFields(const _tagJobSettings& settings, const _tagJobFileInfo& file) {
    const RcfFold fold = FoldFor(settings, file);
    int method = fold.method;
    if (fold.mode == kJobFoldOn || fold.mode == kJobFoldCustom) {
        if (fold.firstOnly) method = 3;
        else if (fold.punch) method = 2;
        else if (fold.reinforce) method = 4;
    }
    return Format("FO=%d, ME=%d, LE=%.2f, WI=%.2f, BE=%.2f, FR=0", method, fold.mode, fold.length, fold.width,
                  std::max(fold.edge, 0.0f));
}

std::string CutFields(const _tagJobFileInfo& file) {
    const bool custom = file.cutting == kJobCutCustom;
    return Format("DE=0, CI=%d, CL=%.2f, OU=0, BN=0, JO=0", file.cutting == kJobCutStandard ? 1 : custom ? 2 : 0,
                  custom ? file.cutLength : 0.0f);
}

std::string FileTicket(const _tagJobSettings& settings, const _tagJobFileInfo& file, BlockPosition position) {
    std::string text =
        Record("BEGMF", "\"RCF\"") + Record("MFVERSION", "1") +
        Record("MFDESC", "\"Oce RCF, Version=2.0, Type=Header, Unit=Inches\"") +
        Data("02", JobFields(settings, position)) +
        Data("03", "XS=1.0, YS=1.0, RO=0, MI=0, AS=0, ES=0, SU=0.00, SD=0.00, SL=0.00, SR=0.00, AR=0, LC=0") +
        Data("21", MediaFields(settings, file)) + Data("22", FoldFields(settings, file)) + Data("23", CutFields(file));
    if (std::max({file.stripLeading, file.stripTrailing, file.addLeading, file.addTrailing}) > 0)
        text += Data("24", Format("LA=%.2f, LR=%.2f, TA=%.2f, TR=%.2f", file.stripLeading, file.stripTrailing,
                                  file.addLeading, file.addTrailing));
    return text + Data("59", "LG=6") + Record("ENDMF", "");
}

}  // namespace

bool CRcfJobTicket::WriteTicket(_tagJobSettings& settings, const JobFileList& files, const JobTicketContext&,
                                std::vector<std::string>& output) {
    const auto count =
        files.size() - static_cast<size_t>(std::ranges::count_if(files, [](const auto& file) { return !file; }));
    size_t number = 0;
    for (const auto& file : files) {
        if (!file) continue;
        ++number;
        const BlockPosition position = count == 1        ? kOnlyFile
                                       : number == 1     ? kFirstFile
                                       : number == count ? kLastFile
                                                         : kMiddleFile;
        output.push_back(FileTicket(settings, *file->record, position));
    }
    return true;
}
