/*
 * Runs ended jobs through CompleteQueueJob and interrupted ones through MarkInterrupted, then
 * compares what is left on disk. The tests build jobs in `folder`, set the delete or move option
 * of `queue`, call Complete and list the two trees with FilesIn. `queue` and `filing` are shared
 * by the calls within a test, so an option has to be set before the Complete it is meant for.
 */
#include "queues/job_completion.h"

#include <sys/stat.h>
#include <set>

#include "jobs/file_record.h"
#include "platform/notice.h"
#include "queues/tests/test_queue.h"
#include "testing/refusals.h"

namespace {

namespace fs = std::filesystem;

class JobCompletion : public TestQueue {
protected:
    // The target lies outside `folder`, so that FilesIn(folder) doesn't count jobs that were moved
    // away.
    JobCompletion() { fs::create_directory(root / "done"); }
    EndedJob Complete(const fs::path& path, bool success = true) {
        return CompleteQueueJob(path, success, queue, filing);
    }
    void Move() {
        queue.options.moveJob = true;
        queue.options.moveFolder = root / "done";
    }
    // Sorted by the set, since the iterator promises no order, and joined by single blanks.
    // Folders aren't named, so one left empty has to be checked with fs::exists.
    static std::string FilesIn(const fs::path& folder) {
        std::set<std::string> names;
        for (const auto& entry : fs::recursive_directory_iterator(folder))
            if (!entry.is_directory() && !entry.path().filename().string().starts_with("Plots."))
                names.insert(fs::relative(entry, folder).string());
        std::string all;
        for (const std::string& name : names) all += (all.empty() ? "" : " ") + name;
        return all;
    }
    /// A ticket and its drawings, beside it or below.
    std::string PutJob(const fs::path& path, const std::vector<std::string>& drawings) {
        for (const std::string& drawing : drawings) Put(path.parent_path() / drawing, drawing);
        CJobDef job = MakeJob({drawings.begin(), drawings.end()});
        EXPECT_TRUE(CJobTicketArchiveSave(path).WriteJob(job));
        return path;
    }
    JobFiling filing{folder};
};

}  // namespace

TEST_F(JobCompletion, JobsTakeTheirDrawingsAlongAndNothingElse) {
    queue.options.deleteJob = true;
    const auto fill = [&] {
        PutJob(folder / "own/Job.pjt", {"plan.tif"});
        PutJob(folder / "loose.pjt", {"a.plt", "shared.plt"});
        PutJob(folder / "other.pjt", {"shared.plt"});
        Put(folder / "lists/a.txt", "a.plt\r\n");
        Put(folder / "lists/b.txt", "b.plt\r\n");
        for (const char* name : {"lists/a.plt", "lists/b.plt", "mine.ini", "mine.plt"}) Put(folder / name, "IN;");
    };
    // b.txt isn't completed in the first loop, and other.pjt still names shared.plt, so loose.pjt
    // may not take that drawing away.
    const std::string rest = "lists/b.plt lists/b.txt other.pjt shared.plt";
    fill();
    for (const char* job : {"own/Job.pjt", "loose.pjt", "lists/a.txt", "mine.ini"})
        EXPECT_TRUE(Complete(folder / job).filed) << job;
    EXPECT_EQ(FilesIn(folder), rest);
    EXPECT_TRUE(Complete(folder / "lists/b.txt").filed);
    // The last job in the folder takes the emptied folder with it.
    EXPECT_FALSE(fs::exists(folder / "lists"));

    fill();
    // deleteJob is still set, so this round also shows that moving goes before deleting.
    Move();
    for (const char* job : {"own/Job.pjt", "loose.pjt", "lists/a.txt", "mine.ini"})
        EXPECT_TRUE(Complete(folder / job).filed) << job;
    EXPECT_EQ(FilesIn(folder), rest);
    // A job in a folder of its own keeps that folder's name, a loose one gets a folder named after
    // its file. shared.plt is found here and in `rest`, so it was copied.
    EXPECT_EQ(
        FilesIn(root / "done"),
        "a/a.plt a/a.txt loose/a.plt loose/loose.pjt loose/shared.plt mine/mine.ini mine/mine.plt own/Job.pjt own/plan.tif");
}

TEST_F(JobCompletion, WhatAnUnreadableJobMayNeedStays) {
    queue.options.deleteJob = true;
    PutJob(folder / "loose.pjt", {"shared.plt"});
    const std::string other = PutJob(folder / "other.pjt", {"shared.plt"});
    {
        // While other.pjt can't be read, nobody can tell whether it needs shared.plt, so loose.pjt
        // has to stay too. The refusal ends with this block, and the second attempt succeeds.
        const Refusal unreadable(other, 1, true);
        EXPECT_FALSE(Complete(folder / "loose.pjt").filed);
    }
    EXPECT_EQ(FilesIn(folder), "loose.pjt other.pjt shared.plt");
    EXPECT_TRUE(Complete(folder / "loose.pjt").filed);
    EXPECT_EQ(FilesIn(folder), "other.pjt shared.plt");
}

TEST_F(JobCompletion, MovedJobsOfOneNameStayApartAndFindTheirFiles) {
    Move();
    for (const char* name : {"plans", "more/plans"}) {
        const fs::path job =
            PutJob((fs::create_directories(folder / name), folder / name / "Job.pjt"), {"_1/plan.tif"});
        ASSERT_TRUE(WriteJobStatus(job, kJobReceived));
        EXPECT_TRUE(Complete(job).filed);
    }
    // Both jobs come from a folder named plans, so the second becomes plans_1. The inner _1 is
    // part of the drawing's own path and stays as it is.
    EXPECT_EQ(FilesIn(root / "done"), "plans/Job.pjt plans/_1/plan.tif plans_1/Job.pjt plans_1/_1/plan.tif");
    CJobDef moved;
    ASSERT_TRUE(CJobTicketArchiveRead(root / "done/plans_1/Job.pjt", 0).ReadJob(moved));
    EXPECT_EQ(GetFilePath(*moved.files[0]->record), root / "done/plans_1/_1/plan.tif");
    EXPECT_EQ(moved.settings->printedCount, 1);
}

TEST_F(JobCompletion, AJobThatCanNotBeMovedStaysWhole) {
    Move();
    const std::string own =
                          PutJob((fs::create_directories(folder / "own"), folder / "own/Job.pjt"), {"a.tif", "b.tif"}),
                      loose = PutJob(folder / "loose.pjt", {"c.tif"});
    const std::string before = FilesIn(folder);
    fs::remove(root / "done");
    // A plain file where the target folder should be makes the move fail, for the job with its own
    // folder and for the loose one.
    Put(root / "done", "a file");
    for (const std::string& job : {own, loose}) {
        Notices notices;
        const NoticesTo here(&notices);
        const EndedJob ended = Complete(job);
        EXPECT_FALSE(ended.filed);
        ASSERT_TRUE(ended.row);
        // The print itself went well, so the row says printed although the filing failed.
        EXPECT_EQ(ended.row->status, kJobPrinted);
        EXPECT_EQ(notices.Take().size(), 1u) << job;
    }
    EXPECT_EQ(FilesIn(folder), before);
}

TEST_F(JobCompletion, AFailedJobStaysAndSaysSo) {
    Move();
    const EndedJob ended =
        Complete(PutJob((fs::create_directory(folder / "own"), folder / "own/Job.pjt"), {"a.tif"}), false);
    EXPECT_FALSE(ended.filed);
    ASSERT_TRUE(ended.row);
    EXPECT_EQ(ended.row->cells[kQueueStatus] + ' ' + ended.row->cells[kQueuePrinted], "Error 0");
}

TEST_F(JobCompletion, AKestrinJobTellsItsResultByItsName) {
    Put(folder / "a/a.job", "");
    EXPECT_FALSE(Complete(folder / "a/a.job", false).filed);
    EXPECT_TRUE(fs::exists(folder / "a/a.job"));
    EXPECT_EQ(Complete(folder / "a/a.job").path, folder / "a/a.jobbak");
    Put(folder / "b.job", "");
    EXPECT_TRUE(MarkInterrupted(folder / "b.job"));
    EXPECT_TRUE(fs::exists(folder / "b.joberr"));
    // The first call renamed b.job to b.joberr, so there is nothing left to mark.
    EXPECT_FALSE(MarkInterrupted(folder / "b.job"));
}
