/*
 * Cuts a flattened path into dashes: even entries of the pattern become lines, odd ones become
 * moves. DoDashPath reads the commands and drives a DashWriter, which either fits the pattern anew
 * to each segment or lets it run on round the corners. For the second way the writer keeps its
 * place in the pattern between calls. Segments outside the visible rectangle become a single move,
 * and on long segments whole repeats outside it are skipped.
 */
#include "drawing/engine/age_dashes.h"

namespace {

/// The part of a segment that runs through a rectangle, as parameters from 0 to 1.
struct Part {
    double first = 0, last = 1;
};

// Narrows the range 0 to 1 by each axis in turn. A line from x = 0 to 100 pixels and a rectangle
// from 25 to 50 give 0.25 to 0.5. If nothing is visible, both ends are 2, so callers test for
// `first` above 1.
Part VisiblePart(AgePoint from, AgePoint to, const AgeRect& r) {
    Part part;
    const auto limit = [&part](AgeFixed start, AgeFixed end, int32_t low, int32_t high) {
        const auto a = static_cast<double>(start) / 8192, way = static_cast<double>(end - start) / 8192;
        // A segment parallel to the edges has no crossing to divide by: it lies wholly inside or
        // wholly outside this pair.
        if (way == 0) {
            if (a < low || a > high) part = {2, 2};
            return;
        }
        const double p = (low - a) / way, q = (high - a) / way;
        part.first = std::max(part.first, std::min(p, q));
        part.last = std::min(part.last, std::max(p, q));
    };
    limit(from.x, to.x, r.left, r.right);
    limit(from.y, to.y, r.top, r.bottom);
    return part.first <= part.last ? part : Part{2, 2};
}

class DashWriter {
public:
    // Needs at least one length, or the modulo below would divide by 0; DoDashPath returns earlier
    // for an empty list. The pattern is kept twice: in pixels as given, zeros included, for
    // fitting, and in fixed point with a least length for running on.
    DashWriter(const AgeDashes& dashes, const AgeRect& visible, AgePath& out, AgeFixed shortest)
        : m_visible(visible), m_out(out), m_fitted(dashes.fitted), m_shortest(static_cast<double>(shortest) / 8192) {
        for (const AgeFixed length : dashes.lengths) {
            m_given.push_back(static_cast<double>(std::max<AgeFixed>(length, 0)) / 8192);
            m_whole += m_given.back();
            m_lengths.push_back(std::clamp(length, shortest, kAgeFarthest));
            m_period += m_lengths.back();
        }
        // Finds the entry where the pattern starts. With lengths 6 and 4, a phase of 7 lands 1
        // into the second entry and leaves 3 of it; a phase of -3 becomes 7 and does the same.
        AgeFixed phase = dashes.phase % m_period;
        if (phase < 0) phase += m_period;
        while (phase >= m_lengths[m_entry]) phase -= m_lengths[m_entry++];
        if (phase > 0) m_remaining = m_lengths[m_entry] - phase;
    }
    // The place in the pattern isn't reset here, so a run-on pattern continues into the next
    // figure.
    void MoveTo(AgePoint to) {
        DropLeftover();
        Put(AgeMoveTo, to);
    }
    void EndFigure() {
        DropLeftover();
        m_out.push_back(AgeEndFigure);
    }
    void LineTo(AgePoint to) {
        // The line goes on, so a short dash at its last corner is continued and must not be
        // removed.
        m_leftover = false;
        if (Invisible(to)) {
            // A run-on pattern has to be moved along unseen, or the dashes after the hidden
            // segment would shift. A fitted one starts afresh with each segment.
            if (!m_fitted) Advance(Length(to));
            Put(AgeMoveTo, to);
        } else {
            m_fitted ? DashSegmentFitted(to) : DashSegmentRunOn(to);
        }
    }

private:
    /// A line that ends with its pattern would get a last dash from what rounding leaves: a thin tail across it.
    void DropLeftover() {
        // Put appends three words for each command, so this takes back exactly the last one.
        if (m_leftover) m_out.resize(m_out.size() - 3);
        m_leftover = false;
    }
    void Put(AgeFixed command, AgePoint point) {
        const AgeFixed words[] = {command, point.x, point.y};
        m_out.insert(m_out.end(), std::begin(words), std::end(words));
        m_current = point;
    }
    // Cheap comparisons of the extents come first; the last test catches a slanting line that
    // passes by a corner.
    bool Invisible(AgePoint to) const {
        return std::max(to.x, m_current.x) < m_visible.left * kAgeOne ||
               std::min(to.x, m_current.x) > m_visible.right * kAgeOne ||
               std::max(to.y, m_current.y) < m_visible.top * kAgeOne ||
               std::min(to.y, m_current.y) > m_visible.bottom * kAgeOne ||
               VisiblePart(m_current, to, m_visible).first > 1;
    }
    AgeFixed Length(AgePoint to) const {
        const double dx = static_cast<double>(to.x - m_current.x), dy = static_cast<double>(to.y - m_current.y);
        return static_cast<AgeFixed>(std::sqrt(dx * dx + dy * dy) + 0.5);
    }
    /// Goes on in the pattern without drawing.
    void Advance(AgeFixed length) {
        // Whole periods lead back to the same place, so only the rest is walked.
        for (length %= m_period; length > 0;) length -= TakeEntry(length);
    }
    /// The next piece of the pattern, at most `left` long.
    AgeFixed TakeEntry(AgeFixed left) {
        // An entry cut short by the end of a segment keeps its rest in m_remaining for the next
        // one. When it is used up, 0 stands for the whole of the following entry.
        const AgeFixed entry = m_remaining > 0 ? m_remaining : m_lengths[m_entry], step = std::min(entry, left);
        m_remaining = entry - step;
        if (m_remaining == 0) m_entry = (m_entry + 1) % m_lengths.size();
        return step;
    }
    static AgeFixed Command(size_t entry) { return entry % 2 == 0 ? AgeLineTo : AgeMoveTo; }

    void DashSegmentRunOn(AgePoint to) {
        const AgePoint from = m_current;
        const double dx = static_cast<double>(to.x - from.x), dy = static_cast<double>(to.y - from.y);
        const double exact = std::sqrt(dx * dx + dy * dy);
        const AgeFixed length = Length(to);
        // Measures from the segment's start, so rounding doesn't add up, and returns the end point
        // itself at the end.
        const auto at = [&](AgeFixed done) {
            return done >= length ? to
                                  : AgePoint{from.x + static_cast<AgeFixed>(dx * static_cast<double>(done) / exact),
                                             from.y + static_cast<AgeFixed>(dy * static_cast<double>(done) / exact)};
        };
        Part part;
        const bool skips = length / m_period > kRepeatsWorthSkipping;
        if (skips) part = VisiblePart(from, to, m_visible);
        AgeFixed done = 0;
        // Runs once even for a segment of length 0, which thus still gives one command.
        do {
            // Skipping is allowed only at the start of the pattern, because whole repeats then
            // leave entry and rest unchanged.
            if (skips && m_entry == 0 && m_remaining == 0) {
                const double along = static_cast<double>(done) / exact;
                const double next = along < part.first ? std::min(part.first, 1.0) : along > part.last ? 1.0 : along;
                // One repeat less than would fit, as a margin. With a period of 10 and the visible
                // part 1000 away, 99 repeats are skipped and dashing resumes at 990.
                const AgeFixed repeats = static_cast<AgeFixed>((next - along) * exact) / m_period - 1;
                if (repeats > 0) {
                    done += repeats * m_period;
                    Put(AgeMoveTo, at(done));
                }
            }
            const AgeFixed command = Command(m_entry);
            const bool fresh = m_remaining == 0 && done > 0;
            const AgeFixed step = TakeEntry(length - done);
            done += step;
            Put(command, at(done));
            // Marks a dash that began within this segment and was cut below the least length by
            // its end. The last round's value counts, and DropLeftover acts on it if the figure
            // stops here.
            m_leftover = fresh && command == AgeLineTo && static_cast<double>(step) < m_shortest * 8192;
        } while (done < length);
    }

    /// Stretches the pattern to the segment; answers how many entries to run.
    size_t FitDashPattern(double length) {
        // A single length isn't used as such: the segment becomes a gap between two points, which
        // are then widened. For length 10 and a least dash of 2 the entries are 1, 8 and 1.
        if (m_given.size() == 1) {
            m_fit = {0, length, 0};
            return WidenShortDashes(length, 3);
        }
        double scale = 1;
        size_t count = 1;
        if (length > 0.001) {
            double repeats = 1;
            if (m_whole <= 0) {  // nothing but points: a solid line
                m_fit = {length};
                return 1;
            }
            if (m_whole < length) {
                // Rounds up to whole repeats and shrinks them to fit. A pattern of 10 on a length
                // of 25 gives 3 repeats at a scale of 25/30; a remainder up to 0.001 adds none.
                repeats = std::trunc(length / m_whole);
                if (std::fmod(length, m_whole) > 0.001) ++repeats;
            }
            scale = length / (m_whole * repeats);
            count = m_given.size() * static_cast<size_t>(std::min(repeats, 1e12));
        }
        m_fit.clear();
        for (const double entry : m_given) m_fit.push_back(entry * scale);
        return WidenShortDashes(length, count);
    }
    size_t WidenShortDashes(double length, size_t count) {
        for (size_t i = 0; i < m_fit.size(); ++i) {
            if (m_fit[i] >= m_shortest) continue;
            // An entry that is short but not 0 can't be shown properly, so the segment becomes one
            // solid line.
            if (m_fit[i] != 0) {
                m_fit[0] = length;
                return 1;
            }
            const bool first = i == 0, last = i + 1 == m_fit.size();
            // A point gets its width from its neighbours, half from each. At either end of the
            // pattern there is one neighbour, so it gets half the width.
            if (!first) m_fit[i - 1] -= m_shortest / 2;
            if (!last) m_fit[i + 1] -= m_shortest / 2;
            m_fit[i] = first || last ? m_shortest / 2 : m_shortest;
        }
        return count;
    }

    void DashSegmentFitted(AgePoint to) {
        const AgePoint from = m_current;
        const double dx = static_cast<double>(to.x - from.x), dy = static_cast<double>(to.y - from.y);
        const double length = std::sqrt(dx * dx + dy * dy) / 8192;
        const size_t count = FitDashPattern(length);
        // A count of 1 means a solid line, which also covers segments too short to fit anything.
        if (count == 1) return Put(AgeLineTo, to);
        double period = 0;
        for (const double entry : m_fit) period += entry;
        Part part;
        const size_t repeats = count / m_fit.size();
        if (repeats > kRepeatsWorthSkipping) part = VisiblePart(from, to, m_visible);
        size_t i = 0;
        if (part.first > 0) {
            // Jumps to one repeat before the visible part. `i` advances by whole patterns, so the
            // loop below starts at an even entry.
            const double before = std::floor(std::min(part.first, 1.0) * length / period) - 1;
            if (before > 0) i = static_cast<size_t>(before) * m_fit.size();
            if (i > 0) Put(AgeMoveTo, At(from, dx, dy, before * period / length));
        }
        for (double repeat = static_cast<double>(i / m_fit.size()); i < count; ++repeat) {
            // Past the visible part the rest becomes one move, which still leaves the current
            // point at the segment's end.
            if (repeat * period > part.last * length) return Put(AgeMoveTo, to);
            // Taken from the repeat's number, not carried over from the last round, so errors
            // don't build up over many repeats.
            double done = repeat * period;
            for (size_t entry = 0; entry < m_fit.size() && i < count; ++entry, ++i) {
                done += m_fit[entry];
                Put(Command(entry), i + 1 == count ? to : At(from, dx, dy, done / length));
            }
        }
    }
    static AgePoint At(AgePoint from, double dx, double dy, double part) {
        return {from.x + static_cast<AgeFixed>(dx * part), from.y + static_cast<AgeFixed>(dy * part)};
    }

    static constexpr AgeFixed kRepeatsWorthSkipping = 64;
    // Held by reference like the output, so both must outlive the writer.
    const AgeRect& m_visible;
    AgePath& m_out;
    bool m_fitted;
    double m_shortest;                   // pixels
    std::vector<double> m_given, m_fit;  // pixels
    double m_whole = 0;
    std::vector<AgeFixed> m_lengths;
    AgeFixed m_period = 0;
    size_t m_entry = 0;        // even entries are dashes
    AgeFixed m_remaining = 0;  // of the entry; 0: all of it
    AgePoint m_current;
    bool m_leftover = false;   // the last dash is shorter than any should be
};

}  // namespace

AgeResult DoDashPath(AgePathView path, const AgeDashes& dashes, const AgeRect& visible, AgePath& dashed,
                     AgeFixed shortest) {
    dashed.clear();
    // The first word of the path is carried over; an empty path gets 0 there.
    dashed.push_back(path.empty() ? 0 : path[0]);
    if (dashes.lengths.empty()) {
        dashed.assign(path.begin(), path.end());
        return AGE_SUCCESS;
    }
    DashWriter writer(dashes, visible, dashed, shortest);
    AgePathReader reader(path, "DoDashPath", AgePathReader::FlatOnlyHexOffset);
    AgePoint start;
    bool newFigure = true, first = true;
    while (reader.Next()) {
        switch (reader.Command()) {
            case AgeLineTo:
                // A line as the very first command has no point to start from and is treated as a
                // move.
                if (!first) {
                    writer.LineTo(reader.Point());
                    break;
                }
                [[fallthrough]];
            case AgeMoveTo:
                writer.MoveTo(reader.Point());
                // Remembers the first point of a figure for closing it; a further move within the
                // figure doesn't change it.
                if (newFigure) start = reader.Point();
                newFigure = false;
                break;
            case AgeCloseFigure:
                // Closing is dashed like any other segment, back to the start. The figure is then
                // merely ended, since its outline is now in pieces.
                if (!first) writer.LineTo(start);
                [[fallthrough]];
            default:
                writer.EndFigure();
                newFigure = true;
        }
        first = false;
    }
    // After a reading error the dashes made so far are discarded and a single 0 is left.
    if (reader.Result() != AGE_SUCCESS) dashed.assign(1, 0);
    return reader.Result();
}
