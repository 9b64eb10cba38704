/*
 * Serves the bytes of a stream as plain ones, unpacking compressed blocks on the way. Reads take
 * from m_buffer at m_at; when too little is left, Gather drops the used bytes and calls Fill until
 * there is enough. Fill reads the stream straight into m_buffer, or, within a block, into
 * m_packed, from which an Unpacker moves bytes on to m_buffer. BeginBlock starts a block and Fill
 * ends it at its closing brace. Positions count plain bytes, so lengths told inside a block work
 * unchanged.
 */
#include "kits/dwf/w2d_source.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "kits/dwf/w2d_colours.h"

namespace {

constexpr size_t kChunk = 65536;
// Looking ahead keeps everything up to that byte in the buffer, so this bounds its growth.
constexpr size_t kFarthestLook = size_t{1} << 20;
// As long as the longest piece, so that End can stand in for whatever Piece was asked for.
constexpr uint8_t kNothing[W2dSource::kLongestPiece] = {};

}  // namespace

ByteStream StreamOf(std::span<const uint8_t> bytes) {
    // The lambda owns its span and shortens it with every call; once it is empty, the count is 0,
    // which means the end.
    return [bytes](std::span<uint8_t> out) mutable {
        const size_t count = std::min(out.size(), bytes.size());
        std::copy_n(bytes.begin(), count, out.begin());
        bytes = bytes.subspan(count);
        return count;
    };
}

/// Takes packed bytes from the front of one buffer and adds plain ones to the other.
class W2dSource::Unpacker {
public:
    enum class Outcome { More, Done, Damaged };
    virtual ~Unpacker() = default;
    virtual Outcome Unpack(std::vector<uint8_t>& packed, std::vector<uint8_t>& plain) = 0;
};

class W2dSource::Inflater : public Unpacker {
public:
    // When zlib can't start, Unpack reports damage and the destructor leaves the state alone.
    Inflater() { m_ready = inflateInit(&m_zlib) == Z_OK; }
    ~Inflater() override { if (m_ready) inflateEnd(&m_zlib); }
    Outcome Unpack(std::vector<uint8_t>& packed, std::vector<uint8_t>& plain) override {
        if (!m_ready) return Outcome::Damaged;
        const size_t had = plain.size();
        plain.resize(had + kChunk);
        m_zlib.next_in = packed.data();
        m_zlib.avail_in = static_cast<uInt>(packed.size());
        m_zlib.next_out = plain.data() + had;
        m_zlib.avail_out = kChunk;
        int result = inflate(&m_zlib, Z_NO_FLUSH);
        // The stream was packed with a preset dictionary. zlib stops for it before giving any
        // output, so inflate has to run again once it is set.
        if (result == Z_NEED_DICT) {
            const std::string& dictionary = W2dZlibDictionary();
            result = inflateSetDictionary(&m_zlib, reinterpret_cast<const Bytef*>(dictionary.data()),
                                          static_cast<uInt>(dictionary.size()));
            if (result == Z_OK) result = inflate(&m_zlib, Z_NO_FLUSH);
        }
        // Cuts off what inflate didn't fill: with 100 bytes before and 60536 of 65536 left over,
        // 100 + 65536 - 60536 = 5100 remain.
        plain.resize(had + kChunk - m_zlib.avail_out);
        // The unused tail stays. After the last packed byte it holds the closing brace and
        // whatever plain bytes were read along with it.
        packed.erase(packed.begin(), packed.end() - m_zlib.avail_in);
        if (result == Z_STREAM_END) return Outcome::Done;
        // Z_BUF_ERROR means only that zlib could make no progress; Fill then fetches more input.
        return result == Z_OK || result == Z_BUF_ERROR ? Outcome::More : Outcome::Damaged;
    }

private:
    z_stream m_zlib{};
    bool m_ready = false;
};

/// Unpacks the oldest streams: runs of new bytes, each followed by a repetition of earlier ones.
class W2dSource::LzUnpacker : public Unpacker {
public:
    LzUnpacker() : m_history(W2dLzHistory().begin(), W2dLzHistory().end()) {}
    Outcome Unpack(std::vector<uint8_t>& packed, std::vector<uint8_t>& plain) override {
        const size_t enough = plain.size() + kChunk;
        // at runs ahead within a step, while taken stays behind the last whole one. Breaking off
        // in the middle thus leaves the step's bytes in packed, to be read again from its code.
        size_t at = 0, taken = 0;
        Outcome outcome = Outcome::More;
        const auto more = [&](size_t count) { return packed.size() - at >= count; };
        // A step at a time: what isn't there whole waits for the next call.
        while (plain.size() < enough && more(1)) {
            const uint8_t code = packed[at++];
            if (code == 0) {
                taken = at;
                outcome = Outcome::Done;
                break;
            }
            // The low half counts new bytes, the high half the repetition less 3. Code 0x25 means
            // 5 new bytes, then 2 + 3 = 5 repeated ones; distance bytes 9 and 0 give 9 + 0 * 256 +
            // 1 = 10 back. A half of 15 is followed by a byte to add.
            size_t fresh = code & 15, repeated = code >> 4;
            if (fresh == 15) {
                if (!more(1)) break;
                fresh += packed[at++];
            }
            if (!more(fresh)) break;
            const size_t freshAt = at;
            at += fresh;
            size_t distance = 0;
            if (repeated) {
                const bool longer = repeated == 15;
                if (!more(longer ? 3 : 2)) break;
                repeated += 3;
                if (longer) repeated += packed[at++];
                distance = size_t{packed[at]} + packed[at + 1] * size_t{256} + 1;
                at += 2;
            }
            taken = at;
            for (size_t i = 0; i < fresh; ++i) Put(packed[freshAt + i], plain);
            if (repeated && distance > m_history.size()) return Outcome::Damaged;
            // The history grows with each byte, so a fixed distance moves along by itself. A
            // distance shorter than the run repeats its own output: distance 1 gives the last byte
            // again and again.
            for (size_t i = 0; i < repeated; ++i) Put(m_history[m_history.size() - distance], plain);
        }
        packed.erase(packed.begin(), packed.begin() + static_cast<ptrdiff_t>(taken));
        // The greatest distance is 255 + 255 * 256 + 1 = 65536, exactly kChunk, so that much must
        // stay. Waiting for four chunks saves moving the history on every call.
        if (m_history.size() > 4 * kChunk) m_history.erase(m_history.begin(), m_history.end() - kChunk);
        return outcome;
    }

private:
    // The byte comes by value because growing m_history may move the place it was read from.
    void Put(uint8_t byte, std::vector<uint8_t>& plain) {
        plain.push_back(byte);
        m_history.push_back(byte);
    }
    std::vector<uint8_t> m_history;
};

W2dSource::W2dSource(ByteStream stream) : m_stream(std::move(stream)) {}
W2dSource::~W2dSource() = default;

const uint8_t* W2dSource::End() {
    m_ok = false;
    m_before += m_buffer.size();
    m_buffer.clear();
    m_at = 0;
    return kNothing;
}

bool W2dSource::Gather(size_t count) {
    // Moves the unread bytes, so pointers from Piece become invalid. A failure here leaves m_ok
    // alone, which lets Peek and Ahead find the end without ending the source.
    m_buffer.erase(m_buffer.begin(), m_buffer.begin() + static_cast<ptrdiff_t>(m_at));
    m_before += m_at;
    m_at = 0;
    while (m_ok && m_buffer.size() < count)
        if (!Fill()) return false;
    return m_ok;
}

/// Adds some bytes to the buffer, or at least gets nearer to them.
bool W2dSource::Fill() {
    std::vector<uint8_t>& target = m_unpacker ? m_packed : m_buffer;
    if (m_unpacker && !m_packed.empty()) {
        const size_t packed = m_packed.size(), plain = m_buffer.size();
        const auto outcome = m_unpacker->Unpack(m_packed, m_buffer);
        if (outcome == Unpacker::Outcome::Damaged) return false;
        // Without progress on either side the unpacker lacks input, so control falls through to
        // the stream; returning true would make Gather loop forever.
        if (outcome == Unpacker::Outcome::More && (m_packed.size() < packed || m_buffer.size() > plain)) return true;
        if (outcome == Unpacker::Outcome::Done) {
            m_unpacker.reset();
            // The brace may not have been read yet. It is swallowed here, and the bytes behind it
            // are plain again.
            if (m_packed.empty()) {
                m_packed.resize(1);
                if (m_stream(m_packed) == 0) return false;
            }
            if (m_packed[0] != '}') return false;
            m_buffer.insert(m_buffer.end(), m_packed.begin() + 1, m_packed.end());
            m_packed.clear();
            return true;
        }
    }
    const size_t had = target.size();
    target.resize(had + kChunk);
    const size_t got = m_stream(std::span(target).subspan(had));
    target.resize(had + got);
    return got > 0;
}

void W2dSource::Skip(uint64_t count) {
    while (count > 0 && m_ok) {
        // Goes buffer by buffer, so a long skip needs no more memory than a short one.
        const uint64_t step = std::min<uint64_t>(count, m_buffer.size() - m_at);
        m_at += static_cast<size_t>(step);
        count -= step;
        if (count > 0 && !Gather(1)) End();
    }
}

int W2dSource::Ahead(size_t distance) {
    if (distance > kFarthestLook) return -1;
    // Gather sets m_at to 0, so the index is worked out only after it has run.
    return m_buffer.size() - m_at > distance || Gather(distance + 1) ? m_buffer[m_at + distance] : -1;
}

void W2dSource::BeginBlock(bool zlib) {
    if (m_unpacker) {  // blocks don't nest
        End();
        return;
    }
    // Bytes read beyond the block's start are packed ones and change buffers. Those before m_at
    // stay, which keeps Position() unchanged.
    m_packed.assign(m_buffer.begin() + static_cast<ptrdiff_t>(m_at), m_buffer.end());
    m_buffer.resize(m_at);
    if (zlib) m_unpacker = std::make_unique<Inflater>();
    else m_unpacker = std::make_unique<LzUnpacker>();
}
