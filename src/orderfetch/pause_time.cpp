#include "orderfetch/pause_time.h"

#include <regex>

#include "platform/text.h"

std::optional<RestartTime> RestartTime::Read(const std::string& text, bool afternoon) {
    static const std::regex kForm("\\s*([0-9]{0,4}):([0-9]{0,4})\\s*");
    std::smatch parts;
    if (!std::regex_match(text, parts, kForm)) return std::nullopt;
    const RestartTime time{ToInt(parts.str(1)), ToInt(parts.str(2)), afternoon};
    if (time.hour > 12 || time.minute > 59) return std::nullopt;
    return time;
}

std::string RestartTime::Text() const { return Format("%02d:%02d %s", hour, minute, afternoon ? "PM" : "AM"); }

std::time_t RestartTime::On(std::time_t day, bool nextDay) const {
    std::tm time = LocalTime(day);
    time.tm_hour = hour % 12 + (afternoon ? 12 : 0);
    time.tm_min = minute;
    time.tm_sec = 0;
    time.tm_mday += nextDay ? 1 : 0;
    time.tm_isdst = -1;
    return std::mktime(&time);
}

std::string PauseText(std::time_t until, std::time_t now) {
    const std::tm end = LocalTime(until), today = LocalTime(now);
    const RestartTime time{end.tm_hour % 12 == 0 ? 12 : end.tm_hour % 12, end.tm_min, end.tm_hour >= 12};
    return "Paused until " + time.Text() + (end.tm_yday == today.tm_yday ? " today" : " tomorrow");
}
