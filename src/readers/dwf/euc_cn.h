#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Old stations stored Chinese file names in this code. A lead byte without a second one is dropped.
std::u16string EucCnToUnicode(std::string_view text);
/// A place of GB 2312, row and cell; 0 for an empty one. Other values come back as they are.
char16_t Gb2312ToUnicode(uint16_t code);
