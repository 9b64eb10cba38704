#pragma once

#include <string>

#include "platform/gdi/geometry.h"

// A plot page that holds one coloured picture, as large as the page. The rows of an RtlRowCoder come between start and
// end.

/// Inches.
std::string RtlSheetStart(IntSize pixels, double width, double length);
std::string RtlSheetEnd();
