#include "kits/http.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "kits/tests/servers.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class Http : public testing::Test {
protected:
    std::string Served(const std::string& name) const { return JoinPath({m_served.path().toStdString(), name}); }
    std::string Url(const std::string& path) const { return "http://" + m_server.Address() + path; }
    std::string Received(const std::string& name) const { return ReadWholeFile(Served(name)).Value(); }
    QTemporaryDir m_served;
    TestServer m_server{"http", m_served.path().toStdString()};
};

TEST_F(Http, SendsAFileWithItsLength) {
    const std::string bytes(5000000, 'x');
    ASSERT_TRUE(SaveWholeFile(Served("own"), bytes));
    uint64_t last = 0, total = 0;
    HttpRequest request{.method = "POST",
                        .url = Url("/in?filename=" + EncodeUrlPart("A [1]&b.zip")),
                        .headers = {{"User-Agent", "me"}}};
    request.bodyFile = Served("own");
    request.onSend = [&](uint64_t sent, uint64_t all) {
        EXPECT_GE(sent, last);
        last = sent;
        total = all;
        return true;
    };
    const auto answer = SendHttp(request);
    ASSERT_TRUE(answer) << answer.Failure().text;
    EXPECT_EQ(answer.Value().status, 200);
    EXPECT_EQ(answer.Value().body, "taken");
    EXPECT_THAT(answer.Value().headers, HasSubstr("X-Name: value\r\n"));
    EXPECT_THAT(answer.Value().headers, testing::StartsWith("Server: "));
    EXPECT_TRUE(Received("A [1]&b.zip") == bytes);
    EXPECT_EQ(last, bytes.size());
    EXPECT_EQ(total, bytes.size());
    EXPECT_THAT(Received("head"), HasSubstr("Content-Length: 5000000\n"));
    EXPECT_THAT(Received("head"), HasSubstr("User-Agent: me\n"));
    EXPECT_THAT(Received("head"), Not(HasSubstr("Expect")));
    EXPECT_THAT(Received("head"), Not(HasSubstr("Content-Type")));
}

TEST_F(Http, AnswersAsTheServerDoes) {
    struct Case {
        const char *method, *path, *body;
        int status;
        const char* answer;
    };
    for (const Case& c : {Case{"GET", "/a", "", 200, "taken"},
                          {"POST", "/500", "text", 500, "taken"},
                          {"PUT", "/b", "text", 200, "taken"},
                          {"HEAD", "/c", "", 200, ""},
                          {"DELETE", "/404", "", 404, "taken"},
                          {"POST", "/307", "moved", 200, "taken"},
                          {"GET", "/packed", "", 200, "taken"}}) {
        SCOPED_TRACE(std::string(c.method) + c.path);
        const auto answer = SendHttp({.method = c.method, .url = Url(c.path), .body = c.body, .unpack = true});
        ASSERT_TRUE(answer) << answer.Failure().text;
        EXPECT_EQ(answer.Value().status, c.status);
        EXPECT_EQ(answer.Value().body, c.answer);
        EXPECT_EQ(Received("body"), c.body);
        EXPECT_THAT(Received("head"), testing::StartsWith(std::string(c.method) + " "));
    }
}

TEST_F(Http, FailsWithoutAnAnswer) {
    EXPECT_FALSE(SendHttp({.url = Url("/slow"), .silenceTime = std::chrono::seconds(1)}));
    EXPECT_FALSE(SendHttp({.url = "file:///etc/hostname"}));
    EXPECT_FALSE(SendHttp({.url = Url("/"), .headers = {{"A", "b\r\nC: d"}}}));
    for (const char* endless : {"/endless/200", "/endless/302"})
        EXPECT_THAT(SendHttp({.url = Url(endless)}).Failure().text, HasSubstr("has no end"));
    HttpRequest stopped{.url = Url("/slow")};
    stopped.onReceive = [](uint64_t, uint64_t) { return false; };
    EXPECT_FALSE(SendHttp(stopped));
    m_server.Stop();
    EXPECT_FALSE(SendHttp({.url = Url("/")}));
}

TEST_F(Http, TellsStepsAndReasons) {
    std::vector<HttpStep> steps;
    HttpRequest request{.method = "POST", .url = Url("/307"), .body = "x"};
    request.onStep = [&](HttpStep step) { steps.push_back(step); };
    ASSERT_TRUE(SendHttp(request));
    EXPECT_THAT(steps, testing::IsSupersetOf({HttpStep::Connecting, HttpStep::Sending, HttpStep::Redirecting}));

    HttpProblem problem;
    const auto reason = [&](const HttpRequest& bad) {
        EXPECT_FALSE(SendHttp(bad, &problem));
        return problem.kind;
    };
    EXPECT_EQ(reason({.url = Url("/404"), .refuseErrors = true}), HttpProblem::Refused);
    EXPECT_EQ(problem.status, 404);
    EXPECT_EQ(reason({.url = Url("/slow"), .silenceTime = std::chrono::seconds(1)}), HttpProblem::TimedOut);
    EXPECT_EQ(reason({.url = "file:///etc/hostname"}), HttpProblem::UnknownProtocol);
    m_server.Stop();
    EXPECT_EQ(reason({.url = Url("/")}), HttpProblem::NoConnection);
}

}  // namespace
