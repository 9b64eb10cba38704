#pragma once

#include <string>

#include "platform/result.h"
#include "render/writers/band_image.h"

// One-bit sheets as files. Every writer replaces its file whole or leaves what was there.

/// Group 4 in strips. Pages above 1 are added to the file.
Status WriteTiffG4(BandImage& image, const std::string& path, int rowsPerStrip, int page);
/// HP-GL/2 with the sheet as raster blocks, each of them coded by Group 4.
Status WriteRtlBand(BandImage& image, const std::string& path, int rowsPerStrip);
/// CALS Type 1.
Status WriteCalsType1(BandImage& image, const std::string& path);
/// A PDF file of one page.
Status WritePdfPage(BandImage& image, const std::string& path);

/// Every page of a raster file as a page of a PDF file, at its own size and depth. The resolution counts where the file
/// tells none.
Status WrapTiffAsPdf(const std::string& tiffPath, const std::string& pdfPath, double usualDpi = 400);
