#include <algorithm>
#include <cstring>
#include <set>
#include <span>

#include "core/operator.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/version1_import.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr size_t kOverlayCountAt = offsetof(_tagJobFileInfo, overlayCount);

}  // namespace

CJobTicketArchiveRead::CJobTicketArchiveRead(const std::string& path, int skipExistenceCheck)
    : m_checkExistence(skipExistenceCheck == 0), m_path(path) {
    if (!LoadFile()) return;
    if (SameNoCase(std::string_view(m_bytes).substr(0, 6), "DVTXML") && (!ConvertOlderVersion() || !LoadFile())) return;
    if (m_bytes.size() < sizeof(m_header)) {
        Fail("Failed to read Object from the Job File");
        return;
    }
    std::memcpy(&m_header, m_bytes.data(), sizeof(m_header));
    CloseTexts(m_header);
    if (m_header.fileSize == 0 || m_header.fileSize > sizeof(_tagJobFileInfo) ||
        m_header.settingsSize > sizeof(_tagJobSettings) || m_header.appSize > sizeof(_tagJobAppInfo) ||
        m_header.addressSize > sizeof(_tagAddressInfo)) {
        Fail("Failed to read Object from the Job File");
        return;
    }
    m_headerValid = true;
    BuildIndex();
}

/// Where the ticket was saved; older ones don't tell.
std::string CJobTicketArchiveRead::StoredFolder() const {
    _tagJobAppInfo info;
    if (m_bytes.size() < sizeof(m_header) + m_header.appSize) return {};
    std::memcpy(static_cast<void*>(&info), m_bytes.data() + sizeof(m_header), m_header.appSize);
    CloseTexts(info);
    return ToNativePath(ReadField(info.ticketFolder));
}

/// The ticket's own folder. A ticket that was moved without its files still finds them where it was saved.
std::string CJobTicketArchiveRead::FindJobFolder() const {
    std::string here = FolderOfFile(m_path);
    const std::string saved = StoredFolder();
    if (!IsAbsolutePath(saved) || saved == here) return here;
    std::vector<std::string> files;
    for (uint64_t i = 0; i < m_recordCount; ++i)
        if (const auto [folder, name] = PlaceOf(i); !IsAbsolutePath(folder)) files.push_back(JoinPath({folder, name}));
    const auto isIn = [&files](const std::string& place) {
        return [&place](const std::string& file) { return FileExists(JoinPath({place, file})); };
    };
    // The other folder may be on a share that is slow or away: it is looked at last.
    const bool isLeft = std::ranges::any_of(files, isIn(here))
                            ? m_isAmongOthers && !std::ranges::all_of(files, isIn(here)) &&
                                  std::ranges::all_of(files, isIn(saved))
                            : std::ranges::any_of(files, isIn(saved));
    return isLeft ? saved : here;
}

JobFileFinder& CJobTicketArchiveRead::Finder() {
    if (!m_finder) m_finder = std::make_unique<JobFileFinder>(FindJobFolder());
    return *m_finder;
}

/// An older ticket was copied when none of its files are here and the same job still lies with them.
std::string CJobTicketArchiveRead::FindOldFolder() const {
    if (!m_headerValid) return {};
    const std::string here = FolderOfFile(m_path), stored = StoredFolder();
    if (!stored.empty()) return stored == here ? std::string() : stored;
    const size_t idAt = FirstFileAt() + offsetof(_tagJobFileInfo, fileId);
    if (m_recordCount == 0 || m_header.fileSize < offsetof(_tagJobFileInfo, fileId) + sizeof(_tagJobFileInfo::fileId))
        return {};
    const std::string id = ReadField(std::span<const char>(m_bytes).subspan(idAt, sizeof(_tagJobFileInfo::fileId)));
    std::string found;
    std::set<std::string> known;
    for (uint64_t i = 0; i < m_recordCount && !id.empty(); ++i) {
        std::string folder = PlaceOf(i).first;
        if (!IsAbsolutePath(folder)) return {};
        if (!folder.starts_with("/")) continue;  // a share that this station doesn't know
        folder = FolderOfFile(JoinPath({folder, "."}));
        if (folder == here || folder.starts_with(here + "/")) return {};
        for (; found.empty() && folder != "/" && known.insert(folder).second; folder = FolderOfFile(folder))
            if (const std::string other = JoinPath({folder, GetFilePart(m_path, FilePart::Name)}); FileExists(other))
                if (const auto bytes = ReadWholeFile(other); bytes && bytes.Value().find(id) != std::string::npos)
                    found = folder;
    }
    return found;
}

/// Mostly every file is in its place; the others are only looked at for one that isn't.
bool CJobTicketArchiveRead::FindFile(std::string& folder, std::string& name) {
    const std::string path = JoinPath({folder, name});
    if (FileExists(path)) return true;
    const std::string old = StoredFolder(), here = FolderOfFile(m_path);
    if (!old.empty() && !path.starts_with(here + "/"))
        if (const std::string moved = PlaceAfterMove(path, old, here); FileExists(moved)) {
            folder = FolderOfFile(moved);
            return true;
        }
    for (; m_expected < m_recordCount; ++m_expected) {
        const auto [other, otherName] = PlaceOf(m_expected);
        Finder().Expect(IsAbsolutePath(other) ? other : JoinPath({Finder().JobFolder(), other}), otherName);
    }
    return Finder().Find(folder, name);
}

/// Folder and name of a file as they are stored.
std::pair<std::string, std::string> CJobTicketArchiveRead::PlaceOf(uint64_t record) const {
    const std::span<const char> all(m_bytes.data() + FirstFileAt() + record * m_header.fileSize, m_header.fileSize);
    const auto text = [&all](size_t at, size_t size) {
        return at + size <= all.size() ? ReadField(all.subspan(at, size)) : std::string();
    };
    return {ToNativePath(text(offsetof(_tagJobFileInfo, folder), sizeof(_tagJobFileInfo::folder))),
            FileNameFromJob(text(offsetof(_tagJobFileInfo, name), sizeof(_tagJobFileInfo::name)))};
}

/// Most jobs name a companion and have none, and a missing file is looked for in every folder above it.
std::string CJobTicketArchiveRead::CompanionPath() const {
    const std::string name = ReadField(m_header.companionName);
    return name.empty() ? name : FindPathNoCase(JoinPath({FolderOfFile(m_path), FileNameFromJob(name)}));
}

bool CJobTicketArchiveRead::Fail(const std::string& text) {
    m_error = text;
    return false;
}

bool CJobTicketArchiveRead::LoadFile() {
    auto bytes = ReadWholeFile(m_path);
    if (!bytes) return Fail(bytes.Failure().text);
    m_bytes = std::move(bytes.Value());
    return true;
}

bool CJobTicketArchiveRead::ConvertOlderVersion() {
    const int answer =
        TimedMessageBox(kBoxYesNoCancel | kBoxQuestion | kBoxDefault2,
                        "This is a older version job ticket and needs to be converted to 2.0. \nClick..\n"
                        "'Yes' to convert.\n'No' to create a copy,\n'Cancel' to abort.",
                        "", 30000, kAnswerNo);
    if (answer != kAnswerYes && answer != kAnswerNo) return Fail("The older job ticket was not converted.");
    const Status converted = ConvertOlderJobTicket(m_path, answer == kAnswerYes);
    return converted ? true : Fail(converted.Failure().text);
}

uint64_t CJobTicketArchiveRead::FirstFileAt() const {
    return uint64_t{sizeof(m_header)} + m_header.appSize + m_header.addressSize + m_header.settingsSize;
}

void CJobTicketArchiveRead::BuildIndex() {
    if (m_bytes.size() > FirstFileAt()) m_recordCount = (m_bytes.size() - FirstFileAt()) / m_header.fileSize;
    uint64_t record = 0;
    for (int i = 0; i < m_header.fileCount; ++i) {
        const uint64_t first = record;
        if (!SkipNode(record, 0)) return;  // the job-level records stay readable
        m_firstRecord.push_back(first);
    }
}

/// Moves over a file and its overlays; false when they are not all there.
bool CJobTicketArchiveRead::SkipNode(uint64_t& record, int depth) const {
    if (record >= m_recordCount || depth > kMaxOverlayDepth) return false;
    int32_t overlays = 0;
    if (m_header.fileSize >= kOverlayCountAt + sizeof(overlays))
        std::memcpy(&overlays, m_bytes.data() + FirstFileAt() + record * m_header.fileSize + kOverlayCountAt,
                    sizeof(overlays));
    ++record;
    if (overlays < 0) return false;
    for (int32_t i = 0; i < overlays; ++i)
        if (!SkipNode(record, depth + 1)) return false;
    return true;
}

template <class Record>
std::unique_ptr<Record> CJobTicketArchiveRead::ReadRecord(std::unique_ptr<Record> record, uint64_t at, size_t size) {
    if (!m_headerValid) {
        Fail(m_error.empty() ? "File Is not Opened" : m_error);
        return nullptr;
    }
    if (!record || at > m_bytes.size() || size > m_bytes.size() - at) {
        Fail("Failed to read Object from the Job File");
        return nullptr;
    }
    std::memcpy(static_cast<void*>(record.get()), m_bytes.data() + at, size);
    CloseTexts(*record);
    return record;
}

bool CJobTicketArchiveRead::ReadHeader(std::unique_ptr<_tagJobArchiveHeader>& header) {
    if (!m_headerValid) return false;
    header = std::make_unique<_tagJobArchiveHeader>(m_header);
    return true;
}

bool CJobTicketArchiveRead::ReadAppInfo(std::unique_ptr<_tagJobAppInfo>& appInfo) {
    auto record = ReadRecord(CreateJobAppInfo(ReadField(m_header.appVersion)), sizeof(m_header), m_header.appSize);
    if (!record) return false;
    std::ranges::fill(record->ticketFolder, '\0');
    appInfo = std::move(record);
    return true;
}

bool CJobTicketArchiveRead::ReadAddressInfo(std::unique_ptr<_tagAddressInfo>& address) {
    auto record = ReadRecord(CreateAddressInfo(ReadField(m_header.addressVersion)), sizeof(m_header) + m_header.appSize,
                             m_header.addressSize);
    if (!record) return false;
    address = std::move(record);
    return true;
}

bool CJobTicketArchiveRead::ReadJobSettings(std::unique_ptr<_tagJobSettings>& settings) {
    auto record = ReadRecord(CreateJobSettings(ReadField(m_header.settingsVersion)),
                             sizeof(m_header) + m_header.appSize + m_header.addressSize, m_header.settingsSize);
    if (!record) return false;
    if (record->colorSet[0]) ResolvePathField(record->colorSet, Finder().JobFolder());
    settings = std::move(record);
    return true;
}

std::unique_ptr<CJobFileDef> CJobTicketArchiveRead::ReadNode(uint64_t& record, int depth) {
    auto node = std::make_unique<CJobFileDef>();
    node->record = ReadRecord(CreateJobFileInfo(ReadField(m_header.fileVersion)),
                              FirstFileAt() + record * m_header.fileSize, m_header.fileSize);
    if (!node->record || depth > kMaxOverlayDepth || node->record->overlayCount < 0) {
        Fail("Failed to Read FILEDEF OBJECT");
        return nullptr;
    }
    ++record;
    _tagJobFileInfo& file = *node->record;
    ResolvePathField(file.folder, Finder().JobFolder());
    if (file.sourceFolder[0]) Notice(WritePathField(file.sourceFolder, ToNativePath(ReadField(file.sourceFolder))));
    for (const std::span<char> field : {std::span<char>(file.penSet), std::span<char>(file.foldPreset)})
        if (!IsNoFile(ReadField(field))) ResolvePathField(field, Finder().JobFolder());
    std::string name = FileNameFromJob(ReadField(file.name));
    if (std::string folder = ReadField(file.folder); m_checkExistence && FindFile(folder, name))
        Notice(WritePathField(file.folder, folder));
    WriteField(file.name, name);
    WriteField(file.sourceName, FileNameFromJob(ReadField(file.sourceName)));

    for (int32_t i = 0; i < file.overlayCount; ++i) {
        auto overlay = ReadNode(record, depth + 1);
        if (!overlay) {
            if (depth == 0) Fail("Failed to Read OVERLAY OBJECTS");
            return nullptr;
        }
        node->overlays.push_back(std::move(overlay));
    }
    return node;
}

bool CJobTicketArchiveRead::ReadFileAt(std::unique_ptr<CJobFileDef>& file, int index) {
    if (!m_headerValid) return false;
    if (index < 0 || index >= m_header.fileCount) {
        file.reset();
        return true;
    }
    if (static_cast<size_t>(index) >= m_firstRecord.size()) return Fail("Failed to Read FILEDEF OBJECT");
    uint64_t record = m_firstRecord[static_cast<size_t>(index)];
    auto node = ReadNode(record, 0);
    if (!node) return false;
    file = std::move(node);
    return true;
}

bool CJobTicketArchiveRead::ReadJob(CJobDef& job) {
    CJobDef read;
    if (!ReadHeader(read.header) || !ReadAppInfo(read.appInfo) || !ReadAddressInfo(read.address)) return false;
    read.settings = ReadRecord(CreateJobSettings(ReadField(m_header.settingsVersion)),
                               sizeof(m_header) + m_header.appSize + m_header.addressSize, m_header.settingsSize);
    if (!read.settings) return false;
    if (m_header.fileCount < 0 || m_firstRecord.size() != static_cast<size_t>(m_header.fileCount))
        return Fail("Failed to Read FILEDEF OBJECT");
    uint64_t record = 0;
    for (int i = 0; i < m_header.fileCount; ++i) {
        auto file = ReadNode(record, 0);
        if (!file) return false;
        read.files.push_back(std::move(file));
    }
    job = std::move(read);
    return true;
}
