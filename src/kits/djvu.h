#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/result.h"

/// An open DjVu document. Each object belongs to one thread at a time.
class DjVuDocument {
public:
    static Result<std::unique_ptr<DjVuDocument>> Open(const std::string& path);
    ~DjVuDocument();
    int PageCount() const;
    /// Writes a page (from 0) with its own resolution: Group 4 when it is black and white, else 24 bits without loss.
    /// It is drawn in bands, so that a large sheet never lies in memory whole. False from goOn stops; the old file then
    /// stays.
    Status WriteTiff(int page, const std::string& path, const std::function<bool()>& goOn = {}) const;

private:
    struct State;
    explicit DjVuDocument(std::unique_ptr<State> state);
    std::unique_ptr<State> m_state;
};
