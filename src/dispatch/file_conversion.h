#pragma once

#include <functional>
#include <string>

#include "dispatch/dispatch_info.h"

class CRasterConvertor;
struct ConversionOptions;

/// What became of one file.
struct ConvertedFile {
    Status status = {};
    std::string path = {};    // empty: the file went into that of an earlier one
    int pages = 0;            // of the source; 0: it is not taken apart
    std::string notice = {};  // what the operator should know though the work was done
};

/// A file's place in the job, from 1.
struct FileNumbers {
    int number = 1, count = 1;  // among all files but our cover sheet, for stamps
    int printed = 1;            // among those that are not left out
};
/// Makes one file of the job. Called on several threads at once.
using ConvertFile = std::function<ConvertedFile(const CJobFileDef& file, const FileNumbers& numbers)>;
/// Gets the results on the caller's thread, in the order of the item's list.
using TakeFile = std::function<Status(size_t position, const ConvertedFile& made)>;

/// Coloured sheets that go into one file come one after the other.
enum class Colors { SideBySide, InOrder };
/// Converts every enabled file of the item, several side by side as far as memory allows it. Files with more pages than
/// the job knows get their further ones as new entries of the item's list. A missing file is told under the caption.
/// CancelledByOperator() when the item was cancelled.
Status ConvertFiles(CDispatchInfo& item, const char* caption, int resolution, const ConvertFile& convert,
                    const TakeFile& take, Colors colors = Colors::SideBySide);

/// The memory that preparing its files takes, when they are prepared one after the other.
double BytesToConvert(const CDispatchInfo& item);

/// The settings that all conversions of an item share; they have to stay as they are meanwhile.
ConversionOptions OptionsFor(const CDispatchInfo& item, const _tagJobSettings& settings, const FileNumbers& numbers,
                             int resolution, const std::string& stampPath);
/// What the converter tells of its work on the file, which gave this code.
ConvertedFile ResultOf(const CRasterConvertor& convertor, const CJobFileDef& file, int code);

/// PDF files, of one or more pages.
bool IsPdf(const _tagJobFileInfo& record);
