/*
 * Sends notices about jobs and work orders to a small mail server and compares sender, recipient,
 * subject and decoded body. The server leaves each mail in a file, which is read and removed
 * before the next one is expected. The last part counts the notices left by two arrivals.
 */
#include <gmock/gmock.h>

#include "core/settings.h"
#include "kits/tests/servers.h"
#include "platform/notice.h"
#include "queues/tests/test_queue.h"
#include "windows/monitor/notice_mails.h"

namespace {

namespace fs = std::filesystem;
using MonitorMails = TestQueue;

TEST_F(MonitorMails, MailsTellOfArrivalsAndResults) {
    const fs::path box = root / "box", file = box / "mail";
    fs::create_directories(box);
    const TestServer server("mail", box);
    CSettingsManager().SetNotifyEmailServer(server.Address());
    CSettingsManager().SetDefaultEmailAddress("shop@dravik.example");
    queue.descriptor.sendEmail = true;
    queue.descriptor.emailAddress = "ann@dravik.example";
    queue.options.outputFolder = "/out";
    NoticeMails mails;
    // "to|subject|body" of the one mail that comes.
    const auto next = [&] {
        std::string mail;
        // Waits 2000 times 5 ms, so about 10 seconds at most, for the empty line that ends the
        // headers.
        for (int i = 0; i < 2000 && mail.find("\r\n\r\n") == std::string::npos; ++i) {
            usleep(5000);
            mail = Read(file);
        }
        fs::remove(file);
        // 9 is the length of "Subject: ", so the text begins right behind it.
        const size_t subject = mail.find("Subject: ") + 9, body = mail.find("\r\n\r\n");
        // The body still starts with its line breaks, which fromBase64 skips.
        return mail.substr(0, mail.find('\n')) + "|" + mail.substr(subject, mail.find("\r\n", subject) - subject) +
               "|" + QByteArray::fromBase64(QByteArray::fromStdString(mail.substr(body))).toStdString();
    };
    mails.JobArrived(queue, "/q/<b>Plan.pjt");
    EXPECT_THAT(next(),
                testing::AllOf(testing::StartsWith(
                                   "shop@dravik.example ann@dravik.example|Dravik-New Job:<b>Plan received on Plots|"),
                               testing::HasSubstr("New Job:<B>&lt;b&gt;Plan</b> received on <B>Plots</b> Queue.")));
    // This address has no name before the @, so no mail may come of it; next() would otherwise
    // return it instead of bob's.
    mails.JobWritten(queue, "/q/Plan.pjt", "@nobody.example", true);
    mails.JobWritten(queue, "/q/Plan.pjt", "bob@dravik.example", true);
    EXPECT_EQ(next(),
              "shop@dravik.example bob@dravik.example|RIP Successfull for Job: Plan|RIP Successfull<br>/out/Plan");
    mails.OrderReceived("17", "");
    mails.OrderReceived("17", "eve@dravik.example");
    EXPECT_THAT(next(),
                testing::StartsWith("shop@dravik.example eve@dravik.example|Work Order 17 received|<b>Your Order"));
    CSettingsManager().SetNotifyEmailServer("");
    Notices notices;
    const NoticesTo here(&notices);
    for (const char* job : {"/q/A.pjt", "/q/B.pjt"}) {
        mails.JobArrived(queue, job);
        // job[3] is the letter after "/q/", so one notice is expected for A and none for B: the
        // trouble is told once.
        EXPECT_EQ(notices.Take().size(), job[3] == 'A');
    }
}

}  // namespace
