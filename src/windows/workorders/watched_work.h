#pragma once

#include <functional>

#include "platform/result.h"
#include "workorders/work_watch.h"

/// Does slow work on another thread. When it takes longer, a window shows what the work tells, and its Cancel button
/// sets the wish to stop; nothing else can be done meanwhile. UI thread. Fails as the work does.
Status RunWatched(const std::string& text, int steps, WorkWatch& watch, std::function<Status()> work);
