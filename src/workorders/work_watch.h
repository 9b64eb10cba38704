#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "platform/threads.h"

/// What slow work tells of itself, and the wish to stop it. Any thread.
class WorkWatch {
public:
    void Show(const std::string& text, int position) {
        const std::lock_guard lock(m_mutex);
        m_text = text;
        m_position = position;
    }
    std::pair<std::string, int> Shown() const {
        const std::lock_guard lock(m_mutex);
        return {m_text, m_position};
    }
    bool Cancelled() const { return cancel->Test(); }

    const std::shared_ptr<WaitEvent> cancel = std::make_shared<WaitEvent>(true);

private:
    mutable std::mutex m_mutex;
    std::string m_text;
    int m_position = 0;
};
