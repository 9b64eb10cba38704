#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Where a reviewer put a stamp on the sheet.
struct stampInfo {
    float scale = 1, inchToPaper = 1;
    float translationX = 0, translationY = 0;  // paper units
    int rotation = 0;                          // degrees
    std::string resource;                      // the identifier of its drawing
};
std::vector<stampInfo> ReadCustomStampProperties(std::string_view markup);
