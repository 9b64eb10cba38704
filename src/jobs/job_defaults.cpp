#include "jobs/job_defaults.h"

#include <cstring>
#include <tuple>

#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

/// The part of the job's settings that the defaults refresh.
template <class Settings>
auto RefreshedFields(Settings& s) {
    return std::tie(s.rotation, s.placement, s.media, s.cutting, s.mirror, s.bindingLength, s.customFoldWidth,
                    s.bindingEdge);
}

void ApplyToFile(const _tagDefaultJobSettings& defaults, _tagJobFileInfo& file) {
    const _tagJobSettings& job = defaults.settings;
    file.rotation = job.rotation;
    file.mirror = job.mirror;
    file.media = job.media;
    file.cutting = job.cutting;
    file.mediaFallback = job.sizePolicy;
    file.placement = job.placement;
    file.customFoldWidth = job.customFoldWidth;
    file.customFoldLength = job.customFoldLength > 0 ? job.customFoldLength : job.bindingLength;
    file.bindingEdge = job.bindingEdge;

    const _tagJobFileInfo& other = defaults.file;
    file.cutLength = other.cutLength > 0 ? other.cutLength : job.bindingLength;  // older files have it there
    file.shiftX = other.shiftX;
    file.shiftY = other.shiftY;
    file.stripLeading = other.stripLeading;
    file.stripTrailing = other.stripTrailing;
    file.addLeading = other.addLeading;
    file.addTrailing = other.addTrailing;
    // A file that says "Off" would stay flat in a job that is to be folded.
    file.foldMode = other.foldMode == kJobFoldOff ? int16_t{kJobFoldNotSet} : other.foldMode;
    file.foldMethod = other.foldMethod;
    file.firstFoldOnly = other.firstFoldOnly;
    file.punch = other.punch;
    file.reinforce = other.reinforce;
    file.zoomAdjustment = other.zoomAdjustment;
}

}  // namespace

CJobDef CreateJobRecords() {
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.settings = std::make_unique<_tagJobSettings>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    WriteField(job.settings->userName, GetCurrentUserName());
    return job;
}

std::string DefaultJobSettingsPath() { return FindPathNoCase(SiteFolder() + "DravikDefaults.dvs"); }

std::optional<_tagDefaultJobSettings> LoadDefaultJobSettings(const std::string& path) {
    constexpr size_t kSize = sizeof(_tagDefaultJobSettings);
    const auto stored = ReadWholeFile(path, 1 << 20);
    if (!stored) return std::nullopt;
    std::string bytes = stored.Value();
    // A file of exactly the block's size was copied from memory as it is.
    if (bytes.size() != kSize)
        for (size_t at = bytes.find("\r\n"); at != bytes.npos; at = bytes.find("\r\n", at + 1)) bytes.erase(at, 1);
    if (bytes.size() < kSize) return std::nullopt;
    _tagDefaultJobSettings defaults;
    std::memcpy(static_cast<void*>(&defaults), bytes.data(), kSize);
    CloseTexts(defaults.settings);
    CloseTexts(defaults.file);
    CloseTexts(defaults.address);
    return defaults;
}

Status SaveDefaultJobSettings(const std::string& path, const _tagDefaultJobSettings& defaults) {
    const std::string_view block(reinterpret_cast<const char*>(&defaults), sizeof defaults);
    std::string stored;
    stored.reserve(block.size() + 64);
    for (const char c : block) {
        if (c == '\n') stored += '\r';
        stored += c;
    }
    return SaveWholeFile(path, stored);
}

void JobDefaults::Apply(_tagJobFileInfo& file, _tagJobSettings& settings, _tagAddressInfo& address) {
    if (const auto defaults = LoadDefaultJobSettings(DefaultJobSettingsPath()))
        Apply(*defaults, file, settings, address);
}

void JobDefaults::Apply(const _tagDefaultJobSettings& defaults, _tagJobFileInfo& file, _tagJobSettings& settings,
                        _tagAddressInfo& address) {
    ApplyToFile(defaults, file);
    if (RefreshedFields(settings) == RefreshedFields(m_settings)) {
        RefreshedFields(settings) = RefreshedFields(defaults.settings);
        RefreshedFields(m_settings) = RefreshedFields(defaults.settings);
    }
    if (address == m_address) address = m_address = defaults.address;
}
