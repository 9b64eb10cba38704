#include "render/convert/scan_rows.h"

#include <algorithm>
#include <atomic>
#include <fstream>
#include <thread>

#include "platform/parallel.h"

namespace {

constexpr int kRowsOfPart = 128;
constexpr size_t kLarge = size_t{64} << 20;

/// For one picture. A scratch file doubles the time until it is seen, so it is for machines with little to spare.
size_t MostMemory() {
    constexpr size_t kAlways = size_t{1} << 29;
    std::ifstream file("/proc/meminfo");
    std::string name;
    size_t kilobytes = 0;
    while (file >> name >> kilobytes && name != "MemAvailable:") file.ignore(80, '\n');
    return name == "MemAvailable:" ? std::max(kAlways, kilobytes * 1024 / 4) : kAlways;
}

/// Every pixel is the average of two by two.
template <size_t kChannels>
void HalveRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower, size_t width,
               uint8_t* __restrict half) {
    const auto sum = [=](size_t i) { return upper[i] + lower[i]; };
    for (size_t x = 0; x < width / 2; ++x)
        for (size_t c = 0; c < kChannels; ++c) {
            const size_t i = 2 * x * kChannels + c;
            half[x * kChannels + c] = static_cast<uint8_t>((sum(i) + sum(i + kChannels) + 2) / 4);
        }
    if (width % 2 != 0)
        for (size_t c = 0; c < kChannels; ++c)
            half[width / 2 * kChannels + c] = static_cast<uint8_t>((sum((width - 1) * kChannels + c) + 1) / 2);
}

}  // namespace

Result<std::unique_ptr<ScanRows>> ScanRows::Read(std::unique_ptr<PictureReader> reader, std::string path, int page) {
    std::unique_ptr<ScanRows> rows(new ScanRows(reader->Info(), std::move(path), page));
    const PictureInfo& info = rows->m_info;
    const int apart = static_cast<int>(reader->RowsApart()), height = static_cast<int>(info.height);
    // Greys and colours take long to unpack. Dots don't, and damaged ones are better noticed from the start.
    if (info.bitsPerPixel == 1 || apart == 0) {
        if (const Status read = rows->ReadInOrder(*reader); !read) return read.Failure();
        return rows;
    }
    rows->m_partRows = (kRowsOfPart + apart - 1) / apart * apart;
    if (rows->m_partRows % 2 != 0) rows->m_partRows *= 2;
    rows->m_missing.assign(static_cast<size_t>((height - 1) / rows->m_partRows + 1), true);
    rows->m_readers.push_back(std::move(reader));
    if (rows->m_readers[0]->RowBytes() * info.height >= kLarge) {
        if (const Status made = rows->MakeHalf(); !made) return made.Failure();
    } else {
        if (const auto whole = rows->Whole(0, height); !whole) return whole.Failure();
        rows->m_readers.clear();
    }
    return rows;
}

Result<BitmapPtr> ScanRows::Create(int width, int height) const {
    const size_t rowBytes = (static_cast<size_t>(width) * static_cast<size_t>(m_info.bitsPerPixel) + 7) / 8;
    const bool large = rowBytes > MostMemory() / static_cast<size_t>(height);
    return DeviceBitmap::Create({.width = width,
                                 .height = height,
                                 .bitsPerPixel = m_info.bitsPerPixel,
                                 .place = large ? DeviceBitmap::Place::ScratchFile : DeviceBitmap::Place::Memory});
}

Status ScanRows::ReadInOrder(PictureReader& reader) {
    auto whole = Create(static_cast<int>(m_info.width), static_cast<int>(m_info.height));
    if (!whole) return whole.Failure();
    m_whole = whole.Value();
    for (int y = 0; y < m_whole->Height(); ++y)
        if (Status read = reader.ReadRow({m_whole->Row(y), reader.RowBytes()}); !read) return read;
    return {};
}

Status ScanRows::MakeHalf() {
    auto half = Create(static_cast<int>(m_info.width + 1) / 2, static_cast<int>(m_info.height + 1) / 2);
    if (!half) return half.Failure();
    m_half = half.Value();
    std::vector<int> parts;
    for (size_t part = 0; part < m_missing.size(); ++part) parts.push_back(static_cast<int>(part));
    return ForEachPart(parts, [this](PictureReader& reader, int top, int bottom) {
        std::vector<uint8_t> upper(reader.RowBytes()), lower(upper.size());
        for (int y = top; y < bottom; y += 2) {
            if (Status read = reader.ReadRow(upper); !read) return read;
            const bool two = y + 1 < bottom;
            if (two)
                if (Status read = reader.ReadRow(lower); !read) return read;
            const auto halve = m_info.bitsPerPixel == 24 ? HalveRows<3> : HalveRows<1>;
            halve(upper.data(), two ? lower.data() : upper.data(), m_info.width, m_half->Row(y / 2));
        }
        return Status();
    });
}

Result<BitmapPtr> ScanRows::Whole(int top, int bottom) {
    if (!m_whole) {
        auto whole = Create(static_cast<int>(m_info.width), static_cast<int>(m_info.height));
        if (!whole) return whole;
        m_whole = whole.Value();
    }
    std::vector<int> parts;
    for (int part = 0; part < static_cast<int>(m_missing.size()); ++part)
        if (m_missing[static_cast<size_t>(part)] && part * m_partRows < bottom && (part + 1) * m_partRows > top)
            parts.push_back(part);
    const Status read = ForEachPart(parts, [this](PictureReader& reader, int first, int last) {
        for (int y = first; y < last; ++y)
            if (Status row = reader.ReadRow({m_whole->Row(y), reader.RowBytes()}); !row) return row;
        return Status();
    });
    if (!read) return read.Failure();
    for (const int part : parts) m_missing[static_cast<size_t>(part)] = false;
    return m_whole;
}

std::unique_ptr<PictureReader> ScanRows::TakeReader() {
    const std::lock_guard lock(m_mutex);
    if (m_readers.empty()) return nullptr;
    auto reader = std::move(m_readers.back());
    m_readers.pop_back();
    return reader;
}

Status ScanRows::ForEachPart(const std::vector<int>& parts,
                             const std::function<Status(PictureReader& reader, int top, int bottom)>& read) {
    std::vector<Status> done(parts.size());
    std::atomic<size_t> next = 0;
    const int count = static_cast<int>(std::min<size_t>(parts.size(), std::thread::hardware_concurrency()));
    RunOnThreads(m_hasAllReaders ? std::min(count, static_cast<int>(m_readers.size())) : count, [&] {
        auto reader = TakeReader();
        if (!reader && !m_hasAllReaders)
            if (auto opened = PictureReader::Open(m_path, m_page)) reader = std::move(opened.Value());
        if (!reader) return;  // the others do it
        for (size_t i; (i = next++) < parts.size();) {
            const int top = parts[i] * m_partRows;
            reader->StartAt(static_cast<uint32_t>(top));
            done[i] = read(*reader, top, std::min(top + m_partRows, static_cast<int>(m_info.height)));
        }
        const std::lock_guard lock(m_mutex);
        m_readers.push_back(std::move(reader));
    });
    m_hasAllReaders = true;
    for (const Status& status : done)
        if (!status) return status;
    return {};
}
