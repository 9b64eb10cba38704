#include "platform/translation.h"

#include <utility>

namespace {
std::map<int, std::string>& Texts() {
    static std::map<int, std::string> texts;
    return texts;
}
}  // namespace

void InstallTranslation(std::map<int, std::string> texts) { Texts() = std::move(texts); }

const std::string* FindTranslation(int id) {
    const auto found = Texts().find(id);
    return found == Texts().end() ? nullptr : &found->second;
}
