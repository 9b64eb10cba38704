#pragma once

#include <array>
#include <cstdint>

/// A line type as a drawing defines it: percent of the pattern length, drawn and blank in turn, drawn first.
struct LineTypeDefinition {
    static constexpr int kMaxSegments = 20;
    int32_t lineType = 0;  // 1 to 8 fixed, -1 to -8 adaptive
    int32_t count = 0;
    std::array<float, kMaxSegments> segments{};
    bool operator==(const LineTypeDefinition&) const = default;
};

/// Where no drawing says otherwise; null outside -8 to 8 and for 0.
const LineTypeDefinition* DefaultLineType(int lineType);

/// A line type as the renderers use it, in fixed point (percent x 8192).
struct LineTypeEntry {
    int32_t count = 0;
    std::array<int32_t, LineTypeDefinition::kMaxSegments> segments{};
    int32_t total = 0;
    int32_t adaptive = 0;
    int32_t engineValue = 0;
};

void ConvertLineType(LineTypeEntry& entry, const LineTypeDefinition& definition);

/// The line types in force while one drawing is rendered; every render starts with a fresh table.
class LineTypeTable {
public:
    LineTypeTable();
    /// Null outside -8 to 8.
    const LineTypeEntry* Find(int lineType) const;
    /// Type 0 and unknown numbers change nothing.
    void Set(const LineTypeDefinition& definition);
    /// The defaults again, type 0 excepted.
    void ResetLineTypes();

private:
    std::array<LineTypeEntry, 17> m_entries;  // 0, 1 to 8, -1 to -8
};
