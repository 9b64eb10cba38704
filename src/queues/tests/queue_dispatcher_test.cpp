/*
 * Sends jobs through CQueueDispatcher into a queue folder, then reads back the ticket and the
 * files it names. A send takes the next number of the queue's counter file and makes a folder and
 * a ticket of that number: after 41 comes 00000042/00000042.pjt. Send keeps the dispatcher's text
 * in `message`, which a later send overwrites, and the tests compare contents rather than names
 * alone, to tell copies of equally named files apart.
 */
#include "queues/queue_dispatcher.h"

#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "queues/queue_job_reader.h"
#include "queues/tests/test_queue.h"

namespace fs = std::filesystem;

namespace {

class QueueSending : public TestQueue {
protected:
    bool Send(const CJobDef& job, bool leaveHighResolution = false) {
        CQueueDispatcher dispatcher(
            {queueFile, job.files, *job.header, *job.appInfo, *job.address, *job.settings, true, leaveHighResolution});
        const bool sent = dispatcher.Dispatch();
        message = dispatcher.GetMessage();
        return sent;
    }
    /// The sent job's files as its ticket names them, below its folder.
    std::string FilesOf(const std::string& number) {
        CJobDef job;
        EXPECT_TRUE(ReadTicket(folder / number / (number + ".pjt"), job));
        EXPECT_EQ(ReadField(job.settings->jobNumber), number);
        std::string text;
        for (const auto& file : job.files) {
            const std::string path = JoinPath({ReadField(file->record->folder), ReadField(file->record->name)});
            // A drawing that wasn't copied would show up with a path that climbs out of the job's
            // folder. The entries look like "_1/a.tif=two", each with a blank behind it, the last
            // one too.
            text += fs::path(path).lexically_relative(folder / number).string() + '=' + Read(path) + ' ';
        }
        return text;
    }
    const std::string queueFile = QueueFile(queue);
    std::string message;
};

}  // namespace

TEST_F(QueueSending, FilesOfOneNameStayApartAndPagesShareACopy) {
    // The three differ in folder and content, and the third in case only. A.TIF still has to count
    // as the same name, since a file system that ignores case would mix the two.
    const fs::path a = Put(root / "1/a.tif", "one"), b = Put(root / "2/a.tif", "two"),
                   c = Put(root / "3/A.TIF", "three");
    CJobDef job = MakeJob({a, b, a, c, root / "gone.tif"});
    job.files[0]->record->pageCount = job.files[2]->record->pageCount = 2;
    // A disabled file may be missing without making the send fail. It isn't in the sent ticket
    // either, as the four entries from FilesOf show.
    job.files[4]->record->enabled = 0;
    // Two pen sets of one file name but different content: if they shared a copy, one drawing
    // would be plotted with the wrong pens.
    WriteField(job.files[0]->record->penSet, Put(root / "1/pens.ppn", "thin"));
    WriteField(job.files[1]->record->penSet, Put(root / "2/pens.ppn", "thick"));
    WriteField(job.files[0]->record->foldPreset, Put(root / "1/half.fop", "half"));
    WriteField(job.settings->colorSet, Put(root / "1/warm.clrset", "warm"));
    job.files[1]->overlays = std::move(MakeJob({Put(root / "1/stamp.tif", "over")}).files);
    // 41 makes 42 the next number, but that folder exists already, so the job has to become
    // 00000043.
    Put(QueueCounterFile(queue), "41");
    fs::create_directory(folder / "00000042");  // of an old job
    ASSERT_TRUE(Send(job)) << message;
    // With the source folder renamed, a ticket that still led back to it could not be read below.
    fs::rename(root / "1", root / "away");  // another station doesn't see it
    EXPECT_EQ(FilesOf("00000043"), "a.tif=one _1/a.tif=two a.tif=one _2/A.TIF=three ");
    CJobDef sent;
    ASSERT_TRUE(ReadTicket(folder / "00000043/00000043.pjt", sent));
    EXPECT_EQ(Read(ReadField(sent.files[0]->record->penSet)), "thin");
    EXPECT_EQ(Read(ReadField(sent.files[1]->record->penSet)), "thick");
    EXPECT_EQ(Read(ReadField(sent.files[0]->record->foldPreset)), "half");
    EXPECT_EQ(Read(GetFilePath(*sent.files[1]->overlays[0]->record)), "over");
    EXPECT_EQ(Read(ColorSetOfJob(*sent.settings, folder / "00000043/00000043.pjt")), "warm");
    fs::rename(root / "away", root / "1");
    EXPECT_EQ(ReadField(job.files[0]->record->folder), root / "1");  // the sender's own job stays as it was

    ASSERT_TRUE(Send(job, true));
    CJobDef linked;
    ASSERT_TRUE(ReadTicket(folder / "00000044/00000044.pjt", linked));
    // With leaveHighResolution the ticket names the drawing where it lies, and no copy is made.
    EXPECT_EQ(ReadField(linked.files[0]->record->folder), root / "1");
    EXPECT_FALSE(fs::exists(folder / "00000044/a.tif"));

    // What goes with the job that is handed on is copied all the same.
    CQueueDispatcher handsOn({.queueFile = queueFile, .files = job.files, .header = *job.header, .appInfo = *job.appInfo,
                              .address = *job.address, .settings = *job.settings, .leaveHighResolution = true,
                              .leavingFolder = root / "1"});
    ASSERT_TRUE(handsOn.Dispatch()) << handsOn.GetMessage();
    ASSERT_TRUE(ReadTicket(folder / "00000045/00000045.pjt", linked));
    // a.tif lies in leavingFolder and is copied although leaveHighResolution is set, while b from
    // root/2 is still linked.
    EXPECT_EQ(GetFilePath(*linked.files[0]->record), folder / "00000045/a.tif");
    EXPECT_EQ(GetFilePath(*linked.files[1]->record), b);
    EXPECT_EQ(Read(GetFilePath(*linked.files[1]->overlays[0]->record)), "over");
}

TEST_F(QueueSending, ADrawingNamedLikeTheTicketIsKept) {
    // The counter makes 00000042.pjt the name of the ticket, so the drawing of that name has to go
    // to a folder below, or one would overwrite the other.
    Put(QueueCounterFile(queue), "41");
    ASSERT_TRUE(Send(MakeJob({Put(root / "00000042.pjt", "drawing")}))) << message;
    EXPECT_EQ(FilesOf("00000042"), "_1/00000042.pjt=drawing ");
}

TEST_F(QueueSending, AJobBeginsAnewInItsNextQueue) {
    CJobDef job = MakeJob({Put(root / "a.tif", "1")});
    job.settings->status = kJobPrinted;
    job.settings->printedCount = 3;
    WriteField(job.settings->printedDate, "01/02/26 03:04 PM");
    WriteField(job.settings->submitDate, "01/02/26 03:00 PM");
    WriteField(job.settings->dueDate, "01/05/26 09:00 AM");
    ASSERT_TRUE(Send(job)) << message;
    CJobDef sent;
    ASSERT_TRUE(ReadTicket(folder / "00000001/00000001.pjt", sent));
    const _tagJobSettings& s = *sent.settings;
    // State, count and date of the earlier print are cleared, the dates of the order are kept.
    EXPECT_EQ(Format("%d %d '%s' '%s' '%s' %d", s.status, s.printedCount, s.printedDate, s.submitDate, s.dueDate,
                     s.passthrough),
              "0 0 '' '01/02/26 03:00 PM' '01/05/26 09:00 AM' 1");
    EXPECT_NE(ReadField(s.colorSet), ReadField(job.settings->colorSet)) << "the sender's job may get colours later";
}

TEST_F(QueueSending, WhatTheOperatorLetsGoIsNotPrinted) {
    // Answers each message box with Ignore, in place of an operator.
    struct Ignoring : OperatorWindows {
        int ShowMessageBox(const std::string&, const std::string&, unsigned, int, int, bool*) override {
            return kAnswerIgnore;
        }
        std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return {}; }
        std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }
    } ignoring;
    InstallOperatorWindows(&ignoring);
    const bool sent = Send(MakeJob({Put(root / "a.tif", "1"), root / "gone.tif"}));
    const bool nothing = Send(MakeJob({root / "gone.tif"}));
    // Taken out before the first ASSERT, which would leave the test at once and keep a pointer to
    // a local object installed.
    InstallOperatorWindows(nullptr);
    ASSERT_TRUE(sent) << message;
    // With its only file ignored the job has nothing to print, so it isn't sent.
    EXPECT_FALSE(nothing);
    CJobDef job;
    ASSERT_TRUE(ReadTicket(folder / "00000001/00000001.pjt", job));
    EXPECT_EQ(job.files[0]->record->enabled, 1);
    // A file the operator ignored stays in the ticket, switched off, unlike one that was disabled
    // before sending.
    EXPECT_EQ(job.files[1]->record->enabled, 0);
}

TEST_F(QueueSending, AFailedSendLeavesNoJobBehind) {
    // a.tif could be copied, yet one missing file fails the whole send, and the folder begun for
    // the job must not stay.
    EXPECT_FALSE(Send(MakeJob({Put(root / "a.tif", "1"), root / "gone.tif"})));
    EXPECT_NE(message.find("Failed to Copy Job files"), message.npos);
    // Only folders are looked at, since a sent job is a folder; plain files in the queue don't
    // matter here.
    for (const auto& entry : fs::directory_iterator(folder)) EXPECT_FALSE(entry.is_directory()) << entry.path();
}
