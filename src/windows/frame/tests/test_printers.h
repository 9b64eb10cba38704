#pragma once

#include <cstdlib>

#include "platform/print/tests/cups_server.h"

/// The printers that the toolkit finds in the tests. It asks the same server as long as the process lives.
inline const CupsServer& TestPrinters() {
    static const CupsServer server;
    setenv("CUPS_SERVER", server.Name().c_str(), 1);
    return server;
}
