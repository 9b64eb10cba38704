#pragma once

#include <deque>
#include <vector>

#include "render/view/command_state.h"

/// The last states of a sheet, for undo and redo.
class CImageCommandHistory {
public:
    /// One state for each layer, in the pipeline's order.
    using Snapshot = std::vector<CImageCommandState>;

    /// What was undone before is gone.
    void Push(Snapshot snapshot);
    /// The steps take back only what was done here, not what changed in the job between two PrintedStates.
    void Follow(const Snapshot& before, const Snapshot& after);
    /// Another sheet.
    void Clear();
    bool CanUndo() const { return m_cursor + 1 < m_snapshots.size(); }
    bool CanRedo() const { return m_cursor > 0; }
    /// The states to go back (or forward) to; null without any. They stay the history's.
    const Snapshot* Undo() { return CanUndo() ? &m_snapshots[++m_cursor] : nullptr; }
    const Snapshot* Redo() { return CanRedo() ? &m_snapshots[--m_cursor] : nullptr; }
    /// What the sheet shows; null before the first one.
    const Snapshot* Shown() const { return m_snapshots.empty() ? nullptr : &m_snapshots[m_cursor]; }

private:
    std::deque<Snapshot> m_snapshots;  // the newest first
    size_t m_cursor = 0;
};

/// Going from one to the other would change nothing: scrolling and looking closer don't count.
bool IsSameSheet(CImageCommandHistory::Snapshot a, CImageCommandHistory::Snapshot b);
