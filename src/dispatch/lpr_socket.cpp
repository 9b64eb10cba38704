#include "dispatch/lpr_socket.h"

#include <algorithm>
#include <fstream>
#include <vector>

#include "devices/wire_text.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/tcp.h"
#include "platform/text.h"

namespace {

constexpr int kDaemonPort = 515, kRawPort = 9100, kJobNumber = 1;
constexpr size_t kBlock = 256 * 1024, kLongestName = 127;
constexpr std::chrono::seconds kConnectTime{30};
/// A plotter that waits for a new roll takes nothing for minutes.
constexpr std::chrono::seconds kSilence{160};
/// Many printers never answer to the end of the data.
constexpr std::chrono::seconds kLastAnswer{30};

std::string SocketErrorName(int code) {
    static constexpr struct {
        int code;
        const char* name;
    } kNames[] = {
        {10004, "WSAEINTR: Blocking call was aborted"},
        {10013, "WSAEACCES:Permission denied"},
        {10035, "WSAEWOULDBLOCK: the specified operation would block"},
        {10050, "WSAENETDOWN: The network subsystem is down"},
        {10051, "WSAENETUNREACH: No route to remote network"},
        {10052, "WSAENETRESET: The network connection was lost/reset"},
        {10053, "WSAECONNABORTED: Connection aborted by local machine"},
        {10054, "WSAECONNRESET: Connection reset by peer"},
        {10060, "WSAETIMEDOUT:Connection timed out"},
        {10061, "WSAECONNREFUSED: Connection refused by peer"},
        {10064, "WSAEHOSTDOWN: Peer host is down"},
        {10065, "WSAEHOSTUNREACH: No route to remote host"},
        {11001, "WSAHOSTNOTFOUND: the specified host was not found"},
        {11002, "WSATRY_AGAIN: There was no answer to name resolution. try again."},
    };
    const auto* found = std::ranges::find(kNames, code, [](const auto& entry) { return entry.code; });
    if (found != std::end(kNames)) return found->name;
    const auto within = [code](int first, int last) { return code >= first && code <= last; };
    const bool known = code == 10014 || code == 10022 || code == 10024 || within(10036, 10049) ||
                       within(10055, 10058) || code == 10067 || within(10091, 10093) || code == 10101 ||
                       within(11003, 11004);
    return known ? "Socket error" : "Other socket error";
}

std::string HostName() {
    const std::string name = WireText(GetComputerNameString());
    return name.substr(0, name.find('.'));
}

/// "host:port"; an address of IPv6 has further colons and a port only in the form "[address]:port".
void SplitPort(std::string& host, int& port) {
    if (const size_t end = host.find(']'); host.starts_with('[') && end != std::string::npos) {
        if (host.substr(end + 1).starts_with(':')) port = ToInt(host.substr(end + 2));
        host = host.substr(1, end - 1);
        return;
    }
    const size_t colon = host.find(':');
    if (colon == std::string::npos || colon != host.rfind(':') || !IsNumeric(host.substr(colon + 1))) return;
    port = ToInt(host.substr(colon + 1));
    host.resize(colon);
}

}  // namespace

struct CLPRSocket::State {
    explicit State(std::string& itsMessage) : message(itsMessage) { socket.SetSilenceLimit(kSilence); }

    std::string& message;
    std::string failure;
    TcpSocket socket;
    std::unique_ptr<ReplacingFile> file;
    bool fileMode = false, raw = false;
    std::string queue = "TDS800", user = "Dravik";
    uint64_t announced = 0, sent = 0;

    void Tell(const std::string& text) { message = FormatTime(LocalTimeNow(), "%H:%M:%S") + ":" + text; }
    bool Fail(const std::string& text) {
        failure = TrimBlanks(text);
        Tell(text);
        socket.Close();
        return false;
    }
    bool FailTalking(const char* direction) {
        const int code = socket.LastError();
        return Fail(Format("Error communicating with printer (%s). Job was cancelled.\n (%s[%d])", direction,
                           SocketErrorName(code).c_str(), code));
    }

    bool Send(std::string_view bytes) {
        if (!socket.IsConnected()) return failure.empty() ? Fail("There is no connection to the printer.") : false;
        if (!socket.Send(bytes)) return FailTalking("writing to");
        Tell(Format("writeSock: wrote %zu bytes\n", bytes.size()));
        return true;
    }
    bool ReadAnswer() {
        Tell("Receiving ack\n");
        char answer = 0;
        const int64_t count = socket.Receive({&answer, 1});
        if (count < 0) return FailTalking("reading from");
        if (count == 0) return Fail("The printer has closed the connection. Job was cancelled.");
        Tell("readSock: read 1 bytes out of 1\n");
        return answer == 0 || Fail("Target printer rejected job.\n");
    }
    bool Ask(std::string_view command) { return Send(command) && ReadAnswer(); }

    bool StartDaemonJob(const std::string& documentName) {
        const std::string host = HostName();
        const std::string control =
            Format("H%s\nP%s\nfdfA%03d%s\nUdfA%03d%s\nN%s\n", host.c_str(), user.c_str(), kJobNumber, host.c_str(),
                   kJobNumber, host.c_str(), WireText(documentName).c_str());
        const std::string configuration = Format("\2%zu cfA%03d%s\n", control.size(), kJobNumber, host.c_str());
        const std::string data =
            Format("\3%llu dfA%03d%s\n", static_cast<unsigned long long>(announced), kJobNumber, host.c_str());
        if (!Ask("\2" + queue + "\n")) return false;
        Tell("LPR: Sending config command: " + configuration);
        if (!Ask(configuration)) return false;
        Tell("LPR: Sending config file: " + control);
        if (!Ask(control + '\0')) return false;
        Tell("LPR: Sending data command: " + data);
        return Ask(data);
    }

    bool Write(std::string_view bytes) {
        if (fileMode) {
            if (!file) return false;  // the failure is told already
            const Status written = file->Write(bytes);
            return written || Fail(written.Failure().text);
        }
        if (!raw && announced != 0 && sent + bytes.size() > announced)
            return Fail("There is more data than was announced.");
        if (!Send(bytes)) return false;
        sent += bytes.size();
        return true;
    }

    bool WriteFile(const std::string& path) {
        std::ifstream source(path, std::ios::binary);
        std::vector<char> block(kBlock);
        while (source) {
            source.read(block.data(), static_cast<std::streamsize>(block.size()));
            if (!Write({block.data(), static_cast<size_t>(source.gcount())})) return false;
        }
        return source.eof() || Fail(path + ": the file can't be read");
    }

    /// The daemon protocol's end of a data file whose length was told.
    bool EndDaemonJob() {
        if (sent < announced) return Fail("The data has ended before its announced length.");
        if (!Send({"", 1})) return false;
        socket.SetSilenceLimit(kLastAnswer);
        char answer = 0;
        const int64_t count = socket.Receive({&answer, 1});
        if (count > 0 && answer != 0) return Fail("Target printer rejected job.\n");
        if (count < 0 && socket.LastError() != kSocketTimedOut) return FailTalking("reading from");
        if (count <= 0) TraceLog("LPR: the printer didn't answer to the end of the data");
        socket.SetSilenceLimit(kSilence);
        return true;
    }
};

CLPRSocket::CLPRSocket() : m_state(std::make_unique<State>(m_strMessage)) {}
CLPRSocket::~CLPRSocket() = default;

void CLPRSocket::SetJobOptions(const char* queueName, const char* userName, bool raw, uint64_t dataLength) {
    if (queueName) m_state->queue = WireText(CutText(queueName, kLongestName));
    if (userName) m_state->user = WireText(CutText(userName, kLongestName));
    m_state->raw = raw;
    m_state->announced = dataLength;
}

void CLPRSocket::SetCancelTest(std::function<bool()> cancelled) { m_state->socket.SetStopTest(std::move(cancelled)); }

void CLPRSocket::OpenOutputFile(const std::string& path) {
    m_state->fileMode = true;
    auto file = ReplacingFile::Create(path);
    if (file)
        m_state->file = std::move(file.Value());
    else
        m_state->Fail(file.Failure().text);
}

int CLPRSocket::Connect(const std::string& address, const std::string& documentName) {
    State& state = *m_state;
    if (state.fileMode) return 0;
    state.failure.clear();
    state.sent = 0;
    std::string host = TrimBlanks(address);
    int port = state.raw ? kRawPort : kDaemonPort;
    SplitPort(host, port);
    if (!state.socket.Connect(host, port, kConnectTime)) {
        const int code = state.socket.LastError();
        state.Fail(
            code == kSocketTimedOut
                ? "The connection timed out. \nCheck that the IP address is correct and\n that the remote printer is "
                  "powered up and reachable."
                : Format("Could not open connection to printer. connect() returned %s (%d)\n",
                         SocketErrorName(code).c_str(), code));
        return -1;
    }
    state.Tell("LPR: Sending start job\n");
    return state.raw || state.StartDaemonJob(documentName) ? 0 : -1;
}

int CLPRSocket::SendFile(const std::string& path) { return m_state->WriteFile(path) ? 0 : -1; }
int CLPRSocket::TransmitFile(const std::string& path) { return m_state->WriteFile(path) ? 1 : -1; }
int CLPRSocket::WriteText(const std::string& text) { return m_state->Write(text) ? 0 : -1; }

int CLPRSocket::Write(const char* data, int64_t length, int64_t* written) {
    const bool done = m_state->Write({data, static_cast<size_t>(std::max<int64_t>(length, 0))});
    if (written) *written = done ? length : -1;
    return done ? 0 : -1;
}

bool CLPRSocket::Close() {
    State& state = *m_state;
    if (!state.failure.empty()) return false;
    if (state.fileMode) {
        if (!state.file) return true;
        const Status saved = state.file->Commit();
        state.file.reset();
        return saved || state.Fail(saved.Failure().text);
    }
    if (!state.socket.IsConnected()) return true;
    if (!state.raw && state.announced != 0 && !state.EndDaemonJob()) return false;
    if (!state.socket.Finish()) return state.FailTalking("writing to");
    state.socket.Close();
    state.Tell("LPR: Exiting LPR\n");
    return true;
}

const std::string& CLPRSocket::Failure() const { return m_state->failure; }
bool CLPRSocket::IsRefused() const { return m_state->socket.LastError() == kSocketRefused; }
