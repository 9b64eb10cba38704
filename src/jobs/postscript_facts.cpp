#include "jobs/postscript_facts.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

#include "platform/text.h"

namespace {

/// What stands behind the comment's key; the last one that isn't "(atend)".
std::string FindComment(std::string_view text, std::string_view key) {
    std::string value;
    for (size_t at = text.find(key); at != text.npos; at = text.find(key, at + 1)) {
        const size_t begin = at + key.size();
        const std::string found =
            TrimBlanks(text.substr(begin, std::min(text.find_first_of("\r\n", begin), text.size()) - begin));
        if (!found.empty() && found != "(atend)") value = found;
    }
    return value;
}

}  // namespace

PostScriptFacts ReadPostScriptFacts(const std::string& path) {
    constexpr size_t kPart = 20480;
    std::string text;
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rbe"), std::fclose);
    if (!file) return {};
    const auto readPart = [&] {
        std::string part(kPart, '\0');
        part.resize(std::fread(part.data(), 1, kPart, file.get()));
        text += part + "\n";
    };
    readPart();  // comments stand at the start, or at the end when the start says so
    if (fseeko(file.get(), -static_cast<off_t>(kPart), SEEK_END) == 0) readPart();

    PostScriptFacts facts;
    const size_t start = text.find("%!PS-Adobe");
    facts.encapsulated =
        start != text.npos && text.substr(start, text.find_first_of("\r\n", start) - start).find("EPSF") != text.npos;
    if (const int pages = ToInt(FindComment(text, "%%Pages:")); pages > 0 && pages < 100'000) facts.pages = pages;
    struct Box {
        const char* key;
        size_t x0, y0, x1, y1;  // positions of the numbers; the sheet has its corner at 0
    };
    for (const Box& box : {Box{"%%DocumentMedia:", 0, 0, 2, 3}, Box{"%%HiResBoundingBox:", 1, 2, 3, 4},
                           Box{"%%BoundingBox:", 1, 2, 3, 4}}) {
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
