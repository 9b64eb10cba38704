#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

/// Replaces a PDF or PostScript file of the item by one TIFF entry a page, made in the item's work folder. 1: replaced,
/// 7: the converter failed, mostly with a reason, and the list is as it was.
int ConvertPdfPages(CDispatchInfo& item, size_t position, std::string& failure);

/// A PDF of one page that has the physical size of the image.
Status ConvertImageToPdf(const std::string& imagePath, const std::string& pdfPath);
