#pragma once

#include <optional>
#include <string>
#include <vector>

/// What "<Company>" stands for.
inline constexpr char kCompanyName[] = "Dravik";

/// Stands for the file while there is none.
inline constexpr char kNoFileText[] = "Not Available";

/// What can stand for a value in a stamp, "<File Name>" first.
std::vector<const char*> StampTokens();

/// The values that differ from place to place. What is missing leaves its tokens in the text. Without defaults here the
/// compiler warns where one is forgotten.
struct StampTexts {
    std::optional<std::string> fileName, filePath;
    std::optional<std::string> pageNumber, pageOfPages;
    std::string jobName;
};

/// Replaces the tokens of a stamp's lines, such as "<Date Short>" and "$date". A token counts when it stands in the
/// line as given; it is then replaced wherever the line holds it, in inserted texts too.
void ExpandStampTokens(std::vector<std::string>& lines, const StampTexts& texts);
