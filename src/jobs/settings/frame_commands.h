#pragma once

struct FrameParts;

/// "Create Stamp".
void AddJobSettings(FrameParts& parts);
