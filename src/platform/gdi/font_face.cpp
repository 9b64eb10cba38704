/*
 * Wraps a FreeType face and hands out its metrics, character indices and outlines in unscaled font
 * units. Both Open functions load the face under the library lock and let Prepare fill the fixed
 * values before it is shared. Afterwards IndexOf and GlyphAt fill their caches on demand under the
 * face's own lock. GlyphAt has FreeType walk the outline through the four callbacks, which write
 * PathPoints through a Pen.
 */
#include "platform/gdi/font_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <cmath>

namespace {

/// FreeType's library object needs a lock only where faces come and go.
struct Library {
    std::mutex mutex;
    FT_Library handle = nullptr;
    Library() { FT_Init_FreeType(&handle); }
};
Library& TheLibrary() {
    static auto* library = new Library;  // outlives the faces that static objects hold
    return *library;
}

// State of one outline walk. x and y are the last point added, which DrawConic needs as the start
// of its curve; start is the index in out of the current contour's first point.
struct Pen {
    std::vector<PathPoint>& out;
    double x = 0, y = 0, startX = 0, startY = 0;
    size_t start = 0;
    void Add(double px, double py, uint8_t type) { out.push_back({x = px, y = py, type}); }
    void Close() {
        if (out.empty()) return;
        // Contours come back to their first point; a straight way back is what closing means.
        const PathPoint& last = out.back();
        // Drops a final line that only returns to the start: the contour (0,0), (10,0), (0,10),
        // (0,0) loses its last point, and the line to (0,10) gets the closing bit. The size test
        // keeps at least two points of the contour.
        if (last.type == kPathLine && last.x == startX && last.y == startY && out.size() > start + 2) out.pop_back();
        out.back().type |= kPathClose;
    }
};

int MovePen(const FT_Vector* to, void* user) {
    auto& pen = *static_cast<Pen*>(user);
    // Ends the previous contour while start and startX still describe it; on the first contour out
    // is empty and nothing happens.
    pen.Close();
    pen.start = pen.out.size();
    pen.Add(pen.startX = double(to->x), pen.startY = double(to->y), kPathMove);
    return 0;
}
int DrawLine(const FT_Vector* to, void* user) {
    static_cast<Pen*>(user)->Add(double(to->x), double(to->y), kPathLine);
    return 0;
}
int DrawConic(const FT_Vector* c, const FT_Vector* to, void* user) {
    auto& pen = *static_cast<Pen*>(user);
    const double cx = double(c->x), cy = double(c->y), x = double(to->x), y = double(to->y);
    // Raises the quadratic curve to a cubic, each control point lying two thirds of the way from
    // an end to c. From (0,0) by (30,30) to (60,0) they are (20,20) and (40,20). The first Add
    // overwrites pen.x and pen.y, so the second is reckoned from the end point.
    pen.Add(pen.x + (cx - pen.x) * 2 / 3, pen.y + (cy - pen.y) * 2 / 3, kPathBezier);
    pen.Add(x + (cx - x) * 2 / 3, y + (cy - y) * 2 / 3, kPathBezier);
    pen.Add(x, y, kPathBezier);
    return 0;
}
int DrawCubic(const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* user) {
    auto& pen = *static_cast<Pen*>(user);
    pen.Add(double(a->x), double(a->y), kPathBezier);
    pen.Add(double(b->x), double(b->y), kPathBezier);
    pen.Add(double(to->x), double(to->y), kPathBezier);
    return 0;
}

}  // namespace

std::shared_ptr<FontFace> FontFace::Open(const std::string& path, int index) {
    std::shared_ptr<FontFace> face(new FontFace);
    std::lock_guard lock(TheLibrary().mutex);
    // FreeType returns 0 for success. On failure m_face is null, and the destructor then leaves
    // FreeType alone.
    if (FT_New_Face(TheLibrary().handle, path.c_str(), index, &face->m_face)) return nullptr;
    face->m_name = face->m_face->family_name ? face->m_face->family_name : path;
    return face->Prepare() ? face : nullptr;
}

std::shared_ptr<FontFace> FontFace::Open(std::vector<uint8_t> bytes, const std::string& name) {
    std::shared_ptr<FontFace> face(new FontFace);
    // FreeType reads from this buffer for as long as the face is open and makes no copy, so the
    // bytes are moved into the object first. The destructor closes the face before the member is
    // freed.
    face->m_bytes = std::move(bytes);
    face->m_name = name;
    std::lock_guard lock(TheLibrary().mutex);
    if (FT_New_Memory_Face(TheLibrary().handle, face->m_bytes.data(), static_cast<FT_Long>(face->m_bytes.size()), 0,
                           &face->m_face))
        return nullptr;
    return face->Prepare() ? face : nullptr;
}

FontFace::~FontFace() {
    if (!m_face) return;
    std::lock_guard lock(TheLibrary().mutex);
    FT_Done_Face(m_face);
}

bool FontFace::Prepare() {
    if (!FT_IS_SCALABLE(m_face) || m_face->units_per_EM == 0) {
        // The destructor locks the library, which the caller holds.
        FT_Done_Face(m_face);
        m_face = nullptr;
        return false;
    }
    // FreeType selects a Unicode charmap by itself when there is one; otherwise the first is
    // taken, so that IndexOf has something to search.
    if (!m_face->charmap && m_face->num_charmaps > 0) FT_Set_Charmap(m_face, m_face->charmaps[0]);
    m_unitsPerEm = m_face->units_per_EM;
    m_bold = m_face->style_flags & FT_STYLE_FLAG_BOLD;
    m_italic = m_face->style_flags & FT_STYLE_FLAG_ITALIC;
    m_underlinePosition = m_face->underline_position ? m_face->underline_position : -m_unitsPerEm / 10;
    m_underlineThickness = m_face->underline_thickness > 0 ? m_face->underline_thickness : m_unitsPerEm / 20;

    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(m_face, FT_SFNT_OS2));
    // Both values come from the same source. The OS/2 descent is positive below the baseline,
    // whereas FreeType's descender is negative there and changes sign.
    m_metrics.ascent = os2 && os2->usWinAscent ? os2->usWinAscent : m_face->ascender;
    m_metrics.descent = os2 && os2->usWinAscent ? os2->usWinDescent : -m_face->descender;
    // TextFont::Make divides by the height, so it must be above 0.
    if (m_metrics.ascent + m_metrics.descent <= 0) {
        m_metrics.ascent = m_unitsPerEm * 0.8;
        m_metrics.descent = m_unitsPerEm * 0.2;
    }
    m_metrics.height = m_metrics.ascent + m_metrics.descent;
    m_metrics.internalLeading = m_metrics.height - m_unitsPerEm;
    m_metrics.maxWidth = m_face->max_advance_width;
    m_metrics.averageWidth = MeasureAverage(os2 ? os2->xAvgCharWidth : 0);
    m_metrics.firstChar = os2 ? os2->usFirstCharIndex : u' ';
    m_metrics.lastChar = os2 ? os2->usLastCharIndex : char16_t{0xFFFC};
    return true;
}

// Works on the face without m_mutex, as Prepare calls it before anyone else has the object.
double FontFace::MeasureAverage(double tableAverage) {
    // Newer fonts store the mean of all their glyphs. Widths in drawings mean the older average, weighted by how often
    // the letters occur in English; the last weight is that of the blank.
    static constexpr int kWeights[27] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3, 6, 35, 20, 56,
                                         56, 17, 4,  49, 56,  71, 31, 10, 18, 3, 18, 2, 166};
    double sum = 0;
    for (int i = 0; i < 27; ++i) {
        const unsigned index = FT_Get_Char_Index(m_face, static_cast<FT_ULong>(i < 26 ? 'a' + i : ' '));
        // One missing letter would spoil the weighting, so the table's value is used instead, or
        // half an em if that isn't positive.
        if (!index || FT_Load_Glyph(m_face, index, FT_LOAD_NO_SCALE))
            return tableAverage > 0 ? tableAverage : m_unitsPerEm / 2;
        sum += double(m_face->glyph->metrics.horiAdvance) * kWeights[i];
    }
    // The 27 weights add up to 1000, so a face whose letters are all 500 wide gives 500.
    return sum > 0 ? sum / 1000 : m_unitsPerEm / 2;
}

unsigned FontFace::IndexOf(char32_t character) {
    std::lock_guard lock(m_mutex);
    // A character that the face lacks is remembered too, as index 0.
    const auto [known, isNew] = m_indices.try_emplace(character, 0);
    if (isNew) known->second = FT_Get_Char_Index(m_face, character);
    return known->second;
}

const Glyph& FontFace::GlyphAt(unsigned index, bool embolden) {
    std::lock_guard lock(m_mutex);
    // Plain and emboldened shapes have separate keys: glyph 36 uses 72 and 73. Entries are never
    // erased, so the returned reference lasts as long as the face.
    std::unique_ptr<const Glyph>& known = m_glyphs[index * 2 + embolden];
    if (known) return *known;
    auto glyph = std::make_unique<Glyph>();
    // Loading overwrites the face's single glyph slot, hence the lock for the whole method. A
    // glyph that fails to load is cached with no outline and advance 0.
    if (!FT_Load_Glyph(m_face, index, FT_LOAD_NO_SCALE)) {
        // Read before the emboldening, so the thickened shape keeps the plain advance.
        glyph->advance = double(m_face->glyph->metrics.horiAdvance);
        if (m_face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
            FT_Outline& outline = m_face->glyph->outline;
            if (embolden) {
                const auto strength = static_cast<FT_Pos>(m_unitsPerEm / 28);
                FT_Outline_Embolden(&outline, strength);
                // Emboldening grows the outline to the right and upwards; moving it back by half
                // centres the growth. With 2048 units per em the strength is 73 and the shift -36.
                FT_Outline_Translate(&outline, -strength / 2, -strength / 2);
            }
            Pen pen{glyph->outline};
            const FT_Outline_Funcs functions{MovePen, DrawLine, DrawConic, DrawCubic, 0, 0};
            if (FT_Outline_Decompose(&outline, &functions, &pen)) glyph->outline.clear();
            // The last contour has no following move to close it. After a failed walk the outline
            // is empty and this does nothing.
            pen.Close();
        }
    }
    known = std::move(glyph);
    return *known;
}

std::vector<uint8_t> FontFace::Table(uint32_t tag) const {
    std::lock_guard lock(m_mutex);
    FT_ULong length = 0;
    // With no buffer and length 0, FreeType only reports the table's size; the second call copies
    // the bytes.
    if (FT_Load_Sfnt_Table(m_face, tag, 0, nullptr, &length)) return {};
    std::vector<uint8_t> bytes(length);
    if (FT_Load_Sfnt_Table(m_face, tag, 0, bytes.data(), &length)) return {};
    return bytes;
}

std::vector<uint32_t> FontFace::TableTags() const {
    std::lock_guard lock(m_mutex);
    std::vector<uint32_t> tags;
    FT_ULong tag = 0, length = 0;
    // The call fails once i is past the last table, which ends the loop.
    for (FT_UInt i = 0; !FT_Sfnt_Table_Info(m_face, i, &tag, &length); ++i)
        if (length) tags.push_back(static_cast<uint32_t>(tag));
    return tags;
}
