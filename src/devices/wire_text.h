#pragma once

#include <string>
#include <string_view>

/// A name as it may stand between quotes in what is sent to a printer: no control characters, an apostrophe for each
/// double quote, none of the further characters, in the code page of the printers.
std::string WireText(std::string_view text, std::string_view without = {});
