#pragma once

#include <ctime>
#include <optional>
#include <string>

/// A time of day as it is entered: on the 12-hour clock.
struct RestartTime {
    int hour = 0, minute = 0;  // 0 to 12, 0 to 59
    bool afternoon = false;

    /// "7:30", "12:15"; an empty part is 0. Nothing for any other text.
    static std::optional<RestartTime> Read(const std::string& text, bool afternoon);
    /// "07:30 PM"
    std::string Text() const;
    /// This time on the day of the given moment, or on the day after.
    std::time_t On(std::time_t day, bool nextDay) const;
};

/// "Paused until 07:30 PM tomorrow"
std::string PauseText(std::time_t until, std::time_t now);
