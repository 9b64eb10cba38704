/*
 * Tests the HP PageWide interface against a stub of the vendor's library, and the fnCbIO socket
 * functions against real connections on this machine. In the PageWide tests a temporary folder
 * stands in for the printer's address: Say writes an answer into a file named after the question,
 * and the device's next call has to reflect it. A test can therefore change the printer between
 * two calls.
 */
#include "devices/hp_pagewide.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "devices/unilib_transport.h"
#include "platform/files.h"
#include "platform/tcp.h"
#include "testing/reserved_port.h"

namespace {

/// A printer of the stub library.
struct PageWide : testing::Test {
    ~PageWide() override { DeleteFolder(folder); }
    // Opening the stream empties the file, so a new answer replaces the old one. The stream is
    // closed at the end of the statement, before the device can ask.
    void Say(const std::string& question, const std::string& answer) const {
        std::ofstream(folder + "/" + question) << answer;
    }
    static std::string Tray(const std::string& type, const std::string& width, const std::string& unit) {
        return "<InputTray><MediaState>Loaded</MediaState><MediaType>" + type +
               "</MediaType><MediaKey>roll</MediaKey><Width>" + width + "</Width><Unit>" + unit + "</Unit></InputTray>";
    }
    // Must stay above device: members are built in the order of declaration, and device takes this
    // path in its initializer.
    const std::string folder = MakeTempFolder("/tmp", "pagewide").Value();
    CHPPageWideDeviceInterface device{folder, "wide", UNILIB_STUB};
};

}  // namespace

TEST_F(PageWide, RollsHaveTheirWidthAndName) {
    struct Case {
        const char *type, *width, *unit, *shown;
        float inches;
    };
    // 914.4 millimeters / 25.4 give 36 inches. A width of 36.58 is shown as 36.5 but kept as 36.58
    // in the number. An unknown unit or a missing width gives no name and a width of 0, yet the
    // tray stays in the list.
    const Case cases[] = {{"HP_Bond_Paper (80 gsm)", "914.4", "millimeters", "36\" Bond_", 36},
                          {"Film", "24", "inches", "24\" Film", 24},
                          {"Matte (90 g/m)", "36.58", "inches", "36.5\" Matte  gm", 36.58f},
                          {"Film", "3", "feet", "", 0},
                          {"Film", "", "inches", "", 0}};
    std::string xml;
    for (const Case& c : cases) xml += Tray(c.type, c.width, c.unit);
    Say("media", "<Media>" + xml + "</Media>");
    const auto media = device.GetMediaList();
    ASSERT_EQ(media.size(), std::size(cases));
    for (size_t i = 0; i < media.size(); ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(media[i].mediaKind, cases[i].shown);
        EXPECT_FLOAT_EQ(media[i].width, cases[i].inches);
        // The description keeps the type in full, whatever the shown name leaves out.
        EXPECT_EQ(media[i].description + "|" + media[i].state + "|" + media[i].feedKind,
                  cases[i].type + std::string("|Loaded|roll"));
    }
    // After an answer that can't be used, the five trays stay and the error text is set.
    for (const char* broken : {"", "refused", "no XML"}) {
        Say("media", broken);
        EXPECT_EQ(device.GetMediaList().size(), std::size(cases)) << "what was known stays";
        EXPECT_NE(device.GetLastErrorText(), "");
    }
    Say("media", "<Media>" + Tray("Film", "24", "inches") + "</Media>");
    // A good answer replaces the list: one tray, not six.
    EXPECT_EQ(device.GetMediaList().size(), 1u);
}

TEST_F(PageWide, OnlyAWellAndReadyPrinterIsReady) {
    Say("status", "<S><A>OK</A><B>ready</B></S>");
    EXPECT_EQ(device.GetReadyState(), kStateUnknown) << "without its configuration";
    Say("configuration", "<C/>");
    EXPECT_EQ(device.GetReadyState(), kReady);
    // Each answer fails in one way: "Ready" with a capital, an error beside "ready", no values,
    // nothing at all. None may count as ready.
    for (const char* status : {"<S><A>OK</A><B>Ready</B></S>", "<S><A>Error</A><B>ready</B></S>", "<S/>", ""}) {
        Say("status", status);
        EXPECT_EQ(device.GetReadyState(), kStateUnknown) << status;
    }
}

TEST_F(PageWide, JobsAreListedAndDeleted) {
    EXPECT_FALSE(device.GetJobList());
    std::string fields;
    // Each field holds its own position, so the values below tell which field a member is read
    // from: sender comes from the 18th, and text7 and text8 both from the 15th.
    for (int i = 1; i <= 18; ++i) fields += "<f>" + std::to_string(i) + "</f>";
    Say("jobs", "<Jobs><Job>" + fields + "</Job><Job><f>short</f></Job></Jobs>");
    const auto jobs = device.GetJobList();
    ASSERT_TRUE(jobs && jobs->size() == 2);
    const _tagJobInfo& job = jobs->front();
    EXPECT_EQ(job.jobName + "|" + job.sender + "|" + job.text5 + "|" + job.text7 + "|" + job.text8 + "|" + job.text9,
              "1|18|3|15|15|17");
    EXPECT_TRUE(job.sheets == 5 && job.sets == 6 && job.jobState == 7 && job.jobNumber == 0);
    // A job with fewer fields is listed with what it has.
    EXPECT_EQ(jobs->back().jobName, "short");

    Say("plan", "");
    EXPECT_EQ(device.DeleteJob("plan", 0), 1);
    // The first call took the job away, so the same call now returns 0.
    EXPECT_EQ(device.DeleteJob("plan", 0), 0);
}

TEST_F(PageWide, EachDeviceAsksItsOwnPrinter) {
    Say("media", "<Media>" + Tray("Film", "24", "inches") + "</Media>");
    // This folder doesn't exist. Its device is asked after the other one and must not get that
    // one's trays.
    CHPPageWideDeviceInterface gone(folder + "/gone", "later", UNILIB_STUB);
    EXPECT_EQ(device.GetMediaList().size(), 1u);
    EXPECT_TRUE(gone.GetMediaList().empty());
    CHPPageWideDeviceInterface without(folder, "without");
    EXPECT_EQ(without.IsConnected(), 0);
    EXPECT_EQ(without.GetLastErrorText(), "HP's status library is not available. Unilib.so: the module is missing.");
}

TEST(UnilibTransport, CarriesWhatTheLibrarySays) {
    auto listener = TcpListener::Listen(0, true);
    ASSERT_TRUE(listener);
    // 3 << 20 is 3145728 bytes, so one write to the socket may take only a part and the sending
    // has to go on until all is out.
    const std::string sent(3 << 20, 'x');  // more than a socket holds
    std::string heard;
    // The printer reads on a thread of its own; with nobody reading, the large send below could
    // wait forever.
    std::jthread printer([&](std::stop_token stop) {
        auto caller = listener.Value().Accept(stop);
        char buffer[4096];
        for (int64_t count; heard.size() < sent.size() && (count = caller->Receive(buffer)) > 0;)
            heard.append(buffer, static_cast<size_t>(count));
        caller->Send("ok");
        caller->Finish();
    });
    UnilibSocket socket = 0;
    ASSERT_EQ(fnCbIO_Connect(&socket, "127.0.0.1", listener.Value().Port(), 0, 30, 100), 1);
    EXPECT_EQ(fnCbIO_Send(socket, sent.data(), 0, static_cast<int>(sent.size())), 1);
    char buffer[16];
    int count = -1;
    EXPECT_EQ(fnCbIO_Recv(socket, buffer, sizeof buffer, &count), 1);
    // The received bytes have no closing zero, so the length must come from count.
    EXPECT_EQ(std::string(buffer, static_cast<size_t>(count)), "ok");
    EXPECT_EQ(fnCbIO_Recv(socket, buffer, sizeof buffer, &count), 1);
    // The end of the connection is a success with 0 bytes, unlike a timeout, which has its own
    // number.
    EXPECT_EQ(count, 0) << "the printer has hung up";
    EXPECT_EQ(fnCbIO_Close(&socket), 1);
    // The thread writes heard, so it must have ended before the comparison.
    printer.join();
    // EXPECT_EQ would print both texts of three megabytes on a failure.
    EXPECT_TRUE(heard == sent);
}

TEST(UnilibTransport, FailuresHaveTheirNumbers) {
    const ReservedPort closed;
    UnilibSocket socket = 0;
    EXPECT_EQ(fnCbIO_Connect(&socket, "127.0.0.1", closed.Number(), 0, 30, 30), kSocketRefused);
    // Even a failed connect leaves a socket in the variable, and the caller has to close it.
    EXPECT_NE(socket, 0) << "the library closes it";
    EXPECT_EQ(fnCbIO_Close(&socket), 1);

    const auto silent = TcpListener::Listen(0, true);
    // Nobody calls Accept, but the system completes the connection in the listener's queue. The
    // receive then finds no data and runs into its time limit.
    ASSERT_EQ(fnCbIO_Connect(&socket, "127.0.0.1", silent.Value().Port(), 0, 30, 1), 1);
    char buffer[16];
    int count = -1;
    EXPECT_EQ(fnCbIO_Recv(socket, buffer, sizeof buffer, &count), kSocketTimedOut);
    // count was -1 before; a failed receive still has to set it to 0.
    EXPECT_EQ(count, 0);
    EXPECT_EQ(fnCbIO_Close(&socket), 1);
    EXPECT_NE(fnCbIO_Send(socket, "x", 0, 1), 1) << "it is closed";
}
