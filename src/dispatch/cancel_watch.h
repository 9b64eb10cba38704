#pragma once

#include <memory>
#include <thread>

#include "dispatch/dispatch_info.h"
#include "platform/threads.h"

/// Sets its event, which ends a program that works for the item, when the item is cancelled.
class CancelWatch {
public:
    explicit CancelWatch(const CDispatchInfo& item)
        : m_thread([this, &item](std::stop_token stop) {
              while (SleepFor(std::chrono::milliseconds(200), stop))
                  if (item.Cancelled()) return event->Set();
          }) {}
    const std::shared_ptr<WaitEvent> event = std::make_shared<WaitEvent>(true);

private:
    std::jthread m_thread;
};
