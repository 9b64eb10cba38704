/*
 * Reads and changes INI files as a list of lines, each kept in its stored form beside the name and
 * value a reader gets. Parse builds the list, the lookups go through SectionLines and KeyLine, and
 * ToBytes joins the stored forms again, so lines that nobody changed keep their text. The reading
 * functions parse the file anew at each call. Writes go through ChangeIniText, which reads,
 * changes and saves under one lock.
 */
#include "platform/ini.h"

#include <algorithm>
#include <mutex>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/rights.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLargestIni = 64 << 20;
constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

// Each break becomes one blank; left in place, it would begin a new line that reads as a key or
// section of its own.
std::string WithoutBreaks(std::string_view text) {
    std::string line(text);
    std::ranges::replace_if(line, [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
    return line;
}
std::string OneLine(std::string_view text) { return TrimBlanks(WithoutBreaks(text)); }

/// A key that would read as another key, a section or a comment is stored, and looked for, in a form that doesn't.
std::string KeyName(std::string_view key) {
    // KeyLine and Set both use this form, so "a=b" is stored and found as "a_b". A blank key ends
    // up empty.
    std::string name = OneLine(key);
    std::ranges::replace(name, '=', '_');
    if (name.starts_with(';') || name.starts_with('[')) name[0] = '_';
    return name;
}

/// What a reader gets for the text after "=".
std::string ReadableValue(std::string_view text) {
    // Blanks go first, then one pair of quotes, so blanks inside the quotes survive. A single
    // quote character alone is too short to be a pair and stays.
    std::string value = TrimBlanks(text);
    if (value.size() >= 2 && value.front() == value.back() && (value[0] == '"' || value[0] == '\''))
        value = value.substr(1, value.size() - 2);
    return value;
}

std::string IniPath(const std::string& path) {
    return FindPathNoCase(path.find_first_of("/\\") == std::string::npos ? SiteFolder() + path : path);
}

}  // namespace

IniText IniText::Parse(std::string_view bytes) {
    std::string converted;
    if (bytes.starts_with("\xFF\xFE")) {
        // The lines below are views into converted, which therefore has to live outside this
        // block. Their raw text is UTF-8 from here on.
        converted = ToUtf8(DecodeText(bytes.substr(2), 1200));
        bytes = converted;
    }
    IniText ini;
    while (!bytes.empty()) {
        // The last line may lack its line feed; then it reaches to the end of the bytes.
        const size_t end = std::min(bytes.find('\n'), bytes.size());
        Line line;
        line.raw = bytes.substr(0, end);
        bytes.remove_prefix(std::min(end + 1, bytes.size()));
        if (line.raw.ends_with('\r')) line.raw.pop_back();
        std::string_view stored = line.raw;
        // The mark is skipped for reading only; it stays in raw and so gets written back.
        if (ini.m_lines.empty() && stored.starts_with(kUtf8Mark)) stored.remove_prefix(kUtf8Mark.size());
        const std::string text = TrimBlanks(FromStored(stored));
        // The last bracket ends a section name, the first equals sign a key: "a=b=c" is the key a
        // with the value "b=c". A line that begins with "=" has no name and stays Other.
        const size_t bracket = text.rfind(']'), equals = text.find('=');
        if (text.starts_with('[') && bracket != std::string::npos) {
            line.kind = LineKind::Section;
            line.name = TrimBlanks(std::string_view(text).substr(1, bracket - 1));
        } else if (!text.starts_with(';') && equals != std::string::npos && equals > 0) {
            line.kind = LineKind::Key;
            line.name = TrimBlanks(std::string_view(text).substr(0, equals));
            line.value = ReadableValue(std::string_view(text).substr(equals + 1));
        }
        ini.m_lines.push_back(std::move(line));
    }
    return ini;
}

std::pair<size_t, size_t> IniText::SectionLines(std::string_view section) const {
    // The index is built at the first lookup, and try_emplace keeps the first of several sections
    // with one name. Const lookups write here too, so threads that share an object need a lock.
    if (m_sections.empty())
        for (size_t i = 0; i < m_lines.size(); ++i)
            if (m_lines[i].kind == LineKind::Section) m_sections.try_emplace(FoldCase(m_lines[i].name), i);
    const auto found = m_sections.find(FoldCase(OneLine(section)));
    // For a missing section start and end are both the number of lines, so loops over the range do
    // nothing.
    const size_t start = found != m_sections.end() ? found->second : m_lines.size();
    size_t end = std::min(start + 1, m_lines.size());
    while (end < m_lines.size() && m_lines[end].kind != LineKind::Section) ++end;
    return {start, end};
}

size_t IniText::KeyLine(std::string_view section, std::string_view key) const {
    const std::string name = KeyName(key);
    const auto [start, end] = SectionLines(section);
    for (size_t i = start; i < end; ++i)
        if (m_lines[i].kind == LineKind::Key && SameNoCase(m_lines[i].name, name)) return i;
    return m_lines.size();
}

const std::string* IniText::Find(std::string_view section, std::string_view key) const {
    const size_t line = KeyLine(section, key);
    // The pointer leads into m_lines and holds only until the next change.
    return line < m_lines.size() ? &m_lines[line].value : nullptr;
}

std::string IniText::Get(std::string_view section, std::string_view key, std::string_view defaultText) const {
    const std::string* value = Find(section, key);
    return value != nullptr ? *value : std::string(defaultText);
}

std::vector<std::string> IniText::Sections() const {
    std::vector<std::string> names;
    for (const Line& line : m_lines)
        if (line.kind == LineKind::Section) names.push_back(line.name);
    return names;
}

std::vector<std::string> IniText::Keys(std::string_view section) const {
    std::vector<std::string> names;
    const auto [start, end] = SectionLines(section);
    for (size_t i = start; i < end; ++i)
        if (m_lines[i].kind == LineKind::Key) names.push_back(m_lines[i].name);
    return names;
}

void IniText::Set(std::string_view section, std::string_view key, std::string_view value) {
    Line line;
    line.kind = LineKind::Key;
    line.name = KeyName(key);
    if (line.name.empty()) return;
    line.value = WithoutBreaks(value);
    // A reader takes one pair of quotes away, and the blanks outside them.
    const char* const quote = ReadableValue(line.value) != line.value ? "\"" : "";
    // A value of " a" would be read back as "a", so it is stored within quotes; a value that
    // already has quotes gets a second pair.
    line.raw = ToStored(line.name + '=' + quote + line.value + quote);
    if (const size_t old = KeyLine(section, key); old < m_lines.size()) {
        line.name = m_lines[old].name;
        // An equal value leaves the stored line alone, with its own spacing and quotes.
        if (m_lines[old].value != line.value) m_lines[old] = std::move(line);
        return;
    }
    auto [start, end] = SectionLines(section);
    // A new line at the very end moves no section, so the index stays valid then. A missing
    // section also ends there, which is why its entry can simply be added below.
    if (end < m_lines.size()) m_sections.clear();  // those behind it move
    if (start == m_lines.size()) {
        Line head;
        head.kind = LineKind::Section;
        head.name = OneLine(section);
        head.raw = ToStored('[' + head.name + ']');
        m_sections.try_emplace(FoldCase(head.name), start);
        m_lines.push_back(std::move(head));
        end = m_lines.size();
    }
    // Blank lines before the next section stay there.
    while (m_lines[end - 1].kind == LineKind::Other && TrimBlanks(m_lines[end - 1].raw).empty()) --end;
    // With [a], x=1, a blank line and [b], end goes from 3 back to 2 and the key lands right under
    // x=1. The section's own line stops the search at the latest.
    m_lines.insert(m_lines.begin() + static_cast<std::ptrdiff_t>(end), std::move(line));
}

void IniText::RemoveKey(std::string_view section, std::string_view key) {
    const size_t line = KeyLine(section, key);
    // Only the first match goes; a second line with this key stays and is found from then on.
    if (line < m_lines.size()) m_lines.erase(m_lines.begin() + static_cast<std::ptrdiff_t>(line));
    m_sections.clear();
}

void IniText::RemoveSection(std::string_view section) {
    const auto [start, end] = SectionLines(section);
    // Comments and blank lines up to the next section go too. A missing section gives an empty
    // range.
    m_lines.erase(m_lines.begin() + static_cast<std::ptrdiff_t>(start),
                  m_lines.begin() + static_cast<std::ptrdiff_t>(end));
    m_sections.clear();
}

std::string IniText::ToBytes() const {
    std::string bytes;
    for (const Line& line : m_lines) bytes += line.raw + "\r\n";
    return bytes;
}

IniText ReadIniText(const std::string& path) {
    // A file that can't be read counts as empty here, unlike in ChangeIniText.
    const auto bytes = ReadWholeFile(IniPath(path), kLargestIni);
    return IniText::Parse(bytes ? bytes.Value() : std::string());
}

std::string ReadIniString(const std::string& path, const std::string& section, const std::string& key,
                          const std::string& defaultText, size_t bufferLength) {
    // The length counts a closing zero, so 1024 leaves 1023 for the text. Without this line, 0 - 1
    // would wrap to the largest size.
    if (bufferLength == 0) return {};
    return CutText(ReadIniText(path).Get(section, key, defaultText), bufferLength - 1);
}

int ReadIniInt(const std::string& path, const std::string& section, const std::string& key, int defaultValue) {
    const IniText ini = ReadIniText(path);
    const std::string* value = ini.Find(section, key);
    return value != nullptr ? ToInt(*value) : defaultValue;
}

std::vector<std::string> ReadIniSections(const std::string& path) { return ReadIniText(path).Sections(); }

std::vector<std::string> ReadIniKeys(const std::string& path, const std::string& section) {
    return ReadIniText(path).Keys(section);
}

IniWrite ChangeIniText(const std::string& path, const std::function<void(IniText&)>& change) {
    // Threads of this process queue here; only other processes are waited for at the file.
    static std::mutex mutex;
    const std::lock_guard guard(mutex);
    const std::string file = IniPath(path);
    if (!MayWrite(file)) return IniWrite::AccessDenied;
    const FileLock lock(file, 10000);
    if (!lock) return IniWrite::Failed;
    std::string before;
    // A missing file starts empty, but one that exists and can't be read must fail: going on would
    // replace its content with the new key alone.
    if (FileExists(file)) {
        auto bytes = ReadWholeFile(file, kLargestIni);
        if (!bytes) return IniWrite::Failed;
        before = std::move(bytes.Value());
    }
    IniText ini = IniText::Parse(before);
    // The mutex is held here and isn't recursive, so change must not call ChangeIniText or
    // WriteIniString itself.
    change(ini);
    const std::string after = ini.ToBytes();
    // Nothing is saved when the bytes are equal. ToBytes ends each line with CR LF, so a file with
    // bare line feeds differs even without a changed key.
    return after == before || SaveWholeFile(file, after) ? IniWrite::Done : IniWrite::Failed;
}

IniWrite WriteIniString(const std::string& path, const std::string& section, const std::string* key,
                        const std::string* value) {
    // Set passes over an empty key silently, so the failure is reported here. Deletions skip this
    // check, and deleting what isn't there counts as Done.
    if (key != nullptr && value != nullptr && KeyName(*key).empty()) return IniWrite::Failed;
    return ChangeIniText(path, [&](IniText& ini) {
        if (key == nullptr) ini.RemoveSection(section);
        else if (value == nullptr) ini.RemoveKey(section, *key);
        else ini.Set(section, *key, *value);
    });
}
