#include "devices/wire_text.h"

#include <algorithm>

#include "platform/text.h"

std::string WireText(std::string_view text, std::string_view without) {
    std::string clean(text);
    std::erase_if(clean, [&](unsigned char c) {
        return c < 0x20 || c == 0x7F || without.find(static_cast<char>(c)) != without.npos;
    });
    std::ranges::replace(clean, '"', '\'');
    return ToStored(clean);
}
