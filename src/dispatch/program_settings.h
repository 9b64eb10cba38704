#pragma once

class CDispatchInfo;

/// Gives an item what the settings of the program say about sending: logging, temporary files and debugging,
/// conversion.
void TakeProgramSettings(CDispatchInfo& item);
