/*
 * Loads and saves the text, font and placement of a stamp. Read chooses by the file's ending: .lbl
 * files have fixed offsets and go through ReadLabel, others are read item by item through
 * ReadStamp, and the caller's state changes only after success. Write makes the second kind, so
 * its order of items must match ReadStamp. Numbers are raw bytes and may contain line ends
 * themselves, so they are taken by size and the line end behind them is skipped separately.
 */
#include "render/stamps/stamp_file.h"

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>

#include "platform/files.h"
#include "platform/text.h"

static_assert(std::endian::native == std::endian::little, "stamp files hold little-endian numbers");

namespace {

constexpr uint64_t kLargestFile = 1 << 24;

/// Takes one item after the other. After the end there are zeros and empty texts, and Ok() is false.
class StampReader {
public:
    explicit StampReader(std::string_view data) : m_rest(data) {}
    bool Ok() const { return m_ok; }
    size_t Left() const { return m_rest.size(); }

    std::string_view Take(size_t count) {
        // Asking for too much drops the rest as well, so later numbers come out as zero and
        // nothing is read from the wrong place.
        if (count > m_rest.size()) {
            m_ok = false;
            m_rest = {};
            return {};
        }
        const std::string_view taken = m_rest.substr(0, count);
        m_rest.remove_prefix(count);
        return taken;
    }
    template <class T>
    T Number() {
        T value{};
        if (const std::string_view bytes = Take(sizeof value); !bytes.empty()) std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
    /// Up to the line's end: LF, or CR with the byte behind it.
    std::string_view Line() {
        const size_t end = m_rest.find_first_of("\r\n");
        // Without a line end this asks for one byte too many on purpose, which turns Ok() false.
        if (end == m_rest.npos) return Take(m_rest.size() + 1);
        const std::string_view line = Take(end);
        // The smaller count keeps a CR at the very end of the data from counting as damage.
        Take(std::min<size_t>(m_rest[0] == '\r' ? 2 : 1, m_rest.size()));
        return line;
    }
    std::string CountedText() {
        uint32_t length = Length();
        // FF FE FF 02 41 00 42 00 is "AB": the first three bytes give kUtf16, then 2 is the length
        // in 16-bit units, so four bytes of text follow.
        if (length != kUtf16) return FromStored(Take(length));
        length = Length();
        const std::string_view bytes = Take(size_t{length} * 2);
        std::u16string text(bytes.size() / 2, u'\0');
        if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
        return ToUtf8(text);
    }

private:
    static constexpr uint32_t kUtf16 = 0xFFFFFFFF;  // in place of a length, which then follows
    uint32_t Length() {
        // Up to 254 in one byte; FF leads to two bytes, and FFFF there leads to four.
        if (const auto length = Number<uint8_t>(); length != 0xFF) return length;
        const auto length = Number<uint16_t>();
        return length == 0xFFFE ? kUtf16 : length == 0xFFFF ? Number<uint32_t>() : length;
    }

    std::string_view m_rest;
    bool m_ok = true;
};

class StampWriter {
public:
    void Item(std::string_view bytes) {
        m_bytes += bytes;
        m_bytes += '\n';
    }
    template <class T>
    void Number(T value) {
        Item({reinterpret_cast<const char*>(&value), sizeof value});
    }
    void CountedText(const std::string& text) {
        std::string length(1, static_cast<char>(std::min<size_t>(text.size(), 0xFF)));
        // The low byte comes first: a length of 300 is stored as FF 2C 01.
        if (text.size() >= 0xFF) length.append({static_cast<char>(text.size()), static_cast<char>(text.size() >> 8)});
        Item(length + text);
    }
    /// The last item has no line end.
    std::string_view Bytes() const { return std::string_view(m_bytes).substr(0, m_bytes.size() - 1); }

private:
    std::string m_bytes;
};

/// The numbers behind the face name, in the order of the file.
template <class State, class Each>
void ForNumbers(State& s, Each&& each) {
    // Reading and writing share this list, so both keep one order; the members' types decide how
    // many bytes a number takes.
    each(s.m_nRotationMode), each(s.m_nCharRotation), each(s.m_nBaselineRotation);
    each(s.m_fCharSpacing), each(s.m_fLineSpacing);
    each(s.m_nAnchor), each(s.m_fOffsetX), each(s.m_fOffsetY), each(s.m_nPattern);
}

bool ReadStamp(std::string_view data, CStampState& state, float& width, float& height) {
    StampReader file(data);
    const auto number = [&file]<class T>(T& value) {
        value = file.Number<T>();
        file.Line();
    };
    int count = 0, italic = 0;
    number(count);
    // Each line takes at least its line end, so a count above the bytes left can't be right.
    if (count < 0 || static_cast<size_t>(count) > file.Left()) return false;
    for (int i = 0; i < count && file.Ok(); ++i) state.m_Lines.push_back(FromStored(file.Line()));
    number(italic);
    state.m_bItalic = (italic & 0xFF) != 0;
    number(state.m_nFontSize);
    number(state.m_nWeight);
    state.m_strFaceName = file.CountedText();
    file.Line();
    ForNumbers(state, number);
    number(width);
    // No line end follows the last number, and looking for one would make Ok() false.
    height = file.Number<float>();
    return file.Ok();
}

void ReadLabel(std::string data, CStampState& state) {
    constexpr size_t kSize = 2172, kFace = 32, kFaceSize = 32, kText = 172, kTextSize = 2000;
    data.resize(kSize);  // what a short file lacks is zero
    // The second argument only names the type to read.
    const auto at = [&data]<class T>(size_t offset, T) { return StampReader(std::string_view(data).substr(offset)).Number<T>(); };
    state.m_nWeight = at(20, int32_t{});
    state.m_strFaceName = ReadField({&data[kFace], kFaceSize});
    // 60 in the file becomes 12; fractions are cut off.
    state.m_nFontSize = at(64, int32_t{}) / 5;
    state.m_nBaselineRotation = at(116, int16_t{});
    state.m_nCharRotation = at(120, int16_t{});
    state.m_fCharSpacing = static_cast<float>(at(124, double{}));
    state.m_fLineSpacing = static_cast<float>(at(132, double{}));
    state.m_nPattern = at(142, uint8_t{});
    state.m_fOffsetX = static_cast<float>(at(148, double{}));
    state.m_fOffsetY = static_cast<float>(at(156, double{}));
    state.m_nRotationMode = CStampState::kCharacters;
    std::string text = ReadField({&data[kText], kTextSize});
    if (text.empty()) return;
    // An LF at the end of the text leaves an empty last line, which is kept.
    for (size_t end; (end = text.find('\n')) != text.npos; text.erase(0, end + 1)) state.m_Lines.push_back(text.substr(0, end));
    state.m_Lines.push_back(text);
}

}  // namespace

Status CPersistStampState::Read(const std::string& path, CStampState& state) {
    auto data = ReadWholeFile(path, kLargestFile);
    if (!data) return data.Failure();
    CStampState read;
    // The size that labels get, as ReadLabel doesn't set one.
    float width = 30, height = 42;
    if (path.size() > 4 && SameNoCase(path.substr(path.size() - 4), ".lbl")) ReadLabel(std::move(data.Value()), read);
    else if (!ReadStamp(data.Value(), read, width, height)) return Error{path + ": the stamp file is damaged."};
    state = std::move(read);
    m_fStampWidth = width;
    m_fStampHeight = height;
    return {};
}

Status CPersistStampState::Write(const std::string& path, const CStampState& state) const {
    StampWriter file;
    const auto number = [&file](auto value) { file.Number(value); };
    // The cast fixes the count at four bytes, which ReadStamp expects; a size_t may be wider.
    number(static_cast<int32_t>(state.m_Lines.size()));
    for (const std::string& line : state.m_Lines) file.Item(ToStored(line));
    number(int32_t{state.m_bItalic});
    number(state.m_nFontSize);
    number(state.m_nWeight);
    file.CountedText(ToStored(state.m_strFaceName));
    ForNumbers(state, number);
    number(m_fStampWidth);
    number(m_fStampHeight);
    return SaveWholeFile(path, file.Bytes());
}
