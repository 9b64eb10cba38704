/*
 * Cuts the incoming bytes into blocks of 1 MiB and compresses them side by side as raw deflate
 * pieces that join into one stream. Add fills a block, Start hands it to a thread, and Take passes
 * the results to the sink in their order and combines the checksums. Finish comes last and once,
 * as it writes the closing block. The first failure stays in m_failure and ends the output.
 */
#include "kits/deflater.h"

#include <zlib.h>

#include <algorithm>
#include <thread>

namespace {

// Deflate refers back 32 KiB at most, so no more of the block before is kept.
constexpr size_t kBlock = size_t{1} << 20, kWindow = size_t{1} << 15;
// Negative window bits leave out the zlib header and trailer, which Take and Finish write once for
// the whole stream.
constexpr int kRawDeflate = -15, kMemory = 8;

}  // namespace

Deflater::Coded Deflater::Code(const Block& block, Form form) {
    Coded coded;
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kRawDeflate, kMemory, Z_DEFAULT_STRATEGY) != Z_OK)
        return coded;
    if (!block.before.empty())
        deflateSetDictionary(&stream, block.before.data(), static_cast<uInt>(block.before.size()));
    // The bound is for a finished stream; the rest leaves room for the marker of a sync flush.
    coded.bytes.resize(deflateBound(&stream, static_cast<uLong>(block.bytes.size())) + 16);
    stream.next_in = const_cast<uint8_t*>(block.bytes.data());
    stream.avail_in = static_cast<uInt>(block.bytes.size());
    stream.next_out = coded.bytes.data();
    stream.avail_out = static_cast<uInt>(coded.bytes.size());
    // A sync flush ends on a whole byte without closing the stream, so the next block can follow
    // directly.
    const int result = deflate(&stream, block.last ? Z_FINISH : Z_SYNC_FLUSH);
    // If the output were full, the flush might be incomplete.
    coded.done = stream.avail_in == 0 && stream.avail_out > 0 && result == (block.last ? Z_STREAM_END : Z_OK);
    coded.bytes.resize(coded.bytes.size() - stream.avail_out);
    deflateEnd(&stream);
    coded.checksum =
        static_cast<uint32_t>(form == Form::Zlib ? adler32(1, block.bytes.data(), static_cast<uInt>(block.bytes.size()))
                                                 : crc32(0, block.bytes.data(), static_cast<uInt>(block.bytes.size())));
    coded.size = block.bytes.size();
    return coded;
}

void Deflater::Take(Coded&& coded) {
    if (!m_failure) return;
    if (!coded.done) {
        m_failure = Error{"There is not enough memory."};
        return;
    }
    constexpr uint8_t kHead[] = {0x78, 0x9C};
    if (!m_started && m_form == Form::Zlib) m_failure = m_sink(kHead);
    m_started = true;
    if (m_failure) m_failure = m_sink(coded.bytes);
    const auto join = m_form == Form::Zlib ? adler32_combine : crc32_combine;
    m_checksum = static_cast<uint32_t>(join(m_checksum, coded.checksum, static_cast<z_off_t>(coded.size)));
}

void Deflater::Start(bool last) {
    Block next;
    const size_t kept = std::min(kWindow, m_block.bytes.size());
    next.before.assign(m_block.bytes.end() - static_cast<ptrdiff_t>(kept), m_block.bytes.end());
    m_block.last = last;
    if (last && m_work.empty()) return Take(Code(m_block, m_form));  // a small stream needs no threads
    // Waiting for the oldest block keeps the order and limits the memory in use.
    while (m_work.size() >= std::max(2u, std::thread::hardware_concurrency())) {
        Take(m_work.front().get());
        m_work.pop_front();
    }
    m_work.push_back(
        std::async(std::launch::async, [block = std::move(m_block), form = m_form] { return Code(block, form); }));
    m_block = std::move(next);
    m_block.bytes.reserve(kBlock);
}

Status Deflater::Add(std::span<const uint8_t> bytes) {
    while (!bytes.empty() && m_failure) {
        const auto piece = bytes.first(std::min(bytes.size(), kBlock - m_block.bytes.size()));
        m_block.bytes.insert(m_block.bytes.end(), piece.begin(), piece.end());
        bytes = bytes.subspan(piece.size());
        if (m_block.bytes.size() == kBlock) Start(false);
    }
    return m_failure;
}

Status Deflater::Finish() {
    // Even an empty block is needed here, since it closes the stream.
    Start(true);
    for (; !m_work.empty(); m_work.pop_front()) Take(m_work.front().get());
    if (m_form != Form::Zlib) return m_failure;
    // Zlib stores its checksum with the highest byte first.
    const uint8_t sum[] = {static_cast<uint8_t>(m_checksum >> 24), static_cast<uint8_t>(m_checksum >> 16),
                           static_cast<uint8_t>(m_checksum >> 8), static_cast<uint8_t>(m_checksum)};
    if (m_failure) m_failure = m_sink(sum);
    return m_failure;
}
