#pragma once

#include <string>

/// As long as the object lives the system refuses one open, write, flush or rename of a file below the folder: the
/// n-th, from 1, and with `lasting` all after it too. Of a row of the same call to one file the 1st, 2nd, 4th, 8th and
/// so on count. What the C library does inside itself (fwrite, fprintf) isn't seen, but for fopen. The trace log is
/// left alone. One object at a time, in programs that link `refusals`.
class Refusal {
public:
    Refusal(const std::string& folder, int number, bool lasting);
    ~Refusal();
    Refusal(const Refusal&) = delete;
    Refusal& operator=(const Refusal&) = delete;
    /// False when the work ended before the n-th call.
    bool Happened() const;
    /// What was refused first: "write /tmp/x/plan.tif".
    std::string What() const;
};
