/*
 * Turns the fields of a job file record into the texts of the list's columns. GetRowText chooses a
 * formatter by column, first for the columns that files and overlays share, then for those of
 * files alone. Sizes pass through helpers that read the units setting on each call, so a changed
 * setting shows in the next text. GetRowFile and GetFilePath give the paths behind the cells.
 */
#include "jobs/editor/row_texts.h"

#include <cmath>
#include <utility>

#include "app/core/settings.h"
#include "app/core/strings.h"
#include "app/core/utilities.h"
#include "jobs/records/job_values.h"
#include "jobs/records/sheet_sizes.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// GetJobColumn indexes this table with the column number and checks nothing, so the order must
// follow the kColumn constants.
constexpr JobColumnInfo kColumns[kJobColumnCount] = {{650, 237}, {862, 40}, {865, 75},  {867, 40},  {868, 75}, {968, 60},
                                                     {651, 45},  {863, 50}, {123, 100}, {864, 100}, {152, 50}};

// Takes inches and rounds up to whole millimetres: 8.5 by 11 gives 215.9 and 279.4, shown as "216
// x 280 mm".
std::string FormatMillimetres(float width, float height) {
    return Format("%d x %d mm", int(std::ceil(width * 25.4f)), int(std::ceil(height * 25.4f)));
}

std::string FormatSizeText(const std::string& size) {
    float width = 0, height = 0;
    std::string units;
    ParseSizeText(size, width, height, units);
    // The lookup works in 1/400 inch, so 8.5 by 11 is searched as 3400 by 4400. A standard name
    // wins over both units.
    const std::string name = FindStandardSheetName(static_cast<int>(width * 400), static_cast<int>(height * 400));
    if (!name.empty()) return name;
    return CSettingsManager().GetUnits() == 1 ? FormatMillimetres(width, height) : size + " in";
}

std::string FormatSizeInUnits(float width, float height) {
    return CSettingsManager().GetUnits() == 1 ? FormatMillimetres(width, height)
                                              : Format("%.2f x %.2f in", double{width}, double{height});
}

std::string GetRotationText(int rotation, uint8_t orientation) {
    // A set orientation hides the angle; only without one does the cell show degrees.
    if (orientation == kJobOrientationPortrait) return LoadResString(481);
    if (orientation == kJobOrientationLandscape) return LoadResString(482);
    return std::to_string(rotation) + "\u00B0";
}

std::string ImageSize(const _tagJobFileInfo& record) {
    float width = 0, height = 0;
    std::string units;
    ParseSizeText(ReadField(record.drawingSize), width, height, units);
    const float factor = GetZoomPercent(record.zoom, record.zoomFraction) / 100;
    // A quarter turn swaps the sides: 24 by 36 inches at 50 % and 90 degrees becomes
    // "18.00x12.00". FormatSizeText parses that text again, so the size is rounded to hundredths
    // before a standard name is looked up.
    if (record.rotation == 90 || record.rotation == 270) std::swap(width, height);
    return FormatSizeText(Format("%.2fx%.2f", double{width * factor}, double{height * factor}));
}

std::string FileOrNone(const std::string& path) { return path.empty() ? "None" : GetFilePart(path, 0); }

}  // namespace

const JobColumnInfo& GetJobColumn(int column) { return kColumns[column]; }

bool IsEditableColumn(int column) {
    return column == kColumnDocument || column == kColumnCopies || column == kColumnZoom;
}

std::string GetRowText(const _tagJobFileInfo& record, bool isOverlay, int column) {
    switch (column) {
        case kColumnDocument: {
            const std::string name = ReadField(record.name);
            // Pages count from 0: page 2 shows as "(3)", and the first page gets no number.
            return record.page > 0 ? Format("%s (%d)", name.c_str(), record.page + 1) : name;
        }
        case kColumnImageSize: return ImageSize(record);
        case kColumnZoom: return Format("%.2f%%", double{GetZoomPercent(record.zoom, record.zoomFraction)});
        case kColumnAlignment:
            return record.placement == kJobPlaceByOffset ? FormatSizeInUnits(record.shiftX, record.shiftY)
                                                         : GetAlignmentName(record.placement);
        case kColumnRotation: return GetRotationText(DecodeRotationCode(record.rotation), record.orientation);
        case kColumnPenSet: return FileOrNone(ReadField(record.penSet));
        case kColumnFold: return FileOrNone(ReadField(record.foldPreset));
        default: break;
    }
    // An overlay has no values of its own for the columns below, so it leaves with a dash.
    if (isOverlay) return "-";
    switch (column) {
        case kColumnCopies: return std::to_string(record.copies);
        case kColumnPaperSize: return FormatSizeText(ReadField(record.paperSize));
        // In colour mode a fixed text takes the place of the media name.
        case kColumnMedia: return record.colorMode == kJobColorColor ? LoadResString(148) : GetMediaName(record.media);
        case kColumnColor: return GetColorModeName(record.colorMode);
        default: return {};
    }
}

std::string GetRowFile(const _tagJobFileInfo& record, int column) {
    const std::string path = column == kColumnPenSet ? ReadField(record.penSet)
                             : column == kColumnFold ? ReadField(record.foldPreset)
                                                     : std::string();
    // These words can stand in the path fields without being files. They give an empty path, as do
    // all columns other than pen set and fold.
    const bool isWord = SameNoCase(path, "None") || (column == kColumnFold && SameNoCase(path, "Automatic"));
    return isWord ? std::string() : path;
}

std::string GetFilePath(const _tagJobFileInfo& record) {
    return MakeAbsolutePath(ReadField(record.folder), ReadField(record.name));
}
