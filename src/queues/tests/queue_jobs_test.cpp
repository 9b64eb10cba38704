/*
 * Follows files from their arrival in a queue folder to a row in the job list and on to their
 * filing. Arrive plays the folder watch: it hands a name to CQueueHandler and collects what that
 * posts, while Listed runs CQueueJobReader over the same folder. Other tests call the steps
 * directly, such as ReadQueuedJob, CheckMeant, JobFiling, TakePackage, Arrivals and the job
 * counter. Files of other customers are put in `root`, outside the queue, so that a test can tell
 * whether a job or package reaches beyond what is its own.
 */
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QCoreApplication>
#include <thread>

#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/kestrin_job_writer.h"
#include "platform/paths.h"
#include "queues/arrivals.h"
#include "queues/job_filing.h"
#include "queues/own_files.h"
#include "queues/package.h"
#include "queues/queue_handler.h"
#include "queues/queue_job_files.h"
#include "queues/queue_job_reader.h"
#include "queues/queued_job.h"
#include "queues/tests/plain_job_list.h"
#include "queues/tests/test_queue.h"
#include "testing/refusals.h"

namespace fs = std::filesystem;

namespace {

class QueueJobs : public TestQueue {
protected:
    /// What the handler posts for one arrival; "!" and the reason for a package that can't be unpacked.
    std::vector<std::string> Arrive(const std::string& name) {
        std::vector<std::string> posted;
        // A message holds either a JobTrouble or the path of a job as a string, so the trouble is
        // asked for first.
        MessageReceiver view([&](WindowMessage& message) -> intptr_t {
            if (const auto* trouble = message.Value<JobTrouble>()) posted.push_back("!" + trouble->reason);
            else posted.push_back(fs::path(*message.Value<std::string>()).lexically_relative(folder));
            return 0;
        });
        CQueueHandler handler(view.Handle());
        // Only tickets go through OnNewJObArraived; lists, work orders and packages all go through
        // OnFileArraived.
        if (name.ends_with(".pjt")) handler.OnNewJObArraived(folder, name);
        else handler.OnFileArraived(folder, name);
        // Posted messages are delivered while events are processed, so this has to happen before
        // the result is returned and `view` is gone.
        QCoreApplication::processEvents();
        return posted;
    }
    /// "name status" of every row.
    std::string Listed() {
        // A new list and reader for each call, so that the text shows what the folder holds now
        // and nothing remembered from an earlier call.
        PlainJobList list;
        CQueueJobReader reader(QueueFile(queue), list);
        const Status read = reader.Refresh();
        EXPECT_TRUE(read);
        std::string text;
        for (const QueueJobRow& row : list.rows)
            text += fs::path(row.path).lexically_relative(folder).string() + ' ' + row.cells[kQueueStatus] + '\n';
        return text;
    }
};

using Names = std::vector<std::string>;

}  // namespace

TEST_F(QueueJobs, WorkOrdersAreSentAsAWhole) {
    Put(folder / "order/order.dwo", "");
    Put(folder / "order/set.txt", "");
    Put(folder / "order/order.txt", "");
    EXPECT_EQ(Arrive("a.txt"), Names{"a.txt"});
    EXPECT_EQ(Arrive("J/J.pjt"), Names{"J/J.pjt"});
    EXPECT_EQ(Arrive("order/order.dwo"), Names{"order/order.dwo"});
    // These lie in the folder of a work order and are taken as its parts. Posted as jobs of their
    // own, they would be printed twice.
    EXPECT_EQ(Arrive("order/set.txt"), Names{});
    EXPECT_EQ(Arrive("order/order.txt"), Names{});
    // One beside other jobs has only what it names.
    Put(folder / "loose.dwo",
        "[DVWorkOrder]\r\nName=x\r\nNoOfSections=1\r\n[Section.0]\r\nPath=.\r\nJobFileName=set.pjt\r\n");
    EXPECT_EQ(Arrive("loose.dwo"), Names{"loose.dwo"});
    // loose.dwo lies in the queue folder itself. If it claimed its whole folder as order.dwo does,
    // these two would no longer be posted.
    EXPECT_EQ(Arrive("a.txt"), Names{"a.txt"});
    EXPECT_EQ(Arrive("J/J.pjt"), Names{"J/J.pjt"});
}

TEST_F(QueueJobs, PackagesBecomeJobFolders) {
    const std::string ticket = Read(PutTicket(root / "sample.pjt"));
    // Without a ticket in the package one is written, Job.pjt, with an entry for each of the three
    // files. A package within the package isn't unpacked.
    PutZip(folder / "drawings.zip", {{"a.tif", "1"}, {"sub/b.pdf", "2"}, {"more.zip", "PK\3\4"}});
    PutZip(folder / "ticket.zip", {{"job.pjt", ticket}, {"a.tif", "1"}});
    // The work order is what gets posted, not the ticket in the folder below it.
    PutZip(folder / "order.zip", {{"order.dwo", "x"}, {"set/set.pjs", ticket}});
    EXPECT_EQ(Arrive("drawings.zip"), Names{"drawings/Job.pjt"});
    EXPECT_EQ(Arrive("ticket.zip"), Names{"ticket/job.pjt"});
    EXPECT_EQ(Arrive("order.zip"), Names{"order/order.dwo"});
    CJobDef job;
    ASSERT_TRUE(ReadTicket(folder / "drawings/Job.pjt", job));
    EXPECT_EQ(ReadField(job.settings->jobName), "RemoteJob");
    ASSERT_EQ(job.files.size(), 3u);
    EXPECT_EQ(JoinPath({ReadField(job.files[1]->record->folder), ReadField(job.files[1]->record->name)}),
              folder / "drawings/sub/b.pdf");
    const _tagJobFileInfo& unread = *job.files[2]->record;
    EXPECT_EQ(std::pair(int{unread.enabled}, int{unread.fileType}), std::pair(0, int{kFileUnknown}))
        << "it is left out, and the job tells of it";
    // The packages without a ticket at hand are kept under a new name, ticket.zip is gone after
    // unpacking.
    EXPECT_TRUE(fs::exists(folder / "drawings.zip.bak"));
    EXPECT_FALSE(fs::exists(folder / "ticket.zip"));
    EXPECT_TRUE(fs::exists(folder / "order.zip.bak"));
    EXPECT_EQ(Arrive("order/order.dwo"), Names{"order/order.dwo"});

    // The list doesn't unpack what was unpacked. A second package of a name leaves the first one's files alone.
    EXPECT_EQ(Listed(), "drawings/Job.pjt Pending\nticket/job.pjt Pending\n");
    PutZip(folder / "ticket.zip", {{"job.pjt", ticket}, {"a.tif", "2"}});
    Arrive("ticket.zip");
    // The folder ticket exists already, so the second package is unpacked to ticket_1.
    EXPECT_EQ(Listed(), "drawings/Job.pjt Pending\nticket/job.pjt Pending\nticket_1/job.pjt Pending\n");
}

TEST_F(QueueJobs, APackageHandsOutOnlyWhatItHolds) {
    // A station's own ticket may name drawings anywhere, one from outside would print those of others.
    const fs::path secret = Put(root / "other customer/secret.plt", "secret");
    // Two drawings with full paths outside the queue. The first exists and the second doesn't, and
    // the packages below hold one or both of them.
    CJobDef job = MakeJob({secret, root / "elsewhere/_1/b.plt"});
    ASSERT_TRUE(CJobTicketArchiveSave(root / "sample.pjt").WriteJob(job));
    const std::string ticket = Read(root / "sample.pjt");
    PutZip(folder / "theirs.zip", {{"job.pjt", ticket}, {"_1/b.plt", "b"}});
    const Names refused = Arrive("theirs.zip");
    ASSERT_EQ(refused.size(), 1u);
    EXPECT_NE(refused[0].find("secret.plt, which it doesn't hold"), std::string::npos) << refused[0];
    // A refused package leaves no folder, so the watch and the list find no half of a job.
    EXPECT_FALSE(fs::exists(folder / "theirs"));

    PutZip(folder / "whole.zip", {{"job.pjt", ticket}, {"secret.plt", "own"}, {"_1/b.plt", "b"}});
    EXPECT_EQ(Arrive("whole.zip"), Names{"whole/job.pjt"});
    CJobDef read;
    ASSERT_TRUE(ReadTicket(folder / "whole/job.pjt", read));
    // The ticket's full path was replaced by the file of that name in the package; "secret" here
    // would mean that the other customer's drawing gets printed. For b.plt the end of the path,
    // _1/b.plt, was enough to find it.
    EXPECT_EQ(Read(GetFilePath(*read.files[0]->record)), "own");
    EXPECT_EQ(Read(GetFilePath(*read.files[1]->record)), "b");
}

TEST_F(QueueJobs, AJobFileThatCameAloneTakesNoDrawingOfAnotherJob) {
    const fs::path project = root / "tower";
    struct Case {
        const char *plan, *section;  // what lies in the queue: "same" as in the project, another, or "" for none
        std::string from;            // where both are taken; empty: neither is printed
    };
    // With nothing in the queue the project is meant, and with both files there and equal, the
    // queue folder. A differing A-101 alone belongs to some other job, so the project is meant
    // again. A differing A-101 beside an equal A-201 could mean either folder, so nothing is
    // printed.
    for (const Case& c : {Case{"", "", project}, {"same", "same", folder}, {"old", "", project}, {"old", "same", ""}}) {
        SCOPED_TRACE(testing::Message() << c.plan << "/" << c.section);
        for (const auto& [name, here] : {std::pair{"A-101.plt", c.plan}, {"A-201.plt", c.section}}) {
            Put(project / name, "same");
            // The folder is shared by the four cases, so what the last one put there has to go
            // first.
            fs::remove(folder / name);
            if (*here) Put(folder / name, here);
        }
        CJobDef job = MakeJob({"A-101.plt", "A-201.plt"});  // as a job window saves what lies beside its job
        // Bare names can mean files beside the ticket or files in the folder it was saved for, and
        // this field names the second.
        WriteField(job.appInfo->ticketFolder, project.string());
        ASSERT_TRUE(CJobTicketArchiveSave(folder / "tower.pjt").WriteJob(job));
        const auto read = ReadQueuedJob(folder / "tower.pjt");
        ASSERT_TRUE(read);
        const Status meant = CheckMeant(folder / "tower.pjt");
        ASSERT_EQ(bool(meant), !c.from.empty());
        if (!meant) {
            // The reason has to name both candidates, so that the operator can compare them.
            for (const fs::path& one : {project, folder})
                EXPECT_NE(meant.Failure().text.find(one / "A-101.plt"), std::string::npos) << meant.Failure().text;
            // As nobody knows whose A-101 lies in the queue, setting the ticket aside copies the
            // drawing and leaves the one in the queue.
            EXPECT_TRUE(JobFiling(folder).MoveTo(folder / "tower.pjt", folder / kReplacedFolder, "tower"));
            EXPECT_TRUE(fs::exists(folder / "A-101.plt")) << "of another job, perhaps";
            EXPECT_EQ(Read(folder / kReplacedFolder / "tower/A-101.plt"), "old");
            // The ticket is put back so that Remove can be tried on the same doubtful job. It has
            // to leave the drawing alone too.
            fs::rename(folder / kReplacedFolder / "tower/tower.pjt", folder / "tower.pjt");
            EXPECT_TRUE(JobFiling(folder).Remove(folder / "tower.pjt"));
            EXPECT_TRUE(fs::exists(folder / "A-101.plt"));
            continue;
        }
        for (const auto& file : read.Value().files) EXPECT_EQ(FolderOfFile(GetFilePath(*file->record)), c.from);
        const auto own = FindOwnFiles(folder / "tower.pjt");
        ASSERT_TRUE(own);
        // Drawings taken from the project folder aren't the job's own, since filing the job would
        // otherwise take them away from the project.
        EXPECT_EQ(own.Value().drawings.size(), c.from == folder ? 2u : 0u) << "these go with the job";
    }
}

TEST_F(QueueJobs, AListThatIsSetAsideTakesNoFolderOfAnotherJob) {
    Put(folder / "next/job.txt", "a.plt");
    Put(folder / "a.plt", "IN;");
    // The list names a folder as well as a drawing. The folder holds a job of its own, so only
    // a.plt may go along.
    const std::string list = Put(folder / "list.txt", "next\na.plt\n");
    EXPECT_TRUE(JobFiling(folder).MoveTo(list, folder / kReplacedFolder, "list"));
    EXPECT_TRUE(fs::exists(folder / "next/job.txt"));
    EXPECT_TRUE(fs::exists(folder / kReplacedFolder / "list/a.plt"));
}

/// As on a Windows share, where a program still has a file of the folder open.
TEST_F(QueueJobs, AJobIsSetAsideFromAFolderThatCantBeMoved) {
    const fs::path aside = folder / kReplacedFolder / "tower";
    // When the folder can't be renamed as a whole, its files are moved one by one. With a list
    // left in the folder that isn't done: MoveTo fails and the ticket stays where it was.
    for (const bool hasList : {true, false}) {
        SCOPED_TRACE(hasList);
        Put(folder / "tower/a.plt", "IN;");
        const std::string ticket = PutTicket(folder / "tower/tower.pjt", kJobPrinted, "a.plt");
        if (hasList) Put(folder / "tower/notes.txt", "a.plt");  // it would be printed as a job of its own
        else fs::remove(folder / "tower/notes.txt");
        const Refusal refusal(aside, 1, false);
        EXPECT_EQ(bool(JobFiling(folder).MoveTo(ticket, folder / kReplacedFolder, "tower")), !hasList);
        // Makes sure it was the rename of the whole folder that got refused, for otherwise neither
        // round would have tested the other way.
        EXPECT_EQ(refusal.What(), "rename " + aside.string());
        EXPECT_EQ(fs::exists(ticket), hasList);
        EXPECT_EQ(fs::exists(aside / "a.plt"), !hasList);
    }
}

TEST_F(QueueJobs, NothingInAPackageLeadsToOthersFiles) {
    const fs::path secret = Put(root / "other customer/secret.plt", "secret");
    Put(folder / "loose.plt", "of another job");
    // Writes a ticket to root/sample.pjt and gives back its bytes. The file is overwritten by each
    // call, so only the returned text may be kept.
    const auto ticket = [&](const std::string& drawing, const fs::path& overlay = {}) {
        CJobDef job = MakeJob({drawing});
        if (!overlay.empty()) job.files[0]->overlays = std::move(MakeJob({overlay}).files);
        EXPECT_TRUE(CJobTicketArchiveSave(root / "sample.pjt").WriteJob(job));
        return Read(root / "sample.pjt");
    };
    // A work order with one section, whose Path is the part that may lead out of the package.
    const auto order = [](const std::string& path) {
        return "[DVWorkOrder]\r\nName=x\r\nNoOfSections=1\r\n[Section.0]\r\nPath=" + path +
               "\r\nJobFileName=secret.plt\r\n";
    };
    CJobDef foreign = MakeJob({secret});
    ASSERT_TRUE(WriteKestrinJob(root / "sample.job", foreign, kKestrin425));
    const std::string sound = ticket("a.plt"), evil = ticket(secret), kestrin = Read(root / "sample.job");
    const struct {
        const char* name;
        std::vector<std::pair<std::string, std::string>> entries;
        // A part of the expected reason, or null if the package is to be accepted. a.plt and
        // ./a.plt are refused as two files of one name, since both would be unpacked to the same
        // path.
        const char* refused;  // or nothing
        std::vector<std::string> arrives = {};
    } cases[] = {
        {"beside an order", {{"job.pjt", evil}, {"sub/x.dwo", "x"}}, "secret.plt, which"},
        {"in an order", {{"x.dwo", "x"}, {"job.pjt", evil}}, "secret.plt, which"},
        {"beside a folder", {{"sub/job.pjt", sound}, {"sub/a.plt", "a"}, {"evil.txt", secret}}, "secret.plt, which"},
        {"a list", {{"job.pjt", sound}, {"a.plt", "a"}, {"evil.txt", "../loose.plt"}}, "loose.plt, which"},
        {"a Kestrin job", {{"job.pjt", sound}, {"a.plt", "a"}, {"evil.job", kestrin}}, "secret.plt, which"},
        {"a folder up", {{"job.pjt", ticket("../loose.plt")}, {"a.plt", "a"}}, "loose.plt, which"},
        {"an overlay", {{"job.pjt", ticket("a.plt", secret)}, {"a.plt", "a"}}, "secret.plt, which"},
        {"a folder in it", {{"a/b/job.pjt", ticket("../../loose.plt")}, {"a/b/a.plt", "a"}}, "loose.plt, which"},
        {"a set of such", {{"a/b/x.dwo", order("..\\..\\other customer")}, {"a/b/a.plt", "a"}}, "secret.plt, which"},
        {"two of a name", {{"job.pjt", sound}, {"a.plt", "1"}, {"./a.plt", "2"}}, "two files"},
        {"a set", {{"x.dwo", order("..\\..\\other customer")}}, "secret.plt, which"},
        {"a queue", {{"a queue.dvq", "[QueueFile]\r\nVersion=1\r\n"}, {"a.plt", "a"}}, "queue file"},
        {"two folders", {{"a/a.pjt", sound}, {"a/a.plt", "a"}, {"b/b.pjt", sound}}, "Pack that folder alone"},
        // What the watch finds beside the jobs isn't one.
        {"parts",
         {{"job.pjt", sound},
          {"a.plt", "a"},
          {"b.plt", "b"},
          {"set.txt", "b.plt"},
          {"in.zip", "?"},
          {"read me.txt", "//\r\n..\r\n"},
          {".package", "x"}},
         nullptr,
         {"parts/job.pjt"}},
        {"a whole folder",
         {{"Plans/", ""}, {"Plans/job.pjt", sound}, {"Plans/a.plt", "a"}, {"__MACOSX/._a.plt", "?"}},
         nullptr,
         {"a whole folder/job.pjt"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PutZip(folder / (std::string(c.name) + ".zip"), c.entries);
        const Names posted = Arrive(std::string(c.name) + ".zip");
        if (!c.refused) {
            EXPECT_EQ(posted, c.arrives);
            // Only the posted ticket may count as a job. Lists, packages and other files beside it
            // belong to that job, or the watch would print them as well.
            for (const auto& entry : fs::directory_iterator(folder / c.name)) {
                const std::string name = entry.path().lexically_relative(folder);
                EXPECT_EQ(BelongsToJob(entry.path()), name != c.arrives[0]) << name;
            }
            continue;
        }
        ASSERT_EQ(posted.size(), 1u);
        EXPECT_TRUE(posted[0].starts_with("!") && posted[0].find(c.refused) != std::string::npos) << posted[0];
        EXPECT_FALSE(fs::exists(folder / c.name));
    }
    // A package inside an unpacked one must not be opened by the list either.
    EXPECT_EQ(Listed().find("parts/in"), std::string::npos);
    // What a package brought is tied to its job, but a ticket that is put there afterwards is a
    // job of its own.
    PutTicket(folder / "parts/later.pjt");
    EXPECT_EQ(Arrive("parts/later.pjt"), Names{"parts/later.pjt"});
    SetPathMap({{"S:", root}});  // names nobody's jobs, though the queue lies on a share
    PutZip(folder / "share.zip", {{"job.pjt", ticket(folder / "loose.plt")}, {"a.plt", "a"}});
    const Names refused = Arrive("share.zip");
    // The map outlives the test, so it is emptied before an ASSERT can leave the function.
    SetPathMap({});
    ASSERT_EQ(refused.size(), 1u);
    EXPECT_NE(refused[0].find("loose.plt, which"), std::string::npos) << refused[0];
}

TEST_F(QueueJobs, APackageBringsItsOwnPens) {
    const std::string theirs = Put(root / "other customer/house.ppn", "theirs");
    CJobDef job = MakeJob({"a.plt"});
    // These spans point into `job` itself, so writing to `field` changes the next ticket that is
    // saved. One field is set per round and emptied at its end, to test each kind of setting
    // alone.
    const std::pair<const char*, std::span<char>> fields[] = {{"pens", job.files[0]->record->penSet},
                                                              {"fold", job.files[0]->record->foldPreset},
                                                              {"colours", job.settings->colorSet}};
    for (const auto& [name, field] : fields) {
        SCOPED_TRACE(name);
        const std::string package = std::string(name) + ".zip", own = std::string("own ") + package;
        WriteField(field, theirs);
        ASSERT_TRUE(CJobTicketArchiveSave(root / "sample.pjt").WriteJob(job));
        const std::string ticket = Read(root / "sample.pjt");
        PutZip(folder / package, {{"job.pjt", ticket}, {"a.plt", "a"}});
        const Names refused = Arrive(package);
        ASSERT_EQ(refused.size(), 1u);
        // The file exists outside the package, so the ticket would make use of another customer's
        // settings.
        EXPECT_NE(refused[0].find("house.ppn, which it doesn't hold"), std::string::npos) << refused[0];

        PutZip(folder / own, {{"job.pjt", ticket}, {"a.plt", "a"}, {"house.ppn", "own"}});
        const Names arrived = Arrive(own);
        ASSERT_EQ(arrived.size(), 1u);
        CJobDef read;
        ASSERT_TRUE(ReadTicket(folder / arrived[0], read)) << arrived[0];
        const _tagJobFileInfo& record = *read.files[0]->record;
        const std::string setting = ReadField(record.penSet) + ReadField(record.foldPreset);
        // At most one of the two record fields is set. If both are empty, it is the round for the
        // colour set, which ColorSetOfJob looks up.
        EXPECT_EQ(Read(setting.empty() ? ColorSetOfJob(*read.settings, folder / arrived[0]) : setting), "own");

        // A relative path that climbs out of the unpacked folder. The package holds a file of that
        // name, which has to win over the one outside.
        WriteField(field, "../../other customer/house.ppn");
        ASSERT_TRUE(CJobTicketArchiveSave(root / "sample.pjt").WriteJob(job));
        PutZip(folder / ("up " + own), {{"job.pjt", Read(root / "sample.pjt")}, {"a.plt", "a"}, {"house.ppn", "own"}});
        const Names up = Arrive("up " + own);
        // Looks at the job as it is read for printing, not at the raw ticket, since what counts is
        // the file that would be used.
        const auto printed = ReadQueuedJob(folder / up[0]);
        ASSERT_TRUE(printed) << up[0];
        const _tagJobFileInfo& plot = *printed.Value().files[0]->record;
        const std::string used = ReadField(plot.penSet) + ReadField(plot.foldPreset);
        EXPECT_EQ(Read(used.empty() ? ReadField(printed.Value().settings->colorSet) : used), "own");

        // A path that leads to no file can't give away anything, so the package is accepted
        // without the setting file. It gets the plain folder name, as the refused package of that
        // name left no folder behind.
        WriteField(field, "/gone/house.ppn");  // of a station with other folders
        ASSERT_TRUE(CJobTicketArchiveSave(root / "sample.pjt").WriteJob(job));
        PutZip(folder / package, {{"job.pjt", Read(root / "sample.pjt")}, {"a.plt", "a"}});
        EXPECT_EQ(Arrive(package), Names{std::string(name) + "/job.pjt"});
        WriteField(field, "");
    }
}

TEST_F(QueueJobs, DrawingsOfUnknownWritersSettleTogether) {
    fs::create_directory(folder / "J");
    CJobDef job = MakeJob({"a.plt", "b.plt", "c.plt"});
    ASSERT_TRUE(CJobTicketArchiveSave(folder / "J/J.pjt").WriteJob(job));
    for (const char* name : {"a.plt", "b.plt", "c.plt"}) {
        const std::string drawing = Put(folder / "J" / name, "x");
        // Giving a file to another login takes administrator rights, so the test is skipped for
        // others.
        if (chown(drawing.c_str(), 1, 1) != 0) GTEST_SKIP() << "files of another login need the administrator";
    }
    // Nobody but the administrator can tell whether somebody writes them.
    std::thread([&] {
        // The capset call changes the calling thread alone. In a thread of its own the right is
        // given up for this check and the tests that follow still have it.
        __user_cap_header_struct thread{_LINUX_CAPABILITY_VERSION_3, 0};
        __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3];
        ASSERT_EQ(syscall(SYS_capget, &thread, rights), 0);
        // CAP_LEASE allows leases on files of other owners. Without it a lease can't be used to
        // find out whether such a file is still open for writing.
        rights[CAP_TO_INDEX(CAP_LEASE)].effective &= ~CAP_TO_MASK(CAP_LEASE);
        ASSERT_EQ(syscall(SYS_capset, &thread, rights), 0);
        // One object for both looks, since the second has to build on what the first one saw.
        Arrivals arrivals(folder);
        EXPECT_FALSE(arrivals.IsWhole(folder / "J/J.pjt"));
        // One wait has to do for all three drawings. If they were waited for in turn, the job
        // would still not be whole after 5.1 seconds.
        std::this_thread::sleep_for(std::chrono::milliseconds(5100));
        EXPECT_TRUE(arrivals.IsWhole(folder / "J/J.pjt"));
    }).join();
}

TEST_F(QueueJobs, DamagedJobsAreMarkedAndTheOthersGoOn) {
    const std::string ticket = Read(PutTicket(folder / "good/good.pjt", kJobReceived));
    // Without its last ten bytes the ticket has no proper end, as if the copying had stopped
    // short.
    Put(folder / "cut.pjt", ticket.substr(0, ticket.size() - 10));
    Put(folder / "old.pjt", "DVTXML and so on");
    Put(folder / "bad.job", "?");
    Put(folder / "notes.txt", "");
    PutZip(folder / "locked.zip", {{"a.tif", "1"}}, true);
    // The first entry climbs two folders up; the check for root/a.pjt below shows that it wasn't
    // written there.
    PutZip(folder / "slip.zip", {{"../../a.pjt", ticket}, {"b.pjt", ticket}});
    Put(folder / "half.zip", Read(PutZip(root / "whole.zip", {{"a", "1"}})).substr(0, 40));
    std::string broken = Read(PutZip(root / "sums.zip", {{"a.tif", std::string(2000, 'x')}}));
    // A local header of 30 bytes and the 5 of "a.tif" put the data at byte 35 if no extra field
    // follows. Byte 45 is then within the data, so the names and sizes stay sound and only the
    // check sum can tell.
    broken[45] ^= 1;  // its check sum tells
    Put(folder / "sums.zip", broken);
    for (const char* name : {"locked.zip", "slip.zip", "half.zip", "sums.zip"}) {
        const Names posted = Arrive(name);
        ASSERT_EQ(posted.size(), 1u) << name;
        EXPECT_TRUE(posted[0].starts_with("!") && posted[0].find(name) != std::string::npos) << posted[0];
    }
    // The jobs come by name, then the packages that couldn't be unpacked, by name as well. The
    // empty notes.txt gets no row, and good.pjt keeps its state whatever happens to the others.
    EXPECT_EQ(Listed(),
              "bad.job Error\ncut.pjt Error\ngood/good.pjt Received\nold.pjt Error\n"
              "half.zip Error\nlocked.zip Error\nslip.zip Error\nsums.zip Error\n");
    EXPECT_FALSE(fs::exists(root / "a.pjt"));
    for (const auto& entry : fs::directory_iterator(folder))  // nothing half-unpacked
        EXPECT_TRUE(!entry.is_directory() || entry.path().filename() == "good") << entry.path();
}

TEST_F(QueueJobs, APackageThatCanNotBePutAsideIsUnpackedOnce) {
    PutZip(folder / "plans.zip", {{"a.tif", "1"}});
    // A folder with something in it can't be replaced by renaming a file to its name, so plans.zip
    // has to stay.
    fs::create_directories(folder / "plans.zip.bak/full");  // in the way of its new name
    EXPECT_EQ(Arrive("plans.zip"), Names{"plans/Job.pjt"});
    EXPECT_EQ(Listed(), "plans/Job.pjt Pending\n");
    DeleteFolder(folder / "plans");  // printed and filed
    // The package still lies there but was unpacked before. Without a memory of that, a job would
    // come back and be printed again each time it is filed.
    EXPECT_EQ(Listed(), "");
    // Gives the next package a later time of writing, so that it can be told from the first.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    PutZip(folder / "plans.zip", {{"a.tif", "another"}});
    // A new package under the old name is new work and is unpacked.
    EXPECT_EQ(Listed(), "plans/Job.pjt Pending\n");
}

TEST_F(QueueJobs, AJobWaitsUntilItsPackageIsPutAside) {
    const std::string package = folder / "plans.zip", job = folder / "plans/Job.pjt";
    int waited = 0;
    bool isRefused = true;
    // Lets the file system refuse the nth call, for n = 1, 2, 3 and so on, to stop TakePackage
    // once at each of its steps. When n is larger than the number of calls nothing is refused, and
    // the loop ends.
    for (int n = 1; isRefused; ++n) {
        // Each round starts from the same state, whatever the stopped one before it left behind.
        DeleteFolder(folder / "plans");
        PutZip(package, {{"a.tif", "1"}});
        {
            const Refusal away("/", n, true);
            const bool isTaken(TakePackage(folder, package));
            isRefused = away.Happened();
            // Only one state matters here: the ticket is in place, but the package couldn't be put
            // aside. `continue` still goes through the loop's condition, so the round without a
            // refusal ends it.
            if (isTaken || !FileExists(job)) continue;
        }
        ++waited;
        const Status whole = Arrivals(folder).IsWhole(job);
        EXPECT_TRUE(!whole && whole.Failure().text == "Its package has still to be put aside.") << n;
        // Another attempt, with nothing refused, finishes the work, and the job is free to go.
        EXPECT_TRUE(TakePackage(folder, package));
        EXPECT_FALSE(WaitsForPackage(job)) << n;
    }
    // If no round had stopped in that state, the checks in the loop would have proved nothing.
    EXPECT_GT(waited, 0);
}

TEST_F(QueueJobs, JobFilesWrittenByHand) {
    Put(folder / "in/a.plt", "IN;SP1;PA0,0;PD100,100;");
    Put(folder / "in/b.tif", "II");
    Put(folder / "in/note.doc", "");
    JobFileList files;
    EXPECT_TRUE(ReadListJob(Put(folder / "in/list.txt",
                                "\xEF\xBB\xBF"
                                "a.plt\r\nmissing.tif\r\n\r\n" +
                                    (folder / "in/b.tif").string()),
                            files));
    // The byte order mark isn't taken as part of "a.plt", the blank line and the missing file are
    // passed over, and a full path is accepted as well as a bare name.
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(ReadField(files[1]->record->name), "b.tif");
    EXPECT_FALSE(ReadListJob(folder / "none.txt", files));

    // Emptied because the list is used again and its size is checked after the next read.
    files.clear();
    _tagJobSettings settings;
    const std::string ini =
        "[job]\r\nCopies=4\r\nScale=0.505\r\nCenter=0\r\nMirror=1\r\nRotate90=Yes\r\nRotate180=Yes\r\n";
    EXPECT_TRUE(ReadIniJob(Put(folder / "in/job.ini", ini), files, settings));
    // In a folder of its own the job takes the drawings beside it, a.plt and b.tif, but not
    // note.doc or list.txt.
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(settings.copies, 4);
    const _tagJobFileInfo& record = *files[0]->record;
    // Both rotations are set to Yes, and they add up: 90 + 180 = 270.
    EXPECT_EQ(record.rotation, 270);
    EXPECT_EQ(record.mirror, 1);
    // A scale of 0.505 is 50.5 per cent: zoom holds the 50 as a negative number, zoomFraction the
    // remaining half in hundredths, 50.
    EXPECT_EQ(record.zoom, -50);
    EXPECT_EQ(record.zoomFraction, 50);
    // No drawing lies beside this one, so there is no job to read.
    EXPECT_FALSE(ReadIniJob(Put(folder / "empty/job.ini", ini), files, settings));

    // Among the jobs of others.
    for (const char* name : {"1/other.plt", "mine.plt", "next.plt"}) Put(folder / name, "IN;");
    files.clear();
    EXPECT_TRUE(ReadIniJob(Put(folder / "mine.ini", ini), files, settings));
    // Directly in the queue folder only the drawing of the same name is taken. next.plt and
    // 1/other.plt may belong to other jobs.
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(GetFilePath(*files[0]->record), folder / "mine.plt");
}

TEST_F(QueueJobs, CountersKeepTheirTwelveBytes) {
    const std::string file = folder / "LATEST.NUM";
    // Unless told to create it, a missing counter gives an empty number and no file is made.
    EXPECT_EQ(GetNextJobNumber(file), "");
    EXPECT_FALSE(fs::exists(file));
    EXPECT_EQ(GetNextJobNumber(file, MissingCounter::Create), "00000001");
    // Eight digits and four zero bytes. The length is given because the string would otherwise end
    // at the first zero.
    EXPECT_EQ(Read(file), std::string("00000001\0\0\0\0", 12));
    Put(file, "41\r\nabcdefgh");
    EXPECT_EQ(GetNextJobNumber(file), "00000042");
    // The old content is twelve bytes long. The new number and its closing zero replace the first
    // nine, and the last three, "fgh", stay as they were.
    EXPECT_EQ(Read(file), std::string("00000042\0fgh", 12));
}

TEST_F(QueueJobs, AllWhoSendIntoASharedFolderCountOn) {
    fs::permissions(folder, fs::perms(0770));
    const std::string file = Put(folder / "Plans.counter", "41");
    // Only the owner may write the counter at first, so the next sender of the group couldn't
    // count on.
    fs::permissions(file, fs::perms(0644));
    EXPECT_EQ(GetNextJobNumber(file), "00000042");
    // As the folder lets its group write, the counter now does too: 0644 becomes 0664. All others
    // may still only read.
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0664));
}
