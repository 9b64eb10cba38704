#include "windows/editor/color_copies.h"

#include <algorithm>

#include "core/operator.h"
#include "jobs/job_paths.h"
#include "platform/text.h"
#include "render/writers/color_print_options.h"
#include "windows/editor/setting_requests.h"

namespace {

using Settings = _tagColorPrintSettings;

template <auto... Fields>
void Copy(const Settings& from, Settings& to) {
    ((to.*Fields = from.*Fields), ...);
}

struct ColorGroup {
    char letter;
    void (*copy)(const Settings& from, Settings& to);
};
constexpr ColorGroup kGroups[] = {
    {'A', [](const Settings& from, Settings& to) { to = from; }},
    {'C', Copy<&Settings::adjustments>},
    {'I', Copy<&Settings::inType, &Settings::inputProfile>},
    {'O', Copy<&Settings::outType, &Settings::outputProfile>},
    {'P', Copy<&Settings::preset, &Settings::colorPreset>},
    {'Q', Copy<&Settings::quality, &Settings::printQuality>},
    {'R', Copy<&Settings::intent>},
};

}  // namespace

void CopyColorsToFiles(JobModel& model, JobRowId source, char letter, bool downward) {
    const auto* const group = std::ranges::find(kGroups, letter, &ColorGroup::letter);
    const std::vector<JobRowId> rows = RowsForCopies(model, source, downward);
    if (group == std::end(kGroups) || rows.empty()) return;
    const std::string path = ColorSetOfJob(model.Settings(), model.Path());
    const IniWrite written = ChangeIniText(path, [&](IniText& ini) {
        const Settings from = CColorPrintOptions::Read(ini, ReadField(model.Record(source)->fileId));
        for (const JobRowId row : rows) {
            const std::string section = ReadField(model.Record(row)->fileId);
            Settings to = CColorPrintOptions::Read(ini, section);
            group->copy(from, to);
            CColorPrintOptions::Write(ini, section, to);
        }
    });
    if (written != IniWrite::Done) AskOperator(kBoxOk | kBoxError, path + "\nThe colour settings can't be saved.");
}
