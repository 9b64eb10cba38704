/*
 * Puts current values in place of the tokens in a stamp's lines. kRules ties the spellings of a
 * token to a function that yields its value, from StampTexts, the clock or a constant.
 * ExpandStampTokens goes through the rules in order for each line, and StampTokens offers the
 * first spelling of each rule. A rule that yields no value leaves its tokens standing.
 */
#include "drawing/stamps/stamp_tokens.h"

#include "platform/log_file.h"
#include "platform/text.h"

namespace {

std::string Now(const char* format) { return FormatTime(LocalTimeNow(), format); }

std::string ShortDate() {
    const CLogFile* const log = ApplicationLog();
    return FormatTime(LocalTimeNow(), log ? log->GetDateFormat() : "%m/%d/%y");
}

std::string Time() {
    const std::tm now = LocalTimeNow();
    // Without leading zeros: five past nine reads "9:5:0".
    return Format("%d:%d:%d", now.tm_hour, now.tm_min, now.tm_sec);
}

struct TokenRule {
    // The second is null where a rule has one spelling, so it must be tested before use.
    const char* tokens[2];  // as operators choose it, and as older stamps have it
    std::optional<std::string> (*value)(const StampTexts&);
};

using Value = std::optional<std::string>;
constexpr TokenRule kRules[] = {
    {{"<File Name>", "$FILE"}, [](const StampTexts& t) { return t.fileName; }},
    {{"<File Path Name>"}, [](const StampTexts& t) { return t.filePath; }},
    {{"<Page Number>"}, [](const StampTexts& t) { return t.pageNumber; }},
    {{"<Page N of M>"}, [](const StampTexts& t) { return t.pageOfPages; }},
    {{"<Date Short>", "$date"}, [](const StampTexts&) { return Value(ShortDate()); }},
    {{"<Date Long>", "$DATE"}, [](const StampTexts&) { return Value(Now("%A, %B %d, %Y")); }},
    {{"<Time Short>", "$time"}, [](const StampTexts&) { return Value(Time()); }},
    {{"<Time Long>", "$TIME"}, [](const StampTexts&) { return Value(Time()); }},
    {{"<Job Name>", "$JOB"}, [](const StampTexts& t) { return Value(t.jobName); }},
    {{"<Company>", "$COMPANY"}, [](const StampTexts&) { return Value(kCompanyName); }},
};

void ReplaceAll(std::string& text, std::string_view token, const std::string& value) {
    // Going on behind the inserted value keeps a value that holds its own token from being
    // replaced without end.
    for (size_t at = 0; (at = text.find(token, at)) != std::string::npos; at += value.size())
        text.replace(at, token.size(), value);
}

}  // namespace

std::vector<const char*> StampTokens() {
    std::vector<const char*> tokens;
    for (const TokenRule& rule : kRules) tokens.push_back(rule.tokens[0]);
    return tokens;
}

void ExpandStampTokens(std::vector<std::string>& lines, const StampTexts& texts) {
    for (std::string& line : lines) {
        // With a file called "$date.plt", the line "<File Name> $date" has both dates replaced,
        // since the date rule runs later; "<File Name>" alone keeps "$date.plt".
        const std::string asRead = line;
        for (const TokenRule& rule : kRules) {
            const auto occurs = [&](const char* token) { return token && asRead.find(token) != std::string::npos; };
            if (!occurs(rule.tokens[0]) && !occurs(rule.tokens[1])) continue;
            const Value value = rule.value(texts);
            for (const char* token : rule.tokens)
                if (token && value) ReplaceAll(line, token, *value);
        }
    }
}
