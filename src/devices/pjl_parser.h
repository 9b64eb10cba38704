#pragma once

#include <optional>
#include <string>
#include <vector>

#include "devices/pjl_commands.h"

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

/// A roll as the controller tells of it: size "ROLL_36", status "FULL", "LOW", "EMPTY" or "NONE".
struct CRollInfo {
    int number = 1;
    std::string size, status, type;
    bool operator==(const CRollInfo&) const = default;
};

struct XESRollStatus {
    std::vector<CRollInfo> rolls;
    int ready = -1;  // ReadyState
    std::string state;
    bool operator==(const XESRollStatus&) const = default;
};

/// What a controller told at one time. A part that it left out is missing.
struct XESStatusSnapshot {
    std::optional<std::vector<XeroxJob>> jobs;
    std::optional<XESSysStat> systemStatus;
    std::optional<XESRollStatus> rolls;
};

/// The dialogue with Xerox controllers in the Printer Job Language: requests, their answers, and what frames a job. An
/// object keeps what it has learned of one controller.
class CPJLParser {
public:
    /// Comes before the data of a job.
    static std::string WriteXESJobHeader(const XESJobHeaderInfo& job);
    /// The command that ends a job, behind its data.
    static std::string BuildNameArgument(const XESJobHeaderInfo& job);
    /// A controller finds the job by its name alone.
    static std::string BuildCancelRequest(const std::string& jobName);

    // Each answer ends with the echo that its request asked for.
    static constexpr char kVariablesEnd[] = "INIT REQUEST END", kStatusEnd[] = "REQUEST END AND COMPLETE";

    static std::string BuildVariablesRequest();
    /// Learns the number of rolls, 4 where the controller doesn't tell it.
    void ParseVariablesReply(const std::string& reply);
    std::string BuildRollInquiries(bool withUel) const;
    std::string BuildStatusRequest() const;
    /// False when the reply can't be cut into its sections; what lies before the fault is in the snapshot.
    bool ParseStatusReply(const std::string& reply, XESStatusSnapshot& snapshot);

private:
    std::optional<XESRollStatus> ReadRolls(const std::string& section);

    int m_rolls = 4;
    std::string m_state;
    CPJLInfoCommand m_variables, m_systemStatus, m_queue;
    CPJLInquireCommand m_roll;
};
