/*
 * Tries the Spooler and SpoolDocument against a real cupsd that each test starts for itself, with
 * its output going to files. The choice of papers is tested on hand-made queues without a server,
 * and two tests use a bare TCP server that hangs up or stays silent. Servers are declared before
 * the Spooler that uses them, so the Spooler goes first. Where the server or the background thread
 * finishes later than the call, the tests poll with a limit.
 */
#include "platform/print/spooler.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTcpServer>
#include <atomic>
#include <future>
#include <tuple>

#include "platform/print/tests/cups_server.h"

using namespace std::chrono_literals;

namespace {

// Only a view: the text must outlive it. A temporary passed within the same call to Write lives
// long enough.
std::span<const uint8_t> Bytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace

TEST(Spooler, TellsPrintersWithPapersSourcesAndResolutions) {
    const CupsServer server;
    Spooler spooler(server.Name());
    const PicturePtr picture = spooler.Refresh();
    // Four printers and the class "plotters", which is listed like a printer.
    ASSERT_EQ(picture->printers.size(), 5u) << picture->failure;
    EXPECT_EQ(picture->defaultPrinter, "raw");
    EXPECT_FALSE(picture->Find("refusing")->accepting);

    const PrinterQueue* plotter = picture->Find("PLOTTER");
    ASSERT_TRUE(plotter);
    EXPECT_EQ(plotter->description, "The plotter one");
    EXPECT_TRUE(plotter->accepting && plotter->colour && !plotter->stopped);
    EXPECT_EQ(plotter->resolutions, (std::vector{300, 600}));
    EXPECT_EQ(plotter->defaultResolution, 600);
    EXPECT_EQ(plotter->mostWidth, 9144);
    EXPECT_EQ(plotter->mostLength, 352806) << "the name of the largest paper has another length";
    // Wider than any tray paper but within the 9144 of the roll, so the length comes back as
    // asked.
    EXPECT_EQ(plotter->PaperFor(9000, 20000).length, 20000);
    const PrinterPaper a1{.id = 2, .keyword = "iso_a1_594x841mm", .name = "A1", .width = 5940, .length = 8410,
                          .left = 50, .top = 49, .right = 49, .bottom = 50};
    ASSERT_EQ(plotter->papers.size(), 3u);
    EXPECT_EQ(plotter->papers[1], a1);
    EXPECT_EQ(plotter->papers[2].left + plotter->papers[2].top, 0) << "full bleed";
    const PrinterQueue& either = *picture->Find("plotters");
    // The driver for "older" lacks A4 and Roll2, so the class keeps the plotter's papers from the
    // second on and its first source only.
    EXPECT_EQ(either.papers, std::vector(plotter->papers.begin() + 1, plotter->papers.end())) << "what both have";
    EXPECT_EQ(either.sources, std::vector(1, plotter->sources[0]));
    EXPECT_EQ(either.members, (std::vector<std::string>{"plotter", "older"}));
    EXPECT_TRUE(plotter->Works());
    EXPECT_THAT(picture->Find("refusing")->Works().Failure().text, testing::HasSubstr("takes no jobs"));
    EXPECT_EQ(*plotter->FindPaper(""), a1);
    EXPECT_EQ(*plotter->FindSource("roll 2"), (PrinterSource{2, "roll-2", "Roll 2"}));
    // Compares the pointers, not the contents: an unchanged answer must leave the same object in
    // place.
    EXPECT_EQ(spooler.Refresh(), picture) << "lists that show it are filled anew under the operator's hand";
}

TEST(Spooler, SheetsGetThePaperThatHoldsThem) {
    PrinterQueue trays, roll;
    // A1 stands before A3 on purpose of the check: a choice by list order instead of area would
    // give the wrong paper for 4000 x 2800.
    for (const auto& [name, width, length] : {std::tuple("A4", 2100, 2970), {"A1", 5940, 8410}, {"A3", 2970, 4200}})
        trays.papers.push_back({.keyword = name, .name = name, .width = width, .length = length});
    roll = trays;
    // The trays stay below the 4200 from which a printer counts as a roll, so they cut only what
    // no paper holds, up to 3300 x 12000.
    trays.mostWidth = 3300, trays.mostLength = 12000;
    roll.mostWidth = 9144, roll.mostLength = 910000, roll.leastWidth = 2000, roll.leastLength = 2000;
    struct Case {
        const char* name;
        int width, length;
        const char *tray, *roll;  // "": cut to size
    };
    // On the trays the strip is too long to cut at 30000 and falls back to the largest paper,
    // while the banner of 3000 x 10000 can be cut. At 10000 the last sheet is too wide even for
    // the roll, so both give A1.
    for (const Case& c : {Case{"a sheet", 2101, 2969, "A4", "A4"},
                          {"a turned one", 8411, 5940, "A1", "A1"},
                          {"between two", 4000, 2800, "A3", ""},
                          {"a strip", 30000, 3000, "A1", ""},
                          {"a banner", 10000, 3000, "", ""},
                          {"too wide", 12000, 10000, "A1", "A1"}}) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(trays.PaperFor(c.width, c.length).keyword, c.tray);
        const PrinterPaper cut = roll.PaperFor(c.width, c.length);
        EXPECT_EQ(cut.keyword, c.roll);
        if (*c.roll == 0) {
            EXPECT_EQ(std::pair(cut.width, cut.length),
                      std::pair(std::min(c.width, c.length), std::max(c.width, c.length)));
        }
    }
    // A4 would hold this sheet, but its area is well above the least cut of 2000 x 2000, so the
    // roll cuts.
    EXPECT_EQ(roll.PaperFor(1000, 1000).width, 2000);
}

TEST(Spooler, RawBytesReachThePrinterUnchanged) {
    const CupsServer server;
    Spooler spooler(server.Name());
    // Begins like two known printer languages, so a server that guessed the format and filtered
    // the data would change it.
    std::string bytes = "\x1b%-12345X@PJL\r\n%!PS looks like another format";
    // Steps of 7 run through all 256 byte values, zero included, because 7 and 256 share no
    // factor.
    for (int i = 0; i < 300'000; ++i) bytes += static_cast<char>(i * 7);
    SpoolDocument document(spooler);
    ASSERT_TRUE(document.Open("raw") && document.Start("Lageplan Öst") && document.StartData());
    // Five writes, the last one shorter, so the joins between pieces are tested too.
    for (size_t at = 0; at < bytes.size(); at += 65536) ASSERT_TRUE(document.Write(Bytes(bytes.substr(at, 65536))));
    ASSERT_TRUE(document.End());
    // Not EXPECT_EQ, which would print both texts of some 300,000 bytes on a failure.
    EXPECT_TRUE(server.Take("raw") == bytes);
    auto job = spooler.GetJob(document.JobId());
    // The file can be there before the server has marked the job as completed.
    for (int i = 0; i < 100 && job && job.Value().state != SpoolJobState::Completed; ++i) {
        std::this_thread::sleep_for(20ms);
        job = spooler.GetJob(document.JobId());
    }
    ASSERT_TRUE(job);
    EXPECT_EQ(job.Value().state, SpoolJobState::Completed);
    EXPECT_EQ(job.Value().title, "Lageplan Öst");
    EXPECT_EQ(job.Value().printer, "raw");
}

TEST(Spooler, AnUnfinishedDocumentIsNeverPrinted) {
    const CupsServer server;
    Spooler spooler(server.Name());
    int id = 0;
    {
        // The end of this block drops the document without End, and its destructor cancels the
        // job.
        SpoolDocument document(spooler);
        ASSERT_TRUE(document.Open("raw") && document.Start("half") && document.StartData());
        ASSERT_TRUE(document.Write(Bytes(std::string(100'000, 'x'))));
        id = document.JobId();
        // The job is already listed, since Start made it before any data came.
        ASSERT_EQ(spooler.GetJobs("raw").Value().size(), 1u);
    }
    EXPECT_EQ(spooler.GetJob(id).Value().state, SpoolJobState::Cancelled);
    EXPECT_TRUE(spooler.GetJobs().Value().empty());
    // Looks directly instead of calling Take, which would wait about ten seconds for a file that
    // must not come.
    EXPECT_FALSE(FileExists(server.Output("raw")));
}

TEST(Spooler, RefusalsSayWhichStepFailed) {
    const CupsServer server;
    Spooler spooler(server.Name());
    SpoolDocument missing(spooler), refusing(spooler);
    EXPECT_FALSE(missing.Open("no such"));
    EXPECT_NE(missing.ErrorCode(), 0);
    // Open only asks whether the printer exists, so the refusal shows when Start makes the job.
    EXPECT_TRUE(refusing.Open("refusing"));
    const Status started = refusing.Start("job");
    ASSERT_FALSE(started);
    // The server's own words, in the user's language.
    EXPECT_NE(started.Failure().text.find("refusing"), std::string::npos) << started.Failure().text;
}

TEST(Spooler, TellsChangesAndSurvivesTheServer) {
    CupsServer server;
    Spooler spooler(server.Name());
    // Gets the five printers first, as they must still be there after the server has stopped.
    spooler.Refresh();
    // Atomic, because the listener counts on the background thread.
    std::atomic<int> calls = 0;
    auto listening = spooler.OnChange([&] { ++calls; });
    server.Stop();
    const PicturePtr picture = spooler.Refresh();
    EXPECT_FALSE(picture->failure.empty());
    EXPECT_EQ(picture->printers.size(), 5u);
    // Refresh returns as soon as the answer is stored, which is before the listeners are called.
    for (int i = 0; i < 100 && calls == 0; ++i) std::this_thread::sleep_for(10ms);
    EXPECT_GE(calls, 1);
    listening.reset();
}

TEST(Spooler, AServerThatHangsUpIsToldAsSuch) {
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    const std::string address = "127.0.0.1:" + std::to_string(server.serverPort());
    // GetJobs blocks, so it runs on another thread while this one plays the server.
    auto told = std::async(std::launch::async, [&] { return Spooler(address).GetJobs("plot").Failure().text; });
    // Goes on until the call has ended, so that further connection attempts are hung up on as
    // well.
    while (told.wait_for(0s) != std::future_status::ready) {
        server.waitForNewConnection(100);
        while (server.hasPendingConnections()) delete server.nextPendingConnection();
    }
    EXPECT_THAT(told.get(), testing::StartsWith("The print server gave no usable answer"));
}

/// Accepts connections and never says a word.
TEST(Spooler, ASilentServerHoldsNobodyUp) {
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    const auto start = std::chrono::steady_clock::now();
    {
        // A new Spooler asks at once, so its thread is soon stuck waiting for this server.
        Spooler spooler("127.0.0.1:" + std::to_string(silent.serverPort()));
        EXPECT_TRUE(spooler.Printers()->printers.empty());
        std::this_thread::sleep_for(300ms);  // it waits for the answer by now
    }
    // The time includes the destructor, which has to interrupt the waiting question before it can
    // join the thread.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
}
