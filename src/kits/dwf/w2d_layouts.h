/*
 * Passes the operands of each kind of object through an Io in stream order, one Fields overload
 * per type, so reading and writing share one sequence. kW2dOpcodes ties a code or name to a
 * coding, a place in W2dObjects and a variant; coding, variant and version must be set on the Io
 * before Fields runs. Branches on Io::kReads hold what one direction does alone, such as resetting
 * fields the stream leaves out. Points build on io.current in the binary codings, so objects must
 * pass in stream order.
 */
#pragma once

#include <array>
#include <numeric>
#include <span>
#include <string_view>
#include <tuple>

#include "kits/dwf/w2d_input.h"
#include "kits/dwf/w2d_objects.h"

// The one table of objects that reading and writing go by: how each of them is named in a stream, and its operands in
// order. A layout is a template over W2dInput and W2dOutput.

// Shorter forms of objects, and what nobody is told of.
struct W2dColourIndex : W2dColour {};
// A type of its own, because the type picks the Fields overload: a line is two points with no
// count, while its base type starts with a count.
struct W2dLine : W2dPolyline {};
struct W2dCircle : W2dEllipse {};
// The derived forms keep all fields of the ellipse. Their overloads fill in on reading what the
// short form leaves out, here minor = major and no tilt.
struct W2dArc : W2dEllipse {};
struct W2dOval : W2dEllipse {};
struct W2dPlainText : W2dText {};
// Has no operands. 'F' turns it on; its other three opcodes carry variant 0 and turn it off.
struct W2dFill {
    bool on = false;
};
struct W2dCodePage {
    int32_t number = 1252;
};
struct W2dNode {
    int32_t number = 0;
};
struct W2dNextNode {};
struct W2dLayer {
    uint32_t number = 0;
};

using W2dObjects =
    std::tuple<W2dColour, W2dColourIndex, W2dBackground, W2dColourMap, W2dVisibility, W2dFill, W2dLineWeight,
               W2dLinePattern, W2dDashPattern, W2dLineStyle, W2dFillPattern, W2dMergeControl, W2dFont, W2dTextAlignment,
               W2dEmbeddedFont, W2dMarkerSymbol, W2dMarkerSize, W2dOrigin, W2dView, W2dUnits, W2dPlotInfo, W2dContours,
               W2dViewport, W2dPolyline, W2dLine, W2dTriangles, W2dMarkers, W2dShadedLine, W2dShadedTriangles,
               W2dEllipse, W2dCircle, W2dArc, W2dOval, W2dText, W2dPlainText, W2dImage, W2dCodePage, W2dNode,
               W2dNextNode, W2dLayer>;

namespace w2d {

// Finds the index of Object in the tuple at compile time. The fold adds one for each type that
// differs and stops at the first match: W2dColour gives 0, W2dColourIndex 1. A type that is not
// listed gives the length of the list, not a compile error.
template <class Object, class... Objects>
constexpr uint8_t PlaceIn(const std::tuple<Objects...>*) {
    uint8_t place = 0;
    (void)((std::is_same_v<Object, Objects> || (++place, false)) || ...);
    return place;
}
// The null pointer only carries the tuple type into PlaceIn and is never read through. These
// numbers follow the order of W2dObjects, so moving a type there changes them.
template <class Object>
constexpr uint8_t kObject = PlaceIn<Object>(static_cast<const W2dObjects*>(nullptr));

// Names by number. "|" parts the spellings of one; the first is written.
inline constexpr std::string_view kJoins[] = {"miter", "bevel", "round", "diamond"};
inline constexpr std::string_view kCaps[] = {"butt", "square", "round", "diamond"};
inline constexpr std::string_view kTruth[] = {"false", "true"};
inline constexpr std::string_view kShown[] = {"hide", "show"};
inline constexpr std::string_view kUnits[] = {"mm", "in"};
// Counted from W2dMergeControl::Opaque, so 309 is "opaque" and 311 is "transparent".
inline constexpr std::string_view kMerges[] = {"opaque", "merge", "transparent"};
inline constexpr std::string_view kPlaces[] = {"Left", "Center", "Right"};
inline constexpr std::string_view kPitches[] = {"default", "fixed", "variable"};
// Counted from 1, in the order of W2dLinePattern::number: 1 is "Solid", 35 is
// "Decorated_Square_Fence". An insertion in the middle would renumber whatever comes after it.
inline constexpr std::string_view kLinePatterns[] = {"Solid|----",
                                                     "Dashed|- -",
                                                     "Dotted|....",
                                                     "Dash_Dot|-.-.",
                                                     "Short_Dash|- - ",
                                                     "Medium_Dash",
                                                     "Long_Dash",
                                                     "Short_Dash_X2|...",
                                                     "Medium_Dash_X2",
                                                     "Long_Dash_X2|-- --",
                                                     "Medium_Long_Dash",
                                                     "Medium_Dash_Short_Dash_Short_Dash|-...",
                                                     "Long_Dash_Short_Dash",
                                                     "Long_Dash_Dot_Dot|-..-..",
                                                     "Long_Dash_Dot|-..",
                                                     "Medium_Dash_Dot_Short_Dash_Dot|center",
                                                     "Sparse_Dot|phantom",
                                                     "ISO_Dash|__ __",
                                                     "ISO_Dash_Space|__    __",
                                                     "ISO_Long_Dash_Dot|____ . ____",
                                                     "ISO_Long_Dash_Double_Dot|____ .. ____",
                                                     "ISO_Long_Dash_Triple_Dot|____ ... ____",
                                                     "ISO_Dot|. . . . . . .",
                                                     "ISO_Long_Dash_Short_Dash|____ __ ____",
                                                     "ISO_Long_Dash_Double_Short_Dash|____ __ __ ____",
                                                     "ISO_Dash_Dot|__ . __",
                                                     "ISO_Double_Dash_Dot|__ __ . __ __",
                                                     "ISO_Dash_Double_Dot|__ . . __ . .",
                                                     "ISO_Double_Dash_Double_Dot|__ __ . . __ __",
                                                     "ISO_Dash_Triple_Dot|__ . . . __ . . .",
                                                     "ISO_Double_Dash_Triple_Dot|__ __ . . . __ __",
                                                     "Decorated_Tracks",
                                                     "Decorated_Wide_Tracks",
                                                     "Decorated_Circle_Fence",
                                                     "Decorated_Square_Fence"};
// Counted from 1 as well, up to 10 for "User_Defined".
inline constexpr std::string_view kFillPatterns[] = {"Solid",           "Checkerboard", "Crosshatch",  "Diamonds",
                                                     "Horizontal_Bars", "Slant_Left",   "Slant_Right", "Square_Dots",
                                                     "Vertical_Bars",   "User_Defined"};
// Counted from W2dImage::Bitonal, which is 2. The two blank places take up 10 and 11, so that
// "PNG" falls on 12 and "group 4X" on 13, as in W2dImage::Format.
inline constexpr std::string_view kImages[] = {"bitonal", "group 3X", "indexed", "mapped", "RGB", "RGBA",
                                               "JPEG",    "Group4",   "",        "",       "PNG", "group 4X"};

template <class Io>
void Fields(Io& io, W2dColour& o) {
    // The colour is given outright here, so an index left from an earlier object must not win over
    // it.
    if constexpr (Io::kReads) o.index = -1;
    io.Colour(o.colour);
}
template <class Io>
void Fields(Io& io, W2dColourIndex& o) {
    // The binary form is a single byte, and the width of a value follows the type handed to Value.
    // Passing the 32-bit field itself would take four bytes.
    uint8_t index = static_cast<uint8_t>(o.index);
    if (io.coding == W2dCoding::Text) return io.Value(o.index);
    io.Value(index);
    o.index = index;
}
template <class Io>
void Fields(Io& io, W2dBackground& o) {
    if constexpr (Io::kReads) {
        // An index, or the red part of a colour.
        io.Value(o.index);
        // Without a comma the number was an index and stays one: "12" gives index 12, while
        // "12,0,0,255" is a colour with red 12.
        if (!io.IsNext(',')) return;
        // Moves the first number over to red and leaves -1 in its place, which marks the colour as
        // the one that holds.
        o.colour.red = static_cast<uint8_t>(std::exchange(o.index, -1));
        for (uint8_t* const part : {&o.colour.green, &o.colour.blue, &o.colour.alpha}) io.Comma(), io.Value(*part);
    } else {
        io.Colour(o.colour);
    }
}
template <class Io>
void Fields(Io& io, W2dColourMap& o) {
    auto count = static_cast<uint32_t>(o.entries.size());
    if (io.coding == W2dCoding::Text) {
        io.Value(count);
    } else {
        uint8_t byte = static_cast<uint8_t>(count);  // 0 stands for 256
        io.Value(byte);
        // With 256 entries the cast above gives 0, which is turned back into 256 here; with 16
        // entries the byte is 16 and stays so.
        count = byte ? byte : 256;
    }
    // Reached from the text form alone, as a byte cannot give more than 256. It must come before
    // the resize, which would otherwise follow whatever number the stream names.
    if (count > 256) return io.Miss();
    o.entries.resize(count);
    for (W2dRgba& entry : o.entries) io.Colour(entry);
}
template <class Io>
void Fields(Io& io, W2dVisibility& o) {
    // There are no operands: 'V' brings variant 1 and 'v' variant 0. When writing, the field
    // follows the variant too, so the opcode has to be chosen to match the object beforehand.
    o.visible = io.variant != 0;
}
template <class Io>
void Fields(Io& io, W2dFill& o) {
    o.on = io.variant != 0;
}
template <class Io>
void Fields(Io& io, W2dLineWeight& o) {
    io.Value(o.weight);
}
template <class Io>
void Fields(Io& io, W2dLinePattern& o) {
    // Text gives the pattern by name, and the 1 after the names is the number of the first of
    // them. The binary form below gives the same number as a count.
    if (io.coding == W2dCoding::Text) return io.Word(o.number, kLinePatterns, 1, 1);
    auto number = static_cast<uint32_t>(o.number);
    io.Count(number);
    o.number = static_cast<int32_t>(number);
}
template <class Io>
void Fields(Io& io, W2dDashPattern& o) {
    io.Value(o.number);
    // The lengths run on without a count until the closing bracket, with commas between them. An
    // incomplete value ends the loop at once, so broken input cannot keep it going.
    if constexpr (Io::kReads)
        for (o.lengths.clear(); !io.IsNext(')') && io.Source().Ok(); io.Comma())
            if (io.Value(o.lengths.emplace_back()); !io.IsComplete()) return;
}
template <class Io>
void Fields(Io& io, W2dLineStyle& o) {
    // One list serves both directions. On writing, each option call puts out " (name value)" in
    // the order given here, and the inner lambda handles just the value.
    io.Options([&](auto&& option) {
        option("AdaptPatterns", [&] { io.Word(o.adaptPatterns, kTruth); });
        option("LinePatternScale", [&] { io.Real(o.patternScale); });
        option("LineJoin", [&] { io.Word(o.join, kJoins); });
        option("DashStartCap", [&] { io.Word(o.dashStartCap, kCaps); });
        option("DashEndCap", [&] { io.Word(o.dashEndCap, kCaps); });
        option("LineStartCap", [&] { io.Word(o.startCap, kCaps); });
        option("LineEndCap", [&] { io.Word(o.endCap, kCaps); });
        option("MiterAngle", [&] { io.Value(o.miterAngle); });
        option("MiterLength", [&] { io.Value(o.miterLength); });
    });
}
template <class Io>
void Fields(Io& io, W2dFillPattern& o) {
    // The scale is an option and may be missing; without this a pattern would inherit the scale of
    // the one read before it.
    if constexpr (Io::kReads) o.scale = 1;
    io.Word(o.number, kFillPatterns, 1, 1);
    io.Options([&](auto&& option) { option("FillPatternScale", [&] { io.Real(o.scale); }); });
}
template <class Io>
void Fields(Io& io, W2dMergeControl& o) {
    io.Word(o.value, kMerges, W2dMergeControl::Opaque);
}
template <class Io>
void Fields(Io& io, W2dFont& o) {
    if (io.coding == W2dCoding::Text) {
        // The text form is for reading alone; in text coding the writer puts out nothing. The
        // table lists the binary form 0x06 first.
        if constexpr (Io::kReads)
            io.Options([&](auto&& option) {
                option("Name", [&] { io.Text(o.name); });
                option("Charset", [&] { io.Value(o.charSet); });
                option("Pitch", [&] { io.Word(o.pitch, kPitches); });
                option("Family", [&] {
                    constexpr std::string_view kFamilies[] = {"unknown", "roman",  "swiss",
                                                              "modern",  "script", "decorative"};
                    // The family sits in the upper four bits, while the names count from 0: 0x10
                    // becomes 1, "roman", and "swiss" is 2 and goes back as 0x20.
                    uint8_t family = static_cast<uint8_t>(o.family >> 4);
                    io.Word(family, kFamilies);
                    o.family = static_cast<uint8_t>(family << 4);
                });
                option("Style", [&] {
                    // Starts from nothing, since the words below only add bits and would otherwise
                    // keep those of the font before.
                    o.style = 0;
                    // Takes words until none is left and joins their bits: "bold italic" gives 1 |
                    // 2 = 3. An unknown word adds nothing.
                    for (std::string_view word = io.Name(); !word.empty(); word = io.Name())
                        o.style = static_cast<uint8_t>(o.style | (word == "bold"         ? W2dFont::Bold
                                                                  : word == "italic"     ? W2dFont::Italic
                                                                  : word == "underlined" ? W2dFont::Underlined
                                                                                         : 0));
                });
                option("Height", [&] { io.Value(o.height); });
                option("Rotation", [&] { io.Value(o.rotation); });
                option("Widthscale", [&] { io.Value(o.widthScale); });
                option("Spacing", [&] { io.Value(o.spacing); });
                option("Oblique", [&] { io.Value(o.oblique); });
            });
        return;
    }
    // A mask of the fields that follow, lowest bit first. The writer keeps 0x3FF, that is the ten
    // fields from name to oblique, and leaves out flags at 0x400. On reading, a field whose bit is
    // clear keeps the value it had.
    uint16_t bits = 0x3FF;
    io.Value(bits);
    if (bits & 0x001) io.Text(o.name);
    if (bits & 0x002) io.Value(o.charSet);
    if (bits & 0x004) io.Value(o.pitch);
    if (bits & 0x008) io.Value(o.family);
    if (bits & 0x010) io.Value(o.style);
    if (bits & 0x020) io.Value(o.height);
    if (bits & 0x040) io.Value(o.rotation);
    if (bits & 0x080) io.Value(o.widthScale);
    if (bits & 0x100) io.Value(o.spacing);
    if (bits & 0x200) io.Value(o.oblique);
    if (bits & 0x400) io.Value(o.flags);
}
template <class Io>
void Fields(Io& io, W2dTextAlignment& o) {
    if (io.coding == W2dCoding::Text) return io.Word(o.place, kPlaces);
    io.Value(o.place);
}
template <class Io>
void Fields(Io& io, W2dEmbeddedFont& o) {
    // These three are read past and not kept in the object; the writer puts 1 for each.
    uint32_t request = 1;
    uint8_t privilege = 1, characterCode = 1;
    io.Value(request), io.Value(privilege), io.Value(characterCode);
    // Each part has its own size right before its bytes, so the order of this list is the order in
    // the stream.
    for (std::string* const part : {&o.typeface, &o.logfont, &o.data}) {
        auto size = static_cast<uint32_t>(part->size());
        io.Value(size);
        io.Bytes(*part, size);
    }
}
template <class Io>
void Fields(Io& io, W2dMarkerSymbol& o) {
    // Two bytes under 0x87, whose coding is Short, and digits under 'G'.
    io.Sized(o.symbol);
}
template <class Io>
void Fields(Io& io, W2dMarkerSize& o) {
    io.Value(o.size);
}
template <class Io>
void Fields(Io& io, W2dOrigin& o) {
    // Passed as plain values, not through Point, which would take them relative to the current
    // point in a binary coding.
    io.Value(o.point.x), io.Value(o.point.y);
    // Binary points that follow are counted from here. Without this, what comes after an origin
    // would be shifted, in reading and writing alike.
    io.current = o.point;
}
template <class Io>
void Fields(Io& io, W2dView& o) {
    io.Point(o.low), io.Point(o.high);
}
template <class Io>
void Fields(Io& io, W2dUnits& o) {
    io.Text(o.name);
    io.Matrix(o.matrix, 4);
}
template <class Io>
void Fields(Io& io, W2dPlotInfo& o) {
    io.Word(o.show, kShown);
    // Streams before version 40 have no rotation here; taking one anyway would swallow the next
    // operand.
    if (io.version >= 40) io.Value(o.rotation);
    io.Word(o.inches, kUnits);
    // The order of the list is the order in the stream, and differs from nothing but the names in
    // W2dPlotInfo: size first, then left, bottom, right, top.
    for (double* const length : {&o.width, &o.height, &o.left, &o.bottom, &o.right, &o.top}) io.Real(*length);
    io.Matrix(o.toPaper, 3);
}
template <class Io>
void Fields(Io& io, W2dContours& o) {
    auto figures = static_cast<uint32_t>(o.counts.size());
    io.Count(figures);
    if constexpr (Io::kReads) {
        // Turns down an oversized number of figures before any of them is stored.
        if (figures > Io::kMostPoints) return io.Miss();
        o.counts.clear();
        while (o.counts.size() < figures && io.Source().Ok() && io.IsComplete()) io.Count(o.counts.emplace_back());
    } else {
        for (uint32_t& count : o.counts) io.Count(count);
    }
    // Added up in 64 bits, because 32 could wrap: two counts of 2147483648 would come to 0. Counts
    // of 3 and 4 give 7 points, stored in one run.
    const uint64_t points = std::accumulate(o.counts.begin(), o.counts.end(), uint64_t{0});
    // The loop above may stop early at the end of the input; the points are then not tried, as
    // their number would be wrong.
    if (o.counts.size() < figures || points > UINT32_MAX) return io.Miss();
    io.Points(o.points, static_cast<uint32_t>(points));
}
template <class Io>
void Fields(Io& io, W2dViewport& o) {
    if constexpr (Io::kReads) {
        // Both are cleared before the test for an empty viewport, so that "nothing follows" comes
        // out as no contours and ends the clipping.
        o.name.clear();
        o.contours.reset();
        if (io.IsNext(')')) return;
    } else if (!o.contours) {
        // Without contours the operands are left empty, name included, which the reader above
        // takes as the end of clipping.
        return;
    }
    io.Text(o.name);
    io.Options([&](auto&& option) {
        option("Contour", [&] {
            if constexpr (Io::kReads) o.contours.emplace();
            // From version 42 on, the option holds a full contour set, with the number of figures
            // in front.
            if (io.version >= 42) return Fields(io, *o.contours);
            io.Count(o.contours->counts.emplace_back());
            io.Points(o.contours->points, o.contours->counts[0]);
        });
    });
}
/// Points with their number before them.
template <class Io>
void CountedPoints(Io& io, std::vector<W2dPoint>& points) {
    auto count = static_cast<uint32_t>(points.size());
    io.Count(count);
    io.Points(points, count);
}
template <class Io>
void Fields(Io& io, W2dPolyline& o) {
    CountedPoints(io, o.points);
}
template <class Io>
void Fields(Io& io, W2dLine& o) {
    // No count stands in the stream. The writer puts out whatever the vector holds, so a line to
    // be written must have exactly two points.
    io.Points(o.points, 2);
}
template <class Io>
void Fields(Io& io, W2dTriangles& o) {
    CountedPoints(io, o.points);
}
template <class Io>
void Fields(Io& io, W2dMarkers& o) {
    CountedPoints(io, o.points);
}
template <class Io>
void Fields(Io& io, W2dShadedLine& o) {
    auto count = static_cast<uint32_t>(o.points.size());
    io.Count(count);
    if constexpr (Io::kReads) {
        // The limit comes before the loop, and the vectors then grow by one entry per round, so a
        // count larger than the input does not claim memory up front.
        if (count > Io::kMostPoints) return io.Miss();
        o.points.clear(), o.colours.clear();
    }
    for (uint32_t i = 0; i < count; ++i) {
        if constexpr (Io::kReads) {
            if (!io.Source().Ok() || !io.IsComplete()) return;
            o.points.emplace_back(), o.colours.emplace_back();
        }
        // Point and colour alternate, unlike other point lists. When writing, colours must hold at
        // least as many entries as points, since both are indexed by the same i.
        io.Point(o.points[i]);
        io.Colour(o.colours[i]);
    }
}
template <class Io>
void Fields(Io& io, W2dShadedTriangles& o) {
    // The cast picks the overload of the base type; without it this function would call itself
    // without end.
    Fields(io, static_cast<W2dShadedLine&>(o));
}
template <class Io>
void Fields(Io& io, W2dCircle& o) {
    io.Point(o.centre);
    io.Sized(o.major);
    // A circle names just a centre and a radius. The rest is set to a full turn without tilt, so
    // that it can be treated as any ellipse.
    if constexpr (Io::kReads) o.minor = o.major, o.start = 0, o.end = 65536, o.tilt = 0;
}
template <class Io>
void Angles(Io& io, W2dEllipse& o) {
    // The stream has 16 bits for an angle, so a full turn of 65536 is written as 0.
    uint16_t start = static_cast<uint16_t>(o.start), end = static_cast<uint16_t>(o.end);
    io.Value(start);
    // Asked for in text alone: in the writer a comma is remembered until the next text operand,
    // and binary values would not use it up.
    if (io.coding == W2dCoding::Text) io.Comma();
    io.Value(end);
    o.start = start;
    // Keeps end above start. Start 0 and end 0 give 65536, a full turn; start 49152 and end 16384
    // give 81920, an arc across the zero angle.
    o.end = end > start ? end : end + 65536u;
}
template <class Io>
void Fields(Io& io, W2dArc& o) {
    io.Point(o.centre);
    io.Value(o.major);
    Angles(io, o);
    if constexpr (Io::kReads) o.minor = o.major, o.tilt = 0;
}
template <class Io>
void Fields(Io& io, W2dOval& o) {
    io.Point(o.centre);
    // The comma needs no test of the coding, because 'E' is the one opcode of this type and it is
    // text.
    io.Value(o.major), io.Comma(), io.Value(o.minor);
    if constexpr (Io::kReads) o.start = 0, o.end = 65536, o.tilt = 0;
}
template <class Io>
void Fields(Io& io, W2dEllipse& o) {
    io.Point(o.centre);
    io.Value(o.major);
    if (io.coding == W2dCoding::Text) io.Comma();
    io.Value(o.minor);
    Angles(io, o);
    io.Value(o.tilt);
}
template <class Io>
void Fields(Io& io, W2dPlainText& o) {
    io.Point(o.position);
    io.Text(o.text);
    // This form has no box, and one left from an earlier text would not fit the new string.
    if constexpr (Io::kReads) o.bounds.reset();
}
/// Numbers of characters, which nobody needs; written empty.
template <class Io>
void CharacterList(Io& io) {
    // The count includes itself: 1 is an empty list and 5 is followed by four numbers. That is why
    // the loop below starts at 1.
    uint32_t count = 1;
    io.Count(count);
    if constexpr (Io::kReads)
        for (uint32_t i = 1, character; i < count && io.Source().Ok(); ++i) io.Count(character);
}
template <class Io>
void Fields(Io& io, W2dText& o) {
    // The binary form is accepted from version 32 on; the text form has no such limit.
    if (io.version < 32 && io.coding != W2dCoding::Text) return io.Fail();
    io.Point(o.position);
    io.Text(o.text);
    if (io.coding == W2dCoding::Text) {
        if constexpr (Io::kReads) {
            // The box is optional in text, so the old one goes first and is made anew if the
            // option turns up.
            o.bounds.reset();
            io.Options([&](auto&& option) {
                option("Bounds", [&] {
                    for (W2dPoint& corner : o.bounds.emplace()) io.Point(corner);
                });
            });
        }
        return;
    }
    CharacterList(io), CharacterList(io);
    if constexpr (Io::kReads) o.bounds.emplace();
    // The binary form has no mark for a missing box. A text to be written this way must have its
    // bounds set, as they are dereferenced without a test.
    for (W2dPoint& corner : *o.bounds) io.Point(corner);
    // From version 600 a third list follows; leaving it unread would put the reader out of step
    // with the stream.
    if (io.version >= 600) CharacterList(io);
}
template <class Io>
void Fields(Io& io, W2dImage& o) {
    // Lends the colours to a colour map so that its Fields overload can be used again. They are
    // away from the object until the last line, so an early return in between would lose them.
    W2dColourMap map{std::move(o.colours)};
    // The formats whose binary form has a colour map between id and data. It reads o.format when
    // called, so the format must be set first.
    const auto hasMap = [&] {
        return o.format == W2dImage::Bitonal || o.format == W2dImage::Group3X || o.format == W2dImage::Mapped ||
               o.format == W2dImage::Group4X;
    };
    auto size = static_cast<uint32_t>(o.data.size());
    if (io.coding != W2dCoding::Text) {
        // The binary operands do not name the format; the opcode does, for example 0x0005 for
        // Mapped.
        o.format = io.variant;
        io.Value(o.columns), io.Value(o.rows);
        io.Point(o.low), io.Point(o.high);
        io.Value(o.id);
        if (hasMap()) Fields(io, map);
        else map.entries.clear();
        io.Value(size);
        io.Bytes(o.data, size);
    } else if constexpr (Io::kReads) {
        // A text image may come without a colour map, and the colours of an earlier image must not
        // stay.
        map.entries.clear();
        o.format = 0;
        io.Word(o.format, kImages, W2dImage::Bitonal);
        io.Value(o.id);
        io.Value(o.columns), io.Comma(), io.Value(o.rows);
        io.Point(o.low), io.Point(o.high);
        if (!io.IsNext('(')) io.Value(size);  // the number of colours, told twice
        // Colour map and data are nested objects and may come in either order. SkipObject after
        // each takes the reader on to the next one.
        while (io.Found('(')) {
            if (io.Name() == "ColorMap") {
                Fields(io, map);
            } else {
                io.ValueOfName(size);
                io.Bytes(o.data, size);
            }
            io.SkipObject();
        }
    }
    o.colours = std::move(map.entries);
}
template <class Io>
void Fields(Io& io, W2dCodePage& o) {
    io.Value(o.number);
}
template <class Io>
void Fields(Io& io, W2dNode& o) {
    // Four bytes under 'N' and two under 'n', which has the Short coding.
    io.Sized(o.number);
}
template <class Io>
void Fields(Io&, W2dNextNode&) {}
template <class Io>
void Fields(Io& io, W2dLayer& o) {
    io.Count(o.number);
}

}  // namespace w2d

enum class W2dForm : uint8_t {
    Byte,    // the code, then the operands
    Name,    // "(", the name, the operands, ")"
    Number,  // "{", the length, the code, the operands, "}"
};

// One way of naming an object in a stream. Form decides which key counts: code for Byte and
// Number, name for Name; the unused one is left 0 or empty.
struct W2dOpcode {
    W2dForm form;
    uint16_t code;
    std::string_view name;
    W2dCoding coding;
    uint8_t object;   // its place in W2dObjects
    uint8_t variant;  // what the code itself says: on or off, or the format of an image
};

namespace w2d {

// Coding defaults to Long, so an entry for a short or a text operand form must say so.
template <class Object>
constexpr W2dOpcode Byte(int code, W2dCoding coding = W2dCoding::Long, uint8_t variant = 0) {
    return {W2dForm::Byte, static_cast<uint16_t>(code), "", coding, kObject<Object>, variant};
}
// Named objects have text operands throughout, hence no coding to choose.
template <class Object>
constexpr W2dOpcode Name(std::string_view name, uint8_t variant = 0) {
    return {W2dForm::Name, 0, name, W2dCoding::Text, kObject<Object>, variant};
}
// Numbered objects are Long throughout; the variant tells apart codes that share one type, as with
// images.
template <class Object>
constexpr W2dOpcode Number(uint16_t code, uint8_t variant = 0) {
    return {W2dForm::Number, code, "", W2dCoding::Long, kObject<Object>, variant};
}

}  // namespace w2d

/// Where an object has several forms with one coding, the first is written.
inline constexpr W2dOpcode kW2dOpcodes[] = {
    w2d::Byte<W2dColour>(0x03),
    w2d::Name<W2dColour>("Color"),
    w2d::Byte<W2dColourIndex>('c'),
    w2d::Byte<W2dColourIndex>('C', W2dCoding::Text),
    w2d::Name<W2dBackground>("Background"),
    w2d::Number<W2dColourMap>(0x0001),
    w2d::Name<W2dColourMap>("ColorMap"),
    w2d::Byte<W2dVisibility>('V', W2dCoding::Long, 1),
    w2d::Byte<W2dVisibility>('v', W2dCoding::Long, 0),
    w2d::Byte<W2dFill>('F', W2dCoding::Long, 1),
    w2d::Byte<W2dFill>('f', W2dCoding::Long, 0),
    w2d::Name<W2dFill>("Delineate"),
    w2d::Number<W2dFill>(0x017C),
    w2d::Byte<W2dLineWeight>(0x17),
    w2d::Name<W2dLineWeight>("LineWeight"),
    w2d::Byte<W2dLinePattern>(0xCC),
    w2d::Name<W2dLinePattern>("LinePattern"),
    w2d::Name<W2dDashPattern>("DashPattern"),
    w2d::Name<W2dLineStyle>("LineStyle"),
    w2d::Name<W2dFillPattern>("FillPattern"),
    w2d::Name<W2dMergeControl>("LinesOverwrite"),
    w2d::Byte<W2dFont>(0x06),
    w2d::Name<W2dFont>("Font"),
    w2d::Number<W2dTextAlignment>(0x0173),
    w2d::Name<W2dTextAlignment>("TextHAlign"),
    w2d::Number<W2dEmbeddedFont>(0x013E),
    w2d::Byte<W2dMarkerSymbol>('G', W2dCoding::Text),
    w2d::Byte<W2dMarkerSymbol>(0x87, W2dCoding::Short),
    w2d::Byte<W2dMarkerSize>('s'),
    w2d::Byte<W2dMarkerSize>('S', W2dCoding::Text),
    w2d::Byte<W2dOrigin>('O'),
    w2d::Name<W2dView>("View"),
    w2d::Name<W2dUnits>("Units"),
    w2d::Name<W2dPlotInfo>("PlotInfo"),
    w2d::Name<W2dViewport>("Viewport"),
    w2d::Byte<W2dContours>(0x0B, W2dCoding::Short),
    w2d::Byte<W2dContours>('k'),
    w2d::Name<W2dContours>("Contour"),
    w2d::Byte<W2dPolyline>(0x10, W2dCoding::Short),
    w2d::Byte<W2dPolyline>('p'),
    w2d::Byte<W2dPolyline>('P', W2dCoding::Text),
    w2d::Byte<W2dLine>(0x0C, W2dCoding::Short),
    w2d::Byte<W2dLine>('l'),
    w2d::Byte<W2dLine>('L', W2dCoding::Text),
    w2d::Byte<W2dTriangles>(0x14, W2dCoding::Short),
    w2d::Byte<W2dTriangles>('t'),
    w2d::Byte<W2dTriangles>('T', W2dCoding::Text),
    w2d::Byte<W2dMarkers>(0x8D, W2dCoding::Short),
    w2d::Byte<W2dMarkers>('m'),
    w2d::Byte<W2dMarkers>('M', W2dCoding::Text),
    w2d::Byte<W2dShadedLine>(0x11, W2dCoding::Short),
    w2d::Byte<W2dShadedLine>('q'),
    w2d::Name<W2dShadedLine>("GourLine"),
    w2d::Byte<W2dShadedTriangles>(0x07, W2dCoding::Short),
    w2d::Byte<W2dShadedTriangles>('g'),
    w2d::Name<W2dShadedTriangles>("Gouraud"),
    w2d::Byte<W2dCircle>(0x12, W2dCoding::Short),
    w2d::Byte<W2dCircle>('r'),
    w2d::Byte<W2dCircle>('R', W2dCoding::Text),
    w2d::Byte<W2dArc>(0x92),
    w2d::Name<W2dArc>("Circle"),
    w2d::Byte<W2dOval>('E', W2dCoding::Text),
    w2d::Byte<W2dEllipse>('e'),
    w2d::Name<W2dEllipse>("Ellipse"),
    w2d::Byte<W2dText>(0x18),
    w2d::Name<W2dText>("Text"),
    w2d::Byte<W2dPlainText>('x'),
    w2d::Number<W2dImage>(0x0002, W2dImage::Bitonal),
    w2d::Number<W2dImage>(0x0003, W2dImage::Group3X),
    w2d::Number<W2dImage>(0x0004, W2dImage::Indexed),
    w2d::Number<W2dImage>(0x0005, W2dImage::Mapped),
    w2d::Number<W2dImage>(0x0006, W2dImage::Rgb),
    w2d::Number<W2dImage>(0x0007, W2dImage::Rgba),
    w2d::Number<W2dImage>(0x0008, W2dImage::Jpeg),
    w2d::Number<W2dImage>(0x0009, W2dImage::Group4),
    w2d::Number<W2dImage>(0x000C, W2dImage::Png),
    w2d::Number<W2dImage>(0x000D, W2dImage::Group4X),
    w2d::Name<W2dImage>("Image"),
    w2d::Name<W2dImage>("Group4PNGImage"),
    w2d::Name<W2dCodePage>("CodePage"),
    w2d::Byte<W2dNode>('N'),
    w2d::Byte<W2dNode>('n', W2dCoding::Short),
    w2d::Byte<W2dNextNode>(0x0E),
    w2d::Byte<W2dLayer>(0xAC),
};
