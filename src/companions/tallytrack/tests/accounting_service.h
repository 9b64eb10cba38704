/*
 * Plays the accounting service for the tests. A thread of its own takes one connection after
 * another on a local port, keeps the request and answers with what a replaceable function makes of
 * the activity ids in it. Tests set that function and read the requests from their own thread, so
 * a mutex guards both.
 */
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/tcp.h"
#include "platform/text.h"

/// An accounting service on this machine.
class AccountingService {
public:
    using Ids = std::vector<std::string>;

    AccountingService() : m_thread([this](std::stop_token stop) { Serve(stop); }) {}
    std::string Port() const { return std::to_string(m_listener.Port()); }

    /// Stores everything that it is sent.
    static std::string StoreAll(const Ids& ids) {
        std::string text = "<answer status=\"Success\">";
        for (const std::string& id : ids) text += "<activity id=\"" + id + "\" status=\"1\"/>";
        return text + "</answer>";
    }
    void Answer(std::function<std::string(const Ids&)> answer) {
        const std::lock_guard lock(m_mutex);
        m_answer = std::move(answer);
    }
    std::vector<std::string> Requests() const {
        const std::lock_guard lock(m_mutex);
        return m_requests;
    }

    // A plain text search, so it also works on the archive file and on damaged XML. The ids come
    // in the order of the text, and duplicates are kept.
    static Ids IdsOf(const std::string& xml) {
        constexpr std::string_view kMark = "<activity id=\"";
        Ids ids;
        for (size_t at = 0; (at = xml.find(kMark, at)) != std::string::npos;) {
            at += kMark.size();
            ids.push_back(xml.substr(at, xml.find('"', at) - at));
        }
        return ids;
    }

private:
    void Serve(std::stop_token stop) {
        while (auto client = m_listener.Accept(stop)) {
            client->SetStopTest([stop] { return stop.stop_requested(); });
            std::string request;
            char buffer[4096];
            // npos means that the length isn't known yet: a request can arrive in pieces, and the
            // header must be complete first. With the blank line found at 100 and a Content-Length
            // of 50, the whole is 100 + 4 + 50 = 154 bytes.
            size_t size = std::string::npos;
            while (size == std::string::npos || request.size() < size) {
                const int64_t got = client->Receive(buffer);
                if (got <= 0) break;
                request.append(buffer, static_cast<size_t>(got));
                const size_t body = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
                if (body != std::string::npos)
                    size = body + 4 + static_cast<size_t>(ToInt(request.substr(length + 16)));
            }
            // The function is copied and then called without the lock, so a slow answer doesn't
            // block the tests. The request is stored before the answer goes out: a client that has
            // its answer finds its request counted.
            std::function<std::string(const Ids&)> answer;
            {
                const std::lock_guard lock(m_mutex);
                m_requests.push_back(request);
                answer = m_answer;
            }
            const std::string text = answer(IdsOf(request));
            client->Send("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(text.size()) +
                         "\r\n\r\n" + text);
            client->Finish();
        }
    }

    TcpListener m_listener = std::move(TcpListener::Listen(0, true).Value());
    mutable std::mutex m_mutex;
    std::function<std::string(const Ids&)> m_answer = StoreAll;
    std::vector<std::string> m_requests;
    // Must stay the last member: the thread uses the others, so it has to start after them and be
    // stopped and joined before they go.
    std::jthread m_thread;
};
