#pragma once

#include "records/job_records.h"

/// What is set for one row alone. Sheets, zooms and turns aren't among it: they change with all that lies on the sheet,
/// see sheet_changes.h.
class FileSettings : private _tagJobFileInfo {
public:
    explicit FileSettings(const _tagJobFileInfo& record) : _tagJobFileInfo(record) {}
    const _tagJobFileInfo& Record() const { return *this; }

    using _tagJobFileInfo::enabled, _tagJobFileInfo::copies, _tagJobFileInfo::media, _tagJobFileInfo::colorMode;
    using _tagJobFileInfo::marginLeft, _tagJobFileInfo::marginTop, _tagJobFileInfo::marginRight,
        _tagJobFileInfo::marginBottom;
    using _tagJobFileInfo::penSet, _tagJobFileInfo::foldPreset;
    using _tagJobFileInfo::placement, _tagJobFileInfo::shiftX, _tagJobFileInfo::shiftY;
};
