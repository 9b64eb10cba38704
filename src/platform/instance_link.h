#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/result.h"

/// Makes this process the first instance of a program, for the life of the object: a name belongs to one process per
/// user and display. Later instances hand their data over to it with HandOver. Made on the UI thread, and lives there.
class InstanceLink {
public:
    /// Gets a number with its bytes on the UI thread, also inside nested event loops; the answer goes back to the
    /// sender, who waits for it. It may delete the link.
    using Handler = std::function<int64_t(uint32_t number, std::string_view bytes)>;

    /// Fails when another process (or another link here) has the name. What a crashed instance left is taken over.
    static Result<std::unique_ptr<InstanceLink>> Own(const std::string& name, Handler handler);
    ~InstanceLink();
    InstanceLink(const InstanceLink&) = delete;
    InstanceLink& operator=(const InstanceLink&) = delete;

    static constexpr uint32_t kMaxBytes = 16u << 20;

private:
    InstanceLink() = default;
    struct State;
    std::shared_ptr<State> m_state;
};

/// True while an instance that owns the name runs.
bool InstanceRunning(const std::string& name);
/// Gives a number and bytes to the instance that owns the name and waits for its answer. Fails when there is none, when
/// it ends before it answered, or when the time is up.
Result<int64_t> HandOver(const std::string& name, uint32_t number, std::string_view bytes,
                         std::chrono::milliseconds time = std::chrono::seconds(60));
