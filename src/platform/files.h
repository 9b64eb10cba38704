#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

/// True for an existing file or folder.
bool FileExists(const std::string& path);
bool IsDirectory(const std::string& path);
/// True for a regular file that can be opened for reading.
bool IsReadableFile(const std::string& path);

/// The whole file; fails above maxBytes.
Result<std::string> ReadWholeFile(const std::string& path, uint64_t maxBytes = uint64_t{1} << 30);
/// Writes beside the target and renames over it; a failure leaves the old file as it was. Rights of the old file and
/// links to it stay; a read-only file is refused.
Status SaveWholeFile(const std::string& path, std::string_view bytes);

/// The finished file, which the disk has already, moves to the target as if it were written there: see SaveWholeFile.
/// It is copied when that lies on another drive.
Status PlaceWholeFile(const std::string& finished, const std::string& target);

/// Lets the group write to a new file or folder when it may write to the folder around it, whatever the umask says.
void ShareWithGroup(int handle, const std::string& path);

/// Takes everybody's rights but those of owner and group, as far as the drive knows rights.
void HideFromOthers(const std::string& path);

/// Appends the bytes, whole or not at all; other programs may append at the same time. A new file gets the header
/// first.
Status AppendToFile(const std::string& path, std::string_view bytes, std::string_view header = {});

/// Renames a file or folder; fails when something has the new name already.
Status RenameNoReplace(const std::string& from, const std::string& to);
/// Renames a file, also over one that somebody reads; false with errno.
bool TakePlace(const std::string& from, const std::string& to);

/// A file that is written beside its target and takes its place in Commit. Dropping the object without Commit removes
/// the beginning and keeps the old file. Positions count from the start of the new file.
class ReplacingFile {
public:
    static Result<std::unique_ptr<ReplacingFile>> Create(const std::string& path);
    /// The file that is there gets longer instead: only what lies behind its end may be written, and dropping the
    /// object cuts that off again.
    static Result<std::unique_ptr<ReplacingFile>> Extend(const std::string& path);
    ~ReplacingFile();
    ReplacingFile(const ReplacingFile&) = delete;
    ReplacingFile& operator=(const ReplacingFile&) = delete;
    /// Every later call fails too once one write failed; Commit then refuses.
    Status Write(std::span<const uint8_t> bytes);
    Status Write(std::string_view bytes);
    Status WriteAt(uint64_t position, std::span<const uint8_t> bytes);
    uint64_t Size() const;
    /// The file takes its place as it is now and can still grow. Dropping the object then brings this state back.
    Status Publish();
    Status Commit();
    /// Instead of writing: the other file has all the bytes, and goes.
    Status CommitAs(const std::string& finished);

private:
    ReplacingFile() = default;
    struct State;
    std::unique_ptr<State> m_state;
};

/// An advisory lock of a whole file, between threads and processes alike. It lies in a sibling "<name>.lock" so that
/// the file itself can be replaced, and is given back with the object.
class FileLock {
public:
    /// Waits at most the given time; an invalid lock afterwards means that another one holds it.
    FileLock(const std::string& path, int waitMilliseconds);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;
    explicit operator bool() const { return m_handle >= 0; }
    /// Who has it when we don't: "anna on STATION5 (process 4711)"; empty when that can't be told.
    const std::string& Holder() const { return m_holder; }

private:
    int m_handle = -1;
    std::string m_path, m_holder;
};

/// An empty new file with the prefix in the folder, 0600; the caller removes it.
Result<std::string> MakeTempFile(const std::string& folder, const std::string& prefix, const std::string& extension);
/// An empty new folder, 0700.
Result<std::string> MakeTempFolder(const std::string& folder, const std::string& prefix);

/// Deletes the folder with everything in it; links are deleted, never followed. The answer is that of the last file
/// deletion or of the folder's removal.
bool DeleteFolder(const std::string& path);
/// Deletes everything below the folder, and the folder itself unless it is to be kept; always 1.
int DeleteFolderContents(const std::string& path, bool keepFolder);

// Attribute bits as stored masks hold them. A regular file that is not hidden has both archive and normal.
enum FileAttribute : uint32_t { kFileReadOnly = 1, kFileHidden = 2, kFileFolder = 16, kFileArchive = 32,
                              kFileNormal = 128 };
/// 0 for a missing file, and for what is neither file nor folder.
uint32_t GetFileAttributes(const std::string& path);
/// Clears read-only by giving the owner the right to write; always 1.
int ClearFileAttributes(const std::string& path, uint32_t mask);

/// Appends the files of the whole tree whose name fits the pattern ("*.*" fits every name) and the filter
/// (";"-separated patterns, or null), without regard to case, and whose attributes share a bit with the mask. Without a
/// relative prefix full paths are added, else names below the prefix. Only folders whose name fits the pattern too are
/// searched; links to folders are not entered. Each folder's entries come in the order of their names. Always 1.
int FindFiles(const std::string& folder, const std::string& pattern, uint32_t attributeMask,
              std::vector<std::string>& found, const std::string* relativePrefix = nullptr,
              const std::string* nameFilter = nullptr);
/// One pattern or several joined by ";", with "*" and "?", without regard to case.
bool MatchesPattern(const std::string& name, const std::string& patterns);

/// For what tells of customers and their jobs: MadeFolder, closed to logins outside of the site's group.
std::string MadeClosedFolder(const std::string& path);
/// "Logs/" of the site folder, such a one; always 1.
int GetLogsFolder(std::string& folder);

/// Bytes that can still be written there.
uint64_t FreeSpace(const std::string& folder);
