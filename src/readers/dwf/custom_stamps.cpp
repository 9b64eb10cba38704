/*
 * Collects stamp placements by searching the markup for text, without an XML parser. Records come
 * back in the order found.
 */
#include "readers/dwf/custom_stamps.h"

#include "platform/text.h"

std::vector<stampInfo> ReadCustomStampProperties(std::string_view markup) {
    constexpr std::string_view kBegin = "CustomStamp Guid", kEnd = "/CustomStamp";
    std::vector<stampInfo> stamps;
    for (size_t begin; (begin = markup.find(kBegin)) != markup.npos;) {
        const size_t end = markup.find(kEnd, begin);
        // A record without its end stops the search; the stamps before it are kept.
        if (end == markup.npos) break;
        const std::string_view record = markup.substr(begin, end - begin);
        markup.remove_prefix(end + kEnd.size());
        const auto value = [record](std::string_view name) -> std::string_view {
            // An absent name passes npos on as the start, so the quote isn't found either and the
            // value is empty.
            const size_t at = record.find(name), quote = record.find('"', at == record.npos ? at : at + name.size());
            if (quote == record.npos) return {};
            return record.substr(quote + 1, record.find('"', quote + 1) - quote - 1);
        };
        const auto number = [&value](std::string_view name, float missing) {
            const std::string_view text = value(name);
            // An absent scale thus becomes 1, not 0.
            return text.empty() ? missing : static_cast<float>(ToNumber(text));
        };
        stamps.push_back({number("Scale", 1), number("Inch2Paper", 1), number("TranslationX", 0),
                          number("TranslationY", 0), ToInt(value("OriginalRotation")),
                          std::string(value("W2dResGuid"))});
    }
    return stamps;
}
