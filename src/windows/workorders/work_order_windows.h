#pragma once

struct FrameParts;

/// The main window's pane and commands for work orders.
void AddWorkOrderWindows(FrameParts& parts);
