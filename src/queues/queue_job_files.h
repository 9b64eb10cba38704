#pragma once

#include <string>

#include "records/job_tree.h"

/// The log's date format with the time: how jobs and the print monitor write a date.
std::string DateTimeFormat();

// Job files that other programs write by hand, and the job counters of queue folders.

/// A text file (".txt") with one drawing a line; missing ones are left out, and told. False when the file can't be
/// read.
bool ReadListJob(const std::string& path, JobFileList& files);
/// Print options (".ini") for its drawings (see DrawingsOfIni). False when there is none.
bool ReadIniJob(const std::string& path, JobFileList& files, _tagJobSettings& settings);

/// The folder of a Kestrin queue that is named by its file or by the folder, with its closing separator.
std::string FolderOfKestrinQueue(const std::string& path);

/// The next number of a counter file ("LATEST.NUM", ".counter"), eight digits; the file then holds it. Empty when the
/// file can't be used, also when it is missing and isn't to be made. Programs that count at the same time get different
/// numbers.
enum class MissingCounter { Refuse, Create };
std::string GetNextJobNumber(const std::string& counterFile, MissingCounter missing = MissingCounter::Refuse);
