#pragma once

#include <atomic>
#include <sstream>

#include "devices/kiptransfer/tests/roz_printer.h"
#include "devices/plottercomm/roz_files.h"

/// A ROZ printer that this process reaches at every address.
class ConnectedRoz : public RozPrinter {
public:
    ConnectedRoz() {
        SetRozTool([this](const std::vector<std::string>& arguments, const RozCancel& cancel) {
            if (silent) cancel->WaitFor(std::chrono::seconds(30));
            std::ostringstream output;
            const bool done = !silent && RunTransfer(arguments, *this, output, output) == 0;
            if (arguments.size() > 4 && arguments[4] == "\\LogDir\\RollInfo.Dat") ++polls;  // the last file of each
            return done;
        });
        Put("\\LogDir\\IPSStat.st", std::string("\0\0\2\0\0", 5));
        Tell("Online=True\r\nPrinterPaused=0\r\nRoll1=36\r\nRoll1Media=Bond\r\nRoll1Remain=4\r\n");
    }
    ~ConnectedRoz() override { SetRozTool({}); }
    void Tell(const std::string& status) { Put("\\LogDir\\StatInfo\\IPSUnattend.Dat", status); }
    void SetJobs(const std::string& jobs) { Put("\\LogDir\\JobList.Dat", jobs); }
    std::atomic<bool> silent = false;
    std::atomic<int> polls = 0;
};
