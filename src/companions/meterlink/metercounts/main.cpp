#include <cstdio>

#include "companions/meterlink/meter_reader.h"
#include "companions/meterlink/service_log.h"
#include "companions/meterlink/settings.h"

// Prints the counters of the printing system for the meter service.
int main() {
    ServiceLog log(MeterLogFile());
    // The reading library's own remarks would end up in the document.
    if (!std::freopen("/dev/null", "w", stderr)) return 1;
    const std::string document = SdsMeterReader(log).BuildMeterXml();
    return std::fwrite(document.data(), 1, document.size(), stdout) == document.size() && std::fflush(stdout) == 0 ? 0
                                                                                                                   : 1;
}
