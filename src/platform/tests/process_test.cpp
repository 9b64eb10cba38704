/*
 * Runs real shell commands through RunToEnd, RunProcess and StartProcess and checks from outside
 * what became of them. Most tests build a request with Shell, gather output through the onOutput
 * callback or an output file, and learn process ids from what the script echoes. Runs,
 * OpenDescriptors and kill with signal 0 then ask the system itself, so a child left behind shows
 * even where the call reported success. Waits for an ending are loops with an upper bound, so a
 * failure ends the test instead of hanging it.
 */
#include "platform/process.h"

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <thread>

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

ProcessRequest Shell(const std::string& script) {
    ProcessRequest request;
    request.arguments = {"sh", "-c", script};
    return request;
}

/// What can be read: a process may end while its facts are read.
std::string ReadAll(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream text;
    // A file that could not be opened puts nothing into the stream, so the result is then an empty
    // text.
    text << file.rdbuf();
    return text.str();
}

/// True when the process runs; one that has ended but is not yet reaped counts as ended.
bool Runs(int id) {
    const std::string facts = ReadAll("/proc/" + std::to_string(id) + "/stat");
    // The program's name stands in parentheses and may hold parentheses or spaces itself, so only
    // the last ')' is a firm mark. In "12 (a) b) S 1" the state letter S lies two places behind
    // it.
    const size_t name = facts.rfind(')');
    return name != std::string::npos && facts.size() > name + 2 && facts[name + 2] != 'Z';
}

long OpenDescriptors() {
    // The iterator holds a descriptor of its own while it counts, so the number is one too high.
    // That is the same in each call, so only differences between two calls mean something.
    const std::filesystem::directory_iterator all("/proc/self/fd");
    return std::distance(begin(all), end(all));
}

}  // namespace

TEST(RunToEnd, ExitCodes) {
    struct Case {
        const char* script;
        int code;
    };
    // The last script kills its own shell: an ending by signal is reported as 128 plus its number,
    // so 128 + 15 = 143 for SIGTERM.
    for (const Case& c : {Case{"exit 0", 0}, {"exit 3", 3}, {"exit 255", 255}, {"kill -TERM $$", 128 + SIGTERM}}) {
        SCOPED_TRACE(c.script);
        const auto code = RunToEnd(Shell(c.script));
        ASSERT_TRUE(code) << code.Failure().text;
        EXPECT_EQ(code.Value(), c.code);
    }
}

TEST(RunToEnd, ArgumentsFolderAndEnvironmentArriveUnchanged) {
    const QTemporaryDir folder;
    std::string output;
    ProcessRequest request;
    // The "sh" behind the script becomes $0, so "$@" begins with "a b". printf repeats its format
    // for each argument, which ends all four pieces with '|'. "$(id)" must come back as it is,
    // which shows that no second shell reads the arguments.
    request.arguments = {"sh", "-c", "printf '%s|' \"$@\" \"$PLOT_NAME\"; pwd -P", "sh", "a b", "$(id)", "\"'*;"};
    request.environment = {{"PLOT_NAME", "A 1"}};
    // pwd -P prints the path without symbolic links, so the expected folder has to be resolved
    // too.
    request.folder = std::filesystem::canonical(folder.path().toStdString()).string();
    request.onOutput = [&](std::string_view piece) { output += piece; };
    ASSERT_TRUE(RunToEnd(request));
    EXPECT_EQ(output, "a b|$(id)|\"'*;|A 1|" + request.folder + "\n");
}

TEST(RunToEnd, MuchOutputIsDrainedToTheLastByte) {
    size_t length = 0;
    // Far more than a pipe holds: the script could not reach its exit 7 if nobody read along. Both
    // streams count, 3000000 + 40000 = 3040000 bytes.
    auto request = Shell("head -c 3000000 /dev/zero; head -c 40000 /dev/zero >&2; exit 7");
    request.onOutput = [&](std::string_view piece) { length += piece.size(); };
    const auto code = RunToEnd(request);
    ASSERT_TRUE(code);
    EXPECT_EQ(code.Value(), 7);
    EXPECT_EQ(length, 3040000u);
}

TEST(RunToEnd, OutputFileTakesStandardOutputOnly) {
    const QTemporaryDir folder;
    std::string errors;
    auto request = Shell("echo result; echo warning >&2");
    request.outputFile = folder.filePath("out.txt").toStdString();
    request.onOutput = [&](std::string_view piece) { errors += piece; };
    ASSERT_TRUE(RunToEnd(request));
    EXPECT_EQ(ReadAll(request.outputFile), "result\n");
    EXPECT_EQ(errors, "warning\n");
}

TEST(RunToEnd, GrandchildThatKeepsTheOutputDoesNotHoldUs) {
    std::string output;
    // The shell ends at once, but sleep inherits its output and keeps it open for 300 seconds.
    // Waiting for the end of the output instead of the shell would run into the limit of 60
    // seconds.
    auto request = Shell("sleep 300 & echo $!");
    request.onOutput = [&](std::string_view piece) { output += piece; };
    request.timeLimit = 60s;
    const auto code = RunToEnd(request);
    ASSERT_TRUE(code) << code.Failure().text;
    const int grandchild = std::stoi(output);
    EXPECT_TRUE(Runs(grandchild));
    // Without leavesNothing the grandchild outlives the call, so the test has to end it itself.
    kill(grandchild, SIGKILL);
}

TEST(RunToEnd, NothingIsLeftWhereThatIsWanted) {
    std::string output;
    auto request = Shell("sleep 300 & echo $!");
    request.onOutput = [&](std::string_view piece) { output += piece; };
    request.leavesNothing = true;
    ASSERT_TRUE(RunToEnd(request));
    const int grandchild = std::stoi(output);
    // Up to 500 * 10 ms = 5 s, since a killed process need not be gone at the moment the call
    // returns.
    for (int i = 0; i < 500 && Runs(grandchild); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(Runs(grandchild));
}

TEST(RunToEnd, MemoryIsLimited) {
    auto request = Shell("head -c 300000000 /dev/zero | tail -c 299999999 | wc -c");  // tail keeps them
    std::string output;
    request.onOutput = [&](std::string_view piece) { output += piece; };
    ASSERT_TRUE(RunToEnd(request));
    EXPECT_EQ(output, "299999999\n");
    output.clear();
    // 100 << 20 is 104857600 bytes, about a third of what tail must hold. The shell reports the
    // exit code of wc, the last in the pipe, so the call still succeeds and only the printed count
    // tells that tail failed.
    request.memory = uint64_t{100} << 20;
    ASSERT_TRUE(RunToEnd(request));
    EXPECT_NE(output, "299999999\n");
}

TEST(RunToEnd, CancelAndTimeLimitEndTheWholeGroup) {
    for (const bool byCancel : {true, false}) {
        SCOPED_TRACE(byCancel);
        const long before = OpenDescriptors();
        std::string output;
        // The shell itself can't be asked politely, and its child neither.
        auto request = Shell("trap '' TERM INT HUP; sleep 300 & echo $$ $!; wait");
        const auto cancel = std::make_shared<WaitEvent>(true);
        request.onOutput = [&](std::string_view piece) {
            output += piece;
            // Output may come in pieces. Cancelling only after the line's end makes sure that both
            // ids have arrived for the checks below.
            if (byCancel && output.ends_with('\n')) cancel->Set();
        };
        // Just one of the two ways is armed in each round, so the other can't hide its failure.
        if (byCancel)
            request.cancel = cancel;
        else
            request.timeLimit = 500ms;
        EXPECT_FALSE(RunToEnd(request));
        int child = 0, grandchild = 0;
        ASSERT_EQ(std::sscanf(output.c_str(), "%d %d", &child, &grandchild), 2);
        // Signal 0 only asks whether the id exists, and a zombie still has one; so -1 proves that
        // the child was reaped. The grandchild isn't ours to reap, hence the milder test by Runs.
        EXPECT_EQ(kill(child, 0), -1) << "not reaped";
        EXPECT_FALSE(Runs(grandchild));
        EXPECT_EQ(OpenDescriptors(), before);
    }
}

TEST(RunToEnd, WhatCannotStartSaysSo) {
    ProcessRequest request;
    EXPECT_FALSE(RunToEnd(request));
    request.arguments = {"no-such-program-here"};
    const auto missing = RunToEnd(request);
    ASSERT_FALSE(missing);
    EXPECT_NE(missing.Failure().text.find("no-such-program-here"), std::string::npos);
    EXPECT_FALSE(StartProcess(request));
    request.arguments = {"true"};
    request.folder = "/no/such/folder";
    EXPECT_FALSE(RunToEnd(request));
}

TEST(RunProcess, ComparesTheExitCode) {
    EXPECT_TRUE(RunProcess({"sh", "-c", "exit 3"}, 3, true));
    EXPECT_FALSE(RunProcess({"sh", "-c", "exit 3"}, 0, true));
    EXPECT_FALSE(RunProcess({"no-such-program-here"}, 0, true));
    EXPECT_FALSE(RunProcess({"no-such-program-here"}, 0, false));
}

TEST(RunProcess, NamedEventCancelsOnlyWhatRuns) {
    const std::string name = "_test_cancel_";
    const auto event = WaitEvent::Named(name, true);
    event->Set();  // lost: it was set before the start
    EXPECT_TRUE(RunProcess({"true"}, 0, true, false, &name));

    const QTemporaryDir folder;
    const std::string mark = folder.filePath("started").toStdString();
    std::jthread canceller([&](std::stop_token stop) {
        // The file appears only when the script runs, and an event set before that would be lost.
        // The stop token ends the loop if the script never started, as the thread's destructor
        // asks for the stop and then joins.
        while (!std::filesystem::exists(mark) && SleepFor(5ms, stop)) {
        }
        event->Set();
    });
    EXPECT_FALSE(RunProcess({"sh", "-c", "touch \"$0\"; sleep 300", mark}, 0, true, false, &name));
}

TEST(StartProcess, ReturnsAtOnceAndReaps) {
    const QTemporaryDir folder;
    const std::string mark = folder.filePath("id").toStdString();
    ProcessRequest request = Shell("echo $$");
    request.outputFile = mark;
    ASSERT_TRUE(StartProcess(request));
    int id = 0;
    // The id stays 0 until the file holds a whole line; from then on the loop waits until the id
    // no longer exists, 10 s in all.
    for (int i = 0; i < 1000 && (id == 0 || kill(id, 0) == 0); ++i) {
        std::this_thread::sleep_for(10ms);
        if (const std::string text = ReadAll(mark); text.ends_with('\n')) id = std::stoi(text);
    }
    ASSERT_GT(id, 0);
    EXPECT_EQ(kill(id, 0), -1) << "still there as a zombie";
}

TEST(StartProcess, ChildEndsWithItsCaller) {
    const QTemporaryDir folder;
    const std::string mark = folder.filePath("id").toStdString();
    // exec puts sleep in the shell's place, so the echoed id is that of the process that stays.
    ProcessRequest request = Shell("echo $$; exec sleep 300");
    request.outputFile = mark;
    request.endsWithCaller = true;
    int id = 0;
    // The caller here is this thread, not the whole process: the child has to end after the join
    // although the test runs on. A failed ASSERT leaves only the lambda, so the id is checked
    // again outside.
    std::thread([&] {
        ASSERT_TRUE(StartProcess(request));
        for (int i = 0; i < 1000 && id == 0; ++i) {
            std::this_thread::sleep_for(10ms);
            if (const std::string text = ReadAll(mark); text.ends_with('\n')) id = std::stoi(text);
        }
        EXPECT_TRUE(Runs(id));
    }).join();
    ASSERT_GT(id, 0);
    for (int i = 0; i < 500 && Runs(id); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(Runs(id));
    request.arguments = {"no-such-program"};
    EXPECT_FALSE(RunToEnd(request));
}
