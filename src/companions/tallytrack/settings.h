#pragma once

#include <string>

/// As stored, and compared as texts.
struct TelloxSettings {
    std::string server = "localhost", port = "80";
    std::string grain = "0";                                      // "2": one activity for each file, else for each job
    std::string trackPrints = "1", trackRips = "1", trackScans = "1";  // "0": off
    std::string popup = "0";                                      // "1": an activity without a project is "pending"

    bool ForEachFile() const { return grain == "2"; }
};
