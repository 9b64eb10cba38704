#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kits/pictures.h"
#include "platform/gdi/bitmap.h"

/// The rows of a scan that is viewed again and again, as its reader gives them. Of a large one with greys or colours
/// only a copy of half the width and height is made at first: that shows all of it, in a quarter of the memory. What is
/// looked at more closely is read when it is needed. One thread at a time.
class ScanRows {
public:
    /// Reads all of it once, so that damaged files are known from the start.
    static Result<std::unique_ptr<ScanRows>> Read(std::unique_ptr<PictureReader> reader, std::string path, int page);

    /// The whole scan, of which these rows are there.
    Result<BitmapPtr> Whole(int top, int bottom);
    /// Null when the whole one is there.
    const BitmapPtr& Half() const { return m_half; }

private:
    ScanRows(const PictureInfo& info, std::string path, int page)
        : m_info(info), m_path(std::move(path)), m_page(page) {}
    Result<BitmapPtr> Create(int width, int height) const;
    Status ReadInOrder(PictureReader& reader);
    Status MakeHalf();
    /// Calls `read` for the parts, each with a reader that stands at its first row, on all processors.
    Status ForEachPart(const std::vector<int>& parts,
                       const std::function<Status(PictureReader& reader, int top, int bottom)>& read);
    /// Null when all are at work.
    std::unique_ptr<PictureReader> TakeReader();

    const PictureInfo m_info;
    const std::string m_path;
    const int m_page;
    int m_partRows = 0;            // reading can begin at each part
    std::vector<bool> m_missing;   // parts of the whole scan
    BitmapPtr m_whole, m_half;
    std::mutex m_mutex;
    // Open, as many as worked at first: the file may be gone when they are needed again, or another one.
    std::vector<std::unique_ptr<PictureReader>> m_readers;
    bool m_hasAllReaders = false;
};
