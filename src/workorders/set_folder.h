#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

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

/// Whether a work order beside the job file, or in the folder above, has it as a set.
bool LiesInPackage(const std::string& jobPath);

enum class FileUse { Setting, DisabledDrawing, Drawing };  // a setting is a pen set or a fold preset
using OutsideFiles = std::map<std::string, FileUse>;       // by path
/// What files and their overlays name in other places than RebaseJobFile takes it from.
OutsideFiles FindOutsideFiles(const JobFileList& files, const std::string& folder);

/// Copies that the folder of a set gets when the set is changed in its package. They go with this object unless they
/// are kept.
class SetAdditions {
public:
    explicit SetAdditions(std::string folder) : m_folder(std::move(folder)) {}
    ~SetAdditions();
    SetAdditions(const SetAdditions&) = delete;
    SetAdditions& operator=(const SetAdditions&) = delete;

    /// Under free names as SetFolder gives them; an equal file of such a name serves as the copy. Of missing files only
    /// a drawing that is to be printed is a failure.
    Status Copy(const OutsideFiles& files);
    /// Lets the record name the copies.
    void Use(_tagJobFileInfo& record) const;
    void Keep() { m_made.clear(); }
    /// Each file with the path of its copy.
    const std::map<std::string, std::string>& Copies() const { return m_copies; }

private:
    std::string PlaceFor(const std::string& path, FileUse use) const;

    std::string m_folder;
    std::map<std::string, std::string> m_copies;
    std::vector<std::string> m_made;  // files, each after its folder when that is new
};
