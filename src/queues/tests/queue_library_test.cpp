#include "queues/queue_library.h"

#include <QProcess>
#include <condition_variable>
#include <mutex>

#include "platform/paths.h"
#include "platform/secrets.h"
#include "queues/queue_journal.h"
#include "queues/queue_route.h"
#include "queues/tests/test_queue.h"

using namespace std::chrono_literals;

namespace {

class Reports : public IQueueMonitorCallBack {
public:
    void OnNewJObArraived(std::string, std::string name) override { Note("job " + name); }
    void OnFileArraived(std::string, std::string name) override { Note("file " + name); }
    void OnError(std::string, std::string text) override { Note(text); }
    void OnQueueLost(std::string, std::string text) override { Note(text); }
    bool WaitFor(const std::string& text) {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, 20s, [&] { return m_all.find(text) != m_all.npos; });
    }
    std::string All() {
        std::lock_guard lock(m_mutex);
        return m_all;
    }

private:
    void Note(const std::string& text) {
        std::lock_guard lock(m_mutex);
        m_all += text + '\n';
        m_changed.notify_all();
    }
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::string m_all;
};

_tagQueueMonitorInfo Request(const CQueueInfo& queue, IQueueMonitorCallBack& reports, const std::string& user) {
    _tagQueueMonitorInfo info;
    info.userName = user;
    info.computerName = "DESK1";
    info.queue = &queue;
    info.callback = &reports;
    return info;
}

/// True for the first.
bool Take(const std::string& folder, const std::string& name) {
    const auto fresh = QueueJournal(folder).Claim({JoinPath({folder, name})}, JobStage::Taken);
    return fresh && fresh.Value().size() == 1;
}

}  // namespace

TEST_F(TestQueue, EveryValueComesBack) {
    SetPathMap({{"X:\\plots", "/srv/plots"}});
    CQueueInfo other = queue;
    other.descriptor = {"Other", root, kQueueAcknowledge, true, "Geheim", true, "a@b.de", true, "10.0.0.7", true,
                        "/srv/plots/next.dvq", ""};
    QueueOptions& o = other.options;
    o = {.destinationKind = 3,
         .instantMonitoring = true,
         .pollSeconds = 7,
         .accounting = false,
         .printerName = " Große = 36\" ",
         .paperSizeId = 119,
         .paperSizeName = "Arch E1 [30x42]",
         .paperWidth = 7620,
         .paperLength = 10668,
         .mediaBin = "Lower [2]",
         .passthru = true,
         .sets = 3,
         .collate = false,
         .backToFront = false,
         .roll = -2,
         .sizePolicy = 4,
         .foldMode = 3,
         .foldPattern = 2,
         .firstFoldOnly = true,
         .customFoldWidth = 7.4803152f,
         .customFoldLength = 0.1f,
         .punch = true,
         .reinforce = true,
         .bindingEdge = 0.78740156f,
         .portraitFold = true,
         .folderKind = 5,
         .foldPatternCopy = 2,
         .foldPatternName = "Afnor",
         .outputTray = 1,
         .fileMask = "<F>;#;\\n",
         .outputFolder = "/srv/plots/out",
         .jobTicketWithOutput = true,
         .jobNameSubfolder = true,
         .resolution = -1,
         .fileType = 16,
         .multipage = true,
         .grayOutput = true,
         .sourceRoot = "/srv/plots/in",
         .kestrinFolder = "/elsewhere/q",
         .kestrinJobNumber = "00000012",
         .kestrinType = 3,
         .queueFile = "/srv/plots/q/q.dvq",
         .leaveHighResolution = true,
         .ftpAddress = "ftp.example.org",
         .ftpUserName = "u",
         .ftpPassword = "streng geheim",
         .ftpFolder = "in",
         .ftpPassive = true,
         .deleteJob = true,
         .moveJob = true,
         .moveFolder = "/done",
         .printWorkOrder = true,
         .workOrderPrinter = "Office",
         .showJobDetails = true,
         .directFlag = true};
    WriteField(other.defaults.settings.notes, "two\nlines");
    other.defaults.file.copies = 9;
    WriteField(other.defaults.address.company, "Müller & Söhne");
    ASSERT_TRUE(CreateQueue(other)) << GetLastQueueError();

    const std::string file = QueueFile(other), stored = Read(file);
    EXPECT_EQ(stored.find("eheim"), stored.npos);
    EXPECT_NE(stored.find("OutputFolder=X:\\plots\\out"), stored.npos);  // as other stations know it
    CQueueInfo read;
    ASSERT_TRUE(GetQueueInfo(file, read)) << GetLastQueueError();
    EXPECT_TRUE(read.descriptor == other.descriptor);
    EXPECT_TRUE(read.options == other.options) << stored;
    EXPECT_TRUE(read.defaults == other.defaults);
    EXPECT_TRUE(PasswordFits(read.descriptor.password, "GEHEIM"));
    // Saved again as it is, the password still fits.
    ASSERT_TRUE(ModifyQueue(read));
    ASSERT_TRUE(GetQueueInfo(file, read));
    EXPECT_TRUE(PasswordFits(read.descriptor.password, "geheim"));
    SetPathMap({});

    // The folder may be moved as a whole.
    std::filesystem::create_directory(root / "new");
    std::filesystem::rename(root / "Other", root / "new/Other");
    ASSERT_TRUE(GetQueueInfo(root / "new/Other/Other.dvq", read));
    EXPECT_EQ(read.GetQueuePath(), root / "new");
}

TEST_F(TestQueue, WhatIsNoQueueIsRefused) {
    for (const std::string name : {"", "Plots", "a/b", "..", ".x"}) {
        CQueueInfo other = queue;
        other.SetQueueName(name);
        EXPECT_FALSE(CreateQueue(other)) << name;
        EXPECT_NE(GetLastQueueError(), "") << name;
    }
    CQueueInfo read = queue;
    EXPECT_FALSE(GetQueueInfo(folder / "missing.dvq", read));
    EXPECT_FALSE(GetQueueInfo(Put(folder / "text.dvq", "hello"), read));
    EXPECT_TRUE(read == queue);
}

TEST_F(TestQueue, JobsDoNotComeBackThroughOtherQueues) {
    const auto toQueue = [&](const char* name) {
        QueueOptions options;
        options.destinationKind = kDispatchQueue;
        options.queueFile = root / name / (std::string(name) + ".dvq");
        return options;
    };
    const auto toFolder = [&](const std::string& where, bool ticket) {
        QueueOptions options;
        options.destinationKind = kDispatchToFile;
        options.outputFolder = where;
        options.jobTicketWithOutput = ticket;
        return options;
    };
    const auto moved = [&](const std::string& where) {
        QueueOptions options;
        options.moveJob = true;
        options.moveFolder = where;
        return options;
    };
    const std::string own = folder, link = root / "link";
    std::filesystem::create_directory_symlink(folder, link);
    const struct {
        const char* name;
        QueueOptions first, second, third;  // the second and the third queue lead on
        bool ends;
    } cases[] = {{"itself", toQueue("Plots"), {}, {}, false},
                 {"two", toQueue("Second"), toQueue("Plots"), {}, false},
                 {"three", toQueue("Second"), toQueue("Third"), toQueue("Plots"), false},
                 {"a circle of others", toQueue("Second"), toQueue("Third"), toQueue("Second"), true},
                 {"files with a ticket", toFolder(root / "Second", true), toFolder(link + "/new/", true), {}, false},
                 {"files alone", toFolder(root / "Second", true), toFolder(own, false), {}, true},
                 {"moved afterwards", moved(root / "Second"), moved(own), {}, false},
                 {"a printer at the end", toQueue("Second"), toQueue("Third"), moved(root / "done"), true}};
    for (const char* name : {"Second", "Third"}) {
        CQueueInfo other = queue;
        other.SetQueueName(name);
        ASSERT_TRUE(CreateQueue(other));
    }
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        for (const auto& [name, options] : {std::pair{"Second", c.second}, {"Third", c.third}}) {
            CQueueInfo other = queue;
            other.SetQueueName(name);
            other.options = options;
            ASSERT_TRUE(ModifyQueue(other));
        }
        EXPECT_EQ(bool(CheckRoute(queue, c.first)), c.ends);
    }
}

TEST_F(TestQueue, AWatchGoesOnWhereTheLastOneEnded) {
    Put(QueuePrinterFile(queue), "[PrinterInfo]\nRolls=2\n");
    PutTicket(folder / "new/new.pjt");
    Put(folder / "new/notes.txt", "a drawing of that job");
    Put(folder / "a.tif", "II");
    Put(folder / "list.txt", "a.tif");
    Reports first;
    ASSERT_TRUE(MonitorQueue(Request(queue, first, "anna"))) << GetLastQueueError();
    ASSERT_TRUE(first.WaitFor("job new/new.pjt"));
    ASSERT_TRUE(first.WaitFor("file list.txt"));
    EXPECT_TRUE(Take(folder, "new/new.pjt"));
    EXPECT_FALSE(Take(folder, "new/new.pjt"));

    QProcess other;
    other.setProcessChannelMode(QProcess::MergedChannels);
    other.start(QUEUEWATCH, {QString::fromStdString(QueueFile(queue))});
    ASSERT_TRUE(other.waitForFinished());
    EXPECT_EQ(other.exitCode(), 1);
    EXPECT_TRUE(other.readAll().contains("The queue is already monitored by anna on DESK1"));
    StopMonitoringQueue(root, "Plots");

    Put(folder / "while-away.ini", "[JOB]");
    std::filesystem::remove_all(folder / "new");  // its name is free again
    Reports second;
    ASSERT_TRUE(MonitorQueue(Request(queue, second, "anna")));
    ASSERT_TRUE(second.WaitFor("file while-away.ini"));
    ASSERT_TRUE(second.WaitFor("file list.txt"));  // nobody took it

    PutTicket(folder / "new/new.pjt");
    ASSERT_TRUE(second.WaitFor("job new/new.pjt"));
    EXPECT_TRUE(Take(folder, "new/new.pjt"));

    // Another program takes the queue by force; this one hears of it and reports nothing more.
    other.start(QUEUEWATCH, {QString::fromStdString(QueueFile(queue)), "force"});
    ASSERT_TRUE(second.WaitFor("The queue is now monitored by"));
    PutTicket(folder / "late/late.pjt");
    std::string lines;
    while (lines.find("late.pjt") == lines.npos && other.waitForReadyRead(20000))
        lines += other.readAll().toStdString();
    EXPECT_NE(lines.find("late.pjt"), lines.npos);
    StopMonitoringQueue(root, "Plots");
    EXPECT_EQ(second.All().find("late.pjt"), std::string::npos);
    EXPECT_EQ((first.All() + second.All()).find("notes"), std::string::npos);
    EXPECT_EQ((first.All() + second.All()).find("Plots.ini"), std::string::npos);
    other.terminate();
    ASSERT_TRUE(other.waitForFinished());
    std::string holder;
    EXPECT_FALSE(DoesQueueIsMonitoringByAnyOne(QueueFile(queue), holder));
}
