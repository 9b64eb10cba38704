/*
 * Runs jobs through a CDispatchManager with faked steps and checks two things: what reached the
 * printers or folders, and what the submitting window was told. A typical test takes a status
 * target from a Listener, builds an item with Job, hands it over with PostJob or PostBatch, and
 * lets PumpUntil run the event loop until the expected result has arrived. FakeShop notes what is
 * sent to printers, while FileShop plays the part of the step that writes hot-folder jobs to
 * files. The shops are declared before the manager, so they are destroyed after it and its steps
 * can keep referring to them. Result texts start with 1 for success and 0 for failure.
 */
#include "dispatch/dispatch_manager.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>

#include "dispatch/dispatcher_thread.h"
#include "dispatch/tests/fake_steps.h"
#include "kits/hotwatch/taken_files.h"

namespace {

using Texts = std::vector<std::string>;
// These must match the manager's texts to the letter. Their first character also serves as the
// expected flag in the done message.
const std::string kSuccess = "1 Job dispatched successfully", kFailure = "0 Failed to dispatch job",
                  kCancelled = "0 Operation Cancelled by User";

/// One job, to its end.
struct Outcome {
    Texts sent;
    std::string finished, done;
};
// Takes over the item, gives it a window and a job path, and returns copies of what was noted,
// because the Listener and the manager end with this call. Stop comes before the two counts, so a
// second result that arrived by then would be noticed too.
Outcome Dispatch(std::unique_ptr<CDispatchInfo> item, FakeShop& shop) {
    Listener window;
    item->status = window.Status();
    item->owner = window.receiver.Handle();
    item->jobPath = "/queue/1/Job.pjt";
    CDispatchManager manager(shop.Steps());
    manager.PostJob(std::move(item));
    EXPECT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
    manager.Stop();
    EXPECT_EQ(window.finished.size(), 1u);
    EXPECT_EQ(window.done.size(), 1u);
    return {shop.sent, window.finished.front(), window.done.front()};
}

}  // namespace

TEST(ShareCopies, AddsUpAndLeavesNobodyOutNeedlessly) {
    // The remainder goes to the first printers: 7 over 3 is 2 each with 1 left, hence 3, 2, 2.
    EXPECT_EQ(ShareCopies(7, 3), (std::vector<int>{3, 2, 2}));
    // With fewer copies than printers the list gets shorter instead of holding a zero, so 2 copies
    // use only 2 of the 3 printers.
    EXPECT_EQ(ShareCopies(2, 3), (std::vector<int>{1, 1}));
    // Zero copies count as one, which goes to a single printer.
    EXPECT_EQ(ShareCopies(0, 2), (std::vector<int>{1}));
}

TEST(Dispatch, GoesToThePrintersNewAddress) {
    FakeShop shop;
    DispatchSteps steps = shop.Steps();
    // The new name appears in the sent text only if this step runs before the send and the send
    // uses the changed device.
    steps.updateDevice = [](CDeviceInfo& device) {
        device.DeviceName += ", moved";
        return Status();
    };
    const CDeviceInfo oak = Printer("Oak");
    Listener window;
    CDispatchManager manager(steps);
    manager.PostJob(Job(kDispatchPrint, &oak, {"a.plt"}, window.Status()));
    EXPECT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
    manager.Stop();
    EXPECT_EQ(shop.sent, Texts{"Oak, moved x1: a.plt"});
}

TEST(Dispatch, EveryRoadEndsWithOneResult) {
    // A device without a family can't be sent to at all. The others differ in family because the
    // family decides whether files go together, one by one or through the Windows driver.
    const CDeviceInfo none = Printer("Nobody", kPrinterNoFamily), generic = Printer("Oak"),
                      wide = Printer("Wide", kPrinterHpPageWide), droplet = Printer("Drop", kPrinterDroplet);
    CDeviceInfo driver = Printer("Elm"), hp = Printer("Fir", kPrinterHp), shared = none,
                jet = Printer("Yew", kPrinterHpDesignJet), drops = droplet;
    // All five get a driver and an address, so that only the family decides between the two ways.
    // The copies called shared and drops leave none and droplet without a driver for their own
    // cases.
    for (CDeviceInfo* device : {&driver, &hp, &shared, &jet, &drops}) {
        device->UseWindowsDriver = true;
        device->WindowsSharedPrinter = "plotter";
        device->IPAddress = "10.0.0.7";
    }
    // Copied after the loop, so it still has the driver and lacks nothing but the address.
    CDeviceInfo local = hp;
    local.IPAddress.clear();
    struct Case {
        const char* name;
        DispatchKind kind;
        const CDeviceInfo* device;
        bool reversed;
        // The files go in as listed. Each sent text stands for one send, so two texts mean that
        // the files went separately.
        Texts files, sent;
        std::string finished;
    };
    // A plain send reads as device, copies and files, and the name stays empty for kinds without a
    // device, as in " x1: b a". Reversing swaps the files within one send, but for the droplet
    // printer it swaps the sends themselves. An HP device with an address goes its own way in
    // spite of the driver. It falls back to the driver without an address, and so does the
    // DesignJet even with one. A missing family is refused before the driver is considered.
    const Case cases[] = {
        {"print", kDispatchPrint, &generic, false, {"a", "b"}, {"Oak x1: a b"}, kSuccess},
        {"reversed", kDispatchPrint, &generic, true, {"a", "b"}, {"Oak x1: b a"}, kSuccess},
        {"PageWide", kDispatchPrint, &wide, false, {"a"}, {"Wide x1: a"}, kSuccess},
        {"one by one", kDispatchPrint, &droplet, true, {"a", "b"}, {"Drop x1: b", "Drop x1: a"}, kSuccess},
        {"through the driver", kDispatchPrint, &driver, false, {"a"}, {"driver plotter"}, kSuccess},
        {"HP's own way", kDispatchPrint, &hp, false, {"a"}, {"Fir x1: a"}, kSuccess},
        {"HP without an address", kDispatchPrint, &local, false, {"a"}, {"driver plotter"}, kSuccess},
        {"HP's way that isn't built", kDispatchPrint, &jet, false, {"a"}, {"driver plotter"}, kSuccess},
        {"droplets through the driver", kDispatchPrint, &drops, true, {"a", "b"}, {"driver plotter"}, kSuccess},
        {"without a family",
         kDispatchPrint,
         &none,
         false,
         {"a"},
         {},
         "0 Nobody: nothing can be sent to this kind of device."},
        {"without a family, with a driver",
         kDispatchPrint,
         &shared,
         false,
         {"a"},
         {},
         "0 Nobody: nothing can be sent to this kind of device."},
        {"without a printer", kDispatchPrint, nullptr, false, {"a"}, {}, "0 The job has no printer."},
        {"without files", kDispatchPrint, &generic, false, {}, {}, "0 The job has no files to send."},
        {"queue", kDispatchQueue, nullptr, false, {"a"}, {}, kFailure},
        {"Kestrin queue", kDispatchKestrinFolder, nullptr, true, {"a", "b"}, {" x1: b a"}, kSuccess},
        {"to file", kDispatchToFile, nullptr, false, {"a"}, {}, kSuccess},
        {"FTP", kDispatchFtp, nullptr, true, {"a", "b"}, {" x1: b a"}, kSuccess},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        FakeShop shop;
        auto item = Job(c.kind, c.device, c.files);
        // Set for each case, so the table alone decides the order of the files.
        item->settings.backToFront = c.reversed;
        const Outcome outcome = Dispatch(std::move(item), shop);
        EXPECT_EQ(outcome.sent, c.sent);
        EXPECT_EQ(outcome.finished, c.finished);
        // The done message repeats the flag of the result before the job path: "1 Job dispatched
        // successfully" leads to "1 /queue/1/Job.pjt".
        EXPECT_EQ(outcome.done, std::string(1, c.finished[0]) + " /queue/1/Job.pjt");
    }
}

TEST(Dispatch, AFailureTellsItsCauseAndTheNextJobGoesOn) {
    const CDeviceInfo oak = Printer("Oak");
    FakeShop shop;
    // The send is already noted when this runs, so the size is the number of the current send.
    // Send 1 throws, send 2 fails with a message, and send 3 succeeds with the same message.
    shop.onSend = [&](CDispatchInfo&, std::string& message) {
        if (shop.sent.size() == 1) throw std::runtime_error("no memory");
        message = "Oak: out of paper";
        return shop.sent.size() > 2;
    };
    Listener window;
    CDispatchManager manager(shop.Steps());
    DispatchItems batch;
    for (int i = 0; i < 3; ++i) batch.push_back(Job(kDispatchPrint, &oak, {"a"}, window.Status()));
    manager.PostBatch(std::move(batch));
    // Posted on its own behind the batch, to show that the manager also gets past a batch with
    // failures in it.
    manager.PostJob(Job(kDispatchQueue, nullptr, {"a"}, window.Status()));
    ASSERT_TRUE(PumpUntil([&] { return window.finished.size() == 4; }));
    // The text of an exception ends up in the result instead of ending the thread. A message left
    // by a successful send replaces the usual success text, hence "1 Oak: out of paper".
    EXPECT_EQ(window.finished, (Texts{"0 Harbour: no memory", "0 Oak: out of paper", "1 Oak: out of paper", kFailure}));
}

TEST(Dispatch, AWorkOrderIsDoneAfterItsLastSet) {
    const CDeviceInfo oak = Printer("Oak");
    for (const bool firstFails : {false, true}) {
        FakeShop shop;
        // Only the first send can fail, and only in the second round. No message is set, so the
        // manager has to supply its own text.
        shop.onSend = [&](CDispatchInfo&, std::string&) { return shop.sent.size() > 1 || !firstFails; };
        Listener window;
        CDispatchManager manager(shop.Steps());
        // Both sets share this one object, and its number must equal the number of sets posted. It
        // lets the manager tell the last set from the earlier ones, so that the order as a whole
        // is reported once.
        const auto open = std::make_shared<OpenSets>(2);
        DispatchItems batch;
        for (const char* name : {"a", "b"}) {
            batch.push_back(Job(kDispatchPrint, &oak, {name}, window.Status()));
            batch.back()->owner = window.receiver.Handle();
            batch.back()->jobPath = "/queue/Order.dwo";
            batch.back()->openSets = open;
            batch.back()->setName = std::string("Set ") + name;
        }
        manager.PostBatch(std::move(batch));
        ASSERT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
        // The second set goes out even when the first one has failed.
        EXPECT_EQ(shop.sent.size(), 2u);
        // One result stands for both sets. After a failure it lists by name which set arrived and
        // which did not, so the set names must be given above.
        EXPECT_EQ(
            window.finished,
            Texts{firstFails ? "0 Oak: the job was not sent.\nNot sent, or not whole: Set a\nSent: Set b" : kSuccess});
        EXPECT_EQ(window.done, Texts{firstFails ? "0 /queue/Order.dwo" : "1 /queue/Order.dwo"});
    }
}

TEST(Dispatch, CopiesAreSharedOutAndAFailingPrinterIsNamed) {
    const CDeviceInfo oak = Printer("Oak"), elm = Printer("Elm"), nobody = Printer("Nobody", kPrinterNoFamily);
    // Sends 7 copies to the listed printers. A new item is built each time because Dispatch takes
    // it over.
    const auto send = [&](FakeShop& shop, std::initializer_list<const CDeviceInfo*> devices) {
        auto item = Job(kDispatchPrint, &oak, {"a"});
        item->settings.copies = 7;
        for (const CDeviceInfo* device : devices) item->AddDevice(*device);
        return Dispatch(std::move(item), shop);
    };
    FakeShop shop;
    EXPECT_EQ(send(shop, {&oak, &elm}).finished, kSuccess);
    // 7 over 2 printers is 3 each with 1 left for the first, so Oak prints 4 and Elm 3.
    EXPECT_EQ(shop.sent, (Texts{"Oak x4: a", "Elm x3: a"}));

    FakeShop withoutElm;
    // Fails by device name rather than by count, so Oak's share has already gone out when Elm
    // refuses. The result must then tell what was sent before.
    withoutElm.onSend = [&](CDispatchInfo& item, std::string& message) {
        message = item.device->DeviceName + ": out of paper";
        return item.device->DeviceName != "Elm";
    };
    EXPECT_EQ(send(withoutElm, {&oak, &elm}).finished, "0 Elm: out of paper\nSent before: the sets for Oak");

    FakeShop untouched;  // when one of them takes nothing at all
    // Oak comes first in the list and could print, yet nothing goes to it: the devices are checked
    // before the first send, so a job that can't be completed doesn't leave half its copies
    // behind.
    EXPECT_EQ(send(untouched, {&oak, &nobody}).finished, "0 Nobody: nothing can be sent to this kind of device.");
    EXPECT_TRUE(untouched.sent.empty());
}

TEST(Dispatch, EachPrinterGetsWhatItTakesAloneAndNothingIsPreparedInVain) {
    CDeviceInfo oak = Printer("Oak"), elm = Printer("Elm"), fir = Printer("Fir", kPrinterHp), ash = Printer("Ash"),
                roz = Printer("Roz", kPrinterRoz), yew = Printer("Yew");
    // Can't equal Oak's value as long as that is not negative, so files prepared for Oak don't fit
    // Yew.
    yew.MaxResolution = 2 * oak.MaxResolution + 600;
    ash.UseWindowsDriver = true;
    ash.WindowsSharedPrinter = "plotter";
    for (const bool available : {true, false}) {
        FakeShop shop;
        DispatchSteps steps = shop.Steps();
        std::string prepared;
        // The first capture copies the step before the assignment replaces it. Without that copy
        // the wrapper would call itself without end.
        steps.prepareFiles = [&, prepare = steps.prepareFiles](CDispatchInfo& item, JobFileList& output, bool names,
                                                               const SendPreparedFile& send) {
            prepared += item.device->DeviceName + " ";
            return prepare(item, output, names, send);
        };
        // Uses the real factory in place of the fake one, since it is the real one that refuses
        // ROZ printers.
        if (!available) steps.createDispatcher = CreateDispatcher;
        Listener window;
        CDispatchManager manager(steps);
        auto item = Job(kDispatchPrint, &oak, {"a"}, window.Status());
        // One copy for each of the five printers, so every printer takes part.
        item->settings.copies = 5;
        for (const CDeviceInfo* device : {&oak, &elm, &yew, &fir, &ash}) item->AddDevice(*device);
        // Replaces Oak after the list is complete, which leaves four printers that could have been
        // served.
        if (!available) item->devices[0] = std::make_unique<CDeviceInfo>(roz);
        manager.PostJob(std::move(item));
        ASSERT_TRUE(PumpUntil([&] { return !window.finished.empty(); }));
        EXPECT_EQ(window.finished[0], available ? kSuccess : "0 Sending to ROZ printers is not available.");
        // Elm is missing because it takes the files prepared for Oak. Yew differs in resolution,
        // Fir in family, and Ash prints through the driver, so each of these needs its own. When
        // one printer is refused, nothing is prepared for the others either.
        EXPECT_EQ(prepared, available ? "Oak Yew Fir Ash " : "");
        EXPECT_EQ(shop.sent, available ? (Texts{"Oak x1: a", "Elm x1: a", "Yew x1: a", "Fir x1: a", "driver plotter"}) : Texts());
    }
}

TEST(Dispatch, OnlyPreparedFilesAreDeleted) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "test").Value();
    // A real file is needed here, as the checks below look at the disk.
    ASSERT_TRUE(SaveWholeFile(JoinPath({folder, "plan.plt"}), "IN;"));
    const CDeviceInfo oak = Printer("Oak");
    for (const bool direct : {false, true}) {
        for (const bool retained : {false, true}) {
            SCOPED_TRACE(direct ? "direct" : retained ? "retained" : "prepared");
            FakeShop shop;
            std::string sentFrom;
            shop.onSend = [&](CDispatchInfo& sent, std::string&) {
                // Noted during the send, because the folder of prepared files may be gone once the
                // job has ended.
                sentFrom = ReadField(sent.files.front()->record->folder);
                return true;
            };
            auto item = Job(kDispatchPrint, &oak, {"plan.plt"});
            WriteField(item->files.front()->record->folder, folder);
            // A passthru job sends the original from its own folder. Otherwise the record points
            // to a prepared copy elsewhere by the time of the send.
            item->target.passthru = direct;
            item->retainTemporaryFiles = retained;
            Dispatch(std::move(item), shop);
            EXPECT_EQ(sentFrom == folder, direct);
            // A direct send leaves its file because that is the original, and a retained one
            // because it was asked to. Only the plain prepared copy has to be gone.
            EXPECT_EQ(FileExists(JoinPath({sentFrom, "plan.plt"})), direct || retained);
            EXPECT_TRUE(FileExists(JoinPath({folder, "plan.plt"})));
            // Retained copies are left to whoever asked for them, here the test. After a direct
            // send sentFrom is the source folder, which the next rounds still need.
            if (retained && !direct) DeleteFolder(sentFrom);
        }
    }
    DeleteFolder(folder);
}

TEST(Dispatch, DebugModeKeepsWhatWasPreparedInItsFolder) {
    const CDeviceInfo oak = Printer("Oak");
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "debug").Value();
    FakeShop shop;
    auto item = Job(kDispatchPrint, &oak, {"plan.plt"});
    item->debugMode = true;
    // Nothing here creates this folder, so the dispatch has to. The walk below throws if it is
    // missing.
    item->debugFolder = folder + "new";
    Dispatch(std::move(item), shop);
    std::vector<std::string> kept;
    // Looks into subfolders as well, so the check doesn't depend on how deep the file is kept.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder + "new"))
        if (!entry.is_directory()) kept.push_back(entry.path().filename());
    EXPECT_EQ(kept, Texts{"plan.plt"});
    DeleteFolder(folder);
}

TEST(Dispatch, CancelAndStopEndARunningSend) {
    const CDeviceInfo oak = Printer("Oak");
    FakeShop shop;
    std::atomic<bool> sending = false;
    // Blocks until the job is cancelled and then reports failure. The result must still be the
    // text for a cancelled job, not the one for a failed job.
    shop.onSend = [&](CDispatchInfo& item, std::string&) {
        sending = true;
        while (!item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return false;
    };
    Listener first, second, third;
    CDispatchManager manager(shop.Steps());
    manager.PostJob(Job(kDispatchPrint, &oak, {"a"}, first.Status()));
    DispatchItems batch;
    for (const Listener* window : {&second, &third})
        batch.push_back(Job(kDispatchPrint, &oak, {"b"}, window->Status()));
    manager.PostBatch(std::move(batch));
    // Waits for a send to begin and clears the flag in the same step, so that the next wait can
    // only be ended by the next send.
    ASSERT_TRUE(PumpUntil([&] { return sending.exchange(false); }));
    *first.cancelled = true;
    // The second send has begun, so the first job is over and its result must have arrived.
    ASSERT_TRUE(PumpUntil([&] { return sending.exchange(false); }));
    EXPECT_EQ(first.finished, Texts{kCancelled});

    manager.Stop();  // the event loop stands still meanwhile
    // Stop cancels only the running job. The third, still waiting in the same batch, gets no
    // result and is kept.
    EXPECT_EQ(second.finished, Texts{kCancelled});
    EXPECT_TRUE(third.finished.empty());
    // Changed only while the manager is stopped, so no send can be using the function at that
    // moment.
    shop.onSend = nullptr;
    manager.Start();  // goes on with the rest of the batch
    ASSERT_TRUE(PumpUntil([&] { return !third.finished.empty(); }));
    EXPECT_EQ(third.finished, Texts{kSuccess});
}

namespace {

/// Hot-folder jobs that become files. Each waits until so many are being prepared and then for its turn.
struct FileShop {
    // Guards tries and placed, since several jobs run the step at the same time.
    std::mutex mutex;
    Texts placed;
    std::map<std::string, int> tries;
    // preparing only ever goes up. Once it has reached together, later jobs pass without waiting.
    std::atomic<int> preparing = 0, together = 3;

    DispatchSteps Steps() {
        DispatchSteps steps;
        steps.printToFile = [this](CDispatchInfo& item) -> Status {
            // Read before the erase below. A second try must get the item back as it was posted,
            // otherwise the name would now be "b" and the wrong job would be counted and placed.
            const std::string name = ReadField(item.files.front()->record->name);
            item.files.erase(item.files.begin());  // as the work changes them
            // The lambda holds the lock just for the count, so the waits below don't keep other
            // jobs out.
            const int tried = [&] {
                const std::lock_guard lock(mutex);
                return ++tries[name];
            }();
            // The first try comes to nothing, and the job is still expected to be placed when a
            // later try succeeds. It returns before the count, so it doesn't help the others over
            // their threshold.
            if (name == "early" && tried == 1) return Error{"The share is away."};
            ++preparing;
            while (preparing < together && !item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            // Gives false when the job is cancelled while it waits. Everything after this line
            // happens in the order of posting.
            if (!item.AwaitTurn()) return CancelledByOperator();
            // Taken only after the turn has come. A job that held the lock while waiting would
            // block the one whose turn it is.
            const std::lock_guard lock(mutex);
            placed.push_back(name);
            return {};
        };
        return steps;
    }
    static std::unique_ptr<CDispatchInfo> Job(const std::string& name, const Listener& window) {
        // The leading colons are needed because this function hides the free one of the same name.
        // The second file remains when the step erases the first.
        auto item = ::Job(kDispatchToFile, nullptr, {name, "b"}, window.Status());
        // Marks the job as one from a hot folder, which may be prepared before its turn.
        item->unattended = true;
        return item;
    }
};

}  // namespace

TEST(Dispatch, HotFolderJobsArePreparedSideBySideAndPlacedInTheirOrder) {
    FileShop shop;
    Listener window, cancelled;
    *cancelled.cancelled = true;
    CDispatchManager manager(shop.Steps());
    DispatchItems batch;
    // With together at 3, the first job can't get past its wait unless 2 and 3 are being prepared
    // at the same time.
    for (const char* name : {"1", "2", "3", "early"}) batch.push_back(FileShop::Job(name, window));
    batch.push_back(FileShop::Job("cancelled", cancelled));
    batch.push_back(FileShop::Job("away", window));
    // This job fails because its job file doesn't exist, and it must not hold up the one behind
    // it.
    batch.back()->jobPath = "/no/such/job.pjt";
    batch.push_back(FileShop::Job("4", window));
    manager.PostBatch(std::move(batch));
    // Six and not seven, because the cancelled job reports to its own listener.
    ASSERT_TRUE(PumpUntil([&] { return window.finished.size() == 6; }));
    EXPECT_EQ(shop.placed, (Texts{"1", "2", "3", "early", "4"}));
    // Results keep the order too: four jobs come before the missing one, so it has index 4.
    EXPECT_EQ(window.finished[4].substr(0, 1), "0");
    EXPECT_EQ(cancelled.finished, Texts{kCancelled});
}

TEST(Dispatch, WhatWasPreparedAheadWaitsForTheNextStart) {
    FileShop shop;
    // Three jobs can never reach this number, so each one stays in its wait until it is cancelled.
    shop.together = 100;
    Listener window;
    CDispatchManager manager(shop.Steps());
    for (const char* name : {"1", "2", "3"}) manager.PostJob(FileShop::Job(name, window));
    ASSERT_TRUE(PumpUntil([&] { return shop.preparing > 0 && !window.texts.empty(); }));
    manager.Stop();
    // Only the job whose turn it was is reported as cancelled. The ones being prepared ahead are
    // broken off without a result and stay in the queue.
    EXPECT_EQ(window.finished, Texts{kCancelled});
    EXPECT_TRUE(shop.placed.empty());
    // Opens the gate: no count is below 0, so the jobs no longer wait for each other.
    shop.together = 0;
    manager.Start();
    ASSERT_TRUE(PumpUntil([&] { return window.finished.size() == 3; }));
    // Job 1 has had its result and is not taken up again.
    EXPECT_EQ(shop.placed, (Texts{"2", "3"}));
}

TEST(Dispatch, NothingIsPreparedAheadOnAFullDisk) {
    FileShop shop;
    // The jobs must not wait for company here, since they are expected to run one at a time.
    shop.together = 0;
    std::atomic<int> ahead = 0;
    DispatchSteps steps = shop.Steps();
    steps.printToFile = [&, place = steps.printToFile](CDispatchInfo& item) {
        // A job that starts without its turn is being prepared ahead, which must not happen when
        // the temporary folder has no room.
        if (!item.HasTurn()) ++ahead;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the next ones could begin
        return place(item);
    };
    Listener window;
    CDispatchManager manager(steps);
    DispatchItems batch;
    for (const char* name : {"1", "2", "3"}) {
        batch.push_back(FileShop::Job(name, window));
        batch.back()->temporaryFolder = "/proc";  // has no room
        WriteField(batch.back()->files.back()->record->paperSize, "24x36");
    }
    manager.PostBatch(std::move(batch));
    ASSERT_TRUE(PumpUntil([&] { return window.finished.size() == 3; }));
    EXPECT_EQ(shop.placed, (Texts{"1", "2", "3"}));
    EXPECT_EQ(ahead, 0);
}

TEST(Dispatch, StopFromWithinAStatusMessageAndAClosedWindow) {
    const CDeviceInfo oak = Printer("Oak");
    FakeShop shop;
    Listener last;
    CDispatchManager manager(shop.Steps());
    auto window = std::make_unique<Listener>();
    // Stops the manager from inside its own message, so Stop must not wait for that message to be
    // dealt with.
    window->onStatus = [&] { manager.Stop(); };
    manager.PostJob(Job(kDispatchPrint, &oak, {"a"}, window->Status()));
    ASSERT_TRUE(PumpUntil([&] { return !window->finished.empty(); }));
    EXPECT_EQ(window->finished, Texts{kCancelled});

    // Otherwise the next status message would stop the manager again.
    window->onStatus = nullptr;
    // Closes the window on the UI thread in the middle of its own send. The job's remaining
    // messages then have no receiver, and the manager has to cope with that.
    shop.onSend = [&](CDispatchInfo&, std::string&) { return CallOnUi([&] { window.reset(); }); };
    // Posting is enough to get the stopped manager going again, without a call to Start.
    manager.PostJob(Job(kDispatchPrint, &oak, {"b"}, window->Status()));
    manager.PostJob(Job(kDispatchQueue, nullptr, {"c"}, last.Status()));
    // The second job reports to another window, so its result proves that the thread outlived the
    // closed one.
    ASSERT_TRUE(PumpUntil([&] { return !last.finished.empty(); }));
    EXPECT_EQ(shop.sent, Texts{"Oak x1: b"});
}

TEST(Dispatch, TheNoteOfAJobTellsWhereItWentUntilItIsThere) {
    // Joins the texts of all notes on disk, so it can be asked both during the send and after it.
    const auto notes = [] {
        std::string all;
        TakenFiles file(JoinPath({DataFolder(), "sends.taken"}));
        for (const auto& [key, text] : file.Read()) all += text;
        return all;
    };
    DispatchSteps steps;
    std::atomic<bool> begun = false;
    std::string during;
    steps.printToFile = [&](CDispatchInfo& item) -> Status {
        // Written before begun is set and read only after begun was seen, so the string needs no
        // lock.
        during = notes();
        begun = true;
        while (!item.Cancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return {};  // the last file took its place all the same
    };
    Listener window;
    CDispatchManager manager(steps);
    auto item = Job(kDispatchToFile, nullptr, {"a"}, window.Status());
    item->target.outputFolder = "/plots/out";
    item->note = std::make_unique<SendNote>("Cellar");
    manager.PostJob(std::move(item));
    ASSERT_TRUE(PumpUntil([&] { return begun.load(); }));
    manager.Stop();
    // The note reads as broken off while the job is still running, so it would be true if the
    // program ended right there.
    EXPECT_NE(during.find("\"Cellar\" was broken off on its way to /plots/out"), std::string::npos) << during;
    // The step reported success in spite of the cancel, so the job has arrived and its note must
    // be gone.
    EXPECT_EQ(notes().find("Cellar"), std::string::npos) << notes();
}

TEST(Dispatch, TrackingClientsGetTheRecordOfWhatWasSent) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "tracking").Value();
    // The plugin gets a folder of its own, where it also leaves the calls file that is read below.
    std::filesystem::copy(TRACKING_PLUGIN, folder);
    const CDeviceInfo oak = Printer("Oak");
    FakeShop shop;
    // The first send fails and the second succeeds, so only file b may show up in the record.
    shop.onSend = [&](CDispatchInfo&, std::string&) { return shop.sent.size() > 1; };
    Listener window;
    CDispatchManager manager(shop.Steps());
    manager.SetTrackingEnabled(1);
    manager.Start(
        {.trackingFolder = folder, .applicationName = "Dravik Server", .version = "1.0.0", .trackingFiles = {}});
    for (const char* name : {"a", "b"}) manager.PostJob(Job(kDispatchPrint, &oak, {name}, window.Status()));
    ASSERT_TRUE(PumpUntil([&] { return window.finished.size() == 2; }));
    // The calls are read only after this, because the closing call is expected as the last entry.
    manager.Stop();  // the clients have all they were promised
    const std::string calls = ReadWholeFile(JoinPath({folder, "calls"})).Value();
    EXPECT_EQ(calls.find("<file name=\"a\""), std::string::npos) << "it was not printed";
    EXPECT_NE(calls.find("\nprint 1 <printinfo>"), std::string::npos);
    EXPECT_NE(calls.find("<file name=\"b\""), std::string::npos);
    EXPECT_TRUE(calls.ends_with("close 1 \n"));
    DeleteFolder(folder);
}
