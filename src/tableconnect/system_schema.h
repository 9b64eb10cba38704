#pragma once

#include "platform/database.h"

/// Makes the tables of the system that the file doesn't have yet.
Status MakeSystemTables(Connection& connection);
