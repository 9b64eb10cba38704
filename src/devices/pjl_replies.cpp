#include <algorithm>
#include <optional>
#include <span>

#include "devices/pjl_commands.h"
#include "platform/text.h"

// How the commands read the controllers' answers.

namespace {

/// Removes the text everywhere and tells how often it was there.
int Remove(std::string& from, std::string_view text) {
    int count = 0;
    std::string rest;
    size_t begin = 0;
    for (size_t at = 0; (at = from.find(text, begin)) != from.npos; begin = at + text.size(), ++count)
        rest.append(from, begin, at - begin);
    if (count > 0) from = rest.append(from, begin);
    return count;
}

/// The text's end when it isn't there.
size_t FindNoCase(const std::string& text, std::string_view word) {
    const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; };
    return static_cast<size_t>(std::ranges::search(text, word, {}, upper, upper).begin() - text.begin());
}

/// Without universal exits, prefix and keyword; nothing when the answer lacks one of the latter.
std::optional<std::string> Body(std::string answer, const PJLCommandLine& line) {
    Remove(answer, kUel);
    if (Remove(answer, line.prefix) == 0) return std::nullopt;
    answer = TrimBlanks(answer);
    if (Remove(answer, line.keyword) == 0) return std::nullopt;
    return TrimBlanks(answer);
}

std::optional<KeyValuePair> CutAt(const std::string& text, char mark) {
    const size_t at = text.find(mark);
    if (at == text.npos) return std::nullopt;
    return KeyValuePair{text.substr(0, at), text.substr(at + 1)};
}

/// Trimmed, and without the quotes around it; texts of the controllers are in a code page.
std::string PlainValue(const std::string& text) {
    const std::string value = TrimBlanks(text);
    const size_t from = value.find_first_not_of('"');
    return from == value.npos ? "" : FromStored(value.substr(from, value.find_last_not_of('"') + 1 - from));
}

std::vector<std::string> SplitLines(const std::string& text) {
    std::vector<std::string> lines;
    SplitString(text, "\n", lines);
    return lines;
}

/// "PAPER=LETTER [12 ENUMERATED]" is followed by twelve lines of options.
size_t OptionLines(const std::string& line) {
    const size_t bracket = line.find('[');
    return bracket == line.npos ? 0 : static_cast<size_t>(std::max(0, ToInt(line.substr(bracket + 1))));
}

KeyValuePair Variable(const std::string& line) {
    const size_t equals = line.find('=');
    const std::string value = line.substr(equals + 1);
    return {line.substr(0, equals), TrimBlanks(value.substr(0, value.find('[')))};
}

template <class Record>
struct Field {
    const char* name;
    std::string Record::*text;
};

/// Takes a line like NAME="plan" into its field; other lines are passed over.
template <class Record>
void TakeField(Record& record, std::span<const Field<Record>> fields, const std::string& line) {
    const auto pair = CutAt(line, '=');
    if (!pair) return;
    const std::string key = TrimBlanks(pair->key);
    for (const auto& field : fields)
        if (SameNoCase(key, field.name)) record.*field.text = PlainValue(pair->value);
}

constexpr Field<XeroxJob> kJobFields[] = {
    {"USERJOBID", &XeroxJob::USERJOBID}, {"NAME", &XeroxJob::NAME},
    {"STATE", &XeroxJob::STATE},         {"PRIORITY", &XeroxJob::PRIORITY},
    {"DATAFORMAT", &XeroxJob::DATAFORMAT}, {"SIZE", &XeroxJob::SIZE},
    {"PORT", &XeroxJob::PORT},           {"OWNER", &XeroxJob::OWNER}};
constexpr Field<XESSysStat> kStatusFields[] = {{"USERJOBID", &XESSysStat::USERJOBID}, {"NAME", &XESSysStat::NAME},
                                               {"PAGE", &XESSysStat::PAGE},           {"COPY", &XESSysStat::COPY},
                                               {"STATE", &XESSysStat::STATE}};

bool IsOver(const XeroxJob& job) {
    return SameNoCase(job.DATAFORMAT, "POSTSCRIPT") || SameNoCase(job.STATE, "DONE") ||
           SameNoCase(job.STATE, "CANCELLED") || SameNoCase(job.STATE, "CANCELED");
}

}  // namespace

bool CUELCommand::ParseReply(const std::string& answer) {
    const size_t at = answer.find(kUel);
    if (at == answer.npos) return false;
    if (answer != kUel) m_line.text = answer.substr(at + m_line.prefix.size());
    return true;
}

bool CPJLCommentCommand::ParseReply(const std::string& answer) {
    m_line.ClearArguments();
    const auto body = Body(answer, m_line);
    if (body) m_line.text = *body;
    return body.has_value();
}

bool CPJLEnterCommand::ParseReply(const std::string& answer) {
    m_line.ClearArguments();
    const auto body = Body(answer, m_line);
    if (!body) return false;
    if (const auto pair = CutAt(*body, '='))
        m_line.AddArgument(TrimBlanks(pair->key), TrimBlanks(pair->value));
    else
        m_line.text = *body;
    return true;
}

bool CPJLSetCommand::ParseReply(const std::string& answer) {
    m_line.ClearArguments();
    std::string rest = answer;
    Remove(rest, kUel);
    std::vector<std::string> words;
    SplitString(TrimBlanks(rest), " ", words);
    if (words.empty()) return false;
    const auto find = [&](const std::string& word) {
        return std::ranges::find_if(words, [&](const std::string& one) { return SameNoCase(one, word); });
    };
    if (find(m_line.prefix) != words.end() && find(m_line.keyword) != words.end()) {
        words.erase(find(m_line.prefix));
        words.erase(find(m_line.keyword));
    }
    const auto last = [&](std::string_view word) {
        size_t at = words.size();
        while (at > 0 && !SameNoCase(words[at - 1], word)) --at;
        return at;  // behind the word; 0 when it is missing
    };
    for (const char* parm : {"LPARM", "IPARM"})
        if (const size_t at = last(parm); at > 0 && at + 1 < words.size() && words[at] == ":")
            m_line.AddArgument(parm, words[at + 1]);
    if (const size_t at = last("="); at > 1 && at < words.size()) m_line.AddArgument(words[at - 2], words[at]);
    return true;
}

bool CPJLResetCommand::ParseReply(const std::string& answer) {
    std::string rest = answer;
    Remove(rest, kUel);
    return rest.find_first_not_of(' ') != rest.npos;
}

bool CPJLInquireCommand::ParseReply(const std::string& answer) {
    std::string rest = answer;
    Remove(rest, kUel);
    Remove(rest, m_line.prefix);
    if (Remove(rest, m_line.keyword) != 1) return false;
    rest.erase(0, std::min(rest.find_first_not_of(" \t\r\n\f"), rest.size()));
    for (const char* parm : {"LPARM", "IPARM"}) {
        const size_t at = FindNoCase(rest, parm), end = rest.find(' ', at);
        if (end == rest.npos) continue;
        const auto pair = CutAt(rest.substr(at, end - at), ':');
        if (!pair) continue;
        m_line.AddArgument(parm, pair->value);
        rest.erase(at, end - at);
    }
    if (const auto pair = CutAt(rest, '\n')) m_line.AddArgument(TrimBlanks(pair->key), PlainValue(pair->value));
    return true;
}

bool CPJLEchoCommand::ParseReply(const std::string& answer) {
    std::string rest = answer;
    Remove(rest, kUel);
    Remove(rest, m_line.prefix);
    if (Remove(rest, m_line.keyword) != 1) return false;
    m_line.text = rest;
    return true;
}

CPJLInfoCommand::Category CPJLInfoCommand::GetCategory(std::string_view firstLine) {
    static constexpr struct {
        std::string_view word;
        Category category;
    } kWords[] = {{"ID", kId},
                  {"CONFIG", kConfig},
                  {"FILESYS", kFileSystem},
                  {"MEMORY", kMemory},
                  {"USTATUS", kUnsolicitedStatus},
                  {"STATUS", kStatus},
                  {"VARIABLES", kVariables},
                  {"PAGECOUNT", kPageCount},
                  {"XESQUEUE", kXesQueue},
                  {"XES_SYS_STAT", kXesSystemStatus},
                  {"XESFEATURES", kXesFeatures}};
    const auto* found =
        std::ranges::find_if(kWords, [&](const auto& entry) { return firstLine.find(entry.word) != firstLine.npos; });
    return found == std::end(kWords) ? kOther : found->category;
}

bool CPJLInfoCommand::ParseReply(const std::string& answer) {
    m_line.ClearArguments();
    std::string rest = answer;
    Remove(rest, kUel);
    Lines lines = SplitLines(rest);
    std::erase_if(lines, [](const std::string& line) { return TrimBlanks(line).empty(); });
    if (lines.empty()) return false;
    // The names of jobs may hold the same words: only the first line is the command's echo.
    std::string first = lines.front();
    Remove(first, m_line.prefix);
    if (Remove(first, m_line.keyword) != 1) return false;
    lines.erase(lines.begin());
    m_category = GetCategory(first);
    switch (m_category) {
        case kId: m_line.AddArgument("NAME", lines.empty() ? "" : lines.front()); break;
        case kConfig: ReadConfiguration(lines); break;
        case kFileSystem: return false;
        case kVariables: ReadVariables(lines); break;
        case kXesQueue: ReadQueue(lines); break;
        case kXesSystemStatus:
            for (const std::string& line : lines) TakeField<XESSysStat>(systemStatus, kStatusFields, line);
            break;
        case kMemory:
        case kPageCount:
        case kStatus:
        case kXesFeatures:
            for (const std::string& line : lines)
                if (auto pair = CutAt(line, '=')) m_line.arguments.push_back(std::move(*pair));
            break;
        case kUnsolicitedStatus:
        case kOther: break;
    }
    return true;
}

void CPJLInfoCommand::ReadVariables(const Lines& lines) {
    std::string rolls = "0";
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].find('=') == std::string::npos) continue;
        const KeyValuePair variable = Variable(lines[i]);
        static constexpr std::string_view kRoll = "INROLL";
        if (const size_t at = variable.key.find(kRoll); at != std::string::npos) {
            rolls = variable.key.substr(at + kRoll.size());
            std::erase_if(rolls, [](char c) { return c < '0' || c > '9'; });
        }
        m_line.arguments.push_back(variable);
        i += std::min(OptionLines(lines[i]), lines.size());
    }
    m_line.AddArgument("TOTAL_ROLLS", rolls);
}

void CPJLInfoCommand::ReadConfiguration(const Lines& lines) {
    for (size_t i = 0; i < lines.size(); ++i) {
        const size_t options = std::min(OptionLines(lines[i]), lines.size() - i - 1);
        if (lines[i].find('=') != std::string::npos) {
            m_line.arguments.push_back(Variable(lines[i]));
        } else if (const auto heading = CutAt(lines[i], '[')) {
            std::string joined;
            for (size_t option = 1; option <= options; ++option) joined += lines[i + option] + ",";
            m_line.AddArgument(heading->key, joined);
        }
        i += options;
    }
}

void CPJLInfoCommand::ReadQueue(const Lines& lines) {
    static constexpr size_t kLinesOfAJob = std::size(kJobFields);
    for (size_t i = 0; i < lines.size(); i += kLinesOfAJob) {
        XeroxJob job;
        for (const std::string& line : std::span(lines).subspan(i, std::min(kLinesOfAJob, lines.size() - i)))
            TakeField<XeroxJob>(job, kJobFields, line);
        if (!IsOver(job)) jobs.push_back(std::move(job));
    }
}
