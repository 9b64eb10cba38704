#include "readers/core/clip_masks.h"

#include <algorithm>
#include <cstring>

ClipMasks::Row ClipMasks::TargetRow(int y) const {
    return {m_target->Row(y) + m_area.left / 8, static_cast<size_t>(m_area.Width() / 8)};
}

void ClipMasks::SaveClipMasks(const IntRect& area) {
    ApplyClipMasks();
    m_area = area.Intersected({0, 0, m_target->Width(), m_target->Height()});
    if (m_area.IsEmpty()) {
        m_area = {};
        return;
    }
    m_area.left = m_area.left / 8 * 8, m_area.right = (m_area.right + 7) / 8 * 8;
    const size_t rowBytes = static_cast<size_t>(m_area.Width() / 8);
    m_before.resize(rowBytes * static_cast<size_t>(m_area.Height()));
    m_inside.assign(m_before.size(), 0);
    for (int y = m_area.top; y < m_area.bottom; ++y) {
        const Row row = TargetRow(y);
        std::memcpy(m_before.data() + rowBytes * static_cast<size_t>(y - m_area.top), row.bits, row.count);
    }
    for (const IntRect& rect : m_region.Rects()) {
        const IntRect part = rect.Intersected(m_area);
        if (part.IsEmpty()) continue;
        const size_t first = static_cast<size_t>(part.left - m_area.left), end = static_cast<size_t>(part.right - m_area.left);
        for (int y = part.top; y < part.bottom; ++y) {
            uint8_t* const row = m_inside.data() + rowBytes * static_cast<size_t>(y - m_area.top);
            const unsigned head = 0xFFu >> first % 8, tail = 0xFF00u >> end % 8 & 0xFF;
            if (first / 8 == end / 8) {
                row[first / 8] |= static_cast<uint8_t>(head & tail);
                continue;
            }
            row[first / 8] |= static_cast<uint8_t>(head);
            std::fill(row + first / 8 + 1, row + end / 8, uint8_t{0xFF});
            if (tail) row[end / 8] |= static_cast<uint8_t>(tail);
        }
    }
}

void ClipMasks::ApplyClipMasks() {
    const uint8_t *before = m_before.data(), *inside = m_inside.data();
    for (int y = m_area.top; y < m_area.bottom; ++y) {
        const Row row = TargetRow(y);
        for (size_t i = 0; i < row.count; ++i, ++before, ++inside)
            row.bits[i] = static_cast<uint8_t>((row.bits[i] & *inside) | (*before & ~*inside));
    }
    m_area = {};
}

void ClipMasks::Cover(const IntRect& area) {
    const IntRect needed = area.Intersected({0, 0, m_target->Width(), m_target->Height()});
    if (needed.IsEmpty() || needed.Intersected(m_area) == needed) return;
    IntRect both = needed;
    if (!m_area.IsEmpty())
        both = {std::min(needed.left, m_area.left), std::min(needed.top, m_area.top), std::max(needed.right, m_area.right),
                std::max(needed.bottom, m_area.bottom)};
    SaveClipMasks(both);
}
