#pragma once

#include <map>
#include <span>
#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

// Paths inside job files: relative ones count from the folder of the job file.

/// The folder of a file without closing separator (but "/" itself); the current folder for a bare name.
std::string FolderOfFile(const std::string& path);

/// A path that doesn't fit whole leaves the field as it was: a cut one could name another file.
Status WritePathField(std::span<char> field, const std::string& path);
/// A stored path field becomes native and, when relative, starts in the job's folder. A path that would not fit its
/// field whole stays as it was stored, and is then a missing file.
void ResolvePathField(std::span<char> field, const std::string& jobFolder);
/// The other way, for writing; fails when the stored form does not fit.
Status StorePathField(std::span<char> field);

/// What lies beside or below the job file is named by its place there, so that all can move together.
void MakeRelative(CJobFileDef& file, const std::string& jobFolder);

/// The same place as seen from the folder to which the old one was moved or copied.
std::string PlaceAfterMove(const std::string& path, const std::string& oldFolder, const std::string& newFolder);

/// Drawings, pen sets and fold presets elsewhere that the files name though another of that name has come along from
/// the old folder, each with that one's path: either may be meant.
std::map<std::string, std::string> FindCopies(const JobFileList& files, const std::string& oldFolder,
                                              const std::string& newFolder);
void UseCopies(const JobFileList& files, const std::map<std::string, std::string>& copies);
/// Drawings that came along are no longer known by their old place: stamps and reports name it.
void MoveSources(const JobFileList& files, const std::string& oldFolder, const std::string& newFolder);

/// A pen set or fold preset may be a word instead: "None" or "Automatic".
bool IsNoFile(const std::string& setting);

/// The file with the colour settings of the job in this file; the path is empty for a new job.
std::string ColorSetOfJob(const _tagJobSettings& settings, const std::string& jobPath);

/// Finds the files of one job; remembers the folders that it had to search.
class JobFileFinder {
public:
    explicit JobFileFinder(std::string jobFolder) : m_jobFolder(std::move(jobFolder)) {}
    const std::string& JobFolder() const { return m_jobFolder; }
    /// To be told of every file before the first is looked for: two of one name from different folders stay two.
    void Expect(const std::string& folder, const std::string& name);
    /// Looks for the file in its folder, without regard to case when the exact name is missing. One that was left
    /// behind may lie beside the job. Folder and name change to where it is; false when it is in neither.
    bool Find(std::string& folder, std::string& name);

private:
    bool FindIn(const std::string& folder, std::string& name);
    std::string m_jobFolder;
    std::map<std::string, std::string> m_expected;                      // folded name -> folded path; empty for several
    std::map<std::string, std::string> m_folders;                       // folder -> as it is really spelled
    std::map<std::string, std::map<std::string, std::string>> m_names;  // folder -> folded name -> name
};

/// A file name from a job as one harmless path component; names that already are one stay as they are.
std::string FileNameFromJob(const std::string& stored);
