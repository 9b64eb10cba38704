#pragma once

#include <cstdint>
#include <memory>
#include <string>

/// One FTP connection that stays open between calls. Transfers are binary. Paths have "/" between their parts; relative
/// ones count from the current folder. For one thread at a time.
class CFTPClient {
public:
    CFTPClient();
    virtual ~CFTPClient();
    CFTPClient(const CFTPClient&) = delete;
    CFTPClient& operator=(const CFTPClient&) = delete;

    /// Logs in, with up to three attempts. The host may carry a port ("host:2121"). An empty host means the server and
    /// login of the last call. The current folder is then the one that the server opens in.
    bool Connect(const std::string& host, const std::string& user, const std::string& password);
    /// Asks the server; false when the connection is gone.
    bool IsConnected();
    void Close();

    /// Off at first: the server then opens the data connections, unless they are encrypted.
    void SetPassive(bool passive);
    /// Off at first. On: the connection is encrypted when the server can do that, and then its certificate is checked.
    void SetEncrypted(bool encrypted);
    bool ChangeFolder(const std::string& folder);
    /// False also when the server doesn't tell.
    bool HasFile(const std::string& remotePath);
    /// False also when the folder exists already.
    bool MakeFolder(const std::string& folder);
    /// The file appears under its name when it is there whole, in place of an older one. A connection that was lost in
    /// the meantime is made anew.
    bool SendFile(const std::string& localPath, const std::string& remotePath);
    /// For printers, which print whatever arrives: the file comes under its name from the start, and only once.
    bool SendToPrinter(const std::string& localPath, const std::string& remotePath);

    /// The last line that the server sent.
    const std::string& LastReply() const;
    /// 0 after a success.
    int LastResult() const;
    /// "FTP Error:", the last reply, what went wrong, and the client's own message.
    std::string GetLastErrorText() const;

protected:
    /// About once a second during every call, more often while a file is sent, on the caller's thread; false ends the
    /// call.
    virtual bool OnSendProgress(uint64_t bytesSent);

private:
    struct State;
    std::unique_ptr<State> m_state;
};
