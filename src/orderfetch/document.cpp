#include "orderfetch/document.h"

#include "platform/paths.h"

std::string PlainComponent(std::string_view name) {
    std::string component = SafeComponent(name);
    if (component.starts_with('.')) component[0] = '_';
    return component;
}

std::string CDnldDoc::GetLocalPath() const {
    if (name.empty()) return {};
    return JoinPath({localFolder, localName.empty() ? PlainComponent(name) : localName});
}

const char* CDnldDoc::GetStateText() const {
    constexpr const char* kTexts[] = {"Empty", "Queued for Downloading", "Reuse existing copy", "Download in Progress",
                                      "Error during Download", "Download Complete"};
    return kTexts[state];
}
