extern "C" {  // the header is written for C only
#include <libeot/libeot.h>
}

#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <fstream>
#include <iterator>

#include "platform/files.h"
#include "platform/gdi/font_face.h"
#include "platform/text.h"

namespace {

constexpr uint32_t kSubset = 1, kCompressed = 4, kMasked = 0x10000000;
// Bounds both the file that Load reads and the output of the child process.
constexpr size_t kMaxFontBytes = size_t{256} << 20;

// Lowest byte first. Nothing checks the bounds, so at + 3 must lie within the bytes; the minimum
// size in IsEmbeddedStream covers the fields that Unpack reads.
uint32_t Little32(const std::vector<uint8_t>& bytes, size_t at) {
    return bytes[at] | uint32_t{bytes[at + 1]} << 8 | uint32_t{bytes[at + 2]} << 16 | uint32_t{bytes[at + 3]} << 24;
}

// The fixed part of the header takes 82 bytes. The two bytes compared are the 0x504C that
// MakeEmbeddedFont writes at offset 34, low byte first.
bool IsEmbeddedStream(const std::vector<uint8_t>& bytes) {
    return bytes.size() > 82 && bytes[34] == 0x4C && bytes[35] == 0x50;
}

/// The decompressor crashes on damaged streams, so it works in a child process of its own; empty when it fails.
std::vector<uint8_t> Decompress(const std::vector<uint8_t>& stream, uint32_t total) {
    // The child inherits this memory file, and its result comes back through it.
    const int output = memfd_create("font", MFD_CLOEXEC);
    if (output < 0) return {};
    const pid_t child = fork();
    if (child == 0) {
        // Handlers inherited from the parent must not run in the child; a crash shall simply end
        // it and show up in the status.
        for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) std::signal(signal, SIG_DFL);
        const rlimit noCore{0, 0}, seconds{20, 20}, size{kMaxFontBytes, kMaxFontBytes};
        setrlimit(RLIMIT_CORE, &noCore);
        // A stream that keeps the decompressor busy forever ends the child after 20 seconds of
        // processor time.
        setrlimit(RLIMIT_CPU, &seconds);
        setrlimit(RLIMIT_FSIZE, &size);
        EOTMetadata metadata{};
        uint8_t* font = nullptr;
        unsigned fontSize = 0;
        const bool good = EOT2ttf_buffer(stream.data(), total, &metadata, &font, &fontSize) == EOT_SUCCESS && font &&
                          write(output, font, fontSize) == static_cast<ssize_t>(fontSize);
        // Leaves without the exit handlers and stream buffers copied from the parent, which would
        // otherwise run or be written twice.
        _exit(good ? 0 : 1);
    }
    int status = 1;
    // Repeats the wait when a signal interrupts it. If fork or the wait fails, status keeps its 1
    // and the result is empty.
    while (child > 0 && waitpid(child, &status, 0) < 0 && errno == EINTR) {}
    std::vector<uint8_t> bytes;
    struct stat file{};
    if (child > 0 && status == 0 && fstat(output, &file) == 0) {
        bytes.resize(static_cast<size_t>(file.st_size));
        // Reads from offset 0 explicitly, because parent and child share the file position and the
        // child's write has moved it to the end.
        if (pread(output, bytes.data(), bytes.size(), 0) != file.st_size) bytes.clear();
    }
    close(output);
    return bytes;
}

/// The font inside an embedded-font stream; empty when it is damaged.
std::vector<uint8_t> Unpack(const std::vector<uint8_t>& stream, bool& subset) {
    const uint32_t total = Little32(stream, 0), size = Little32(stream, 4), flags = Little32(stream, 12);
    subset = flags & kSubset;
    // The order matters: only after size > total is ruled out can the unsigned difference not wrap
    // around. With total 1000 and size 900 the font is the bytes 100 to 999.
    if (total > stream.size() || size > total || total - size < 82) return {};
    // The library gets the stream with its header, so neither the cut nor the unmasking below
    // applies to compressed fonts.
    if (flags & kCompressed) return Decompress(stream, total);
    std::vector<uint8_t> bytes(stream.begin() + (total - size), stream.begin() + total);
    if (flags & kMasked)
        for (uint8_t& byte : bytes) byte ^= 0x50;
    return bytes;
}

class Writer {
public:
    std::vector<uint8_t> bytes;
    void Little(uint64_t value, int size) {
        for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    }
    void Big(uint64_t value, int size) {
        for (int i = size - 1; i >= 0; --i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    }
    void Raw(const uint8_t* data, size_t size) { bytes.insert(bytes.end(), data, data + size); }
    /// Size in bytes, UTF-16, then two bytes of padding.
    void Name(const std::u16string& name) {
        // Counts bytes, not characters: "Regular" gives 14. An empty name is just four zero bytes.
        Little(name.size() * 2, 2);
        for (const char16_t unit : name) Little(unit, 2);
        Little(0, 2);
    }
};

/// The face as a font file of its own, also when it comes from a collection.
std::vector<uint8_t> WholeFont(const FontFace& face) {
    const std::vector<uint32_t> tags = face.TableTags();
    std::vector<std::vector<uint8_t>> tables;
    bool outlinesAreCff = false;
    for (const uint32_t tag : tags) {
        tables.push_back(face.Table(tag));
        outlinesAreCff |= tag == 0x43464620;
    }
    const size_t count = tags.size();
    // Ends as the whole part of the binary logarithm of count. Ten tables give 3, and the header
    // fields become 16 * 8 = 128, 3 and 160 - 128 = 32.
    int log = 0;
    while ((size_t{2} << log) <= count) ++log;
    Writer out;
    out.Big(outlinesAreCff ? 0x4F54544F : 0x00010000, 4);
    out.Big(count, 2);
    out.Big(size_t{16} << log, 2);
    out.Big(static_cast<uint64_t>(log), 2);
    out.Big(count * 16 - (size_t{16} << log), 2);
    // The directory precedes the data, so offsets are worked out ahead; they hold only if the loop
    // below pads each table to 4 bytes in the same way.
    size_t offset = 12 + 16 * count;
    for (size_t i = 0; i < count; ++i) {
        uint32_t sum = 0;
        // Adds big-endian 32-bit words modulo 2^32, with a short last word filled up by zeros: 00
        // 01 00 02 03 gives 0x00010002 + 0x03000000 = 0x03010002.
        for (size_t at = 0; at < tables[i].size(); ++at) sum += uint32_t{tables[i][at]} << (24 - at % 4 * 8);
        out.Big(tags[i], 4);
        out.Big(sum, 4);
        out.Big(offset, 4);
        out.Big(tables[i].size(), 4);
        offset += (tables[i].size() + 3) / 4 * 4;
    }
    for (const auto& table : tables) {
        out.Raw(table.data(), table.size());
        out.bytes.resize((out.bytes.size() + 3) / 4 * 4);
    }
    return out.bytes;
}

}  // namespace

Result<std::shared_ptr<const PrivateFont>> PrivateFont::Load(const std::string& path, const std::string& faceName) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    if (!file) return Error{path + ": the font can't be opened."};
    // The file was opened at its end, so this is its size, or -1 on failure; it is checked before
    // memory is reserved for it.
    const auto size = static_cast<std::streamoff>(file.tellg());
    if (size <= 0 || size > static_cast<std::streamoff>(kMaxFontBytes)) return Error{path + ": this is no font."};
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    file.seekg(0);
    if (!file.read(reinterpret_cast<char*>(bytes.data()), size)) return Error{path + ": the font can't be read."};

    const std::shared_ptr<PrivateFont> font(new PrivateFont);
    // An unusable stream comes back empty, Open is skipped, and the missing face leads to the
    // error below.
    if (IsEmbeddedStream(bytes)) bytes = Unpack(bytes, font->m_subset);
    if (!bytes.empty()) font->m_face = FontFace::Open(std::move(bytes), faceName);
    if (!font->m_face) return Error{path + ": the font is damaged or of an unknown kind."};
    return std::shared_ptr<const PrivateFont>(font);
}

Result<std::string> MakeEmbeddedFont(const LogFont& description) {
    const std::string& faceName = description.faceName;
    const auto faces = FindFaces(description);
    if (faces.empty()) return Error{faceName + ": the font is not installed."};
    const FontFace& face = *faces.front();  // that of a drawing, if one has it
    const std::vector<uint8_t> os2 = face.Table(0x4F532F32), head = face.Table(0x68656164);
    // Covers the fixed offsets read below; only the bytes 78 to 85 of os2 may be missing.
    if (os2.size() < 78 || head.size() < 54) return Error{faceName + ": this kind of font can't be embedded."};
    const int permissions = os2[8] << 8 | os2[9];
    // The low four bits refuse only when they are exactly 2: 0x0002 is refused, 0x0006 passes, and
    // 0x0200 is refused whatever the rest says.
    if ((permissions & 0xF) == 2 || permissions & 0x200) return Error{faceName + ": its licence forbids embedding."};

    const std::vector<uint8_t> font = WholeFont(face);
    const std::u16string name = ToUtf16(faceName);
    // Font tables are big-endian, the stream is little-endian, so values are read with this and
    // written with Little.
    const auto big = [](const std::vector<uint8_t>& table, size_t at) {
        return uint32_t{table[at]} << 24 | uint32_t{table[at + 1]} << 16 | uint32_t{table[at + 2]} << 8 | table[at + 3];
    };
    Writer out;
    out.Little(0, 4);  // the whole size, filled in below
    out.Little(font.size(), 4);
    out.Little(0x00020001, 4);
    out.Little(0, 4);            // neither compressed nor masked nor a subset
    out.Raw(&os2[32], 10);       // panose
    out.Little(1, 1);            // default character set
    out.Little(face.IsItalic(), 1);
    out.Little(static_cast<uint64_t>(os2[4] << 8 | os2[5]), 4);
    out.Little(static_cast<uint64_t>(permissions), 2);
    out.Little(0x504C, 2);
    for (size_t at = 42; at < 58; at += 4) out.Little(big(os2, at), 4);
    // Shorter tables lack these two fields, and zeros take their place.
    for (size_t at = 78; at < 86; at += 4) out.Little(os2.size() >= 86 ? big(os2, at) : 0, 4);
    // Copied from the face's table, whose bytes WholeFont passes on unchanged.
    out.Little(big(head, 8), 4);
    out.Little(0, 8);  // reserved
    out.Little(0, 8);
    out.Little(0, 2);
    out.Name(name);
    out.Name(u"Regular");
    out.Name(u"");
    out.Name(name);
    out.Little(0, 2);  // usable everywhere
    out.Raw(font.data(), font.size());
    // Possible only now that everything is appended; a size of 0x12345 becomes 45 23 01 00.
    for (size_t i = 0; i < 4; ++i) out.bytes[i] = static_cast<uint8_t>(out.bytes.size() >> 8 * i);
    return std::string(out.bytes.begin(), out.bytes.end());
}

Status WriteEmbeddedFont(const std::string& faceName, const std::string& path) {
    const auto stream = MakeEmbeddedFont({.faceName = faceName});
    // When no stream could be made, its error is passed on and nothing is saved.
    return stream ? SaveWholeFile(path, stream.Value()) : Status(stream.Failure());
}
