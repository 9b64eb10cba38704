/*
 * Reads and writes the program's settings from the command line, and tries out name patterns, the
 * log file, the registry store and archives. main looks the first word up in kCommands and hands
 * the remaining words to the function found there. These functions share one convention for their
 * result: 0 is success, 1 a failure already told, and 2 wrong words, for which main prints how the
 * command is called.
 */
#include <QCoreApplication>

#include <algorithm>
#include <cstdio>
#include <iostream>
#include <string>
#include <thread>
#include <vector>

#include "core/archiver.h"
#include "core/name_patterns.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/application.h"
#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "read_number.h"

namespace {

// The kind decides how a value is stored and checked: Text and Secret as strings, Number and Flag
// as integers, a Flag only as 0 or 1.
struct Setting {
    const char* name;
    int id;
    RegistryRoot root;
    enum Kind { Text, Number, Flag, Secret } kind;
};
// The rows come from the list DRAVIK_SETTINGS, so a setting added there is known here too. The
// name is the row's own identifier turned into text; access and what follows it are dropped.
const Setting kSettings[] = {
#define ROW(name, id, root, kind, access, ...) {#name, id, RegistryRoot::root, Setting::kind},
    DRAVIK_SETTINGS(ROW)
#undef ROW
};

int Fail(const std::string& text) {
    std::fprintf(stderr, "settings_tool: %s\n", text.c_str());
    return 1;
}

// Upper and lower case don't matter. The result points into the static table, or is null for an
// unknown name.
const Setting* Find(const std::string& name) {
    const auto* found = std::ranges::find_if(kSettings, [&](const Setting& each) { return SameNoCase(each.name, name); });
    return found == std::end(kSettings) ? nullptr : found;
}

bool IsText(const Setting& setting) { return setting.kind == Setting::Text || setting.kind == Setting::Secret; }

void Show(const Setting& setting) {
    const CRegistryManager store(setting.root);
    std::string value = IsText(setting) ? store.GetString(setting.id) : std::to_string(store.GetInt(setting.id));
    // The stored text of a secret isn't shown, only that there is one; an empty one is shown as
    // empty.
    if (setting.kind == Setting::Secret && !value.empty()) value = "(secret)";
    std::printf("%s = %s\n", setting.name, value.c_str());
}

// Without names all settings are shown. An unknown name ends the run at that point, after the
// names before it have been printed.
int Get(const std::vector<std::string>& names) {
    if (names.empty())
        for (const Setting& setting : kSettings) Show(setting);
    for (const std::string& name : names) {
        const Setting* setting = Find(name);
        if (!setting) return Fail("There is no setting " + name + ".");
        Show(*setting);
    }
    return 0;
}

constexpr char kRefused[] = "The store refused the value.";

/// Secrets are typed or piped in: what stands on a command line is seen by everybody.
int SetSecret(const Setting& setting) {
    std::string clear;
    // Only the first line counts, without its line break.
    std::getline(std::cin, clear);
    // The secret is sealed before it gets to the store, and nothing is stored when sealing fails.
    const auto sealed = SealSecret(clear);
    if (!sealed) return Fail(sealed.Failure().text);
    return CRegistryManager(setting.root).SetString(setting.id, sealed.Value(), true) ? 0 : Fail(kRefused);
}

int Set(const std::vector<std::string>& words) {
    if (words.empty() || words.size() > 2) return 2;
    const Setting* setting = Find(words[0]);
    if (!setting) return Fail("There is no setting " + words[0] + ".");
    // A secret takes exactly one word, its name. A value given with it is refused before it could
    // be stored.
    if (setting->kind == Setting::Secret)
        return words.size() == 1 ? SetSecret(*setting) : Fail("Give a secret on the standard input, not here.");
    if (words.size() != 2) return 2;
    const CRegistryManager store(setting->root);
    if (IsText(*setting)) return store.SetString(setting->id, words[1], true) ? 0 : Fail(kRefused);
    int value = 0;
    // ReadNumber wants the whole word to be the number, so "12x" is refused. A Flag accepts 0 and
    // 1 only.
    if (!ReadNumber(words[1], value) || (setting->kind == Setting::Flag && value != 0 && value != 1))
        return Fail(std::string(setting->name) + ": " + (setting->kind == Setting::Flag ? "0 or 1." : "a whole number."));
    return store.SetInt(setting->id, value, true) ? 0 : Fail(kRefused);
}

int Expand(const std::vector<std::string>& words) {
    int number = 0;
    if (words.size() < 2 || !ReadNumber(words[1], number)) return 2;
    const std::string file = words.size() > 2 ? words[2] : "Drawing";
    // A pattern with a "<" is expanded as a full name pattern, with sample values for company,
    // account and job; one without it only has its counter filled in.
    const std::string name =
        words[0].find('<') == std::string::npos
            ? ExpandHashCounter(words[0], number)
            : CPatternString(words[0]).Expand(number, 1, file, "Company", "Account", "Job", "", LocalTimeNow());
    std::puts(name.c_str());
    return 0;
}

// Returns only when all threads are done, because each jthread joins as the vector is destroyed.
// The callers rely on this: their lambdas hold references to local variables. Each thread gets its
// own copy of `work` and its index, counted from 0.
template <class Work>
void OnThreads(int count, Work work) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < count; ++i) threads.emplace_back(work, i);
}

int Log(const std::vector<std::string>& words) {
    if (words.size() != 3) return 2;
    CLogFile log;
    log.SetState(true);
    log.Open(words[0]);
    // All threads write to the same log. Each line carries its thread and line number, so a
    // missing or torn one can be found in the file.
    OnThreads(ToInt(words[1]), [&](int thread) {
        for (int line = 0; line < ToInt(words[2]); ++line) log.Trace("thread %d line %d", thread, line);
    });
    // No thread writes any more here, since OnThreads has waited for them.
    log.Close();
    return 0;
}

/// Each thread writes values of its own and reads them back at the end: none may be lost.
int Stress(const std::vector<std::string>& words) {
    if (words.size() != 3) return 2;
    const int threads = ToInt(words[1]), rounds = ToInt(words[2]);
    // The mark and the thread's number make the name: mark "a" with three threads uses a0, a1 and
    // a2.
    const auto name = [&](int thread) { return words[0] + std::to_string(thread); };
    constexpr char kKey[] = "Software\\Dravik\\Stress";
    OnThreads(threads, [&](int thread) {
        // Each thread opens the key for itself, so the writers meet in the store and not in a
        // shared object.
        CRegistryKey key;
        key.SetKey(kKey, true);
        for (int i = 1; i <= rounds; ++i) {
            if (!key.WriteInt(name(thread), i)) std::puts("a write was refused");
        }
    });
    int lost = 0;
    CRegistryKey key;
    key.SetKey(kKey, false);
    // The last value each thread writes is `rounds`, so anything else counts as one lost value. A
    // missing value is read as 0.
    for (int i = 0; i < threads; ++i) lost += key.ReadInt(name(i), 0) != rounds;
    std::printf("%d values lost\n", lost);
    return lost == 0 ? 0 : 1;
}

int Zip(const std::vector<std::string>& words) {
    if (words.empty()) return 2;
    return ZipFiles(words[0], {words.begin() + 1, words.end()}) ? 0 : Fail(words[0] + " doesn't hold all files.");
}

int Unzip(const std::vector<std::string>& words) {
    if (words.size() < 2) return 2;
    std::vector<std::string> names;
    const bool done = UnZipArchive(words[0], words[1], words.size() > 2 ? words[2] : "", names, true);
    // The names are printed before the result is judged, so they also appear when unpacking fails.
    for (const std::string& name : names) std::puts(name.c_str());
    return done ? 0 : Fail(words[0] + " can't be unpacked whole.");
}

// Help, usage messages and the search for a command all read this table, so a new command needs
// just its function and a row.
const struct {
    const char* name;
    const char* words;
    int (*run)(const std::vector<std::string>&);
} kCommands[] = {
    {"get", "[names...]", Get},
    {"set", "name value (a secret: name, and the value on the standard input)", Set},
    {"expand", "pattern number [file]", Expand},
    {"log", "file threads lines", Log},
    {"stress", "mark threads rounds", Stress},
    {"zip", "archive files...", Zip},
    {"unzip", "archive folder [password]", Unzip},
};

}  // namespace

int main(int argc, char** argv) {
    std::string usage;
    for (const auto& command : kCommands) usage += std::string("settings_tool ") + command.name + " " + command.words + "\n";
    if (HelpWasAsked(argc, argv, usage.c_str())) return 0;
    const QCoreApplication application(argc, argv);
    AfterApplicationMade();
    // Skips the program and the command. With fewer than two arguments both ends are equal and the
    // list is empty.
    const std::vector<std::string> words(argv + std::min(argc, 2), argv + argc);
    // The string_view makes this a comparison of texts and not of pointers. Without a command an
    // empty text is looked up, and the full usage is printed below.
    const auto* const command =
        std::ranges::find(kCommands, std::string_view(argc > 1 ? argv[1] : ""), [](const auto& c) { return c.name; });
    if (command != std::end(kCommands)) {
        const int code = command->run(words);
        if (code == 2) std::fprintf(stderr, "settings_tool %s %s\n", command->name, command->words);
        return code;
    }
    if (argc > 1) std::fprintf(stderr, "settings_tool: There is no command %s.\n", argv[1]);
    std::fputs(usage.c_str(), stderr);
    return 2;
}
