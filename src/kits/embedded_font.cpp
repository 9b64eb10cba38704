#include "kits/embedded_font.h"

#include <QCoreApplication>

#include <algorithm>
#include <array>
#include <bit>
#include <chrono>
#include <cstdint>
#include <vector>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"

namespace {

constexpr size_t kMaxStream = 64 << 20;
constexpr size_t kFixedHeaderSize = 82;
constexpr size_t kMagicOffset = 34;
constexpr uint32_t kMagic = 0x504C;
constexpr uint32_t kVersion = 0x00020001;
constexpr uint32_t kFlagSubset = 0x1, kFlagPacked = 0x4, kFlagMasked = 0x10000000;
constexpr char kMask = 0x50;

// Numbers at a place of the data; 0 beyond its end.
uint32_t Big(std::string_view data, size_t at, int bytes) {
    if (at > data.size() || data.size() - at < static_cast<size_t>(bytes)) return 0;
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value = value << 8 | static_cast<uint8_t>(data[at + static_cast<size_t>(i)]);
    return value;
}
uint32_t Little(std::string_view data, size_t at, int bytes) {
    if (at > data.size() || data.size() - at < static_cast<size_t>(bytes)) return 0;
    uint32_t value = 0;
    for (int i = bytes; i-- > 0;) value = value << 8 | static_cast<uint8_t>(data[at + static_cast<size_t>(i)]);
    return value;
}
void Put(std::string& out, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) out += static_cast<char>(value >> (8 * i));
}

void PutBig(std::string& out, uint32_t value, int bytes) {
    while (bytes-- > 0) out += static_cast<char>(value >> (8 * bytes));
}

bool IsFontFile(std::string_view data) {
    return data.starts_with(std::string_view("\0\1\0\0", 4)) || data.starts_with("OTTO") || data.starts_with("true");
}

std::string_view Table(std::string_view font, std::string_view tag) {
    const uint32_t count = Big(font, 4, 2);
    for (uint32_t i = 0; i < count; ++i) {
        const size_t entry = 12 + size_t{16} * i;
        if (entry + 16 > font.size()) break;
        if (font.substr(entry, 4) != tag) continue;
        const size_t at = Big(font, entry + 8, 4);
        return at < font.size() ? font.substr(at, Big(font, entry + 12, 4)) : std::string_view();
    }
    return {};
}

/// A text of the name table in Windows' Unicode form, little endian.
std::string NameOfFont(std::string_view names, uint32_t id) {
    constexpr uint32_t kWindows = 3, kUnicode = 1, kEnglishUs = 0x409;
    std::string found;
    for (uint32_t i = 0; i < Big(names, 2, 2); ++i) {
        const size_t record = 6 + size_t{12} * i;
        if (record + 12 > names.size()) break;
        if (Big(names, record, 2) != kWindows || Big(names, record + 2, 2) != kUnicode || Big(names, record + 6, 2) != id) {
            continue;
        }
        const size_t at = Big(names, 4, 2) + size_t{Big(names, record + 10, 2)};
        if (at >= names.size()) continue;
        const std::string_view text = names.substr(at, Big(names, record + 8, 2));
        const bool english = Big(names, record + 4, 2) == kEnglishUs;
        if (!found.empty() && !english) continue;
        found.clear();
        for (size_t k = 0; k + 1 < text.size(); k += 2) {
            found += text[k + 1];
            found += text[k];
        }
        if (english) break;
    }
    return found;
}

/// By a program of its own, which a damaged stream may bring down.
Result<std::string> Unpack(std::string_view stream) {
    constexpr std::chrono::seconds kTimeLimit{20};
    const auto folder = MakeTempFolder(PrivateTempFolder(), "font");
    if (!folder) return folder.Failure();
    const std::string packed = JoinPath({folder.Value(), "packed"}), unpacked = JoinPath({folder.Value(), "font"});
    const Status saved = SaveWholeFile(packed, stream);
    Result<std::string> font = Error{"The embedded font is damaged."};
    if (saved) {
        ProcessRequest request;
        request.arguments = {JoinPath({QCoreApplication::applicationDirPath().toStdString(), "unpackfont"}), packed, unpacked};
        request.timeLimit = kTimeLimit;
        const auto code = RunToEnd(request);
        if (!code) {
            font = code.Failure();
        } else if (code.Value() == 0) {
            font = ReadWholeFile(unpacked, kMaxStream);
        }
    } else {
        font = saved.Failure();
    }
    DeleteFolder(folder.Value());
    if (font && !IsFontFile(font.Value())) return Error{"The embedded font is damaged."};
    return font;
}

}  // namespace

Result<EmbeddedFontData> UnpackEmbeddedFont(std::string_view stream) {
    if (stream.size() > kMaxStream) return Error{"The embedded font is too large."};
    if (IsFontFile(stream)) return EmbeddedFontData{std::string(stream), false};
    const uint32_t total = Little(stream, 0, 4), fontSize = Little(stream, 4, 4), flags = Little(stream, 12, 4);
    if (Little(stream, kMagicOffset, 2) != kMagic || total > stream.size() || total < kFixedHeaderSize ||
        fontSize > total - kFixedHeaderSize) {
        return Error{"The file holds no embedded font."};
    }
    const bool subsetted = (flags & kFlagSubset) != 0;
    if ((flags & kFlagPacked) != 0) {
        auto font = Unpack(stream.substr(0, total));
        if (!font) return font.Failure();
        return EmbeddedFontData{std::move(font.Value()), subsetted};
    }
    std::string font(stream.substr(total - fontSize, fontSize));
    if ((flags & kFlagMasked) != 0) {
        for (char& c : font) c ^= kMask;
    }
    if (!IsFontFile(font)) return Error{"The embedded font is damaged."};
    return EmbeddedFontData{std::move(font), subsetted};
}

Result<std::string> MakeEmbeddedFont(std::string_view font) {
    constexpr uint32_t kRestricted = 0x2, kOtherRights = 0xC, kBitmapsOnly = 0x200;
    if (!IsFontFile(font) || font.size() > kMaxStream) return Error{"This kind of font can't be embedded."};
    const std::string_view os2 = Table(font, "OS/2"), head = Table(font, "head"), names = Table(font, "name");
    if (os2.size() < 78 || head.size() < 54) return Error{"The font lacks the tables that embedding needs."};
    const uint32_t rights = Big(os2, 8, 2);
    // The least restrictive of the rights counts.
    if (((rights & kRestricted) != 0 && (rights & kOtherRights) == 0) || (rights & kBitmapsOnly) != 0) {
        return Error{"The font's licence does not allow to embed it."};
    }

    std::string out;
    Put(out, 0, 4);  // the whole size, below
    Put(out, static_cast<uint32_t>(font.size()), 4);
    Put(out, kVersion, 4);
    Put(out, 0, 4);
    out += os2.substr(32, 10);
    Put(out, static_cast<uint32_t>(CharacterSetOfFont(font)), 1);
    Put(out, Big(os2, 62, 2) & 1, 1);  // italic
    Put(out, Big(os2, 4, 2), 4);       // weight
    Put(out, rights, 2);
    Put(out, kMagic, 2);
    for (size_t at = 42; at < 58; at += 4) Put(out, Big(os2, at, 4), 4);
    Put(out, Big(os2, 78, 4), 4);
    Put(out, Big(os2, 82, 4), 4);
    Put(out, Big(head, 8, 4), 4);
    for (int i = 0; i < 4; ++i) Put(out, 0, 4);
    Put(out, 0, 2);
    for (const uint32_t id : {1u, 2u, 5u, 4u}) {  // family, style, version, full name
        const std::string name = NameOfFont(names, id);
        Put(out, static_cast<uint32_t>(name.size()), 2);
        out += name;
        Put(out, 0, 2);
    }
    Put(out, 0, 2);  // no restriction to places
    out += font;
    std::string size;
    Put(size, static_cast<uint32_t>(out.size()), 4);
    out.replace(0, 4, size);
    return out;
}

std::string RenameFont(std::string_view font, const std::string& family) {
    if (!IsFontFile(font)) return {};
    struct Entry {
        std::string tag, check;
        std::string_view data;
    };
    constexpr uint32_t kFamily = 1, kStyle = 2, kFullName = 4, kPostScriptName = 6;
    std::string names, texts;
    PutBig(names, 0, 2);
    PutBig(names, 4, 2);
    PutBig(names, 6 + 4 * 12, 2);
    for (const uint32_t id : {kFamily, kStyle, kFullName, kPostScriptName}) {
        std::string text;
        for (const char16_t c : ToUtf16(id == kStyle ? "Regular" : family)) PutBig(text, c, 2);
        for (const uint32_t value : {3u, 1u, 0x409u, id}) PutBig(names, value, 2);  // Windows, Unicode, English
        PutBig(names, static_cast<uint32_t>(text.size()), 2);
        PutBig(names, static_cast<uint32_t>(texts.size()), 2);
        texts += text;
    }
    names += texts;

    std::vector<Entry> tables{{"name", std::string(4, '\0'), names}};
    for (uint32_t i = 0; i < Big(font, 4, 2); ++i) {
        const size_t entry = 12 + size_t{16} * i;
        if (entry + 16 > font.size()) break;
        const std::string_view tag = font.substr(entry, 4);
        if (const auto data = Table(font, tag); !data.empty() && tag != "name")
            tables.push_back({std::string(tag), std::string(font.substr(entry + 4, 4)), data});
    }
    std::ranges::sort(tables, {}, &Entry::tag);

    const auto count = static_cast<uint32_t>(tables.size());
    const auto power = static_cast<uint32_t>(std::bit_width(count)) - 1;
    std::string out(font.substr(0, 4)), data;
    for (const uint32_t value : {count, 16u << power, power, 16 * count - (16u << power)}) PutBig(out, value, 2);
    for (const Entry& table : tables) {
        out += table.tag + table.check;
        PutBig(out, static_cast<uint32_t>(12 + 16 * tables.size() + data.size()), 4);
        PutBig(out, static_cast<uint32_t>(table.data.size()), 4);
        data += table.data;
        if (data.size() > 2 * font.size() + names.size()) return {};  // damaged: tables that lie in one another
        data.resize((data.size() + 3) / 4 * 4);
    }
    return out + data;
}

int CharacterSetOfFont(std::string_view font) {
    // By the bits of the code pages that a font declares.
    static constexpr std::array<std::pair<int, int>, 16> kSets{{{0, 0}, {31, 2}, {1, 238}, {2, 204}, {3, 161}, {4, 162},
                                                                {5, 177}, {6, 178}, {7, 186}, {8, 163}, {16, 222},
                                                                {17, 128}, {18, 134}, {19, 129}, {20, 136}, {21, 130}}};
    const uint32_t pages = Big(Table(font, "OS/2"), 78, 4);
    for (const auto& [bit, set] : kSets) {
        if ((pages >> bit & 1) != 0) return set;
    }
    return 0;
}
