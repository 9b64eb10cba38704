#include "core/persist_bmp.h"

#include <algorithm>
#include <span>

namespace {

constexpr uint32_t kFileHeaderSize = 14;
constexpr uint32_t kInfoHeaderSize = 40;
constexpr uint64_t kMaxBytes = 0xFFFFFFFFu - kFileHeaderSize;  // the file's own size field has 32 bits

void Put16(std::vector<uint8_t>& out, uint32_t value) {
    out.push_back(static_cast<uint8_t>(value));
    out.push_back(static_cast<uint8_t>(value >> 8));
}
void Put32(std::vector<uint8_t>& out, uint32_t value) {
    Put16(out, value);
    Put16(out, value >> 16);
}

/// The same picture in a format whose rows are those of a DIB.
QImage ToDibFormat(const QImage& bitmap) {
    switch (bitmap.depth()) {
        case 1: return bitmap.convertToFormat(QImage::Format_Mono);
        case 8:
            return bitmap.format() == QImage::Format_Indexed8 ? bitmap
                                                              : bitmap.convertToFormat(QImage::Format_Grayscale8);
        case 16: return bitmap.convertToFormat(QImage::Format_RGB555);
        case 24: return bitmap.convertToFormat(QImage::Format_BGR888);
        default: return bitmap.convertToFormat(QImage::Format_RGB32);
    }
}

/// One row: runs as (count, value), then the end-of-line mark.
void PutRuns(std::vector<uint8_t>& out, std::span<const uint8_t> row) {
    for (size_t i = 0; i < row.size();) {
        size_t end = i + 1;
        while (end < row.size() && end - i < 255 && row[end] == row[i]) ++end;
        out.push_back(static_cast<uint8_t>(end - i));
        out.push_back(row[i]);
        i = end;
    }
    out.insert(out.end(), {0, 0});
}

}  // namespace

bool CPersistBmp::ReadBitmap(std::vector<uint8_t>& block, const QImage& bitmap) {
    m_dib.clear();
    CreateDIB(bitmap, kUncompressed);
    return GetBmpFileBlock(block);
}

void CPersistBmp::CreateDIB(const QImage& bitmap, Compression compression) {
    if (compression == kBitFields) return;
    m_dib.clear();
    const QImage image = ToDibFormat(bitmap);
    const auto depth = static_cast<uint32_t>(image.depth());
    if (image.isNull() || compression == kRunLength4 || (compression == kRunLength8 && depth != 8)) return;

    const uint32_t colors = depth <= 8 ? 1u << depth : 0;
    m_bitsOffset = kInfoHeaderSize + 4 * colors;
    const auto width = static_cast<uint64_t>(image.width());
    const size_t rowBytes = static_cast<size_t>((width * depth + 31) / 32 * 4);
    if (rowBytes * static_cast<uint64_t>(image.height()) * 2 > kMaxBytes && compression == kRunLength8) return;
    if (rowBytes * static_cast<uint64_t>(image.height()) + m_bitsOffset > kMaxBytes) return;

    std::vector<uint8_t> bits;
    bits.reserve(rowBytes * static_cast<size_t>(image.height()));
    for (int y = image.height() - 1; y >= 0; --y) {
        const std::span row(image.constScanLine(y), static_cast<size_t>((width * depth + 7) / 8));
        if (compression == kRunLength8) {
            PutRuns(bits, row);
        } else {
            bits.insert(bits.end(), row.begin(), row.end());
            bits.resize(bits.size() + rowBytes - row.size());
        }
    }
    if (compression == kRunLength8) bits.back() = 1;  // the last line's end is the picture's

    Put32(m_dib, kInfoHeaderSize);
    Put32(m_dib, static_cast<uint32_t>(image.width()));
    Put32(m_dib, static_cast<uint32_t>(image.height()));
    Put16(m_dib, 1);
    Put16(m_dib, depth);
    Put32(m_dib, compression);
    Put32(m_dib, static_cast<uint32_t>(bits.size()));
    for (int i = 0; i < 4; ++i) Put32(m_dib, 0);
    const QList<QRgb> table = image.colorTable();
    for (uint32_t i = 0; i < colors; ++i) {
        // A grey image has no table of its own.
        const uint32_t grey = i * 255 / (colors - 1);
        Put32(m_dib, (i < static_cast<uint32_t>(table.size()) ? table[i]
                      : table.isEmpty()                       ? grey * 0x010101
                                                              : 0) &
                         0xFFFFFF);
    }
    m_dib.insert(m_dib.end(), bits.begin(), bits.end());
}

bool CPersistBmp::GetBmpFileBlock(std::vector<uint8_t>& block) const {
    if (m_dib.empty()) return false;
    std::vector<uint8_t> file{'B', 'M'};
    file.reserve(m_dib.size() + kFileHeaderSize);
    Put32(file, static_cast<uint32_t>(m_dib.size()) + kFileHeaderSize);
    Put32(file, 0);
    Put32(file, kFileHeaderSize + m_bitsOffset);
    file.insert(file.end(), m_dib.begin(), m_dib.end());
    block = std::move(file);
    return true;
}
