#pragma once

#include "drawing/engine/age_path.h"
#include "drawing/engine/age_raster.h"

/// Receives the spans of a filled polygon: painted into a one-bit bitmap, or drawn by whoever implements this.
class AgeSpanFiller {
public:
    virtual ~AgeSpanFiller() = default;
    /// No span is sent for rows outside; columns may lie outside.
    virtual AgeRect Bounds() const = 0;
    /// Columns x0 to x1 of row y, x1 included.
    virtual void Span(int32_t x0, int32_t x1, int32_t y) = 0;
};

class AgeBitmapSpanFiller final : public AgeSpanFiller {
public:
    explicit AgeBitmapSpanFiller(const AgePainter& painter) : m_painter(painter) {}
    AgeRect Bounds() const override { return m_painter.Bounds(); }
    void Span(int32_t x0, int32_t x1, int32_t y) override {
        // The next rows will be wanted soon, and each lies far from the last one.
        const AgeBitmap& bitmap = m_painter.Bitmap();
        __builtin_prefetch(bitmap.Row(y + 8) + ((x0 - bitmap.left) >> 3), 1);
        m_painter.Span(y, x0, x1 + 1);
    }

private:
    const AgePainter& m_painter;
};

constexpr int32_t kFillEvenOdd = 0, kFillNonzero = 1;

constexpr int kAgeFinerBits = 16;

struct AgeEdge {
    int32_t startRow, endRow;  // the end is exclusive
    AgeFixed x;                // in the start row, then in the present one; with kAgeFinerBits more fraction bits
    AgeFixed slope;            // x per row; of a level edge its larger x
    int32_t direction;         // -1 downward, +1 upward, 0 level
    int32_t first, last;       // columns covered in the present row
};

/// Working memory of fills; kept by the caller so that thousands of small fills don't allocate.
struct AgeFillMemory {
    std::vector<AgePoint> points;
    std::vector<AgeEdge> edges, active, added;
    std::vector<uint32_t> order, rows;
};

/// Fills a flattened path. Every row is sampled at its whole y; besides, every pixel is set that an edge passes between
/// two rows, so that thin parts don't vanish. With a clip rectangle only pixels up to one beyond it are set.
AgeResult FillPolygonPath(AgePathView path, AgeSpanFiller& filler, int32_t fillRule, const AgeRect* clip,
                          AgeFillMemory& memory);
