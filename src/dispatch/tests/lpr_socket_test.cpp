/*
 * Runs the LPR socket against a real print daemon, scripted printers and a plain file, and
 * compares what arrives with what was sent. The network tests follow one order of calls: set the
 * job options, connect, write text or files, close. Errors may appear at any step from Connect on,
 * and Close has the last word on whether the job was taken. A scripted printer gets a talk
 * function, so the test decides what is answered, when, and when the line is dropped.
 */
#include "dispatch/lpr_socket.h"

#include <gtest/gtest.h>

#include "platform/tests/network_printer.h"
#include "kits/tests/servers.h"
#include "platform/identity.h"
#include "platform/print/tests/cups_server.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// The filler repeats after 1024 bytes and holds each byte value four times in that span, so zeros
// and line ends are among the data. A size under 12 still gives the 12 bytes of the start.
std::string Plot(size_t size) {
    std::string bytes("\x1b%-12345X\0\r\n", 12);
    while (bytes.size() < size) bytes += static_cast<char>(bytes.size() * 11 >> 2);
    return bytes;
}

struct PlotFile {
    explicit PlotFile(size_t size) : bytes(Plot(size)) { EXPECT_TRUE(SaveWholeFile(path, bytes)); }
    // Declared first, since path is made from it; the file goes when the folder does.
    const QTemporaryDir folder;
    const std::string path = folder.filePath("a.plt").toStdString(), bytes;
};

}  // namespace

TEST(LprSocket, ARealDaemonGetsTheJobByteForByte) {
    const CupsServer server;
    const TestServer daemon("lpd", server.Name());
    const PlotFile plot(3'000'000);
    for (const bool lengthIsKnown : {true, false}) {
        SCOPED_TRACE(lengthIsKnown);
        CLPRSocket socket;
        // A length of 0 stands for unknown. Quotes, a non-ASCII letter and the line break in the
        // job name below must not upset the lines of the control file.
        socket.SetJobOptions("raw", "Jürgen \"J\"", false, lengthIsKnown ? plot.bytes.size() : 0);
        ASSERT_EQ(socket.Connect(daemon.Address(), "plan\n.plt"), 0) << socket.Failure();
        if (!lengthIsKnown) continue;  // this daemon takes no jobs without
        EXPECT_EQ(socket.TransmitFile(plot.path), 1) << socket.Failure();
        EXPECT_TRUE(socket.Close()) << socket.Failure();
        // Compared outside EXPECT_EQ, which would print megabytes on a mismatch.
        EXPECT_TRUE(server.Take("raw") == plot.bytes);
    }
    CLPRSocket unknownQueue;
    unknownQueue.SetJobOptions("no such queue", nullptr, false, 10);
    EXPECT_EQ(unknownQueue.Connect(daemon.Address(), "plan"), -1);
    EXPECT_EQ(unknownQueue.Failure(), "Target printer rejected job.");
}

TEST(LprSocket, SpeaksTheProtocolToTheByte) {
    NetworkPrinter printer(NetworkPrinter::Answer(std::string(6, 0)));
    CLPRSocket socket;
    socket.SetJobOptions(nullptr, nullptr, false, 3);
    ASSERT_EQ(socket.Connect(printer.Address(), "a.plt"), 0) << socket.Failure();
    EXPECT_EQ(socket.WriteText("IN;"), 0);
    EXPECT_TRUE(socket.Close()) << socket.Failure();
    // Only the part before the first dot is expected; without a dot, find gives npos and the whole
    // name stays.
    const std::string name = GetComputerNameString(), host = name.substr(0, name.find('.'));
    const std::string control = "H" + host + "\nPDravik\nfdfA001" + host + "\nUdfA001" + host + "\nNa.plt\n";
    // The announced size leaves out the zero byte that ends the control file. \3 stands apart from
    // the 3 of the length, since \33 would be one octal escape.
    EXPECT_EQ(printer.Jobs(1).at(0), "\2TDS800\n\2" + std::to_string(control.size()) + " cfA001" + host + "\n" +
                                         control + std::string(1, 0) + "\3" + "3 dfA001" + host + "\nIN;" +
                                         std::string(1, 0));
}

TEST(LprSocket, PlainStreamsArriveAsTheyAre) {
    const PlotFile plot(20'000'000);
    NetworkPrinter printer([](TcpSocket& caller, std::string& got) {
        // For the first second nothing is read, so the sender has to wait once the buffers are
        // full, and the status line must not be taken for an answer.
        std::this_thread::sleep_for(1s);  // waits for paper
        caller.Send("@PJL USTATUS\r\n");  // and tells things that nobody asked for
        NetworkPrinter::Listen(caller, got);
    });
    CLPRSocket socket;
    socket.SetJobOptions(nullptr, nullptr, true, 0);
    ASSERT_EQ(socket.Connect(printer.Address(), "a"), 0);
    EXPECT_EQ(socket.WriteText("first"), 0);
    EXPECT_EQ(socket.SendFile(plot.path), 0);
    EXPECT_TRUE(socket.Close()) << socket.Failure();
    EXPECT_TRUE(printer.Jobs(1).at(0) == "first" + plot.bytes);
}

TEST(LprSocket, EveryRefusalIsAFailureWithItsReason) {
    const PlotFile plot(5'000'000);
    struct Case {
        const char* name;
        NetworkPrinter::Talk talk;
        const char* reason;
    };
    const std::string rejected = "Target printer rejected job.";
    for (const Case& c : {Case{"start", NetworkPrinter::Answer("\1"), "rejected"},
                          {"control file", NetworkPrinter::Answer({0, 0, 2}), "rejected"},
                          {"data file", NetworkPrinter::Answer({0, 0, 0, 1}), "rejected"},
                          {"hangs up before an answer", [](TcpSocket&, std::string&) {}, "printer"},
                          {"hangs up within the data", NetworkPrinter::Answer({0, 0, 0, 0, 1}), "writing to"},
                          {"after the data",
                           [](TcpSocket& caller, std::string&) {
                               char buffer[65536];
                               // The comparison becomes the length of the view, so one zero byte
                               // goes out for each piece received and nothing after a hang-up.
                               for (int line = 0; line < 4; ++line) caller.Send({"", caller.Receive(buffer) > 0});
                               // 5,000,000 bytes of data and the zero that ends them.
                               for (int64_t rest = 5'000'001; rest > 0;) rest -= caller.Receive(buffer);
                               caller.Send("\1");
                           },
                           "rejected"}}) {
        SCOPED_TRACE(c.name);
        NetworkPrinter printer(c.talk);
        CLPRSocket socket;
        socket.SetJobOptions(nullptr, nullptr, false, plot.bytes.size());
        const bool sent =
            socket.Connect(printer.Address(), "a") == 0 && socket.SendFile(plot.path) == 0 && socket.Close();
        EXPECT_FALSE(sent);
        EXPECT_NE(socket.Failure().find(c.reason), std::string::npos) << socket.Failure();
        EXPECT_NE(socket.m_strMessage.find(socket.Failure()), std::string::npos);
    }
    CLPRSocket nobody;
    EXPECT_EQ(nobody.Connect("no.such.host.invalid", "a"), -1);
    EXPECT_NE(nobody.Failure().find("connect() returned"), std::string::npos) << nobody.Failure();
}

TEST(LprSocket, ALengthThatIsNotKeptFails) {
    for (const char* data : {"12", "1234"}) {
        NetworkPrinter printer(NetworkPrinter::Answer(std::string(6, 0)));
        CLPRSocket socket;
        socket.SetJobOptions(nullptr, nullptr, false, 3);
        ASSERT_EQ(socket.Connect(printer.Address(), "a"), 0);
        EXPECT_FALSE(socket.WriteText(data) == 0 && socket.Close()) << data;
        EXPECT_NE(socket.Failure(), "");
    }
}

TEST(LprSocket, CancelEndsATransferAtOnce) {
    const PlotFile plot(50'000'000);
    std::atomic<bool> cancelled = false;
    // Reads nothing, so the transfer gets stuck on full buffers. It stays on the line for a second
    // after the cancel, so a transfer that ends sooner was ended by the cancel and not by a
    // hang-up.
    NetworkPrinter printer([&](TcpSocket&, std::string&) {
        while (!cancelled) std::this_thread::sleep_for(10ms);
        std::this_thread::sleep_for(1s);
    });
    CLPRSocket socket;
    socket.SetJobOptions(nullptr, nullptr, true, 0);
    socket.SetCancelTest([&] { return cancelled.load(); });
    ASSERT_EQ(socket.Connect(printer.Address(), "a"), 0);
    Clock::time_point pressed;
    std::jthread hand([&] {
        std::this_thread::sleep_for(300ms);
        pressed = Clock::now();
        cancelled = true;
    });
    EXPECT_EQ(socket.TransmitFile(plot.path), -1);
    hand.join();
    // The other thread wrote pressed; the join above is what allows reading it here.
    EXPECT_LT(Clock::now() - pressed, 1s);
    EXPECT_FALSE(socket.Close());
}

TEST(LprSocket, WritesTheSameIntoAFile) {
    const PlotFile plot(100'000);
    const std::string output = plot.folder.filePath("out").toStdString();
    ASSERT_TRUE(SaveWholeFile(output, std::string(200'000, 'o')));  // an older, longer one
    CLPRSocket socket;
    socket.OpenOutputFile(output);
    int64_t written = 0;
    EXPECT_EQ(socket.Connect("anything", "a"), 0);
    EXPECT_EQ(socket.Write("head", 4, &written), 0);
    EXPECT_EQ(written, 4);
    // TransmitFile reports success with 1, where SendFile, Write and Connect report it with 0.
    EXPECT_EQ(socket.TransmitFile(plot.path), 1);
    EXPECT_TRUE(socket.Close());
    EXPECT_TRUE(ReadWholeFile(output).Value() == "head" + plot.bytes);

    CLPRSocket missing, nowhere;
    missing.OpenOutputFile(output);
    EXPECT_EQ(missing.SendFile(plot.path + "x"), -1);
    EXPECT_FALSE(missing.Close());
    // The path leads through a.plt, a file, so it can't be created. The error shows at the first
    // send.
    nowhere.OpenOutputFile(plot.path + "/no/folder");
    EXPECT_EQ(nowhere.SendFile(plot.path), -1);
}
