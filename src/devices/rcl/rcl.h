#pragma once

#include <cstdint>

// The client of Oce controllers. Any thread may call. Handles are above 0, texts are UTF-16 of less than 128
// characters, and every attribute's value goes into a buffer of its own of kRclBufferBytes: a text with its closing
// zero, or a number.

inline constexpr int32_t kRclBufferBytes = 128;
/// Attributes from here on are texts, the others 32-bit numbers.
inline constexpr int32_t kRclFirstTextAttribute = 20000;

/// What the calls answer; further codes are the controller's own.
enum RclResult : int32_t {
    kRclDone = 0,
    kRclNothingMore = 1,  // no notification in this time, no further job
    kRclUnreachable = 2,
    kRclUnknownConnection = 3,
    kRclUnknownSession = 4,
    kRclUnknownDevice = 5,
    kRclBadArgument = 10,
    kRclUnknownEnumeration = 16,
    kRclPartly = 26,  // some attributes weren't delivered
    kRclRefused = 35  // the user
};

extern "C" {
int32_t RclConnect(int32_t* connection, const char16_t* host, const char16_t* text, int32_t flags);
/// Ends every call under way on the connection, and its sessions.
int32_t RclDisconnect(int32_t connection);
int32_t RclLogin(int32_t* session, int32_t connection, const char16_t* user, const char16_t* password);
int32_t RclLogout(int32_t session);

int32_t RclNotificationSubscribe(int32_t session, int32_t code);
int32_t RclNotificationUnSubscribe(int32_t session, int32_t code);
/// Waits for the time in the controller's unit; -1: very long.
int32_t RclNotificationWait(int32_t connection, int32_t time, int32_t* first, int32_t* code, int32_t* third,
                            int32_t* fourth);

/// Takes the list of jobs as it is now.
int32_t RclJobEnumStart(int32_t session, int32_t* enumeration, int32_t selector, int32_t count,
                        const int32_t* attributes);
int32_t RclJobEnumNextElement(int32_t session, int32_t enumeration, void* const* buffers, int32_t* results);
int32_t RclJobEnumEnd(int32_t session, int32_t enumeration);
int32_t RclJobSetInfoInt(int32_t session, int32_t job, int32_t attribute, int32_t value);
int32_t RclJobDelete(int32_t session, int32_t job, int32_t flags);

/// Rolls and trays; their numbers begin at 1.
int32_t RclFeedCount(int32_t session, int32_t* count);
int32_t RclGetFeedInfo(int32_t session, int32_t feed, int32_t count, const int32_t* attributes, void* const* buffers,
                       int32_t* results);
/// Devices count from 0.
int32_t RclGetDeviceInfo(int32_t session, int32_t device, int32_t count, const int32_t* attributes,
                         void* const* buffers, int32_t* results);
/// The count is that of the places for devices, then that of the devices written there.
int32_t RclGetDeviceTypeInfo(int32_t session, int32_t type, int32_t* count, int32_t* devices);
}
