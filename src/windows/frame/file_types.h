#pragma once

#include "platform/result.h"

/// Makes the program known to the user's desktop as the one that opens job tickets, work orders and queues, and puts it
/// into the menus of file managers, unless the installation did it for everybody. Nothing is written when everything is
/// there already.
Status RegisterFileTypes();
