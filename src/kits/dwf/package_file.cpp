#include "kits/dwf/package_file.h"

#include "platform/text.h"

namespace {

constexpr uint16_t kDeflate = 8, kVersion = 20;
constexpr uint64_t kHeadSize = 30, kMostBytes = UINT32_MAX;
constexpr size_t kMostFiles = UINT16_MAX - 1;

void Put(std::string& out, uint64_t value, int size) {
    for (int i = 0; i < size; ++i) out += static_cast<char>(value >> 8 * i);
}

/// Date and time as archives have them.
uint32_t ArchiveTime() {
    const std::tm t = LocalTimeNow();
    return static_cast<uint32_t>((t.tm_year - 80) << 25 | (t.tm_mon + 1) << 21 | t.tm_mday << 16 | t.tm_hour << 11 |
                                 t.tm_min << 5 | t.tm_sec / 2);
}

std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace

Result<std::unique_ptr<DwfPackageFile>> DwfPackageFile::Create(const std::string& path) {
    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();
    std::unique_ptr<DwfPackageFile> package(new DwfPackageFile);
    package->m_path = path;
    package->m_file = std::move(file.Value());
    package->m_time = ArchiveTime();
    if (const Status written = package->m_file->Write("(DWF V06.00)"); !written) return written.Failure();
    return package;
}

Status DwfPackageFile::Check() const {
    if (m_file->Size() > kMostBytes || m_entry.size > kMostBytes)
        return Error{m_path + ": a DWF file can't be larger than 4 GB."};
    return {};
}

/// What the head of a file and its line in the directory have alike.
std::string DwfPackageFile::Numbers(const Entry& entry) const {
    std::string bytes;
    Put(bytes, kVersion, 2);
    Put(bytes, 0, 2);
    Put(bytes, entry.method, 2);
    Put(bytes, m_time, 4);
    Put(bytes, entry.checksum, 4);
    Put(bytes, entry.packedSize, 4);
    Put(bytes, entry.size, 4);
    Put(bytes, entry.name.size(), 2);
    Put(bytes, 0, 2);
    return bytes;
}

Status DwfPackageFile::Begin(const std::string& name, uint16_t method) {
    if (!m_names.insert(name).second) return Error{m_path + ": \"" + name + "\" is there already."};
    if (m_names.size() > kMostFiles) return Error{m_path + ": a DWF file can't have more sheets."};
    if (const Status fits = Check(); !fits) return fits;
    m_entry = {.name = name, .method = method, .place = m_file->Size()};
    return m_file->Write("PK\3\4" + Numbers(m_entry) + name);
}

Status DwfPackageFile::Close() {
    m_entry.packedSize = m_file->Size() - m_entry.place - kHeadSize - m_entry.name.size();
    if (const Status fits = Check(); !fits) return fits;
    const std::string numbers = Numbers(m_entry);
    m_directory += "PK\1\2";
    Put(m_directory, kVersion, 2);
    m_directory += numbers;
    m_directory.append(10, 0);  // no remark, one disk, no attributes
    Put(m_directory, m_entry.place, 4);
    m_directory += m_entry.name;
    return m_file->WriteAt(m_entry.place + 4, BytesOf(numbers));
}

Status DwfPackageFile::Start(const std::string& name) {
    if (const Status begun = Begin(name, kDeflate); !begun) return begun;
    m_deflater = std::make_unique<Deflater>([this](std::span<const uint8_t> bytes) { return m_file->Write(bytes); },
                                            Deflater::Form::ZipEntry);
    return {};
}

Status DwfPackageFile::Write(std::string_view bytes) {
    m_entry.size += bytes.size();
    return m_deflater->Add(BytesOf(bytes));
}

Status DwfPackageFile::End() {
    if (const Status packed = m_deflater->Finish(); !packed) return packed;
    m_entry.checksum = m_deflater->Checksum();
    return Close();
}

Status DwfPackageFile::Add(const std::string& name, std::string_view bytes) {
    Status done = Start(name);
    if (done) done = Write(bytes);
    return done ? End() : done;
}

Status DwfPackageFile::Copy(const std::string& name, const PackedZipEntry& entry) {
    if (const Status begun = Begin(name, entry.method); !begun) return begun;
    m_entry.size = entry.size;
    m_entry.checksum = entry.checksum;
    std::vector<uint8_t> part(size_t{1} << 20);
    uint64_t copied = 0;
    while (const size_t count = entry.bytes(part)) {
        if (const Status written = m_file->Write(std::span(part).first(count)); !written) return written;
        copied += count;
    }
    if (copied != entry.packedSize) return Error{"\"" + name + "\" can't be read."};
    return Close();
}

Status DwfPackageFile::Finish() {
    const uint64_t place = m_file->Size(), size = m_directory.size();
    Put(m_directory += "PK\5\6", 0, 4);
    Put(m_directory, m_names.size(), 2);
    Put(m_directory, m_names.size(), 2);
    Put(m_directory, size, 4);
    Put(m_directory, place, 4);
    Put(m_directory, 0, 2);
    if (const Status written = m_file->Write(m_directory); !written) return written;
    if (const Status fits = Check(); !fits) return fits;
    return m_file->Commit();
}
