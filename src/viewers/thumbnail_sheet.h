#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "viewers/job_layers.h"
#include "viewers/sheet_painting.h"

/// A file of a job with its overlays, read anew from copies of its records to be drawn small, or to be changed. It holds the
/// files' pictures: keep it no longer than needed.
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

    /// Once, on any thread. The size is in pixels, of which the screen has so many to a point.
    void Draw(IntSize size, double ratio, const std::optional<Closer>& closer, const Change& change = {});
    /// From any thread: the result is of no use any more.
    void Stop() { m_stopped = true; }
    bool IsStopped() const { return m_stopped; }

    // Afterwards
    const QImage& Picture() const { return m_picture; }
    /// Where the file itself lies in it, in points.
    const QRectF& FilePlace() const { return m_filePlace; }
    const FilePages& Pages() const { return m_pages; }
    const CAVGraphicsPipeline& Layers() const { return m_pipeline; }
    Closer GetView() const;

private:
    CJobFileDef m_file;
    const _tagJobSettings m_settings;
    CAVGraphicsPipeline m_pipeline;
    std::atomic<bool> m_stopped = false;
    QImage m_picture;
    QRectF m_filePlace;
    FilePages m_pages;
};
