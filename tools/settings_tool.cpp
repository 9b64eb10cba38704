// settings_tool: reads and writes the program's settings, expands name patterns and tries the log and the store from
// many threads. "settings_tool" alone lists what it does.
#include <QCoreApplication>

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

namespace {

struct Setting {
    const char* name;
    int id;
    RegistryRoot root;
    enum Kind { Text, Number, Flag, Secret } kind;
};
const Setting kSettings[] = {
#define ROW(name, id, root, kind, access, ...) {#name, id, RegistryRoot::root, Setting::kind},
    DRAVIK_SETTINGS(ROW)
#undef ROW
};

bool IsText(const Setting& setting) { return setting.kind == Setting::Text || setting.kind == Setting::Secret; }

void Show(const Setting& setting) {
    const CRegistryManager store(setting.root);
    std::string value = IsText(setting) ? store.GetString(setting.id) : std::to_string(store.GetInt(setting.id));
    if (setting.kind == Setting::Secret && !value.empty()) value = "(secret)";
    std::printf("%s = %s\n", setting.name, value.c_str());
}

int Get(const std::vector<std::string>& names) {
    for (const Setting& setting : kSettings) {
        if (names.empty() || SameNoCase(names[0], setting.name)) Show(setting);
    }
    return 0;
}

/// Secrets are typed or piped in: what stands on a command line is seen by everybody.
int SetSecret(const Setting& setting) {
    std::string clear;
    std::getline(std::cin, clear);
    const auto sealed = SealSecret(clear);
    const bool done = sealed && CRegistryManager(setting.root).SetString(setting.id, sealed.Value(), true);
    if (!done) std::puts(sealed ? "The store refused the value." : sealed.Failure().text.c_str());
    return done ? 0 : 1;
}

int Set(const std::vector<std::string>& words) {
    if (words.empty() || words.size() > 2) return 2;
    for (const Setting& setting : kSettings) {
        if (!SameNoCase(words[0], setting.name)) continue;
        if (setting.kind == Setting::Secret) {
            if (words.size() == 1) return SetSecret(setting);
            std::puts("Give a secret on the standard input, not here.");
            return 1;
        }
        if (words.size() != 2) return 2;
        const CRegistryManager store(setting.root);
        const bool done = IsText(setting) ? store.SetString(setting.id, words[1], true)
                                          : store.SetInt(setting.id, ToInt(words[1]), true);
        if (!done) std::puts("The store refused the value.");
        return done ? 0 : 1;
    }
    std::puts("There is no such setting.");
    return 1;
}

int Expand(const std::vector<std::string>& words) {
    if (words.size() < 2) return 2;
    const int number = ToInt(words[1]);
    const std::string file = words.size() > 2 ? words[2] : "Drawing";
    const std::string name =
        words[0].find('<') == std::string::npos
            ? ExpandHashCounter(words[0], number)
            : CPatternString(words[0]).Expand(number, 1, file, "Company", "Account", "Job", "", LocalTimeNow());
    std::puts(name.c_str());
    return 0;
}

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
    OnThreads(ToInt(words[1]), [&](int thread) {
        for (int line = 0; line < ToInt(words[2]); ++line) log.Trace("thread %d line %d", thread, line);
    });
    log.Close();
    return 0;
}

/// Each thread writes values of its own and reads them back at the end: none may be lost.
int Stress(const std::vector<std::string>& words) {
    if (words.size() != 3) return 2;
    const int threads = ToInt(words[1]), rounds = ToInt(words[2]);
    const auto name = [&](int thread) { return words[0] + std::to_string(thread); };
    constexpr char kKey[] = "Software\\Dravik\\Stress";
    OnThreads(threads, [&](int thread) {
        CRegistryKey key;
        key.SetKey(kKey, true);
        for (int i = 1; i <= rounds; ++i) {
            if (!key.WriteInt(name(thread), i)) std::puts("a write was refused");
        }
    });
    int lost = 0;
    CRegistryKey key;
    key.SetKey(kKey, false);
    for (int i = 0; i < threads; ++i) lost += key.ReadInt(name(i), 0) != rounds;
    std::printf("%d values lost\n", lost);
    return lost == 0 ? 0 : 1;
}

int Zip(const std::vector<std::string>& words) {
    if (words.empty()) return 2;
    return ZipFiles(words[0], {words.begin() + 1, words.end()}) ? 0 : 1;
}

int Unzip(const std::vector<std::string>& words) {
    if (words.size() < 2) return 2;
    std::vector<std::string> names;
    const bool done = UnZipArchive(words[0], words[1], words.size() > 2 ? words[2] : "", names, true);
    for (const std::string& name : names) std::puts(name.c_str());
    return done ? 0 : 1;
}

const struct {
    const char* name;
    const char* words;
    int (*run)(const std::vector<std::string>&);
} kCommands[] = {
    {"get", "[name]", Get},
    {"set", "name value (a secret: name, and the value on the standard input)", Set},
    {"expand", "pattern number [file]", Expand},
    {"log", "file threads lines", Log},
    {"stress", "mark threads rounds", Stress},
    {"zip", "archive files...", Zip},
    {"unzip", "archive folder [password]", Unzip},
};

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    AfterApplicationMade();
    const std::vector<std::string> words(argv + std::min(argc, 2), argv + argc);
    for (const auto& command : kCommands) {
        if (argc > 1 && std::string(argv[1]) == command.name) {
            const int code = command.run(words);
            if (code != 2) return code;
        }
    }
    for (const auto& command : kCommands) std::printf("settings_tool %s %s\n", command.name, command.words);
    return 2;
}
