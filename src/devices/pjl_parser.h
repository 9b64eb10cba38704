#pragma once

#include <string>

/// What frames a print job for Xerox controllers. The texts stand between quotes as they are.
struct XESJobHeaderInfo {
    std::string jobName, owner;
    int copies = 1;
    bool collate = false;
    std::string mediaType;  // empty: not told
    std::string paper;      // a sheet's name; empty: not told
    int source = 0;         // roll or tray from 1; 0, -1, -99: automatic; others below 1: not told
    int mediaMode = 0;      // 2: substitute, 3 and 4: scale, others: wait for the media
    int printerType = 3;    // 8 (Xerox Fuji) has a header of its own
    int scaling = 0;        // percent; 0 or less: 100
    int rotation = 0;       // -10: automatic
};

/// Texts of the Printer Job Language with the extensions of Xerox controllers.
class CPJLParser {
public:
    /// Universal exit: leaves whatever language the printer is in.
    static constexpr char kUel[] = "\x1B%-12345X";

    /// Comes before the data of a job.
    static std::string WriteXESJobHeader(const XESJobHeaderInfo& job);
    /// The command that ends a job, behind its data.
    static std::string BuildNameArgument(const XESJobHeaderInfo& job);
};
