#pragma once

#include <string>

#include "companions/tallytrack/activity.h"
#include "companions/tallytrack/settings.h"

class CLogFile;

/// Appends the activities of a job to the list, from its tracking record. 1 also when such jobs aren't tracked; 0 when
/// the record gives none.
int ParseAndBuildActivity(const std::string& record, const TelloxSettings& settings, CLogFile& log,
                          _tagActivityList& list);

bool IsJobTypeTracked(const std::string& type, const TelloxSettings& settings, CLogFile& log);
