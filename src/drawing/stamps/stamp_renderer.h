#pragma once

#include <array>

#include "drawing/stamps/stamp_state.h"
#include "kits/barcodes.h"
#include "platform/gdi/device_context.h"

/// A stamp as shapes, for rasters, previews and vector files alike. Its unit is 1/96 inch, y grows downwards, the upper
/// left corner is (0, 0). The tokens of the lines have to be replaced before.
class CStampRenderer {
public:
    static constexpr double kUnitsPerInch = 96;

    struct Size {
        double width = 0, height = 0;
    };
    using Bar = std::array<RealPoint, 4>;

    /// Fails for a stamp that can't be drawn: a font without a size, too much text.
    static Result<CStampRenderer> Create(const CStampState& state);

    /// All that is drawn; 0 x 0 for a stamp without text.
    Size Canvas() const { return m_canvas; }
    /// The lines before they are turned.
    Size Block() const { return m_block; }
    /// The outlines of the letters, to be filled by the winding rule.
    const std::vector<PathPoint>& Text() const { return m_text; }
    /// What fills them: a shade of black on white; plain grey has colour where the target can show it.
    DeviceBrush Fill(bool blackAndWhite) const;
    /// The black bars of all barcodes. They are whole pixels wide where the target, with so many to the unit,
    /// is fine enough.
    std::vector<Bar> Bars(double pixelsPerUnit) const;
    /// Barcodes that could not be made; they are left out. Empty when all is well.
    const std::string& Problem() const { return m_problem; }

    /// Onto the context with the upper left corner at that device pixel. The ground is left as it is.
    void Draw(DeviceContext& target, RealPoint corner, double pixelsPerUnit) const;

private:
    struct Barcode {
        RealPoint at;          // upper left corner
        double angle, height;  // radians
        int module;            // width of the narrowest bar
        BarcodeModules modules;
    };
    class Layout;

    Size m_canvas, m_block;
    std::vector<PathPoint> m_text;
    std::vector<Barcode> m_barcodes;
    std::string m_problem;
    int m_pattern = 0;
};
