#pragma once

#include <optional>
#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

/// The records of a new, empty job, with the user who is logged on.
CJobDef CreateJobRecords();

/// "DravikDefaults.dvs" of the site.
std::string DefaultJobSettingsPath();
/// The block as a text-mode stream stores it: each line feed as carriage return and line feed. Nothing for a file that
/// is missing or too short.
std::optional<_tagDefaultJobSettings> LoadDefaultJobSettings(const std::string& path);
Status SaveDefaultJobSettings(const std::string& path, const _tagDefaultJobSettings& defaults);

/// Gives the site's defaults to the files that are added to one job, and to the job itself as long as nobody changed
/// there what was given before.
class JobDefaults {
public:
    /// Nothing changes when the defaults file can't be read. It is read afresh each time.
    void Apply(_tagJobFileInfo& file, _tagJobSettings& settings, _tagAddressInfo& address);
    void Apply(const _tagDefaultJobSettings& defaults, _tagJobFileInfo& file, _tagJobSettings& settings,
               _tagAddressInfo& address);

private:
    /// What the job got last; at first, what a new job has.
    _tagJobSettings m_settings;
    _tagAddressInfo m_address;
};
