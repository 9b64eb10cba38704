/*
 * Turns line types given in percent into fixed-point entries and keeps one entry for each number
 * from -8 to 8. IndexOf maps a number to its slot, and both the built-in defaults and later
 * definitions go through Set, which replaces only the count and the segments.
 */
#include "drawing/line_types.h"

#include <algorithm>

namespace {

// The order must be that of IndexOf less one, since DefaultLineType indexes it directly. Each
// pattern sums to 100; a drawn 0 is a dash without length.
constexpr LineTypeDefinition kDefaults[] = {
    {1, 2, {0, 100}},
    {2, 2, {50, 50}},
    {3, 2, {70, 30}},
    {4, 4, {80, 10, 0, 10}},
    {5, 4, {70, 10, 10, 10}},
    {6, 6, {50, 10, 10, 10, 10, 10}},
    {7, 6, {70, 10, 0, 10, 0, 10}},
    {8, 8, {50, 10, 0, 10, 10, 10, 0, 10}},
    {-1, 3, {0, 100, 0}},
    {-2, 3, {25, 50, 25}},
    {-3, 3, {35, 30, 35}},
    {-4, 5, {40, 10, 0, 10, 40}},
    {-5, 5, {35, 10, 10, 10, 35}},
    {-6, 7, {25, 10, 10, 10, 10, 10, 25}},
    {-7, 7, {35, 10, 0, 10, 0, 10, 35}},
    {-8, 9, {25, 10, 0, 10, 10, 10, 0, 10, 25}},
};

constexpr int32_t kWhole = 100 * 8192;

// 0, 1 to 8, -1 to -8 in this order; -1 for any other number.
int IndexOf(int lineType) {
    if (lineType < -8 || lineType > 8) return -1;
    // -1 goes to slot 9 and -8 to slot 16.
    return lineType >= 0 ? lineType : 8 - lineType;
}

}  // namespace

const LineTypeDefinition* DefaultLineType(int lineType) {
    const int index = IndexOf(lineType);
    return index > 0 ? &kDefaults[index - 1] : nullptr;
}

void ConvertLineType(LineTypeEntry& entry, const LineTypeDefinition& definition) {
    // Segments from count on keep their former values, so a reader must stop at count.
    entry.count = std::clamp(definition.count, 0, LineTypeDefinition::kMaxSegments);
    for (size_t i = 0; i < static_cast<size_t>(entry.count); ++i) {
        // Far above any pattern, and within reach of a sum of twenty.
        const float percent = std::clamp(definition.segments[i], 0.0f, 10000.0f);
        // The comparison is also false for NaN, which therefore becomes 0 and never reaches the
        // cast. 50 percent gives 409600.
        entry.segments[i] = percent > 0 ? static_cast<int32_t>(percent * 8192) : 0;
    }
}

LineTypeTable::LineTypeTable() {
    for (auto& entry : m_entries) entry.total = kWhole;
    // Type 0 is one unbroken dash, filled in here because Set skips slot 0.
    m_entries[0].count = 1;
    m_entries[0].segments[0] = kWhole;
    m_entries[0].engineValue = 43;
    m_entries[1].engineValue = 33;
    for (size_t i = 0; i < m_entries.size(); ++i) m_entries[i].adaptive = i == 0 || i > 8;
    ResetLineTypes();
}

const LineTypeEntry* LineTypeTable::Find(int lineType) const {
    const int index = IndexOf(lineType);
    return index >= 0 ? &m_entries[static_cast<size_t>(index)] : nullptr;
}

void LineTypeTable::Set(const LineTypeDefinition& definition) {
    const int index = IndexOf(definition.lineType);
    if (index > 0) ConvertLineType(m_entries[static_cast<size_t>(index)], definition);
}

void LineTypeTable::ResetLineTypes() {
    for (const auto& definition : kDefaults) Set(definition);
}
