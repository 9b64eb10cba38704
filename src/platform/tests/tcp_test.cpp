/*
 * Connects TcpSocket to a TcpListener in the same process and checks that data arrives whole and
 * that each kind of failure leaves its own number in LastError. Threads play the slow, silent or
 * careless peer. Send alone proves little, because the system buffers data; Finish is what tells
 * whether the peer took it all.
 */
#include "platform/tcp.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include <atomic>
#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

std::string ReadAll(TcpSocket& socket) {
    std::string all;
    char buffer[65536];
    // Receive gives 0 at the end and -1 on failure. Both end the loop, so a broken connection
    // shows only as a text too short.
    for (int64_t count; (count = socket.Receive(buffer)) > 0;) all.append(buffer, static_cast<size_t>(count));
    return all;
}

}  // namespace

TEST(Tcp, EverythingArrivesAlsoAtASlowReader) {
    // Port 0 lets the system choose a free one, which Port() then tells.
    auto listener = TcpListener::Listen(0, true);
    ASSERT_TRUE(listener) << listener.Failure().text;
    std::string sent;
    for (int i = 0; i < 20'000'000; ++i) sent += static_cast<char>(i * 7 >> 3);
    std::string got;
    std::jthread reader([&](std::stop_token stop) {
        auto peer = listener.Value().Accept(stop);
        ASSERT_TRUE(peer);
        EXPECT_TRUE(peer->Send("an answer that nobody reads"));
        // Shorter than the sender's silence limit of 5 s, so the pause alone must not break the
        // connection.
        std::this_thread::sleep_for(700ms);
        got = ReadAll(*peer);
    });
    TcpSocket socket;
    socket.SetSilenceLimit(5s);
    ASSERT_TRUE(socket.Connect("localhost", listener.Value().Port())) << socket.LastError();
    EXPECT_TRUE(socket.Send(sent));
    EXPECT_TRUE(socket.Finish()) << socket.LastError();
    socket.Close();
    // The reader's thread writes the received text, so it may be compared only after the join.
    reader.join();
    // A plain comparison, as EXPECT_EQ would print 20 million bytes on failure.
    EXPECT_TRUE(got == sent);
}

TEST(Tcp, FailuresHaveTheirNumbers) {
    int freePort = 0;
    {
        auto listener = TcpListener::Listen(0, true);
        ASSERT_TRUE(listener);
        freePort = listener.Value().Port();
        EXPECT_FALSE(TcpListener::Listen(freePort, true));
    }
    TcpSocket socket;
    // The listener was closed at the end of the block, so its port is known to have nobody behind
    // it.
    EXPECT_FALSE(socket.Connect("127.0.0.1", freePort));
    EXPECT_EQ(socket.LastError(), kSocketRefused);
    EXPECT_FALSE(socket.Connect("no.such.host.invalid", 9100));
    // Names under .invalid never exist, but without a reachable name server the answer is only to
    // try again.
    EXPECT_TRUE(socket.LastError() == kSocketHostNotFound || socket.LastError() == kSocketTryAgain)
        << socket.LastError();
    EXPECT_FALSE(socket.Send("x"));
}

/// The peer takes the connection and then never reads nor speaks.
TEST(Tcp, ASilentPeerEndsByLimitOrStop) {
    auto listener = TcpListener::Listen(0, true);
    ASSERT_TRUE(listener);
    for (const bool stop : {false, true}) {
        SCOPED_TRACE(stop);
        TcpSocket socket;
        ASSERT_TRUE(socket.Connect("127.0.0.1", listener.Value().Port()));
        std::atomic<bool> stopped = false;
        socket.SetStopTest([&] { return stopped.load(); });
        // With the stop, the limit is a minute, so only the stop can end the calls within the 30 s
        // below.
        socket.SetSilenceLimit(stop ? 60'000ms : 300ms);
        std::jthread operatorsHand([&] {
            std::this_thread::sleep_for(300ms);
            stopped = stop;
        });
        const auto start = Clock::now();
        char byte = 0;
        EXPECT_EQ(socket.Receive({&byte, 1}), -1);
        EXPECT_EQ(socket.LastError(), stop ? kSocketInterrupted : kSocketTimedOut);
        // More than the buffers on the way can take, so Send has to wait for a peer that never
        // reads.
        EXPECT_FALSE(socket.Send(std::string(50'000'000, 'x')));
        EXPECT_LT(Clock::now() - start, 30s);  // the other limit is a minute
    }
    // What the system takes has not arrived yet.
    TcpSocket socket;
    ASSERT_TRUE(socket.Connect("127.0.0.1", listener.Value().Port()));
    socket.SetSilenceLimit(3s);
    // The buffers may take these 2 MB, so Send may succeed; then Finish has to notice the missing
    // reader.
    EXPECT_FALSE(socket.Send(std::string(2'000'000, 'x')) && socket.Finish());
    EXPECT_EQ(socket.LastError(), kSocketTimedOut);
}

TEST(Tcp, APeerThatDropsTheRestIsAFailure) {
    auto listener = TcpListener::Listen(0, true);
    ASSERT_TRUE(listener);
    std::jthread peer([&](std::stop_token stop) {
        auto socket = listener.Value().Accept(stop);
        char byte = 0;
        ASSERT_TRUE(socket);
        // Takes 1 of 100000 bytes. Closing with the rest unread makes the system reset the
        // connection.
        EXPECT_EQ(socket->Receive({&byte, 1}), 1);
    });  // closes with unread data
    TcpSocket socket;
    ASSERT_TRUE(socket.Connect("127.0.0.1", listener.Value().Port()));
    const bool whole = socket.Send(std::string(100'000, 'x')) && socket.Finish();
    EXPECT_FALSE(whole);
    EXPECT_EQ(socket.LastError(), kSocketReset);
}
