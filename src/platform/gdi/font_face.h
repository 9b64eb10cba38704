#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/gdi/font.h"

struct FT_FaceRec_;

/// The shape of one character in font units, y upwards. Never changes.
struct Glyph {
    double advance = 0;
    std::vector<PathPoint> outline;
};

/// One face of a font file, shared by all who use it, on any thread.
class FontFace {
public:
    /// Null when the file is no scalable font.
    static std::shared_ptr<FontFace> Open(const std::string& path, int index);
    static std::shared_ptr<FontFace> Open(std::vector<uint8_t> bytes, const std::string& name);
    ~FontFace();

    unsigned IndexOf(char32_t character);
    const Glyph& GlyphAt(unsigned index, bool embolden);
    std::vector<uint8_t> Table(uint32_t tag) const;
    std::vector<uint32_t> TableTags() const;

    const std::string& Name() const { return m_name; }
    double UnitsPerEm() const { return m_unitsPerEm; }
    /// In font units.
    const TextMetrics& Metrics() const { return m_metrics; }
    double UnderlinePosition() const { return m_underlinePosition; }
    double UnderlineThickness() const { return m_underlineThickness; }
    bool IsBold() const { return m_bold; }
    bool IsItalic() const { return m_italic; }

private:
    FontFace() = default;
    bool Prepare();
    double MeasureAverage(double tableAverage);

    mutable std::mutex m_mutex;
    FT_FaceRec_* m_face = nullptr;
    std::vector<uint8_t> m_bytes;
    std::string m_name;
    double m_unitsPerEm = 1, m_underlinePosition = 0, m_underlineThickness = 0;
    bool m_bold = false, m_italic = false;
    TextMetrics m_metrics;
    std::unordered_map<char32_t, unsigned> m_indices;
    std::unordered_map<unsigned, std::unique_ptr<const Glyph>> m_glyphs;  // index * 2 + embolden; nodes never move
};

/// The faces for a description, best first: its own ones, then the installed one.
std::vector<std::shared_ptr<FontFace>> FindFaces(const LogFont& description);
/// Some installed face that has the character; null when none does.
std::shared_ptr<FontFace> FindFaceWith(char32_t character, const LogFont& description);
