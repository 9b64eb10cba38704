#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "devices/plottercomm/plottercomm.h"
#include "devices/plottercomm/roz_files.h"

/// The widths of rolls by the code of their size, in millimetres for metric printers and in inches for others.
struct RozRollSize {
    float millimetres, inches;  // 0 inches: the same roll as in millimetres
};
inline constexpr RozRollSize kRozRollSizes[] = {{841, 36}, {594, 34}, {420, 30}, {297, 24},  {210, 22}, {914, 18},
                                                {148, 17}, {105, 12}, {182, 11}, {728, 8.5}, {515, 9},  {364, 15},
                                                {257, 5.5}, {900, 0}, {891, 0},  {880, 0}};

/// What can change between two polls, as bits.
enum RozStatusChangeFlag { kRozStateFlag = 1, kRozMediaFlag = 2, kRozJobsFlag = 4 };

/// Reads what a ROZ printer tells in its status files. One thread polls, any may ask; answers come from the latest
/// poll, at once.
class CRozMonitor {
public:
    explicit CRozMonitor(std::string address, RozCancel cancel = std::make_shared<WaitEvent>(true));
    /// Ends polls and waits, now and later.
    void Stop() { m_cancel->Set(); }
    /// Copies and reads the files; the flags of what changed. The first files are no change, a printer that goes away
    /// or comes back is one.
    int Poll();
    /// Not beyond a stop.
    void Pause(std::chrono::milliseconds time) { m_cancel->WaitFor(time); }
    bool IsStopped() const { return m_cancel->Test(); }

    // 0, or -1 while the printer has told nothing.

    int GetPrinterStatus(_tagRozPrinterStatus& status) const;
    int GetRollInfo(_tagRozRollInfo& rolls) const;
    struct TonerLevels {
        int cyan = 0, magenta = 0, yellow = 0, black = 0;  // quarters
    };
    int GetTonerLevels(TonerLevels& levels) const;
    /// Empty when the printer has no media of this number.
    std::string GetCustomMediaName(int number) const;

private:
    struct Status {
        std::map<std::string, std::string> values;
        std::string jobs;
        std::string Get(const std::string& key) const;
        int Number(const std::string& key) const;
    };
    static void ReadStatusFile(const std::string& bytes, Status& status);
    static void ReadRollFile(const std::string& bytes, Status& status);
    static int CompareStatus(const Status& now, const Status& before);
    static int MediaKindFromName(const Status& status, std::string name);
    std::optional<Status> ReadFiles() const;
    std::optional<Status> Current() const;

    const std::string m_address;
    const RozCancel m_cancel;
    mutable std::mutex m_mutex;
    std::optional<Status> m_status;
    bool m_firstPoll = true;
};
