#include "windows/editor/job_kinds.h"

#include "platform/paths.h"
#include "platform/text.h"

namespace {

struct KindExtension {
    int kind;
    const char* extension;
};
/// The first kind of an extension is the one that a path tells.
constexpr KindExtension kExtensions[] = {
    {kJobKindPfs, "pfs"},        {kJobKindRoz, "roz"},        {kJobKindTicket, "pjt"},   {kJobKindKestrin421, "job"},
    {kJobKindKestrin425, "job"}, {kJobKindVexmoor, "vjt"},    {kJobKindListing, "txt"},  {kJobKindSet, "pjs"}};

const char* ExtensionOfKind(int kind) {
    for (const KindExtension& entry : kExtensions)
        if (entry.kind == kind && kind != kJobKindVexmoor) return entry.extension;
    return "pjt";
}

}  // namespace

int JobKindOfPath(const std::string& path, int current) {
    if (path.empty()) return current;
    const std::string extension = GetFilePart(path, FilePart::Extension);
    for (const KindExtension& entry : kExtensions)
        if (SameNoCase(extension, entry.extension)) return entry.kind;
    return kJobKindNone;
}

std::string JobFilePathForKind(const std::string& path, int kind) {
    if (path.empty()) return {};
    if (kind == kJobKindRoz) {
        std::string folder = GetFilePart(path, FilePart::Folder);
        if (folder.empty()) return GetPathWithoutExtension(path);
        if (folder.size() > 1) folder.pop_back();
        return folder;
    }
    const char* extension = ExtensionOfKind(kind);
    return SameNoCase(GetFilePart(path, FilePart::Extension), extension)
               ? path
               : GetPathWithoutExtension(path) + "." + extension;
}
