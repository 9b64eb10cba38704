#pragma once

#include <array>

#include "kits/dwf/w2d_reader.h"
#include "readers/dwf/font_shelf.h"

/// The middle of all that a stream draws, in its own units; (0, 0) when it draws nothing.
RealPoint ScanW2dExtents(ByteStream stream, FontShelf& fonts);
