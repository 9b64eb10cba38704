#pragma once

#include <cstddef>
#include <cstdint>

// The module "stocklist": the printer models that new devices are made from.

/// A model. Texts end in a zero; the layout is the module's interface.
struct _tagDeviceListEntry {
    int32_t id;
    char deviceName[128];
    char manufacturer[32];   // the maker's key: "OCE"
    char model[128];
    char displayName[128];
    uint8_t enabled, isPrinter, isScanner, isSmallFormat, isLargeFormat, isColor, isController, useSnmp, useLpr,
        useDriver;
    uint8_t useTwain;
    uint8_t reserved1;
    float maxPrintWidth;     // inches
    int16_t rolls, trays;
    int16_t jobSubmitHeaders;
    uint8_t reserved2[2];
    float maxResolution;     // dots per inch
    uint8_t passThruSubmit;
    uint8_t reserved3;
    int16_t printerType;
    uint8_t frontToBack;
    uint8_t reserved4[3];
    char resolutions[32];    // "300,400,600"
};
static_assert(sizeof(_tagDeviceListEntry) == 488);
static_assert(offsetof(_tagDeviceListEntry, deviceName) == 4 && offsetof(_tagDeviceListEntry, manufacturer) == 132 &&
              offsetof(_tagDeviceListEntry, model) == 164 && offsetof(_tagDeviceListEntry, displayName) == 292 &&
              offsetof(_tagDeviceListEntry, enabled) == 420 && offsetof(_tagDeviceListEntry, useTwain) == 430 &&
              offsetof(_tagDeviceListEntry, maxPrintWidth) == 432 && offsetof(_tagDeviceListEntry, rolls) == 436 &&
              offsetof(_tagDeviceListEntry, trays) == 438 && offsetof(_tagDeviceListEntry, jobSubmitHeaders) == 440 &&
              offsetof(_tagDeviceListEntry, maxResolution) == 444 &&
              offsetof(_tagDeviceListEntry, passThruSubmit) == 448 &&
              offsetof(_tagDeviceListEntry, printerType) == 450 && offsetof(_tagDeviceListEntry, frontToBack) == 452 &&
              offsetof(_tagDeviceListEntry, resolutions) == 456);

/// The first of *count entries, which stay the module's.
extern "C" const _tagDeviceListEntry* GetDeviceList(int* count);
