#pragma once

#include <string>

#include "platform/result.h"

/// The first filled sheet of an Excel workbook (.xls) as comma-separated UTF-8. Read by the program "sheetcells", which
/// a damaged file may end.
Result<std::string> ReadWorkbookAsCsv(const std::string& path);
