#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"

class CDeviceManager;

/// A colour printer of the device table with its media.
struct ColourPrinter {
    struct Medium {
        std::string name;
        int number = 0;
    };
    std::string name, model;
    bool passThrough = false;
    std::optional<std::vector<Medium>> media;  // none: the printer could not be asked
};

/// Asks the devices that are connected for their media; not for the UI thread.
std::vector<ColourPrinter> GetColourPrinters(const CDeviceManager& devices);

/// Lists the printers and their media in "color/printermedialist.ini" of the site's server share, for the colour set-up
/// and other programs. Keys that are already there and are not written again stay. Without a share nothing happens.
Status WritePrinterMediaList(const std::vector<ColourPrinter>& printers);
