/*
 * Lets file operations fail one after another while jobs are saved, printed, joined, logged or
 * queued, and checks what is left on disk. Most tests give RefuseEach a folder, a function that
 * sets up the old state and one that does the work. The log and the queue count for themselves:
 * they refuse the operation with number n, raise n each round, and stop once nothing was refused,
 * as the work then ran through undisturbed.
 */
#include <algorithm>

#include "dispatch/dispatch_log.h"
#include "dispatch/print_to_file.h"
#include "dispatch/tests/job_fixture.h"
#include "jobs/job_ticket.h"
#include "kits/page_joining.h"
#include "platform/paths.h"
#include "queues/queue_dispatcher.h"
#include "queues/queue_library.h"
#include "testing/refused_work.h"

namespace {

class RefusedWork : public JobFiles {};

}  // namespace

TEST_F(RefusedWork, ASavedJob) {
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.settings = std::make_unique<_tagJobSettings>();
    for (int i = 0; i < 200; ++i) job.files.push_back(CreateJobFileDef("1.0"));
    // Old and new state go to the same path and differ in the name of the job, so the bytes left
    // behind tell which of them is there.
    const auto save = [&](const char* name) -> Status {
        WriteField(job.settings->jobName, name);
        CJobTicketArchiveSave ticket(Path("jobs/a.pjt"));
        if (ticket.WriteJob(job)) return {};
        return Error{ticket.LastError()};
    };
    RefuseEach(
        Folder("jobs"), [&] { ASSERT_TRUE(save("old")); }, [&] { return save("new"); });
}

TEST_F(RefusedWork, APrintToFile) {
    const std::vector<std::string> files{SavePlot("plan.plt"), SavePlot("roof.plt")};
    std::unique_ptr<CDispatchInfo> item;
    for (const auto& [type, combine] :
         {std::pair(kFileTiff, false), {kFileTiff, true}, {kFilePdf, true}, {kFileDwf, true}}) {
        SCOPED_TRACE(Format("type %d, combined: %d", type, combine));
        RefuseEach(
            Folder("out"),
            [&] {
                DeleteFolderContents(Path("out"), true);
                // The names that the formats would use are taken by old files, and so is the mark.
                // A run that fails halfway could therefore leave a mix of old and new.
                for (const char* name : {"plan.tif", "Harbour.tif", "Harbour.pdf", "Harbour.dwf", "Harbour.done"})
                    Save(std::string("out/") + name, "old");
                item = JobOf(kDispatchToFile, nullptr, files);
                // The old files would otherwise raise a question to the operator.
                item->unattended = true;
                item->target.outputFolder = Path("out");
                item->target.fileType = type;
                item->target.multipage = combine;
                item->target.resolution = 50;
                item->target.jobTicketWithOutput = true;
                WriteField(item->settings.colorSet, "same.clrset");  // else a random name
            },
            [&] {
                const UnattendedWork quiet;
                return PrintToFile(*item);
            },
            [](const Contents& before, const Contents& now) {
                // After a failure the folder is either as it was or has no mark. A mark beside
                // changed files would tell a waiting program that the job is complete.
                EXPECT_TRUE(now == before || !now.contains("Harbour.done")) << "it says that all files are there";
            });
    }
}

TEST_F(RefusedWork, JoinedPages) {
    const std::vector<TitledFile> parts{{SavePdf("a.pdf", 1), "a"}};
    RefuseEach(
        Folder("out"), [&] { DeleteFolderContents(Path("out"), true); },
        [&] { return JoinPdfFiles(parts, "Set", Path("out/set.pdf")); });
}

TEST_F(RefusedWork, TheBillingLog) {
    std::string logs;
    GetLogsFolder(logs);
    const auto item = JobOf(kDispatchToFile, nullptr, {SavePlot("plan.plt")});
    item->options |= kDispatchEnableJobLogging;
    WriteField(item->settings.submitDate, "01/02/26 03:00 PM");
    // The date of the print differs from run to run, the number of rows doesn't.
    const auto rows = [&] {
        int count = 0;
        for (const auto& [name, bytes] : ContentsOf(logs)) {
            EXPECT_TRUE(bytes.empty() || bytes.ends_with("\r\n"));
            count += static_cast<int>(std::ranges::count(bytes, '\n'));
        }
        return count;
    };
    // The first row is written undisturbed, so that the log already exists and each later success
    // adds exactly one row.
    ASSERT_TRUE(WriteDispatchLog(*item, true));
    for (int n = 1;; ++n) {
        const int before = rows();
        Status done;
        std::string what;
        {
            // The refusal ends with this block, before rows() reads the same folder. What it
            // refused has to be asked while it still exists.
            const Refusal refusal(logs, n, false);
            done = WriteDispatchLog(*item, true);
            what = refusal.What();
        }
        EXPECT_EQ(rows(), before + (done ? 1 : 0)) << what;
        if (what.empty()) {
            // The loop ends at the first n without a refusal. An n above 2 means that at least two
            // operations were refused before.
            EXPECT_GT(n, 2) << "its open and its write";
            break;
        }
        EXPECT_FALSE(done) << what;
    }
}

TEST_F(RefusedWork, AJobForAQueue) {
    const std::string plan = SavePlot("plan.plt"), pens = Save("pens.ppn", "thin");
    const _tagJobArchiveHeader header;
    const _tagJobAppInfo appInfo;
    const _tagAddressInfo address;
    for (const bool lasting : {false, true}) {
        for (int n = 1;; ++n) {
            // Ends the test if the refusals never stop.
            ASSERT_LT(n, 1000);
            // Each round has its own queue, such as "queues3_0", so nothing left by an earlier
            // failure is counted. The queue is also made before the refusal starts.
            const std::string root = Folder(Format("queues%d_%d", n, lasting));
            CQueueInfo queue;
            queue.SetQueuePath(root);
            queue.SetQueueName("Plots");
            ASSERT_TRUE(CreateQueue(queue)) << GetLastQueueError();
            const std::string queueFile = QueueFile(queue);
            const auto item = JobOf(kDispatchToFile, nullptr, {plan});
            // The pen set is a file of its own and has to travel with the plot, which makes two
            // copies for a job.
            WriteField(item->files[0]->record->penSet, pens);
            bool sent = false;
            std::string what, message;
            {
                const Refusal refusal(QDir::tempPath().toStdString(), n, lasting);
                CQueueDispatcher dispatcher(
                    {queueFile, item->files, header, appInfo, address, item->settings, true, false});
                sent = dispatcher.Dispatch();
                message = dispatcher.GetMessage();
                what = refusal.What();
            }
            SCOPED_TRACE(Format("%d%s: ", n, lasting ? " and all after it" : "") + what);
            std::string tickets;
            int copies = 0;
            for (const auto& [name, bytes] : ContentsOf(root)) {
                if (name.ends_with(".pjt")) tickets += name;
                // A copy counts when its name ends in that of the source and its bytes are the
                // same, whatever was put before the name.
                for (const std::string& source : {plan, pens})
                    copies +=
                        name.ends_with(GetFilePart(source, FilePart::Name)) && bytes == ReadWholeFile(source).Value();
            }
            // A job is either in the queue with its ticket and both copies, or not there at all
            // and with a message. A ticket without its files would be taken for a job to print.
            EXPECT_EQ(!tickets.empty(), sent) << tickets << ": " << message;
            EXPECT_EQ(copies, sent ? 2 : 0) << message;
            EXPECT_EQ(message.empty(), sent) << message;
            // Something was refused, so the next operation gets its turn. Without a refusal the
            // job has to arrive, and that ends the loop.
            if (!what.empty()) continue;
            EXPECT_TRUE(sent) << message;
            break;
        }
    }
}
