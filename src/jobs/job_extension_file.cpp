#include <cstring>
#include <limits>

#include "jobs/job_ticket.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

template <class Record>
void Append(std::string& bytes, const Record& record) {
    bytes.append(reinterpret_cast<const char*>(&record), sizeof(record));
}

/// Appends the counted records to the list; false when the bytes don't hold them all.
template <class Record>
bool TakeRecords(std::string_view& bytes, size_t count, size_t size,
                 std::unique_ptr<Record> (*create)(const std::string&), const std::string& version,
                 std::vector<std::unique_ptr<Record>>& list) {
    if (size > sizeof(Record) || count * size > bytes.size()) return false;
    for (size_t i = 0; i < count; ++i) {
        auto record = create(version);
        if (!record) return false;
        std::memcpy(static_cast<void*>(record.get()), bytes.data(), size);
        bytes.remove_prefix(size);
        CloseTexts(*record);
        list.push_back(std::move(record));
    }
    return true;
}

}  // namespace

bool CJobExtensionFile::Write(_tagPjeHeader& header, const AttachmentList& attachments,
                              const DistributionList& distributions) {
    constexpr size_t most = std::numeric_limits<uint16_t>::max();
    if (m_reading || attachments.size() > most || distributions.size() > most) return false;
    header = _tagPjeHeader();
    header.attachmentCount = static_cast<uint16_t>(attachments.size());
    header.distributionCount = static_cast<uint16_t>(distributions.size());
    std::string bytes;
    Append(bytes, header);
    for (const auto& record : attachments) Append(bytes, *record);
    for (const auto& record : distributions) Append(bytes, *record);
    return bool(SaveWholeFile(m_path, bytes));
}

bool CJobExtensionFile::Read(_tagPjeHeader& header, AttachmentList& attachments, DistributionList& distributions) {
    if (!m_reading) return false;
    const auto file = ReadWholeFile(FindPathNoCase(m_path));
    _tagPjeHeader read;
    if (!file || file.Value().size() < sizeof(read)) return false;
    std::string_view bytes = file.Value();
    std::memcpy(&read, bytes.data(), sizeof(read));
    CloseTexts(read);
    bytes.remove_prefix(sizeof(read));
    AttachmentList newAttachments;
    DistributionList newDistributions;
    if (!TakeRecords(bytes, read.attachmentCount, read.attachmentSize, CreateAttachmentInfo,
                     ReadField(read.attachmentVersion), newAttachments) ||
        !TakeRecords(bytes, read.distributionCount, read.distributionSize, CreateDistributionInfo,
                     ReadField(read.distributionVersion), newDistributions))
        return false;
    header = read;
    attachments = std::move(newAttachments);
    distributions = std::move(newDistributions);
    return true;
}
