/*
 * Gives a copied job file colour settings of its own. SeparateColors replaces the copy's fileId
 * and returns the old and new ids; CopyColors then copies the settings stored under each old id to
 * the new one.
 */
#include "jobs/file_colors.h"

#include <algorithm>

#include "platform/ini.h"
#include "platform/text.h"

ColorCopy SeparateColors(_tagJobFileInfo& copy) {
    const _tagJobFileInfo fresh;
    const std::string before = ReadField(copy.fileId);
    std::ranges::copy(fresh.fileId, copy.fileId);
    return {before, ReadField(copy.fileId)};
}

Status CopyColors(const std::string& fromSet, const std::string& toSet, const std::vector<ColorCopy>& copies) {
    const IniText source = ReadIniText(fromSet);
    // Without settings under the old ids the target stays unwritten, and that counts as success.
    if (std::ranges::all_of(copies, [&](const ColorCopy& copy) { return source.Keys(copy.from).empty(); })) return {};
    const IniWrite written = ChangeIniText(toSet, [&](IniText& target) {
        for (const auto& [from, to] : copies)
            for (const std::string& key : source.Keys(from)) target.Set(to, key, source.Get(from, key));
    });
    return written == IniWrite::Done ? Status() : Error{toSet + ": the colour settings can't be saved."};
}
