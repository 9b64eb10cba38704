#include "kits/mail.h"

#include <gmock/gmock.h>

#include <QByteArray>
#include <QTemporaryDir>

#include "kits/tests/servers.h"
#include "platform/files.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

class MailTest : public testing::Test {
protected:
    std::string Received() const {
        const auto mail = ReadWholeFile(folder + "/mail");
        return mail ? mail.Value() : std::string();
    }
    const QTemporaryDir own;
    const std::string folder = own.path().toStdString();
    Mail mail{.from = "Shop <shop@a.example>",
              .to = "bob@b.example; \"Jörg\" <j@b.example>",
              .subject = "Ready\r\nBcc: x@y.example",
              .body = "<p>Größe</p>\r\n.\r\n" + std::string(5000, 'x'),
              .html = true};
};

TEST_F(MailTest, ArrivesWholeInEveryManner) {
    struct Case {
        const char *server, *user, *notes;
    };
    for (const Case& c : {Case{"mail", "", "\n"}, {"mail", "shop", " login\n"}, {"mail-tls", "shop", " login tls\n"},
                          {"mail-late", "", "\n"}}) {
        SCOPED_TRACE(c.server);
        const TestServer server(c.server, folder);
        const TrustedServer trusted(folder);
        const MailResult result = SendMail({server.Address(), c.user, "secret"}, mail);
        ASSERT_EQ(result.code, 0) << result.text;
        const std::string received = Received();
        EXPECT_THAT(received, StartsWith(std::string("shop@a.example bob@b.example j@b.example") + c.notes));
        for (const char* line :
             {"\r\nFrom: \"Shop\" <shop@a.example>\r\n",
              "\r\nTo: bob@b.example,\r\n =?UTF-8?B?SsO2cmc=?= <j@b.example>\r\n",
              "\r\nSubject: Ready  Bcc: x@y.example\r\n", "\r\nContent-Type: text/html; charset=UTF-8\r\n"})
            EXPECT_THAT(received, HasSubstr(line));
        const std::string body = received.substr(received.find("\r\n\r\n"));
        EXPECT_EQ(QByteArray::fromBase64(QByteArray::fromStdString(body)).toStdString(), mail.body);
    }
}

TEST_F(MailTest, TheOthersGetItWhenOneIsRefused) {
    const TestServer server("mail", folder);
    mail.to = "gone@b.example; b ob@b.example, bob@b.example; Al <gone@c.example>; j@b.example";
    const MailResult result = SendMail({server.Address(), "", ""}, mail);
    EXPECT_EQ(result.code, 0) << result.text;
    EXPECT_EQ(
        result.refused,
        "gone@b.example: 550 no such user\ngone@c.example: 550 no such user\n\"b ob@b.example\" is no mail address.");
    EXPECT_THAT(Received(), StartsWith("shop@a.example bob@b.example j@b.example\n"));
}

TEST_F(MailTest, FailuresTellTheirReason) {
    const TestServer plain("mail", folder), encrypting("mail-tls", folder);
    Mail nameless = mail, faulty = mail, unknown = mail;
    nameless.to = " ;";
    faulty.to = "b ob@b.example";
    unknown.to = "gone@a.example, gone@b.example";
    struct Case {
        MailServer server;
        const Mail& mail;
        bool connected;
        const char* text;
    };
    for (const Case& c : {Case{{plain.Address(), "shop", "wrong"}, mail, true, "535"},
                          {{encrypting.Address(), "shop", "secret"}, mail, true, "certificate"},
                          {{"127.0.0.1:1", "", ""}, mail, false, "connect"},
                          {{"", "", ""}, mail, false, "no mail server"},
                          {{plain.Address(), "", ""}, nameless, false, "no recipient"},
                          {{plain.Address(), "", ""}, faulty, false, "no mail address"},
                          {{plain.Address(), "", ""}, unknown, true, "gone@a.example: 550 no such user\ngone@b.ex"}}) {
        SCOPED_TRACE(c.text);
        const MailResult result = SendMail(c.server, c.mail);
        EXPECT_NE(result.code, 0);
        EXPECT_EQ(result.connected, c.connected);
        EXPECT_THAT(result.text, HasSubstr(c.text));
    }
    EXPECT_NE(SendMail({plain.Address(), "", ""}, mail, [] { return false; }).code, 0);
    EXPECT_EQ(Received(), "");
}

}  // namespace
