#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

#include "drawing/units.h"

// What a file is and how large its drawing is, learned from its name and its first bytes.

enum FileClass : int32_t {
    kFileUnknown = 0,
    kFilePicture = 1,      // BMP, JPEG, GIF, PNG and other raster files
    kFilePlot = 4,         // HP-GL and HP-GL/2, with or without PCL
    kFileCals = 5,
    kFilePostScript = 6,
    kFileCalComp = 9,
    kFileTiff = 10,
    kFileCcrf = 15,
    kFilePdf = 16,         // of one page
    kFileRtl = 17,
    kFileStamp = 18,
    kFileDxf = 19,
    kFileDwf = 21,         // DWF package or W2D drawing
    kFileInterPlot = 22,   // the system's own vector file
    kFileZip = 23,
    kFileCpc = 24,
    kFileDjVu = 25,
    kFileOffice = 26,
    kFilePdfPages = 27,    // PDF of more than one page
    kFileJob = 100,
};

/// Lengths that no file tells count as 42 by 30 inches at this resolution.
inline constexpr int kDefaultResolution = 400;

struct tagFileCheckInfo {
    enum : uint32_t { kMeasureDwfPaper = 4 };

    // Set by the caller.
    int32_t pageIndex = 0;     // the page to measure, from 0
    uint32_t optionFlags = 0;

    std::string path;
    int32_t pageCount = 1;
    int32_t copyCount = 1;
    double width = 16800;      // pixels
    double height = 12000;
    int16_t xResolution = kDefaultResolution;  // pixels per inch
    int16_t yResolution = kDefaultResolution;
    FileClass fileClass = kFileUnknown;
    bool largeFormat = true;
    bool color = false;        // of a raster file: more than one bit a pixel
    int16_t bitsPerPixel = 1;
    int64_t fileSize = 0;
    std::time_t modificationTime = 0;
    std::time_t creationTime = 0;
    std::time_t accessTime = 0;
};

/// Looks at one file after another. It reads at most the first 20,480 bytes itself; raster and PDF files are then opened
/// for their sizes.
class CFileChecker {
public:
    /// 0 with the record filled; -1 for an empty path or a missing file, -2 when the file can't be examined (the record
    /// then has the path alone).
    int CheckFile(const std::string& path, tagFileCheckInfo& info);

private:
    void MeasureRaster(tagFileCheckInfo& info) const;
    void MeasurePdf(tagFileCheckInfo& info) const;
    void MeasureInterPlot(tagFileCheckInfo& info) const;

    std::string m_head;  // the first bytes
};

/// The class that the first bytes of a file show; some signs count for certain extensions only.
FileClass ClassifyContent(std::string_view head, const std::string& extension);
/// The extension alone; capital letters.
FileClass ClassifyExtension(const std::string& extension);

struct PlotSize {
    double length = 42 * kPlotUnitsPerInch, width = 30 * kPlotUnitsPerInch;
    bool rtl = false;
};
/// The sheet size that a plot file asks for.
PlotSize MeasurePlot(std::string_view head);
