/*
 * Turns fields of stored job records into values and texts and, for the zoom, back again. Sizes,
 * zoom, rotation codes and names depend on their arguments alone. The path functions share
 * LastSeparator and LastDot, which decide where a name and its extension begin. GetColorSetPath
 * builds on these and asks the disk as well, so its answer can change as files come and go.
 */
#include "records/job_values.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr size_t kNumberDigits = 11;

// An "x" anywhere goes before an "X", even one further left; the "*" that ParseSizeText takes is
// no separator here.
size_t SizeSeparator(const std::string& size) {
    const size_t small = size.find('x');
    return small != std::string::npos ? small : size.find('X');
}

size_t LastSeparator(const std::string& path) {
    return path.find_last_of("/\\");
}

/// A dot of the folder is none of the name.
size_t LastDot(const std::string& path) {
    const size_t dot = path.rfind('.');
    const size_t separator = LastSeparator(path);
    return dot != std::string::npos && separator != std::string::npos && dot < separator ? std::string::npos : dot;
}

}  // namespace

// Reads in one pass, with state as the position. "36 x 24 in" fills "36", moves to 1 at the "x",
// fills "24", and "i" and "n" move on to 2 and 3, where digits no longer count. Letters ahead of
// the numbers move on as well: "in 36x24" loses both numbers, and its "x" becomes a unit letter.
bool ParseSizeText(const std::string& text, float& width, float& height, std::string& units) {
    if (text.empty()) return false;
    std::string numbers[2], letters;
    size_t state = 0;  // 0 and 1: the number being read; above: behind both
    for (const char c : text) {
        if ((c >= '0' && c <= '9') || c == '.' || c == '-') {
            // Signs and points count towards kNumberDigits too; characters beyond it are dropped
            // without notice.
            if (state < 2 && numbers[state].size() < kNumberDigits) numbers[state] += c;
        } else if (state == 0 && (c == '*' || c == 'x' || c == 'X')) {
            state = 1;
        } else if ((c > 'a' && c < 'z') || (c > 'A' && c < 'Z')) {
            letters += c;
            ++state;
        }
    }
    width = static_cast<float>(ToNumber(numbers[0]));
    height = static_cast<float>(ToNumber(numbers[1]));
    units = letters;
    return true;
}

float GetSizeWidth(const std::string& size) {
    const size_t at = SizeSeparator(size);
    return at == std::string::npos ? 0 : static_cast<float>(ToNumber(size.substr(0, at)));
}

float GetSizeHeight(const std::string& size) {
    const size_t at = SizeSeparator(size);
    return at == std::string::npos ? 0 : static_cast<float>(ToNumber(size.substr(at + 1)));
}

const char* GetMediaName(int media) {
    switch (media) {
        case kJobMediaVellum: return "Vellum";
        case kJobMediaFilm: return "Film";
        case kJobMediaOnHold: return "ON HOLD";
        default: return "Bond";
    }
}

const char* GetUnitsName(int units) {
    switch (units) {
        case kJobUnitsMillimeters: return "MilliMeters";
        case kJobUnitsPixels: return "Pixels";
        case kJobUnitsCentimeters: return "CentiMeters";
        default: return "Inches";
    }
}

const char* GetColorModeName(int colorMode) {
    switch (static_cast<int16_t>(colorMode)) {
        case kJobColorDefault: return "Default";
        case kJobColorColor: return "Color";
        case kJobColorGray: return "GrayScale";
        case kJobColorAuto: return "Auto";
        default: return "B&W";
    }
}

int16_t DecodeRotationCode(int rotation) {
    const auto code = static_cast<int16_t>(rotation);
    if (code >= -3 && code < 0) return static_cast<int16_t>(code * -90);
    if (code >= -7 && code < -3) return static_cast<int16_t>(code + 3);
    return code;
}

float GetZoomPercent(int16_t zoom, uint8_t fraction) {
    if (zoom >= 0) return zoom;
    // Widened to int first, as -32768 has no positive counterpart in 16 bits.
    const int whole = -int{zoom};
    if (whole >= 10000) return static_cast<float>(whole);
    // From 1000 on five digits leave room for one behind the point.
    const double part = whole >= 1000 && fraction < 10 ? fraction / 10.0 : fraction / 100.0;
    return static_cast<float>(whole + part);
}

// Prints the number with five significant digits and cuts these at the point. 1234.56 gives
// "1.2346e+03", so digits is "12346" and before is 4: zoom becomes -1234 and fraction 6, which
// GetZoomPercent reads as 1234.6.
void SplitZoomPercent(float percent, int16_t& zoom, uint8_t& fraction) {
    fraction = 0;
    // Negated so that NaN becomes 1 as well. From 1 on the exponent is not negative, so before is
    // at least 1.
    if (!(percent >= 1)) percent = 1;
    if (percent >= 32767) percent = 32767;
    if (percent == std::trunc(percent)) {
        zoom = static_cast<int16_t>(percent);
        return;
    }
    // Five significant digits, "d.dddde+XX".
    char text[32];
    std::snprintf(text, sizeof(text), "%.4e", static_cast<double>(percent));
    const std::string digits = std::string(1, text[0]) + std::string(text + 2, 4);
    const auto before = static_cast<size_t>(std::atoi(text + 7)) + 1;
    zoom = static_cast<int16_t>(-std::min(32767, std::atoi(digits.substr(0, before).c_str())));
    // Two digits at the most: 12.05 leaves "05", stored as 5. From 10000 on none is left and
    // fraction stays 0.
    if (before < digits.size()) fraction = static_cast<uint8_t>(std::atoi(digits.substr(before, 2).c_str()));
}

std::string GetPathPart(const std::string& path, PathPart part) {
    const size_t separator = LastSeparator(path);
    const size_t dot = LastDot(path);
    const size_t nameAt = separator == std::string::npos ? 0 : separator + 1;
    switch (part) {
        case PathPart::Name: return path.substr(nameAt);
        case PathPart::BareName:
            // LastDot gives no dot ahead of the name, so the length can't fall below 0; for ".plt"
            // it is 0 and the bare name empty.
            return dot == std::string::npos ? path.substr(nameAt) : path.substr(nameAt, dot - nameAt);
        case PathPart::Extension: return dot == std::string::npos ? path : path.substr(dot + 1);
        case PathPart::Folder: return separator == std::string::npos ? std::string() : path.substr(0, separator);
        case PathPart::BarePath: return dot == std::string::npos ? std::string() : path.substr(0, dot);
    }
    return {};
}

std::string GetColorSetPath(const _tagJobSettings* settings, const std::string* jobFolder) {
    const std::string stored = settings ? ToNativePath(ReadField(settings->colorSet)) : std::string();
    if (stored.empty()) return {};
    const std::string name = GetPathPart(stored, PathPart::Name);
    std::string candidate = stored;
    if (jobFolder) {
        const bool hasFolder = LastSeparator(stored) != std::string::npos;
        // A whole path to an existing file wins over a file of the same name in the job's folder.
        if (hasFolder && IsAbsolutePath(stored) && FileExists(stored)) return stored;
        candidate = JoinPath({*jobFolder, name});
        // With "/j" as the job's folder and "sets/a.clrset" stored, "/j/a.clrset" is tried first,
        // then "/j/sets/a.clrset".
        if (hasFolder && !IsAbsolutePath(stored) && !FileExists(candidate)) candidate = JoinPath({*jobFolder, stored});
    }
    return FileExists(candidate) ? candidate : JoinPath({PrivateTempFolder(), name});
}
