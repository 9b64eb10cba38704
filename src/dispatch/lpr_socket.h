#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

/// Sends one job to a printer: as a line-printer-daemon job (port 515) or as a plain stream (port 9100), or writes the same
/// into a file. Call SetJobOptions, Connect, the writes, Close.
class CLPRSocket {
public:
    CLPRSocket();
    virtual ~CLPRSocket();

    /// Null texts keep what is there. Length 0: the data ends with the connection.
    void SetJobOptions(const char* queueName, const char* userName, bool raw, uint64_t dataLength);
    /// Asked during every wait; true ends it as a failure.
    void SetCancelTest(std::function<bool()> cancelled);
    void OpenOutputFile(const std::string& path);

    // 0 success, -1 failure; TransmitFile 1 and -1.
    int Connect(const std::string& host, const std::string& documentName);
    int SendFile(const std::string& path);
    int TransmitFile(const std::string& path);
    int WriteText(const std::string& text);
    int Write(const char* data, int64_t length, int64_t* written);
    bool Close();

    std::string m_strMessage;  // the last progress or error

private:
    struct State;
    std::unique_ptr<State> m_state;
};
