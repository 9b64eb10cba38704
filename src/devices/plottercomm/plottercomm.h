#pragma once

#include <cstdint>

// The client of ROZ printers. Every call takes the printer's address, a host name or an IP address, and works through
// the tool kiptransfer. Any thread may call.

struct _tagRozPrinterStatus {
    int16_t online = 0;
    int16_t spare1 = 0;
    int16_t error = 0;  // or paused
    int16_t spare3 = 0;
    int16_t doorOpen = 0;
    int16_t toner = 0;
    int16_t ready = 0;
};
static_assert(sizeof(_tagRozPrinterStatus) == 14);

struct _tagRozRoll {
    int16_t mediaKind = 0;  // 1 transparent, 2 film, 4 vellum, others bond
    int16_t size = 0;       // see kRozRollSizes; -1: none
    int16_t empty = 0;
    int16_t spare = 0;
    int16_t remaining = 0;  // quarters
    int16_t customMedia = 0;
};
struct _tagRozRollInfo {
    _tagRozRoll rolls[5];
};
static_assert(sizeof(_tagRozRollInfo) == 60);

enum RozChange {
    kRozWatchEnded = 0, kRozStateChanged = 1, kRozMediaChanged = 2, kRozJobsChanged = 3, kRozCurrentJobChanged = 4,
    kRozNotWatched = 99
};

extern "C" {
/// 1 when the printer answers.
int VerifyROZPrinter(const char* address);
/// Watches the printer until something changes, and tells what. What changes between two calls is told by the second.
int ConnectROZPrinter(const char* address);
/// Ends the watch and every other call under way for this printer. 1 when it wasn't watched.
int DisconnectROZPrinter(const char* address);
/// 0 for success.
int GetROZPrinterStatus(const char* address, _tagRozPrinterStatus* status);
/// 0 for success. Leaves the printer's other files in its folder too, see roz_files.h.
int GetROZRollInfo(const char* address, _tagRozRollInfo* rolls);
/// 0 when the request was handed to the printer.
int DeleteROZJob(const char* address, const char* jobName);
}
