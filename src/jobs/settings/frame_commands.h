#pragma once

struct FrameParts;

/// "Create Stamp" and the properties pane.
void AddJobSettings(FrameParts& parts);
