/*
 * Loads and saves stamps as a run of items parted by line ends, with raw binary numbers and text
 * side by side. Reading goes through StampReader, or by fixed offsets for ".lbl" labels, into a
 * scratch state that replaces the caller's only on success. Writing gathers the items in
 * StampWriter and saves them in one go. ForNumbers gives both directions the same field order, so
 * a field added there is read and written alike. The block's width and height are in the file too,
 * but are kept in CPersistStampState rather than in the state.
 */
#include "drawing/stamps/stamp_file.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <type_traits>

#include "platform/byte_reader.h"
#include "platform/files.h"
#include "platform/text.h"

static_assert(std::endian::native == std::endian::little, "stamp files hold little-endian numbers");

namespace {

constexpr uint64_t kLargestFile = 1 << 24;

class StampReader : public ByteReader {
public:
    explicit StampReader(std::string_view data)
        : ByteReader({reinterpret_cast<const uint8_t*>(data.data()), data.size()}) {}

    /// Up to the line's end: LF, or CR with the byte behind it.
    std::string Line() {
        std::string line;
        // Ok() is asked after the byte is taken, so what a failed read returns is not added to the
        // line.
        for (char c; (c = static_cast<char>(U8())) != '\n' && Ok(); line += c) {
            if (c != '\r') continue;
            // The byte behind a CR is dropped whatever it is. With none left the read is not
            // tried.
            if (Left() > 0) U8();
            break;
        }
        return line;
    }
    std::string Text(size_t length) {
        const auto bytes = Take(length);
        return {bytes.begin(), bytes.end()};
    }
    std::string CountedText() {
        const uint32_t length = Length();
        if (length != kUtf16) return FromStored(Text(length));
        std::u16string text;
        // The count is in UTF-16 units, not bytes. Ok() ends the loop where the data ends, however
        // large the count.
        for (uint32_t left = Length(); left > 0 && Ok(); --left) text += static_cast<char16_t>(U16());
        return ToUtf8(text);
    }

private:
    static constexpr uint32_t kUtf16 = 0xFFFFFFFF;  // in place of a length, which then follows
    // One byte up to 254; 0xFF says that two bytes follow, and 0xFFFF there that four follow. FF
    // 2C 01 is 300. FF FE FF yields kUtf16, after which CountedText calls again for the real
    // length.
    uint32_t Length() {
        if (const uint8_t length = U8(); length != 0xFF) return length;
        const uint16_t length = U16();
        return length == 0xFFFE ? kUtf16 : length == 0xFFFF ? U32() : length;
    }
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
    each(s.m_nRotationMode), each(s.m_nCharRotation), each(s.m_nBaselineRotation);
    each(s.m_fCharSpacing), each(s.m_fLineSpacing);
    each(s.m_nAnchor), each(s.m_fOffsetX), each(s.m_fOffsetY), each(s.m_nPattern);
}

// Fills the state as it goes, so after a failure it is half filled; Read passes a scratch one.
bool ReadStamp(std::string_view data, CStampState& state, float& width, float& height) {
    StampReader file(data);
    const auto number = [&file](auto& value) {
        // Numbers are taken by size, not up to a line end, because a value such as 10 holds the
        // byte of an LF itself.
        value = std::bit_cast<std::remove_reference_t<decltype(value)>>(file.U32());
        file.Line();
    };
    int count = 0, italic = 0;
    number(count);
    // Each line takes at least one byte, its line end, so a count above the bytes left can't be
    // true.
    if (count < 0 || static_cast<size_t>(count) > file.Left()) return false;
    for (int i = 0; i < count && file.Ok(); ++i) state.m_Lines.push_back(FromStored(file.Line()));
    number(italic);
    // Only the low byte decides: 256 reads as upright.
    state.m_bItalic = (italic & 0xFF) != 0;
    number(state.m_nFontSize);
    number(state.m_nWeight);
    state.m_strFaceName = file.CountedText();
    file.Line();
    ForNumbers(state, number);
    number(width);
    // No line end is asked for behind the last number, and bytes after it are ignored.
    height = file.F32();
    return file.Ok();
}

void ReadLabel(std::string data, CStampState& state) {
    // 172 + 2000 is the end of the last field below, so all offsets lie within the data whatever
    // the file's length.
    data.resize(2172);  // what a short file lacks is zero
    StampReader label(data);
    const auto at = [&label](size_t offset) -> StampReader& {
        label.MoveTo(offset);
        return label;
    };
    const auto decimal = [&at](size_t offset) {
        return static_cast<float>(std::bit_cast<double>(at(offset).Little(8)));
    };
    state.m_nWeight = at(20).I32();
    state.m_strFaceName = ReadField(at(32).Text(32));
    state.m_nFontSize = at(64).I32() / 5;
    // The cast restores the sign: 0xFE3E becomes -450.
    state.m_nBaselineRotation = static_cast<int16_t>(at(116).U16());
    state.m_nCharRotation = static_cast<int16_t>(at(120).U16());
    state.m_fCharSpacing = decimal(124);
    state.m_fLineSpacing = decimal(132);
    state.m_nPattern = at(142).U8();
    state.m_fOffsetX = decimal(148);
    state.m_fOffsetY = decimal(156);
    state.m_nRotationMode = CStampState::kCharacters;
    std::string text = ReadField(at(172).Text(2000));
    if (text.empty()) return;
    // What follows the last LF is a line even when empty: "A\n" gives "A" and "".
    for (size_t end; (end = text.find('\n')) != text.npos; text.erase(0, end + 1))
        state.m_Lines.push_back(text.substr(0, end));
    state.m_Lines.push_back(text);
}

}  // namespace

std::pair<float, float> CPersistStampState::TurnedSize(const CStampState& state) const {
    const bool characters = state.m_nRotationMode == CStampState::kCharacters;
    const double angle = (characters ? state.m_nCharRotation : state.m_nBaselineRotation) / 1800.0 * std::numbers::pi;
    const double along = std::abs(std::cos(angle)), across = std::abs(std::sin(angle));
    // Both sides of the block reach into both axes: 2 x 1 turned by 300, which is 30 degrees,
    // takes 2.23 x 1.87.
    return {static_cast<float>(m_fStampWidth * along + m_fStampHeight * across),
            static_cast<float>(m_fStampWidth * across + m_fStampHeight * along)};
}

Status CPersistStampState::Read(const std::string& path, CStampState& state) {
    auto data = ReadWholeFile(path, kLargestFile);
    if (!data) return data.Failure();
    CStampState read;
    // Labels hold no size and keep these values; ReadStamp overwrites them.
    float width = 30, height = 42;
    // The length test comes first because substr would throw for a path shorter than the ending.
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
    number(static_cast<int32_t>(state.m_Lines.size()));
    for (const std::string& line : state.m_Lines) file.Item(ToStored(line));
    // Widened because Number writes as many bytes as the type has, and ReadStamp takes four.
    number(int32_t{state.m_bItalic});
    number(state.m_nFontSize);
    number(state.m_nWeight);
    file.CountedText(ToStored(state.m_strFaceName));
    ForNumbers(state, number);
    number(m_fStampWidth);
    number(m_fStampHeight);
    return SaveWholeFile(path, file.Bytes());
}
