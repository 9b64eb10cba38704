#include "orderfetch/document.h"

#include "platform/paths.h"

std::string CDnldDoc::GetLocalPath() const {
    return name.empty() ? std::string() : JoinPath({localFolder, SafeComponent(name)});
}

const char* CDnldDoc::GetStateText() const {
    constexpr const char* kTexts[] = {"Empty", "Queued for Downloading", "Reuse existing copy", "Download in Progress",
                                      "Error during Download", "Download Complete"};
    return kTexts[state];
}
