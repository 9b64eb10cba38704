#pragma once

#include <cstdint>

// The calls of the module "HPDRLGL", which makes raster jobs for DesignJet printers. Jobs, pages and rasters are
// described by XML texts. Every call gives 0, or another number when it failed.

struct HPDRLGL_PrinterInfo {
    enum Flag : uint32_t { kMediaType = 0x2, kCopies = 0x800000, kExtraPasses = 0x2000000, kGlossEnhancer = 0x4000000,
                           kEconoMode = 0x40000000 };
    uint32_t size = sizeof(HPDRLGL_PrinterInfo);
    uint32_t flags = 0;         // what the job's text may hold
    uint32_t moreFlags = 0;     // 1: ExtendedPM
    uint32_t sourceCount = 0;
    char sources[16][64] = {};  // of media
    uint32_t reserved[7] = {};
};
static_assert(sizeof(HPDRLGL_PrinterInfo) == 1068);

/// Gets the print data, which the job's text announces with its address. 1: taken. Nothing with length 0 ends them.
using HPDRLGL_DataProc = int(const void* data, int length, void* userData);

extern "C" {
int HPDRLGL_QueryPrinterInfo(const char* model, HPDRLGL_PrinterInfo* info, int);
int HPDRLGL_JobStart(void** job, const char* text);
int HPDRLGL_PageStart(void* job, const char* text);
/// The raster's place and size on the page, then those of the rows that come.
int HPDRLGL_RasterStart(void* job, const char* text, int, int x, int y, int width, int height, int rowWidth, int rows);
int HPDRLGL_RasterRow(void* job, const uint8_t* row);
int HPDRLGL_RasterEnd(void* job);
int HPDRLGL_PageEnd(void* job);
/// The job is gone afterwards.
int HPDRLGL_JobEnd(void* job);
}
