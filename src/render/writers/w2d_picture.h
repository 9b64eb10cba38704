#pragma once

#include "kits/dwf/w2d_writer.h"
#include "render/writers/vector_sheet_drawer.h"

/// Writes a picture upright, its corners on the sheet in plot units. Large ones are written in pieces.
void WriteW2dPicture(W2dWriter& stream, const PictureView& picture, int rasterOperation, bool opaque, RealPoint topLeft,
                     RealPoint topRight, RealPoint bottomLeft);
