#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "drawing/line_types.h"
#include "drawing/pen_set.h"
#include "drawing/plot.h"
#include "readers/hpgl/cursor.h"
#include "readers/hpgl/geometry.h"
#include "readers/hpgl/label_state.h"
#include "readers/hpgl/path_buffers.h"
#include "readers/hpgl/pjl.h"
#include "readers/hpgl/rtl_state.h"

struct HpglPen {
    static constexpr float kDefaultWidth = 0.354f, kMinimumWidth = 0.0635f, kMaximumWidth = 819.1f;
    float width = kDefaultWidth;  // millimetres
    uint32_t colour = 0;          // 0x00BBGGRR
    bool isGiven = false;         // by the drawing or its printer's language, not by default
    uint32_t Ink() const { return isGiven ? colour : DefaultInk(colour); }
};

struct HpglLinePattern {
    int32_t present = 0;          // 0 = solid
    int32_t number = 0;
    float patternLength = 0;
    int32_t unit = 0;             // 0 plot units, 1 millimetres
};

enum class HpglScaling { Anisotropic = 0, Isotropic = 1, PointFactor = 2 };

/// A fill pattern of the drawing's own.
struct HpglRasterFill {
    int width = 0, height = 0;
    std::vector<uint8_t> pens;  // of its dots, row by row from the top; 0 is the paper. None: solid.
};

/// Plot units.
struct HpglSheet {
    int length = 48768, width = 36576;
};

/// What one load of a file shares between its languages: instructions read and write it, nothing outlives the load but
/// the display list. Defaults are those at the start of a file.
struct HpglContext {
    explicit HpglContext(CPlot& displayList);
    HpglContext(const HpglContext&) = delete;
    HpglContext& operator=(const HpglContext&) = delete;

    CPlot& plot;
    /// Where later nodes go; there is always one.
    _tagPlotPage& Page() { return *plot.LastPage(); }
    /// Starts a page; what was drawn before must have been flushed. Does nothing at the most pages a file can have.
    void AddPage();

    /// Throws std::bad_alloc when the display list would grow far beyond what a file of this size can mean.
    void CheckMemory(size_t more) const;
    size_t fileSize = 0;
    size_t imageBytes = 0;        // of all images so far

    /// Tells how far the file has been read; false when the load should end.
    bool Report(size_t position);
    std::function<void(int percent, int64_t bytes, bool& cancel)> progress;
    bool cancelled = false;
    std::string unread;  // what was left out last, and why

    HpglCursor input;             // while a section of HP-GL/2 runs
    PjlJobInfo job;
    int known = 0, unknown = 0;  // instructions
    int error = 0;  // of the last instruction: 0, 1 terminator, 3 range, 4 missing parameter, 5 number of PE

    // The pen, in user units.
    HpglPoint pen;
    bool penDown = false;
    bool relative = false;        // after PR
    int selectedPen = 0;
    bool penChosen = false;       // by an SP
    int penCount = 256;
    bool penWidthRelative = false;
    std::array<HpglPen, 256> pens;
    /// The selected pen's number where it has an entry, else 1.
    int PenInUse() const { return selectedPen >= 0 && selectedPen < 256 ? selectedPen : 1; }
    /// Bit 0: PC changed pen 0, bit 1: pen 1, bit 7: any.
    int paletteChanges = 0;
    std::array<double, 6> colourRange{0, 255, 0, 255, 0, 255};  // black and white of red, green, blue

    // Lines and fills.
    HpglLinePattern lineType, savedLineType;
    std::array<LineTypeDefinition, 8> fixedLineTypes, adaptiveLineTypes;
    int lineCap = 0x200, lineJoin = 0x2000;
    float miterLimit = 5;
    HpglPoint anchorCorner;       // user units
    int fillMethod = 0;           // 0 even-odd, 1 winding
    int fillType = 1;
    double fillOption1 = 0, fillOption2 = 0;  // spacing in plot units, shading level or pattern; angle
    std::array<HpglRasterFill, 8> rasterFills;
    int screenType = 0, screenOption1 = 0, screenOption2 = 0;
    bool chordIsDeviation = false;
    // Shared with RTL and PCL, which change them too.
    bool mergeMode = false;
    int mergeOpcode = 252;
    int transparency = 0;
    double textShading = 100;     // percent, of PCL text

    // Paths that are being collected.
    bool polygonMode = false;
    bool figurePending = false;   // the next point opens a figure of the polygon
    HpglPoint figureStart, penBeforePolygon;
    bool penDownOutside = false;  // the pen's state outside polygon mode
    HpglPath path, polygon;
    HpglNodeBuffer nodeBuffer;

    // From user units to the page.
    HpglPoint p1{0, 0}, p2{48768, 36576};
    bool ownP1P2 = false;         // the drawing has set them, and they stay when the page changes
    HpglSheet sheet, page;        // what PS without values goes back to, and the page in force
    int rotation = 0;
    bool scalingOn = false;
    HpglScaling scaling = HpglScaling::Anisotropic;
    double xMin = 0, xMax = 0, yMin = 0, yMax = 0;  // for a point factor the second and fourth are the factors
    double left = 0, bottom = 0;  // 0 to 1
    HpglMatrix matrix;            // user units to plot units
    PlotBox inputWindow;          // plot units; all 0 = none

    /// The distance between P1 and P2, plot units.
    double GetDiagonal() const { return (p2 - p1).Length(); }

    HpglLabelState labels;
    RtlRasterState rtl;

private:
    int m_reported = 0;           // percent
};

/// Line types as they are before UL.
void SetDefaultLineTypes(HpglContext& context);
