#pragma once

#include "windows/editor/sheet_layout.h"

// Zooms that are computed from the sheet. Files without a size stay as they are.

/// The drawing as large as its sheet allows.
void FitToPage(WholeSheet& sheet);
/// The same on paper of this size; the drawing is turned to lie as that does.
void FitToSheet(WholeSheet& sheet, float width, float height);
/// On the largest sheet of the drawing's shape that can be cut from a roll of this width.
void FitToRoll(WholeSheet& sheet, float rollWidth);
