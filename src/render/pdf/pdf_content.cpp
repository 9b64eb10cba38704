/*
 * Collects the operators of a page's content as text and passes them to the deflater in pieces.
 * The setters compare their value with m_now and write an operator only for a change. Save and
 * Restore keep m_now in step with the viewer's own stack, so that these comparisons stay true
 * after a Q. Finish has to come last, since it hands over the text still waiting.
 */
#include "render/pdf/pdf_content.h"

#include <charconv>
#include <cmath>

#include "platform/text.h"

namespace {

constexpr size_t kPiece = 32 * 1024;
constexpr double kFarthest = 1e6;  // points; beyond it some viewers lose their way

// The two decimals are there before the zeros go, so whole numbers keep theirs: "100.00" becomes
// "100." and then "100", "12.50" becomes "12.5".
std::string Short(double value) {
    std::string text = Format("%.2f", value);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text;
}

}  // namespace

std::string PdfColour(ColorRef colour, bool grey) {
    const int red = RedOf(colour), green = GreenOf(colour), blue = BlueOf(colour);
    // Equal parts need one number even on a colour page. The weights add up to 1, so white gives
    // 1.000; pure red gives 0.299 on a grey page.
    if (grey || (red == green && green == blue))
        return Format("%.3f", (0.299 * red + 0.587 * green + 0.114 * blue) / 255);
    return Format("%.3f %.3f %.3f", red / 255.0, green / 255.0, blue / 255.0);
}

Status PdfContent::Finish() {
    const Status added = m_deflater.Add({reinterpret_cast<const uint8_t*>(m_text.data()), m_text.size()});
    m_text.clear();
    return added ? m_deflater.Finish() : added;
}

void PdfContent::Flush() {
    if (m_text.size() < kPiece) return;
    (void)m_deflater.Add(
        {reinterpret_cast<const uint8_t*>(m_text.data()), m_text.size()});  // a failure comes again in Finish
    m_text.clear();
}

void PdfContent::Save() {
    m_saved.push_back(m_now);
    Do("q");
}

// Needs a Save before it: back() of an empty vector is undefined.
void PdfContent::Restore() {
    m_now = std::move(m_saved.back());
    m_saved.pop_back();
    Do("Q");
}

void PdfContent::SetColour(ColorRef colour, bool stroke) {
    ColorRef& now = stroke ? m_now.stroke : m_now.fill;
    if (now == colour) return;
    now = colour;
    const std::string numbers = PdfColour(colour, m_grey);
    // PdfColour puts spaces only between three numbers, so a space decides between the RGB and the
    // grey operator.
    const bool grey = numbers.find(' ') == std::string::npos;
    m_text += numbers + (stroke ? grey ? " G\r" : " RG\r" : grey ? " g\r" : " rg\r");
}

void PdfContent::SetLineWidth(double points) {
    std::string width = Short(points);
    if (width == m_now.width) return;
    m_now.width = std::move(width);
    m_text += m_now.width + " w\r";
}

void PdfContent::SetLineEnds(int cap, int join, double miterLimit) {
    if (cap != m_now.cap) m_text += Format("%d J\r", m_now.cap = cap);
    if (join != m_now.join) m_text += Format("%d j\r", m_now.join = join);
    // The miter limit matters for join 0 alone. With other joins it is neither written nor
    // remembered, so the next miter join still compares with what the viewer has.
    if (join != 0) return;
    std::string miter = Short(std::max(1.0, miterLimit));
    if (miter == m_now.miter) return;
    m_now.miter = std::move(miter);
    m_text += m_now.miter + " M\r";
}

void PdfContent::SetDashes(const std::vector<double>& points) {
    std::string dashes = "[";
    for (const double length : points) dashes += (dashes.size() > 1 ? " " : "") + Short(length);
    // Dashes and gaps have to alternate when the pattern comes again.
    dashes += points.size() % 2 ? " 0] 0 d\r" : "] 0 d\r";
    if (dashes == m_now.dashes) return;
    m_text += m_now.dashes = std::move(dashes);
}

void PdfContent::SetGraphicsState(const std::string& name) {
    if (name == m_now.state) return;
    m_now.state = name;
    m_text += "/" + name + " gs\r";
}

void PdfContent::Number(double value) {
    const int64_t hundredths = std::llround(std::clamp(value, -kFarthest, kFarthest) * 100);
    char digits[24];
    char* end = digits;
    // The sign is written apart, because -50 hundredths divided by 100 would lose it: -0.5 gives
    // "-", "0" and ".5". 1205 gives "12.05".
    const int64_t size = std::abs(hundredths);
    if (hundredths < 0) *end++ = '-';
    end = std::to_chars(end, digits + sizeof digits, size / 100).ptr;
    if (const int rest = static_cast<int>(size % 100); rest != 0) {
        *end++ = '.';
        *end++ = static_cast<char>('0' + rest / 10);
        if (rest % 10 != 0) *end++ = static_cast<char>('0' + rest % 10);
    }
    *end++ = ' ';
    m_text.append(digits, end);
}

void PdfContent::Add(std::span<const PathPoint> path) {
    const auto put = [this](const PathPoint& p) {
        Number(p.x);
        Number(p.y);
    };
    size_t last = m_text.size();  // where the last point's text starts
    for (size_t i = 0; i < path.size(); ++i) {
        const int kind = path[i].type & ~kPathClose;
        if (kind == kPathBezier) {
            // A curve takes three points; an incomplete one at the end is dropped.
            if (i + 2 >= path.size()) break;
            put(path[i]), put(path[i + 1]);
            i += 2;
        }
        // Only the end point lies behind `start`, after the control points of a curve, so the
        // comparison below sees end points alone. The 2 taken off there is the operator with its
        // line end.
        const size_t start = m_text.size();
        put(path[i]);
        // A line that doesn't get off its point, in the middle of others.
        const bool idle =
            kind == kPathLine && i > 1 &&
            std::string_view(m_text).substr(start) == std::string_view(m_text).substr(last, start - last - 2);
        // The second point of a path stays even if it repeats the first: a dot is drawn as such a
        // line. `last` moves on only with points that are kept.
        if (idle) m_text.resize(start);
        else m_text += kind == kPathMove ? "m\r" : kind == kPathBezier ? "c\r" : "l\r", last = start;
        if (path[i].type & kPathClose) m_text += "h\r";
    }
    // Must wait for the end of the loop, since `start` and `last` are offsets into the text that
    // this may empty.
    Flush();
}

void PdfContent::AddRectangle(double x, double y, double width, double height) {
    for (const double v : {x, y, width, height}) Number(v);
    m_text += "re\r";
}
