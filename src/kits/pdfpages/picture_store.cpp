#include "kits/pdfpages/picture_store.h"

#include <Stream.h>
#include <XRef.h>

#include <algorithm>

namespace {

constexpr size_t kBlockBytes = 1 << 20;

}  // namespace

PictureRows::PictureRows(PictureStore& store, XRef& table, Ref picture, size_t rowBytes, int height)
    : m_store(store),
      m_table(table),
      m_picture(picture),
      m_rowBytes(rowBytes),
      m_height(height),
      m_blockRows(static_cast<int>(std::clamp<size_t>(kBlockBytes / rowBytes, 1, static_cast<size_t>(height)))),
      m_fits(rowBytes * static_cast<size_t>(height) <= store.m_most) {}

const uint8_t* PictureRows::Row(int y) {
    if (const int number = y / m_blockRows; number != m_number) {
        if (!m_fits && !m_alone) m_alone = std::unique_lock(m_store.m_mutex);
        std::unique_lock lock(m_store.m_mutex, std::defer_lock);
        if (m_fits) lock.lock();
        m_block = Find(number);
        m_number = number;
    }
    return m_block->data() + static_cast<size_t>(y % m_blockRows) * m_rowBytes;
}

PictureStore::Block PictureRows::Find(int number) {
    const PictureStore::Key key{m_picture.num, m_picture.gen};
    PictureStore::Picture& picture = m_store.m_pictures[key];
    if (const auto found = picture.blocks.find(number); found != picture.blocks.end()) return found->second;
    if (!picture.stream.isStream() || picture.next > number) {
        picture.stream = m_table.fetch(m_picture);
        picture.next = 0;
        if (picture.stream.isStream()) picture.stream.getStream()->reset();
    }
    PictureStore::Block block;
    while (picture.next <= number) {
        const int rows = std::min(m_blockRows, m_height - picture.next * m_blockRows);
        auto bytes = std::make_shared<std::vector<uint8_t>>(static_cast<size_t>(rows) * m_rowBytes, uint8_t{0xFF});
        for (size_t have = 0; picture.stream.isStream() && have < bytes->size();) {
            const int count =
                picture.stream.getStream()->doGetChars(static_cast<int>(bytes->size() - have), bytes->data() + have);
            if (count <= 0) break;
            have += static_cast<size_t>(count);
        }
        block = std::move(bytes);
        const int read = picture.next++;
        if (!picture.blocks.emplace(read, block).second) continue;  // it was still there
        m_store.m_kept.emplace_back(key, read);
        for (m_store.m_bytes += block->size(); m_store.m_bytes > m_store.m_most && m_store.m_kept.size() > 1;
             m_store.m_kept.pop_front()) {
            const auto& [owner, oldest] = m_store.m_kept.front();
            const auto gone = m_store.m_pictures[owner].blocks.extract(oldest);
            m_store.m_bytes -= gone.mapped()->size();
        }
    }
    if (picture.next * static_cast<int64_t>(m_blockRows) >= m_height)
        picture.stream = Object(objNull);  // frees its memory
    return block;
}
