#pragma once

#include <optional>

#include "platform/gdi/device_context.h"
#include "platform/gdi/ink.h"
#include "platform/gdi/scan.h"

/// What may be drawn on: the clip region inside the bitmap.
class ClipArea {
public:
    ClipArea() = default;
    explicit ClipArea(std::vector<IntRect> rects);
    const IntRect& Box() const { return m_box; }
    const std::vector<IntRect>& Rects() const { return m_rects; }

    /// Calls put(y, x0, x1) for the drawable parts of the run.
    template <class Put>
    void Run(int y, int x0, int x1, Put&& put) const {
        if (y < m_box.top || y >= m_box.bottom) return;
        x0 = std::max(x0, m_box.left);
        x1 = std::min(x1, m_box.right);
        if (x0 >= x1) return;
        if (m_rects.size() == 1) {
            put(y, x0, x1);
            return;
        }
        auto rect = std::lower_bound(m_rects.begin(), m_rects.end(), y,
                                     [](const IntRect& r, int row) { return r.bottom <= row; });
        for (; rect != m_rects.end() && rect->top <= y; ++rect) {
            const int left = std::max(x0, rect->left), right = std::min(x1, rect->right);
            if (left < right) put(y, left, right);
        }
    }

private:
    std::vector<IntRect> m_rects;
    IntRect m_box;
};

struct DeviceContext::Content {
    struct State {
        Mapping mapping;
        DevicePen pen;
        DeviceBrush brush = DeviceBrush::Solid(kWhite);
        LogFont font{.faceName = "Arial"};
        std::shared_ptr<const TextFont> textFont;  // made when first needed
        int rop2 = kRop2CopyPen;
        FillRule polyFill = FillRule::Alternate;
        double miterLimit = 10;
        StretchMode stretch = StretchMode::ColorOnColor;
        IntPoint brushOrg;
        ArcDirection arcDirection = ArcDirection::CounterClockwise;
        ColorRef textColor = kBlack, bkColor = kWhite;
        bool transparent = false;
        TextAlign align = TextAlign::TopLeft;
        int characterExtra = 0;
        RealPoint position;
        std::optional<DeviceRegion> clip;
    };
    State state;
    std::vector<State> saved;
    BitmapPtr bitmap;
    DeviceCaps caps;

    bool recording = false;
    bool figureOpen = false;           // the next line of the path goes on from its last point
    std::vector<PathPoint> path;       // device pixels

    // Made from the state when needed
    std::optional<ClipArea> clipArea;
    std::optional<Ink> penInk, brushInk;
    DeviceBrush penInkBrush;  // what penInk was made from
    ScanConverter scanner, turnedScanner;  // kept for their memory

    void Changed() {
        clipArea.reset();
        penInk.reset();
        brushInk.reset();
    }
    IntRect Bounds() const { return bitmap ? IntRect{0, 0, bitmap->Width(), bitmap->Height()} : IntRect{}; }
    const ClipArea& Clip();
    const TextFont& Font();
    const Ink& PenInk();
    const Ink& BrushInk();
    Ink MakeInk(const DeviceBrush& brush, int rop2) const;

    PathPoint ToDevice(double x, double y, uint8_t type) const {
        const RealPoint p = state.mapping.ToDevice({x, y});
        return {p.x, p.y, type};
    }
    /// Adds to the path being recorded, or draws at once.
    void Lines(std::span<const PathPoint> device);
    void Shape(std::span<const PathPoint> device);
    void Record(std::span<const PathPoint> device);

    void PaintRun(const Ink& ink, int y, int x0, int x1);
    void PaintRect(const Ink& ink, const IntRect& device);
    void Stroke(std::span<const PathPoint> device);
    void Fill(std::span<const PathPoint> device, const Ink& ink, FillRule rule);
    /// For texts: strokes between the pixel centres stay visible.
    void FillText(std::span<const PathPoint> device, ColorRef color);
    void FillSmooth(std::span<const PathPoint> device, ColorRef color);
    DeviceRegion RegionOf(std::span<const PathPoint> device, FillRule rule);
};

/// What a blit does, all in device pixels.
struct BlitOrder {
    IntRect to;        ///< not empty
    IntRect from;      ///< not empty
    bool mirrorX = false, mirrorY = false;
    uint8_t rop3 = 0xCC;
    bool average = false;
    std::optional<ColorRef> key = {};
    const Ink* pattern = nullptr;
};
void Blit(DeviceBitmap& target, const ClipArea& clip, const DeviceBitmap& source, const BlitOrder& order);
