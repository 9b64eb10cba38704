#include "core/embedded_font.h"

#include <array>
#include <cstring>
#include <filesystem>

#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"

namespace {

/// The first of the code pages that a font declares, as a character set: 0 Western, 2 symbols, 238 Central European …
int CharacterSetOf(uint32_t codePages) {
    static constexpr std::array<std::pair<int, int>, 16> kSets{{{0, 0}, {31, 2}, {1, 238}, {2, 204}, {3, 161}, {4, 162},
                                                                {5, 177}, {6, 178}, {7, 186}, {8, 163}, {16, 222},
                                                                {17, 128}, {18, 134}, {19, 129}, {20, 136}, {21, 130}}};
    for (const auto& [bit, set] : kSets)
        if ((codePages >> bit & 1) != 0) return set;
    return 0;
}

}  // namespace

CEmbeddedFont::CEmbeddedFont(const std::string& path, std::string faceName, bool regular)
    : m_regular(regular), m_faceName(std::move(faceName)) {
    auto font = PrivateFont::Load(path, m_faceName);
    if (font) m_font = std::move(font.Value());
    else TraceLog("%s", font.Failure().text.c_str());
}

std::string EmbeddedFontFile() { return JoinPath({PrivateTempFolder(), "fontTmp"}); }

bool EmbedFontToFile(int& characterSet, const std::string& faceName) {
    constexpr size_t kCodePagesAt = 52;
    const std::string path = EmbeddedFontFile();
    std::error_code error;
    std::filesystem::remove(path, error);
    const Status written = WriteEmbeddedFont(faceName, path);
    const auto stream = ReadWholeFile(path);
    if (!written || !stream || stream.Value().size() < kCodePagesAt + 4) {
        TraceLog("%s", written ? "The embedded font can't be read." : written.Failure().text.c_str());
        std::filesystem::remove(path, error);
        return false;
    }
    uint32_t codePages = 0;
    std::memcpy(&codePages, stream.Value().data() + kCodePagesAt, sizeof codePages);
    characterSet = CharacterSetOf(codePages);
    return true;
}
