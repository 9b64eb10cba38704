/*
 * Writes logs into a temporary folder and reads them back as raw bytes, so that line ends,
 * prefixes and the number of lines are checked exactly. A CLogFile writes its opening line in Open
 * even while disabled, but traced text only when it is both open and enabled. The other tests put
 * several threads, a second process, the length limit and a failing write against the rule that
 * the file holds whole lines only.
 */
#include "platform/log_file.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>
#include <thread>
#include <vector>

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

const std::regex kStartLine(R"([A-Z][a-z]+, [A-Z][a-z]+ \d\d, \d{4} \d\d:\d\d:\d\d Application Started\.{49})");
// Group 2 is the text that TextOf returns. In this regex dialect a dot matches no CR or LF, so a
// stray break inside a line makes the match fail.
const std::regex kLine(R"(T( *\d+)> \d{12} (.*))");

class LogFileTest : public testing::Test {
protected:
    /// The lines without their CR LF; a break of another kind or an unfinished line is a failure.
    std::vector<std::string> Lines() const {
        std::ifstream file(path, std::ios::binary);
        std::stringstream all;
        all << file.rdbuf();
        std::vector<std::string> lines;
        for (std::string line; std::getline(all, line);) {
            // getline reaches the end of the stream only when the last line has no LF, so eof()
            // here marks an unfinished line.
            if (all.eof() || !line.ends_with('\r')) ADD_FAILURE() << "bad line end: " << line;
            // For an empty line size() - 1 wraps round to the largest size_t, which substr takes
            // as "up to the end", so nothing is read out of range.
            lines.push_back(line.substr(0, line.size() - 1));
        }
        return lines;
    }
    static std::string TextOf(const std::string& line) {
        std::smatch parts;
        // A line of the wrong shape comes back with a marker instead of an empty string, so the
        // failing comparison prints the line itself.
        return std::regex_match(line, parts, kLine) ? parts[2].str() : "not a log line: " + line;
    }
    QTemporaryDir folder;
    // Must stay below `folder`, because members are initialised in the order of their declaration
    // and this one asks the folder for its path.
    const std::string path = folder.filePath("Dravik.log").toStdString();
};

}  // namespace

TEST_F(LogFileTest, LinesFromOpeningToClosing) {
    {
        CLogFile log;
        log.SetState(true);
        log.Trace("before the opening");
        log.SetState(false);
        log.Open(path);
        log.Trace("not enabled");
        log.SetState(true);
        log.Trace("%s has %d pages", "A-101.plt", 3);
        // The percent sign must come out as it is, since WriteString takes finished text and no
        // format. The LF inside becomes a CR LF in the file, and the part after it gets no prefix
        // of its own.
        log.WriteString("100% sure\nsecond part");
        // Far longer than a usual formatting buffer; the text has to come back uncut.
        log.Trace("%s", std::string(5000, 'x').c_str());
        log.Close();
        log.Trace("after the closing");
    }
    const auto lines = Lines();
    // Opening line, pages, "100% sure", "second part", the long text and the closing line make
    // six; the other three texts were traced while the log was closed or disabled.
    ASSERT_EQ(lines.size(), 6u);
    EXPECT_TRUE(std::regex_match(lines[0], kStartLine)) << lines[0];
    EXPECT_EQ(TextOf(lines[1]), "A-101.plt has 3 pages");
    EXPECT_EQ(TextOf(lines[2]), "100% sure");
    EXPECT_EQ(lines[3], "second part");
    EXPECT_EQ(TextOf(lines[4]), std::string(5000, 'x'));
    EXPECT_EQ(TextOf(lines[5]), "CLogFile::Close - INFORMATION- Closing the LOG file ..");
}

TEST_F(LogFileTest, TwentyThreadsTearNoLine) {
    constexpr int kThreads = 20, kEach = 500;
    CLogFile log;
    log.Open(path);
    log.SetState(true);
    SetApplicationLog(&log);
    {
        // The threads are joined at the end of this block, before the log is taken away from
        // TraceLog below.
        std::vector<std::jthread> threads;
        for (int t = 0; t < kThreads; ++t)
            threads.emplace_back([t] {
                for (int i = 0; i < kEach; ++i)
                    TraceLog("%d/%d %s", t, i, std::string(static_cast<size_t>(i), 'a').c_str());
            });
    }
    SetApplicationLog(nullptr);
    TraceLog("nobody hears this");
    log.SetState(false);

    const auto lines = Lines();
    ASSERT_EQ(lines.size(), 1u + kThreads * kEach);
    // Holds the number expected next from each thread. Lines of different threads may mix freely,
    // but those of one thread must keep their order.
    std::vector<int> next(kThreads);
    for (size_t n = 1; n < lines.size(); ++n) {
        std::istringstream text(TextOf(lines[n]));
        int thread = -1, number = -1;
        char slash = 0;
        std::string tail;
        // "3/2 aa" is read as thread 3, number 2 and tail "aa". For number 0 there is no tail to
        // read, so it stays empty, which is what the last check expects.
        text >> thread >> slash >> number >> tail;
        ASSERT_TRUE(thread >= 0 && thread < kThreads) << lines[n];
        ASSERT_EQ(number, next[static_cast<size_t>(thread)]++);
        ASSERT_EQ(tail, std::string(static_cast<size_t>(number), 'a'));
    }
}

TEST_F(LogFileTest, SecondProcessStaysSilent) {
    CLogFile log;
    log.Open(path);
    const pid_t child = fork();
    if (child == 0) {
        CLogFile second;
        second.Open(path);
        second.SetState(true);
        second.Trace("from the second process");
        second.Close();
        // Leaves without running the destructors of what the child inherited; that of `folder`
        // would delete the folder under the parent.
        _exit(0);
    }
    int state = 0;
    ASSERT_EQ(waitpid(child, &state, 0), child);
    EXPECT_EQ(state, 0);
    EXPECT_EQ(Lines().size(), 1u);
    log.Close();
    CLogFile later;
    later.Open(path);
    // The second line is the opening of `later`, which may write now that the first log has let go
    // of the file; `log` was never enabled, so its Close added none.
    EXPECT_EQ(Lines().size(), 2u);
}

TEST_F(LogFileTest, OnlyTooLongLogStartsAnew) {
    struct Case {
        uintmax_t before;
        bool kept;
    };
    // 4194304 bytes are 4 MiB. A log of just that length is continued, while one more byte moves
    // it to ".old".
    for (const Case& c : {Case{4194304, true}, {4194305, false}}) {
        SCOPED_TRACE(c.before);
        std::ofstream(path) << "x";
        std::filesystem::resize_file(path, c.before);
        CLogFile log;
        log.Open(path);
        // A continued log has grown by the opening line, so it is longer than before; a new one
        // holds that line alone and is much shorter.
        EXPECT_EQ(std::filesystem::file_size(path) > c.before, c.kept);
        if (!c.kept) {
            ASSERT_EQ(Lines().size(), 1u);
            EXPECT_TRUE(std::regex_match(Lines()[0], kStartLine));
            EXPECT_EQ(std::filesystem::file_size(path + ".old"), c.before);
        }
    }
}

TEST_F(LogFileTest, OfAPlugInStartsAnewWhileItIsOpen) {
    CLogFile log({.thread = "%4i ", .time = "%m/%d %H:%M:%S", .restartsWhileOpen = true});
    log.Open(path);
    log.SetState(true);
    // With its prefix this line is longer than 4 MiB, so "next" has to start a new file. No
    // opening line is expected there, which leaves just the two traced lines.
    log.WriteString(std::string(4194304, 'x'));
    log.Trace("next");
    log.Trace("last");
    const auto lines = Lines();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(std::regex_match(lines[0], std::regex(R"( *\d+ \d\d/\d\d \d\d:\d\d:\d\d next)"))) << lines[0];
}

TEST_F(LogFileTest, FullDiskSilencesWithoutHalfLine) {
    CLogFile log;
    log.Open(path);
    log.SetState(true);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Going past the file size limit raises SIGXFSZ, which would end the process by default;
    // ignored, it lets the write fail with an error instead.
    const auto oldAction = std::signal(SIGXFSZ, SIG_IGN);
    // Ten bytes are less than the prefix of a line, so a write can at best get a piece of it into
    // the file, and that piece must not stay. The hard limit is kept as it was, so that the soft
    // one can be raised again.
    const rlimit full{std::filesystem::file_size(path) + 10, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    log.Trace("does not fit");
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, oldAction);
    // There is room again by now, but the failed write has silenced the log until SetState(true)
    // is called.
    log.Trace("silent until it is enabled again");
    log.SetState(true);
    log.Trace("there is room again");
    const auto lines = Lines();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(TextOf(lines[1]), "there is room again");
}

TEST_F(LogFileTest, MissingFolderAndDateFormat) {
    CLogFile log;
    EXPECT_EQ(log.GetDateFormat(), "%m/%d/%y");
    log.SetDateFormat("%d/%m/%y");
    EXPECT_EQ(log.GetDateFormat(), "%d/%m/%y");
    log.Open(folder.filePath("missing/Dravik.log").toStdString());
    log.SetState(true);
    log.Trace("goes nowhere");
    // Open must not create the missing folder, and tracing into a log that could not be opened has
    // no effect.
    EXPECT_TRUE(std::filesystem::is_empty(folder.path().toStdString()));
}
