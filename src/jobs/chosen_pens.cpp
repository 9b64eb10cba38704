/*
 * Decides whether a job's pen set was chosen on purpose and whether it affects the output. Sets
 * are compared by content with an empty table and the site's default. One that can't be read
 * counts as mattering, and pens are cleared only when both answers are no.
 */
#include "jobs/chosen_pens.h"

#include <cstring>
#include <tuple>

#include "core/settings.h"
#include "drawing/pen_set.h"
#include "jobs/file_types.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

bool HasPens(int fileType) {
    const FileSign sign = FindFileType(fileType).sign;
    return sign == FileSign::Vector || sign == FileSign::None;
}

// Compares raw bytes up to trailingRecords; that field and what follows don't count.
bool IsSame(const _tagStructPenSet& a, const _tagStructPenSet& b) {
    return std::memcmp(&a, &b, offsetof(_tagStructPenSet, trailingRecords)) == 0;
}

/// What a pen set says of pictures.
auto ForPictures(const _tagStructPenSet& set) {
    return std::tie(set.rasterDither, set.intensity, set.rasterScaling, set.colourDither);
}

}  // namespace

bool IsChosenPenSet(const std::string& path) {
    const std::string usual = CSettingsManager().GetDefaultPenFile();
    if (IsNoFile(path) || path == usual) return false;
    if (!SameNoCase(GetFilePart(path, FilePart::Name), GetFilePart(usual, FilePart::Name))) return true;
    _tagStructPenSet pens, other;
    // An unreadable set counts as chosen if its file exists.
    if (LoadPenTable(path, pens) != 0) return FileExists(path);
    // The empty table must be compared first, since loading the default overwrites it in other.
    return !IsSame(pens, CreateEmptyPenTable(other)) && (LoadPenTable(usual, other) != 0 || !IsSame(pens, other));
}

bool DoPensMatter(const _tagJobFileInfo& record) {
    const std::string path = ReadField(record.penSet);
    if (IsNoFile(path)) return false;
    _tagStructPenSet pens, none;
    if (LoadPenTable(path, pens) != 0) return true;
    CreateEmptyPenTable(none);
    return HasPens(record.fileType) ? !IsSame(pens, none) : ForPictures(pens) != ForPictures(none);
}

void LeaveDefaultPens(_tagJobFileInfo& copy) {
    if (!IsChosenPenSet(ReadField(copy.penSet)) && !DoPensMatter(copy)) WriteField(copy.penSet, "");
}
