#pragma once

#include <array>
#include <string>

#include "kits/dwf/w2d_objects.h"

/// The colour map at the start of a stream of that version.
const std::array<W2dRgba, 256>& DefaultW2dColours(int version);

/// What compressed blocks may refer to before they hold anything themselves.
const std::string& W2dZlibDictionary();
const std::string& W2dLzHistory();
