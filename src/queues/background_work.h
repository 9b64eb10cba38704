#pragma once

#include <functional>
#include <memory>

/// Slow work that no window may wait for, one piece after the other. What was posted is still done when this object is
/// gone.
class BackgroundWork {
public:
    BackgroundWork();
    /// The work must not hold on to objects of the UI thread.
    void Post(std::function<void()> work);

private:
    struct State;
    const std::shared_ptr<State> m_state;
};
