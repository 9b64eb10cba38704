#include "core/typed_number.h"

#include <algorithm>
#include <string>

#include "platform/text.h"

namespace {

constexpr std::string_view kMarks = ".,";

/// "1,250" is a thousand to some and a little more than one to others. A point is the mark that the program itself
/// shows, so "1.250" has one reading.
bool HasTwoReadings(std::string_view digits) {
    const size_t mark = digits.find_first_of(kMarks);
    if (mark == std::string_view::npos) return false;
    if (digits.find_first_of(kMarks, mark + 1) != std::string_view::npos) return true;
    return digits[mark] == ',' && digits.size() - mark == 4 && mark >= 1 && mark <= 3 && digits[0] != '0';
}

}  // namespace

Result<double> ReadTypedNumber(std::string_view text, std::string_view unit) {
    std::string number = TrimBlanks(text);
    if (!unit.empty() && number.size() > unit.size() &&
        SameNoCase(std::string_view(number).substr(number.size() - unit.size()), unit))
        number = TrimBlanks(std::string_view(number).substr(0, number.size() - unit.size()));
    const std::string_view digits = std::string_view(number).substr(number.starts_with('-') || number.starts_with('+'));
    if (!std::ranges::any_of(digits, [](char c) { return c >= '0' && c <= '9'; }) ||
        digits.find_first_not_of("0123456789.,") != std::string_view::npos)
        return Error{"\"" + std::string(text) + "\" is no number."};
    if (HasTwoReadings(digits))
        return Error{"\"" + std::string(text) +
                     "\" can be read in two ways. Please type the number without a mark for thousands."};
    std::ranges::replace(number, ',', '.');
    return ToNumber(number);
}
