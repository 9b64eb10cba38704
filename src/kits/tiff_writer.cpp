/*
 * Writes a page of coded strips as little-endian TIFF, either into a new file or behind the pages
 * of an old one. Create prepares the file, WriteStrip notes place and length of each strip, and
 * Finish writes the directory that points to them. That directory counts only once a link names
 * it: the header's link in a new file, the last directory's in an old one. The first failure stays
 * in m_failure and turns later appends into nothing.
 */
#include "kits/tiff_writer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>

#include "platform/text.h"

namespace {

enum Type : uint16_t { kText = 2, kShort = 3, kLong = 4, kFraction = 5, kBytes = 7 };

// Lowest byte first whatever the machine: 400 as uint32_t becomes 90 01 00 00 in hexadecimal.
template <class Number>
void Put(std::vector<uint8_t>& out, Number value) {
    for (size_t i = 0; i < sizeof value; ++i) out.push_back(static_cast<uint8_t>(value >> (8 * i)));
}

std::vector<uint8_t> BytesOf(std::span<const uint32_t> values) {
    std::vector<uint8_t> bytes;
    bytes.reserve(values.size() * 4);
    for (const uint32_t value : values) Put(bytes, value);
    return bytes;
}

// The closing zero is counted, as TIFF text needs it. The span points into the string, which must
// outlive it.
std::span<const uint8_t> AsBytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1};
}

/// Little-endian numbers at a place of the file; false behind its end.
bool ReadAt(std::ifstream& file, uint64_t position, std::span<uint8_t> bytes) {
    file.clear();
    file.seekg(static_cast<std::streamoff>(position));
    return bool(file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size())));
}
// Reverses Put for up to 4 bytes: 90 01 gives 400.
uint32_t Number(std::span<const uint8_t> bytes) {
    uint32_t value = 0;
    for (size_t i = bytes.size(); i-- > 0;) value = value << 8 | bytes[i];
    return value;
}

}  // namespace

Result<std::unique_ptr<TiffWriter>> TiffWriter::Create(const std::string& path, const TiffPage& page) {
    if (page.width == 0 || page.height == 0 || page.rowsPerStrip == 0) return Error{path + ": the page is empty."};
    const bool adds = page.number > 1 && FileExists(path);
    auto file = adds ? ReplacingFile::Extend(path) : ReplacingFile::Create(path);
    if (!file) return file.Failure();
    std::unique_ptr<TiffWriter> writer(new TiffWriter);
    writer->m_path = path;
    writer->m_page = page;
    writer->m_file = std::move(file.Value());
    writer->m_adds = adds;
    if (const Status started = adds ? writer->FindLink() : writer->StartNew(); !started) return started.Failure();
    return writer;
}

Status TiffWriter::StartNew() {
    // The length is given because the text has zeros inside. The last four bytes are the link at
    // m_link = 4, which Finish fills in.
    return m_file->Write(std::string_view("II*\0\0\0\0\0", 8));
}

Status TiffWriter::FindLink() {
    const Error damaged{m_path + ": the pages that are there can't be read; no page was added."};
    std::ifstream old(m_path, std::ios::binary);
    std::array<uint8_t, 4> number{};
    if (!old || !ReadAt(old, 0, number) || std::memcmp(number.data(), "II*", 4) != 0) return damaged;
    constexpr int kMostPages = 65535;  // a directory that announces itself would never end
    // m_link moves along the chain until it stands on a zero link. A directory has a 2-byte count,
    // 12 bytes for each entry and then the next link: with 14 entries at 1000, that is at 1000 + 2
    // + 168 = 1170.
    for (int pages = 0; ReadAt(old, m_link, number); ++pages) {
        const uint32_t directory = Number(number);
        if (directory == 0) break;
        if (pages == kMostPages || !ReadAt(old, directory, std::span(number).first(2))) return damaged;
        m_link = directory + 2 + Number(std::span(number).first(2)) * 12;
    }
    // A link that couldn't be read also ends the loop, and the stream still shows it.
    return old ? Status() : Status(damaged);
}

Status TiffWriter::Append(std::span<const uint8_t> bytes) {
    // Places are stored in 32 bits, so the limit is checked before the bytes go out. m_failure is
    // true as long as nothing failed.
    if (m_failure && m_file->Size() + bytes.size() >= UINT32_MAX - 1)
        m_failure = Error{m_path + ": a TIFF file can't be larger than 4 GB."};
    if (m_failure) m_failure = m_file->Write(bytes);
    return m_failure;
}

Status TiffWriter::WriteStrip(std::span<const uint8_t> coded) {
    // Taken before Append, while the size is still the strip's start.
    m_offsets.push_back(static_cast<uint32_t>(m_file->Size()));
    m_counts.push_back(static_cast<uint32_t>(coded.size()));
    return Append(coded);
}

TiffWriter::Entry TiffWriter::Store(uint16_t tag, uint16_t type, uint32_t count, std::span<const uint8_t> bytes) {
    // Small values sit in the entry itself: one 16-bit depth fits, three need 6 bytes and go into
    // the file.
    if (bytes.size() <= 4) return {tag, type, count, Number(bytes)};
    if (m_file->Size() % 2 != 0) static_cast<void>(Append(std::array<uint8_t, 1>{}));  // a failure stays in m_failure
    const auto place = static_cast<uint32_t>(m_file->Size());
    static_cast<void>(Append(bytes));
    return {tag, type, count, place};
}

Status TiffWriter::Finish() {
    // Rounds up: 100 rows in strips of 16 give 99 / 16 + 1 = 7. Create has refused zeros, so this
    // neither wraps nor divides by zero.
    const uint32_t strips = (m_page.height - 1) / m_page.rowsPerStrip + 1;
    if (m_failure && m_offsets.size() != strips) m_failure = Error{m_path + ": the page is not complete."};
    if (!m_failure) return m_failure;

    const auto page = static_cast<uint32_t>(m_page.number);
    const bool later = page > 1;
    const std::vector<uint8_t> dpi = BytesOf(std::array{m_page.dpi, 1u});
    std::vector<uint8_t> depths;
    for (int i = 0; i < m_page.samplesPerPixel; ++i) Put(depths, m_page.bitsPerSample);
    const std::string name = Format("Page %u", page), software = ToStored("Vexmoor © Dravik");
    // In the order of their tags, as the format wants it.
    std::vector<Entry> entries{
        {254, kLong, 1, later ? 2u : 0u},
        {256, kLong, 1, m_page.width},
        {257, kLong, 1, m_page.height},
        Store(258, kShort, m_page.samplesPerPixel, depths),
        {259, kShort, 1, m_page.compression},
        {262, kShort, 1, m_page.photometric},
        Store(273, kLong, strips, BytesOf(m_offsets)),
        {274, kShort, 1, 1},
        {277, kShort, 1, m_page.samplesPerPixel},
        {278, kLong, 1, m_page.rowsPerStrip},
        Store(279, kLong, strips, BytesOf(m_counts)),
        Store(282, kFraction, 1, dpi),
        Store(283, kFraction, 1, dpi),
        {284, kShort, 1, 1},
    };
    if (later) entries.push_back(Store(285, kText, static_cast<uint32_t>(name.size()) + 1, AsBytes(name)));
    entries.push_back({296, kShort, 1, 2});
    // Two 16-bit numbers share the value: page 3 gives 0x00030003.
    if (later) entries.push_back({297, kShort, 2, page | page << 16});
    entries.push_back(Store(305, kText, static_cast<uint32_t>(software.size()) + 1, AsBytes(software)));
    // The profile is binary, so the closing zero that AsBytes adds is cut off again.
    if (const std::string& profile = m_page.colourProfile; !profile.empty())
        entries.push_back(
            Store(34675, kBytes, static_cast<uint32_t>(profile.size()), AsBytes(profile).first(profile.size())));

    std::vector<uint8_t> directory;
    if (m_file->Size() % 2 != 0) static_cast<void>(Append(std::array<uint8_t, 1>{}));
    // The place is fixed after the last Store, since each may lengthen the file.
    const auto place = static_cast<uint32_t>(m_file->Size());
    Put(directory, static_cast<uint16_t>(entries.size()));
    for (const Entry& entry : entries) {
        Put(directory, entry.tag);
        Put(directory, entry.type);
        Put(directory, entry.count);
        Put(directory, entry.value);
    }
    Put(directory, uint32_t{0});
    // Append returns m_failure, so failures that Store passed over come out here.
    if (const Status written = Append(directory); !written) return written;
    const std::vector<uint8_t> link = BytesOf(std::array{place});
    // In a new file the link is set before Commit, so the file appears with its page already
    // linked.
    if (!m_adds) {
        if (const Status linked = m_file->WriteAt(m_link, link); !linked) return linked;
        return m_file->Commit();
    }
    // Announced when it is there whole: until then the file has its old pages.
    if (const Status written = m_file->Commit(); !written) return written;
    // Opened for reading too, because output alone would empty the file. Just the four bytes of
    // the old zero link change.
    std::fstream file(m_path, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(m_link);
    file.write(reinterpret_cast<const char*>(link.data()), static_cast<std::streamsize>(link.size())).flush();
    return file ? Status() : Status(Error{m_path + ": the page can't be added."});
}
