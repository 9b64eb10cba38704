#pragma once

struct FrameParts;

/// The main window's commands for work orders.
void AddWorkOrderWindows(FrameParts& parts);
