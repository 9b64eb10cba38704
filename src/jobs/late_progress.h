#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "core/operator.h"

/// The progress of work in steps that mostly ends at once: it is shown only when the work takes longer.
class LateProgress {
public:
    LateProgress(std::string text, size_t steps) : m_text(std::move(text)), m_steps(static_cast<int>(steps)) {}

    /// To be called before each step; false when the operator cancelled.
    bool Next() {
        const bool goesOn = !Cancelled();
        if (m_shown) m_shown->SetPosition(m_position);
        ++m_position;
        return goesOn;
    }
    /// To be asked within a long step.
    bool Cancelled() {
        constexpr std::chrono::milliseconds kQuiet(500);
        if (!m_shown && std::chrono::steady_clock::now() - m_start > kQuiet) m_shown = BeginProgress(m_text, m_steps);
        return m_shown && m_shown->Cancelled();
    }

private:
    const std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    const std::string m_text;
    const int m_steps;
    int m_position = 0;
    std::unique_ptr<Progress> m_shown;
};

/// The failure of work that the operator ended himself: there is nothing to tell him.
inline Error CancelledByOperator() { return Error{""}; }
inline bool IsCancelled(const Error& error) { return error.text.empty(); }
