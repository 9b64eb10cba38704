#pragma once

#include <charconv>
#include <string_view>

/// False unless all of the text is the number.
template <class Number>
bool ReadNumber(std::string_view text, Number& number) {
    const char* const end = text.data() + text.size();
    const auto [stop, code] = std::from_chars(text.data(), end, number);
    return code == std::errc{} && stop == end;
}
