#include "dispatch/file_naming.h"

#include "core/name_patterns.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

std::string MakeGuidName(const std::string& suffix) { return NewUuid() + suffix; }

std::string MakeRasterFileName(const std::string& path, int page, int number) {
    const std::string name = GetFilePart(path, FilePart::BareName);
    return name + (page > 0 ? Format("_P%d_%d.tif", page + 1, number) : Format("_%d.tif", number));
}

std::string ExpandNamePattern(const std::string& pattern, const PatternTexts& texts) {
    if (pattern.find('<') == std::string::npos) return SafeComponent(ExpandHashCounter(pattern, texts.N));
    return SafeComponent(CPatternString(pattern).Expand(texts.N, texts.P, texts.F, texts.C, texts.A, texts.J, texts.X,
                                                        LocalTimeNow()));
}

int DigitCount(int value) { return static_cast<int>(std::to_string(value).size()); }
