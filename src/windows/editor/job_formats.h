#pragma once

#include <string>

#include "platform/result.h"
#include "records/job_tree.h"
#include "windows/editor/job_kinds.h"

struct JobFromFile {
    CJobDef job;            // with all its records
    std::string path;       // where Save writes it; empty for a job that has no file of its own yet
    int kind = kJobKindNone;
    size_t fileHash = 0;    // of the file before it was read
    bool isCopy = false;    // it was saved in another folder than where it lies
};

/// Tells two versions of a job file apart; 0 when it can't be read.
size_t HashJobFile(const std::string& path);

/// How one kind of job file is read and written. Neither changes anything when it fails; a failure without a text was
/// the operator's own cancel.
struct JobFormat {
    int kind;
    Status (*read)(const std::string& path, JobFromFile& read);
    Status (*write)(const std::string& path, CJobDef& job);
    /// Keeps everything that the editor knows of a job.
    bool whole = false;
};

/// Null for kinds that can't be opened. Without write such a job gets a new name when it is saved.
const JobFormat* FindJobFormat(int kind);
inline bool CanSaveKind(int kind) { return FindJobFormat(kind) && FindJobFormat(kind)->write; }
