#include "queues/background_work.h"

#include <deque>
#include <mutex>
#include <thread>
#include <utility>

struct BackgroundWork::State {
    std::mutex mutex;
    std::deque<std::function<void()>> waiting;
    bool running = false;

    std::function<void()> Next() {
        const std::lock_guard lock(mutex);
        running = !waiting.empty();
        if (!running) return nullptr;
        std::function<void()> work = std::move(waiting.front());
        waiting.pop_front();
        return work;
    }
};

BackgroundWork::BackgroundWork() : m_state(std::make_shared<State>()) {}

void BackgroundWork::Post(std::function<void()> work) {
    const std::lock_guard lock(m_state->mutex);
    m_state->waiting.push_back(std::move(work));
    if (std::exchange(m_state->running, true)) return;
    // It may wait for a server that never answers: nobody can join it.
    std::thread([state = m_state] {
        while (const auto next = state->Next()) next();
    }).detach();
}
