#include "dispatch/lpr_socket.h"

struct CLPRSocket::State {};

CLPRSocket::CLPRSocket() = default;
CLPRSocket::~CLPRSocket() = default;
void CLPRSocket::SetJobOptions(const char*, const char*, bool, uint64_t) {}
void CLPRSocket::SetCancelTest(std::function<bool()>) {}
void CLPRSocket::OpenOutputFile(const std::string&) {}
int CLPRSocket::Connect(const std::string& host, const std::string&) {
    m_strMessage = host + ": network printing is not available.";
    return -1;
}
int CLPRSocket::SendFile(const std::string&) { return -1; }
int CLPRSocket::TransmitFile(const std::string&) { return -1; }
int CLPRSocket::WriteText(const std::string&) { return -1; }
int CLPRSocket::Write(const char*, int64_t, int64_t*) { return -1; }
bool CLPRSocket::Close() { return true; }
