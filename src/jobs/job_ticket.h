#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "jobs/job_paths.h"
#include "platform/files.h"
#include "records/companion_records.h"
#include "records/job_tree.h"

// Job ticket files (".pjt", ".pjs"): the four records of the job, then its files, each followed by its overlays.

/// Overlays of overlays of …: deeper files are refused.
inline constexpr int kMaxOverlayDepth = 256;

/// Writes a job ticket beside its path and puts it there when it is complete; until then, and after any failure, the
/// old file stays. Either WriteJob, or WriteJobInfo, WriteFile for each top-level file, and Close. All return true on
/// success; LastError tells why not.
class CJobTicketArchiveSave {
public:
    explicit CJobTicketArchiveSave(const std::string& path) : m_path(path) {}
    /// Closes the file when it has as many top-level files as its header says; else drops it.
    virtual ~CJobTicketArchiveSave();

    /// Sets the companion name, the record sizes and the settings' version in the caller's records.
    bool WriteJobInfo(_tagJobArchiveHeader& header, const _tagJobAppInfo& appInfo, const _tagAddressInfo& address,
                      _tagJobSettings& settings);
    bool WriteFile(const CJobFileDef& file);
    bool WriteJob(CJobDef& job);
    /// Puts the file in its place. The stored number of files is that of the files written.
    bool Close();

    const std::string& LastError() const { return m_error; }
    const std::string& CompanionPath() const { return m_companionPath; }

private:
    bool Fail(const std::string& text);
    bool WriteNode(const CJobFileDef& node, int depth);
    bool Commit();

    std::string m_path, m_error, m_companionPath;
    std::unique_ptr<ReplacingFile> m_file;
    _tagJobArchiveHeader m_header;
    int m_filesWritten = 0;
    bool m_committed = false, m_failed = false;
};

/// Reads a job ticket, whole or one top-level file at a time. The file is read once, in the constructor; later changes
/// of it don't matter. A read that fails returns false and leaves the caller's objects as they were.
///
/// Paths come back native and absolute: what is relative counts from the ticket's folder, or from the one where it was
/// saved when it was moved alone. With the existence check, files whose folder was left behind but which lie beside the
/// ticket get the ticket's folder.
class CJobTicketArchiveRead {
public:
    /// A flag of 0 means with the existence check. A ticket of version 1.0 is converted first, when the operator
    /// agrees.
    CJobTicketArchiveRead(const std::string& path, int skipExistenceCheck);
    virtual ~CJobTicketArchiveRead() = default;

    bool IsHeaderValid() const { return m_headerValid; }
    const std::string& LastError() const { return m_error; }
    /// Another path than the given one after a conversion into a copy.
    const std::string& Path() const { return m_path; }
    /// Where the ticket was saved, when it was moved or copied since then; else empty.
    std::string FindOldFolder() const;
    /// Empty when the ticket names none.
    std::string CompanionPath() const;
    /// Before anything is read: drawings of other jobs lie beside it. Where it was saved counts when all of its files
    /// are there and only some here.
    void LiesAmongOthers() { m_isAmongOthers = true; }

    bool ReadHeader(std::unique_ptr<_tagJobArchiveHeader>& header);
    bool ReadAppInfo(std::unique_ptr<_tagJobAppInfo>& appInfo);
    bool ReadAddressInfo(std::unique_ptr<_tagAddressInfo>& address);
    /// With the whole path of the colour-set file; ReadJob leaves it as stored.
    bool ReadJobSettings(std::unique_ptr<_tagJobSettings>& settings);
    /// True with a null node for an index that the job doesn't have.
    bool ReadFileAt(std::unique_ptr<CJobFileDef>& file, int index);
    bool ReadJob(CJobDef& job);

private:
    bool Fail(const std::string& text);
    bool LoadFile();
    bool ConvertOlderVersion();
    void BuildIndex();
    bool SkipNode(uint64_t& record, int depth) const;
    std::unique_ptr<CJobFileDef> ReadNode(uint64_t& record, int depth);
    std::string FindJobFolder() const;
    JobFileFinder& Finder();
    std::string StoredFolder() const;
    bool FindFile(std::string& folder, std::string& name);
    std::pair<std::string, std::string> PlaceOf(uint64_t record) const;
    uint64_t FirstFileAt() const;
    template <class Record>
    std::unique_ptr<Record> ReadRecord(std::unique_ptr<Record> record, uint64_t at, size_t size);

    bool m_checkExistence;
    std::string m_path, m_error;
    std::string m_bytes;
    bool m_headerValid = false;
    _tagJobArchiveHeader m_header;
    uint64_t m_recordCount = 0;           // whole file records that the file holds
    std::vector<uint64_t> m_firstRecord;  // of each top-level file
    bool m_isAmongOthers = false;
    std::unique_ptr<JobFileFinder> m_finder;  // from the first file that is looked for
    uint64_t m_expected = 0;                  // records that the finder was told of
};

/// Changes what a ticket says of its whole job. Its files and their stored paths stay byte for byte, so that the job's
/// folder can still be moved. A ticket of version 1.0 is refused.
/// Some shares let a file only be replaced, and for a moment there is none: who waits for that writes the next job, and
/// it is lost. Without mayReplace the ticket stays as it is there.
Status ChangeJobSettings(const std::string& path, const std::function<void(_tagJobSettings&)>& change,
                         bool mayReplace = true);

/// How a ticket begins; its files are not read.
struct TicketStart {
    _tagJobSettings settings;
    std::string savedIn;  // folder that the job window saved it into; empty when another program wrote it
};
Result<TicketStart> ReadTicketStart(const std::string& path);
/// The ticket's bytes as if nobody had printed it yet: the same whatever became of the job.
Result<std::string> ReadUnprintedTicket(const std::string& path);

/// The companion file of a job (".pje"): attachments and recipients.
class CJobExtensionFile {
public:
    /// Mode 0 for writing, any other for reading.
    CJobExtensionFile(const std::string& path, int mode) : m_path(path), m_reading(mode != 0) {}

    /// Sets the counts and sizes in the caller's header.
    bool Write(_tagPjeHeader& header, const AttachmentList& attachments, const DistributionList& distributions);
    /// A read that fails leaves all three as they were.
    bool Read(_tagPjeHeader& header, AttachmentList& attachments, DistributionList& distributions);

private:
    std::string m_path;
    bool m_reading;
};
