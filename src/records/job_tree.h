#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "records/job_records.h"

struct CJobFileDef;
using JobFileList = std::vector<std::unique_ptr<CJobFileDef>>;

/// One file of a job with its overlays. Copies are deep.
struct CJobFileDef {
    CJobFileDef() = default;
    CJobFileDef(const CJobFileDef& other);
    CJobFileDef& operator=(const CJobFileDef& other);
    CJobFileDef(CJobFileDef&&) = default;
    CJobFileDef& operator=(CJobFileDef&&) = default;

    std::unique_ptr<_tagJobFileInfo> record;
    JobFileList overlays;
    /// Names the editor's row across copies while the program runs; 0 = none. Not stored.
    uint64_t runtimeId = 0;
};

/// A whole job: its four records and its top-level files in order. Copies are deep.
struct CJobDef {
    CJobDef() = default;
    CJobDef(const CJobDef& other);
    CJobDef& operator=(const CJobDef& other);
    CJobDef(CJobDef&&) = default;
    CJobDef& operator=(CJobDef&&) = default;

    /// True when a record is missing or there is no file.
    bool IsIncomplete() const;

    std::unique_ptr<_tagJobArchiveHeader> header;
    JobFileList files;
    std::unique_ptr<_tagAddressInfo> address;
    std::unique_ptr<_tagJobSettings> settings;
    std::unique_ptr<_tagJobAppInfo> appInfo;
};

/// The overlays below a node, at all depths.
int CountDescendants(const CJobFileDef& node);
JobFileList CopyFiles(const JobFileList& files);
/// A node with a default record; without one for a version that is not known.
std::unique_ptr<CJobFileDef> CreateJobFileDef(const std::string& version);
