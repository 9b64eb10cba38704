#pragma once

#include <string>

/// A PDF page with a frame, a title and so many lines, curves and texts as a plan has them. Sizes in mm; the same at
/// every call. savesStates: each part stands between "q" and "Q", as many programs write it.
std::string MakePdfPlan(int width, int height, int parts, bool savesStates = false);
