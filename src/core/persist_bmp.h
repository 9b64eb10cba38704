#pragma once

#include <QImage>
#include <cstdint>
#include <vector>

/// A bitmap as the bytes of a BMP file.
class CPersistBmp {
public:
    enum Compression { kUncompressed = 0, kRunLength8 = 1, kRunLength4 = 2, kBitFields = 3 };

    bool ReadBitmap(std::vector<uint8_t>& block, const QImage& bitmap);
    /// Keeps 1, 8, 16, 24 and 32 bits per pixel; other formats become 32. kRunLength8 takes 8-bit bitmaps only; an
    /// image of 4 bits, which kRunLength4 needs, does not exist here. What can't be made leaves no DIB; kBitFields does
    /// nothing.
    void CreateDIB(const QImage& bitmap, Compression compression);
    /// False without a DIB; the block then stays as it was.
    bool GetBmpFileBlock(std::vector<uint8_t>& block) const;

private:
    std::vector<uint8_t> m_dib;  // header, colour table, rows from the bottom up
    uint32_t m_bitsOffset = 0;   // in the DIB
};
