#include "kits/ftp.h"

#include <cstdio>
#include <filesystem>
#include <initializer_list>
#include <system_error>
#include <utility>

#include "kits/curl_parts.h"
#include "platform/text.h"

namespace {

constexpr int kAttempts = 3;
constexpr long kConnectSeconds = 30, kReplySeconds = 60;
/// A transfer in which nothing moved for so long is over.
constexpr long kSilenceSeconds = 120;
/// Nobody waits longer for the removal of what a failed transfer left.
constexpr long kCleanupSeconds = 5, kCleanupSecondsAfterStop = 1;

CurlLines Commands(std::initializer_list<std::string> lines) {
    CurlLines list(nullptr, curl_slist_free_all);
    for (const std::string& line : lines) AddLine(list, line);
    return list;
}

std::string Join(const std::string& folder, const std::string& path) {
    if (folder.empty() || path.starts_with('/')) return path;
    return folder.ends_with('/') ? folder + path : folder + "/" + path;
}

}  // namespace

struct CFTPClient::State {
    explicit State(CFTPClient& owner) : client(owner) {}
    ~State() { curl_easy_cleanup(curl); }
    State(const State&) = delete;
    State& operator=(const State&) = delete;

    CFTPClient& client;
    CURL* curl = curl_easy_init();
    std::string server;  // "ftp://host:port/"; empty while not connected
    std::string host, user, password;
    std::string folder;  // as changed to since the login
    bool passive = false, encrypted = false;
    bool isEncrypted = false;  // by the server's answer
    bool onlyNewest = false;   // the server refuses older kinds of encryption
    bool sameConnectionOnly = false;
    curl_off_t sent = 0;  // of the last upload

    struct Outcome {
        CURLcode result = CURLE_OK;
        std::string reply = {}, message = {};
    } last;

    static size_t OnReply(char* bytes, size_t size, size_t count, void* state) {
        const std::string line = TrimBlanks(FromStored({bytes, size * count}));
        if (!line.empty()) static_cast<State*>(state)->last.reply = line;
        if (line.starts_with("234")) static_cast<State*>(state)->isEncrypted = true;
        return size * count;
    }
    static size_t Ignore(char*, size_t size, size_t count, void*) { return size * count; }
    static curl_socket_t OpenSocket(void* state, curlsocktype, curl_sockaddr* address) {
        if (static_cast<State*>(state)->sameConnectionOnly) return CURL_SOCKET_BAD;
        return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
    }
    static int OnProgress(void* state, curl_off_t, curl_off_t, curl_off_t, curl_off_t sent) {
        return static_cast<State*>(state)->client.OnSendProgress(static_cast<uint64_t>(sent)) ? 0 : 1;
    }

    /// The first "/" of an absolute path is escaped, since the URL's own one stands for the folder of the login.
    std::string Url(const std::string& path) const {
        std::string url = server;
        for (size_t i = 0; i < path.size(); ++i) {
            if (path[i] == '/' && i > 0) {
                url += '/';
            } else {
                url += Format("%%%02X", static_cast<unsigned char>(path[i]));
            }
        }
        return url;
    }

    /// What every request needs; the connection outlives the reset.
    void Prepare(const std::string& path) {
        curl_easy_reset(curl);
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "ftp");
        curl_easy_setopt(curl, CURLOPT_PROXY, "");
        curl_easy_setopt(curl, CURLOPT_URL, Url(path).c_str());
        if (!user.empty()) {
            curl_easy_setopt(curl, CURLOPT_USERNAME, user.c_str());
            curl_easy_setopt(curl, CURLOPT_PASSWORD, password.c_str());
        }
        curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
        curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, kReplySeconds);
        curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, OnReply);
        curl_easy_setopt(curl, CURLOPT_HEADERDATA, this);
        curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Ignore);
        curl_easy_setopt(curl, CURLOPT_OPENSOCKETFUNCTION, OpenSocket);
        curl_easy_setopt(curl, CURLOPT_OPENSOCKETDATA, this);
        curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, OnProgress);
        curl_easy_setopt(curl, CURLOPT_XFERINFODATA, this);
        curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
        // The library doesn't encrypt what goes over a connection that the server opens.
        if (!passive && !isEncrypted) curl_easy_setopt(curl, CURLOPT_FTPPORT, "-");
        if (encrypted) curl_easy_setopt(curl, CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_TRY));
        // With TLS 1.3 a server answers to the greeting when a small file has gone and its connection is closed: what
        // it hasn't read yet is lost. Many also want each connection to go on with the first one's session, which fails
        // then.
        if (!onlyNewest) curl_easy_setopt(curl, CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_MAX_TLSv1_2));
        TrustCertificates(curl);
    }

    /// The commands are given after the request itself, when that succeeded.
    bool Perform(std::initializer_list<std::string> commands) {
        const CurlLines list = Commands(commands);
        curl_easy_setopt(curl, CURLOPT_POSTQUOTE, list.get());
        last.result = curl_easy_perform(curl);
        curl_easy_setopt(curl, CURLOPT_POSTQUOTE, nullptr);
        return last.result == CURLE_OK;
    }

    /// Enters the folder and gives the commands there.
    bool Ask(std::string inFolder, std::initializer_list<std::string> commands, long patience = kReplySeconds) {
        if (!inFolder.empty() && !inFolder.ends_with('/')) inFolder += '/';
        Prepare(inFolder);
        curl_easy_setopt(curl, CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_SINGLECWD));
        curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
        if (patience < kReplySeconds) {
            curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, patience);
            curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, patience);
            curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 1L);  // it follows a stop, too
        }
        return Perform(commands);
    }

    bool Upload(const std::string& localPath, const std::string& path, std::initializer_list<std::string> commands) {
        std::error_code error;
        const uintmax_t size = std::filesystem::file_size(localPath, error);
        const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(localPath.c_str(), "rb"), std::fclose);
        if (!file || error) return Fail(CURLE_READ_ERROR, localPath + ": the file can't be read.");
        Prepare(path);
        curl_easy_setopt(curl, CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_NOCWD));
        curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
        curl_easy_setopt(curl, CURLOPT_READDATA, file.get());
        curl_easy_setopt(curl, CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(size));
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, kSilenceSeconds);
        const bool done = Perform(commands);
        curl_easy_getinfo(curl, CURLINFO_SIZE_UPLOAD_T, &sent);
        return done;
    }

    /// A server that lost the data connection can't know that something is missing: it is asked, where it answers.
    bool UploadWhole(const std::string& localPath, const std::string& path) {
        if (!Upload(localPath, path, {"*SIZE " + path})) return false;
        constexpr std::string_view kSizeReply = "213 ";
        if (!last.reply.starts_with(kSizeReply)) return true;
        std::error_code error;
        const std::string sent = TrimBlanks(last.reply.substr(kSizeReply.size()));
        const std::string size = std::to_string(std::filesystem::file_size(localPath, error));
        return sent == size || Fail(CURLE_PARTIAL_FILE, "Only " + sent + " of " + size + " bytes have arrived.");
    }

    bool Fail(CURLcode code, const std::string& text) {
        last.result = code;
        last.message = text;
        return false;
    }

    /// Takes away what a failed upload left; what is told stays the failure of the upload. Always false.
    bool Remove(const std::string& path) {
        const Outcome failure = last;
        if (sent == 0) return false;  // a file of that name is an older one
        Ask("", {"DELE " + path},
            failure.result == CURLE_ABORTED_BY_CALLBACK ? kCleanupSecondsAfterStop : kCleanupSeconds);
        last = failure;
        return false;
    }
};

CFTPClient::CFTPClient() : m_state(std::make_unique<State>(*this)) {}
CFTPClient::~CFTPClient() = default;

bool CFTPClient::Connect(const std::string& host, const std::string& user, const std::string& password) {
    State& state = *m_state;
    if (!host.empty()) {
        state.host = host;
        state.user = user;
        state.password = password;
    }
    Close();
    const std::string server = ServerUrl("ftp", state.host);
    state.last = {.result = CURLE_URL_MALFORMAT};
    if (!server.empty() && !HasLineBreak(state.user) && !HasLineBreak(state.password)) {
        state.server = server;
        for (int i = 0; i < kAttempts; ++i) {
            if (state.Ask("", {})) return true;
            if (state.last.result == CURLE_ABORTED_BY_CALLBACK) break;
            if (state.last.result == CURLE_SSL_CONNECT_ERROR) state.onlyNewest = true;
        }
        state.server.clear();
    }
    return state.Fail(state.last.result,
                      Format("Unable to connect to FTP server: %s %d", state.host.c_str(), LastResult()));
}

bool CFTPClient::IsConnected() {
    if (m_state->server.empty()) return false;
    m_state->sameConnectionOnly = true;
    const bool alive = m_state->Ask("", {"NOOP"});
    m_state->sameConnectionOnly = false;
    return alive;
}

void CFTPClient::Close() {
    curl_easy_cleanup(std::exchange(m_state->curl, curl_easy_init()));
    m_state->server.clear();
    m_state->folder.clear();
    m_state->isEncrypted = m_state->onlyNewest = false;
}

void CFTPClient::SetPassive(bool passive) { m_state->passive = passive; }
void CFTPClient::SetEncrypted(bool encrypted) { m_state->encrypted = encrypted; }

bool CFTPClient::ChangeFolder(const std::string& folder) {
    const std::string changed = Join(m_state->folder, folder);
    if (!m_state->Ask(changed, {})) return false;
    m_state->folder = changed;
    return true;
}

bool CFTPClient::HasFile(const std::string& remotePath) {
    const std::string path = Join(m_state->folder, remotePath);
    // Some servers tell sizes of binary files only.
    return !HasLineBreak(path) && m_state->Ask("", {"TYPE I", "SIZE " + path}) && LastReply().starts_with("213 ");
}

bool CFTPClient::MakeFolder(const std::string& folder) {
    return !HasLineBreak(folder) && m_state->Ask(m_state->folder, {"MKD " + folder});
}

bool CFTPClient::SendFile(const std::string& localPath, const std::string& remotePath) {
    State& state = *m_state;
    state.last = {};
    if (state.server.empty()) return state.Fail(CURLE_COULDNT_CONNECT, "There is no connection.");
    const std::string target = Join(state.folder, remotePath), beginning = target + ".part";
    if (HasLineBreak(target)) return state.Fail(CURLE_URL_MALFORMAT, "The name can't be used on an FTP server.");
    // Public drop folders take files but let nobody rename them.
    const bool publicLogin = state.user.empty() || SameNoCase(state.user, "anonymous") || SameNoCase(state.user, "ftp");
    if (!publicLogin) {
        if (!state.UploadWhole(localPath, beginning)) return state.Remove(beginning);
        if (state.Ask("", {"RNFR " + beginning, "RNTO " + target})) return true;
        if (state.last.result != CURLE_QUOTE_ERROR) return state.Remove(beginning);
        // Some servers don't rename over an older file, and some not at all.
        if (state.Ask("", {"*DELE " + target, "RNFR " + beginning, "RNTO " + target})) return true;
        state.Remove(beginning);
    }
    return state.UploadWhole(localPath, target) || state.Remove(target);
}

bool CFTPClient::SendToPrinter(const std::string& localPath, const std::string& remotePath) {
    State& state = *m_state;
    state.last = {};
    if (state.server.empty()) return state.Fail(CURLE_COULDNT_CONNECT, "There is no connection.");
    const std::string target = Join(state.folder, remotePath);
    if (HasLineBreak(target)) return state.Fail(CURLE_URL_MALFORMAT, "The name can't be used on an FTP server.");
    return state.Upload(localPath, target, {}) || state.Remove(target);
}

const std::string& CFTPClient::LastReply() const { return m_state->last.reply; }
int CFTPClient::LastResult() const { return m_state->last.result; }

std::string CFTPClient::GetLastErrorText() const {
    const State::Outcome& last = m_state->last;
    return "FTP Error:" + last.reply + " " + curl_easy_strerror(last.result) + " " + last.message;
}

bool CFTPClient::OnSendProgress(uint64_t) { return true; }
