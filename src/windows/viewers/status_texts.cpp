/*
 * Makes the texts of the status bar from a layer's state and from the colour under a point. Sizes
 * come in as inches and are turned to millimetres only when the setting asks for it.
 */
#include "windows/viewers/status_texts.h"

#include <QColor>
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "core/settings.h"
#include "drawing/units.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "render/view/image_source_plot.h"

namespace {

constexpr int kMostDifference = 8;  // of a colour part, 0 to 255

int Millimetres(double inches) { return RoundToInt(inches * 25.4); }

// Each part is compared by itself: red 193 still matches a pen with 200, 191 doesn't.
bool IsNear(const QColor& colour, uint32_t pen) {
    return std::abs(colour.red() - RedOf(pen)) <= kMostDifference &&
           std::abs(colour.green() - GreenOf(pen)) <= kMostDifference &&
           std::abs(colour.blue() - BlueOf(pen)) <= kMostDifference;
}

}  // namespace

std::string SizeInDisplayUnit(double width, double height, int decimals, const char* between) {
    const std::string inches = Format("%.*f%s%.*f", decimals, width, between, decimals, height);
    if (CSettingsManager().GetUnits() != 1) return inches + " in";
    // From the numbers as they are shown in inches.
    const double unit = std::pow(10, decimals);
    const auto shown = [unit](double value) { return Millimetres(std::round(value * unit) / unit); };
    return Format("%d x %d mm", shown(width), shown(height));
}

std::vector<std::string> StatusTexts(const CImageDrawState& layer) {
    const CImageCommandState& state = layer.state;
    const SheetSize drawing = layer.transform->GetImageInches();
    // The image zoom is a factor and needs the 100; the shown zoom is in percent already.
    return {SizeInDisplayUnit(state.paperWidth, state.paperHeight), SizeInDisplayUnit(drawing.width, drawing.height),
            Format("%.0f %%", state.imageZoom * 100.0), Format("%.0f %%", layer.transform->GetShownZoom()),
            SizeInDisplayUnit(state.offsetX, state.offsetY, 3, " x ")};
}

// White counts as empty paper and gives no text. A raster source gives the colour itself; for a
// plot the pen is looked up by its colour, and other sources give nothing.
std::string PenInformation(CImageSource& source, const QColor& colour) {
    if (colour == QColor(Qt::white)) return {};
    if (source.GetSourceClass() == CImageSource::kRaster)
        return Format("RGB(%d, %d, %d)", colour.red(), colour.green(), colour.blue());
    auto* const drawing = dynamic_cast<CImageSourcePlot*>(&source);
    if (!drawing) return {};
    // The pens are those of the page if the set takes its colours from the drawing.
    const _tagStructPenSet& pens =
        drawing->m_penSet.FromDrawing(kColourFromDrawing) ? drawing->QueryPage() : drawing->m_penSet;
    // The first enabled pen that is near wins, so of two pens with like colours only the first is
    // ever named.
    const auto pen = std::ranges::find_if(
        pens.pens, [&](const PenEntry& entry) { return entry.enabled && IsNear(colour, entry.colour); });
    if (pen == std::end(pens.pens)) return "-";
    return Format("Pen %d, Width: %.2f mm.", pen->penNumber,
                  pen->width * GetUnitFactor(pen->widthUnit, kUnitMillimetre));
}
