#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "readers/hpgl/geometry.h"

/// Reads instructions and their parameters from the drawing's bytes, and can't leave them.
class HpglCursor {
public:
    HpglCursor() = default;
    explicit HpglCursor(std::string_view data, size_t at = 0)
        : m_data(data), m_at(at < data.size() ? at : data.size()) {}

    size_t Position() const { return m_at; }
    void MoveTo(size_t position) { m_at = position < m_data.size() ? position : m_data.size(); }
    std::string_view Rest() const { return m_data.substr(m_at); }
    bool AtEnd() const { return m_at >= m_data.size(); }
    /// The next byte, -1 at the end.
    int Peek() const { return AtEnd() ? -1 : static_cast<uint8_t>(m_data[m_at]); }
    int Next() { return AtEnd() ? -1 : static_cast<uint8_t>(m_data[m_at++]); }

    /// The next numeric parameter. What stands between parameters is passed over; false, and nothing else taken, when a
    /// letter, the end of the section or the end of the data comes first. CR and LF may stand within a number.
    bool ReadNumber(double& value);
    /// A coordinate: limited to -8388608 to 8388607.
    bool ReadCoordinate(double& value);
    bool ReadPoint(HpglPoint& point);

    /// The text up to the terminator, which is passed over; `wide` text is looked at in pairs of bytes. Where the
    /// section has no terminator any more, a text ends with its line or at a semicolon, as careless programs mean it.
    std::string_view ReadLabelText(uint8_t terminator, bool wide, bool keepTerminator = false);
    /// The text between double quotes; nothing, and only blanks taken, when none starts here.
    std::optional<std::string_view> ReadQuotedString();

    /// Behind an ESC: true when it ends the section ("%0A", "%1B", "%-12345X" and so on; blanks and line ends may stand
    /// in between).
    bool IsSectionEscape() const;
    /// True at the ESC of such a sequence.
    bool AtSectionEnd() const { return Peek() == 27 && HpglCursor(m_data, m_at + 1).IsSectionEscape(); }

    enum class PeNumber { Complete, Flag, Broken };
    /// A number of an encoded polyline, in base 32 or 64. Flag: one of its flag characters comes first; it stays.
    PeNumber ReadPeNumber(bool base32, int fractionBits, double& value);

private:
    std::string_view m_data;
    size_t m_at = 0;
    int m_missing = -1;  // a terminator that the rest of the section doesn't have
};
