#pragma once

#include <string>
#include <unordered_set>

#include "jobs/file_record.h"

/// The columns of the job's file list.
enum JobColumn {
    kColumnDocument, kColumnCopies, kColumnImageSize, kColumnZoom, kColumnPaperSize, kColumnAlignment, kColumnRotation,
    kColumnMedia, kColumnPenSet, kColumnFold, kColumnColor, kJobColumnCount
};

struct JobColumnInfo {
    int title;  // text of the string table
    int width;           // at least
    const char* sample;  // a usual text that shows whole
};
const JobColumnInfo& GetJobColumn(int column);
/// Document, copies and zoom are edited in place.
bool IsEditableColumn(int column);

/// What the row shows; units is the value of the Units setting. Overlays have no copies, paper, media or colour of
/// their own.
std::string GetRowText(const _tagJobFileInfo& record, bool isOverlay, int column, int units);
/// The pen set or fold preset of these columns when it is a file; else empty.
std::string GetRowFile(const _tagJobFileInfo& record, int column);
/// Why the drawing can't be shown or printed; empty when nothing speaks against it. Looks at the file.
std::string ReadingProblem(const _tagJobFileInfo& record);
/// GetFilePath of all files and their overlays.
std::unordered_set<std::string> PathsOf(const JobFileList& files);
