#pragma once

#include <cstdlib>
#include <memory>

#include "drawing/engine/age_types.h"
#include "platform/result.h"

/// One-bit pixels of their own: a sheet, or a band of it. White at first; rows are padded to 32 bits. Empty paper costs
/// no memory until something is drawn there.
class AgeSheet {
public:
    static constexpr int64_t kMaxBytes = int64_t{1} << 32;

    /// `top` is the band's first row on the sheet.
    static Result<AgeSheet> Create(int32_t width, int32_t height, int32_t top = 0) {
        const int64_t rowStep = (int64_t{width} + 31) / 32 * 4;
        if (width <= 0 || height <= 0) return Error{"The sheet is empty."};
        if (rowStep > kMaxBytes / height || top > INT32_MAX - height) return Error{"The sheet is too large."};
        AgeSheet sheet;
        sheet.m_bits.reset(
            static_cast<uint8_t*>(std::calloc(static_cast<size_t>(height), static_cast<size_t>(rowStep))));
        if (sheet.m_bits == nullptr) return Error{"There is not enough memory for the sheet."};
        sheet.m_bitmap = {sheet.m_bits.get(), static_cast<ptrdiff_t>(rowStep), top, 0, top + height, width, 1};
        return sheet;
    }

    const AgeBitmap& Bitmap() const { return m_bitmap; }
    int32_t Width() const { return m_bitmap.Width(); }
    int32_t Height() const { return m_bitmap.Height(); }
    std::span<uint8_t> Row(int32_t y) { return {m_bitmap.Row(y), static_cast<size_t>(m_bitmap.RowBytes())}; }
    std::span<const uint8_t> Row(int32_t y) const {
        return {m_bitmap.Row(y), static_cast<size_t>(m_bitmap.RowBytes())};
    }
    bool Pixel(int32_t x, int32_t y) const { return (m_bitmap.Row(y)[x >> 3] & 0x80 >> (x & 7)) != 0; }

private:
    struct Free {
        void operator()(uint8_t* bits) const { std::free(bits); }
    };
    AgeSheet() = default;
    std::unique_ptr<uint8_t, Free> m_bits;
    AgeBitmap m_bitmap;
};
