/*
 * Writes a job archive as one block of header, app info, address and settings, followed by a
 * record for each file with its overlays right behind it. WriteJob runs the whole sequence; a
 * caller can also run WriteJobInfo, WriteFile for each file and Close itself, in that order.
 * Output goes through the ReplacingFile in m_file, and Commit finishes it. A failure while that
 * file is open sets m_failed, and Commit then refuses until WriteJobInfo starts over.
 */
#include <cstring>

#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

template <class Record>
std::string_view BytesOf(const Record& record) {
    // The view points into the record itself, so the record must outlive it.
    return {reinterpret_cast<const char*>(&record), sizeof(record)};
}

}  // namespace

CJobTicketArchiveSave::~CJobTicketArchiveSave() {
    // A job abandoned halfway is not committed: the file count promised in the header must have
    // been reached. Call Close to learn the result.
    if (m_file && !m_failed && m_filesWritten == m_header.fileCount) Commit();
}

bool CJobTicketArchiveSave::Fail(const std::string& text) {
    // WriteNode may pass m_error itself as the text; std::string allows that assignment.
    m_error = text;
    m_failed = true;
    return false;
}

bool CJobTicketArchiveSave::WriteJobInfo(_tagJobArchiveHeader& header, const _tagJobAppInfo& appInfo,
                                         const _tagAddressInfo& address, _tagJobSettings& settings) {
    // Resets what an earlier run left, so one object can write several jobs in turn.
    m_file.reset();
    m_filesWritten = 0;
    m_committed = m_failed = false;
    m_error.clear();
    if (m_path.empty()) return Fail("Empty File Path");
    // The last four characters give way to ".pje" and something must remain before them: "a.job"
    // has 5 and becomes "a.pje".
    if (m_path.size() < 5) return Fail("Invalid File Path");
    m_companionPath = m_path.substr(0, m_path.size() - 4) + ".pje";

    const _tagJobArchiveHeader current;
    if (!WriteField(header.companionName, GetPathPart(m_companionPath, PathPart::Name)))
        return Fail("Invalid File Path");
    // The records are written in the current layout, so sizes and versions must say so, whatever
    // the caller's header held.
    header.fileSize = current.fileSize;
    header.settingsSize = current.settingsSize;
    header.appSize = current.appSize;
    header.addressSize = current.addressSize;
    std::memcpy(header.fileVersion, current.fileVersion, sizeof(header.fileVersion));
    std::memcpy(header.settingsVersion, current.settingsVersion, sizeof(header.settingsVersion));
    std::memcpy(header.addressVersion, current.addressVersion, sizeof(header.addressVersion));
    if (!CreateJobAppInfo(ReadField(header.appVersion)))
        std::memcpy(header.appVersion, current.appVersion, sizeof(header.appVersion));
    WriteField(settings.version, "2.0");

    auto file = ReplacingFile::Create(m_path);
    if (!file) return Fail(file.Failure().text);
    m_file = std::move(file.Value());
    // Commit may have to write the header again with another file count.
    m_header = header;
    _tagJobSettings stored = settings;
    if (!StorePathField(stored.colorSet)) return Fail("The path of the colour set is too long for the job file.");
    std::string bytes;
    for (const std::string_view record : {BytesOf(header), BytesOf(appInfo), BytesOf(address), BytesOf(stored)})
        bytes += record;
    const Status written = m_file->Write(bytes);
    return written ? true : Fail(written.Failure().text);
}

bool CJobTicketArchiveSave::WriteNode(const CJobFileDef& node, int depth) {
    if (!node.record) return Fail("Invalid JobFileDef Object");
    _tagJobFileInfo stored = *node.record;
    // The length of the list counts, not the number in the record. File A with overlays B and C,
    // where B has overlay D, is written as A(2), B(1), D(0), C(0).
    stored.overlayCount = static_cast<int32_t>(node.overlays.size());
    for (const std::span<char> field : {std::span<char>(stored.folder), std::span<char>(stored.sourceFolder),
                                        std::span<char>(stored.penSet), std::span<char>(stored.foldPreset)})
        if (!StorePathField(field)) return Fail(ReadField(stored.name) + ": a path is too long for the job file.");
    if (const Status written = m_file->Write(BytesOf(stored)); !written) return Fail(written.Failure().text);
    // Deeper levels hand m_error up unchanged, so the heading is added once, at depth 0.
    for (const auto& overlay : node.overlays)
        if (!overlay || depth >= kMaxOverlayDepth || !WriteNode(*overlay, depth + 1))
            return Fail(depth > 0 ? m_error : "Failed to write overlay Information (" + m_error + ")");
    return true;
}

bool CJobTicketArchiveSave::WriteFile(const CJobFileDef& file) {
    if (!m_file) {
        m_error = "AppInfo and MetaData has not Written";
        return false;
    }
    // The header keeps the count as int16_t. Overlays are not counted here.
    if (m_filesWritten == INT16_MAX) return Fail("A job holds at most 32767 files.");
    if (m_failed || !WriteNode(file, 0)) return false;
    ++m_filesWritten;
    return true;
}

bool CJobTicketArchiveSave::WriteJob(CJobDef& job) {
    if (!job.header || !job.appInfo || !job.address || !job.settings) return Fail("The job is not complete.");
    if (!WriteJobInfo(*job.header, *job.appInfo, *job.address, *job.settings)) return false;
    for (const auto& file : job.files)
        if (!file || !WriteFile(*file)) {
            // Without m_file, neither Close nor the destructor can commit the half-written job.
            m_file.reset();
            return Fail("Failed to Write JobFiled Info (" + m_error + ")");
        }
    return Commit();
}

bool CJobTicketArchiveSave::Commit() {
    // Moving the file out empties m_file, so a job can't be committed twice.
    const auto file = std::move(m_file);
    if (m_failed) return false;
    // If the header said 5 and 3 files were written, the header at offset 0 is replaced by one
    // that says 3.
    if (m_header.fileCount != m_filesWritten) {
        m_header.fileCount = static_cast<int16_t>(m_filesWritten);
        const auto bytes = BytesOf(m_header);
        const Status patched = file->WriteAt(0, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        if (!patched) return Fail(patched.Failure().text);
    }
    if (const Status done = file->Commit(); !done) return Fail(done.Failure().text);
    m_committed = true;
    return true;
}

bool CJobTicketArchiveSave::Close() {
    if (m_file) {
        const bool done = Commit();
        // The result is returned right here; a second Close must not report this job again.
        m_committed = false;
        return done;
    }
    if (m_committed) {  // by WriteJob
        m_committed = false;
        return true;
    }
    if (m_error.empty()) m_error = "File Not Opened";
    return false;
}
