#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "windows/viewers/job_layers.h"
#include "windows/viewers/sheet_painting.h"

/// A file of a job with its overlays, read anew from copies of its records to be drawn small, or to be changed. It
/// holds the files' pictures: keep it no longer than needed.
class ThumbnailSheet {
public:
    /// How the sheet lies in the picture when it was looked at closer.
    struct Closer {
        double scale = 1;
        IntPoint scroll;
    };
    /// True: looks closer; else the whole sheet is shown afterwards.
    using Change = std::function<bool(CAVGraphicsPipeline&)>;

    ThumbnailSheet(const CJobFileDef& file, const _tagJobSettings& settings) : m_file(file), m_settings(settings) {}

    /// Once, on any thread. The size is in pixels.
    void Draw(IntSize size, const std::optional<Closer>& closer, const Change& change = {});
    /// From any thread: the result is of no use any more.
    void Stop() { m_stopped = true; }
    bool IsStopped() const { return m_stopped; }

    // Afterwards, on the UI thread: the program may end while others work, and fonts with it. The ratio is the pixels
    // of a point
    QImage Paint(double ratio) const;
    /// Where the file itself lies in it, in points.
    QRectF FilePlace(double ratio) const;
    const FilePages& Pages() const { return m_pages; }
    const CAVGraphicsPipeline& Layers() const { return m_pipeline; }

private:
    CJobFileDef m_file;
    const _tagJobSettings m_settings;
    CAVGraphicsPipeline m_pipeline;
    std::atomic<bool> m_stopped = false;
    ShownSheet m_shown;
    std::string m_failure;
    FilePages m_pages;
};
