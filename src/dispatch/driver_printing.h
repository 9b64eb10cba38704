#pragma once

#include "dispatch/dispatch_info.h"

class Spooler;

/// Prints the TIFF files of the item, a page each, through the print queue that its device names.
/// Without a chosen paper each sheet gets the one that suits it; where that changes another print job begins. All or
/// nothing, unless there are too many of these: then a failure tells how many were sent.
Status PrintWithDriver(CDispatchInfo& item);
/// The same on another print server than the user's own.
Status PrintOnServer(CDispatchInfo& item, Spooler& spooler);
