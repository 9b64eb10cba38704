#pragma once

struct FrameParts;

/// The print monitor and the plain list of a queue's jobs, as documents of the main window.
void AddQueuesMonitor(FrameParts& parts);
