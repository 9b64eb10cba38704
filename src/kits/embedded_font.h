#pragma once

#include <string>
#include <string_view>

#include "platform/result.h"

// TrueType fonts as they travel inside drawing packages: a header with names and rights, then the font, mostly packed.

struct EmbeddedFontData {
    std::string font;        // a TrueType or OpenType file
    bool subsetted = false;  // holds only some of the font's characters
};

/// Takes packed and unpacked streams, and plain font files as they are.
Result<EmbeddedFontData> UnpackEmbeddedFont(std::string_view stream);

/// The font unpacked behind its header. Fails when the font's own rights forbid to embed it, and for collections.
Result<std::string> MakeEmbeddedFont(std::string_view font);

/// The font under another family name, with its other names gone. Empty for a font that is no single TrueType or OpenType
/// file.
std::string RenameFont(std::string_view font, const std::string& family);

/// The Windows character set number that the font serves first: 0 Western, 2 symbols, 238 Central European and so on.
int CharacterSetOfFont(std::string_view font);
