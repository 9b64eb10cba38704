#pragma once

#include <functional>
#include <future>

#include "dispatch/dispatch_info.h"

/// The work on an item that begins while those before it are still being sent, on a thread of its own. Nothing of it
/// leaves the item's work folder before its turn.
class EarlyStart {
public:
    using Work = std::function<Status(CDispatchInfo&)>;
    EarlyStart(CDispatchInfo& item, Work work);
    /// Without Finish the item is as it was.
    ~EarlyStart();
    EarlyStart(const EarlyStart&) = delete;
    EarlyStart& operator=(const EarlyStart&) = delete;

    /// It is the item's turn now. Gives what became of the work.
    Status Finish();

private:
    void Restore();

    CDispatchInfo& m_item;
    const Work m_work;
    JobFileList m_files;  // as they were
    std::promise<bool> m_turn;
    std::future<Status> m_result;
};
