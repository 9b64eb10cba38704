#pragma once

#include <cstdint>
#include <string>

#include "records/job_records.h"

// Values of job records as texts, and back.

/// Width, height and unit letters of "36 x 24 in" or "36*24"; a missing number gives 0. False for an empty text, the
/// outputs then stay as they were.
bool ParseSizeText(const std::string& text, float& width, float& height, std::string& units);
/// The number before and after the "x" (or else "X") of a size text; 0 without one.
float GetSizeWidth(const std::string& size);
float GetSizeHeight(const std::string& size);

const char* GetMediaName(int media);
const char* GetUnitsName(int units);
const char* GetColorModeName(int colorMode);

/// The codes -1, -2 and -3 are 90, 180 and 270 degrees, -4 to -7 become -1 to -4, all others stay.
int16_t DecodeRotationCode(int rotation);

/// The zoom of a record in percent, and a percentage as a record stores it: whole numbers as they are, others negated
/// with two digits of the fraction beside them. Stored values lie between 1 and 32767 percent.
float GetZoomPercent(int16_t zoom, uint8_t fraction);
void SplitZoomPercent(float percent, int16_t& zoom, uint8_t& fraction);

/// The JobSheetChoice of a sheet that was turned or got borders: each page's own sheet is still its own.
constexpr uint8_t ChoiceOfChangedSheet(uint8_t before) {
    return before == kJobSheetByDrawing ? before : uint8_t{kJobSheetChosen};
}

/// BareName and BarePath: without the extension.
enum class PathPart { Name, BareName, Extension, Folder, BarePath };
/// Unlike GetFilePart of the platform: the folder has no closing separator, and without the separator or dot in
/// question Name, BareName and Extension give the whole text (a name its own), Folder and BarePath nothing.
std::string GetPathPart(const std::string& path, PathPart part);

/// The colour-set file of a job: as stored, in the job's folder, else in the temporary folder, whether it exists there
/// or not. Empty without settings or without a colour set. The folder may be null.
std::string GetColorSetPath(const _tagJobSettings* settings, const std::string* jobFolder);
