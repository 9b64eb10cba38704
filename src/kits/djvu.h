#pragma once

#include <memory>
#include <string>

#include "platform/result.h"
#include "platform/threads.h"

// DjVu documents, read by the program djvupages: a damaged one can't harm the program that asks.

Result<int> CountDjVuPages(const std::string& document);
/// Writes a page (from 0) with its own resolution: Group 4 when it is black and white, else 24 bits without loss. After
/// a failure, and when `cancel` is set, the old file is still there.
Status WriteDjVuPage(const std::string& document, int page, const std::string& tiff,
                     const std::shared_ptr<WaitEvent>& cancel = {});
