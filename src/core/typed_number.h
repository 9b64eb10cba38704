#pragma once

#include <string_view>

#include "platform/result.h"

/// A number that a person typed, in the unit of its field, with a point or a comma as its decimal mark whatever the
/// locale. The unit ("mm", "in", "%") may follow it; another one is refused, and so is what has two readings
/// ("1.250,5", "1,250"). The failure is the sentence to show beside the field.
Result<double> ReadTypedNumber(std::string_view text, std::string_view unit = {});
