/*
 * Writes drawing objects as W2D into a buffer that goes to the sink whenever it has grown large
 * enough. Attributes pass through PutChanged, which drops repetitions; objects with points pass
 * through PutPoints, which picks the coding, some of them after PutPieces has split them. All end
 * in Put, which finds the opcode and lets the layout shared with the reader write the fields. The
 * first error stays in the status, stops further calls of the sink and comes back from Finish.
 */
#include "kits/dwf/w2d_writer.h"

#include "kits/dwf/w2d_layouts.h"
#include "kits/dwf/w2d_output.h"

namespace {

constexpr size_t kFlushAt = 65536;
constexpr size_t kMostPoints = 65791;

/// Differences from point to point that 16 bits can hold.
bool IsNear(W2dPoint from, std::span<const W2dPoint> points) {
    // Takes 64 bits, as the difference of two 32-bit coordinates can overflow. Each point is
    // measured from the one before: from 0, the values 30000 and 60000 are near, because both
    // steps are 30000.
    const auto small = [](int64_t difference) { return difference >= INT16_MIN && difference <= INT16_MAX; };
    for (const W2dPoint& point : points) {
        if (!small(int64_t{point.x} - from.x) || !small(int64_t{point.y} - from.y)) return false;
        from = point;
    }
    return true;
}

/// The row of the table that an object is written by.
template <class Object>
constexpr const W2dOpcode& OpcodeOf(W2dCoding coding, uint8_t variant) {
    // The first fitting row wins. A combination without a row throws when the object is written,
    // so a new Write needs its coding and variant in the table.
    for (const W2dOpcode& opcode : kW2dOpcodes)
        if (opcode.object == w2d::kObject<Object> && opcode.coding == coding && opcode.variant == variant)
            return opcode;
    throw std::logic_error("an object without this coding");
}

}  // namespace

void W2dOutput::Text(const std::u16string& text) {
    if (coding == W2dCoding::Text) Separate();
    // One character outside 1 to 126 puts the whole text into the wide form. An empty text takes
    // the quoted one.
    if (std::ranges::any_of(text, [](char16_t c) { return c == 0 || c > 126; })) {
        if (coding == W2dCoding::Text) {
            constexpr char kDigits[] = "0123456789ABCDEF";
            bytes += '"';
            // Four hexadecimal digits for each 16-bit unit, the highest first: 0x20AC becomes
            // 20AC.
            for (const char16_t c : text)
                for (int shift = 12; shift >= 0; shift -= 4) bytes += kDigits[c >> shift & 15];
            bytes += '"';
        } else {
            bytes += '{';
            // Counts 16-bit units, not bytes.
            Little(text.size(), 4);
            for (const char16_t c : text) Little(c, 2);
            bytes += '}';
        }
        return;
    }
    bytes += '\'';
    for (const char16_t c : text) {
        // Keeps a quote or backslash in the text from being taken for its end or for an escape.
        if (c == '\'' || c == '\\') bytes += '\\';
        bytes += static_cast<char>(c);
    }
    bytes += '\'';
}

struct W2dWriter::State {
    Sink sink;
    W2dOutput out;
    Status status;
    bool filled = false;
    // What was last written of each kind. A first attribute equal to its type's default isn't
    // written, so those defaults have to be what a reader starts with.
    std::tuple<W2dColour, W2dLineWeight, W2dLinePattern, W2dLineStyle, W2dMergeControl, W2dFont, W2dViewport>
        attributes;

    void Flush() {
        if (status) status = sink(out.bytes);
        // Cleared after a failure too, so that the buffer doesn't grow while writing goes on for
        // nothing.
        out.bytes.clear();
    }
    void Fail(const char* text) {
        if (status) status = Error{text};
    }

    template <class Object>
    void Put(const Object& object, W2dCoding coding, uint8_t variant = 0) {
        const W2dOpcode& opcode = OpcodeOf<Object>(coding, variant);
        out.coding = coding;
        out.variant = variant;
        size_t length = 0;
        if (opcode.form == W2dForm::Byte) {
            out.bytes += static_cast<char>(opcode.code);
        } else if (opcode.form == W2dForm::Name) {
            (out.bytes += '(') += opcode.name;
        } else {
            out.bytes += '{';
            length = out.bytes.size();
            // Holds the place of the length, which is known only when the fields are written.
            out.Little(0, 4);
            out.Little(opcode.code, 2);
        }
        // The layouts serve reading too, and never change an object while they write.
        w2d::Fields(out, const_cast<Object&>(object));
        if (opcode.form == W2dForm::Name) out.bytes += ')';
        if (opcode.form == W2dForm::Number) {
            out.bytes += '}';
            // Counts the code, the fields and the closing brace, as ReadNumbered expects: 7 bytes
            // of fields give 2 + 7 + 1 = 10, stored with the lowest byte first as 10, 0, 0, 0.
            const size_t size = out.bytes.size() - length - 4;
            for (size_t i = 0; i < 4; ++i) out.bytes[length + i] = static_cast<char>(size >> 8 * i);
        }
        // Flushing waits for the end of the object, because the length is filled in by its offset
        // in the buffer.
        if (out.bytes.size() >= kFlushAt) Flush();
    }
    template <class Object>
    void PutChanged(const Object& object, W2dCoding coding) {
        if (std::exchange(std::get<Object>(attributes), object) != object) Put(object, coding);
    }
    void SetFill(bool on) {
        // On and off are separate variants of the opcode, so the flag also chooses the row.
        if (std::exchange(filled, on) != on) Put(W2dFill{on}, W2dCoding::Long, on);
    }
    /// In the shortest coding.
    template <class Object>
    void PutPoints(const Object& object) {
        // When only the way to the first point is long, an origin there makes the short coding
        // possible: from (0, 0), points at x 100000, 100010 and 100020 take steps of 0, 10 and 10
        // after it. For one or two points no origin is written. The second check is needed because
        // the origin may have changed out.current.
        const std::span<const W2dPoint> points = object.points;
        if (!IsNear(out.current, points) && points.size() > 2 && IsNear(points[0], points))
            Put(W2dOrigin{points[0]}, W2dCoding::Long);
        Put(object, IsNear(out.current, points) ? W2dCoding::Short : W2dCoding::Long);
    }
    /// In pieces that share so many points.
    template <class Object>
    void PutPieces(const Object& object, size_t shared) {
        if (object.points.size() <= kMostPoints) return PutPoints(object);
        const auto cut = [](const auto& all, size_t from, size_t to) {
            return std::remove_cvref_t<decltype(all)>(all.begin() + static_cast<ptrdiff_t>(from),
                                                      all.begin() + static_cast<ptrdiff_t>(to));
        };
        // Each piece starts with the last shared points of the one before, so that no segment or
        // triangle is lost at the cut. 100000 points sharing one give 0 to 65790 and 65790 to
        // 99999. The condition asks for at least one new point in every piece.
        for (size_t from = 0; from + shared < object.points.size(); from += kMostPoints - shared) {
            const size_t to = std::min(from + kMostPoints, object.points.size());
            // Carries over just points and colours. Fill isn't lost by this, as filled polylines
            // of such a size are refused earlier.
            Object piece;
            piece.points = cut(object.points, from, to);
            if constexpr (requires { piece.colours; }) piece.colours = cut(object.colours, from, to);
            PutPoints(piece);
        }
    }
};

W2dWriter::W2dWriter(Sink sink) : m_state(std::make_unique<State>()) {
    m_state->sink = std::move(sink);
    // Waits in the buffer and reaches the sink with the first flush.
    m_state->out.bytes = "(W2D V06.00)";
}
W2dWriter::~W2dWriter() = default;

void W2dWriter::Write(const W2dView& view) { m_state->Put(view, W2dCoding::Text); }
void W2dWriter::Write(const W2dViewport& viewport) { m_state->PutChanged(viewport, W2dCoding::Text); }
// Rebuilt from the colour value alone, so that nothing else in the argument counts as a change.
void W2dWriter::Write(const W2dColour& colour) { m_state->PutChanged(W2dColour{colour.colour}, W2dCoding::Long); }
void W2dWriter::Write(const W2dLineWeight& weight) { m_state->PutChanged(weight, W2dCoding::Long); }
void W2dWriter::Write(const W2dLinePattern& pattern) { m_state->PutChanged(pattern, W2dCoding::Long); }
void W2dWriter::Write(const W2dLineStyle& style) { m_state->PutChanged(style, W2dCoding::Text); }
void W2dWriter::Write(const W2dMergeControl& merge) { m_state->PutChanged(merge, W2dCoding::Text); }
void W2dWriter::Write(const W2dFont& font) { m_state->PutChanged(font, W2dCoding::Long); }

void W2dWriter::Write(const W2dPolyline& line) {
    // Too few points are dropped without an error, and before SetFill, so that nothing at all is
    // written for them.
    if (line.points.size() < (line.filled ? 3u : 2u)) return;
    // Cutting a filled area would change its shape, so it fails instead of being split.
    if (line.filled && line.points.size() > kMostPoints)
        return m_state->Fail("An area has too many points for a W2D drawing.");
    m_state->SetFill(line.filled);
    m_state->PutPieces(line, 1);
}
void W2dWriter::Write(const W2dContours& area) {
    if (area.points.empty()) return;
    // Contours aren't split either; an empty contour among them fails the drawing as well.
    if (area.counts.size() > kMostPoints ||
        std::ranges::any_of(area.counts, [](uint32_t count) { return count == 0 || count > kMostPoints; }))
        return m_state->Fail("An area has too many points for a W2D drawing.");
    m_state->PutPoints(area);
}
void W2dWriter::Write(const W2dShadedLine& line) {
    // Colours are cut with the same ranges as the points, so lists of different length are passed
    // over.
    if (line.points.size() >= 2 && line.colours.size() == line.points.size()) m_state->PutPieces(line, 1);
}
void W2dWriter::Write(const W2dShadedTriangles& triangles) {
    if (triangles.points.size() >= 3 && triangles.colours.size() == triangles.points.size())
        m_state->PutPieces(triangles, 2);
}
void W2dWriter::Write(const W2dEllipse& ellipse) {
    m_state->SetFill(ellipse.filled);
    m_state->Put(ellipse, W2dCoding::Long);
}
void W2dWriter::Write(const W2dText& text) {
    // Text without bounds goes out as a type of its own, with its own opcode.
    if (text.bounds) m_state->Put(text, W2dCoding::Long);
    else m_state->Put(W2dPlainText{text}, W2dCoding::Long);
}
void W2dWriter::Write(const W2dImage& image) {
    // The format serves as the opcode's variant, so one without a row in the table throws in
    // OpcodeOf.
    m_state->Put(image, W2dCoding::Long, static_cast<uint8_t>(image.format));
}

// Has to come last: the destructor flushes nothing, so whatever is still in the buffer would be
// lost without this call.
Status W2dWriter::Finish() {
    m_state->out.bytes += "(EndOfDWF)\r\n";
    m_state->Flush();
    return m_state->status;
}
