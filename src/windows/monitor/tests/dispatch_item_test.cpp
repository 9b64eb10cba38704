/*
 * Follows a job from its stored ticket through ReadQueuedJob and BuildQueueDispatch to the item
 * that is handed on. Ticket, queue and operator may each set the same options, and the tests fix
 * which of them wins. For this Item turns the finished dispatch into one line of text, followed by
 * a line for each notice, so that a whole case is compared as a single string.
 */
#include "windows/monitor/dispatch_item.h"

#include "core/settings.h"
#include "dispatch/print_order.h"
#include "queues/package.h"
#include "queues/queued_job.h"
#include "queues/tests/test_queue.h"

namespace {

/// What a job of the queue becomes, from its ticket to the item.
class QueueItem : public TestQueue {
protected:
    QueueItem() {
        queue.options.destinationKind = kDispatchPrint;
        // Off in the queue comes out as fold 0, while the same value in a ticket gives fold 1; the
        // cases below hold both.
        queue.options.foldMode = kJobFoldOff;
        queue.options.fileMask = "set";
    }
    /// Two drawings with two copies each.
    CJobDef Ticket() const {
        // Three sets of two drawings with two copies each, not collated and without a roll. A case
        // changes just what it is about.
        CJobDef job = MakeJob({Put(root / "in/a.tif", "a"), Put(root / "in/b.tif", "b")});
        for (const auto& file : job.files) file->record->copies = 2;
        job.settings->copies = 3;
        job.settings->collate = 0;
        job.settings->roll = kJobRollNone;
        return job;
    }
    std::string Store(CJobDef& job) const {
        const std::string path = folder / "Job.pjt";
        EXPECT_TRUE(CJobTicketArchiveSave(path).WriteJob(job));
        return path;
    }
    static std::string TextOf(const CDispatchInfo& item) {
        const _tagJobSettings& s = item.settings;
        std::string text = Format("%d x%d", item.kind, s.copies);
        for (const auto& file : item.files)
            text += Format(" %s*%d", ReadField(file->record->name).c_str(), file->record->copies);
        text += Format(" roll %d size %d tray %d fold %d", s.roll, s.sizePolicy, s.outputTray, s.foldMode);
        // A flag that is off leaves no trace, so its absence from an expected text is tested too.
        const std::pair<bool, const char*> flags[] = {{s.collate != 0, " collated"},
                                                      {s.backToFront != 0, " reversed"},
                                                      {s.punch != 0, " punched"},
                                                      {item.target.multipage, " one file"},
                                                      {item.target.passthru, " passed through"},
                                                      {item.target.grayOutput, " grey"},
                                                      {item.unattended, " unattended"}};
        for (const auto& [is, name] : flags) text += is ? name : "";
        // Media bin and device name run together: "Roll 2 on " and "Oak" end as "Roll 2 on Oak".
        return text + " " + item.target.mediaBin + (item.device ? item.device->DeviceName : "");
    }
    // Without a choice the item is built for the device Oak. With one no device is passed, as the
    // choice brings its own. A job that can't be read gives the text of its failure, which then
    // shows up in the comparison.
    std::string Item(const std::string& path, const SendToChoice* choice = nullptr) {
        auto job = ReadQueuedJob(path);
        if (!job) return job.Failure().text;
        CDeviceInfo device;
        device.DeviceName = "Oak";
        const auto item = BuildQueueDispatch(path, std::move(job.Value()), queue, choice ? nullptr : &device, choice);
        EXPECT_EQ(item->jobPath, path);
        std::string text = TextOf(*item);
        for (const std::string& notice : item->notices.Take()) text += "\n" + notice;
        return text;
    }
};

}  // namespace

TEST_F(QueueItem, TicketQueueAndOperatorEachHaveTheirSay) {
    struct Case {
        const char* name;
        void (*set)(_tagJobSettings& ticket, QueueOptions& queue);
        const char* automatic;  // without a choice
    };
    const Case cases[] = {
        {"as it is", [](auto&, auto& q) { q.backToFront = false; },
         "0 x3 a.tif*2 b.tif*2 roll -1 size 1 tray 0 fold 0 unattended Oak"},
        {"collated for the device",
         [](auto& t, auto&) {
             // Collated with three sets, the files go down from two copies to one while the sets
             // stay at 3.
             t.collate = 1;
             t.orientationMode = 2;
         },
         "0 x3 a.tif*1 b.tif*1 roll -1 size 1 tray 0 fold 0 collated reversed unattended Oak"},
        {"sets from the files",
         [](auto& t, auto&) {
             // With a single set the two copies of the files become the sets instead: "x2" with
             // each file once.
             t.collate = 1;
             t.orientationMode = 2;
             t.copies = 1;
         },
         "0 x2 a.tif*1 b.tif*1 roll -1 size 1 tray 0 fold 0 collated reversed unattended Oak"},
        {"what the queue says",
         [](auto&, auto& q) {
             // The ticket names no roll, size or tray of its own, so the values of the queue come
             // through.
             q.roll = 2;
             q.sizePolicy = kJobSizeAny;
             q.outputTray = 1;
             q.foldMode = kJobFoldOn;
             q.punch = q.passthru = true;
             q.mediaBin = "Roll 2 on ";
         },
         "0 x3 a.tif*2 b.tif*2 roll 2 size 4 tray 1 fold 2 reversed punched passed through unattended Roll 2 on Oak"},
        {"what the ticket says before",
         [](auto& t, auto& q) {
             // Roll, size and order are set against each other here, and the ticket wins: roll 3
             // instead of 2, size 2 instead of 4, reversed although the queue says no.
             q.roll = 2;
             q.sizePolicy = kJobSizeAny;
             q.backToFront = false;
             t.roll = 3;
             t.sizePolicy = kJobSizeLarger;
             t.backToFront = t.passthrough = 1;
             t.outputTray = 1;
             t.foldMode = kJobFoldCustom;
             t.punch = 1;
         },
         "0 x3 a.tif*2 b.tif*2 roll 3 size 2 tray 1 fold 3 reversed punched passed through unattended Oak"},
        {"flat, whatever the site folds", [](auto& t, auto&) { t.foldMode = kJobFoldOff; },
         "0 x3 a.tif*2 b.tif*2 roll -1 size 1 tray 0 fold 1 reversed unattended Oak"},
        {"files keep their order, and nobody chose paper for them",
         [](auto&, auto& q) {
             // The usual queue reverses the files, as other cases show, but output to a file must
             // not. Nor does the item name the device Oak, though it was passed.
             q.destinationKind = kDispatchToFile;
             q.multipage = q.grayOutput = true;
         },
         "3 x3 a.tif*2 b.tif*2 roll -1 size 0 tray 0 fold 0 one file grey unattended "},
    };
    const QueueOptions usual = queue.options;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        // The cases change the queue itself, so each starts again from the usual options.
        queue.options = usual;
        CJobDef job = Ticket();
        c.set(*job.settings, queue.options);
        const std::string path = Store(job);
        EXPECT_EQ(Item(path), c.automatic);

        // The same job once more, now sent by an operator whose choice stands against ticket and
        // queue.
        SendToChoice choice{.device = std::make_shared<CDeviceInfo>()};
        choice.options.destinationKind = kDispatchPrint;
        choice.options.sets = 5;
        choice.options.roll = 4;
        choice.options.backToFront = false;
        const std::string chosen = Item(path, &choice);
        // From the roll on, the text must be the same for all cases, whatever ticket and queue
        // said, and it is no longer unattended. The files in between are left out because their
        // copies differ from case to case.
        EXPECT_EQ(chosen.substr(chosen.find(" roll")), " roll 4 size 1 tray 0 fold 1 collated ");
        EXPECT_EQ(chosen.substr(0, 4), "0 x5");
    }
}

TEST_F(QueueItem, DrawingsThatAreLeftOutAreNamed) {
    // The length is given because the text holds zero bytes and would otherwise end at the first.
    // The file stops after 8 bytes, just where the reader looks for the directory, hence "offset
    // 8" in the message.
    const std::string plan = "\x1b%0BIN;SP1;PU0,0;PD400,400;SP0;", cut("II*\0\x08\0\0\0", 8);
    const auto expected = [](const char* head, const std::filesystem::path& where) {
        return std::string(head) + " plan.plt*1 roll -1 size 1 tray 0 fold 0 unattended Oak\n" +
               "Not printed: " + (where / "cut.tif").string() +
               ": the TIFF file can't be read (Failed to read directory at offset 8).";
    };
    Put(folder / "plan.plt", plan);
    Put(folder / "cut.tif", cut);
    const std::string list = Put(folder / "list.txt", "plan.plt\r\ncut.tif\r\ngone.tif\r\n");
    std::string told = expected("0 x1", folder);
    // Put in before the first line break, the notice of the missing file comes ahead of the one
    // for the unreadable file, although the list names them the other way round.
    told.insert(told.find('\n'), "\nNot printed: " + (folder / "gone.tif").string() + ": it is missing.");
    EXPECT_EQ(Item(list), told);
    // The job.ini names no drawings and takes those lying beside it, so the list has to go first.
    // Its Copies=2 becomes two sets.
    std::filesystem::remove(list);
    EXPECT_EQ(Item(Put(folder / "job.ini", "[JOB]\r\nCopies=2\r\n")), expected("0 x2", folder));
    const auto jobs = TakePackage(folder, PutZip(folder / "p.zip", {{"plan.plt", plan}, {"cut.tif", cut}}));
    ASSERT_TRUE(jobs && jobs.Value().size() == 1);
    const std::string packed = Item(jobs.Value()[0]), missing = expected("", folder / "p");
    // Only the notices are compared, from the first line break on; they must name the file where
    // the package was unpacked, in "p".
    EXPECT_EQ(packed.substr(packed.find('\n')), missing.substr(missing.find('\n')));
}
