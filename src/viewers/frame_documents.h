#pragma once

struct FrameParts;

/// The alignment viewer.
void AddViewers(FrameParts& parts);
