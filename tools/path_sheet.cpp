// Draws a script of paths with the one-bit vector engine into a PBM.
//   path_sheet script picture.pbm [band height]
// One instruction per line; lengths in pixels, angles in degrees, "#" starts a comment. `kInstructions` lists them all;
// samples/engine-sheet.paths shows them at work.
#include <fstream>
#include <iostream>
#include <numbers>
#include <sstream>
#include <string>

#include "drawing/engine/age_context.h"
#include "drawing/engine/age_sheet.h"
#include "read_number.h"

namespace {

// A number that ToAgeFixed refuses becomes 0, and the instruction still runs with that 0 in its
// place.
AgeFixed Pixels(double v) {
    AgeFixed fixed = 0;
    return ToAgeFixed(v, fixed) ? fixed : 0;
}
// Scripts give angles in degrees, while std::sin, std::cos and the engine calls below get radians:
// 180 becomes pi.
double Radians(double degrees) { return degrees * std::numbers::pi / 180; }

// Holds the drawing state for one band. The context, the path and the pen settings live on from
// line to line, so an instruction acts on what the earlier ones left behind. Run finds the handler
// for a line in kInstructions and calls it through a member pointer.
class Script {
public:
    explicit Script(const AgeBitmap& band) : m_context(band) {
        // A script may stroke or fill at once: it starts with the copy operation and a pen one
        // pixel wide.
        m_context.rasterOperation = kRopCopy;
        m_context.pen.width = kAgeOne;
    }
    /// False when the line can't be understood or drawn.
    bool Run(const std::string& line);

private:
    using Numbers = std::vector<double>;
    // The handlers index their numbers without a check of their own. `least` must therefore be at
    // least the highest index a handler reads unconditionally, plus one. Numbers beyond that are
    // no error.
    struct Instruction {
        const char* name;
        size_t least;  // numbers
        void (Script::*run)(const Numbers&);
    };
    static const Instruction kInstructions[];

    void Width(const Numbers& n) { m_context.pen.width = Pixels(n[0]); }
    void Cap(const Numbers& n) { m_context.pen.endCap = static_cast<int32_t>(n[0]); }
    void Join(const Numbers& n) { m_context.pen.lineJoin = static_cast<int32_t>(n[0]); }
    void Miter(const Numbers& n) { m_context.pen.miterLimit = Pixels(n[0]); }
    // The new lengths replace the old ones, so "dash" without numbers leaves an empty list.
    void Dash(const Numbers& n) {
        m_context.dashes.lengths.clear();
        for (const double length : n) m_context.dashes.lengths.push_back(Pixels(length));
    }
    void Fitted(const Numbers& n) { m_context.dashes.fitted = n[0] != 0; }
    void Phase(const Numbers& n) { m_context.dashes.phase = Pixels(n[0]); }
    void Operation(const Numbers& n) { m_context.rasterOperation = static_cast<int32_t>(n[0]); }
    void Rule(const Numbers& n) { m_context.fillRule = static_cast<int32_t>(n[0]); }
    void Mode(const Numbers& n) { m_context.fillMode = static_cast<int32_t>(n[0]); }
    void Hatch(const Numbers& n) {  // several lines make a cross hatch
        // The first number is the angle and the rest are spacings. Each call adds one hatch to
        // those already set, until "nohatch" empties the list.
        AgeHatch hatch{Pixels(Radians(n[0])), {}};
        for (size_t i = 1; i < n.size(); ++i) hatch.spacings.push_back(Pixels(n[i]));
        m_context.hatches.push_back(hatch);
    }
    void NoHatch(const Numbers&) { m_context.hatches.clear(); }
    void Tile(const Numbers& n) {  // the four rows of a pattern of 8 x 4 pixels
        // The 128 bytes are 32 groups of four, and each group is filled with one number. Bytes 0
        // to 3 take n[0], bytes 4 to 7 take n[1], and bytes 16 to 19 start again with n[0], so the
        // four rows repeat eight times.
        for (size_t i = 0; i < 128; ++i) m_context.pattern[i] = static_cast<uint8_t>(n[i / 4 % 4]);
    }
    void Clip(const Numbers& n) {  // left, top, right, bottom; fewer numbers: off
        m_context.clipRectangleInForce = n.size() >= 4;
        if (n.size() < 4) return;
        const auto pixel = [&](size_t i) { return static_cast<int32_t>(n[i]); };
        // The script gives x before y, but the rectangle is filled with y first: "clip 10 20 110
        // 70" becomes {20, 10, 70, 110}.
        m_context.clipRectangle = {pixel(1), pixel(0), pixel(3), pixel(2)};
    }

    void Move(const Numbers& n) { m_path.MoveTo(n[0], n[1]); }
    void Line(const Numbers& n) {
        // The numbers are taken in pairs, one line for each. A single number left over at the end
        // is ignored.
        for (size_t i = 0; i + 1 < n.size(); i += 2) m_path.LineTo(n[i], n[i + 1]);
    }
    void Arc(const Numbers& n) {  // centre, radii, start angle, sweep; counter-clockwise on the page
        // The start point lies on the ellipse. The sine is subtracted because y grows downwards:
        // centre 100 100, radii 50 50 and start angle 90 give the point 100, 50, which is above
        // the centre.
        const double x = n[0] + n[2] * std::cos(Radians(n[4])), y = n[1] - n[3] * std::sin(Radians(n[4]));
        m_path.ArcTo(n[0] - n[2], n[1] - n[3], n[0] + n[2], n[1] + n[3], x, y, Radians(n[5]), 0, 0.5);
    }
    void Curve(const Numbers& n) { m_path.Bezier(n); }
    void Box(const Numbers& n) {
        m_path.MoveTo(n[0], n[1]);
        // Only three sides are drawn here; closing the figure adds the fourth, back to the
        // starting corner.
        Line({n[2], n[1], n[2], n[3], n[0], n[3]});
        m_path.CloseFigure();
    }
    void Star(const Numbers& n) {  // centre, radius, points, how many points each side passes
        // The count may be as large as 1e9 after Split, so the loop stops at 10000 corners. The
        // angle is still divided by the count that was asked for. With a count of 0 the loop draws
        // nothing.
        for (int i = 0; i < std::min(n[3], 10000.0); ++i) {
            // With 5 points and a step of 2 the corners lie at 0, 144, 288, 432 and 576 degrees,
            // which draws a five-pointed star. Angle 0 is straight above the centre.
            const double angle = 2 * std::numbers::pi * i * n[4] / n[3];
            const double x = n[0] + n[2] * std::sin(angle), y = n[1] - n[2] * std::cos(angle);
            i == 0 ? m_path.MoveTo(x, y) : m_path.LineTo(x, y);
        }
        m_path.CloseFigure();
    }
    void End(const Numbers&) { m_path.EndFigure(); }
    void Close(const Numbers&) { m_path.CloseFigure(); }
    /// The path stays, so that it can be filled and stroked.
    void Stroke(const Numbers&) { m_result = AgeStrokePath(m_path.Path(), m_context); }
    void Fill(const Numbers&) { m_result = AgeFillPath(m_path.Path(), m_context); }
    void New(const Numbers&) { m_path.Clear(); }

    AgeContext m_context;
    AgePathBuilder m_path;
    // Stroke and Fill write it, and Run resets it before each instruction, so an old failure can't
    // be taken for a new one.
    AgeResult m_result = AGE_SUCCESS;
};

// A new instruction needs a handler and a row here. "dash" and "clip" ask for no numbers because
// an empty list has a meaning for them.
const Script::Instruction Script::kInstructions[] = {
    {"width", 1, &Script::Width},   {"cap", 1, &Script::Cap},       {"join", 1, &Script::Join},
    {"miter", 1, &Script::Miter},   {"dash", 0, &Script::Dash},     {"fitted", 1, &Script::Fitted},
    {"phase", 1, &Script::Phase},   {"rop", 1, &Script::Operation}, {"rule", 1, &Script::Rule},
    {"mode", 1, &Script::Mode},     {"hatch", 2, &Script::Hatch},   {"nohatch", 0, &Script::NoHatch},
    {"tile", 4, &Script::Tile},     {"clip", 0, &Script::Clip},     {"new", 0, &Script::New},
    {"move", 2, &Script::Move},     {"line", 2, &Script::Line},     {"arc", 6, &Script::Arc},
    {"curve", 8, &Script::Curve},   {"box", 4, &Script::Box},       {"star", 5, &Script::Star},
    {"end", 0, &Script::End},       {"close", 0, &Script::Close},   {"stroke", 0, &Script::Stroke},
    {"fill", 0, &Script::Fill},
};

/// The line's words up to a comment: the first one is the name, all others must be numbers.
bool Split(const std::string& line, std::string& name, std::vector<double>& numbers) {
    // Without a "#", find gives npos and substr takes the whole line.
    std::istringstream words(line.substr(0, line.find('#')));
    words >> name;
    for (std::string word; words >> word;) {
        double number = 0;
        if (!ReadNumber(word, number)) return false;
        // The limit keeps large numbers within int32_t, to which several handlers convert them.
        numbers.push_back(std::clamp(number, -1e9, 1e9));
    }
    return true;
}

bool Script::Run(const std::string& line) {
    std::string name;
    Numbers numbers;
    if (!Split(line, name, numbers)) return false;
    // Empty lines and lines with only a comment are fine and do nothing.
    if (name.empty()) return true;
    const auto* found = std::ranges::find(kInstructions, name, &Instruction::name);
    if (found == std::end(kInstructions) || numbers.size() < found->least) return false;
    m_result = AGE_SUCCESS;
    (this->*found->run)(numbers);
    if (m_result != AGE_SUCCESS) std::cerr << AgeResultName(m_result) << '\n';
    return m_result == AGE_SUCCESS;
}

int Fail(const std::string& text) {
    std::cerr << text << '\n';
    return 1;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) return Fail("usage: path_sheet script picture.pbm [band height]");
    std::ifstream in(argv[1]);
    std::vector<std::string> lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    std::string name;
    std::vector<double> size;
    // The header is read with Split too, so it may carry a comment. It is no instruction, which is
    // why the loop below begins with the second line.
    if (lines.empty() || !Split(lines[0], name, size) || name != "sheet" || size.size() != 2)
        return Fail(std::string(argv[1]) + ": must begin with \"sheet width height\"");
    const auto width = static_cast<int32_t>(size[0]), height = static_cast<int32_t>(size[1]);
    // Text that isn't a number gives 0 from atoi. The lower limit of 1 makes sure that the loop
    // below moves on.
    const int32_t bandHeight = argc > 3 ? std::max(1, std::atoi(argv[3])) : height;

    std::ofstream out(argv[2], std::ios::binary);
    out << "P4\n" << width << ' ' << height << '\n';
    // A height of 1000 in bands of 300 gives bands at 0, 300, 600 and 900, the last one 100 rows
    // high. The second condition lets a height of 0 or less reach AgeSheet::Create too, instead of
    // skipping the loop.
    for (int32_t top = 0; top < height || top == 0; top += bandHeight) {
        const auto band = AgeSheet::Create(width, std::min(bandHeight, height - top), top);
        if (!band) return Fail(band.Failure().text);
        // Each band gets a fresh Script and replays all lines from the start, so no pen, clip or
        // path is carried over from the band above.
        Script script(band.Value().Bitmap());
        for (size_t i = 1; i < lines.size(); ++i)
            if (!script.Run(lines[i]))
                return Fail(std::string(argv[1]) + ", line " + std::to_string(i + 1) + ": " + lines[i]);
        // Rows are counted from the top of the sheet, not of the band.
        for (int32_t y = top; y < top + band.Value().Height(); ++y) {
            const auto row = band.Value().Row(y);
            // P4 holds packed bits, each row filled up to whole bytes and without separators, so
            // the rows of all bands simply follow one another.
            out.write(reinterpret_cast<const char*>(row.data()), static_cast<std::streamsize>(row.size()));
        }
    }
    // Closing first writes out what is still buffered, so the test below also notices a failure of
    // that last write.
    out.close();
    return out ? 0 : Fail(std::string(argv[2]) + ": could not be written");
}
