#include "platform/identity.h"

#include <pwd.h>
#include <unistd.h>

#include <QRandomGenerator>
#include <QUuid>

#include "platform/text.h"

std::string GetCurrentUserName() {
    passwd entry{}, *found = nullptr;
    char buffer[4096];
    if (getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr) return found->pw_name;
    return std::to_string(geteuid());
}

std::string GetComputerNameString() {
    char name[256] = {};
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
