/*
 * Turns the fields of a file's record into the texts of the list's columns and says in words why a
 * file can't be read. GetRowText is the centre: it treats overlays apart, since several values
 * belong to the file they lie on. Nothing here changes a record. The column table must keep the
 * order of the column numbers, because it is indexed by them.
 */
#include "windows/editor/row_texts.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <system_error>
#include <utility>

#include "core/strings.h"
#include "core/utilities.h"
#include "jobs/file_types.h"
#include "jobs/job_paths.h"
#include "jobs/size_texts.h"
#include "kits/pdf.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr JobColumnInfo kColumns[kJobColumnCount] = {
    {650, 237, ""},         {862, 40, "999"},           {865, 75, "ARCH-D 24 x 36 in"}, {867, 40, "100.00%"},
    {868, 75, "ARCH-D 24 x 36 in"}, {968, 60, "12.50 x 10.25 in"}, {651, 45, "Landscape"},  {863, 50, "Color Media"},
    {123, 100, ""},         {864, 100, ""},             {152, 50, "GrayScale"}};
// Entries left out at the end would be filled with zeros, so a missing one shows as a last title
// of 0 and stops the build.
static_assert(kColumns[kJobColumnCount - 1].title != 0, "Every column has a title");

// Gives the size as it is printed, after zoom and turn. A drawing of 24 by 36 at 50 percent and
// turned by 90 gives 18.00x12.00. A size text that yields no numbers leaves both sides at 0.
std::string ImageSize(const _tagJobFileInfo& record, int units) {
    float width = 0, height = 0;
    std::string letters;
    ParseSizeText(ReadField(record.drawingSize), width, height, letters);
    const float factor = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    if (record.rotation == 90 || record.rotation == 270) std::swap(width, height);
    return FormatSizeText(Format("%.2fx%.2f", double{width * factor}, double{height * factor}), units);
}

std::string FileOrNone(const std::string& path) { return path.empty() ? "None" : GetFilePart(path, FilePart::Name); }

}  // namespace

// The number is not checked: it must be from 0 to kJobColumnCount - 1.
const JobColumnInfo& GetJobColumn(int column) { return kColumns[column]; }

// These are the columns EndCellEdit has a handler for; a new one needs both.
bool IsEditableColumn(int column) {
    return column == kColumnDocument || column == kColumnCopies || column == kColumnZoom;
}

std::string GetRowText(const _tagJobFileInfo& record, bool isOverlay, int column, int units) {
    // The first switch holds the values an overlay has of its own; what comes after it belongs to
    // its file.
    switch (column) {
        case kColumnDocument: {
            const std::string name = ReadField(record.name);
            // Pages are counted from 0, so page 2 is shown as (3). The first page stands without a
            // number, like a file with a single page.
            return record.page > 0 ? Format("%s (%d)", name.c_str(), record.page + 1) : name;
        }
        case kColumnImageSize: return ImageSize(record, units);
        // EndZoomEdit compares the finished cell with this text to see whether anything was typed.
        case kColumnZoom: return Format("%.2f%%", double{GetZoomPercent(record.zoom, record.zoomFraction)});
        case kColumnAlignment:
            return record.placement == kJobPlaceByOffset ? FormatSizeInUnits(record.shiftX, record.shiftY, units)
                                                         : GetAlignmentName(record.placement);
        case kColumnRotation: return GetRotationText(DecodeRotationCode(record.rotation), record.orientation);
        case kColumnPenSet: return FileOrNone(ReadField(record.penSet));
        case kColumnFold: return FileOrNone(ReadField(record.foldPreset));
        default: break;
    }
    if (isOverlay) return "-";
    switch (column) {
        case kColumnCopies: return std::to_string(record.copies);
        case kColumnPaperSize: return FormatSizeText(ReadField(record.paperSize), units);
        // In color mode the column shows a fixed text instead of the medium in the record.
        case kColumnMedia: return record.colorMode == kJobColorColor ? LoadResString(148) : GetMediaName(record.media);
        case kColumnColor: return GetColorModeName(record.colorMode);
        default: return {};
    }
}

// Other columns have no file and give an empty string, as does a field that IsNoFile recognises.
std::string GetRowFile(const _tagJobFileInfo& record, int column) {
    const std::string path = column == kColumnPenSet ? ReadField(record.penSet)
                             : column == kColumnFold ? ReadField(record.foldPreset)
                                                     : std::string();
    return IsNoFile(path) ? std::string() : path;
}

// An empty result means that no problem was found. The checks go from the disk to the contents, so
// the first cause is the one reported.
std::string ReadingProblem(const _tagJobFileInfo& record) {
    const std::string path = GetFilePath(record);
    if (access(path.c_str(), R_OK) != 0)
        return errno == ENOENT || errno == ENOTDIR
                   ? "the file is missing"
                   : "the file can't be read: " + std::generic_category().message(errno);
    std::error_code failed;
    // The error is looked at after the size was asked for; a size that can't be found is not taken
    // for an empty file.
    if (std::filesystem::file_size(path, failed) == 0 && !failed) return "the file is empty";
    if (FindFileType(record.fileType).view == FileView::None) return "files of this kind can't be printed";
    if (record.fileType != kFileUnknown) return {};
    std::string extension = GetFilePart(path, FilePart::Extension);
    // The types are looked up by capitals. Only a to z are changed, so the result doesn't depend
    // on the system's language.
    std::ranges::transform(extension, extension.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    // Opening the document gives a more exact cause. A leading path with colon and blank is cut
    // off, which is why two is added to its length.
    if (extension == "PDF")
        if (const auto document = PdfDocument::Open(path); !document) {
            const std::string& cause = document.Failure().text;
            return cause.starts_with(path + ": ") ? cause.substr(path.size() + 2) : cause;
        }
    return FindFileTypeByExtension(extension) == kFileUnknown ? "this kind of file is not known"
                                                              : "the file is damaged, or it is not what its name says";
}

// Goes down through the overlays of overlays as well. A path used several times appears once, and
// an entry without a record still has its overlays counted.
std::unordered_set<std::string> PathsOf(const JobFileList& files) {
    std::unordered_set<std::string> paths;
    for (const auto& file : files) {
        if (file->record) paths.insert(GetFilePath(*file->record));
        paths.merge(PathsOf(file->overlays));
    }
    return paths;
}
