#pragma once

#include <string>

/// A dense site plan of A0 size in HP-GL/2, about 40 MB: contour lines, buildings (most of them filled) and labels. The
/// same at every call. A `part` below 1 gives less of everything.
std::string MakeSitePlan(double part = 1);
