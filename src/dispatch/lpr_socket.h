#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

/// Sends one job to a printer: as a line-printer-daemon job (port 515) or as a plain stream (port 9100), or writes the
/// same into a file. Call SetJobOptions, Connect, the writes, Close. After a failure nothing more is sent.
class CLPRSocket {
public:
    CLPRSocket();
    virtual ~CLPRSocket();

    /// Null texts keep what is there. Length 0: the data ends with the connection.
    void SetJobOptions(const char* queueName, const char* userName, bool raw, uint64_t dataLength);
    /// Asked during every wait; true ends it as a failure.
    void SetCancelTest(std::function<bool()> cancelled);
    /// The file is there when Close has succeeded; until then an older one stays.
    void OpenOutputFile(const std::string& path);

    // 0 success, -1 failure; TransmitFile 1 and -1.

    /// The host may carry a port ("plotter:9101").
    int Connect(const std::string& host, const std::string& documentName);
    int SendFile(const std::string& path);
    int TransmitFile(const std::string& path);
    int WriteText(const std::string& text);
    int Write(const char* data, int64_t length, int64_t* written);
    /// Waits until the printer has received everything. False when it hasn't, or has refused the job in the end.
    bool Close();

    std::string m_strMessage;  // the last progress or error, with its time
    /// The error that ended the job, for the operator; empty without one.
    const std::string& Failure() const;
    /// After Connect: the printer refused the connection. Many do while they print another job.
    bool IsRefused() const;

private:
    struct State;
    std::unique_ptr<State> m_state;
};
