/*
 * Supplies the numbered program texts and lays translations over them. LoadLanguageTable picks the
 * file on a Chinese system, LoadLanguageTableFrom parses and filters it and installs the outcome,
 * and LoadResString then prefers a translated text to the one in the built-in table.
 */
#include "core/strings.h"

#include <QLocale>
#include <algorithm>
#include <map>
#include <string_view>

#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/translation.h"

namespace {

/// The conversions of a printf text in their order, as "ds.2f": what the arguments have to fit.
std::string Placeholders(std::string_view text) {
    std::string found;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') continue;
        if (i + 1 < text.size() && text[i + 1] == '%') {
            ++i;
            continue;
        }
        // Skips flags, width, precision and size letters up to the conversion letter. The filter
        // below keeps size letters and "*", as they change which arguments are read: "%-5ld of
        // %.2f" gives "ld f ".
        const size_t end = text.find_first_not_of("0123456789.+-# *hlLzjt", i + 1);
        if (end == text.npos) return found + "?";
        for (char c : text.substr(i + 1, end - i)) {
            if (std::string_view("0123456789.+-# ").find(c) == std::string_view::npos) found += c;
        }
        found += ' ';
        i = end;
    }
    return found;
}

std::string Unescape(std::string_view text) {
    std::string clear;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            clear += text[i];
            continue;
        }
        const char c = text[++i];
        clear += c == 'n' ? '\n' : c == 't' ? '\t' : c;
    }
    return clear;
}

}  // namespace

std::string LoadProgramString(int id) {
    const ProgramText* end = kProgramTexts + kProgramTextCount;
    // A binary search, so kProgramTexts has to be sorted by ascending id; otherwise texts that
    // exist may not be found.
    const ProgramText* found =
        std::lower_bound(kProgramTexts, end, id, [](const ProgramText& t, int i) { return t.id < i; });
    return found != end && found->id == id ? found->text : "";
}

std::string LoadResString(int id) {
    const std::string* translated = FindTranslation(id);
    return translated ? *translated : LoadProgramString(id);
}

Status LoadLanguageTableFrom(const std::string& path) {
    auto file = ReadWholeFile(path, 4 << 20);
    if (!file) return file.Failure();
    if (!IsValidUtf8(file.Value())) return Error{path + ": the texts are not UTF-8"};

    Translation texts;
    std::string_view rest = file.Value();
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        std::string_view line = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        const size_t tab = line.find('\t');
        if (tab == line.npos || line.starts_with('#')) continue;
        std::string text = Unescape(line.substr(tab + 1));
        if (!IsNumeric(line.substr(0, tab))) {
            texts.byText[PlainText(Unescape(line.substr(0, tab)))] = std::move(text);
            continue;
        }
        const int id = ToInt(line.substr(0, tab));
        // Placeholders in another order or of another type would make a later printf misread its
        // arguments: "%s: %d" and "%d: %s" give "s d " and "d s ", so such a translation is
        // dropped.
        if (Placeholders(text) == Placeholders(LoadProgramString(id))) texts.byNumber[id] = std::move(text);
    }
    if (texts.byNumber.empty() && texts.byText.empty()) return Error{path + ": no texts found"};
    // Many labels say what a numbered text says.
    for (const auto& [id, text] : texts.byNumber) texts.byText.emplace(PlainText(LoadProgramString(id)), text);
    // Reached only after the whole file was read, so a failure leaves the installed texts alone.
    // The emplace above doesn't replace labels that have a line of their own in the file.
    InstallTranslation(std::move(texts));
    return {};
}

bool LoadLanguageTable() {
    if (QLocale::system().name() != "zh_CN") return false;
    for (const std::string& folder : {SiteFolder(), ProgramFolder()}) {
        const std::string path = JoinPath({folder, "DravikCHS.txt"});
        if (!FileExists(path)) continue;
        // The first file that exists decides: if the one in the site folder fails, the one beside
        // the program isn't tried.
        const Status loaded = LoadLanguageTableFrom(path);
        Notice(loaded);
        return static_cast<bool>(loaded);
    }
    return false;
}
