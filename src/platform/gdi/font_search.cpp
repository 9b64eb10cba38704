/*
 * Chooses font faces for a description by asking Fontconfig, and keeps what it opened for the
 * whole run. Find puts the description's own faces first and adds one installed face, picked by
 * Choose from the exact name, a substitute or the style. FindWith looks for a face that has one
 * given character. Both go through Match, which names a file, and Load, which opens it, and one
 * mutex guards the three maps they share.
 */
#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "platform/gdi/font_face.h"
#include "platform/log_file.h"
#include "platform/text.h"

namespace {

// The name is compared with the result of FoldCase as it stands, so a new entry must be written in
// folded form or it will never be found.
struct Substitute {
    std::string_view name;  // folded
    const char* family;
};

// Faces that drawings name -> faces with the same widths, else the closest in style.
constexpr Substitute kSubstitutes[] = {
    {"arial", "Liberation Sans"},          {"helvetica", "Liberation Sans"},
    {"arial narrow", "Liberation Sans Narrow"}, {"times new roman", "Liberation Serif"},
    {"times", "Liberation Serif"},         {"tms rmn", "Liberation Serif"},
    {"courier new", "Liberation Mono"},    {"courier", "Liberation Mono"},
    {"ms sans serif", "Liberation Sans"},  {"microsoft sans serif", "Liberation Sans"},
    {"arial unicode ms", "Liberation Sans"}, {"verdana", "DejaVu Sans"},
    {"tahoma", "Liberation Sans"},
    {"simsun", "Noto Serif CJK SC"},       {"nsimsun", "Noto Serif CJK SC"},
    {"宋体", "Noto Serif CJK SC"},         {"新宋体", "Noto Serif CJK SC"},
    {"fangsong", "Noto Serif CJK SC"},     {"fangsong_gb2312", "Noto Serif CJK SC"},
    {"仿宋", "Noto Serif CJK SC"},         {"仿宋_gb2312", "Noto Serif CJK SC"},
    {"kaiti", "Noto Serif CJK SC"},        {"kaiti_gb2312", "Noto Serif CJK SC"},
    {"楷体", "Noto Serif CJK SC"},         {"楷体_gb2312", "Noto Serif CJK SC"},
    {"simhei", "Noto Sans CJK SC"},        {"黑体", "Noto Sans CJK SC"},
    {"microsoft yahei", "Noto Sans CJK SC"}, {"微软雅黑", "Noto Sans CJK SC"},
    {"mingliu", "Noto Serif CJK TC"},      {"pmingliu", "Noto Serif CJK TC"},
    {"細明體", "Noto Serif CJK TC"},       {"新細明體", "Noto Serif CJK TC"},
    {"ms gothic", "Noto Sans CJK JP"},     {"ms pgothic", "Noto Sans CJK JP"},
    {"ｍｓ ゴシック", "Noto Sans CJK JP"}, {"ms mincho", "Noto Serif CJK JP"},
    {"ms pmincho", "Noto Serif CJK JP"},   {"ｍｓ 明朝", "Noto Serif CJK JP"},
    {"gulim", "Noto Sans CJK KR"},         {"dotum", "Noto Sans CJK KR"},
    {"malgun gothic", "Noto Sans CJK KR"}, {"batang", "Noto Serif CJK KR"},
};

const char* EastAsianFamily(uint8_t charSet) {
    switch (charSet) {
        case 128: return "Noto Sans CJK JP";
        case 129:
        case 130: return "Noto Sans CJK KR";
        case 136: return "Noto Sans CJK TC";
        case 134: return "Noto Sans CJK SC";
        default: return nullptr;
    }
}

/// What is left when a name says nothing: by the pitch and family of the description.
const char* FamilyByStyle(const LogFont& font) {
    // The character set goes before pitch and family, since the Liberation families named below
    // are no choice for East Asian text.
    if (const char* family = EastAsianFamily(font.charSet)) return family;
    // The low two bits and the high four are tested apart: 49 (0x31) passes both tests of this
    // line, while 18 (0x12) fails them and gets the serif face.
    if ((font.pitchAndFamily & 3) == 1 || (font.pitchAndFamily & 0xF0) == 48) return "Liberation Mono";
    if ((font.pitchAndFamily & 0xF0) == 16) return "Liberation Serif";
    return "Liberation Sans";
}

// An empty file means that nothing matched. sameName tells a real hit from the nearest font that
// Fontconfig offers in its place.
struct Found {
    std::string file;
    int index = 0;
    bool sameName = false;
};

class FontStore {
public:
    std::vector<std::shared_ptr<FontFace>> Find(const LogFont& font) {
        std::string name = FoldCase(font.faceName);
        // Dropped before the lookup, so "@SimSun" and "SimSun" share one entry and one face.
        if (name.starts_with('@')) name.erase(0, 1);  // the vertical variant
        std::vector<std::shared_ptr<FontFace>> faces;
        // These don't depend on the store's maps and are collected before the lock. Their place in
        // front matters: TextFont::Make takes its size from the first face.
        for (const auto& own : font.own) faces.push_back(own->Face());

        std::lock_guard lock(m_mutex);
        const bool bold = font.weight >= 600;
        // The key holds all that Choose looks at, including the character set and pitch that
        // FamilyByStyle reads. A new input to that choice must join the key, or descriptions that
        // differ in it would share a face. Size is left out because faces are unscaled.
        auto& installed = m_installed[{name, bold, font.italic, font.charSet, font.pitchAndFamily}];
        // An entry left null by a failed choice is tried again on the next call. A filled one
        // skips this block, so a replacement is logged once for each key.
        if (!installed) {
            installed = Choose(font, name, bold);
            if (installed && FoldCase(installed->Name()) != name)
                TraceLog("Font \"%s\" is replaced by \"%s\"", font.faceName.c_str(), installed->Name().c_str());
        }
        if (installed) faces.push_back(installed);
        return faces;
    }

    std::shared_ptr<FontFace> FindWith(char32_t character, const LogFont& font) {
        std::lock_guard lock(m_mutex);
        const bool bold = font.weight >= 600;
        // Enters null first, so a character that no face has is remembered and not searched for
        // again. The key has no italic because upright faces are requested here; TextFont slants
        // them itself.
        const auto [known, isNew] = m_fallbacks.try_emplace({character, bold, font.charSet});
        if (!isNew) return known->second;
        const char* region = EastAsianFamily(font.charSet);
        // Fixed families come first, then the one for the character set's region: 128 puts the
        // Japanese face third, and a set without a region the simplified Chinese one.
        for (const char* family : {"Liberation Sans", "DejaVu Sans", region ? region : "Noto Sans CJK SC"}) {
            const auto face = Load(Match(family, bold, false, 0));
            // Match may return a different family or a font without the character, so the face
            // itself is asked.
            if (face && face->IndexOf(character)) return known->second = face;
        }
        // Last resort: no family is named and the character becomes part of the request. The
        // result is still only the nearest font, hence the same test again.
        const auto face = Load(Match("", bold, false, character));
        if (face && face->IndexOf(character)) known->second = face;
        return known->second;
    }

private:
    std::shared_ptr<FontFace> Choose(const LogFont& font, const std::string& name, bool bold) {
        if (!name.empty()) {
            const Found found = Match(name.c_str(), bold, font.italic, 0);
            // Fontconfig answers an unknown name with some other font. Only a true hit is accepted
            // here, so an installed Arial beats its substitute, while a missing one goes on to the
            // table below.
            if (found.sameName)
                if (auto face = Load(found)) return face;
        }
        const auto* substitute = std::ranges::find(kSubstitutes, name, &Substitute::name);
        const char* family = substitute != std::end(kSubstitutes) ? substitute->family : FamilyByStyle(font);
        // From here on the nearest match is good enough, and sameName is no longer looked at.
        if (auto face = Load(Match(family, bold, font.italic, 0))) return face;
        return Load(Match("sans-serif", bold, font.italic, 0));
    }

    std::shared_ptr<FontFace> Load(const Found& found) {
        if (found.file.empty()) return nullptr;
        // Keyed by file and index, so names that lead to the same file share one FontFace and its
        // glyph cache. If Open fails, the entry stays null and the next call tries again.
        auto& face = m_files[{found.file, found.index}];
        if (!face) face = FontFace::Open(found.file, found.index);
        return face;
    }

    // The caller's bold flag uses the same limit of 600 as TextFont, which thickens the letters
    // itself when the face found here isn't bold.
    static Found Match(const char* family, bool bold, bool italic, char32_t character) {
        Found found;
        FcPattern* wanted = FcPatternCreate();
        // An empty name adds no family, which leaves the choice to the other properties.
        if (*family) FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
        FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
        FcPatternAddInteger(wanted, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
        if (character) {
            FcCharSet* set = FcCharSetCreate();
            FcCharSetAddChar(set, character);
            FcPatternAddCharSet(wanted, FC_CHARSET, set);
            // The pattern holds its own reference to the set, so this gives up only the local one.
            FcCharSetDestroy(set);
        }
        // Both substitutions must run before FcFontMatch: they apply the configuration's rules and
        // fill in the properties left open.
        FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
        FcDefaultSubstitute(wanted);
        FcResult result = FcResultNoMatch;
        if (FcPattern* match = FcFontMatch(nullptr, wanted, &result)) {
            FcChar8* text = nullptr;
            // The string belongs to match, so it is copied into found before the pattern is
            // destroyed.
            if (FcPatternGetString(match, FC_FILE, 0, &text) == FcResultMatch)
                found.file = reinterpret_cast<char*>(text);
            FcPatternGetInteger(match, FC_INDEX, 0, &found.index);
            // A font may list several family names, for instance in different languages, and a hit
            // on any of them counts.
            for (int i = 0; FcPatternGetString(match, FC_FAMILY, i, &text) == FcResultMatch; ++i)
                found.sameName |= SameNoCase(reinterpret_cast<char*>(text), family);
            FcPatternDestroy(match);
        }
        FcPatternDestroy(wanted);
        return found;
    }

    // Guards the maps below. It is held while faces are opened or asked, which takes the locks of
    // font_face.cpp; those methods don't call the store, so the order is never reversed.
    std::mutex m_mutex;
    std::map<std::tuple<std::string, bool, bool, uint8_t, uint8_t>, std::shared_ptr<FontFace>> m_installed;
    std::map<std::tuple<char32_t, bool, uint8_t>, std::shared_ptr<FontFace>> m_fallbacks;
    std::map<std::pair<std::string, int>, std::shared_ptr<FontFace>> m_files;
};

FontStore& TheFonts() {
    static auto* store = new FontStore;  // never destroyed: other static objects may still draw
    return *store;
}

}  // namespace

std::vector<std::shared_ptr<FontFace>> FindFaces(const LogFont& description) { return TheFonts().Find(description); }
// Parts::Find comes here each time it meets a character that the sources lack; after the first
// time the answer is a lookup in m_fallbacks.
std::shared_ptr<FontFace> FindFaceWith(char32_t character, const LogFont& description) {
    return TheFonts().FindWith(character, description);
}
