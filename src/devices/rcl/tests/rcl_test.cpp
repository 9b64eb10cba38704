/*
 * Drives the Rcl calls from the outside and checks how they treat wrong arguments and handles, how
 * values are cut to their buffers and how a disconnect ends a wait. Each test that needs a
 * controller creates it before its Link, so the connection ends while the controller still exists.
 * The connector is shared by the whole process, and the first test relies on none being installed.
 */
#include "devices/rcl/rcl.h"

#include <gtest/gtest.h>

#include <cstring>
#include <future>
#include <thread>

#include "devices/rcl/tests/oce_controller.h"

using namespace std::chrono_literals;

namespace {

struct Link {
    Link() {
        EXPECT_EQ(RclConnect(&connection, u"oce", u"", 0), kRclDone);
        EXPECT_EQ(RclLogin(&session, connection, u"anna", u""), kRclDone);
    }
    // Ends the session too. The result is ignored because a test may have disconnected already.
    ~Link() { RclDisconnect(connection); }
    int32_t connection = 0, session = 0;
};

}  // namespace

TEST(Rcl, WithoutAWayToTalkNoControllerCanBeReached) {
    int32_t connection = 0;
    EXPECT_EQ(RclConnect(&connection, u"oce", u"", 0), kRclUnreachable);
    // A failed connect leaves the handle at 0, which is never a valid one.
    EXPECT_EQ(connection, 0);
}

TEST(Rcl, ArgumentsAndHandlesAreChecked) {
    OceController controller;
    controller.devices = {{802, {}}};
    const Link link, other;
    // 127 characters are the most that fit, as the closing zero takes the 128th place.
    const std::u16string tooLong(128, u'x'), longest(127, u'x');
    int32_t handle = 0, count = 1, numbers[2] = {};
    const int32_t attributes[] = {200, 20204};
    char16_t text[2][64];
    void* const buffers[] = {text[0], text[1]};
    EXPECT_EQ(RclConnect(&handle, tooLong.c_str(), u"", 0), kRclBadArgument);
    EXPECT_EQ(RclConnect(&handle, u"oce", u"", 1), kRclBadArgument);
    EXPECT_EQ(RclConnect(&handle, longest.c_str(), u"", 0), kRclDone);
    EXPECT_EQ(RclDisconnect(handle), kRclDone);
    EXPECT_EQ(RclDisconnect(handle), kRclUnknownConnection);
    // A session's handle doesn't pass for a connection's, nor the other way round further down.
    EXPECT_EQ(RclLogin(&handle, link.session, u"", u""), kRclUnknownConnection);
    EXPECT_EQ(RclLogin(&handle, link.connection, u"stranger", u""), kRclRefused);
    EXPECT_EQ(RclJobEnumStart(link.session, &handle, 560, 0, attributes), kRclBadArgument);
    EXPECT_EQ(RclJobEnumStart(link.connection, &handle, 560, 2, attributes), kRclUnknownSession);
    ASSERT_EQ(RclJobEnumStart(link.session, &handle, 560, 2, attributes), kRclDone);
    // An enumeration can be used only through the session that started it.
    EXPECT_EQ(RclJobEnumNextElement(other.session, handle, buffers, numbers), kRclUnknownSession);
    // There are no jobs, so the first step already finds the end. The enumeration stays valid
    // until it is ended; after that its handle is unknown.
    EXPECT_EQ(RclJobEnumNextElement(link.session, handle, buffers, numbers), kRclNothingMore);
    EXPECT_EQ(RclJobEnumEnd(link.session, handle), kRclDone);
    EXPECT_EQ(RclJobEnumNextElement(link.session, handle, buffers, numbers), kRclUnknownEnumeration);
    EXPECT_EQ(RclGetDeviceInfo(link.session, 1, 2, attributes, buffers, numbers), kRclUnknownDevice);
    EXPECT_EQ(RclGetDeviceTypeInfo(link.session, 802, &count, numbers), kRclDone);
    EXPECT_EQ(count, 1);
    // No device has this type, so the count comes back as 0. The same call again then offers no
    // places and is refused.
    EXPECT_EQ(RclGetDeviceTypeInfo(link.session, 804, &count, numbers), kRclDone);
    EXPECT_EQ(RclGetDeviceTypeInfo(link.session, 804, &count, numbers), kRclBadArgument);
    // The flags are refused before the controller is asked, which would answer 99 for this job.
    EXPECT_EQ(RclJobDelete(link.session, 1, 1), kRclBadArgument);
}

TEST(Rcl, ValuesFitTheirBuffers) {
    OceController controller;
    const std::u16string name(500, u'n');
    controller.jobs[5] = {{200, 5}, {20204, name.c_str()}};
    controller.jobs[6] = {{200, 6}, {20204, u"x"}};
    // Makes one attribute of the second job fail while its text can still be delivered.
    controller.jobs[6].at(200).value.result = 77;
    const Link link;
    int32_t enumeration = 0, results[2] = {}, number = 0;
    const int32_t attributes[] = {200, 20204};
    // Each row has 64 characters of 2 bytes, just kRclBufferBytes. The third row isn't handed
    // over: its filling shows whether anything was written past the second.
    char16_t text[3][64];
    std::memset(text, 0x55, sizeof text);
    void* const buffers[] = {text[0], text[1]};
    ASSERT_EQ(RclJobEnumStart(link.session, &enumeration, 560, 2, attributes), kRclDone);
    EXPECT_EQ(RclJobEnumNextElement(link.session, enumeration, buffers, results), kRclDone);
    std::memcpy(&number, text[0], sizeof number);
    EXPECT_EQ(number, 5);
    // Of the 500 characters 63 arrive, as the closing zero needs the last place.
    EXPECT_EQ(text[1], name.substr(0, 63));
    EXPECT_EQ(text[2][0], 0x5555);
    // One failed attribute doesn't fail the job: the call answers kRclPartly, and the controller's
    // code stands in that attribute's result.
    EXPECT_EQ(RclJobEnumNextElement(link.session, enumeration, buffers, results), kRclPartly);
    EXPECT_EQ(results[0], 77);
}

TEST(Rcl, ADisconnectEndsTheLongestWait) {
    OceController controller;
    const Link link;
    int32_t values[4] = {};
    const auto wait = [&](int32_t time) {
        return RclNotificationWait(link.connection, time, &values[0], &values[1], &values[2], &values[3]);
    };
    EXPECT_EQ(wait(10), kRclNothingMore);
    controller.Notify(103);
    EXPECT_EQ(wait(10), kRclDone);
    EXPECT_EQ(values[1], 103);
    auto waiting = std::async(std::launch::async, wait, -1);
    // Still waiting after 50 ms, so -1 is not taken for a time that has already run out.
    EXPECT_EQ(waiting.wait_for(50ms), std::future_status::timeout);
    RclDisconnect(link.connection);
    ASSERT_EQ(waiting.wait_for(5s), std::future_status::ready);
    EXPECT_EQ(waiting.get(), kRclUnknownConnection);
    // The session went with its connection, so it is no longer known.
    EXPECT_EQ(RclLogout(link.session), kRclUnknownSession);
}
