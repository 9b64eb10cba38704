/*
 * Keeps the last few states of a sheet with a cursor on the shown one, and compares two states for
 * a real difference.
 */
#include "windows/viewers/command_history.h"

#include "windows/viewers/job_layers.h"

namespace {
constexpr size_t kMostSnapshots = 5;
}

void CImageCommandHistory::Push(Snapshot snapshot) {
    // With the cursor at 2, snapshots 0 and 1 were undone; they go, and the new one becomes 0.
    m_snapshots.erase(m_snapshots.begin(), m_snapshots.begin() + static_cast<std::ptrdiff_t>(m_cursor));
    m_cursor = 0;
    m_snapshots.push_front(std::move(snapshot));
    if (m_snapshots.size() > kMostSnapshots) m_snapshots.pop_back();
}

void CImageCommandHistory::Follow(const Snapshot& before, const Snapshot& after) {
    for (Snapshot& snapshot : m_snapshots) TakeChanges(snapshot, before, after);
}

void CImageCommandHistory::Clear() {
    m_snapshots.clear();
    m_cursor = 0;
}

bool IsSameSheet(CImageCommandHistory::Snapshot a, CImageCommandHistory::Snapshot b) {
    for (auto* snapshot : {&a, &b})
        for (CImageCommandState& state : *snapshot) {
            // Both snapshots are copies, so these fields can be blanked before whole states are
            // compared.
            state.scrollPosition = {};
            state.commandCode = 0;
            state.current = false;
        }
    return a == b;
}
