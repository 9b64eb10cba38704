#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

/// Goes through the bytes of a file and can't leave them. Behind the end everything is 0 and Ok() false: read a group
/// of fields, then ask once.
class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> data) : m_data(data) {}
    std::span<const uint8_t> Take(uint64_t count) {
        if (count > Left()) {
            m_ok = false;
            m_at = m_data.size();
            return {};
        }
        const auto taken = m_data.subspan(m_at, static_cast<size_t>(count));
        m_at += taken.size();
        return taken;
    }
    uint64_t Little(size_t count) {
        uint64_t value = 0;
        const auto bytes = Take(count);
        for (size_t i = bytes.size(); i-- > 0;) value = value << 8 | bytes[i];
        return value;
    }
    uint64_t Big(size_t count) {
        uint64_t value = 0;
        for (const uint8_t byte : Take(count)) value = value << 8 | byte;
        return value;
    }
    uint8_t U8() { return static_cast<uint8_t>(Little(1)); }
    uint16_t U16() { return static_cast<uint16_t>(Little(2)); }
    uint32_t U32() { return static_cast<uint32_t>(Little(4)); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    float F32() { return std::bit_cast<float>(U32()); }

    void MoveTo(uint64_t position) {
        m_at = 0;
        (void)Take(position);
    }
    size_t Position() const { return m_at; }
    size_t Left() const { return m_data.size() - m_at; }
    bool Ok() const { return m_ok; }

private:
    std::span<const uint8_t> m_data;
    size_t m_at = 0;
    bool m_ok = true;
};
