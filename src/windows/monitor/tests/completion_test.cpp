/*
 * Checks what becomes of a job's files once it is done, and which mails are sent about jobs and
 * orders. The file tests let CompleteQueueJob work on real folders of a test queue and compare
 * what lies there afterwards. The mail test sends through a local server that leaves the mail as a
 * file, which is read and taken apart.
 */
#include <gmock/gmock.h>

#include "core/settings.h"
#include "kits/tests/servers.h"
#include "queues/tests/test_queue.h"
#include "windows/monitor/job_completion.h"
#include "windows/monitor/notice_mails.h"

namespace {

namespace fs = std::filesystem;
using JobCompletion = TestQueue;

// The set sorts the names, because a directory is listed in no fixed order. Folders are left out,
// so an empty one doesn't show in the result.
std::string FilesIn(const fs::path& folder) {
    std::set<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (!entry.is_directory()) names.insert(fs::relative(entry, folder).string());
    std::string all;
    for (const std::string& name : names) all += (all.empty() ? "" : " ") + name;
    return all;
}

TEST_F(JobCompletion, FilesNeverTakeOtherJobsWithThem) {
    queue.options.deleteJob = true;
    PutTicket(folder / "own/Job.pjt");
    Put(folder / "own/plan.tif", "");
    PutTicket(folder / "loose.pjt");
    PutTicket(folder / "two/a.pjt");
    PutTicket(folder / "two/b.pjt");
    Put(folder / "two/plan.tif", "");
    // The job in "own" is alone and takes its drawing along. "loose.pjt" lies in the queue's own
    // folder, where nothing else may go, and "two/a.pjt" leaves the drawing to its neighbour b.
    for (const char* job : {"own/Job.pjt", "loose.pjt", "two/a.pjt"})
        EXPECT_TRUE(CompleteQueueJob(folder / job, true, queue).filed) << job;
    EXPECT_EQ(FilesIn(folder), "Plots.dvq Plots.dvs Plots.taken two/b.pjt two/plan.tif");
    // As the last job of its folder, b takes the drawing and the folder with it.
    EXPECT_TRUE(CompleteQueueJob(folder / "two/b.pjt", true, queue).filed);
    EXPECT_FALSE(fs::exists(folder / "two"));
}

TEST_F(JobCompletion, MovedJobsOfOneNameStayApartAndFindTheirFiles) {
    queue.options.moveJob = true;
    queue.options.moveFolder = root / "done";
    // Both jobs lie in a folder called "plans", so the second one moved must become "plans_1".
    for (const char* name : {"plans", "more/plans"}) {
        CJobDef job = MakeJob({"_1/plan.tif"});
        Put(folder / name / "_1/plan.tif", name);
        ASSERT_TRUE(CJobTicketArchiveSave(folder / name / "Job.pjt").WriteJob(job));
        ASSERT_TRUE(WriteJobStatus(folder / name / "Job.pjt", kJobReceived));
        EXPECT_TRUE(CompleteQueueJob(folder / name / "Job.pjt", true, queue).filed);
    }
    EXPECT_EQ(FilesIn(root / "done"), "plans/Job.pjt plans/_1/plan.tif plans_1/Job.pjt plans_1/_1/plan.tif");
    CJobDef moved;
    ASSERT_TRUE(CJobTicketArchiveRead(root / "done/plans_1/Job.pjt", 0).ReadJob(moved));
    // The ticket named its drawing relative to itself; read at the new place, it must lead to the
    // moved file.
    EXPECT_EQ(ReadField(moved.files[0]->record->folder), root / "done/plans_1/_1");
    EXPECT_EQ(moved.settings->printedCount, 1);
}

TEST_F(JobCompletion, AKestrinJobTellsItsResultByItsName) {
    Put(folder / "a/a.job", "");
    EXPECT_FALSE(CompleteQueueJob(folder / "a/a.job", false, queue).filed);
    EXPECT_TRUE(fs::exists(folder / "a/a.job"));
    // Done with true, the job is renamed and the result carries the new path; with false above it
    // kept its name.
    EXPECT_EQ(CompleteQueueJob(folder / "a/a.job", true, queue).path, folder / "a/a.jobbak");
    Put(folder / "b.job", "");
    EXPECT_TRUE(MarkInterrupted(folder / "b.job"));
    EXPECT_TRUE(fs::exists(folder / "b.joberr"));
    // The first call renamed the file, so there is nothing left to mark.
    EXPECT_FALSE(MarkInterrupted(folder / "b.job"));
}

TEST_F(JobCompletion, MailsTellOfArrivalsAndResults) {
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
        // Waits at most 2000 times 5 ms, ten seconds, for the blank line that ends the headers.
        for (int i = 0; i < 2000 && mail.find("\r\n\r\n") == std::string::npos; ++i) {
            usleep(5000);
            mail = Read(file);
        }
        fs::remove(file);
        // "Subject: " has nine characters. The body still starts with the blank line, which Qt's
        // base64 decoding skips.
        const size_t subject = mail.find("Subject: ") + 9, body = mail.find("\r\n\r\n");
        return mail.substr(0, mail.find('\n')) + "|" + mail.substr(subject, mail.find("\r\n", subject) - subject) +
               "|" + QByteArray::fromBase64(QByteArray::fromStdString(mail.substr(body))).toStdString();
    };
    mails.JobArrived(queue, "/q/<b>Plan.pjt");
    // The subject carries the job name as it is, the HTML body has it escaped.
    EXPECT_THAT(next(),
                testing::AllOf(testing::StartsWith(
                                   "shop@dravik.example ann@dravik.example|Dravik-New Job:<b>Plan received on Plots|"),
                               testing::HasSubstr("New Job:<B>&lt;b&gt;Plan</b> received on <B>Plots</b> Queue.")));
    // An address without a name gets no mail; if it did, next() would not find Bob's. The order
    // without an address below is tested the same way.
    mails.JobWritten(queue, "/q/Plan.pjt", "@nobody.example", true);
    mails.JobWritten(queue, "/q/Plan.pjt", "bob@dravik.example", true);
    EXPECT_EQ(next(),
              "shop@dravik.example bob@dravik.example|RIP Successfull for Job: Plan|RIP Successfull<br>/out/Plan");
    mails.OrderReceived("17", "");
    mails.OrderReceived("17", "eve@dravik.example");
    EXPECT_THAT(next(),
                testing::StartsWith("shop@dravik.example eve@dravik.example|Work Order 17 received|<b>Your Order"));
    CSettingsManager().SetNotifyEmailServer("");
}

}  // namespace
