#pragma once

#include <cstddef>

// For the sources of the stored records.

#define JOB_FIELD(record, member, offset, width) \
    static_assert(offsetof(record, member) == (offset) && sizeof(record::member) == (width), #record "::" #member)

/// Every text ends inside its field.
template <class... Fields>
void CloseAll(Fields&... fields) {
    ((fields[sizeof(fields) - 1] = 0), ...);
}
