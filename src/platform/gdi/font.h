#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gdi/geometry.h"
#include "platform/result.h"

class FontFace;
class PrivateFont;

/// The description of a font, as display lists, stamps and settings hold it.
struct LogFont {
    int height = 0;  ///< above 0: the cell (ascent + descent); below 0: the em square; 0: 12 points of a 96-dpi screen
    int width = 0;        ///< the average character width; 0 = the face's natural one
    int escapement = 0;   ///< of the line, tenths of a degree, counter-clockwise
    int orientation = 0;  ///< kept for the records; characters follow the line
    int weight = 400;     ///< 700 = bold
    bool italic = false, underline = false, strikeOut = false;
    uint8_t charSet = 1;
    uint8_t outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
    std::string faceName = {};
    std::vector<std::shared_ptr<const PrivateFont>> own = {};  ///< of the drawing; they come before the installed face
    bool operator==(const LogFont&) const = default;
};

constexpr uint8_t kSymbolCharSet = 2;
/// The code page of a font's 8-bit text: 1252 for the default and unknown ones, 0 for symbol fonts.
int CodePageOfCharSet(uint8_t charSet);
/// A text node's bytes as characters of that character set; never read as UTF-8.
std::u16string DecodeFontText(std::string_view bytes, uint8_t charSet);

/// An outline in the coding of PolyDraw: move 6, line 2, Bezier 4 (in threes); 1 is added when the figure closes there.
struct PathPoint {
    double x = 0, y = 0;
    uint8_t type = 0;
    bool operator==(const PathPoint&) const = default;
};
constexpr uint8_t kPathMove = 6, kPathLine = 2, kPathBezier = 4, kPathClose = 1;

struct TextMetrics {
    double height = 0;  ///< ascent + descent
    double ascent = 0, descent = 0;
    double internalLeading = 0;  ///< height less the em square
    double averageWidth = 0, maxWidth = 0;
    char16_t firstChar = 0, lastChar = 0;
    uint8_t charSet = 0;
};

/// A font ready for use. Measuring and drawing share its unrounded advances, so a line is as long as it was measured at
/// every scale. All lengths are in the units of the description's height. Immutable: any thread may use it.
class TextFont {
public:
    /// Never fails: missing faces are replaced by metric-compatible ones, else by the nearest installed face, and
    /// missing characters are taken from another face that has them.
    static std::shared_ptr<const TextFont> Make(const LogFont& description);
    ~TextFont();

    const LogFont& Description() const { return m_description; }
    const TextMetrics& Metrics() const { return m_metrics; }
    /// Along the line, `extra` added after every character.
    double Width(std::u16string_view text, double extra = 0) const;
    double CharWidth(char32_t character) const;
    /// True when the face itself, not a replacement, has a shape for the character.
    bool HasCharacter(char32_t character) const;
    /// The filled shapes of the line with its baseline starting at (0, 0), turned by the escapement, y downwards.
    /// Underline and strike-out are part of it.
    std::vector<PathPoint> Outline(std::u16string_view text, double extra = 0) const;

private:
    struct Parts;
    TextFont() = default;
    LogFont m_description;
    TextMetrics m_metrics;
    std::unique_ptr<const Parts> m_parts;
};

/// A font from a file (TrueType, OpenType or an embedded-font stream), for texts whose description has it among its
/// own. Characters that a subset lacks come from the installed face.
class PrivateFont {
public:
    static Result<std::shared_ptr<const PrivateFont>> Load(const std::string& path, const std::string& faceName);
    const std::shared_ptr<FontFace>& Face() const { return m_face; }
    /// The stream said that it holds only some characters.
    bool IsSubset() const { return m_subset; }

private:
    PrivateFont() = default;
    std::shared_ptr<FontFace> m_face;
    bool m_subset = false;
};

/// The face of a description as an embedded-font stream, uncompressed and whole. Fails when it isn't installed, is no
/// TrueType or OpenType font, or its licence bits forbid embedding.
Result<std::string> MakeEmbeddedFont(const LogFont& description);
Status WriteEmbeddedFont(const std::string& faceName, const std::string& path);
