/*
 * Tests the HTTP server of the meter service over real loopback connections: the counters it
 * answers itself, the requests it refuses, those it relays to a web server behind it, and the
 * simulator. Ask sends raw bytes and returns the raw answer, so that spelling and framing are
 * compared as a client sees them. Upstream plays the web server behind and writes its own port to
 * the settings, so it has to exist before a relayed request is sent.
 */
#include "companions/meterlink/http_server.h"

#include <gmock/gmock.h>

#include <netinet/in.h>
#include <sys/socket.h>

#include <mutex>
#include <thread>
#include <vector>

#include "companions/meterlink/http_relay.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"
#include "platform/files.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;
using testing::StartsWith;
using namespace std::string_literals;

namespace {

// Reads until the server closes the connection or fails. The sending side stays open meanwhile, so
// the server must see from the request itself, or from a pause, that nothing more will come.
std::string Ask(int port, std::string_view request) {
    TcpSocket socket;
    if (!socket.Connect("127.0.0.1", port) || !socket.Send(request)) return "no connection";
    std::string answer;
    char piece[4096];
    for (int64_t count = 0; (count = socket.Receive(piece)) > 0;) answer.append(piece, static_cast<size_t>(count));
    return answer;
}

// ASSERT_TRUE needs a function that returns nothing. A failure here ends this function, not the
// test that called it.
void SetUpSettings(const std::string& text) { ASSERT_TRUE(SaveWholeFile(MeterSettingsFile(), text)); }

/// The web server behind the service: keeps what it is asked until the given end, and gives one answer.
class Upstream {
public:
    // The end is the text with which a whole request closes. With "\r\n\r\nall" the handler goes
    // on reading past the headers until the body has come too.
    Upstream(std::string answer, std::string end) {
        EXPECT_EQ(m_server.Start(0, [=, this](TcpSocket& socket, const auto&) {
            char piece[4096];
            std::string request;
            // The count starts at 1 to let the loop begin; a client that closes early ends it with
            // 0 or less.
            for (int64_t count = 1; count > 0 && !request.ends_with(end);)
                if ((count = socket.Receive(piece)) > 0) request.append(piece, static_cast<size_t>(count));
            // Added, not assigned: a redirect that is followed brings a second request to the same
            // object. It is stored before the answer goes out, so it is there once Ask has
            // returned that answer.
            m_request += request;
            socket.Send(request.starts_with("GET /moved ") ? "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok" : answer);
            socket.Finish();
        }), 0);
        SetUpSettings("[HTTP]\nserver=127.0.0.1\nport=" + std::to_string(m_server.Port()) + "\n");
    }
    const std::string& Request() const { return m_request; }

private:
    std::string m_request;
    // Declared last, so it is destroyed first, while the text that its handler writes to still
    // exists.
    ConnectionServer m_server;
};

class MeterHttp : public testing::Test {
protected:
    MeterHttp() { EXPECT_TRUE(server.Start(0)); }
    ServiceLog log{MeterLogFile()};
    // The counters come from a fixed text instead of the databases. The log is declared first
    // because the server is given it.
    MeterHttpServer server{log, {false, [] { return "<meterusage></meterusage>"s; }}};
};

}  // namespace

TEST_F(MeterHttp, CountersAreAnsweredByteForByte) {
    // The path counts without regard to case, doubled or closing slashes and a query. A word that
    // merely contains GET is enough, and so is a bare line feed.
    for (const char* request :
         {"GET /GetCounters HTTP/1.1\r\nHost: x\r\n\r\n", "get  /getcounters/?x=1\r\n", "XGETX //GetCounters\n"}) {
        SCOPED_TRACE(request);
        // The length of 29 is made of 25 bytes of document and the two line breaks around it. The
        // blank after the number and the spelling of the header names belong to the expected
        // bytes.
        EXPECT_THAT(
            Ask(server.Port(), request),
            MatchesRegex(
                "HTTP/1.1 200 OK\r\nServer: Microsoft-IIS/5.0\r\nMIME-verion: 1.0\r\nContent-type: text/xml\r\n"
                "Last-modified:[0-9]+/[0-9]+/[0-9]{4} [0-9]+:[0-9]{2}:[0-9]{2} [AP]M\r\nCache-control: private\r\n"
                "Content-Length:29 \r\n\r\n\r\n<meterusage></meterusage>\r\n"));
    }
}

TEST_F(MeterHttp, RequestsThatNobodyKnowsEndTheConnection) {
    struct Case {
        std::string request, answer;
    };
    // Some cases lie at a limit: a first word of 31 characters, 10240 bytes without a line end, a
    // body of one byte more than 1 GiB, and a header line longer than 256 KiB. In the chunked one,
    // "no length" stands where a hexadecimal size belongs.
    for (const Case& c : {Case{"OPTIONS / HTTP/1.1\r\n\r\n", "Command Not Reconized\r\n"},
                          {"\r\n", "Command Not Reconized\r\n"},
                          {"GET" + std::string(28, 'X') + " /GetCounters\r\n", "Command Not Reconized\r\n"},
                          {"HEAD /GetCounters HTTP/1.1\r\n\r\n", ""},
                          {"POST /GetCounters HTTP/1.1\r\n\r\n", ""},
                          {"GET\r\n", ""},
                          {"GET ?? HTTP/1.1\r\n", ""},
                          {"GET /" + std::string(10235, 'a'), ""},
                          {"POST /a HTTP/1.1\r\nContent-Length: -1\r\n\r\n", ""},
                          {"POST /a HTTP/1.1\r\nContent-Length: 1073741825\r\n\r\n", ""},
                          {"POST /a HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\nno length\r\n", ""},
                          {"GET /a HTTP/1.1\r\nA: " + std::string((1 << 18) + 1, 'a'), ""}}) {
        // Cut to 60 characters, because the longest request would put over 262000 into the message
        // of a failure.
        SCOPED_TRACE(c.request.substr(0, 60));
        EXPECT_EQ(Ask(server.Port(), c.request), c.answer);
    }
    // None of the refused requests may keep the server from answering the next one.
    EXPECT_THAT(Ask(server.Port(), "GET /GetCounters\r\n"), HasSubstr("<meterusage>"));
}

TEST_F(MeterHttp, FiftyAtOnce) {
    std::vector<std::jthread> clients;
    std::atomic<int> answered = 0;
    for (int i = 0; i < 50; ++i)
        clients.emplace_back(
            [&] { answered += Ask(server.Port(), "GET /GetCounters\r\n").ends_with("</meterusage>\r\n"); });
    // Destroying a jthread joins it, so all 50 answers are counted before the comparison.
    clients.clear();
    EXPECT_EQ(answered, 50);
}

TEST_F(MeterHttp, OtherPathsAreRelayed) {
    // The length is given because the bytes contain zeros, at which a plain literal would end. The
    // 33 bytes are sent below in chunks of 16 and 17, written 10 and 11 in hexadecimal.
    const std::string packed(
        "\x1f\x8b\x08\x00\x00\x00\x00\x00\x02\x03\xb3\x29\x2e\x49\x2c\x29\x2d\xb6\xcb\xcf\xb6\xd1\x87\x32\x01\x16\x10\xbb\x2c\x13\x00\x00\x00",
        33);
    const Upstream upstream(
        "HTTP/1.1 404 Not Found\r\nX-Kept: 1\r\nSet-Cookie: a\r\nSet-Cookie: b\r\nContent-Encoding: gzip\r\n"
        "Transfer-Encoding: chunked\r\n\r\n10\r\n" +
            packed.substr(0, 16) + "\r\n11\r\n" + packed.substr(16) + "\r\n0\r\n\r\n",
        "c\0d"s);
    // The client gets the body unpacked and in one piece, with its length of 19 in place of the
    // chunks. Both cookies stay, the status keeps its number, and its text becomes OK. In the
    // request, the chunks of 2 and 3 bytes make a body of 5; the ";x" after a size is passed over.
    EXPECT_EQ(
        Ask(server.Port(),
            "POST /Service/Status/?x=1 HTTP/1.1\r\nhost: client:8090\r\nX-A: 1\r\nx-a:2\r\nno colon\r\n"
            "Accept-Encoding: br\r\nTransfer-Encoding: chunked\r\n\r\n2;x\r\nab\r\n3\r\nc\0d\r\n0\r\n\r\n"s),
        "HTTP/1.1 404 OK\r\nX-Kept: 1\r\nSet-Cookie: a\r\nSet-Cookie: b\r\nConnection: close\r\nContent-Length: 19\r\n\r\n<status>ok</status>");
    // The query and the closing slash are gone from the path, and Host names the server behind. Of
    // two headers that differ only in case, the later one counts.
    EXPECT_THAT(upstream.Request(),
                AllOf(StartsWith("POST /Service/Status HTTP/1.1\r\nHost: 127.0.0.1\r\n"), HasSubstr("\r\nx-a: 2\r\n"),
                      HasSubstr("Content-Length: 5\r\n"), EndsWith("\r\n\r\nabc\0d"s)));
    // HasSubstr heeds case, so "X-A" finds the dropped first header and not the "x-a" that was
    // kept.
    for (const char* line : {"client", "X-A", "no colon", "br\r\n", "chunked", "Expect"})
        EXPECT_THAT(upstream.Request(), Not(HasSubstr(line)));
}

TEST_F(MeterHttp, RedirectsStayOnTheServer) {
    // Each call makes a new Upstream, which also points the settings to its port.
    const auto ask = [this](const std::string& location) {
        const Upstream upstream("HTTP/1.1 302 Found\r\nLocation: " + location + "\r\nContent-Length: 0\r\n\r\n",
                                "\r\n\r\n");
        return Ask(server.Port(), "GET /a HTTP/1.1\r\nX-Key: 1\r\n\r\n");
    };
    // A path without a host is followed: "ok" is what Upstream gives for /moved.
    EXPECT_THAT(ask("/moved"), EndsWith("\r\n\r\nok"));
    int reached = 0;
    ConnectionServer inner;
    ASSERT_EQ(inner.Start(0, [&](TcpSocket&, const auto&) { ++reached; }), 0);
    // The same machine but another port counts as another server. The client gets the redirect
    // itself, and the relay must not connect there.
    const std::string address = "http://127.0.0.1:" + std::to_string(inner.Port()) + "/moved";
    EXPECT_THAT(ask(address), AllOf(StartsWith("HTTP/1.1 302 OK\r\n"), HasSubstr("Location: " + address)));
    inner.Stop();
    EXPECT_EQ(reached, 0);
}

TEST_F(MeterHttp, OneAddressLeavesTheOthersTheirShare) {
    std::vector<Descriptor> idle;
    for (int i = 0; i < 400; ++i) {
        const int handle = idle.emplace_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)).Get();
        sockaddr_in address{
            .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK + 1)}, .sin_zero = {}};
        ASSERT_EQ(bind(handle, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(static_cast<uint16_t>(server.Port()));
        ASSERT_EQ(connect(handle, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    }
    EXPECT_THAT(Ask(server.Port(), "GET /GetCounters\r\n"), HasSubstr("<meterusage>"));
}

TEST_F(MeterHttp, ABodyWithoutLengthEndsWithAPause) {
    // Without a Content-Length nothing tells where the body ends, and Ask keeps the connection
    // open, so the server has to take the silence after "all" for the end.
    const Upstream upstream("HTTP/1.0 204 Done\r\n\r\n", "\r\n\r\nall");
    EXPECT_EQ(Ask(server.Port(), "POST /a\r\nX: 1\r\n\r\nall"), "HTTP/1.1 204 OK\r\nConnection: close\r\n\r\n");
    EXPECT_THAT(upstream.Request(), EndsWith("\r\n\r\nall"));
}

TEST_F(MeterHttp, HeadersFromBehindMayEndInBareLineFeeds) {
    // The line feeds from behind reach the client as full line breaks.
    const Upstream upstream("HTTP/1.0 200 OK\nX: 1\nContent-Length: 2\n\nok", "\r\n\r\n");
    EXPECT_EQ(Ask(server.Port(), "GET /a\r\n\r\n"),
              "HTTP/1.1 200 OK\r\nX: 1\r\nConnection: close\r\nContent-Length: 2\r\n\r\nok");
}

TEST_F(MeterHttp, NoAnswerFromBehindIsABadGateway) {
    // Nothing is expected to listen on port 1, so the relay gets no answer.
    SetUpSettings("[HTTP]\nserver=127.0.0.1\nport=1\n");
    EXPECT_EQ(Ask(server.Port(), "GET /a HTTP/1.1\r\n\r\n"),
              "HTTP/1.1 502 OK\r\nConnection: close\r\nContent-Length: 0\r\n\r\n");
    EXPECT_THAT(ReadWholeFile(MeterLogFile()).Value(), HasSubstr("no answer to a: "));
}

TEST(Relay, TheSettingsMakeTheAddress) {
    struct Case {
        const char *settings, *url;
    };
    // Without a server it is localhost. Of the values tried, 1 turns on https and 2 does not, and
    // a port that isn't set stays out of the address.
    for (const Case& c : {Case{"", "http://localhost/a/b"},
                          {"server=web\nport=81\nssl=2", "http://web:81/a/b"},
                          {"server=web\nssl=1", "https://web/a/b"},
                          {"server=web\nport=444\nssl=1", "https://web:444/a/b"}}) {
        SetUpSettings("[HTTP]\n"s + c.settings);
        EXPECT_EQ(HttpRelay().BuildRelayUrl("a/b"), c.url);
    }
}

TEST(Simulator, AnswersFromItsTable) {
    const std::string file = JoinPath({SiteFolder(), "counts.bin"});
    ASSERT_TRUE(SaveWholeFile(file, "a\0b"s));
    // The entries are read by number up to the first that is missing: there is no verb-4, so
    // verb-5 is never known.
    SetUpSettings(
        "[HTTP]\nverb-1=GetCounters\nreply-1=<a/>\nverb-2=file\nreply-2=" + file +
        "\nout-2=1\ntype-2=application/octet-stream\nverb-3=gone\nreply-3=/no/such\nout-3=1\nverb-5=behind a gap\nreply-5=x\n");
    ServiceLog log(MeterLogFile());
    MeterHttpServer server(log, {true, {}});
    ASSERT_TRUE(server.Start(0));
    struct Case {
        const char *request, *part, *end;
    };
    // A request without an entry gets an empty document, not an error. POST gets the reply as
    // text, here the path of the file, even where out is 1; GET gets 404 if that file doesn't
    // exist.
    for (const Case& c : {Case{"GET /getcounters?x", "Content-type: text/xml\r\n", "Content-Length:4 \r\n\r\n<a/>"},
                          {"GET /other", "Content-type: text/xml\r\n", "Content-Length:0 \r\n\r\n"},
                          {"GET /behind%20a%20gap", "200 OK", "Content-Length:0 \r\n\r\n"},
                          {"POST /file", "Content-type: application/octet-stream\r\nLast", "/counts.bin"},
                          {"GET /gone", "HTTP/1.1 404 OK\r\n", "Content-Length: 0\r\n\r\n"}}) {
        SCOPED_TRACE(c.request);
        EXPECT_THAT(Ask(server.Port(), c.request + " HTTP/1.1\r\nHost: x\r\n\r\n"s),
                    AllOf(HasSubstr(c.part), EndsWith(c.end)));
    }
    // With out set to 1, GET sends what is in the file: three bytes, the zero among them, under
    // the last part of its path as the name.
    EXPECT_THAT(Ask(server.Port(), "GET /file HTTP/1.1\r\n\r\n"),
                AllOf(HasSubstr("Content-Disposition: attachment; filename=\"counts.bin\"\r\n"),
                      EndsWith("Content-Length:3\r\n\r\na\0b"s)));
}
