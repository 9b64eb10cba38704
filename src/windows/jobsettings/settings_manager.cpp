/*
 * Lets the operator edit default job settings on a copy: the records become JobOptions, the sheet
 * edits these, and only after it is confirmed are they written back into the records or the file.
 */
#include "windows/jobsettings/settings_manager.h"

#include "core/operator.h"
#include "core/shared_file.h"
#include "core/strings.h"
#include "jobs/job_defaults.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/preferences_sheet.h"

namespace {
constexpr int kTextSelectChild = 537, kTextSaveFailed = 538;
}

std::unique_ptr<CPrefernecesSheet> CDVSettingsManager::MakeSheet(JobOptions& options) const {
    auto sheet = std::make_unique<CPrefernecesSheet>(m_title, m_owner);
    sheet->SetEmptyPageText(ResText(kTextSelectChild));
    AddJobPages(*sheet, m_pages, options, m_metric);
    return sheet;
}

bool CDVSettingsManager::Edit(JobOptions& options) const {
    // Without a single job page there is nothing to confirm, which counts as cancelled.
    return (m_pages & kAllJobPages) != 0 && MakeSheet(options)->exec() == QDialog::Accepted;
}

bool CDVSettingsManager::EditDefaultSettings(const std::string& path) {
    SharedFile file;
    // Ahead of the loading, so that a change made between the two can still be noticed by
    // MayReplace.
    file.Remember(path);
    const auto stored = LoadDefaultJobSettings(path);
    JobOptions options = stored ? JobOptions::FromRecords(*stored) : JobOptions();
    do {
        if (!Edit(options)) return false;
    } while (!file.MayReplace(path));
    // Begins with what was loaded, so that whatever ToRecords doesn't set is kept.
    _tagDefaultJobSettings settings = stored ? *stored : _tagDefaultJobSettings();
    options.ToRecords(settings);
    const Status saved = SaveDefaultJobSettings(path, settings);
    if (!saved) AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextSaveFailed) + "\n" + saved.Failure().text);
    return bool{saved};
}

bool CDVSettingsManager::EditSettings(_tagDefaultJobSettings& settings) {
    JobOptions options = JobOptions::FromRecords(settings);
    if (!Edit(options)) return false;
    options.ToRecords(settings);
    return true;
}
