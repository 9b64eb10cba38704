#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "drawing/pen_set.h"
#include "drawing/plot.h"
#include "drawing/targets/mdc.h"
#include "drawing/units.h"
#include "platform/gdi/geometry.h"

// The common face of all drawing-file readers. Order of use: make a reader, set `progress` when wanted, LoadFile once,
// then query and render as often as needed. A reader belongs to one thread at a time; different readers work side by
// side.

struct loadParamBlk_t {
    /// The drawing fits the paper that is stored in it (DWF only).
    static constexpr int kUsePaperSettings = 4;

    int page = 0;     // in: the sheet to load, from 0; only readers that load single sheets look at it
    int pages = 0;    // out: how many there are
    int options = 0;  // in
};

struct _tagQueryFileParams {
    int kind = 0;  // as CPlot::status
    int pages = 0;
};

struct _tagQueryPageParams {
    int page = 0;               // from 0; readers of single sheets answer with 0
    PlotBox paper;              // plot units
    PlotBox extents;            // of what is drawn
    _tagStructPenSet pens{};    // the pens that the page uses, with their last colour and width
};

struct _tagRenderParams {
    int page = 0;                     // from 0
    PlotBox window;                   // the part of the drawing to show, plot units
    PlotBox pageRect;                 // where it goes; only width and height count, in device pixels
    /// The pixel of that area which falls on the target's first one. Strips of a sheet give the same window and page
    /// rectangle and differ only here, so that they meet exactly.
    IntPoint origin;
    int resolution = kInternalResolution;  // dots per inch of the target
    int bitsPerPixel = 1;             // of the target
    const _tagStructPenSet* penSet = nullptr;  // null: a fresh one
    bool directColour = false;        // colours as they are, not as halftone patterns
    bool hairlines = false;           // all lines as thin as possible
    bool greyConversion = false;      // with directColour, on targets up to 8 bits: colours become greys
    bool outlineFills = false;        // filled areas show their edges only
    int overhang = 0;                 // so many device pixels may be drawn around pageRect
    std::function<bool()> cancelled = {};  // PDF pages only: asked several times a second
};

/// Plot units between the extents of a drawing and the edges of its picture, on each side.
inline constexpr int kAroundDrawing = 10;

class CVectorFile {
public:
    CVectorFile() = default;
    virtual ~CVectorFile() = default;
    CVectorFile(const CVectorFile&) = delete;
    CVectorFile& operator=(const CVectorFile&) = delete;

    /// False when the file could not be read; Failure() then says why. What was read until then stays.
    virtual bool LoadFile(const std::string& path, loadParamBlk_t& params) = 0;
    /// The target has its bitmap and is prepared (MDC::PrepareTarget); it is left as it was, but for the mapping.
    /// Nothing is drawn for a missing page and an empty window.
    virtual void Render(const _tagRenderParams& params, MDC& target);
    virtual int QueryFile(_tagQueryFileParams& out);
    /// Always 0. A missing page leaves the record as it is, but for the page number.
    virtual int QueryPage(_tagQueryPageParams& io);
    /// The size of the extents, at least 1, with what is around them.
    virtual void GetLogicalSize(IntSize& out, int page);
    /// The extents and what is around them.
    virtual void GetLogicalExtents(IntRect& out, int page);

    /// How far the lines of the drawing can reach out of its extents; device pixels.
    int Overhang(const _tagRenderParams& params) const;

    /// Draws in greys, strip by strip, and dithers them into the one-bit bitmap of the target: photos and shades keep
    /// their tones across the whole sheet. False when the target is no one-bit bitmap or memory doesn't suffice.
    /// `stripRows` 0 lets the operation choose; the picture is the same for every height.
    bool RenderGdiToMono(const _tagRenderParams& params, MDC& target, int stripRows = 0);
    /// The same at half the resolution, every grey pixel as 2 x 2 dots: mode 3 in five steps, any other in four.
    bool RenderGdiToGray(const _tagRenderParams& params, MDC& target, int mode, int stripRows = 0);

    /// What the writers of vector formats go through; empty for readers without a display list.
    CPlot& Plot() { return m_plot; }
    const CPlot& Plot() const { return m_plot; }
    const std::string& Failure() const { return m_failure; }
    /// What of the file could not be read though the rest is there: it may be shown, but who prints it has to be told.
    const std::string& Missing() const { return m_missing; }

    /// Called while loading: percent done (1 to 100), bytes consumed, and a flag that the callee sets to stop.
    std::function<void(int percent, int64_t bytes, bool& cancel)> progress;

protected:
    /// The operations above for any page of the display list. Readers that keep all pages override Render and QueryPage
    /// with these; GetLogicalSize and GetLogicalExtents then follow by themselves.
    void RenderPage(int page, const _tagRenderParams& params, MDC& target);
    void QueryPlotPage(int page, _tagQueryPageParams& io) const;

    CPlot m_plot;
    std::string m_failure, m_missing;

private:
    bool RenderStrips(const _tagRenderParams& params, MDC& target, int mode, int stripRows);
};
