#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Universal exit: leaves whatever language the printer is in.
inline constexpr char kUel[] = "\x1B%-12345X";

struct KeyValuePair {
    std::string key, value;
};

struct PJLCommandLine {
    std::string prefix, keyword;
    std::string text;  // what an answer held beside its arguments
    std::vector<KeyValuePair> arguments;

    /// The value of the first argument with this key, without regard to case; empty when there is none.
    std::string GetArgument(std::string_view key) const;
    void ClearArguments() { arguments.clear(); }
    void AddArgument(std::string key, std::string value) { arguments.push_back({std::move(key), std::move(value)}); }
};

/// A command of the Printer Job Language: makes its text and reads the controller's answer to it.
class CDVCommand {
public:
    virtual ~CDVCommand() = default;
    PJLCommandLine& GetCommandLine() { return m_line; }
    virtual std::string GetName() const { return m_line.keyword; }
    /// The argument and all that the command line holds, closed by a line feed alone.
    virtual std::string BuildCommand(const std::string& argument) const = 0;
    /// False when the answer isn't understood; what was read before stays.
    virtual bool ParseReply(const std::string& answer) = 0;

protected:
    explicit CDVCommand(const char* keyword, const char* prefix = "@PJL") : m_line{prefix, keyword, {}, {}} {}
    enum class Show { Pairs, Keys, KeysAndParms };
    std::string Arguments(Show show, std::string_view end = " ") const;
    /// Arguments, text and argument, each closed by a blank.
    std::string Words(Show show, const std::string& argument) const;
    std::string Line(const std::string& rest) const;

    PJLCommandLine m_line;
};

class CUELCommand : public CDVCommand {
public:
    CUELCommand() : CDVCommand("", kUel) {}
    std::string GetName() const override { return "UEL"; }
    std::string BuildCommand(const std::string& argument) const override;
    bool ParseReply(const std::string& answer) override;
};

class CPJLCommentCommand : public CDVCommand {
public:
    CPJLCommentCommand() : CDVCommand("COMMENT") {}
    std::string BuildCommand(const std::string& argument) const override;
    bool ParseReply(const std::string& answer) override;
};

class CPJLEnterCommand : public CDVCommand {
public:
    CPJLEnterCommand() : CDVCommand("ENTER") {}
    std::string BuildCommand(const std::string& argument) const override;
    /// Without the universal exits around it.
    std::string BuildLine(const std::string& argument) const;
    bool ParseReply(const std::string& answer) override;
};

class CPJLJobCommand : public CDVCommand {
public:
    explicit CPJLJobCommand(const char* keyword = "JOB") : CDVCommand(keyword) {}
    std::string BuildCommand(const std::string& argument) const override;
    bool ParseReply(const std::string&) override { return false; }
};

/// Ends a job and leaves the language.
class CPJLEojCommand : public CPJLJobCommand {
public:
    CPJLEojCommand() : CPJLJobCommand("EOJ") {}
    std::string BuildCommand(const std::string& argument) const override;
};

class CPJLSetCommand : public CDVCommand {
public:
    explicit CPJLSetCommand(const char* keyword = "SET") : CDVCommand(keyword) {}
    void SetLParm(const std::string& value) { AddArgument("LPARM", value); }
    void SetIParm(const std::string& value) { AddArgument("IPARM", value); }
    void AddArgument(const std::string& key, const std::string& value) { m_line.AddArgument(key, value); }
    std::string GetLParm() const { return m_line.GetArgument("LPARM"); }
    std::string BuildCommand(const std::string& argument) const override;
    /// Understands "LPARM : PCL COPIES = 2", with its blanks.
    bool ParseReply(const std::string& answer) override;
};

class CPJLDefaultCommand : public CPJLSetCommand {
public:
    CPJLDefaultCommand() : CPJLSetCommand("DEFAULT") {}
    std::string BuildCommand(const std::string& argument) const override;
};

class CPJLResetCommand : public CDVCommand {
public:
    CPJLResetCommand() : CDVCommand("RESET") {}
    std::string BuildCommand(const std::string& argument) const override;
    bool ParseReply(const std::string& answer) override;
};

class CPJLInquireCommand : public CPJLSetCommand {
public:
    CPJLInquireCommand() : CPJLSetCommand("INQUIRE") {}
    std::string GetArgument(std::string_view key) const { return m_line.GetArgument(key); }
    std::string BuildCommand(const std::string& argument) const override;
    /// The echoed command and, on the next line, its value. The answers of several inquiries add up.
    bool ParseReply(const std::string& answer) override;
};

class CPJLEchoCommand : public CDVCommand {
public:
    CPJLEchoCommand() : CDVCommand("ECHO") {}
    /// With a blank before the line feed: the controller sends it back.
    std::string BuildCommand(const std::string& argument) const override;
    bool ParseReply(const std::string& answer) override;
};

/// A job in the queue of a Xerox controller, each field as told.
struct XeroxJob {
    std::string USERJOBID, NAME, STATE, PRIORITY, DATAFORMAT, SIZE, PORT, OWNER;
    bool operator==(const XeroxJob&) const = default;
};

/// What a Xerox controller is doing.
struct XESSysStat {
    std::string USERJOBID, NAME, PAGE, COPY, STATE;
    bool operator==(const XESSysStat&) const = default;
};

class CPJLInfoCommand : public CDVCommand {
public:
    enum Category {
        kId = 0,
        kConfig,
        kFileSystem,
        kMemory,
        kPageCount,
        kStatus,
        kVariables,
        kUnsolicitedStatus,
        kXesQueue,
        kXesSystemStatus,
        kXesFeatures,
        kOther
    };
    CPJLInfoCommand() : CDVCommand("INFO") {}
    std::string BuildCommand(const std::string& argument) const override;
    /// Arguments are those of this answer; jobs and system status add up to what was read before.
    bool ParseReply(const std::string& answer) override;
    static Category GetCategory(std::string_view firstLine);
    Category LastCategory() const { return m_category; }

    std::vector<XeroxJob> jobs;
    XESSysStat systemStatus;

private:
    using Lines = std::vector<std::string>;
    void ReadVariables(const Lines& lines);
    void ReadConfiguration(const Lines& lines);
    void ReadQueue(const Lines& lines);

    Category m_category = kOther;
};
