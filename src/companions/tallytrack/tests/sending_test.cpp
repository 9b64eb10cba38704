/*
 * Runs managers against a local accounting service and compares what the service received with
 * what is left in the archive. Each test has its own folder for settings, log and archive, and the
 * settings ask for one activity for each file, so kRecord yields two. Bad answers come from the
 * service's function, failing files from renaming the folder or from Refusal. The rule behind the
 * counts is that an activity stays archived until it is stored, and is billed once.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <filesystem>

#include "companions/tallytrack/manager.h"
#include "companions/tallytrack/tests/accounting_service.h"
#include "core/tracking_clients.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "testing/refusals.h"

namespace {

using Ids = AccountingService::Ids;
using testing::IsEmpty;
using testing::SizeIs;

/// A job of two files, each with its activity.
constexpr char kRecord[] =
    R"(<printinfo><app/><job><jobinfo type="print" customfield="a~b"/><userinfo/><printerinfo/><printfileinfo>)"
    R"(<file name="A"/><file name="B"/></printfileinfo></job></printinfo>)";

class Sending : public testing::Test {
protected:
    Sending() { UsePort(service.Port()); }
    ~Sending() override { DeleteFolder(folder); }

    // Each test calls this before it constructs the manager that is to use the port.
    void UsePort(const std::string& port) {
        for (const auto& [key, value] : {std::pair("TelloxCommServer", "127.0.0.1"), {"ServerPort", port.c_str()},
                                         {"BuildOneActivityForEachJobFile", "2"}})
            EXPECT_EQ(WriteIniString(JoinPath({folder, "tallytrack.ini"}), "TelloxRovadOvuziingForDV", key, value),
                      IniWrite::Done);
    }
    // A missing archive counts as an empty one, so the tests accept either when nothing is left.
    Ids Archived() const {
        const auto file = ReadWholeFile(archive);
        return file ? AccountingService::IdsOf(file.Value()) : Ids();
    }

    AccountingService service;
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "tally").Value();
    const std::string archive = JoinPath({folder, "DravikTelloxActivity.xml"});
};

TEST_F(Sending, WhatTheServiceDoesntStoreStaysInTheArchive) {
    struct Case {
        const char* name;
        std::function<std::string(const Ids&)> answer;
        size_t left;
    };
    const auto status = [](const std::string& id, const char* value) {
        return "<activity id=\"" + id + "\" status=\"" + value + "\"/>";
    };
    // "left" is how many of the two activities must remain after the first job. A status of 1 for
    // the whole covers both if none is named; once one is named, an unnamed one counts as not
    // stored. A status of 0 for the whole outweighs the 1 of a single activity.
    for (const Case& c :
         {Case{"stored", AccountingService::StoreAll, 0},
          {"for all at once", [](const Ids&) { return "<a status='1'/>"; }, 0},
          {"not processed", [&](const Ids& ids) { return "<a status='0'>" + status(ids[0], "1") + "</a>"; }, 2},
          {"no xml", [](const Ids&) { return "Internal error"; }, 2},
          {"one refused",
           [&](const Ids& ids) { return "<a status='1'>" + status(ids[0], "1") + status(ids[1], "0") + "</a>"; }, 1},
          {"one not named", [&](const Ids& ids) { return "<a status='1'>" + status(ids[0], "1") + "</a>"; }, 1}}) {
        SCOPED_TRACE(c.name);
        std::filesystem::remove(archive);
        CTelloxSTManager manager(folder);
        service.Answer(c.answer);
        manager.OnPrintJob(kRecord);
        EXPECT_THAT(Archived(), SizeIs(c.left));
        const size_t before = service.Requests().size();
        service.Answer(AccountingService::StoreAll);
        // This record builds no activity, but the call still sends what the archive holds.
        manager.OnPrintJob("<a job that isn't tracked/>");
        EXPECT_THAT(Archived(), IsEmpty());
        // What was left goes out in a single request; with an empty archive the service isn't
        // called at all.
        EXPECT_EQ(service.Requests().size(), before + (c.left ? 1 : 0));
        // Where something was left, this last request was made from the archive, so the custom
        // field "a~b" has survived being stored and read back.
        EXPECT_THAT(service.Requests().back(), testing::HasSubstr(R"(<field id="a" name="" value="b" key=""/>)"));
    }
}

TEST_F(Sending, AnActivityIsArchivedBeforeTheServiceHearsOfIt) {
    // Atomic because the answer function sets it on the service's thread. It reads the archive
    // while the manager is still waiting for the answer.
    std::atomic<bool> archived = false;
    service.Answer([&](const Ids& ids) {
        archived = Archived() == ids;  // as a program would leave it that is killed now
        return AccountingService::StoreAll(ids);
    });
    CTelloxSTManager(folder).OnPrintJob(kRecord);
    EXPECT_TRUE(archived);
    EXPECT_THAT(Archived(), IsEmpty());
}

TEST_F(Sending, JobsAtOnceAreEachSentOnce) {
    UsePort("1");
    CTelloxSTManager(folder).OnPrintJob(kRecord);  // nobody answers there
    EXPECT_THAT(Archived(), SizeIs(2));
    UsePort(service.Port());
    // Two managers on one folder don't share a mutex, so the archive itself has to keep their jobs
    // apart.
    CTelloxSTManager one(folder), other(folder);
    {
        // Leaving this block joins all the threads, so the checks below see finished jobs.
        std::vector<std::jthread> jobs;
        for (int i = 0; i < 8; ++i) jobs.emplace_back([&, i] { (i % 2 ? one : other).OnPrintJob(kRecord); });
    }
    EXPECT_THAT(Archived(), IsEmpty());
    Ids sent;
    for (const std::string& request : service.Requests())
        for (const std::string& id : AccountingService::IdsOf(request)) sent.push_back(id);
    // 8 jobs with 2 activities each, and the 2 that were waiting in the archive, make 18. A set of
    // the same size shows that none was sent twice.
    EXPECT_THAT(sent, SizeIs(18));
    EXPECT_EQ(std::set<std::string>(sent.begin(), sent.end()).size(), 18u);
}

TEST_F(Sending, NothingIsLostWithADamagedOrMissingArchive) {
    // An empty answer confirms nothing, so all activities of this test stay and can be counted.
    service.Answer([](const Ids&) { return ""; });
    ASSERT_TRUE(SaveWholeFile(archive, "<tellox><activities>"));
    CTelloxSTManager manager(folder);
    manager.OnPrintJob(kRecord);
    EXPECT_THAT(Archived(), SizeIs(2));
    // The damaged file is kept under another name, and a new archive is begun in its place.
    std::vector<std::string> aside;
    FindFiles(folder, "DravikTelloxActivity-damaged-*.xml", kFileNormal, aside);
    EXPECT_THAT(aside, SizeIs(1));

    // A share that is away for one job.
    const std::string away = folder.substr(0, folder.size() - 1) + "-away";
    // The activities of this job can only wait in memory. The next job brings them into the
    // archive along with its own: 2 + 2 + 2 = 6.
    std::filesystem::rename(folder, away);
    manager.OnPrintJob(kRecord);
    std::filesystem::rename(away, folder);
    manager.OnPrintJob(kRecord);
    EXPECT_THAT(Archived(), SizeIs(6));

    // Or for the last job of the program.
    std::filesystem::rename(folder, away);
    manager.OnPrintJob(kRecord);
    std::filesystem::rename(away, folder);
    // No further job comes to write the last two, so this call has to: 6 + 2 = 8.
    manager.OnClose();
    EXPECT_THAT(Archived(), SizeIs(8));
}

TEST_F(Sending, EachActivityIsBilledOnceWhateverIsRefused) {
    // Each round refuses the n-th access to the folder during the job, alone or with all that
    // follow. n grows until a round ends with nothing refused, which means that the job has no
    // more steps to fail.
    for (const bool lasting : {false, true})
        for (const bool answers : {true, false})
            for (int n = 1;; ++n) {
                // Ends the test should the job never get through without a refusal.
                ASSERT_LT(n, 1000);
                std::filesystem::remove(archive);
                // Collects the ids over the job, the closing and the next start: a lost activity
                // makes it too short, one sent twice too long.
                Ids billed;
                const auto bill = [&](const Ids& ids) {
                    billed.insert(billed.end(), ids.begin(), ids.end());
                    return AccountingService::StoreAll(ids);
                };
                std::string what;
                {
                    CTelloxSTManager manager(folder);
                    if (answers) service.Answer(bill);
                    else service.Answer([](const Ids&) { return "busy"; });
                    {
                        const Refusal refusal(folder, n, lasting);
                        manager.OnPrintJob(kRecord);
                        what = refusal.What();
                    }
                    // By now files work again and the service stores everything, so closing can
                    // make up for what failed during the job.
                    service.Answer(bill);
                    manager.OnClose();
                }
                // A new manager stands for the next start of the program. It has nothing in memory
                // and can send only what the archive holds.
                CTelloxSTManager(folder).OnPrintJob("<a job that isn't tracked/>");
                SCOPED_TRACE(std::to_string(n) + (lasting ? " and all after it: " : ": ") + what);
                EXPECT_THAT(Archived(), IsEmpty());
                EXPECT_THAT(billed, SizeIs(2)) << (answers ? "" : "first the service was busy");
                EXPECT_EQ(std::set<std::string>(billed.begin(), billed.end()).size(), 2u);
                if (what.empty()) break;
            }
}

TEST_F(Sending, ThePlugInFinishesItsJobsBeforeItCloses) {
    const std::string plugIns = MakeTempFolder(PrivateTempFolder(), "plugins").Value();
    // The plug-in is copied into an empty folder, so that the host finds this one and no other.
    std::filesystem::copy(TALLYTRACK, plugIns);
    CControllerManager host(plugIns, "Dravik Server", "1.0.0", folder);
    ASSERT_TRUE(host.LoadClients());
    ASSERT_THAT(host.ListClients(), SizeIs(1));
    host.NotifyPrintJob(kRecord);
    // Counted right after the call, so the job must have been sent before it returned. Both
    // activities share one request.
    EXPECT_THAT(service.Requests(), SizeIs(1));
    host.UnloadClients();
    // After unloading, a job no longer reaches the service, and the count stays at 1.
    host.NotifyPrintJob(kRecord);
    EXPECT_THAT(service.Requests(), SizeIs(1));
    const std::string log = ReadWholeFile(JoinPath({folder, "tallytrack.log"})).Value();
    EXPECT_THAT(log, testing::ContainsRegex("\n *[0-9]+ [0-9][0-9]/[0-9][0-9] [0-9:]+ OnPrintJob Start: <printinfo>"));
    EXPECT_THAT(log, testing::HasSubstr("Closing the LOG file"));
    DeleteFolder(plugIns);
}

}  // namespace
