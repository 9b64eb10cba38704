#include "jobs/postscript_facts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

#include "platform/text.h"

namespace {

constexpr std::string_view kAtEnd = "(atend)";

/// Figures within a drawing have comments of their own, which say nothing of it.
void EraseFigures(std::string& text) {
    constexpr std::string_view kBegin = "%%BeginDocument", kEnd = "%%EndDocument";
    for (size_t end = text.find(kEnd); end != text.npos; end = text.find(kEnd)) {
        const size_t found = text.rfind(kBegin, end), begin = found == text.npos ? 0 : found;  // it began before this part
        text.erase(begin, end + kEnd.size() - begin);
    }
    text.erase(std::min(text.find(kBegin), text.size()));
}

/// What stands behind the comment's key; the last one when the first says that it comes at the end.
std::string FindComment(std::string_view text, std::string_view key) {
    const auto valueAt = [&](size_t at) {
        const size_t begin = at + key.size();
        return TrimBlanks(text.substr(begin, std::min(text.find_first_of("\r\n", begin), text.size()) - begin));
    };
    const size_t first = text.find(key);
    if (first == text.npos) return {};
    const std::string value = valueAt(first);
    return value.empty() || value == kAtEnd ? valueAt(text.rfind(key)) : value;
}

struct Part {
    uint64_t begin = 0, end = 0;
};

/// The PostScript in a file that may begin with a preview: its header tells where the drawing lies and how long it is.
Part FindPostScript(FILE& file, uint64_t size) {
    std::array<uint8_t, 12> header;
    if (std::fread(header.data(), 1, header.size(), &file) != header.size() ||
        !std::ranges::equal(std::span(header).first(4), std::array<uint8_t, 4>{0xC5, 0xD0, 0xD3, 0xC6}))
        return {0, size};
    const auto number = [&header](size_t at) {
        return header[at] | uint64_t{header[at + 1]} << 8 | uint64_t{header[at + 2]} << 16 |
               uint64_t{header[at + 3]} << 24;
    };
    const uint64_t begin = std::min(number(4), size);
    return {begin, std::min(begin + number(8), size)};
}

}  // namespace

PostScriptFacts ReadPostScriptFacts(const std::string& path) {
    constexpr size_t kPart = 20480;
    std::string text;
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rbe"), std::fclose);
    if (!file) return {};
    std::error_code missing;
    const Part drawing = FindPostScript(*file, std::filesystem::file_size(path, missing));
    const auto readPart = [&](uint64_t from) {
        std::string part(std::min<uint64_t>(kPart, drawing.end - from), '\0');
        if (fseeko(file.get(), static_cast<off_t>(from), SEEK_SET) != 0) return;
        part.resize(std::fread(part.data(), 1, part.size(), file.get()));
        EraseFigures(part);
        text += part + "\n";
    };
    readPart(drawing.begin);  // comments stand at the start, or at the end when the start says so

    PostScriptFacts facts;
    facts.isPostScript = !text.starts_with("%PDF") && text.find("%!") != text.npos;
    if (drawing.end - drawing.begin > kPart) readPart(drawing.end - kPart);
    const size_t start = text.find("%!");
    facts.encapsulated =
        start != text.npos && text.substr(start, text.find_first_of("\r\n", start) - start).find(" EPSF") != text.npos;
    const std::string pages = FindComment(text, "%%Pages:");
    facts.torn = pages == kAtEnd || (facts.encapsulated && FindComment(text, "%%BoundingBox:") == kAtEnd);
    if (const int count = ToInt(pages); count > 0 && count < 100'000) facts.pages = count;
    struct Box {
        const char* key;
        size_t x0, y0, x1, y1;  // positions of the numbers; the sheet has its corner at 0
    };
    for (const Box& box : {Box{"%%DocumentMedia:", 0, 0, 2, 3}, Box{"%%HiResBoundingBox:", 1, 2, 3, 4},
                           Box{"%%BoundingBox:", 1, 2, 3, 4}}) {
        if (facts.encapsulated && box.x0 == 0) continue;  // it has no sheet
        std::vector<std::string> numbers;
        SplitString(FindComment(text, box.key), " \t", numbers);
        numbers.insert(numbers.begin(), "0");
        if (numbers.size() <= box.y1) continue;
        const double width = std::abs(ToNumber(numbers[box.x1]) - ToNumber(numbers[box.x0])) / 72;
        const double height = std::abs(ToNumber(numbers[box.y1]) - ToNumber(numbers[box.y0])) / 72;
        if (!(width > 0 && height > 0 && width < 10'000 && height < 10'000)) continue;
        facts.width = width;
        facts.height = height;
        facts.left = std::min(ToNumber(numbers[box.x0]), ToNumber(numbers[box.x1])) / 72;
        facts.bottom = std::min(ToNumber(numbers[box.y0]), ToNumber(numbers[box.y1])) / 72;
        facts.toldSize = true;
        break;
    }
    return facts;
}
