#pragma once

#include <string>

/// A new UUID and the suffix.
std::string MakeGuidName(const std::string& suffix);
/// "plan_3.tif"; pages after the first "plan_P3_3.tif". The page counts from 0.
std::string MakeRasterFileName(const std::string& path, int page, int number);

/// The texts of a name pattern's tokens.
struct PatternTexts {
    int N = 0, P = 0;
    std::string F = {}, C = {}, A = {}, J = {}, X = {};
};
/// The name of an output file, as one safe path component.
std::string ExpandNamePattern(const std::string& pattern, const PatternTexts& texts);
/// Characters of the number, its sign with them.
int DigitCount(int value);
