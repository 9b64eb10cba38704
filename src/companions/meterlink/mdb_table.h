#pragma once

#include <functional>
#include <span>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/result.h"

/// A whole number, a date (days since the end of 1899) or a text.
using MdbValue = std::variant<int, double, std::string>;
/// Names with a value of the wanted kind.
using MdbColumns = std::vector<std::pair<std::string, MdbValue>>;

/// Reads columns of a table in another program's ".mdb" file, row by row as they lie there. Names count without regard
/// to case; rows without a value in one of the columns are left out. A damaged file may end the process.
Status ReadMdbTable(const std::string& path, const std::string& table, const MdbColumns& columns,
                    const std::function<void(std::span<const MdbValue>)>& onRow);
