#include "kits/http.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <system_error>

#include "kits/curl_parts.h"
#include "platform/text.h"

namespace {

constexpr long kMaxRedirects = 10;
constexpr uint64_t kLargestText = 64 << 20;  // of an answer kept in memory, and of the page that a redirect shows

/// One running exchange; everything that the callbacks need.
struct Exchange {
    const HttpRequest& request;
    HttpAnswer answer;
    std::unique_ptr<FILE, int (*)(FILE*)> file{nullptr, std::fclose};
    uint64_t bodySize = 0, bodyAt = 0;
    bool redirected = false, tooLong = false, stopped = false;

    static void Tell(void* self, HttpStep step) {
        const HttpRequest& request = static_cast<Exchange*>(self)->request;
        if (request.onStep) request.onStep(step);
    }
    static int OnResolve(void*, void*, void* self) {
        Tell(self, HttpStep::FindingServer);
        return 0;
    }
    static int OnSocket(void* self, curl_socket_t, curlsocktype) {
        Tell(self, HttpStep::Connecting);
        return CURL_SOCKOPT_OK;
    }
    static int OnConnected(void* self, char*, char*, int, int) {
        Tell(self, HttpStep::Sending);
        return CURL_PREREQFUNC_OK;
    }
    static size_t OnRead(char* buffer, size_t size, size_t count, void* self) {
        auto& exchange = *static_cast<Exchange*>(self);
        size_t got = 0;
        if (exchange.file) {
            got = std::fread(buffer, 1, size * count, exchange.file.get());
            if (std::ferror(exchange.file.get()) != 0) return CURL_READFUNC_ABORT;
        } else {
            got = exchange.request.body.copy(buffer, size * count, exchange.bodyAt);
        }
        exchange.bodyAt += got;
        return got;
    }
    /// A redirected body is sent again from its start.
    static int OnSeek(void* self, curl_off_t offset, int origin) {
        auto& exchange = *static_cast<Exchange*>(self);
        if (origin != SEEK_SET || (exchange.file && fseeko(exchange.file.get(), offset, SEEK_SET) != 0))
            return CURL_SEEKFUNC_FAIL;
        exchange.bodyAt = static_cast<uint64_t>(offset);
        return CURL_SEEKFUNC_OK;
    }
    static size_t OnHeader(char* bytes, size_t size, size_t count, void* self) {
        auto& exchange = *static_cast<Exchange*>(self);
        std::string& headers = exchange.answer.headers;
        const std::string_view line(bytes, size * count);
        if (line.starts_with("HTTP/")) {
            headers.clear();
            const size_t status = line.find(' ') + 1;
            exchange.redirected = line.substr(status).starts_with('3');
            if (exchange.redirected) Tell(self, HttpStep::Redirecting);
        } else if (line != "\r\n" && line != "\n") {
            headers += line;
        }
        return line.size();
    }
    static size_t OnBody(char* bytes, size_t size, size_t count, void* self) {
        auto& exchange = *static_cast<Exchange*>(self);
        const std::string_view piece(bytes, size * count);
        if (!exchange.request.onBody) {
            exchange.tooLong = exchange.answer.body.size() + piece.size() > kLargestText;
            if (exchange.tooLong) return CURL_WRITEFUNC_ERROR;
            exchange.answer.body += piece;
        } else if (!exchange.request.onBody(piece)) {
            exchange.stopped = true;
            return CURL_WRITEFUNC_ERROR;
        }
        return piece.size();
    }
    static int OnProgress(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t sent) {
        auto& exchange = *static_cast<Exchange*>(self);
        const HttpRequest& request = exchange.request;
        const auto bytes = [](curl_off_t value) { return static_cast<uint64_t>(value); };
        // Also called once more after the body was refused.
        exchange.stopped |=
            (exchange.bodySize > 0 && request.onSend && !request.onSend(bytes(sent), exchange.bodySize)) ||
            (request.onReceive && !request.onReceive(bytes(received), bytes(total)));
        exchange.tooLong |= exchange.redirected && bytes(received) > kLargestText;
        return exchange.stopped || exchange.tooLong ? 1 : 0;
    }
};

constexpr struct {
    CURLcode code;
    HttpProblem::Kind kind;
} kProblems[] = {
    {CURLE_URL_MALFORMAT, HttpProblem::BadUrl},
    {CURLE_UNSUPPORTED_PROTOCOL, HttpProblem::UnknownProtocol},
    {CURLE_COULDNT_RESOLVE_HOST, HttpProblem::ServerNotFound},
    {CURLE_COULDNT_RESOLVE_PROXY, HttpProblem::ServerNotFound},
    {CURLE_COULDNT_CONNECT, HttpProblem::NoConnection},
    {CURLE_OPERATION_TIMEDOUT, HttpProblem::TimedOut},
    {CURLE_SSL_CONNECT_ERROR, HttpProblem::Insecure},
    {CURLE_PEER_FAILED_VERIFICATION, HttpProblem::Insecure},
    {CURLE_TOO_MANY_REDIRECTS, HttpProblem::TooManyRedirects},
    {CURLE_GOT_NOTHING, HttpProblem::NoData},
    {CURLE_PARTIAL_FILE, HttpProblem::BrokenOff},
    {CURLE_RECV_ERROR, HttpProblem::BrokenOff},
    {CURLE_HTTP_RETURNED_ERROR, HttpProblem::Refused},
};

}  // namespace

Result<HttpAnswer> SendHttp(const HttpRequest& request, HttpProblem* reason) {
    Exchange exchange{.request = request, .answer = {}, .bodySize = request.body.size()};
    if (!request.bodyFile.empty()) {
        std::error_code error;
        exchange.bodySize = std::filesystem::file_size(request.bodyFile, error);
        exchange.file.reset(std::fopen(request.bodyFile.c_str(), "rb"));
        if (error || !exchange.file) return Error{request.bodyFile + ": the file can't be read"};
    }

    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl_easy_init(), curl_easy_cleanup);
    CURL* curl = handle.get();
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, request.followRedirects ? 1L : 0L);
    curl_easy_setopt(curl, CURLOPT_MAXREDIRS, kMaxRedirects);
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, static_cast<long>(request.connectTime.count()));
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, static_cast<long>(request.silenceTime.count()));
    if (request.unpack) curl_easy_setopt(curl, CURLOPT_ACCEPT_ENCODING, "gzip, deflate");
    TrustCertificates(curl);
    if (request.anyCertificate) {
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, 0L);
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, 0L);
    }

    // Without these the library would add them by itself: old servers don't know the first, and the second is not for
    // it to tell.
    CurlLines headers(nullptr, curl_slist_free_all);
    AddLine(headers, "Expect:");
    bool typed = false;
    for (const auto& [name, value] : request.headers) {
        if (HasLineBreak(name + value)) return Error{name + ": no such header"};
        typed = typed || SameNoCase(name, "Content-Type");
        // An empty value needs the other mark, the colon takes a header away.
        AddLine(headers, value.empty() ? name + ";" : name + ": " + value);
    }
    if (!typed) AddLine(headers, "Content-Type:");
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());

    const bool hasBody = exchange.bodySize > 0 || request.method == "POST" || request.method == "PUT";
    if (hasBody) {
        curl_easy_setopt(curl, CURLOPT_POST, 1L);
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(exchange.bodySize));
        curl_easy_setopt(curl, CURLOPT_READFUNCTION, Exchange::OnRead);
        curl_easy_setopt(curl, CURLOPT_READDATA, &exchange);
        curl_easy_setopt(curl, CURLOPT_SEEKFUNCTION, Exchange::OnSeek);
        curl_easy_setopt(curl, CURLOPT_SEEKDATA, &exchange);
    } else if (request.method == "HEAD") {
        curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
    }
    if (request.method != (hasBody ? "POST" : "GET") && request.method != "HEAD") {
        curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    }
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, Exchange::OnHeader);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &exchange);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Exchange::OnBody);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &exchange);
    if (request.refuseErrors) curl_easy_setopt(curl, CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(curl, CURLOPT_RESOLVER_START_FUNCTION, Exchange::OnResolve);
    curl_easy_setopt(curl, CURLOPT_RESOLVER_START_DATA, &exchange);
    curl_easy_setopt(curl, CURLOPT_SOCKOPTFUNCTION, Exchange::OnSocket);
    curl_easy_setopt(curl, CURLOPT_SOCKOPTDATA, &exchange);
    curl_easy_setopt(curl, CURLOPT_PREREQFUNCTION, Exchange::OnConnected);
    curl_easy_setopt(curl, CURLOPT_PREREQDATA, &exchange);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, Exchange::OnProgress);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &exchange);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    char problem[CURL_ERROR_SIZE] = {};
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, problem);

    const CURLcode result = curl_easy_perform(curl);
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    if (reason) {
        const auto* known = std::ranges::find(kProblems, result, &std::remove_cvref_t<decltype(kProblems[0])>::code);
        *reason = {known == std::end(kProblems) ? HttpProblem::Other : known->kind, static_cast<int>(status)};
    }
    if (exchange.stopped) return Error{"The transfer was stopped."};
    if (exchange.tooLong) return Error{"The server's answer has no end."};
    if (result != CURLE_OK) return Error{problem[0] != '\0' ? problem : curl_easy_strerror(result)};
    exchange.answer.status = static_cast<int>(status);
    return std::move(exchange.answer);
}

std::string EncodeUrlPart(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        const bool plain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
                           std::string_view("-._~").find(c) != std::string_view::npos;
        encoded += plain ? std::string(1, c) : Format("%%%02X", static_cast<unsigned char>(c));
    }
    return encoded;
}
