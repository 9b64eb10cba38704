#pragma once

#include "platform/messages.h"

class IMainFrame;
struct _tagJobSettings;

/// Where the messages of this job's editor go: it is in front, or the viewers walk through its files. No window when it
/// is neither.
WindowHandle FindJobEditor(IMainFrame& frame, const _tagJobSettings* job);
