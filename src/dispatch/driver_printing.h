#pragma once

#include "dispatch/dispatch_info.h"

class Spooler;

/// Prints the TIFF files of the item, a page each, through the print queue that its device names. All or nothing.
/// Without a chosen paper each sheet gets the one that suits it; where that changes another print job begins.
Status PrintWithDriver(CDispatchInfo& item);
/// The same on another print server than the user's own.
Status PrintOnServer(CDispatchInfo& item, Spooler& spooler);
