#include "kits/pdfpages/page_contents.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>

namespace {

constexpr std::string_view kBlanks{"\0\t\n\f\r ", 6}, kEnds{"\0\t\n\f\r ()<>[]{}/%", 16},
    kNumberStarts = "+-.0123456789";

struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    /// First this one, then the other.
    Matrix Then(const Matrix& m) const {
        return {a * m.a + b * m.c, a * m.b + b * m.d,       c * m.a + d * m.c,
                c * m.b + d * m.d, e * m.a + f * m.c + m.e, e * m.b + f * m.d + m.f};
    }
};

struct Box {
    static constexpr double kFar = std::numeric_limits<double>::max();
    double left = kFar, top = kFar, right = -kFar, bottom = -kFar;

    void Add(const Matrix& m, double x, double y) {
        const double px = m.a * x + m.c * y + m.e, py = m.b * x + m.d * y + m.f;
        left = std::min(left, px), right = std::max(right, px);
        top = std::min(top, py), bottom = std::max(bottom, py);
    }
    void Add(const Box& other) {
        left = std::min(left, other.left), right = std::max(right, other.right);
        top = std::min(top, other.top), bottom = std::max(bottom, other.bottom);
    }
    bool IsEmpty() const { return left > right; }
    Box Grown(double around) const { return {left - around, top - around, right + around, bottom + around}; }
};

}  // namespace

/// Reads the commands once. A path counts only when it is written in order and nothing else stands in it; all else is
/// left to the library.
class PartFinder {
public:
    PartFinder(PageContents& contents, const PageResources& resources)
        : m_text(contents.m_commands), m_parts(contents.m_parts), m_masked(contents.m_masked), m_resources(resources) {}

    void Run() {
        while ((m_at = m_text.find_first_not_of(kBlanks, m_at)) != m_text.npos) {
            if (m_operands == 0) m_operandsBegin = m_at;
            const size_t begin = m_at;
            if (kEnds.find(m_text[m_at]) != kEnds.npos) {
                SkipOther();
                m_operands = kOther;
                continue;
            }
            while (m_at < m_text.size() && !IsEnd(m_text[m_at])) ++m_at;
            const std::string_view word = m_text.substr(begin, m_at - begin);
            if (kNumberStarts.find(word[0]) != kNumberStarts.npos) {
                TakeNumber(word);
            } else {
                if (!TakeCommand(word)) return;
                m_operands = 0, m_name = {};
            }
        }
    }

private:
    static constexpr size_t kMostNumbers = 6, kOther = 100;  // operands that no path has
    struct Drawing {
        std::string_view name;
        size_t numbers;
    };
    static constexpr Drawing kDrawing[] = {{"l", 2}, {"m", 2}, {"c", 6}, {"re", 4}, {"h", 0}, {"v", 4}, {"y", 4}};
    static constexpr std::string_view kEnding[] = {"S", "s", "f", "f*", "F", "B", "B*", "b", "b*", "n"};
    /// What only changes the state, which "Q" brings back.
    static constexpr std::string_view kStates[] = {"cm", "w",  "gs",  "rg",  "RG", "g", "G", "d", "J",  "j", "M", "cs",
                                                   "CS", "sc", "scn", "SCN", "SC", "k", "K", "i", "ri", "W", "W*"};
    using Kind = PageContents::Kind;
    struct State {
        Matrix matrix;
        double lineWidth = 1, miterLimit = 10;
        // Of the commands since "q":
        size_t part = 0;  // theirs
        int marks = 0;    // marked contents that are open
        Box box;          // of what they draw
        bool isPlaced = true, isMasked = false;
    };

    static bool IsEnd(char c) {
        static constexpr auto kTable = [] {
            std::array<bool, 256> table{};
            for (const char end : kEnds) table[static_cast<uint8_t>(end)] = true;
            return table;
        }();
        return kTable[static_cast<uint8_t>(c)];
    }

    void SkipOther() {
        const char first = m_text[m_at++];
        const size_t name = m_at;
        if (first == '%') m_at = std::min(m_text.find_first_of("\r\n", m_at), m_text.size());
        if (first == '/') m_at = std::min(m_text.find_first_of(kEnds, m_at), m_text.size());
        m_name = first == '/' && m_operands == 0 ? m_text.substr(name, m_at - name) : std::string_view();
        if (first == '<' && !m_text.substr(m_at).starts_with('<'))
            m_at = std::min(m_text.find('>', m_at), m_text.size() - 1) + 1;
        else if (first == '<') ++m_at;
        if (first != '(') return;
        for (int depth = 1; depth > 0 && m_at < m_text.size(); ++m_at) {
            if (m_text[m_at] == '\\') ++m_at;
            else if (m_text[m_at] == '(') ++depth;
            else if (m_text[m_at] == ')') --depth;
        }
        m_at = std::min(m_at, m_text.size());
    }

    void TakeNumber(std::string_view word) {
        double value = 0;
        const auto [stop, failed] =
            std::from_chars(word.data(), word.data() + word.size(), value, std::chars_format::fixed);
        m_name = {};
        const bool usable = failed == std::errc{} && stop == word.data() + word.size() && std::abs(value) < 1e9;
        if (!usable || m_operands >= kMostNumbers) m_operands = kOther;
        else m_numbers[m_operands++] = value;
    }

    /// False when the rest has to be taken as it is.
    bool TakeCommand(std::string_view word) {
        for (const auto& [name, numbers] : kDrawing)
            if (word == name) return AddPoints(word, numbers), true;
        if (std::ranges::find(kEnding, word) != std::end(kEnding)) return EndPath(word == "n"), true;
        // The path is cut into by something else, or cuts off what follows.
        const bool limits = word == "W" || word == "W*";
        if (m_isOpen && !limits) m_state.isPlaced = false;
        if (m_isOpen || limits) m_isOpen = true, m_isPlain = false;
        if (word == "q") Save();
        else if (word == "Q") Restore();
        else if (word == "Do") AddObject();
        else if (word == "BDC" || word == "BMC") ++m_state.marks;
        else if (word == "EMC") m_state.isPlaced = --m_state.marks >= 0 && m_state.isPlaced;
        else if (std::ranges::find(kStates, word) == std::end(kStates)) m_state.isPlaced = false;
        if (word == "gs" && m_resources.masks.contains(m_name)) m_state.isMasked = true;
        if (word == "w") return Set(m_state.lineWidth);
        if (word == "M") return Set(m_state.miterLimit);
        if (word == "cm") {
            const auto& n = m_numbers;
            m_state.matrix = Matrix{n[0], n[1], n[2], n[3], n[4], n[5]}.Then(m_state.matrix);
            return m_operands == 6;
        }
        return word != "BI";  // the bytes of a picture follow
    }

    void Save() {
        m_saved.push_back(m_state);
        m_state.part = m_parts.size();
        m_state.marks = 0, m_state.box = {}, m_state.isPlaced = m_operands == 0 && !m_isOpen, m_state.isMasked = false;
        m_parts.push_back({m_operandsBegin, 0, 0, 0, 0, 0, Kind::Unplaced});
    }

    void Restore() {
        if (m_saved.empty()) return;
        const State ended = m_state;
        m_state = m_saved.back(), m_saved.pop_back();
        const bool isPlaced = ended.isPlaced && ended.marks == 0 && m_operands == 0 && !m_isOpen;
        m_state.isPlaced = m_state.isPlaced && isPlaced;
        m_state.box.Add(ended.box);
        if (!isPlaced) return;
        m_parts[ended.part] = PartOf(m_parts[ended.part].begin, ended.box, Kind::States);
        if (!ended.isMasked) return;
        const Matrix& m = m_state.matrix;
        m_parts[ended.part].mask = static_cast<int>(m_masked.size());
        m_masked.push_back({m.a, m.b, m.c, m.d, m.e, m.f});
    }

    void AddObject() {
        const auto found = m_resources.objects.find(m_name);
        if (found == m_resources.objects.end() || m_isOpen) {
            m_state.isPlaced = false;
            return;
        }
        const auto& [left, bottom, right, top] = found->second;
        Box box;
        for (const double x : {left, right})
            for (const double y : {bottom, top}) box.Add(m_state.matrix, x, y);
        AddPart(m_operandsBegin, box, Kind::Object);
    }

    PageContents::Part PartOf(size_t begin, const Box& box, Kind kind) const {
        const auto side = [](double at) { return static_cast<float>(std::clamp(at, -kMost, kMost)); };
        return {begin, m_at, side(box.left), side(box.top), side(box.right), side(box.bottom), kind};
    }

    void AddPart(size_t begin, const Box& box, Kind kind) {
        m_state.box.Add(box);
        if (std::max({-box.left, -box.top, box.right, box.bottom}) < kMost) m_parts.push_back(PartOf(begin, box, kind));
        else m_state.isPlaced = false;
    }

    bool Set(double& value) {
        value = m_numbers[0];
        return m_operands == 1;
    }

    void AddPoints(std::string_view word, size_t numbers) {
        if (!m_isOpen) m_begin = m_operandsBegin;
        m_isOpen = true;
        m_isPlain = m_isPlain && m_operands == numbers;
        if (m_operands != numbers) {
            m_state.isPlaced = false;
            return;
        }
        m_hasStart = m_hasStart || word == "m" || word == "re";
        auto& n = m_numbers;
        if (word == "re") {
            n[2] += n[0], n[3] += n[1];
            m_box.Add(m_state.matrix, n[0], n[3]);
            m_box.Add(m_state.matrix, n[2], n[1]);
        }
        for (size_t i = 0; i < numbers; i += 2) m_box.Add(m_state.matrix, n[i], n[i + 1]);
    }

    void EndPath(bool always) {
        if (!m_hasStart && !always) {  // nothing ends where nothing was begun
            m_state.isPlaced = m_state.isPlaced && !m_isOpen;
            return;
        }
        const Matrix& m = m_state.matrix;
        // The tips of mitred corners reach furthest.
        const double around = (std::hypot(m.a, m.b) + std::hypot(m.c, m.d)) *
                              std::max(std::abs(m_state.lineWidth), m_resources.lineWidth) *
                              std::max({2.0, m_state.miterLimit, m_resources.miterLimit});
        if (m_operands != 0) m_state.isPlaced = false;
        else if (m_hasStart && m_isPlain) AddPart(m_begin, m_box.Grown(around), Kind::Path);
        else if (m_hasStart) m_state.box.Add(m_box.Grown(around));
        m_isOpen = m_hasStart = false, m_isPlain = true;
        m_box = {};
    }

    static constexpr double kMost = 1e30;
    const std::string_view m_text;
    std::vector<PageContents::Part>& m_parts;
    std::vector<std::array<double, 6>>& m_masked;
    const PageResources& m_resources;
    size_t m_at = 0, m_operandsBegin = 0, m_begin = 0, m_operands = 0;
    std::array<double, kMostNumbers> m_numbers{};
    std::string_view m_name;  // the only operand
    State m_state;
    std::vector<State> m_saved;
    Box m_box;
    bool m_isOpen = false, m_hasStart = false, m_isPlain = true;
};

PageContents::PageContents(std::string commands, const PageResources& resources) : m_commands(std::move(commands)) {
    PartFinder(*this, resources).Run();
}

std::string PageContents::LimitTo(const Part& part, double around) const {
    const auto& m = m_masked[static_cast<size_t>(part.mask)];
    const double a = m[0], b = m[1], c = m[2], d = m[3], e = m[4], f = m[5];
    const double area = a * d - b * c;
    if (!(std::abs(area) > 1e-9) || !(around < 1e6)) return {};
    const double left = part.left - around, right = part.right + around, top = part.top - around,
                 bottom = part.bottom + around;
    std::string commands;
    const auto add = [&](double x, double y, std::string_view command) {
        for (const double number : {(d * (x - e) - c * (y - f)) / area, (a * (y - f) - b * (x - e)) / area}) {
            char digits[400];
            const auto written = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 6);
            commands.append(1, ' ').append(digits, written.ptr);
        }
        commands += command;
    };
    add(left, top, " m"), add(right, top, " l"), add(right, bottom, " l"), add(left, bottom, " l h W n ");
    return commands;
}

std::string PageContents::For(const double* matrix, int width, int height, bool onlyPaths) const {
    constexpr double kAround = 8;  // pixels; more than any hairline or rounding takes
    const Matrix m{matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]};
    const double scale = std::min(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
    std::string wanted;
    size_t next = 0;
    for (const Part& part : m_parts) {
        if (part.begin < next || part.kind == Kind::Unplaced || (onlyPaths && part.kind != Kind::Path)) continue;
        Box box;
        for (const float x : {part.left, part.right})
            for (const float y : {part.top, part.bottom}) box.Add(m, x, y);
        if (part.left <= part.right && box.right > -kAround && box.bottom > -kAround && box.left < width + kAround &&
            box.top < height + kAround) {
            if (part.mask < 0) continue;
            // Masks are often as large as the page, and made for all of what the limits leave.
            wanted.append(m_commands, next, part.begin + 1 - next).append(LimitTo(part, kAround / scale));
            next = part.begin + 1;
            continue;
        }
        wanted.append(m_commands, next, part.begin - next);
        next = part.end;
    }
    return wanted.append(m_commands, next);
}
