/*
 * Lays out one line of label text and puts it on the page, as text nodes or, for downloaded
 * characters, as strokes. HpglChooseFont converts the runs and hands them to a LabelLine, which
 * measures them all into pieces along the path before it draws, since the label origin needs the
 * length of the whole line. CharacterCellSize derives sizes and page directions from the label
 * state, and both the layout and LabelFont build on its result. A symbol takes the same way as a
 * line of one run. Afterwards the pen stands behind the text, except in symbol mode.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "drawing/units.h"
#include "platform/rounding.h"
#include "readers/hpgl/labels.h"
#include "readers/hpgl/transform.h"

namespace {

/// Letters fill two thirds of their cell in both directions.
double CellFactor(const HpglContext& context) { return context.job.PclMode() == 1 ? 1.15 : 1.5; }

/// A text of one font, or a character, with its place on the line.
struct Piece {
    // A view into the run's text, so the runs must outlive the pieces.
    std::string_view text;
    const HpglLabelRun* run = nullptr;
    double start = 0;              // along the path
    double width = 0, descent = 0;
};

/// Lays out one line, and puts it on the page.
class LabelLine {
public:
    LabelLine(HpglContext& context, std::span<const HpglLabelRun> runs)
        : m_context(context), m_labels(context.labels), m_cell(CharacterCellSize(context, m_labels.selectedFont)) {
        // The start of each letter is needed for backspaces alone, so other lines are spared the
        // measuring of single letters.
        m_goesBack = std::ranges::any_of(runs, &HpglLabelRun::back);
        for (const HpglLabelRun& run : runs) AddRun(run);
    }

    // The pending path goes into the node buffer and the buffer onto the page, in this order; the
    // other way round the last strokes would land on the page after the text and cover it.
    void Draw() {
        FlushPen(m_context);
        FlushNodeBuffer(m_context);
        const HpglPoint pen = m_context.matrix.Apply(m_context.pen), corner = pen + OriginOffset();
        for (const Piece& piece : m_pieces) {
            const HpglPoint at = corner + PlaceOf(piece);
            const HpglFontDefinition& definition = m_labels.fonts[piece.run->font];
            if (definition.IsDownloaded()) DrawDownloadedText(piece, at);
            else EmitLabelText(piece, at);
        }
        // A symbol marks a point of the drawing, so the pen has to stay there.
        if (m_labels.symbolMode) return;
        // How far along the path the line begins from the pen. With origin 1 this is 0; with
        // origin 4, text to the right and a length of 300 it is -150, so the pen ends 150 before
        // the point it would reach with origin 1.
        const double start =
            m_pieces.empty() ? 0 : AlongPath(OriginOffset() + PlaceOf(m_pieces.front())) - m_pieces.front().start;
        const HpglPoint end = pen + m_cell.path * (start + m_end);
        // The layout works in plot units on the page, while the pen is kept in user units.
        m_context.pen = m_context.matrix.InverseTransformPoint(end);
    }

private:
    bool IsVertical() const { return m_labels.path % 2; }
    double AlongPath(HpglPoint offset) const { return offset.x * m_cell.path.x + offset.y * m_cell.path.y; }

    // Measures with the cell of the run's own font, as a line may mix the standard and the
    // alternate one. The backward steps come first, then the text starts at the end that they
    // leave.
    void AddRun(const HpglLabelRun& run) {
        const HpglLabelCell cell = CharacterCellSize(m_context, run.font);
        const PlotFont font = LabelFont(m_context, run.font, cell);
        // Vertical text has its extra space in the advance from letter to letter instead, so it
        // mustn't widen the letters as well.
        const double extra = IsVertical() ? 0 : cell.width * m_labels.extraSpace.x;
        const bool downloaded = m_labels.fonts[run.font].IsDownloaded();
        const auto measure = [&](std::string_view text) {
            // Downloaded characters all take a full cell: three of them at a width of 100 and an
            // extra space of 20 make 360.
            return downloaded ? LabelExtent{static_cast<double>(text.size()) * (cell.width + extra)}
                              : MeasureLabelText(font, text, extra);
        };
        const auto add = [&](std::string_view text) {
            const LabelExtent extent = measure(text);
            m_pieces.push_back({text, &run, m_end, extent.width, extent.descent});
            if (m_goesBack)
                for (double at = m_end; const char& letter : text) {
                    // Each letter is measured alone from the start of the piece, which gives the
                    // backspaces a place to return to.
                    m_letters.push_back(at);
                    at += measure({&letter, 1}).width;
                }
            const double advance = IsVertical() ? cell.advance * (1 + m_labels.extraSpace.x) : extent.width;
            m_end += advance;
            // The space after the last character doesn't count for the origin: the 360 from above
            // give a length of 340. Vertical text ends with the letter height of its last
            // character. The maximum keeps the length when later text starts further back.
            m_length = std::max(m_length, m_end - (IsVertical() ? advance - cell.letterHeight : extra));
        };
        // Each step takes the pen to the start of the letter before it. With letters at 0 and 100,
        // one step leads to 100 and two lead to 0; a third finds no letter left and goes one whole
        // cell in front of the line.
        for (int i = 0; i < run.back; ++i) {
            m_end = m_letters.empty() ? m_end - cell.advance * (1 + m_labels.extraSpace.x) : m_letters.back();
            if (!m_letters.empty()) m_letters.pop_back();
        }
        // A run may consist of backward steps alone; it has moved the end and leaves no piece.
        if (run.text.empty()) return;
        if (m_labels.path == 0) add(run.text);
        // Upright letters that don't follow one another to the right are texts of their own.
        else for (size_t i = 0; i < run.text.size(); ++i) add(std::string_view(run.text).substr(i, 1));
    }

    /// From the pen to the lower left corner of the line.
    HpglPoint OriginOffset() const {
        if (m_pieces.empty()) return {};
        double width = m_length, height = m_cell.letterHeight;
        if (IsVertical()) {
            // The line is as tall as it is long, and as wide as its widest letter.
            height = m_length, width = 0;
            for (const Piece& piece : m_pieces) width = std::max(width, piece.width);
        }
        // The middle of the symbol comes to lie on the pen, whatever LO has set.
        const int origin = m_labels.symbolMode ? 5 : m_labels.origin;
        if (origin == 10 || origin > 19) return {};
        // The last digit counts up a column before it goes to the next one: 1 to 3 are the left
        // edge at the bottom, the middle and the top, 4 to 6 the centre, 7 to 9 the right edge.
        // Origin 8 gives column 2 and row 1, thus x = -width and y = -height / 2.
        const int column = (origin % 10 - 1) / 3, row = (origin % 10 - 1) % 3;
        double x = -width * column / 2, y = -height * row / 2;
        // Text that runs backwards starts at the pen too, and not only ends there.
        if (m_labels.path == 1 && row == 0) y = m_cell.letterHeight - height;
        // PlaceOf puts the first letter at the right end of a leftward line; this shift brings
        // that letter's start back to the pen.
        if (m_labels.path == 2 && column == 0) x = m_pieces.front().width - width;
        if (origin > 10) {  // a quarter of a cell away from the pen
            // Column 0 moves right, column 2 left and the centre not at all; the rows do the same
            // upwards and downwards. Origin 15 therefore lies where 5 does.
            x += (1 - column) * m_cell.width / 4;
            y += (1 - row) * m_cell.height / 4;
        }
        return m_cell.along * x + m_cell.up * y;
    }

    /// The start of a piece's baseline, from the lower left corner of the line.
    HpglPoint PlaceOf(const Piece& piece) const {
        // Downward and leftward text is counted from its far end. With a length of 500 and letters
        // 100 high, the first letter of a downward line has its baseline at 400 and one that
        // starts at 400 has it at 0.
        switch (m_labels.path) {
            case 1: return m_cell.up * (m_length - piece.start - m_cell.letterHeight);
            case 2: return m_cell.along * (m_length - piece.start - piece.width);
            case 3: return m_cell.up * piece.start;
            default: return m_cell.along * piece.start;
        }
    }

    void EmitLabelText(const Piece& piece, HpglPoint at) {
        const HpglLabelCell cell = CharacterCellSize(m_context, piece.run->font);
        // At least one unit each way, so that the box of a text without width still has an area to
        // compare with the window.
        const HpglPoint across = cell.along * std::max(piece.width, 1.0), up = cell.up * std::max(cell.height, 1.0);
        const HpglPoint low = at - cell.up * piece.descent;
        PlotBox box = PlotBox::Empty();
        // The text may be turned, so all four corners are needed for an upright box around it.
        for (const HpglPoint corner : {low, low + across, low + up, low + across + up}) {
            const PlotPoint point = corner.ToPlot();
            box.Grow(point.x, point.y);
        }
        const PlotBox& window = m_context.inputWindow;
        // A window without area means that none is set. With one, text that lies wholly outside
        // gets no node.
        if (PlotBox common; window.x1 < window.x2 && window.y1 < window.y2 && !IntersectBoxes(box, window, common))
            return;

        m_context.CheckMemory(0);
        PlotTextNode& node = m_context.Page().AddText(piece.text);
        node.font = LabelFont(m_context, piece.run->font, cell);
        node.characterExtra = IsVertical() ? 0 : RoundToInt(cell.width * m_labels.extraSpace.x);
        node.x = RoundToInt(at.x);
        node.y = RoundToInt(at.y);
        node.pen = m_context.PenInUse();
        node.colour = m_context.pens[static_cast<size_t>(node.pen)].Ink();
        // The node keeps its whole box beside the window; just the page's extents are cut to what
        // they share.
        node.box = box;
        node.window = window;
        GrowPage(box);
    }

    /// By what shows in the window.
    void GrowPage(const PlotBox& box) {
        const PlotBox& window = m_context.inputWindow;
        PlotBox shown = box;
        if (window.x1 < window.x2 && window.y1 < window.y2 && !IntersectBoxes(box, window, shown)) return;
        m_context.Page().extents.Grow(shown);
    }

    void DrawDownloadedText(const Piece& piece, HpglPoint at) {
        const HpglLabelCell cell = CharacterCellSize(m_context, piece.run->font);
        for (const char code : piece.text) {
            // The cast matters for codes above 127, which a signed char holds as negative numbers.
            const auto found =
                std::ranges::find(m_labels.downloaded, static_cast<uint8_t>(code), &HpglDownloadedCharacter::code);
            if (found == m_labels.downloaded.end()) continue;
            DrawDownloadedCharacter(*found, at, cell);
            at += cell.along * (cell.width * (1 + m_labels.extraSpace.x));
        }
    }

    /// The outline, as large as its own box says, fills the letter's part of the cell.
    void DrawDownloadedCharacter(const HpglDownloadedCharacter& character, HpglPoint at, const HpglLabelCell& cell) {
        if (character.points.empty()) return;
        HpglPoint low = character.points[0].at, high = low;
        for (const auto& point : character.points) {
            low = {std::min(low.x, point.at.x), std::min(low.y, point.at.y)};
            high = {std::max(high.x, point.at.x), std::max(high.y, point.at.y)};
        }
        const double factor = CellFactor(m_context);
        // The added 1 keeps the division valid for an outline without width, such as an upright
        // stroke. A cell of 150 with factor 1.5 leaves 100 for the letter; points from 0 to 9 then
        // get a scale of 10.
        const double scaleX = cell.width / factor / (high.x - low.x + 1);
        const double scaleY = cell.height / factor / (high.y - low.y + 1);
        PathBuilder path;
        PlotBox box = PlotBox::Empty();
        bool open = false;
        for (const auto& point : character.points) {
            const PlotPoint p = (at + cell.along * (point.at.x * scaleX) + cell.up * (point.at.y * scaleY)).ToPlot();
            // A lifted pen ends the figure so far, and the point begins the next one. The first
            // point always begins a figure, as none is open yet.
            if (point.penUp && open) path.EndFigure(), open = false;
            if (open) path.LineTo(p.x, p.y);
            else path.MoveTo(p.x, p.y);
            open = true;
            box.Grow(p.x, p.y);
        }
        path.EndFigure();

        m_context.CheckMemory(path.Words().size_bytes());
        PlotPathAttributes attributes;
        attributes.pen = m_context.PenInUse();
        const HpglPen& pen = m_context.pens[static_cast<size_t>(attributes.pen)];
        attributes.colour = pen.Ink();
        attributes.width = pen.width;
        _tagPlotPage& page = m_context.Page();
        PlotPathNode& node = page.GetOpenPathNode();
        page.SetAttributes(node, attributes);
        page.SetPath(node, path.Words());
        node.box = box;
        node.window = m_context.inputWindow;
        GrowPage(box);
    }

    HpglContext& m_context;
    // A reference to the live state, which must be bound before m_cell is computed from it.
    const HpglLabelState& m_labels;
    // The cell of the selected font. It sets the origin and the direction for the whole line,
    // whatever fonts the pieces have.
    const HpglLabelCell m_cell;
    std::vector<Piece> m_pieces;
    double m_length = 0;               // along the path, without the space behind the last character
    double m_end = 0;                  // where the pen goes on
    bool m_goesBack = false;
    std::vector<double> m_letters;     // if so: where those before the pen begin
};

}  // namespace

// SI and SR give the size of a letter, so the factor enlarges it to a cell: 100 becomes 150 at
// factor 1.5. Without them pitch counts cells per inch and the height is in points, 72 to the
// inch; a value of 0 falls back to 9 and 11.5.
HpglLabelCell CharacterCellSize(const HpglContext& context, int font) {
    const HpglLabelState& labels = context.labels;
    const HpglFontDefinition& definition = labels.fonts[font];
    const double factor = CellFactor(context);
    HpglLabelCell cell;
    // Pitch and points are those of whole cells.
    const double pitch = definition[HpglFontDefinition::Pitch], points = definition[HpglFontDefinition::Height];
    cell.width = labels.size.x != 0 ? std::abs(labels.size.x) * factor : kPlotUnitsPerInch / (pitch > 0 ? pitch : 9);
    cell.height = labels.size.y != 0 ? std::abs(labels.size.y) * factor
                                     : (points > 0 ? points : 11.5) * kPlotUnitsPerInch / 72;
    cell.letterHeight = cell.height / factor;
    cell.turned = labels.size.x < 0 && labels.size.y < 0;

    const auto onPage = [&context](HpglPoint vector) { return NormalizeVector(OrientVector(context, vector)); };
    HpglPoint run = NormalizeVector(labels.direction);
    // Half a turn reverses the run, and the upward direction that is derived from it follows.
    if (cell.turned) run = run * -1;
    cell.along = onPage(run);
    cell.up = onPage({-run.y, run.x});
    // Both tables are indexed by the path, which must stay within 0 to 3. Lines of downward text
    // follow one another to the left, those of upward text to the right.
    const HpglPoint paths[] = {cell.along, cell.up * -1, cell.along * -1, cell.up};
    const HpglPoint feeds[] = {cell.up * -1, cell.along * -1, cell.up, cell.along};
    cell.path = paths[labels.path];
    cell.lineFeed = feeds[labels.path] * (labels.linesUpwards ? -1 : 1);
    const bool vertical = labels.path % 2;
    const double lineHeight = cell.height * 4 / 3;  // twice that of a capital
    // Vertical text exchanges the two steps: letters follow at the line height and lines at the
    // cell width.
    cell.advance = vertical ? lineHeight : cell.width;
    cell.lineStep = vertical ? cell.width : lineHeight;
    return cell;
}

PlotFont LabelFont(const HpglContext& context, int font, const HpglLabelCell& cell) {
    const HpglLabelState& labels = context.labels;
    const HpglFontDefinition& definition = labels.fonts[font];
    PlotFont made = MakeLabelFont(definition);
    if (context.job.PclMode() == 1 && context.rtl.font.faceName[0])
        std::ranges::copy(context.rtl.font.faceName, made.faceName);
    constexpr double kLargest = 1 << 24;
    // The limit is applied before the conversion, since a huge size wouldn't fit an int. The lower
    // bound keeps tiny text at 1.
    made.height = std::max(RoundToInt(std::min(cell.height, kLargest)), 1);
    // Letters of different widths keep their own unless a width was asked for.
    const bool natural = definition[HpglFontDefinition::Spacing] != 0 && labels.size.x == 0;
    made.width = natural ? 0 : std::max(RoundToInt(std::min(cell.width, kLargest)), 1);
    made.italic |= labels.slant > 0;
    // Tenths of a degree, counted upwards although y grows downwards on the page. An upward
    // direction (0, -1) gives 900, a downward one -900, which becomes 2700.
    const double angle = std::atan2(-cell.along.y, cell.along.x) * 1800 / std::numbers::pi;
    made.escapement = made.orientation = (RoundToInt(angle) + 3600) % 3600;
    return made;
}

void HpglChooseFont(HpglContext& context, std::span<const HpglLabelRun> line) {
    // Empty runs are dropped unless they step back. The converted copies live here until the line
    // is drawn, because its pieces point into them.
    std::vector<HpglLabelRun> runs;
    for (const HpglLabelRun& run : line)
        if (!run.text.empty() || run.back)
            runs.push_back(
                {run.font, LabelCharacters(context.labels.fonts[run.font].SymbolSetNumber(), run.text), run.back});
    if (!runs.empty()) LabelLine(context, runs).Draw();
}

// With symbol mode on, the layout centres the character and leaves the pen alone.
void DrawSymbolAtPen(HpglContext& context) {
    const HpglLabelRun run{context.labels.selectedFont, context.labels.symbol};
    HpglChooseFont(context, {&run, 1});
}
