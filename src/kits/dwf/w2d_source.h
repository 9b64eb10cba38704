#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Fills as much as it can; 0 at the end.
using ByteStream = std::function<size_t(std::span<uint8_t>)>;
/// The bytes have to live as long as the stream.
ByteStream StreamOf(std::span<const uint8_t> bytes);

/// The bytes of a drawing stream as if nothing in it were compressed. Behind the end everything is 0 and Ok() false.
class W2dSource {
public:
    explicit W2dSource(ByteStream stream);
    ~W2dSource();

    /// -1 at the end.
    int Peek() { return m_at < m_buffer.size() || Gather(1) ? m_buffer[m_at] : -1; }
    uint8_t Byte() { return *Piece(1); }
    /// So many bytes in a row, at most kLongestPiece; valid until the next call.
    const uint8_t* Piece(size_t count) {
        if (m_buffer.size() - m_at < count && !Gather(count)) return End();
        m_at += count;
        return m_buffer.data() + m_at - count;
    }
    void Skip(uint64_t count);
    /// The byte so far ahead, -1 when there is none or it lies too far to look.
    int Ahead(size_t distance);
    /// What follows is a compressed block; it ends by itself, with its closing brace.
    void BeginBlock(bool zlib);

    uint64_t Position() const { return m_before + m_at; }
    bool Ok() const { return m_ok; }

    static constexpr size_t kLongestPiece = 4096;

private:
    class Unpacker;
    class Inflater;
    class LzUnpacker;

    bool Gather(size_t count);
    bool Fill();
    const uint8_t* End();

    ByteStream m_stream;
    std::vector<uint8_t> m_buffer;  // plain bytes from m_at on
    size_t m_at = 0;
    uint64_t m_before = 0;
    std::vector<uint8_t> m_packed;  // read, but still to be unpacked
    std::unique_ptr<Unpacker> m_unpacker;
    bool m_ok = true;
};
