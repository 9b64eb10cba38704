#include "drawing/engine/age_hatch.h"

#include <limits>

namespace {

constexpr AgeFixed kSamePlace = 818;  // 0.1 pixel
/// More lines than that are never all drawn, whatever the caller asks for.
constexpr AgeFixed kMostLines = 1 << 17;

/// A turned frame in which the hatch lines are level.
struct Frame {
    AgeFixed sine, cosine;
    AgePoint Turn(AgePoint p) const {
        return {FixedProduct(cosine, p.x) - FixedProduct(sine, p.y),
                FixedProduct(sine, p.x) + FixedProduct(cosine, p.y)};
    }
};

struct Crossing {
    size_t line;
    AgeFixed along;  // x in the turned frame
    int direction;
    AgePoint point;
};

AgeFixed HatchAngle(AgeFixed angle) {
    const AgeFixed rest = angle % kAgePi;
    return rest < 0 ? (rest + kAgeFullTurn) % kAgePi : rest;
}

/// The height of the line through the anchor, as met beside `near`: turned from afar it would be pixels off.
AgeFixed AnchorHeight(AgePoint anchor, AgePoint near, AgeFixed angle, const Frame& frame) {
    const double turn = static_cast<double>(angle) / 8192;
    const auto dx = static_cast<double>(anchor.x - near.x), dy = static_cast<double>(anchor.y - near.y);
    return frame.Turn(near).y + std::llround(std::sin(turn) * dx + std::cos(turn) * dy);
}

/// The heights of the lines from `top` on, below `bottom`, without most of those outside [from, to]. They count from
/// `start`, wherever it lies.
std::vector<AgeFixed> LineHeights(const AgeHatch& hatch, AgeFixed start, AgeFixed top, AgeFixed bottom, AgeFixed from,
                                  AgeFixed to, bool everyLine, AgeFixed leastSpacing) {
    std::vector<AgeFixed> steps;
    AgeFixed period = 0;
    for (size_t i = 0; i < hatch.spacings.size(); ++i) {
        steps.push_back(std::clamp(hatch.spacings[(i + 1) % hatch.spacings.size()], leastSpacing, kAgeFarthest));
        period += steps.back();
    }
    std::vector<AgeFixed> heights;
    if (steps.empty()) return heights;
    const AgeFixed beyond = (top - start) % period;
    top -= beyond < 0 ? beyond + period : beyond;
    const bool all = everyLine && (bottom - top) / period < kMostLines / static_cast<AgeFixed>(steps.size());
    AgeFixed y = top;
    if (!all && from > top) y += (from - top) / period * period;
    if (!all) bottom = std::min(bottom, to + 1);
    for (size_t i = 0; y < bottom; y += steps[i++ % steps.size()]) heights.push_back(y);
    return heights;
}

/// By place along the line; what lies at the same place by direction, so that touching figures join.
void SortHatchCrossings(std::vector<Crossing>& crossings) {
    std::sort(crossings.begin(), crossings.end(), [](const Crossing& a, const Crossing& b) {
        if (a.line != b.line) return a.line < b.line;
        return a.along != b.along ? a.along < b.along : a.direction < b.direction;
    });
    for (size_t i = 1; i < crossings.size(); ++i)
        for (size_t j = i; j > 0 && crossings[j].line == crossings[j - 1].line &&
                           crossings[j].along - crossings[j - 1].along <= kSamePlace &&
                           crossings[j].direction < crossings[j - 1].direction;
             --j)
            std::swap(crossings[j], crossings[j - 1]);
}

void CrossSides(const std::vector<AgePoint>& figure, const Frame& frame, const std::vector<AgeFixed>& heights,
                std::vector<Crossing>& crossings) {
    AgePoint from = figure.back(), turnedFrom = frame.Turn(from);
    for (const AgePoint to : figure) {
        const AgePoint turnedTo = frame.Turn(to);
        // A side owns its upper end only, so that a line through a corner is counted right.
        const AgeFixed low = std::min(turnedFrom.y, turnedTo.y), high = std::max(turnedFrom.y, turnedTo.y);
        const auto first = std::lower_bound(heights.begin(), heights.end(), low);
        for (auto height = first; height != heights.end() && *height < high; ++height) {
            const auto part = static_cast<double>(*height - turnedFrom.y);
            const auto whole = static_cast<double>(turnedTo.y - turnedFrom.y);
            const auto at = [&](AgeFixed a, AgeFixed b) {
                return a + static_cast<AgeFixed>(static_cast<double>(b - a) * part / whole);
            };
            crossings.push_back({static_cast<size_t>(height - heights.begin()), at(turnedFrom.x, turnedTo.x),
                                 turnedTo.y > turnedFrom.y ? 1 : -1, {at(from.x, to.x), at(from.y, to.y)}});
        }
        from = to;
        turnedFrom = turnedTo;
    }
}

void AppendLine(AgePath& lines, AgePoint from, AgePoint to) {
    const AgeFixed words[] = {AgeMoveTo, from.x, from.y, AgeLineTo, to.x, to.y};
    lines.insert(lines.end(), std::begin(words), std::end(words));
}

/// Crossings come in pairs: every line enters a closed figure as often as it leaves it.
void AppendInside(const std::vector<Crossing>& crossings, bool nonzero, AgePath& lines) {
    const Crossing* open = nullptr;
    int winding = 0;
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
        if (open == nullptr) open = &crossings[i];
        winding += crossings[i].direction + crossings[i + 1].direction;
        if (nonzero && winding != 0) continue;
        AppendLine(lines, open->point, crossings[i + 1].point);
        open = nullptr;
    }
}

}  // namespace

bool HatchingPolygon(const AgeFigures& figures, bool nonzero, std::span<const AgeHatch> hatches,
                     const AgeRect& visible, bool everyLine, AgePath& lines, AgeFixed leastSpacing) {
    lines.assign(1, 1);
    if (figures.empty() || hatches.empty()) return false;
    std::vector<Crossing> crossings;
    for (const AgeHatch& hatch : hatches) {
        const AgeFixed angle = HatchAngle(hatch.angle);
        const Frame frame{AgeSin(angle), AgeCos(angle)};
        AgeFixed top = std::numeric_limits<AgeFixed>::max(), bottom = std::numeric_limits<AgeFixed>::min();
        for (const auto& figure : figures)
            for (const AgePoint point : figure) {
                const AgeFixed y = frame.Turn(point).y;
                top = std::min(top, y);
                bottom = std::max(bottom, y);
            }
        AgeFixed from = std::numeric_limits<AgeFixed>::max(), to = std::numeric_limits<AgeFixed>::min();
        for (const AgeFixed x : {visible.left, visible.right})
            for (const AgeFixed y : {visible.top, visible.bottom}) {
                const AgeFixed height = frame.Turn({x * kAgeOne, y * kAgeOne}).y;
                from = std::min(from, height);
                to = std::max(to, height);
            }
        const AgeFixed start = hatch.anchor ? AnchorHeight(*hatch.anchor, figures[0][0], angle, frame) : top;
        const auto heights = LineHeights(hatch, start, top, bottom, from, to, everyLine, leastSpacing);
        crossings.clear();
        for (const auto& figure : figures) CrossSides(figure, frame, heights, crossings);
        SortHatchCrossings(crossings);
        AppendInside(crossings, nonzero, lines);
    }
    lines.push_back(AgeEndFigure);
    return true;
}
