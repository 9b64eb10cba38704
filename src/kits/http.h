#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/result.h"

enum class HttpStep { FindingServer, Connecting, Sending, Redirecting };

/// One exchange with a web server, over http or https.
struct HttpRequest {
    std::string method = "GET";
    std::string url = {};
    std::vector<std::pair<std::string, std::string>> headers = {};
    std::string body = {};
    std::string bodyFile = {};  // when given, this file is the body, read while it is sent
    /// The bytes sent so far and in all, several times a second; false stops.
    std::function<bool(uint64_t sent, uint64_t total)> onSend = {};
    /// Takes the answer's body piece by piece, in place of HttpAnswer::body; false stops.
    std::function<bool(std::string_view piece)> onBody = {};
    /// The bytes received and announced (0: unknown), also while nothing moves; false stops.
    std::function<bool(uint64_t received, uint64_t total)> onReceive = {};
    std::function<void(HttpStep step)> onStep = {};
    std::chrono::seconds connectTime{30};
    std::chrono::seconds silenceTime{120};  // gives up when nothing moved for so long
    bool anyCertificate = false;            // also those that nobody vouches for
    bool unpack = false;                    // asks for a compressed body and unpacks it
    bool followRedirects = true;            // to http and https only
    bool refuseErrors = false;              // an answer of 400 and above is a failure; its page is not fetched
};

/// Why there was no answer, for callers that act on it.
struct HttpProblem {
    enum Kind {
        Other,
        BadUrl,
        UnknownProtocol,
        ServerNotFound,
        NoConnection,
        TimedOut,
        Insecure,
        TooManyRedirects,
        NoData,
        BrokenOff,
        Refused  // by the status
    };
    Kind kind = Other;
    int status = 0;
};

struct HttpAnswer {
    int status = 0;
    std::string headers;  // as received, each line with its end, without the status line
    std::string body;     // longer ones than a text are for HttpRequest::onBody
};

/// Waits for the answer, whatever its status; fails when there was none or it broke off.
Result<HttpAnswer> SendHttp(const HttpRequest& request, HttpProblem* problem = nullptr);

/// For a part of a URL: every byte but letters, digits, "-", ".", "_" and "~" as "%XX".
std::string EncodeUrlPart(std::string_view text);
