/*
 * Feeds bytes to zlib piece by piece and passes what comes out to the sink. The first failure, of
 * the set-up or of the sink, stays in the state, and later calls return it without coding more.
 */
#include "render/writers/deflater.h"

#include <zlib.h>

#include <vector>

struct Deflater::State {
    Sink sink;
    z_stream stream{};
    std::vector<uint8_t> buffer = std::vector<uint8_t>(1 << 16);
    Status failure;
};

Deflater::Deflater(Sink sink) : m_state(std::make_unique<State>()) {
    m_state->sink = std::move(sink);
    if (deflateInit(&m_state->stream, Z_DEFAULT_COMPRESSION) != Z_OK) m_state->failure = Error{"There is not enough memory."};
}

Deflater::~Deflater() { deflateEnd(&m_state->stream); }

Status Deflater::Code(std::span<const uint8_t> bytes, bool last) {
    auto& [sink, stream, buffer, failure] = *m_state;
    do {  // zlib counts in 32 bits
        const auto piece = bytes.first(std::min(bytes.size(), size_t{1} << 30));
        bytes = bytes.subspan(piece.size());
        stream.next_in = const_cast<uint8_t*>(piece.data());
        stream.avail_in = static_cast<uInt>(piece.size());
        // A full buffer may mean that zlib holds more back, so it is called again until it leaves
        // room. Finish() brings no bytes, hence both loops test at their end.
        do {
            if (!failure) return failure;
            stream.next_out = buffer.data();
            stream.avail_out = static_cast<uInt>(buffer.size());
            deflate(&stream, last && bytes.empty() ? Z_FINISH : Z_NO_FLUSH);
            if (const size_t coded = buffer.size() - stream.avail_out) failure = sink(std::span(buffer).first(coded));
        } while (stream.avail_out == 0);
    } while (!bytes.empty());
    return failure;
}
