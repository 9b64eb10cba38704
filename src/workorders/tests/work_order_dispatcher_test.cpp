/*
 * Runs the dispatcher on real packages in a temporary folder and checks what arrives, what is
 * posted and what stays on disk. The fixture writes an order, lends the dispatcher a set of
 * services and keeps what these receive: posted items land in one member, and the answer to the
 * question for a target comes from another. Remote tests set up one destination first and then
 * read the folder behind a test server. Printer tests look at the posted items, and the last one
 * passes them on to a dispatch manager with fake steps.
 */
#include "workorders/work_order_dispatcher.h"

#include <gmock/gmock.h>

#include "core/archiver.h"
#include "core/settings.h"
#include "devices/device_record.h"
#include "dispatch/tests/fake_steps.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "kits/tests/servers.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/threads.h"
#include "testing/refusals.h"
#include "workorders/client_destinations.h"
#include "workorders/summary_pages.h"
#include "workorders/tests/order_fixture.h"
#include "workorders/work_order_generator.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Each test builds its own dispatcher from the members below. A helper that fails an expectation
// still returns, so the test goes on with whatever path it got.
class WorkOrderDispatcher : public OrderTest {
protected:
    /// The package of an order in the folder for temporary files, where submitted orders lie.
    std::string Submit(_tagWorkOrderData& order, const std::string& name = "Order [1]") const {
        // Replace lets a test submit under the same name again and again, as the loops below do.
        CDvWorkOrderGenerator generator;
        EXPECT_TRUE(generator.GenerateWorkOrder(CSettingsManager().GetTempPath(), name, order,
                                                CDvWorkOrderGenerator::OlderPackage::Replace))
            << generator.GetErrorText();
        return generator.GetWorkOrderPath();
    }
    std::string SubmitOne() const {
        _tagWorkOrderData order;
        // The last argument lists how many sets each recipient gets, here one recipient with two.
        AddSet(order, "Plans", SaveJob("Job", List(File("plan.plt"))), {2});
        return Submit(order);
    }
    /// One shop whose server has this address.
    void Serve(const std::string& address, const std::string& folder, const std::string& password = "secret") {
        // The same shop.ini is overwritten by each call, so the list holds a single destination
        // and index 0 means the latest one.
        _tagClientDestInfo shop;
        shop.Upload.FtpAddress = address;
        shop.Upload.FtpUserName = "shop";
        shop.Upload.FtpPassword = password;
        shop.Upload.FtpFolder = folder;
        std::filesystem::create_directories(own.In("shops"));
        ASSERT_TRUE(CClientDestManager::SaveDestination(own.In("shops/shop.ini"), shop));
        // The path has to be in the settings before the load, which takes no folder as an
        // argument.
        CSettingsManager().SetDestinationsPath(own.In("shops"));
        ASSERT_TRUE(destinations.LoadClientDestinations());
    }
    static void ExpectOrder(const std::string& archive) {
        // The order file lies at the root of the archive and each job in a folder of its own.
        // Contains leaves room for further entries.
        std::vector<std::string> names;
        EXPECT_TRUE(CArchiver::GetFilesInZip(archive, names));
        EXPECT_THAT(names, Contains("Order [1].dwo"));
        EXPECT_THAT(names, Contains("Job/plan.plt"));
    }

    // The order of these members matters: locations is built from database, and services keeps
    // references to locations and destinations, so it has to come after them.
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CClientDestManager destinations;
    // Replaced as a whole by each successful printer dispatch, also by an empty batch. A dispatch
    // that fails earlier leaves the previous items here.
    std::vector<std::unique_ptr<CDispatchInfo>> posted;
    SendToChoice chosen;
    // The second function plays the operator who picks a target and confirms; it is asked only
    // when the queue's settings are not used.
    WorkOrderServices services{[this](auto items) { posted = std::move(items); }, locations, destinations,
                               [this](SendToChoice& target) {
                                   target = chosen;
                                   return true;
                               }};
};

// Sends the same order to three spellings of a folder and expects the package to be gone from the
// temporary folder each time.
TEST_F(WorkOrderDispatcher, SendsTheWholePackageByFtp) {
    const TestServer server("ftp", out.path);
    std::filesystem::create_directories(out.In("in/new"));
    // The first two spellings both mean the server's root; the third mixes blanks and both kinds
    // of slashes and still has to end up in in/new.
    for (const char* folder : {"", "/", " \\in\\new/ "}) {
        SCOPED_TRACE(folder);
        Serve(server.Address(), folder);
        const std::string package = SubmitOne();
        CWorkOrderDispatcher dispatcher(services, package);
        EXPECT_TRUE(dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, 0, false)) << dispatcher.GetMessage();
        // After a successful send neither the package's folder nor the archive made from it may
        // stay behind.
        EXPECT_FALSE(FileExists(GetFilePart(package, FilePart::Folder)));
        EXPECT_FALSE(FileExists(CSettingsManager().GetTempPath() + "Order [1].zip"));
    }
    // Two uploads reach the root under one name, so the second becomes "Order [1] (2).zip" and
    // does not overwrite the first. The third is alone in in/new and keeps its name.
    EXPECT_THAT(Names(out.path), ElementsAre("Order [1] (2).zip", "Order [1].zip", "in/new/Order [1].zip"));
    ExpectOrder(out.In("in/new/Order [1].zip"));
}

// One package serves all the cases, which works only because each failure leaves it in place.
TEST_F(WorkOrderDispatcher, KeepsWhatCouldNotBeSent) {
    TestServer ftp("ftp", out.path), web("http", out.path);
    const std::string package = SubmitOne();
    struct Case {
        std::string address;
        const char *password, *message;
    };
    // A refused login, two answers other than success and an address where no server is expected
    // to listen. The 307 shows that a redirect counts as a failure and is not followed.
    for (const Case& c : {Case{ftp.Address(), "wrong", "Failed to connect to remote location"},
                          {"http://" + web.Address() + "/500", "", "answered 500"},
                          {"http://" + web.Address() + "/307", "", "answered 307"},
                          {"http://127.0.0.1:1/", "", "web upload failed"}}) {
        SCOPED_TRACE(c.address);
        Serve(c.address, "", c.password);
        CWorkOrderDispatcher dispatcher(services, package);
        EXPECT_FALSE(dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, 0, false));
        EXPECT_THAT(dispatcher.GetMessage(), HasSubstr(c.message));
        EXPECT_TRUE(FileExists(package));
    }
    // The operator cancels.
    for (const std::string& address : {ftp.Address(), "http://" + web.Address() + "/"}) {
        SCOPED_TRACE(address);
        Serve(address, "");
        CWorkOrderDispatcher dispatcher(services, package);
        // Set after the dispatcher is built, which by then holds the event of this name and so
        // sees the signal through its own handle.
        WaitEvent::Named(kWorkOrderCancelEvent, false)->Set();
        EXPECT_FALSE(dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, 0, false));
        EXPECT_TRUE(FileExists(package));
    }
    // With one destination loaded only index 0 exists. Both neighbours find no shop and end in the
    // general error at the bottom of DispatchWorkOrder.
    for (const int index : {-1, 1}) {
        CWorkOrderDispatcher dispatcher(services, package);
        EXPECT_FALSE(dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, index, false));
        EXPECT_EQ(dispatcher.GetMessage(), "Unexpected error");
    }
}

// Refuses the first file operation in the temporary folder, then the second and so on, first
// singly and then with all that follow. Whatever is hit, the order must be either sent whole or
// left exactly as it was.
TEST_F(WorkOrderDispatcher, IsSentOrStaysWhateverIsRefused) {
    const TestServer server("ftp", out.path);
    Serve(server.Address(), "");
    for (const bool lasting : {false, true}) {
        for (int n = 1;; ++n) {
            // Ends the test should the refusals never run out.
            ASSERT_LT(n, 1000);
            // A new package for each round, since a successful send removes the old one.
            const std::string package = SubmitOne(), folder = FolderOfFile(package);
            const auto before = Names(folder);
            CWorkOrderDispatcher dispatcher(services, package);
            bool sent = false;
            std::string what;
            {
                const Refusal refusal(CSettingsManager().GetTempPath(), n, lasting);
                sent = dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, 0, false);
                what = refusal.What();
            }
            SCOPED_TRACE(Format("%d%s: ", n, lasting ? " and all after it" : "") + what);
            // No state in between is accepted: a sent order has an archive and no message, an
            // unsent one has a message, no archive and the same files as before.
            EXPECT_EQ(dispatcher.GetMessage().empty(), sent);
            EXPECT_EQ(FileExists(out.In("Order [1].zip")), sent);
            if (sent) ExpectOrder(out.In("Order [1].zip"));
            else EXPECT_EQ(Names(folder), before);
            // Otherwise the next upload would find the name taken and arrive as "Order [1]
            // (2).zip". Removing a file that isn't there is no error.
            std::filesystem::remove(out.In("Order [1].zip"));
            // Nothing was refused, so n lies beyond the last operation and the send must have
            // succeeded.
            if (what.empty()) {
                EXPECT_TRUE(sent);
                break;
            }
        }
    }
}

// Covers the upload by POST, the note that is kept while a transfer runs, and an order outside the
// temporary folder, which has to survive its own success.
TEST_F(WorkOrderDispatcher, UploadsToAWebServer) {
    const TestServer server("http", out.path);
    Serve("http://" + server.Address() + "/in", "");
    const std::string package = SubmitOne();
    // An order that lies with the operator's own files stays there.
    std::filesystem::rename(GetFilePart(package, FilePart::Folder), own.In("Order [1]"));
    std::string noted;  // for the next start, should the program be ended now
    // Reads the note whenever the dispatcher reports to this window, thus while the order is under
    // way. Looking only after the dispatch would be too late to prove that the note was there
    // during the transfer.
    MessageReceiver window([&](WindowMessage&) -> intptr_t {
        if (const auto notes = ReadWholeFile(JoinPath({DataFolder(), "sends.taken"}))) noted += notes.Value();
        return 0;
    });
    // The null pointer means that there is no cancel flag, so only the named event could stop this
    // transfer.
    CWorkOrderDispatcher dispatcher(services, own.In("Order [1]/Order [1].dwo"), {window.Handle(), nullptr});
    EXPECT_TRUE(dispatcher.DispatchWorkOrder(kWorkOrderToClientDestination, 0, false)) << dispatcher.GetMessage();
    EXPECT_THAT(noted, HasSubstr("\"Order [1]\" was broken off on its way to http://" + server.Address()));
    ExpectOrder(out.In("Order [1].zip"));
    EXPECT_TRUE(FileExists(own.In("Order [1]/Order [1].dwo")));
    const std::string head = ReadWholeFile(out.In("head")).Value();
    // The archive's name travels percent-encoded in the query: the blank becomes %20, "[" becomes
    // %5B and "]" becomes %5D.
    EXPECT_THAT(head, testing::StartsWith("POST /in?filename=Order%20%5B1%5D.zip HTTP/1.1\n"));
    for (const char* line :
         {"User-Agent: ZED_OVUR_UZUDODEVO_DAVA\n", "Accept: */*\n", "Accept-Encoding: gzip, deflate\n"})
        EXPECT_THAT(head, HasSubstr(line));
}

// Checks the number of copies for each set and, for the Kestrin folder, that no two sets share a
// job number.
TEST_F(WorkOrderDispatcher, PrintsEachSetForItsRecipients) {
    const auto printer = std::make_shared<CDeviceInfo>();
    struct Case {
        std::vector<std::vector<int>> sets;
        std::vector<int> copies;
    };
    chosen.options.backToFront = true;
    chosen.options.kestrinFolder = out.path + "/";
    chosen.options.kestrinJobNumber = "00000017";
    // The counter starts at the number that the operator chose, so a second set has to get a
    // different one from it.
    out.Put("LATEST.NUM", "00000017");
    // Each inner list holds one set's recipients. A lone set without recipients is printed once; a
    // recipient with 0 sets gives no item at all; 2 and 3 add up to 5. In an order of two sets,
    // the one without recipients or with 0 is left out, and {1}, {2} gives two items.
    for (const Case& c :
         {Case{{{}}, {1}}, {{{0}}, {}}, {{{2, 3}}, {5}}, {{{1}, {}}, {1}}, {{{0}, {4}}, {4}}, {{{1}, {2}}, {1, 2}}}) {
        _tagWorkOrderData order;
        for (size_t i = 0; i < c.sets.size(); ++i)
            AddSet(order, "Set" + std::to_string(i), SaveJob("Job", List(File("plan.plt"))), c.sets[i]);
        chosen.device = printer;
        const std::string package = Submit(order);
        for (const int kind : {kDispatchPrint, kDispatchKestrinFolder}) {
            SCOPED_TRACE(kind);
            chosen.options.destinationKind = kind;
            CWorkOrderDispatcher dispatcher(services, package);
            // True also for the order whose only recipient wants 0 sets; the batch is then empty.
            ASSERT_TRUE(dispatcher.DispatchWorkOrder(kWorkOrderToPrinter, -1, false)) << dispatcher.GetMessage();
            std::vector<int> copies;
            std::set<std::string> numbers;
            for (const auto& item : posted) {
                copies.push_back(item->settings.copies);
                numbers.insert(item->target.kestrinJobNumber);
                EXPECT_TRUE(item->settings.backToFront);
                // All items share one counter, which starts at the number of sets really posted,
                // not at the number in the order.
                EXPECT_EQ(item->openSets->count, static_cast<int>(posted.size()));
            }
            EXPECT_EQ(copies, c.copies);
            // Numbers count only for the Kestrin folder. There the first set keeps the chosen one
            // and the next takes its number from the counter file.
            EXPECT_TRUE(kind == kDispatchPrint || numbers.size() == posted.size());
        }
    }
}

// Checks that the letter comes out before the drawings in both printing orders, and which options
// come from the queue and which from the job.
TEST_F(WorkOrderDispatcher, TransmittalComesFirst) {
    _tagWorkOrderData order;
    const std::string job = SaveJob("Job", List(File("a.plt"), File("b.plt")));
    // Contradicts the queue's setting below, to show that the job's wish wins when printing.
    ASSERT_TRUE(ChangeJobSettings(job, [](_tagJobSettings& settings) { settings.backToFront = 1; }));
    AddSet(order, "Plans", job, {1});
    order.FormUserName = "Bob";
    const std::string package = Submit(order);
    QueueOptions queue;
    queue.destinationKind = kDispatchToFile;
    queue.roll = 3;
    queue.outputFolder = out.path;
    queue.jobNameSubfolder = true;
    queue.mediaBin = "Roll 2";
    queue.backToFront = false;
    const CDeviceInfo printer;
    for (const int kind : {kDispatchPrint, kDispatchToFile}) {
        queue.destinationKind = kind;  // the job says back to front, which files never are
        CWorkOrderDispatcher dispatcher(services, package, {}, &queue, &printer);
        dispatcher.TransmittalPath = Put("letter.pdf", MakeSummaryPdf("letter", false, "17", 600, 800));
        ASSERT_TRUE(dispatcher.DispatchWorkOrder(kWorkOrderToPrinter, -1, true)) << dispatcher.GetMessage();
        ASSERT_EQ(posted.size(), 1u);
        const CDispatchInfo& item = *posted[0];
        std::vector<std::string> names;
        for (const auto& file : item.files) names.push_back(ReadField(file->record->name));
        // Back to front, the list holds a.plt, b.plt, letter.pdf and is printed from its end, so
        // reversing it gives the order on paper: letter, b, a. For files the list itself starts
        // with the letter.
        if (kind == kDispatchPrint) std::ranges::reverse(names);
        EXPECT_EQ(names, (std::vector<std::string>{"letter.pdf", kind == kDispatchPrint ? "b.plt" : "a.plt",
                                                   kind == kDispatchPrint ? "a.plt" : "b.plt"}));
        EXPECT_EQ(item.settings.backToFront, kind == kDispatchPrint);
        EXPECT_EQ(item.target.mediaBin, "Roll 2");
        EXPECT_EQ(item.settings.roll, 3);
        // The item names the order file, not the job file of the set.
        EXPECT_EQ(item.jobPath, package);
        if (kind == kDispatchPrint) continue;
        // Made of sender, package and job. A queue asks for this folder by jobNameSubfolder.
        EXPECT_EQ(item.target.outputFolder, out.In("Bob_Order [1]_Job"));
        EXPECT_TRUE(IsDirectory(item.target.outputFolder));
    }
    queue.destinationKind = kDispatchFtp;
    // The kind of queue is checked before the device, so the missing device plays no part in this
    // message.
    CWorkOrderDispatcher refused(services, package, {}, &queue);
    EXPECT_FALSE(refused.DispatchWorkOrder(kWorkOrderToPrinter, -1, true));
    EXPECT_THAT(refused.GetMessage(), HasSubstr("can only be sent"));
}

// Follows a set through the manager to the log, where only the drawing may be counted although the
// letter is printed too.
TEST_F(WorkOrderDispatcher, ASetIsBilledWithoutTheTransmittal) {
    auto drawing = CreateJobFileDef("1.0");
    // HP-GL has 1016 units to the inch, so 30480 by 42672 is a drawing of 30 by 42 inches.
    ASSERT_TRUE(InitJobFileFromPath(Put("a.plt", "IN;SP1;PU0,0;PD30480,42672;SP0;"), *drawing));
    WriteField(drawing->record->paperSize, "30x42");
    _tagWorkOrderData order;
    AddSet(order, "Plans", SaveJob("Job", List(std::move(drawing))), {1});
    QueueOptions queue;
    queue.destinationKind = kDispatchPrint;
    const CDeviceInfo printer = Printer("Oak");
    CWorkOrderDispatcher dispatcher(services, Submit(order), {}, &queue, &printer);
    std::string letter;
    // Long enough to need a second page, which is why letter.pdf appears twice among the things
    // sent.
    for (int line = 0; line < 120; ++line) letter += "Line\r\n";
    dispatcher.TransmittalPath = Put("letter.pdf", MakeSummaryPdf(letter, false, "17", 792, 1224));
    ASSERT_TRUE(dispatcher.DispatchWorkOrder(kWorkOrderToPrinter, -1, true)) << dispatcher.GetMessage();

    FakeShop shop;
    DispatchSteps steps = shop.Steps();
    // The real preparation replaces the fake one, since the log needs the files' true pages and
    // sizes.
    steps.prepareFiles = ProcessJobFiles;
    CDispatchManager manager(std::move(steps));
    std::string folder;
    GetLogsFolder(folder);
    const std::string log = folder + FormatTime(LocalTimeNow(), "%m-%y") + ".csv";
    // The log is kept by month, so lines from earlier runs have to go before this one is checked.
    std::remove(log.c_str());
    ASSERT_EQ(posted.size(), 1u);
    // Logging, status and owner have to be set before PostBatch, which takes the items away.
    posted[0]->options |= kDispatchEnableJobLogging;
    Listener view;
    posted[0]->status = view.Status();
    posted[0]->owner = view.receiver.Handle();
    manager.PostBatch(std::move(posted));
    ASSERT_TRUE(PumpUntil([&] { return !view.done.empty(); }));
    // Stopped before the log is read, so that the manager no longer works on it.
    manager.Stop();
    EXPECT_THAT(shop.sent, ElementsAre("Oak x1: letter.pdf letter.pdf a.plt"));
    EXPECT_THAT(ReadWholeFile(log).Value(), HasSubstr("\"1\", \"30.00\", \"42.00\", \"9.00\""));
}

}  // namespace
