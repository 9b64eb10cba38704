#include "dispatch/early_start.h"

EarlyStart::EarlyStart(CDispatchInfo& item, Work work)
    : m_item(item), m_work(std::move(work)), m_files(CopyFiles(item.files)) {
    item.turn = m_turn.get_future().share();
    m_result = std::async([this] {
        const ItemWork here(m_item);
        return m_work(m_item);
    });
}

EarlyStart::~EarlyStart() {
    if (!m_result.valid()) return;
    m_turn.set_value(false);
    m_result.wait();
    Restore();
}

void EarlyStart::Restore() {
    m_item.turn = {};
    m_item.files = std::move(m_files);
}

Status EarlyStart::Finish() {
    m_turn.set_value(true);
    Status done = m_result.get();
    if (done || m_item.HasBegun() || m_item.Cancelled()) return done;
    Restore();  // others may have had the memory, or a share was away
    return m_work(m_item);
}
