#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"
#include "records/job_records.h"

/// What the rows of the property grid read and write. Rows of a missing record can't be used.
struct JobPropertyRecords {
    _tagJobSettings* job = nullptr;
    _tagJobFileInfo* file = nullptr;
    bool metric = false;  // lengths are shown in millimetres, else in inches
};

enum class PropertyCategory { JobSettings, FileSettings, InputStrip, OutputAdd };
enum class PropertyEditor { Text, Date, Order, List, FreeList, Switch };

/// One row of the grid.
struct JobProperty {
    std::string_view name;  // the same in every language
    int caption;            // of the string table; "%s" stands for the unit
    PropertyCategory category;
    PropertyEditor editor;
    std::string (*get)(const JobPropertyRecords&);
    const char* withoutJob = "";  // shown then; null: no row
    /// Null: for reading only. A failure is told to the operator.
    Status (*set)(const JobPropertyRecords&, const std::string& text) = nullptr;
    /// Gives the value to another file.
    void (*copy)(const _tagJobFileInfo& from, _tagJobFileInfo& to) = nullptr;
    std::vector<std::string> (*choices)() = nullptr;

    bool IsReadOnly() const { return !set && editor != PropertyEditor::Order; }
    std::string Caption(bool metric) const;
};

/// In the order of the grid.
std::span<const JobProperty> JobProperties();
