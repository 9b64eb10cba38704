/*
 * Encodes drawing commands as fixed-point words and checks such paths before use. The builder
 * appends commands and counts figures in word 0, and a refused command leaves the path as it was.
 * The reader's inline Next() takes lines, moves and figure ends and hands the rest to NextRare().
 * The check and the copy both run that reader to its end and return its result.
 */
#include "drawing/engine/age_path.h"

#include <cstdio>

const char* AgeResultName(int32_t code) {
    static constexpr const char* kNames[] = {
        "AGE_SUCCESS",        "AGE_INSUFFICIENT_MEMORY", "AGE_PATH_NOT_FLATTENED",
        "AGE_PATH_HAS_BAD_COMMAND", "AGE_BAD_FILL_STYLE", "AGE_BAD_FILL_MODE",
        "<not found>",        "<not found>",             "AGE_SYSTEM_ERROR"};
    return code >= 0 && code < static_cast<int32_t>(std::size(kNames)) ? kNames[code] : "<not found>";
}

bool ToAgeFixed(double value, AgeFixed& fixed) {
    constexpr double kLargest = 17592186044416.0;  // 2^44: two thousand million units
    if (!std::isfinite(value)) return false;
    // Clamping comes before the cast, which is undefined for doubles beyond the integer's range.
    // 1.5 becomes 12288; -0.0001 becomes 0.
    fixed = static_cast<AgeFixed>(std::clamp(value * 8192.0, -kLargest, kLargest));
    return true;
}

void AgePathBuilder::Command(AgeCommand command, std::initializer_list<double> operands) {
    // A refused operand cuts the path back to here, so no command is left with too few operands.
    const size_t start = m_path.size();
    m_path.push_back(command);
    for (const double operand : operands) {
        AgeFixed fixed = 0;
        if (!ToAgeFixed(operand, fixed)) {
            m_finite = false;
            m_path.resize(start);
            return;
        }
        m_path.push_back(fixed);
    }
}

void AgePathBuilder::Bezier(std::span<const double> coordinates) {
    const size_t start = m_path.size();
    m_path.push_back(AgeBezier);
    // An odd last coordinate is dropped: seven numbers give n = 3 and six operands.
    m_path.push_back(static_cast<AgeFixed>(coordinates.size() / 2));
    for (size_t i = 0; i < coordinates.size() / 2 * 2; ++i) {
        AgeFixed fixed = 0;
        if (!ToAgeFixed(coordinates[i], fixed)) {
            m_finite = false;
            m_path.resize(start);
            return;
        }
        m_path.push_back(fixed);
    }
}

void AgePathBuilder::End(AgeCommand command) {
    m_path.push_back(command);
    // A figure counts only once it is ended; the reader doesn't walk into an unfinished one.
    ++m_path[0];
}

void AgePathBuilder::Clear() {
    m_path.assign(1, 0);
    m_finite = true;
}

bool AgePathReader::NextRare() {
    const size_t left = m_at < m_path.size() ? m_path.size() - m_at : 0;
    const unsigned offset = static_cast<unsigned>(m_at * 4);  // paths count four bytes per word
    // With no word left, m_command still holds the previous command, so `left` is tested first.
    if (left > 0 && (m_command < AgeLineTo || m_command > AgeCloseFigure)) {
        std::printf("\nError: %s entered with an unknown path command: 0x%02x at offset %02x.\n\n", m_stage,
                    static_cast<unsigned>(m_command), offset);
        m_result = AGE_PATH_HAS_BAD_COMMAND;
    } else if (left > 0 && (m_command == AgeArcTo || m_command == AgeBezier) && m_accepts != AllCommands) {
        std::printf("\nError: %s entered with a non-flattened path: %s at offset %s%02x.\n\n", m_stage,
                    m_command == AgeArcTo ? "ArcTo" : "Bezier", m_accepts == FlatOnlyHexOffset ? "0x" : "", offset);
        m_result = AGE_PATH_NOT_FLATTENED;
    } else {
        size_t words = 0;  // 0: the command does not fit the words that are left
        if (left >= 10 && m_command == AgeArcTo) words = 10;
        if (left >= 2 && m_command == AgeBezier) {
            const AgeFixed points = std::max<AgeFixed>(m_path[m_at + 1], 0);
            // Dividing what is left, instead of doubling n, keeps a huge n from overflowing. With
            // 9 words left, (9 - 2) / 2 = 3 points fit and take 8 words.
            if (static_cast<size_t>(points) <= (left - 2) / 2) words = 2 + 2 * static_cast<size_t>(points);
        }
        if (words > 0) {
            m_next = m_at + words;
            return true;
        }
        std::printf("\nError: %s entered with a path that ends inside a figure at offset %02x.\n\n", m_stage, offset);
        m_result = AGE_PATH_HAS_BAD_COMMAND;
    }
    // Ends the walk for good: later calls of Next() return false, and End() stays at the faulty
    // command.
    m_figures = 0;
    return false;
}

AgeResult CheckAgePath(AgePathView path) {
    AgePathReader reader(path, "DoMergeAndTransformPath", AgePathReader::AllCommands);
    while (reader.Next()) {}
    return reader.Result();
}

AgeResult DoMergeAndTransformPath(AgePathView path, AgePath& copy) {
    AgePathReader reader(path, "DoMergeAndTransformPath", AgePathReader::AllCommands);
    while (reader.Next()) {}
    copy.clear();
    // End() is 1 before the first step, so a path without words needs its own test. Words after
    // the last counted figure are not copied.
    if (reader.Result() == AGE_SUCCESS && !path.empty())
        copy.assign(path.begin(), path.begin() + static_cast<ptrdiff_t>(reader.End()));
    return reader.Result();
}
