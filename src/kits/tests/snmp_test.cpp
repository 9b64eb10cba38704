/*
 * Tests the SNMP manager against three kinds of partner: the real agent of SnmpAgent, a port that
 * never answers, and a thread that echoes requests as answers. The first shows how values, limits
 * and bad names come out, also with eight managers at once. The other two show that a walk ends
 * even when the agent doesn't bring it to an end.
 */
#include "kits/snmp.h"

#include <gtest/gtest.h>

#include "kits/tests/snmp_agent.h"

namespace {

// A whole table becomes one string with lines of name=kind:integer:text, so one comparison covers
// order, count and content.
std::string Describe(const std::vector<OutputOID>& values) {
    std::string text;
    for (const OutputOID& value : values)
        text += value.name + "=" + std::to_string(value.kind) + ":" + std::to_string(value.integer) + ":" + value.text +
                "\n";
    return text;
}

}  // namespace

TEST(Snmp, ATableIsReadToItsEnd) {
    // The last row lies under 43.10, not 43.1: comparing the names as text would wrongly take it
    // in. Row 10 after row 4 shows that parts are ordered as numbers.
    const SnmpAgent agent(
        ".1.3.6.1.2.1.43.1.1 integer -2\n.1.3.6.1.2.1.43.1.2 string Gl\xE4nzend\n.1.3.6.1.2.1.43.1.3 objectid .1.3.6.1\n"
        ".1.3.6.1.2.1.43.1.4 timeticks 5\n.1.3.6.1.2.1.43.1.10 counter 7\n.1.3.6.1.2.1.43.1.11 gauge 7\n.1.3.6.1.2.1.43.10.1 integer 9\n",
        "plans");
    CSnmpManager manager;
    std::vector<OutputOID> values;
    EXPECT_FALSE(manager.Walk(".1.3.6.1.2.1.43", values)) << "it isn't open";
    ASSERT_TRUE(manager.Open(agent.address, "plans"));
    const Status read = manager.Walk(".1.3.6.1.2.1.43.1", values);
    ASSERT_TRUE(read) << read.Failure().text;
    // Names lose their leading dot, and the byte E4 comes out as UTF-8. Timeticks give -1 and a
    // gauge gives kind 0, while the counter keeps its 7.
    EXPECT_EQ(Describe(values),
              "1.3.6.1.2.1.43.1.1=2:-2:\n1.3.6.1.2.1.43.1.2=4:0:Glänzend\n1.3.6.1.2.1.43.1.3=6:0:1.3.6.1\n"
              "1.3.6.1.2.1.43.1.4=2:-1:\n1.3.6.1.2.1.43.1.10=2:7:\n1.3.6.1.2.1.43.1.11=0:0:\n");
    EXPECT_TRUE(manager.Walk("1.3.6.1.2.1.43", values, 3));
    EXPECT_EQ(values.size(), 3u);
    EXPECT_TRUE(manager.Walk(".1.3.6.1.2.1.43.7", values)) << "a missing table is an empty one";
    EXPECT_TRUE(values.empty());
    for (const char* odd : {"", ".", "1", "1..3", "1.3.", "1.x", "1.3.99999999999999999999999"})
        EXPECT_FALSE(manager.Walk(odd, values)) << odd;
    EXPECT_TRUE(manager.Walk(".1.3.6.1.2.1.43.1", values)) << "the session goes on";
}

TEST(Snmp, ManyThreadsMayAskAtOnce) {
    std::string rows;
    for (int i = 1; i <= 20; ++i)
        rows += ".1.3.6.1.2.1.43.1." + std::to_string(i) + " integer " + std::to_string(i) + "\n";
    const SnmpAgent agent(rows);
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            CSnmpManager manager;
            std::vector<OutputOID> values;
            EXPECT_TRUE(manager.Open("localhost" + agent.address.substr(agent.address.find(':')), "public"));
            EXPECT_TRUE(manager.Walk(".1.3.6.1.2.1.43", values));
            EXPECT_EQ(values.size(), 20u);
        });
}

TEST(Snmp, ASilentAgentIsLeftWhenItIsToldSo) {
    // The port is bound but never read, so requests vanish without an answer or a refusal.
    const UdpPort silent;
    CSnmpManager manager;
    int looks = 0;
    manager.SetStopTest([&] { return ++looks > 3; });
    ASSERT_TRUE(manager.Open(silent.address, "public"));
    std::vector<OutputOID> values;
    EXPECT_FALSE(manager.Walk(".1.3.6.1", values));
    EXPECT_FALSE(manager.IsOpen());
    EXPECT_FALSE(manager.Open("", "public"));
    EXPECT_FALSE(manager.Open("no.such.host.invalid", "public"));
}

/// It sends each request back as the answer, so the "next" value is always the one that was asked from.
TEST(Snmp, ALoopingAgentEndsTheTable) {
    const UdpPort port;
    std::jthread agent([&] {
        char packet[1500];
        sockaddr_in from{};
        socklen_t size = sizeof from;
        auto* const sender = reinterpret_cast<sockaddr*>(&from);
        for (ssize_t count; (count = recvfrom(port.Handle(), packet, sizeof packet, 0, sender, &size)) > 1;) {
            std::string answer(packet, static_cast<size_t>(count));
            // 0xA1 marks a GetNext request and 0xA2 a response. The rest stays, so the request
            // number is the one the manager waits for.
            answer[answer.find('\xA1')] = '\xA2';
            sendto(port.Handle(), answer.data(), answer.size(), 0, sender, size);
        }
    });
    CSnmpManager manager;
    ASSERT_TRUE(manager.Open(port.address, "public"));
    std::vector<OutputOID> values;
    EXPECT_TRUE(manager.Walk(".1.3.6.1", values));
    EXPECT_TRUE(values.empty());

    const UdpPort last;
    // The thread blocks in recvfrom and its destructor joins it, so it has to be woken: a single
    // byte fails the test for more than 1 and ends its loop.
    sockaddr_in place{};
    socklen_t size = sizeof place;
    getsockname(port.Handle(), reinterpret_cast<sockaddr*>(&place), &size);
    sendto(last.Handle(), "", 1, 0, reinterpret_cast<sockaddr*>(&place), size);  // the end
}
