#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/gdi/bitmap.h"
#include "platform/gdi/font.h"
#include "platform/gdi/geometry.h"
#include "platform/gdi/mapping.h"
#include "platform/gdi/pens.h"
#include "platform/gdi/region.h"

/// Raster operations of blits: bit (pattern << 2 | source << 1 | target) of the third byte is the result.
constexpr uint32_t kSrcCopy = 0xCC0020, kSrcPaint = 0xEE0086, kSrcAnd = 0x8800C6, kSrcInvert = 0x660046,
                   kNotSrcCopy = 0x330008, kPatCopy = 0xF00021, kPatInvert = 0x5A0049, kDstInvert = 0x550009,
                   kBlackness = 0x000042, kWhiteness = 0xFF0062;
/// Raster operations of pens and brushes, 1 to 16.
constexpr int kRop2XorPen = 7, kRop2MaskPen = 9, kRop2NotXorPen = 10, kRop2CopyPen = 13, kRop2MergePen = 15;

enum class StretchMode {
    ColorOnColor = 3,  ///< picks one pixel
    Halftone = 4,      ///< averages; 1-bit targets get a dot pattern
};
enum class ArcDirection { CounterClockwise = 1, Clockwise = 2 };
enum class TextAlign { TopLeft = 0, BaselineLeft = 24 };

/// The resolution and size that a context reports; 96 dpi until set.
struct DeviceCaps {
    int horzRes = 0, vertRes = 0;                ///< drawable pixels
    int physicalWidth = 0, physicalHeight = 0;   ///< pixels of the whole sheet
    int physicalOffsetX = 0, physicalOffsetY = 0;
    int logPixelsX = 96, logPixelsY = 96;
};

/// Draws into the bitmap selected into it; without one (or outside it) nothing happens, and measuring still works.
/// A context belongs to one thread at a time, different contexts draw at the same time. Nothing is buffered: after each
/// call the bitmap's bits are up to date, and they may be changed between calls. Lines and areas aren't antialiased,
/// texts only on bitmaps of 16 bits and more. Pixel centres lie on whole device coordinates; areas don't contain their
/// right and bottom edge.
class DeviceContext {
public:
    DeviceContext();
    virtual ~DeviceContext();
    DeviceContext(DeviceContext&& other) noexcept;
    DeviceContext& operator=(DeviceContext&& other) noexcept;

    /// Takes over bitmap, objects, mapping and saved states; what this context held is dropped. The other one becomes a
    /// new one.
    void Attach(DeviceContext&& other);

    /// Returns the bitmap selected until then; null = none. The clip region goes.
    BitmapPtr SelectBitmap(BitmapPtr bitmap);
    const BitmapPtr& GetCurrentBitmap() const;

    /// Remembers everything but the bitmap; returns the number of the state, from 1.
    int SaveDC();
    /// Back to that state, dropping it and all later ones; -1 is the latest. False, without effect, for an unknown
    /// number.
    bool RestoreDC(int state);

    // Mapping (see Mapping for the rules)
    const Mapping& GetMapping() const;
    void SetMapping(const Mapping& mapping);
    MapMode SetMapMode(MapMode mode);
    IntSize SetWindowExt(int cx, int cy);
    IntSize SetViewportExt(int cx, int cy);
    IntPoint SetWindowOrg(int x, int y);
    IntPoint SetViewportOrg(int x, int y);
    template <class T>
    T LPtoDP(const T& value) const { return GetMapping().LPtoDP(value); }
    template <class T>
    T DPtoLP(const T& value) const { return GetMapping().DPtoLP(value); }

    // Objects and switches; each returns what was in force before
    DevicePen SelectPen(DevicePen pen);
    DeviceBrush SelectBrush(DeviceBrush brush);
    /// Starts as a black pen, a white brush, Arial.
    LogFont SelectFont(const LogFont& font);
    int SetROP2(int operation);
    FillRule SetPolyFillMode(FillRule rule);
    double SetMiterLimit(double limit);
    StretchMode SetStretchBltMode(StretchMode mode);
    /// The device pixel at which patterns and dither cells start.
    IntPoint SetBrushOrg(int x, int y);
    IntPoint GetBrushOrg() const;
    ArcDirection SetArcDirection(ArcDirection direction);
    ColorRef SetTextColor(ColorRef color);
    /// Starts opaque.
    bool SetBkTransparent(bool transparent);
    TextAlign SetTextAlign(TextAlign align);
    /// Logical units added after each character.
    int SetTextCharacterExtra(int extra);
    const DeviceCaps& GetDeviceCaps() const;
    void SetDeviceCaps(const DeviceCaps& caps);

    // Clipping, in device pixels where not said otherwise
    void SelectClipRgn(const DeviceRegion* region);  ///< null: no clipping
    const DeviceRegion* GetClipRgn() const;          ///< null likewise
    void CombineClipRgn(const DeviceRegion& region, CombineMode mode);
    void IntersectClipRect(const IntRect& logical);
    void ExcludeClipRect(const IntRect& logical);
    /// The drawable part in logical units.
    IntRect GetClipBox() const;
    bool PtVisible(int x, int y) const;

    // Lines, in logical units. The last pixel of an open thin line isn't drawn.
    IntPoint MoveTo(int x, int y);
    bool LineTo(int x, int y);
    IntPoint GetCurrentPosition() const;
    /// Types as in PathPoint.
    bool PolyDraw(std::span<const PathPoint> points);
    bool Polyline(std::span<const IntPoint> points);
    /// A line to the start, then the arc of the ellipse in the box between the rays to start and end.
    bool ArcTo(const IntRect& box, RealPoint start, RealPoint end);

    // Areas: filled with the brush, edged with the pen
    bool Rectangle(const IntRect& rect);
    bool Ellipse(const IntRect& box);
    bool Polygon(std::span<const IntPoint> points);
    /// Inside the rectangle, without an edge; these three ignore the raster operation of the pen.
    bool FillRect(const IntRect& rect, const DeviceBrush& brush);
    bool FillSolidRect(const IntRect& rect, ColorRef color);
    bool FrameRect(const IntRect& rect, const DeviceBrush& brush);
    /// Fills device pixels.
    bool FillRgn(const DeviceRegion& region, const DeviceBrush& brush);

    // Paths: between BeginPath and EndPath the operations for lines, areas and texts add to the path, nothing is drawn
    void BeginPath();
    bool EndPath();
    void CloseFigure();
    /// The finished path in logical units; it stays.
    std::vector<PathPoint> GetPath() const;
    // These use the path up.
    bool StrokePath();
    bool FillPath();
    bool SelectClipPath(CombineMode mode);
    DeviceRegion PathToRegion();

    // Pixels
    bool SetPixel(int x, int y, ColorRef color);
    /// 0xFFFFFFFF outside the bitmap or the clip region.
    ColorRef GetPixel(int x, int y) const;

    // Blits. Positions are logical; a negative width or height mirrors. Colours are converted between depths. Source
    // and target may be the same bitmap.
    bool PatBlt(int x, int y, int width, int height, uint32_t operation);
    bool BitBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX, int sourceY,
                uint32_t operation);
    bool StretchBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX, int sourceY,
                    int sourceWidth, int sourceHeight, uint32_t operation);
    /// Copies all but the pixels of the key colour.
    bool TransparentBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX, int sourceY,
                        int sourceWidth, int sourceHeight, ColorRef key);

    // Texts. 8-bit texts go by the font's character set.
    bool TextOut(int x, int y, std::u16string_view text);
    bool TextOut(int x, int y, std::string_view bytes);
    IntSize GetTextExtent(std::u16string_view text) const;
    IntSize GetTextExtent(std::string_view bytes) const;

private:
    struct Content;
    std::unique_ptr<Content> m;
};

/// A context that holds a new bitmap, filled white.
Result<DeviceContext> CreateBitmapContext(const DeviceBitmap::Layout& layout);
