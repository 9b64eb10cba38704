/*
 * Collects what the pen draws and turns it into path nodes on the page. Moves, lines and curves
 * gather as steps in user units, in the polygon while polygon mode is on and otherwise in the
 * path. FlushPen converts the path to words in the node buffer, where strokes of the same look
 * share a node, and FlushNodeBuffer puts that node on the page. To get everything onto the page
 * both are needed, in this order. Polygons stay in their buffer after they are filled or edged.
 */
#include "readers/hpgl/path_buffers.h"

#include <algorithm>
#include <cmath>

#include "readers/hpgl/context.h"

namespace {

// A long line is cut, so that renderers can leave out parts of it; short ones share a node.
constexpr size_t kLongestPath = 8000 / 12;
constexpr size_t kLongestNode = 500;  // words

// Indexed by HpglPath::Command, so the order must follow that enumeration.
constexpr uint32_t kWords[] = {PathCommand::MoveTo, PathCommand::LineTo, PathCommand::Bezier, PathCommand::EndFigure,
                               PathCommand::CloseFigure};

// The limit comes before the conversion and keeps far points within 2^30 plot units either way.
PlotPoint OnPage(const HpglMatrix& matrix, HpglPoint point) {
    constexpr double kFar = 1 << 30;
    point = matrix.Apply(point);
    return {static_cast<float>(std::clamp(point.x, -kFar, kFar)), static_cast<float>(std::clamp(point.y, -kFar, kFar))};
}

/// Appends the figures in plot units; the words hold a path afterwards.
void AppendOnPage(const HpglMatrix& matrix, const HpglPath& path, std::vector<uint32_t>& words, PlotBox& box) {
    const std::vector<HpglPath::Step>& steps = path.Steps();
    // The first word counts the figures. Empty words therefore mean a new node, whose box has to
    // start afresh.
    if (words.empty()) words.push_back(0), box = PlotBox::Empty();
    size_t at = words.size();
    // Four words a step are enough for any mix: a move or line takes three, an end one. The
    // surplus is cut off below.
    words.resize(at + 4 * steps.size());  // a curve with its current point takes ten words for three steps
    PlotPoint last;
    const auto put = [&](PlotPoint point) {
        words[at++] = PathWord(point.x), words[at++] = PathWord(point.y);
    };
    for (size_t i = 0; i < steps.size(); ++i) {
        const HpglPath::Command command = steps[i].command;
        words[at++] = kWords[command];
        // The commands that end a figure carry no point.
        if (command >= HpglPath::EndFigure) continue;
        if (command == HpglPath::Bezier) {
            // The number of points that follow, the current one included. The three steps of a
            // curve must stand together, as the loop takes them at once.
            words[at++] = 4;
            const PlotPoint curve[] = {last, OnPage(matrix, steps[i].point), OnPage(matrix, steps[i + 1].point),
                                       OnPage(matrix, steps[i + 2].point)};
            GrowByCurve(box, curve);
            for (const PlotPoint point : curve) put(point);
            last = curve[3];
            i += 2;
            continue;
        }
        last = OnPage(matrix, steps[i].point);
        put(last);
        box.Grow(last.x, last.y);
    }
    words.resize(at);
    // Several paths may share the words, so their figures add up.
    words[0] += path.Figures();
}

/// The drawing's own pattern, and a shade of its mean colour and density for those who draw no patterns.
void ApplyRasterFill(const HpglContext& context, PlotPathAttributes& a) {
    const auto number = static_cast<int>(context.fillOption1);
    // Patterns are numbered from 1. An unknown number leaves the attributes as they are.
    if (number < 1 || number > static_cast<int>(context.rasterFills.size())) return;
    const HpglRasterFill& fill = context.rasterFills[static_cast<size_t>(number) - 1];
    if (fill.pens.empty()) return;
    // A pattern of one pen may be drawn with the selected one.
    const bool selected = context.fillOption2 == 1 && *std::ranges::max_element(fill.pens) <= 1;

    PlotFillPattern pattern;
    pattern.width = fill.width, pattern.height = fill.height, pattern.opaque = !context.transparency;
    // The place of each pen among the inks, counted from 1; 0 stands for a pen not met so far and,
    // in the dots, for a blank. Pen 0 never gets an ink.
    std::array<uint8_t, 256> places{};
    int64_t inked = 0;
    std::array<int64_t, 3> sum{};
    for (const uint8_t pen : fill.pens) {
        if (pen == 0) continue;
        if (places[pen] == 0) {
            pattern.inks.push_back(selected ? PlotFillPattern::Ink{a.pen, a.colour}
                                            : PlotFillPattern::Ink{pen, context.pens[pen].Ink()});
            places[pen] = static_cast<uint8_t>(pattern.inks.size());
        }
        ++inked;
        // Adds up the three bytes of the colour separately. A mean over whole colours would carry
        // from one channel into the next.
        for (size_t i = 0; i < 3; ++i) sum[i] += pattern.inks[places[pen] - size_t{1}].colour >> 8 * i & 255;
    }
    a.fillType = 10;
    // The density in percent: 4 inked dots out of 16 give 25. Blank dots count here but not in the
    // mean colour.
    a.fillSpacing = static_cast<float>(100.0 * static_cast<double>(inked) / static_cast<double>(fill.pens.size()));
    if (inked != 0) a.colour = 0;
    for (size_t i = 0; i < 3 && inked != 0; ++i) a.colour |= static_cast<uint32_t>(sum[i] / inked) << 8 * i;

    // It turns with the drawing, by quarters.
    const HpglPoint right = context.matrix.ApplyVector({1, 0}), down = context.matrix.ApplyVector({0, -1});
    // True when the pattern's rows run up or down the page. Width and height then change places.
    const bool lies = std::abs(right.x) < std::abs(right.y);
    if (lies) std::swap(pattern.width, pattern.height);
    const bool backwards = (lies ? right.y : right.x) < 0, upwards = (lies ? down.x : down.y) < 0;
    pattern.dots.reserve(fill.pens.size());
    for (int y = 0; y < pattern.height; ++y)
        for (int x = 0; x < pattern.width; ++x) {
            // Goes through the dots as they lie on the page and looks up where each came from. A
            // pattern 3 wide and 2 high that lies on its side becomes 2 wide and 3 high; without
            // mirroring, its dot x = 1, y = 0 comes from column 0 and row 1, which is index 3.
            int column = lies ? y : x, row = lies ? x : y;
            // Mirrored within the pattern's own size, since column and row refer to the unturned
            // one.
            if (backwards) column = fill.width - 1 - column;
            if (upwards) row = fill.height - 1 - row;
            pattern.dots.push_back(places[fill.pens[static_cast<size_t>(row * fill.width + column)]]);
        }
    a.pattern = context.plot.AddFillPattern(std::move(pattern));
}

// Takes a snapshot of the context's pen, line and fill settings, so later changes to them don't
// reach strokes that already wait in the buffer. The colour is settled in steps, each of which may
// replace the one before: the pen's ink, white for an area, a pattern's colour, and last the
// raster fill, which reads the pen and colour found so far.
PlotPathAttributes BuildNodeAttributes(const HpglContext& context, PlotOperation operation) {
    const int pen = context.PenInUse();
    const HpglPen& entry = context.pens[static_cast<size_t>(pen)];
    PlotPathAttributes a;
    const PlotPoint anchor = OnPage(context.matrix, context.anchorCorner);
    a.hatchAnchorX = anchor.x, a.hatchAnchorY = anchor.y;
    a.fillMode = context.fillMethod;
    a.fillType = context.fillType;
    a.fillSpacing = static_cast<float>(context.fillOption1);
    a.fillAngle = static_cast<float>(context.fillOption2);
    if (context.fillType == 3 || context.fillType == 4) {
        // The lines turn with the drawing; on the page angles count upwards.
        const double angle = context.fillOption2 * 3.14159265358979 / 180;
        // Sending a unit vector through the matrix accounts for turns and mirroring alike. The
        // minus below is there because y grows downwards on the page: a line that points to (0,
        // -1) has an angle of 90.
        const HpglPoint along = context.matrix.ApplyVector({std::cos(angle), std::sin(angle)});
        a.fillAngle = static_cast<float>(std::atan2(-along.y, along.x) * 180 / 3.14159265358979);
    }
    a.lineCap = context.lineCap;
    a.lineJoin = context.lineJoin;
    a.miterLimit = context.miterLimit;
    a.hasLineType = context.lineType.present;
    a.lineType = context.lineType.number;
    a.patternLength = context.lineType.patternLength;
    a.patternUnit = context.lineType.unit;
    a.pen = pen;
    a.colour = entry.Ink();
    // Who chooses pen 0 to fill an area, and gave it no colour, wants the paper's white.
    if (operation == kPlotFill && pen == 0 && context.penChosen && !entry.isGiven) a.colour = 0xFFFFFF;
    a.width = entry.width;
    a.screenType = context.screenType;
    a.screenOption1 = context.screenOption1;
    a.screenOption2 = context.screenOption2;
    a.mergeFlag = context.mergeMode;
    a.mergeMode = context.mergeOpcode;
    // Stays empty unless type 22 is chosen, for areas by the fill type and for strokes by the
    // screen type. If PatternColour yields nothing, the colour holds.
    std::optional<uint32_t> pattern;
    if (operation == kPlotFill && context.fillType == 22)
        pattern = PatternColour(context.rtl, static_cast<int>(context.fillOption1 + 0.5));
    else if (operation == kPlotStroke && context.screenType == 22)
        pattern = PatternColour(context.rtl, context.screenOption1);
    if (pattern) a.colour = *pattern;
    if (operation == kPlotFill && context.fillType == 11) ApplyRasterFill(context, a);
    return a;
}

/// True for strokes that look the same; what only fills use doesn't count.
bool SameAttributes(const PlotPathAttributes& a, const PlotPathAttributes& b) {
    // An attribute that changes how strokes look has to be compared here, or strokes would
    // silently take on the look of those before them.
    return a.pen == b.pen && a.colour == b.colour && a.width == b.width && a.lineCap == b.lineCap &&
           a.lineJoin == b.lineJoin && a.miterLimit == b.miterLimit && a.hasLineType == b.hasLineType &&
           a.lineType == b.lineType && a.patternLength == b.patternLength && a.patternUnit == b.patternUnit &&
           a.mergeMode == b.mergeMode && a.screenType == b.screenType && a.screenOption1 == b.screenOption1 &&
           a.screenOption2 == b.screenOption2;
}

PlotBox Truncated(const PlotBox& box) {
    return {std::trunc(box.x1), std::trunc(box.y1), std::trunc(box.x2), std::trunc(box.y2)};
}

/// The node shows inside the input window, and the page grows by what shows.
void ApplyWindow(HpglContext& context, PlotPathNode& node) {
    const PlotBox& window = context.inputWindow;
    PlotBox shown = Truncated(node.box);
    // A straight upright or level line has a box without area. One unit on each side gives it
    // some: 500 to 500 becomes 499 to 501.
    if (shown.x1 == shown.x2) --shown.x1, ++shown.x2;
    if (shown.y1 == shown.y2) --shown.y1, ++shown.y2;
    if (window.x1 < window.x2 && window.y1 < window.y2) {
        node.window = window;
        // When nothing of the node shows, the page grows by the window itself.
        if (!IntersectBoxes(shown, Truncated(window), shown)) shown = Truncated(window);
    }
    context.Page().extents.Grow(shown);
}

void AddNode(HpglContext& context, PlotOperation operation, const PlotPathAttributes& attributes,
             const std::vector<uint32_t>& words, const PlotBox& box) {
    // The size in bytes, at four to a word.
    context.CheckMemory(words.size() * 4);
    _tagPlotPage& page = context.Page();
    PlotPathNode& node = page.GetOpenPathNode();
    node.operation = operation;
    page.SetAttributes(node, attributes);
    page.SetPath(node, words);
    node.box = box;
    // Needs the node's box, so it comes after that is set.
    ApplyWindow(context, node);
}

/// The figures join the strokes before them when these look the same.
void EmitStroke(HpglContext& context, const HpglPath& path) {
    HpglNodeBuffer& buffer = context.nodeBuffer;
    const PlotPathAttributes attributes = BuildNodeAttributes(context, kPlotStroke);
    // Merging strokes get nodes of their own, since joined figures would be combined with the page
    // as one. The length is an estimate of three words a step: 400 words and a path of 40 steps
    // make 520, so the buffer is emptied first. A single path may still exceed the limit.
    if (!buffer.words.empty() && (context.mergeMode || !SameAttributes(attributes, buffer.attributes) ||
                                  buffer.words.size() + 3 * path.Steps().size() > kLongestNode))
        FlushNodeBuffer(context);
    // The first path decides the look of the node; later ones get here only if theirs matches.
    if (buffer.words.empty()) buffer.attributes = attributes;
    AppendOnPage(context.matrix, path, buffer.words, buffer.box);
}

HpglPath& Target(HpglContext& context) { return context.polygonMode ? context.polygon : context.path; }

/// A pen that was only put down has left a dot; what is drawn next takes its place.
void RemoveDot(std::vector<HpglPath::Step>& steps) {
    // The dot can be told only while it is the whole path, a move and a line to the same point.
    if (steps.size() == 2 && steps[1].command == HpglPath::LineTo && steps[0].point == steps[1].point) steps.pop_back();
}

}  // namespace

void AddMoveTo(HpglContext& context, HpglPoint point) {
    std::vector<HpglPath::Step>& steps = Target(context).Steps();
    // Of several moves in a row the last one counts, so no empty figures pile up.
    if (!steps.empty() && steps.back().command == HpglPath::MoveTo) steps.back().point = point;
    else Target(context).Add(HpglPath::MoveTo, point);
}

void AddLineTo(HpglContext& context, HpglPoint point) {
    HpglPath& path = Target(context);
    // A path starts where the pen stands, so the caller must not move context.pen to the new point
    // before this call.
    if (path.Empty()) path.Add(HpglPath::MoveTo, context.pen);
    RemoveDot(path.Steps());
    path.Add(HpglPath::LineTo, point);
    // A polygon isn't cut, because filling needs its figures whole. Other paths are cut after more
    // than 666 steps, and the next part starts at the same point so that the line has no gap.
    if (context.polygonMode || path.Steps().size() <= kLongestPath) return;
    path.End(HpglPath::EndFigure);
    EmitStroke(context, path);
    path.Clear();
    path.Add(HpglPath::MoveTo, point);
}

void AddBezier(HpglContext& context, HpglPoint control1, HpglPoint control2, HpglPoint end) {
    HpglPath& path = Target(context);
    if (path.Empty()) path.Add(HpglPath::MoveTo, context.pen);
    RemoveDot(path.Steps());
    // One curve is always three steps, which AppendOnPage reads together.
    path.Add(HpglPath::Bezier, control1);
    path.Add(HpglPath::Bezier, control2);
    path.Add(HpglPath::Bezier, end);
}

void AddCloseFigure(HpglContext& context) {
    HpglPath& path = Target(context);
    std::vector<HpglPath::Step>& steps = path.Steps();
    // Nothing to close: the path is empty or its last figure has already ended.
    if (steps.empty() || steps.back().command >= HpglPath::EndFigure) return;
    const bool onlyMoved = steps.back().command == HpglPath::MoveTo &&
                           (steps.size() == 1 || steps[steps.size() - 2].command >= HpglPath::EndFigure);
    // A figure that consists of a single move is removed instead of being closed, so it doesn't
    // count as a figure.
    if (onlyMoved) steps.pop_back();
    else path.End(HpglPath::CloseFigure);
}

// Ends the path and hands it to the node buffer, not yet to the page. A lone move leaves no mark
// and is dropped. The path is empty afterwards, and the next line starts from the pen.
void FlushPen(HpglContext& context) {
    HpglPath& path = context.path;
    if (path.Steps().size() > 1) {
        if (path.Steps().back().command < HpglPath::EndFigure) path.End(HpglPath::EndFigure);
        EmitStroke(context, path);
    }
    path.Clear();
}

void FlushNodeBuffer(HpglContext& context) {
    HpglNodeBuffer& buffer = context.nodeBuffer;
    if (buffer.words.empty()) return;
    AddNode(context, kPlotStroke, buffer.attributes, buffer.words, buffer.box);
    // Empty words mark the buffer as free, and make the next stroke set its attributes and box
    // anew.
    buffer.words.clear();
}

// Strokes the outlines through the node buffer, so they can share a node with other strokes. The
// steps are changed in place: a closing step that comes right after a move becomes a plain end, as
// there is no line to close.
void EdgePolygonBuffer(HpglContext& context) {
    if (!context.polygon.Figures()) return;
    bool lastMoved = false;
    for (HpglPath::Step& step : context.polygon.Steps()) {
        if (step.command == HpglPath::CloseFigure && lastMoved) step.command = HpglPath::EndFigure;
        // Relies on moves and lines being the first two commands.
        if (step.command <= HpglPath::LineTo) lastMoved = step.command == HpglPath::MoveTo;
    }
    EmitStroke(context, context.polygon);
}

void FillPolygonBuffer(HpglContext& context) {
    if (!context.polygon.Figures()) return;
    // Earlier strokes have to reach the page before the area that may cover them. It also frees
    // the buffer, as words left in it would become part of the fill.
    FlushNodeBuffer(context);
    // The empty node buffer serves as working memory.
    HpglNodeBuffer& buffer = context.nodeBuffer;
    AppendOnPage(context.matrix, context.polygon, buffer.words, buffer.box);
    AddNode(context, kPlotFill, BuildNodeAttributes(context, kPlotFill), buffer.words, buffer.box);
    // Without this the next stroke would be added to the words of the fill.
    buffer.words.clear();
}
