/*
 * Packs and unpacks ZIP archives with libzip. ZipWriter collects names and sources and does the
 * real work in Save, so the added files must stay readable until then. ZipReader::Open reads the
 * list of entries once, in libzip's order, so one index serves both. It also works out each
 * entry's place below a target folder, on which MayExtractTo and Extract rely. A password holds
 * for the entries opened after it was set.
 */
#include "kits/zip.h"

#include <zip.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <filesystem>
#include <string_view>
#include <system_error>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr size_t kBufferSize = 65536;
constexpr int kChineseCodePage = 936;
/// What an archive without entries consists of: the end record alone.
constexpr std::string_view kEmptyArchive("PK\5\6\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 22);

// Discarding writes nothing, so an archive that was never saved leaves no file.
struct DiscardArchive {
    void operator()(zip_t* archive) const { zip_discard(archive); }
};
struct CloseFile {
    void operator()(zip_file_t* file) const { zip_fclose(file); }
};
using OpenArchive = std::unique_ptr<zip_t, DiscardArchive>;
using OpenFile = std::unique_ptr<zip_file_t, CloseFile>;

// Turning backslashes before PlaceOf runs lets it see the ".." in "a\..\..\x".
std::string WithSlashes(std::string name) {
    std::replace(name.begin(), name.end(), '\\', '/');
    return name;
}

std::string CodeText(int code) {
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    std::string text = zip_error_strerror(&error);
    zip_error_fini(&error);
    return text;
}

/// The entry's place below the folder, each part a harmless name; empty when the name leads elsewhere.
std::string PlaceOf(const std::string& name) {
    // The second test catches drive names such as "c:x", which must not pass as a plain file name.
    if (IsAbsolutePath(name) || (name.size() > 1 && name[1] == ':')) return {};
    std::vector<std::string> parts;
    SplitString(name, "/", parts);
    std::string place;
    for (const std::string& part : parts) {
        // Refused, not resolved: "a/../b" is out too, though it would stay inside.
        if (part == "..") return {};
        if (part != ".") place = JoinPath({place, SafeComponent(part)});
    }
    return place;
}

Result<std::function<size_t(std::span<uint8_t> part)>> StreamOf(zip_t* zip, size_t index, uint32_t flags,
                                                                const std::string& path) {
    // Shared, because std::function must be copyable: the entry closes with the last copy. The
    // deleter tests for null since shared_ptr calls it for a null pointer as well.
    const std::shared_ptr<zip_file_t> file(zip_fopen_index(zip, index, flags), [](zip_file_t* f) {
        if (f) zip_fclose(f);
    });
    if (!file) return Error{path + ": " + zip_strerror(zip)};
    return std::function([file](std::span<uint8_t> part) {
        // Errors come as a negative count and are reported as 0, the same as the end. The caller
        // has to compare the length to tell them apart.
        return static_cast<size_t>(std::max<zip_int64_t>(0, zip_fread(file.get(), part.data(), part.size())));
    });
}

}  // namespace

struct ZipWriter::Archive {
    OpenArchive zip;
    std::string problem;
    std::function<bool(double done)> onProgress;
    double done = 0;

    // Only notes the progress; IsStopped hands it to the callback, which can so both show it and
    // stop the work by returning false.
    static void OnPart(zip_t*, double done, void* self) { static_cast<Archive*>(self)->done = done; }
    static int IsStopped(zip_t*, void* self) {
        auto& archive = *static_cast<Archive*>(self);
        return archive.onProgress(archive.done) ? 0 : 1;
    }
};

ZipWriter::ZipWriter(std::string path) : m_archive(std::make_unique<Archive>()), m_path(std::move(path)) {
    // Set beforehand, so that a path which isn't even tried gets a message too.
    int code = ZIP_ER_OPEN;
    // A drive or share that isn't connected would become a strange name in the current folder.
    if (m_path.starts_with('/') || !IsAbsolutePath(m_path))
        m_archive->zip.reset(zip_open(m_path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code));
    if (!m_archive->zip) m_archive->problem = m_path + ": " + CodeText(code);
}

ZipWriter::~ZipWriter() = default;

Status ZipWriter::AddFile(const std::string& file, const std::string& name) {
    zip_t* zip = m_archive->zip.get();
    if (zip == nullptr) return Error{m_archive->problem};
    if (!IsReadableFile(file)) return Error{file + ": the file can't be read"};
    zip_source_t* source = zip_source_file(zip, file.c_str(), 0, -1);
    if (source == nullptr) return Error{file + ": " + zip_strerror(zip)};
    const zip_int64_t index = zip_file_add(zip, WithSlashes(name).c_str(), source, ZIP_FL_ENC_UTF_8);
    // The archive owns the source only after a successful add; otherwise it has to be freed here.
    if (index < 0) {
        zip_source_free(source);
        return Error{file + ": " + zip_strerror(zip)};
    }
    // The default method stores what does not get smaller.
    zip_set_file_compression(zip, static_cast<zip_uint64_t>(index), ZIP_CM_DEFAULT, 1);
    ++m_count;
    return {};
}

Status ZipWriter::Rename(size_t index, const std::string& name) {
    zip_t* zip = m_archive->zip.get();
    if (zip == nullptr) return Error{m_archive->problem};
    if (zip_file_rename(zip, index, WithSlashes(name).c_str(), ZIP_FL_ENC_UTF_8) == 0) return {};
    return Error{name + ": " + zip_strerror(zip)};
}

bool ZipWriter::IsOpen() const { return m_archive->zip != nullptr; }

Status ZipWriter::Save(const std::function<bool(double done)>& onProgress) {
    if (!m_archive->zip) return Error{m_archive->problem};
    // libzip makes no file for an archive without entries, so the end record is written directly.
    if (m_count == 0) {
        m_archive->zip.reset();
        return SaveWholeFile(m_path, kEmptyArchive);
    }
    if (onProgress) {
        m_archive->onProgress = onProgress;
        zip_register_progress_callback_with_state(m_archive->zip.get(), 0.01, Archive::OnPart, nullptr,
                                                  m_archive.get());
        zip_register_cancel_callback_with_state(m_archive->zip.get(), Archive::IsStopped, nullptr, m_archive.get());
    }
    // After a failure the archive is still open and ours, and tells the reason. After success
    // zip_close has freed it, so the pointer must be released, or it would be discarded a second
    // time.
    if (zip_close(m_archive->zip.get()) != 0) return Error{m_path + ": " + zip_strerror(m_archive->zip.get())};
    (void)m_archive->zip.release();
    m_archive->problem = m_path + ": the archive is already saved";
    return {};
}

struct ZipReader::Archive {
    OpenArchive zip;
    std::string path;
};

ZipReader::~ZipReader() = default;

// A start above 0 opens an archive that begins inside another file.
Result<std::unique_ptr<ZipReader>> ZipReader::Open(const std::string& path, uint64_t start) {
    int code = 0;
    std::unique_ptr<ZipReader> reader(new ZipReader);
    reader->m_archive = std::make_unique<Archive>();
    reader->m_archive->path = path;
    if (start == 0) {
        reader->m_archive->zip.reset(zip_open(path.c_str(), ZIP_RDONLY, &code));
    } else {
        zip_error_t error;
        zip_error_init(&error);
        zip_source_t* const source = zip_source_file_create(path.c_str(), start, -1, &error);
        if (source) reader->m_archive->zip.reset(zip_open_from_source(source, ZIP_RDONLY, &error));
        // zip_open_from_source takes over the source only when it succeeds.
        if (source && !reader->m_archive->zip) zip_source_free(source);
        code = zip_error_code_zip(&error);
        zip_error_fini(&error);
    }
    zip_t* zip = reader->m_archive->zip.get();
    if (zip == nullptr) return Error{path + ": " + CodeText(code)};

    const zip_int64_t count = zip_get_num_entries(zip, 0);
    for (zip_uint64_t i = 0; i < static_cast<zip_uint64_t>(count); ++i) {
        zip_stat_t stat;
        // One bad entry fails the whole archive: skipping it would shift m_entries against
        // libzip's indexes.
        if (zip_stat_index(zip, i, 0, &stat) != 0 || (stat.valid & ZIP_STAT_NAME) == 0) {
            return Error{path + ": " + zip_strerror(zip)};
        }
        ZipEntry entry;
        // With this code page the raw bytes of the name go through FromStored; otherwise libzip's
        // own reading is taken.
        const bool chinese = StoredCodePage() == kChineseCodePage;
        entry.name = WithSlashes(chinese ? FromStored(zip_get_name(zip, i, ZIP_FL_ENC_RAW)) : std::string(stat.name));
        entry.place = PlaceOf(entry.name);
        // An unknown size counts as 0, so Extract refuses such an entry as soon as it yields data.
        entry.size = (stat.valid & ZIP_STAT_SIZE) != 0 ? stat.size : 0;
        entry.folder = entry.name.ends_with('/');
        entry.encrypted = (stat.valid & ZIP_STAT_ENCRYPTION_METHOD) != 0 && stat.encryption_method != ZIP_EM_NONE;
        zip_uint8_t system = 0;
        zip_uint32_t attributes = 0;
        zip_file_get_external_attributes(zip, i, 0, &system, &attributes);
        if (system == ZIP_OPSYS_UNIX || system == ZIP_OPSYS_OS_X) {
            // The upper 16 bits are the Unix mode, and the mask leaves the file type: 0120777
            // gives 0120000, a link. Regular files, folders and a missing type aren't special.
            const uint32_t kind = attributes >> 16 & 0170000;
            entry.special = kind != 0 && kind != 0100000 && kind != 0040000;
        }
        reader->m_entries.push_back(std::move(entry));
    }
    return reader;
}

void ZipReader::SetPassword(const std::string& password) {
    // An empty password takes back the one set before.
    zip_set_default_password(m_archive->zip.get(), password.empty() ? nullptr : password.c_str());
}

bool ZipReader::PasswordFits() {
    // The first encrypted file stands for the others; folders have no contents to test.
    const auto found =
        std::find_if(m_entries.begin(), m_entries.end(), [](const ZipEntry& e) { return e.encrypted && !e.folder; });
    if (found == m_entries.end()) return true;
    // The older encryption checks one byte only: the whole entry has to come out right.
    const OpenFile file(zip_fopen_index(m_archive->zip.get(), static_cast<zip_uint64_t>(found - m_entries.begin()), 0));
    if (!file) return false;
    std::vector<char> buffer(kBufferSize);
    uint64_t total = 0;
    zip_int64_t got = 0;
    // The bound ends the loop soon after the contents pass the stated size, so a false size can't
    // keep it busy.
    while (total <= found->size && (got = zip_fread(file.get(), buffer.data(), buffer.size())) > 0) {
        total += static_cast<uint64_t>(got);
    }
    // libzip compares the checksum at the end and returns -1 when it differs, so 0 with the full
    // length means that the contents came out right.
    return got == 0 && total == found->size;
}

// Meant to come before the first Extract: one bad entry refuses the whole archive while nothing is
// written yet.
Status ZipReader::MayExtractTo(const std::string& folder) const {
    uint64_t total = 0;
    for (const ZipEntry& entry : m_entries) {
        const std::string what = m_archive->path + ": \"" + entry.name + "\" ";
        if (entry.place.empty() && entry.name != "./") return Error{what + "leads out of the folder"};
        if (entry.special) return Error{what + "is a link"};
        if (!entry.place.empty() && !IsBelowFolder(folder, JoinPath({folder, entry.place})))
            return Error{what + "leads out of the folder"};
        // Checked before adding, since two sizes of 2^63 would wrap round to 0 and seem to fit.
        if (entry.size > UINT64_MAX - total) return Error{what + "is too large"};
        total += entry.size;
    }
    std::error_code error;
    // The folder may not exist yet, so the nearest existing parent is asked: for /tmp/a/b with
    // only /tmp there, that is /tmp. A relative path could run out of parents first.
    std::filesystem::path disk = std::filesystem::absolute(folder, error);
    while (disk.has_relative_path() && !std::filesystem::exists(disk, error)) disk = disk.parent_path();
    if (total > FreeSpace(disk.string())) return Error{m_archive->path + ": the contents don't fit on the disk"};
    return {};
}

Result<std::string> ZipReader::Extract(size_t index, const std::string& folder) {
    zip_t* zip = m_archive->zip.get();
    if (index >= m_entries.size()) return Error{m_archive->path + ": no such entry"};
    const ZipEntry& entry = m_entries[index];
    const std::string path = JoinPath({folder, entry.place});
    // Checked here again, because a caller may not have asked MayExtractTo, or the folder may have
    // changed since.
    if (entry.special || (entry.place.empty() && !entry.folder) || !IsBelowFolder(folder, path)) {
        return Error{entry.name + ": leads out of the folder"};
    }
    // An archive need not list a folder before its files, or at all.
    if (const Status made = MakeFolder(entry.folder ? path : GetFilePart(path, FilePart::Folder)); !made)
        return made.Failure();
    if (entry.folder) return entry.place;

    const OpenFile file(zip_fopen_index(zip, index, 0));
    if (!file) return Error{entry.name + ": " + zip_strerror(zip)};
    // The path gets its new contents with Commit, so the returns before it leave what was there.
    auto target = ReplacingFile::Create(path);
    if (!target) return target.Failure();
    std::vector<char> buffer(kBufferSize);
    zip_int64_t got = 0;
    uint64_t total = 0;
    while ((got = zip_fread(file.get(), buffer.data(), buffer.size())) > 0) {
        total += static_cast<uint64_t>(got);
        // The free space was checked against the size that the archive tells.
        if (total > entry.size) return Error{entry.name + ": longer than the archive says"};
        const Status written = target.Value()->Write(std::string_view(buffer.data(), static_cast<size_t>(got)));
        if (!written) return written.Failure();
    }
    if (got < 0) return Error{entry.name + ": " + zip_file_strerror(file.get())};
    if (total != entry.size) return Error{entry.name + ": shorter than the archive says"};
    const Status committed = target.Value()->Commit();
    if (!committed) return committed.Failure();

    zip_stat_t stat;
    // Set last, as writing would change the time again. A failure is ignored because the file
    // itself is whole.
    if (zip_stat_index(zip, index, 0, &stat) == 0 && (stat.valid & ZIP_STAT_MTIME) != 0) {
        const auto time = std::chrono::file_clock::from_sys(std::chrono::system_clock::from_time_t(stat.mtime));
        std::error_code ignored;
        std::filesystem::last_write_time(path, time, ignored);
    }
    return entry.place;
}

// The function reads through this archive, so the reader must outlive it.
Result<std::function<size_t(std::span<uint8_t> part)>> ZipReader::OpenEntry(size_t index) const {
    return StreamOf(m_archive->zip.get(), index, 0, m_archive->path);
}

Result<PackedZipEntry> ZipReader::OpenPacked(size_t index) const {
    constexpr zip_uint64_t kNeeded = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE | ZIP_STAT_CRC | ZIP_STAT_COMP_METHOD;
    zip_t* const zip = m_archive->zip.get();
    zip_stat_t stat;
    // This also refuses an index beyond the end before m_entries is used.
    if (zip_stat_index(zip, index, 0, &stat) != 0 || (stat.valid & kNeeded) != kNeeded)
        return Error{m_archive->path + ": " + zip_strerror(zip)};
    if (m_entries[index].encrypted) return Error{m_archive->path + ": the archive is encrypted."};
    // ZIP_FL_COMPRESSED hands out the bytes as they are stored; unpacking them and testing the
    // checksum is left to the caller.
    auto bytes = StreamOf(zip, index, ZIP_FL_COMPRESSED, m_archive->path);
    if (!bytes) return bytes.Failure();
    return PackedZipEntry{stat.comp_method, stat.crc, stat.size, stat.comp_size, std::move(bytes.Value())};
}
