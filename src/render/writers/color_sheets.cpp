#include "render/writers/color_sheets.h"

#include <algorithm>
#include <iterator>

#include "render/writers/color_writers.h"

std::unique_ptr<ColorSheetWriter> CreateColorSheetWriter(ColorFormat format, const ColorJob& job) {
    static constexpr struct {
        ColorFormat format;
        std::unique_ptr<ColorSheetWriter> (*make)(const ColorJob&);
    } kWriters[] = {
        {ColorFormat::CanonCpca, MakeCpcaWriter},      {ColorFormat::DesignJet, MakeDesignJetWriter},
        {ColorFormat::TiffRgb, MakeTiffRgbWriter},     {ColorFormat::TiffGray8, MakeTiffGray8Writer},
        {ColorFormat::TiffGray2, MakeTiffGray2Writer}, {ColorFormat::Pdf, MakePdfWriter},
        {ColorFormat::Rtl, MakeRtlWriter},
    };
    const auto* const found = std::ranges::find(kWriters, format, [](const auto& row) { return row.format; });
    return found == std::end(kWriters) ? nullptr : found->make(job);
}
