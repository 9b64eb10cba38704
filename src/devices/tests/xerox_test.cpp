/*
 * Checks the Xerox device from the socket up to the monitor, then its parser and the PJL commands
 * on plain text. A scripted Controller listens on a local port and answers in a chosen manner:
 * whole, in pieces, cut off or without end. Its server thread and the test share the script, so
 * the test changes state, rolls and queue through Set. On() leads a MonitoredDevice to that port.
 * The later tests need no connection and compare requests and parsed replies directly.
 */
#include "devices/xerox.h"

#include <gtest/gtest.h>

#include <atomic>

#include "devices/tests/monitored_device.h"
#include "platform/tests/network_printer.h"
#include "testing/reserved_port.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// INROLL7 is an indented value here, not a variable. The rolls counted from this text must
// therefore be 2, from INROLL1SIZE and INROLL2TYPE.
const std::string kVariables =
    "@PJL INFO VARIABLES\r\nCOPIES=1 [2 RANGE]\r\n\t1\r\n\t999\r\nINROLL1SIZE=ROLL_36 [3 ENUMERATED]\r\n\tINROLL7=A\r\n\tB\r\n\tC\r\n"
    "INROLL2TYPE=BOND\r\n\f@PJL ECHO INIT REQUEST END \r\n\f";

std::string Job(const std::string& name, const std::string& state, const std::string& format = "CALS") {
    return "USERJOBID=\"7\"\r\nNAME=\"" + name + "\"\r\nSTATE=" + state + "\r\nPRIORITY=1\r\nDATAFORMAT=" + format +
           "\r\nSIZE=10\r\nPORT=LP\r\nOWNER=\"anna\"\r\n";
}

// Size, type and status come as three answers, each closed by its own form feed.
std::string Roll(int number, const std::string& size, const std::string& type, const std::string& status) {
    const std::string start = "@PJL INQUIRE INROLL" + std::to_string(number);
    return start + "SIZE\r\n" + size + "\r\n\f" + start + "TYPE\r\n" + type + "\r\n\f" + start + "STAT\r\n" + status +
           "\r\n\f";
}

// Status, rolls and queue follow each other, each ended by an ECHO line. The last of these tells
// the asker that the reply is complete.
std::string Reply(const std::string& state, const std::string& rolls, const std::string& jobs) {
    return "@PJL INFO XES_SYS_STAT\r\nNAME=\"plan\"\r\nSTATE=" + state + "\r\n\f@PJL ECHO XES_SYS_STAT END \r\n\f" +
           rolls + "@PJL ECHO ROLL COMMAND END \r\n\f@PJL INFO XESQUEUE\r\n" + jobs +
           "\f@PJL ECHO REQUEST END AND COMPLETE \r\n\f";
}

// Roll 1 is expected as 36 wide with 25 remaining. Roll 2 has a fraction in its size, quotes
// around its type and a status in small letters: it becomes 8.5 wide, FILM and -1 remaining.
const std::string kRolls = Roll(1, "ROLL_36", "BOND", "LOW") + Roll(2, "ROLL_8_5", "\"FILM\"", "full");

/// A controller that answers from its script; a cancel takes the job from the queue.
class Controller {
public:
    enum Manner { kWhole, kBytes, kCutInMarker, kHalf, kClosing, kEndless };

    // Takes the lock itself, so it must not be called from within Set: the mutex isn't recursive.
    std::string StatusText() {
        const std::lock_guard lock(m_mutex);
        std::string jobs;
        for (const std::string& name : queue) jobs += Job(name, "HELD");
        return Reply(state, rolls, jobs);
    }
    template <class Change>
    void Set(Change change) {
        const std::lock_guard lock(m_mutex);
        change(*this);
    }

    std::string state = "IDLE", rolls = kRolls;
    // The first name contains a PJL word, which the parser must not take for the start of a
    // command.
    std::vector<std::string> queue = {"INFO plan", "second"};
    // These two are atomic because the tests use them without Set while the server thread is
    // running.
    std::atomic<Manner> manner = kWhole;
    std::atomic<int> statusRequests = 0;

private:
    // Tells the requests apart by their end markers. A cancel has neither, so the loop reads on
    // until the caller closes, and only then is the job removed.
    void Talk(TcpSocket& caller, std::string& got) {
        char buffer[4096];
        for (int64_t count; (count = caller.Receive(buffer)) > 0;) {
            got.append(buffer, static_cast<size_t>(count));
            // A request may arrive in several pieces, so they are gathered in got until one ends
            // with kUel.
            if (!got.ends_with(kUel)) continue;
            if (got.find(CPJLParser::kVariablesEnd) != got.npos) return Say(caller, kVariables);
            // A status request also has kUel in its middle. A piece ending there looks finished
            // but isn't, and answering it would be too early.
            if (got.find(CPJLParser::kStatusEnd) == got.npos) continue;
            // Counted before the answer goes out, so a test that sees the number rise knows that a
            // poll is under way.
            ++statusRequests;
            return Say(caller, StatusText());
        }
        Set([&](Controller&) {
            // The quotes belong to the search: without them, cancelling "INFO plan" would also
            // remove a job called "plan".
            std::erase_if(queue, [&](const auto& name) { return got.find('"' + name + '"') != got.npos; });
        });
    }
    void Say(TcpSocket& caller, const std::string& text) {
        char ignored[64];
        // Cuts one letter into the last END, so the first piece stops at "... REQUEST E" and the
        // marker can only be found once both pieces are joined.
        const size_t marker = text.rfind("END") + 1;
        switch (manner) {
            case kWhole: caller.Send(text); break;
            case kBytes:
                for (const char& byte : text) caller.Send({&byte, 1});
                break;
            case kCutInMarker:
                caller.Send(text.substr(0, marker));
                std::this_thread::sleep_for(50ms);
                caller.Send(text.substr(marker));
                break;
            case kHalf:
                caller.Send(text.substr(0, marker));
                // Keeps the connection open without another word until the asker gives up.
                caller.Receive(ignored);
                return;
            case kClosing: caller.Send(text.substr(0, marker)); return;
            case kEndless:
                // The rolls contain no end marker, so the asker has to set a limit itself. Send
                // fails once it has hung up, which ends the loop.
                while (caller.Send(kRolls)) {}
                return;
        }
        caller.Receive(ignored);  // until the asker has gone
    }

    std::mutex m_mutex;
    // Declared after the mutex and the script, as its thread uses both: they exist before the
    // first call and are destroyed after the server.
    NetworkPrinter m_server{[this](TcpSocket& caller, std::string& got) { Talk(caller, got); }};

public:
    // Has to follow m_server, from which it is initialised.
    const int port = std::stoi(m_server.Port());
};

/// The family on the controller's port.
CDeviceManager::FindFamily On(int port) {
    // Any printer type leads to the same family. The port is captured by value because the
    // function is used after On has returned.
    return [port](int) {
        return DeviceFamily{[port](const CDeviceInfo& device) {
                                return std::make_shared<CXEROXInterface>(device.IPAddress, device.DeviceName, port);
                            },
                            nullptr};
    };
}

template <class Condition>
bool Within(std::chrono::milliseconds time, Condition condition) {
    // The condition is tested once more after the time is up, so a late success still counts. It
    // may run twice in a row and must not change anything.
    for (const auto end = Clock::now() + time; !condition() && Clock::now() < end;) std::this_thread::sleep_for(5ms);
    return condition();
}

}  // namespace

TEST(Xerox, TheMonitorShowsWhatTheControllerTells) {
    Controller controller;
    MonitoredDevice monitored(kPrinterXerox, "127.0.0.1", "", On(controller.port));
    ASSERT_TRUE(monitored.started);
    const auto media = monitored.device->GetMediaList();
    ASSERT_EQ(media.size(), 2u);
    EXPECT_EQ(media[0].mediaKind + media[0].size + media[0].state, "BOND36 inLOW");
    EXPECT_TRUE(media[0].width == 36 && media[0].remaining == 25);
    EXPECT_EQ(media[1].mediaKind + media[1].size, "FILM8 in");
    EXPECT_TRUE(media[1].width == 8.5f && media[1].remaining == -1);
    EXPECT_EQ(monitored.device->GetReadyState(), kReady);
    const auto jobs = monitored.device->GetJobList();
    ASSERT_TRUE(jobs && jobs->size() == 2);
    EXPECT_EQ((*jobs)[0].jobName + (*jobs)[0].sender + (*jobs)[0].text4, "INFO plananna" "HELD");
    // Uses up the notifications of the first poll, so that those awaited at the end belong to the
    // second.
    EXPECT_TRUE(monitored.Hears(kJobListChanged) && monitored.Hears(kStatusChanged));

    // A cancelled job is gone before the next regular poll.
    controller.Set([](Controller& c) { c.state = "PAUSED"; });
    EXPECT_EQ(monitored.device->DeleteJob("", 1), 0);
    EXPECT_EQ(monitored.device->DeleteJob("INFO plan", 1), 1);
    EXPECT_TRUE(Within(4s, [&] { return monitored.device->GetJobList()->size() == 1; }));
    EXPECT_EQ(monitored.device->GetReadyState(), kNotReady);
    EXPECT_TRUE(monitored.Hears(kJobListChanged) && monitored.Hears(kStatusChanged));
}

TEST(Xerox, RepliesComeInAnyPieces) {
    struct Case { Controller::Manner manner; bool whole; };
    // Pauses and small pieces don't matter as long as the marker arrives. A closed connection or
    // an endless reply gives no value, not the part received so far.
    for (const Case& c : {Case{Controller::kWhole, true}, {Controller::kBytes, true}, {Controller::kCutInMarker, true},
                          {Controller::kClosing, false}, {Controller::kEndless, false}}) {
        SCOPED_TRACE(c.manner);
        Controller controller;
        controller.manner = c.manner;
        const auto reply = AskXeroxController({"127.0.0.1", controller.port, ""}, CPJLParser().BuildStatusRequest(),
                                              CPJLParser::kStatusEnd, {});
        EXPECT_EQ(reply.has_value(), c.whole);
        if (c.whole) {
            // Both texts are cut to the same length, taken from the reply, so it doesn't matter
            // how much was read of the few bytes after the marker.
            EXPECT_EQ(reply->substr(0, reply->size() - 3), controller.StatusText().substr(0, reply->size() - 3));
        }
    }
}

TEST(Xerox, StopsAtOnceWhileTheControllerIsSilent) {
    Controller controller;
    MonitoredDevice monitored(kPrinterXerox, "127.0.0.1", "", On(controller.port));
    // Only now, since the monitor needs whole replies to start.
    controller.manner = Controller::kHalf;
    const int before = controller.statusRequests;
    monitored.device->DeleteJob("second", 2);  // polls now
    // Makes sure the poll is waiting for the rest of its reply when the stop is timed.
    ASSERT_TRUE(Within(4s, [&] { return controller.statusRequests > before; }));
    EXPECT_LT(monitored.TimeToStop(), 1s);
    // Once stopped, the device has no job list and accepts no cancel.
    EXPECT_FALSE(monitored.device->GetJobList() || monitored.device->IsMonitoring() ||
                 monitored.device->DeleteJob("x", 1));
}

TEST(Xerox, AControllerThatRefusesIsToldByItsCode) {
    // Holds a port on which nobody listens, so connecting is refused instead of timing out.
    const ReservedPort closed;
    CXEROXInterface device("127.0.0.1", "Xerox", closed.Number());
    EXPECT_FALSE(device.IsConnected());
    EXPECT_EQ(device.GetLastErrorCode(), kSocketRefused);
    EXPECT_EQ(device.GetLastErrorText(), "Error Connecting to Controller : (10061)");
    EXPECT_FALSE(CXEROXInterface("", "Xerox", closed.Number()).IsConnected());
}

TEST(Xerox, RequestsKeepTheirBlanks) {
    const std::string uel = kUel;
    EXPECT_EQ(CPJLParser::BuildVariablesRequest(), uel + " @PJL INFO VARIABLES\n@PJL ECHO INIT REQUEST END \n" + uel);
    // A name must not end its quotes or its line: the quote becomes an apostrophe, the line feed
    // and the escape character are dropped, and the percent sign stays.
    EXPECT_EQ(CPJLParser::BuildCancelRequest("a\"b\n\x1B%c"), uel + " @PJL COMMENT  XESCANCEL NAME=\"a'b%c\"\n" + uel);
    CPJLParser parser;
    // One roll in the variables gives the three inquiries below; without this reply there would be
    // four rolls and twelve lines.
    parser.ParseVariablesReply("@PJL INFO VARIABLES\r\nINROLL1SIZE=A\r\n");
    const std::string inquiries = "@PJL INQUIRE INROLL1SIZE\n@PJL INQUIRE INROLL1TYPE\n@PJL INQUIRE INROLL1STAT\n";
    EXPECT_EQ(parser.BuildRollInquiries(true), uel + " " + inquiries + uel);
    // Stands between the parts of the request, which is why kUel alone doesn't mark its end.
    const std::string next = "@PJL \n" + uel + uel + " ";
    EXPECT_EQ(parser.BuildStatusRequest(), uel + " @PJL INFO XES_SYS_STAT\n@PJL ECHO XES_SYS_STAT END \n" + next +
                                               "@PJL \n" + inquiries + "@PJL ECHO ROLL COMMAND END \n" + next +
                                               "@PJL INFO XESQUEUE\n@PJL \n@PJL ECHO REQUEST END AND COMPLETE \n" +
                                               uel);
}

TEST(Xerox, TheNumberOfRollsComesFromTheVariables) {
    struct Case { std::string reply; size_t rolls; };
    // Without a usable roll number four rolls are assumed. The huge number falls back to four as
    // well, rather than asking for that many.
    for (const Case& c : {Case{kVariables, 2}, {"@PJL INFO VARIABLES\r\nPAPER=A\r\n", 4}, {"", 4},
                          {"@PJL INFO VARIABLES\r\nINROLL999999999SIZE=A\r\n", 4}}) {
        CPJLParser parser;
        parser.ParseVariablesReply(c.reply);
        const std::string text = parser.BuildRollInquiries(false);
        // Each roll takes three lines, so two rolls make six.
        EXPECT_EQ(static_cast<size_t>(std::ranges::count(text, '\n')), c.rolls * 3) << c.reply;
    }
}

TEST(Xerox, WhatAReplyLacksStaysAsItWas) {
    // Of these three jobs only the first is kept: the second is done and the third is PostScript.
    const std::string good =
        Reply("IDLE", kRolls, Job("a", "HELD") + Job("b", "Done") + Job("c", "HELD", "PostScript"));
    CPJLParser parser;
    parser.ParseVariablesReply(kVariables);
    CDataManager data;
    XESStatusSnapshot snapshot;
    ASSERT_TRUE(parser.ParseStatusReply(good, snapshot));
    ASSERT_EQ(snapshot.jobs->size(), 1u);
    const auto first = data.Update(snapshot);
    EXPECT_TRUE(first.jobs && first.systemStatus && first.rolls);
    // Cuts the reply at every length before the queue. Parsing succeeds exactly when the rolls are
    // there, and a part that is missing must not count as a change, or a short reply would empty
    // what is shown.
    for (size_t length = 0; length < good.find("@PJL INFO XESQUEUE"); ++length) {
        XESStatusSnapshot part;
        const bool cut = parser.ParseStatusReply(good.substr(0, length), part);
        EXPECT_EQ(cut, part.rolls.has_value()) << length;
        const auto changes = data.Update(part);
        EXPECT_FALSE(changes.jobs || changes.systemStatus || changes.rolls) << length;
    }
    XESStatusSnapshot other;
    parser.ParseStatusReply(Reply("Idle", kRolls, Job("a", "HELD")), other);
    const auto changes = data.Update(other);
    // "Idle" differs from "IDLE", and a new status reports the rolls as changed too, though their
    // text is the same. The job list equals the one kept from the first reply, so it isn't
    // reported.
    EXPECT_TRUE(!changes.jobs && changes.systemStatus && changes.rolls);
}

TEST(PjlCommands, AreWrittenWithTheirArguments) {
    CPJLSetCommand set;
    set.AddArgument("COPIES", "2");
    set.SetLParm("PCL");
    EXPECT_EQ(set.BuildCommand(""), "@PJL SET COPIES = 2 LPARM : PCL\n");
    CPJLDefaultCommand standard;
    standard.AddArgument("COPIES", "2");
    standard.SetLParm("PCL");
    EXPECT_EQ(standard.BuildCommand(""), "@PJL DEFAULT COPIES = 2LPARM : PCL\n");
    // Text handed to BuildCommand goes after the command's own arguments, parted by a blank.
    EXPECT_EQ(standard.BuildCommand("X=1"), "@PJL DEFAULT COPIES = 2LPARM : PCL X=1\n");
    EXPECT_EQ(CPJLEnterCommand().BuildCommand("LANGUAGE=TIFF6"),
              kUel + std::string("@PJL ENTER LANGUAGE=TIFF6\n") + kUel);
}

TEST(PjlCommands, ReadTheirAnswers) {
    CPJLSetCommand set;
    // Each of these lacks a name, a value or both. The same object reads them all, so a leftover
    // from one would show in the next.
    for (const char* odd : {"", "LPARM", "LPARM :", "=", "= 2", "COPIES ="}) {
        set.ParseReply(odd);
        EXPECT_TRUE(set.GetCommandLine().arguments.empty()) << odd;
    }
    EXPECT_TRUE(set.ParseReply("@PJL SET LPARM : PCL COPIES = 2"));
    // LPARM is kept apart from the arguments, and names are found in either case.
    EXPECT_EQ(set.GetLParm() + set.GetCommandLine().GetArgument("copies"), "PCL2");
    CPJLInquireCommand inquire;
    // The value stands on the line after the command and loses its quotes. Here LPARM can be asked
    // for like any other argument.
    EXPECT_TRUE(inquire.ParseReply("@PJL INQUIRE lparm:PCL COPIES\r\n\"3\"\r\n"));
    EXPECT_EQ(inquire.GetArgument("LPARM") + inquire.GetArgument("COPIES"), "PCL3");
    EXPECT_FALSE(inquire.ParseReply("@PJL COPIES\r\n3") || inquire.ParseReply("@PJL INQUIRE INQUIRE\r\n3"));
    CPJLInfoCommand info;
    // The number in brackets tells how many of the next lines are values. X announces nine and has
    // one, so reading must also stop at the end of the text.
    EXPECT_TRUE(info.ParseReply(
        "@PJL INFO CONFIG\r\nMEMORY=8\r\nLANGUAGES [2 ENUMERATED]\r\nPCL\r\nTIFF\r\nX [9 ENUMERATED]\r\nY"));
    // The name is all that comes before the bracket, including the blank. Lines are split at the
    // line feed, so each value keeps its carriage return before the comma.
    EXPECT_EQ(info.GetCommandLine().GetArgument("LANGUAGES "), "PCL\r,TIFF\r,");
    // This answer is accepted but stores nothing, and the arguments of the one before are gone.
    EXPECT_TRUE(info.ParseReply("@PJL INFO USTATUS\r\nA=1") && info.GetCommandLine().arguments.empty());
    EXPECT_FALSE(info.ParseReply("@PJL INFO FILESYS\r\nA=1") || info.ParseReply("A=1"));
}
