#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <string>
#include <string_view>

#include "drawing/units.h"
#include "records/job_records.h"

// What a file is and how large its drawing is, learned from its name and its first bytes.

class PdfDocument;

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
    JobFileType fileType = kFileUnknown;
    std::string problem;       // why a picture or PDF file has no type, as "…: the file needs a password."
    bool largeFormat = true;
    bool color = false;        // of a raster file: more than one bit a pixel
    int16_t bitsPerPixel = 1;
    int64_t fileSize = 0;
    std::time_t modificationTime = 0;
    std::time_t creationTime = 0;
};

/// Looks at one file after another. It reads at most the first 20,480 bytes itself; raster, PDF and CalComp files are
/// then opened for their sizes.
class CFileChecker {
public:
    CFileChecker();
    ~CFileChecker();
    /// 0 with the record filled; -1 for an empty path or a missing file, -2 when the file can't be examined (the record
    /// then has the path alone).
    int CheckFile(const std::string& path, tagFileCheckInfo& info);

private:
    void MeasureRaster(tagFileCheckInfo& info) const;
    void MeasurePdf(tagFileCheckInfo& info);
    void MeasureInterPlot(tagFileCheckInfo& info) const;
    void MeasureStamp(tagFileCheckInfo& info) const;
    void MeasureCalComp(tagFileCheckInfo& info) const;

    std::string m_head;  // the first bytes
    // The last PDF file, for its other pages.
    std::unique_ptr<PdfDocument> m_pdf;
    std::string m_pdfPath;
    std::time_t m_pdfTime = 0;
};

/// The type that the first bytes of a file show; some signs count for certain extensions only.
JobFileType ClassifyContent(std::string_view head, const std::string& extension);

struct PlotSize {
    double length = 42 * kPlotUnitsPerInch, width = 30 * kPlotUnitsPerInch;
    bool isTold = false, rtl = false;
};
/// The sheet size that a plot file asks for.
PlotSize MeasurePlot(std::string_view head);
/// The job doesn't know how large the drawing is: that shows only when it is drawn.
bool IsSizeGuessed(const _tagJobFileInfo& record);
