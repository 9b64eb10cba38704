#pragma once

#include <atomic>
#include <memory>

#include "platform/messages.h"

/// What the dispatcher tells the status window of a job, each with a std::string as payload.
enum DispatchMessage {
    WM_DISPATCH_STATUS = 3369,   // one more step is done; the text is the step now begun
    WM_DISPATCH_FINISHED = 3470  // wParam: 1 success, 0 failure; the text is shown unless it is empty
};

/// The status window of one dispatch. The dispatch item holds it to its end: when the last copy goes without a
/// WM_DISPATCH_FINISHED, the window closes by itself.
struct DispatchStatus {
    WindowHandle window;
    std::shared_ptr<std::atomic<bool>> cancelled;  // set by the operator
};
