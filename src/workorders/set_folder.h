#pragma once

#include <map>
#include <set>
#include <span>
#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

/// Names in one folder, each given once whatever the case of its letters.
class FolderNames {
public:
    /// The name itself or, when it is taken, with "_1", "_2" and so on before its extension.
    std::string Take(const std::string& name);
    /// False when it is taken.
    bool TakeExactly(const std::string& name);

private:
    std::set<std::string> m_taken;
};

/// The folder of one set in a work-order package that is being written: copies the job's files into it and lets the
/// records name the copies, relative to the folder.
class SetFolder {
public:
    /// The job file and its companion will have this name.
    SetFolder(std::string folder, const std::string& jobName);

    /// The file with its pen set, its fold preset and its overlays. Of two files with one name the second goes into the
    /// folder "_1" and so on; the pages of one file share a copy.
    Status CopyJobFile(CJobFileDef& file);
    Status CopyColorSet(_tagJobSettings& settings, const std::string& jobFolder);

private:
    Status CopyDrawing(_tagJobFileInfo& record);
    /// A file that a record names in a field of its own; one that doesn't exist stays as it is.
    Status CopySetting(std::span<char> field, const std::string& path);

    std::string m_folder;
    FolderNames m_names;
    std::map<std::string, std::string> m_shared;    // file of several pages -> sub-folder of its copy
    std::map<std::string, std::string> m_settings;  // pen set and the like -> name of its copy
};

/// Points a file that was read from a package, and its overlays, at the folder of their set: nothing outside of it is
/// printed. False for an empty folder, a file without a record and a path that is too long for it.
bool RebaseJobFile(CJobFileDef& file, const std::string& folder);
