/*
 * Gives names to users, machines and program runs, from the system's calls, its /proc files and
 * random numbers. ThisRun joins the machine's run, the process number, its start and a random word
 * with colons; IsRunning takes such a text apart and compares the first three with what the system
 * says now.
 */
#include "platform/identity.h"

#include <pwd.h>
#include <unistd.h>

#include <QRandomGenerator>
#include <QUuid>
#include <vector>

#include "platform/files.h"
#include "platform/text.h"

namespace {

/// When the process began, since numbers are used again; empty when there is none.
std::string StartOf(const std::string& process) {
    const auto facts = ReadWholeFile("/proc/" + process + "/stat", 4096);
    if (!facts) return {};
    // The start is field 22 of the stat line; the state, field 3, counts as 0 here.
    constexpr size_t kStart = 19;  // counted behind the name, which may hold anything
    std::vector<std::string> fields;
    const size_t name = facts.Value().rfind(')');
    if (name == std::string::npos || SplitString(facts.Value().substr(name + 1), " ", fields) <= int{kStart}) return {};
    return fields[kStart];
}

}  // namespace

std::string GetCurrentUserName() {
    passwd entry{}, *found = nullptr;
    char buffer[4096];
    // A user without an entry also returns 0, but leaves found null. The name lies in buffer, so
    // it is copied on return.
    if (getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr) return found->pw_name;
    return std::to_string(geteuid());
}

std::string GetComputerNameString() {
    char name[256] = {};
    // The last byte stays zero, so a name that was cut still ends.
    if (gethostname(name, sizeof name - 1) != 0) return {};
    const std::string_view all = name;
    return CutText(all.substr(0, all.find('.')), 15);
}

std::string NewUuid() { return QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString(); }

std::string RandomName(int length) {
    // One case only: names may come to lie on shares that don't know the difference.
    static constexpr char kLetters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::string name;
    for (int i = 0; i < length; ++i) name += kLetters[QRandomGenerator::system()->bounded(36)];
    return name;
}

std::string MachineRun() {
    const auto id = ReadWholeFile("/proc/sys/kernel/random/boot_id", 100);
    return id ? TrimBlanks(id.Value()) : GetComputerNameString();
}

std::string ThisRun() {
    const std::string process = std::to_string(getpid());
    return MachineRun() + ':' + process + ':' + StartOf(process) + ':' + RandomName(8);
}

bool IsRunning(const std::string& run) {
    std::vector<std::string> parts;
    // A process number used again has another start. The random part isn't compared.
    return SplitString(run, ":", parts) == 4 && parts[0] == MachineRun() && StartOf(parts[1]) == parts[2];
}
