/*
 * Holds the table of the properties that can be shown for a job and its files, with the functions
 * that read each one as text and, where it can be changed, set it from text. Values pass as text
 * in both directions. Lengths are stored in inches and converted to millimetres when the records
 * ask for metric. Many of the functions are templates over a pointer to member, so a row of the
 * table binds them to its field. JobProperties gives out the table, and JobProperty::Caption
 * completes a title with the unit.
 */
#include "windows/jobsettings/job_properties.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "core/file_size.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "core/typed_number.h"
#include "jobs/file_crop.h"
#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "platform/log_file.h"
#include "platform/text.h"
#include "records/project_number.h"

namespace {

using Records = JobPropertyRecords;
using Job = _tagJobSettings;
using File = _tagJobFileInfo;
using enum PropertyCategory;
using enum PropertyEditor;

// The class in the pointer to member decides between job and file, so one template serves both.
// That record must be present: its pointer is followed without a test. The field can be written
// although records is const, since it lies behind a pointer.
template <class Record, class Field>
Field& At(const Records& records, Field Record::*field) {
    if constexpr (std::is_same_v<Record, Job>) return records.job->*field;
    else return records.file->*field;
}

// ---- Texts --------------------------------------------------------------------------------------------------------

template <auto Field>
std::string GetText(const Records& records) {
    return ReadField(At(records, Field));
}

// A text that is too long is still written up to its cut. The error tells of the loss and undoes
// nothing.
Status Write(std::span<char> field, const std::string& text) {
    if (WriteField(field, text)) return {};
    return Error{"The text is too long for a job file. Its end was cut off."};
}

template <auto Field>
Status SetText(const Records& records, const std::string& text) {
    return Write(At(records, Field), text);
}

// Only the longer field decides the answer: a text that fits there but not in accountShort counts
// as a success.
Status SetAccount(const Records& records, const std::string& text) {
    WriteField(records.job->accountShort, text);  // the shorter copy
    return Write(records.job->account, text);
}

Status SetProjectNumber(const Records& records, const std::string& text) {
    // Asked before the number is written, so the answer is about the old number. The name then
    // follows the new one.
    if (IsProjectNamedByNumber(*records.job)) WriteField(records.job->projectName, text);
    return Write(records.job->projectNumber, text);
}

// ---- Numbers ------------------------------------------------------------------------------------------------------

float UnitFactor(const Records& records) { return records.metric ? 25.4f : 1.f; }

template <auto Field>
std::string GetLength(const Records& records) {
    // 1.5 inches show as "1.50", or as "38.10" in metric.
    return Format("%.2f", static_cast<double>(At(records, Field) * UnitFactor(records)));
}

template <auto Field>
Status SetLength(const Records& records, const std::string& text) {
    constexpr float kLongest = 10'000;
    const Result<double> typed = ReadTypedNumber(text, records.metric ? "mm" : "in");
    if (!typed) return typed.Failure();
    // Typed 254 in metric becomes 10 inches. The limit below applies to the inches, so 300000 mm,
    // about 11811 inches, are refused.
    const float inches = static_cast<float>(typed.Value()) / UnitFactor(records);
    // Written as a negated comparison so that NaN is refused as well. Negative lengths pass.
    if (!(std::abs(inches) <= kLongest)) return Error{text + " is too long."};
    At(records, Field) = inches;
    return {};
}

/// The file's own shift counts from now on.
template <auto Field>
Status SetShift(const Records& records, const std::string& text) {
    // Taken before SetLength changes the file, as CarryCrop needs the state before and after.
    const File before = *records.file;
    const Status set = SetLength<Field>(records, text);
    // A shift of 0 leaves the placement alone, and so does a text that was refused.
    if (set && At(records, Field) != 0) records.file->placement = kJobPlaceByOffset;
    CarryCrop(before, *records.file);
    return set;
}

template <auto Field>
std::string GetSwitch(const Records& records) {
    return At(records, Field) ? "True" : "False";
}
// Any text other than "True", in whatever case, switches off; there is no error for an unknown
// word.
template <auto Field>
Status SetSwitch(const Records& records, const std::string& text) {
    At(records, Field) = SameNoCase(text, "True");
    return {};
}

// ---- Choices ------------------------------------------------------------------------------------------------------

struct Choice {
    int value;
    int text;  // of the string table, 0: the fixed one
    const char* fixedText = nullptr;
    // A choice that isn't offered is left out of the list, but GetChoice still finds its text for
    // a file that has the value.
    bool offered = true;
    std::string Text() const { return text ? LoadResString(text) : fixedText; }
};

constexpr Choice kPrintTypes[] = {{kJobLargeBlackWhite, 0, "Large BW"}, {kJobSmallBlackWhite, 0, "Small BW"},
                                  {kJobLargeColor, 0, "Large Color"}, {kJobSmallColor, 0, "Small Color"}};
constexpr Choice kCutting[] = {{kJobCutStandard, 483}, {kJobCutSynchro, 484}, {kJobCutCustom, kTextCustom}};
constexpr Choice kFallbacks[] = {
    {kJobSizeExact, 485}, {kJobSizeLarger, 486}, {kJobSizeSmaller, 487, nullptr, false}, {kJobSizeAny, 488}};

// The table is a template argument, so each use is a plain function without parameters that fits
// into a row of kProperties.
template <const auto& Choices>
std::vector<std::string> Offered() {
    std::vector<std::string> texts;
    for (const Choice& choice : Choices)
        if (choice.offered) texts.push_back(choice.Text());
    return texts;
}

/// Empty for a value without a text.
template <auto Field, const auto& Choices>
std::string GetChoice(const Records& records) {
    const auto* const found = std::ranges::find(Choices, int{At(records, Field)}, &Choice::value);
    return found == std::end(Choices) ? std::string() : found->Text();
}

/// Another text leaves the value as it was.
template <auto Field, const auto& Choices>
Status SetChoice(const Records& records, const std::string& text) {
    auto& value = At(records, Field);
    // The comparison is with the texts as the string table gives them now, so the text has to come
    // from the same table, as those from Offered do.
    for (const Choice& choice : Choices)
        if (choice.Text() == text) value = static_cast<std::remove_reference_t<decltype(value)>>(choice.value);
    return {};
}

// Reading can change the file: a type outside the range becomes kJobLargeBlackWhite in the record
// itself, so that there is a text to show.
std::string GetPrintType(const Records& records) {
    int16_t& type = records.file->printType;
    if (type < kJobSmallBlackWhite || type > kJobLargeColor) type = kJobLargeBlackWhite;
    return GetChoice<&File::printType, kPrintTypes>(records);
}

// ---- What is only shown -------------------------------------------------------------------------------------------

std::string GetFileCount(const Records& records) { return std::to_string(records.job->fileCount); }
// Pages count from 0 in the record: page 0 of 3 shows as "1 of 3".
std::string GetPage(const Records& records) {
    return Format("%d of %d", records.file->page + 1, records.file->pageCount);
}
std::string GetFormat(const Records& records) { return FindFileType(records.file->fileType).name; }
std::string GetColor(const Records& records) {
    return LoadResString(records.file->colorMode == kJobColorColor ? 152 : 479);
}
std::string GetOrientation(const Records&) { return LoadResString(480); }

std::string GetSize(const Records& records) {
    struct stat status;
    // A file that can't be reached shows a size of 0 instead of an error.
    const bool known = stat(GetFilePath(*records.file).c_str(), &status) == 0;
    return FormatFileSize(known ? static_cast<uint64_t>(status.st_size) : 0);
}

std::string GetCreateTime(const Records& records) {
    struct statx status;
    if (statx(AT_FDCWD, GetFilePath(*records.file).c_str(), 0, STATX_BTIME | STATX_MTIME, &status) != 0) return {};
    // Not every file system keeps a time of creation. The mask tells whether it was filled in; if
    // not, the last modification stands in for it.
    const std::time_t time = status.stx_mask & STATX_BTIME ? status.stx_btime.tv_sec : status.stx_mtime.tv_sec;
    // Without an application log the date falls back to month, day and year.
    const CLogFile* log = ApplicationLog();
    return FormatTime(LocalTime(time), (log ? log->GetDateFormat() : std::string("%m/%d/%y")) + " %I:%M %p");
}

// A null pointer and not an empty text, so it has to be tested before a string is made of it.
constexpr const char* kOnlyWithFile = nullptr;

// Copies all the listed fields in one call. The shifts list the placement too, because a shift
// that arrives without kJobPlaceByOffset might not count in the other file.
template <auto... Fields>
void Copy(const File& from, File& to) {
    ((to.*Fields = from.*Fields), ...);
}

// Members left out at the end of a row take their defaults, so a row that ends after the reading
// function or its default text has no setter. Color has none either, yet it can be copied.
// "Leading Edge" and "LeadingEdge" are different properties, one for the input strip and one for
// the output, so names must be compared exactly.
constexpr JobProperty kProperties[] = {
    {"User", 394, JobSettings, Text, GetText<&Job::userName>, "", SetText<&Job::userName>},
    {"Account", 450, JobSettings, Text, GetText<&Job::account>, "", SetAccount},
    {"Job Name", 451, JobSettings, Text, GetText<&Job::jobName>, "", SetText<&Job::jobName>},
    {"Project#", 452, JobSettings, Text, GetText<&Job::projectNumber>, "", SetProjectNumber},
    {"Due Date", 323, JobSettings, Date, GetText<&Job::dueDate>, "", SetText<&Job::dueDate>},
    {"Notes", 453, JobSettings, Text, GetText<&Job::notes>, "", SetText<&Job::notes>},
    {"Files#", 454, JobSettings, Text, GetFileCount, "0"},

    {"Rename File as", 474, FileSettings, Order, GetText<&File::name>, kOnlyWithFile},
    {"Name", kTextName, FileSettings, Text, GetText<&File::name>},
    {"Path", 422, FileSettings, Text, GetText<&File::folder>},
    {"Original Path", 456, FileSettings, Text, GetText<&File::sourceFolder>},
    {"Size", 457, FileSettings, Text, GetSize},
    {"Create Time", 458, FileSettings, Text, GetCreateTime},
    {"Format", 459, FileSettings, Text, GetFormat},
    {"Type", 460, FileSettings, List, GetPrintType, "", SetChoice<&File::printType, kPrintTypes>,
     Copy<&File::printType>, Offered<kPrintTypes>},
    {"Color", 152, FileSettings, Text, GetColor, kOnlyWithFile, nullptr, Copy<&File::colorMode>},
    {"Page", 461, FileSettings, Text, GetPage},
    {"Orientation", 462, FileSettings, Text, GetOrientation},
    {"Mirror", 962, FileSettings, Switch, GetSwitch<&File::mirror>, "False", SetSwitch<&File::mirror>,
     Copy<&File::mirror>},
    {"Cutting", 463, FileSettings, FreeList, GetChoice<&File::cutting, kCutting>, "",
     SetChoice<&File::cutting, kCutting>, Copy<&File::cutting>, Offered<kCutting>},
    {"Custom Cut", 464, FileSettings, Text, GetLength<&File::cutLength>, "0", SetLength<&File::cutLength>,
     Copy<&File::cutLength>},
    {"Media Fallback", 465, FileSettings, FreeList, GetChoice<&File::mediaFallback, kFallbacks>, "",
     SetChoice<&File::mediaFallback, kFallbacks>, Copy<&File::mediaFallback>, Offered<kFallbacks>},
    {"Manual Feed", 466, FileSettings, Switch, GetSwitch<&File::manualFeed>, "False", SetSwitch<&File::manualFeed>,
     Copy<&File::manualFeed>},
    {"Shift X", 467, FileSettings, Text, GetLength<&File::shiftX>, "0.0", SetShift<&File::shiftX>,
     Copy<&File::shiftX, &File::placement>},
    {"Shift Y", 468, FileSettings, Text, GetLength<&File::shiftY>, "0.0", SetShift<&File::shiftY>,
     Copy<&File::shiftY, &File::placement>},
    {"Pen File", 469, FileSettings, Text, GetText<&File::penSet>, "False"},
    {"Fold", 489, FileSettings, Text, GetText<&File::foldPreset>, kOnlyWithFile},

    {"Leading Edge", 471, InputStrip, Text, GetLength<&File::stripLeading>, "0.0", SetLength<&File::stripLeading>,
     Copy<&File::stripLeading>},
    {"Trailing Edge", 472, InputStrip, Text, GetLength<&File::stripTrailing>, "0.0", SetLength<&File::stripTrailing>,
     Copy<&File::stripTrailing>},
    {"LeadingEdge", 496, OutputAdd, Text, GetLength<&File::addLeading>, "0.0", SetLength<&File::addLeading>,
     Copy<&File::addLeading>},
    {"TrailingEdge", 497, OutputAdd, Text, GetLength<&File::addTrailing>, "0.0", SetLength<&File::addTrailing>,
     Copy<&File::addTrailing>},
};

#ifndef __SANITIZE_ADDRESS__  // then the compiler leaves comparing functions with null to the program
// A new file property with a setter but no Copy stops the build here. Job properties are exempt,
// as they lie in the job record and not in that of a file.
static_assert(std::ranges::all_of(kProperties,
                                  [](const JobProperty& property) {
                                      return property.category == JobSettings || !property.set || property.copy;
                                  }),
              "What can be set for a file can be given to others.");
#endif

}  // namespace

std::string JobProperty::Caption(bool metric) const {
    std::string caption = LoadResString(this->caption);
    const char* unit = metric ? "mm" : "in";
    // These captions get the unit appended; the others have a "%s" where it belongs, if they show
    // one at all.
    if (category == OutputAdd) return caption + " (" + unit + ")";
    // Replaced by hand and not through Format, so a caption without "%s" passes unchanged. "Cut
    // (%s)" would become "Cut (mm)" in metric.
    if (const size_t at = caption.find("%s"); at != caption.npos) caption.replace(at, 2, unit);
    return caption;
}

// The table is a constant of the program, so the span and pointers into it stay valid as long as
// it runs.
std::span<const JobProperty> JobProperties() { return kProperties; }
