#pragma once

#include <optional>

#include "devices/device_interface.h"
#include "kits/snmp.h"

/// What the tables of an SNMP agent say of its printer.
class CGenericSnmpPrinterManager : public CSnmpManager {
public:
    /// The loaded rolls.
    Result<std::vector<_tagMediaInfo>> ReadInputTable();
    /// The state of the first printer: 3 idle, 4 printing, 5 warming up, others.
    Result<int> ReadPrinterStatus();
    /// The jobs of Xerox controllers; nothing from others.
    std::optional<std::vector<_tagJobInfo>> ReadJobTable();
};
