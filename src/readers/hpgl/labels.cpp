/*
 * Carries out the label instructions: some change the label state in the context, others read a
 * text and have it drawn with that state. Label texts, terminators, symbols and downloaded
 * characters are read straight from the input, the other values arrive as arguments. HpglLabel
 * splits its text into runs and lines, HpglChooseFont draws each line and moves the pen, and the
 * saved pen tells where the next line starts. Instructions that change the direction, path or
 * origin save the pen anew, so that later line feeds count from there.
 */
#include "readers/hpgl/labels.h"

#include <algorithm>

#include "drawing/units.h"
#include "readers/hpgl/instructions.h"
#include "readers/hpgl/transform.h"

namespace {

constexpr double kMost = 32768;

// The upper bound itself is outside: 32767.5 passes and 32768 doesn't.
bool IsInRange(double value) { return value >= -kMost && value < kMost; }

// The extent from P1 to P2, the measure for relative sizes and directions. It is negative where P2
// lies left of or below P1.
HpglPoint PointScale(const HpglContext& context) { return context.p2 - context.p1; }

/// A text as the fonts of labels know it: pairs of bytes for the characters beyond the first 256 only.
std::string LabelBytes(const HpglContext& context, std::string_view text) {
    if (!context.labels.wide) return std::string(text);
    std::string bytes;
    // The pair 0, 65 gives the single byte 65, while 48, 66 keeps both. A last byte without a
    // partner is left out.
    for (size_t i = 1; i < text.size(); i += 2) {
        if (text[i - 1]) bytes += text[i - 1];
        bytes += text[i];
    }
    return bytes;
}

std::string ReadText(HpglContext& context) {
    HpglLabelState& labels = context.labels;
    return LabelBytes(context, context.input.ReadLabelText(labels.terminator, labels.wide, labels.printsTerminator));
}

/// Moves by a step on the page.
HpglPoint Moved(const HpglContext& context, HpglPoint from, HpglPoint step) {
    // The step is in plot units and the point in user units, so the sum is formed on the page and
    // taken back.
    return context.matrix.InverseTransformPoint(context.matrix.Apply(from) + step);
}

// Counts from the start of the line and not from the pen, which has moved with the text. The start
// moves along, so that repeated feeds add up.
void FeedLine(HpglContext& context) {
    const HpglLabelCell cell = CharacterCellSize(context, context.labels.selectedFont);
    context.labels.savedPen =
        Moved(context, context.labels.savedPen, cell.lineFeed * (cell.lineStep * (1 + context.labels.extraSpace.y)));
    RestorePenPosition(context);
}

void HpglLabel(HpglContext& context, HpglArguments) {
    const std::string text = ReadText(context);
    HpglLabelState& labels = context.labels;
    // There is one run from the beginning, and again after each drawn line, so that line.back() is
    // valid.
    std::vector<HpglLabelRun> line(1, {labels.selectedFont, {}});
    const auto draw = [&] {
        HpglChooseFont(context, line);
        line.assign(1, {labels.selectedFont, {}});
    };
    for (const char byte : text) {
        // Adding a run to the line invalidates this reference; after that the new run has to be
        // reached through line.back().
        std::string& run = line.back().text;
        switch (byte) {
            case 0: case 3: case 7: break;
            case 8:  // what follows is drawn over it
                // Backspaces in a row gather in one run, as its text is still empty. The text AB,
                // two backspaces and C give the runs AB and C with back = 2, and C is drawn over
                // A.
                if (!run.empty()) line.push_back({labels.selectedFont, {}});
                ++line.back().back;
                break;
            case '\t': run.append(7, ' '); break;
            case '\n':
                // The text must be drawn before the pen moves. An empty line draws nothing but
                // still feeds.
                draw();
                FeedLine(context);
                break;
            case 11: case 12: case '\r':
                draw();
                RestorePenPosition(context);
                break;
            case 14: case 15:
                // Code 14 selects the alternate font and 15 the standard one. The choice outlasts
                // this label. The text so far keeps its own font, because a new run begins.
                labels.selectedFont = byte == 14;
                line.push_back({labels.selectedFont, {}});
                break;
            case 27: run += ' '; break;
            default: run += byte; break;
        }
    }
    // Draws what follows the last line end, and leaves the pen behind it.
    draw();
}

/// A text without control characters but the ends of its lines.
void HpglBufferLabel(HpglContext& context, HpglArguments) {
    const std::string text = ReadText(context);
    // Equality lets a text that ends with a line end finish with one empty piece, which draws
    // nothing. A carriage return with a line feed counts as two ends with nothing between them, so
    // the pair moves by one line.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        const HpglLabelRun run{context.labels.selectedFont, text.substr(start, end - start)};
        HpglChooseFont(context, {&run, 1});
        if (end < text.size() && text[end] == '\n') FeedLine(context);
        else if (end < text.size()) RestorePenPosition(context);
        start = end + 1;
    }
}

void HpglCharacterPlot(HpglContext& context, HpglArguments a) {
    if (a.size() == 1) return;
    // The pen is about to jump. A path left pending would join the next line to its old end.
    FlushPen(context);
    if (a.empty()) return FeedLine(context);
    const HpglLabelState& labels = context.labels;
    const HpglLabelCell cell = CharacterCellSize(context, labels.selectedFont);
    // The first value counts characters along the path, the second lines against the line feed: 0,
    // -1 moves one line on, 0, 1 one line back.
    const HpglPoint step = cell.path * (a[0] * cell.advance * (1 + labels.extraSpace.x)) -
                           cell.lineFeed * (a[1] * cell.lineStep * (1 + labels.extraSpace.y));
    context.pen = Moved(context, context.pen, step);
    // The new place is also the start that carriage returns lead to.
    SavePenPosition(context);
}

void HpglDefineTerminator(HpglContext& context, HpglArguments) {
    HpglLabelState& labels = context.labels;
    const int byte = context.input.Next();
    if (byte == 0 || byte == 5 || byte == 27) {
        context.error = 1;
        // The escape goes back into the input for whoever reads next.
        if (byte == 27) context.input.MoveTo(context.input.Position() - 1);
        return;
    }
    // The end of the input or a bare semicolon brings back ETX.
    labels.terminator = byte < 0 || byte == ';' ? uint8_t{3} : static_cast<uint8_t>(byte);
    double mode;
    // After a semicolon no number is read, since it would belong to what follows.
    labels.printsTerminator = byte != ';' && context.input.ReadNumber(mode) && mode == 0;
}

void HpglSymbolMode(HpglContext& context, HpglArguments) {
    HpglLabelState& labels = context.labels;
    const int byte = context.input.Next();
    labels.symbolMode = byte >= 0 && byte != ';';
    labels.symbol.clear();
    if (!labels.symbolMode) return;
    // In wide mode the symbol comes as a pair, of which the second byte is kept.
    const int second = labels.wide ? context.input.Next() : -1;
    labels.symbol = static_cast<char>(second >= 0 ? second : byte);
}

// Takes pairs of kind and value, and without any restores the defaults. A bad pair stops the rest,
// while those before it stay: 4, 20, 5, 7 sets a height of 20 and then fails, as the posture ends
// at 2.
void DefineFont(HpglContext& context, HpglArguments a, int font) {
    struct Range {
        double low, high;
    };
    constexpr Range kRanges[] = {{0, 32767}, {0, 1}, {0, 32767}, {0, 32767}, {0, 2}, {-7, 7}, {0, 32767}};
    HpglFontDefinition& definition = context.labels.fonts[font];
    if (a.empty()) definition = {};
    for (size_t i = 0; i + 1 < a.size(); i += 2) {
        const bool known = a[i] >= 1 && a[i] < 8;
        // Unknown kinds become 0, so that the lookup below stays inside the table until the error
        // is raised.
        const int kind = known ? static_cast<int>(a[i]) : 0;
        const double value = a[i + 1];
        const Range range = kRanges[known ? static_cast<size_t>(kind) - 1 : 0];
        const bool fits = (value >= range.low && value <= range.high) ||
                          (kind == HpglFontDefinition::StrokeWeight && value == 9999);
        if (!known || !fits) {
            context.error = 3;
            return;
        }
        definition.values[static_cast<size_t>(kind)] = value;
        // The later instruction holds: an earlier SI gives way.
        if (kind == HpglFontDefinition::Height && font == 0) context.labels.size = {};
    }
}

void HpglStandardFontDef(HpglContext& context, HpglArguments a) { DefineFont(context, a, 0); }
void HpglAlternateFontDef(HpglContext& context, HpglArguments a) { DefineFont(context, a, 1); }
void HpglSelectStandard(HpglContext& context, HpglArguments) { context.labels.selectedFont = 0; }
void HpglSelectAlternate(HpglContext& context, HpglArguments) { context.labels.selectedFont = 1; }

/// Takes the values that are in range; the others keep what the point holds.
void TakePair(HpglContext& context, HpglArguments a, HpglPoint scale, HpglPoint& point) {
    // One value out of range raises the error but doesn't keep the other from being taken.
    double* const fields[] = {&point.x, &point.y};
    const double factors[] = {scale.x, scale.y};
    for (size_t i = 0; i < std::min<size_t>(a.size(), 2); ++i)
        if (IsInRange(a[i])) *fields[i] = a[i] * factors[i];
        else context.error = 3;
}

void HpglAbsoluteCharSize(HpglContext& context, HpglArguments a) {
    constexpr double kCentimetre = kPlotUnitsPerInch / 2.54;
    // Without arguments the size stays 0, and the font's own pitch and height apply.
    context.labels.size = {};
    TakePair(context, a, {kCentimetre, kCentimetre}, context.labels.size);
}

void HpglRelativeCharSize(HpglContext& context, HpglArguments a) {
    const HpglPoint scale = PointScale(context);
    // The defaults, 0.75 and 1.5 percent of the extent: 10000 by 8000 gives letters of 75 by 120.
    // Arguments are percentages as well, and replace these one by one.
    context.labels.size = {scale.x * 0.0075, scale.y * 0.015};
    TakePair(context, a, scale * 0.01, context.labels.size);
}

void HpglCharSlant(HpglContext& context, HpglArguments a) { context.labels.slant = a.empty() ? 0 : a[0]; }

void SetDirection(HpglContext& context, HpglArguments a, HpglPoint scale) {
    HpglPoint direction{1, 0};
    TakePair(context, a, scale, direction);
    // A direction of 0, 0 has no angle, so the old one holds.
    if (direction.x != 0 || direction.y != 0) context.labels.direction = direction;
    SavePenPosition(context);
}
void HpglAbsoluteDirection(HpglContext& context, HpglArguments a) { SetDirection(context, a, {1, 1}); }
void HpglRelativeDirection(HpglContext& context, HpglArguments a) {
    // The values are percentages of the extent from P1 to P2. With 10000 by 5000, the pair 1, 1
    // gives 100, 50, which is flatter than 45 degrees.
    SetDirection(context, a, a.empty() ? HpglPoint{1, 1} : PointScale(context) * 0.01);
}

void HpglDirectionVertical(HpglContext& context, HpglArguments a) {
    // Values out of range count as 0 without an error. This keeps the path within 0 to 3, which
    // CharacterCellSize relies on as an index.
    const auto choice = [&](size_t i, double last) {
        return i < a.size() && a[i] >= 0 && a[i] <= last ? static_cast<int>(a[i]) : 0;
    };
    context.labels.path = choice(0, 3);
    context.labels.linesUpwards = choice(1, 1);
    SavePenPosition(context);
}

void HpglLabelOrigin(HpglContext& context, HpglArguments a) {
    if (!a.empty()) context.labels.origin = a[0] >= 1 && a[0] <= 21 ? static_cast<int>(a[0]) : 1;
    SavePenPosition(context);
}

void HpglExtraSpace(HpglContext& context, HpglArguments a) {
    // Read into a copy first, so that a bad value leaves the old spacing whole. Without arguments
    // the spacing goes back to 0.
    HpglPoint space;
    TakePair(context, a, {1, 1}, space);
    if (!context.error) context.labels.extraSpace = space;
}

void HpglLabelMode(HpglContext& context, HpglArguments a) { context.labels.wide = !a.empty() && a[0] == 1; }

/// A code, then points; -128 in front of a point lifts the pen.
void HpglDownloadCharacter(HpglContext& context, HpglArguments) {
    constexpr double kPenUp = -128;
    double value;
    if (!context.input.ReadNumber(value)) return;
    if (context.labels.wide) (void)context.input.ReadNumber(value);
    // Clamped first, because converting a number that doesn't fit the byte is undefined.
    HpglDownloadedCharacter character{static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)), {}};
    bool penUp = true;
    while (context.input.ReadNumber(value)) {
        if (value == kPenUp) {
            penUp = true;
            continue;
        }
        HpglPoint point{value, 0};
        if (!context.input.ReadNumber(point.y)) break;
        character.points.push_back({point, penUp});
        penUp = false;
    }
    auto& downloaded = context.labels.downloaded;
    // A code is defined once at most, so a new definition replaces the old one. One without points
    // just removes it.
    std::erase_if(downloaded, [&](const HpglDownloadedCharacter& known) { return known.code == character.code; });
    if (!character.points.empty()) downloaded.push_back(std::move(character));
}

// Handlers with an empty format don't look at their arguments; those that need values read them
// from the input themselves.
constexpr HpglInstruction kInstructions[] = {
    {"LB", "", 0, HpglLabel},
    {"BL", "", 0, HpglBufferLabel},
    {"CP", "rr", 0, HpglCharacterPlot},
    {"DT", "", 0, HpglDefineTerminator},
    {"SM", "", 0, HpglSymbolMode},
    {"SD", "ir+", 0, HpglStandardFontDef},
    {"AD", "ir+", 0, HpglAlternateFontDef},
    {"SS", "", 0, HpglSelectStandard},
    {"SA", "", 0, HpglSelectAlternate},
    {"SI", "rr", 0, HpglAbsoluteCharSize},
    {"SR", "rr", 0, HpglRelativeCharSize},
    {"SL", "r", 0, HpglCharSlant},
    {"DI", "rr", 0, HpglAbsoluteDirection},
    {"DR", "rr", 0, HpglRelativeDirection},
    {"DV", "ii", 0, HpglDirectionVertical},
    {"LO", "i", 0, HpglLabelOrigin},
    {"ES", "rr", 0, HpglExtraSpace},
    {"LM", "ii", 0, HpglLabelMode},
    {"DL", "", 0, HpglDownloadCharacter},
};

}  // namespace

// The start of the line survives too, as the pen isn't reset here.
void ResetLabels(HpglContext& context) {
    HpglLabelState fresh;
    fresh.savedPen = context.labels.savedPen;
    fresh.downloaded = std::move(context.labels.downloaded);
    context.labels = std::move(fresh);
}

std::span<const HpglInstruction> LabelInstructions() { return kInstructions; }
