#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "records/job_records.h"

// What the system knows about each type of file: one row each in file_types.cpp.

enum class FileSign { None, Vector, Raster, Document, Stamp };
enum class FileView {
    Sheet,    // in the viewer
    Desktop,  // by the application that the desktop has for it
    None,     // has no sheet that could be measured
};

struct FileType {
    JobFileType type = kFileUnknown;
    const char* name = "Unknown";
    FileSign sign = FileSign::None;  // on the icon
    uint32_t color = 0xFF8D99A5;     // of the icon, ARGB
    FileView view = FileView::Sheet;
    std::string_view extensions = {};  // capital letters, a blank between; they count when the contents show nothing
    std::string_view beginning = {};   // the first bytes, when they are the same in every such file and in no other
};

/// What counts as a drawing where a whole folder is taken, and in the choice of files.
inline const std::string kDrawingPatterns =
    "*.tif;*.tiff;*.plt;*.cal;*.pdf;*.dwg;*.zip;*.psf;*.000;*.dwf;*.ps;*.hp;*.dgn;*.hp2;*.001;*.prn;*.pln";

/// HP-GL, HP-GL/2 and RTL.
constexpr bool IsPlot(int fileType) { return fileType == kFileHpgl || fileType == kFileHpgl2 || fileType == kFileRtl; }

/// For a number without a row: "Unknown", shown in the viewer.
const FileType& FindFileType(int fileType);

/// Both give kFileUnknown when no row fits.
JobFileType FindFileTypeByExtension(std::string_view extension);
JobFileType FindFileTypeByBeginning(std::string_view head);
