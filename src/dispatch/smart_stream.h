#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

/// Has a page of a PDF file rendered by the HP SmartStream engine.
Status HPSmartStreamPDFProcessor(const CJobFileDef& file, CDispatchInfo& item, const std::string& sourcePath,
                                 const std::string& outputPath);

/// "24x36" -> 24 and 36; other characters than digits and points don't count.
void SplitSizeText(const std::string& text, float& width, float& height);
