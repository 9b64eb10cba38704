#include "dispatch/color_output.h"

#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"

namespace {

ColorFormat FormatOf(const ColorOutput& output, int outputType) {
    switch (output.kind) {
        case ColorOutput::kTiff: return output.grayOutput ? ColorFormat::TiffGray8 : ColorFormat::TiffRgb;
        case ColorOutput::kNone:
        case ColorOutput::kPageWide:
            return outputType == CRasterConvertor::kPdfOutput   ? ColorFormat::Pdf
                   : outputType == CRasterConvertor::kRtlOutput ? ColorFormat::Rtl
                                                                : ColorFormat::TiffRgb;
        default: return static_cast<ColorFormat>(output.kind);
    }
}

}  // namespace

bool JoinsSheets(int colorKind) { return colorKind == ColorOutput::kCanon || colorKind == ColorOutput::kDesignJet; }

Status WriteColorSheet(CRasterConvertor& convertor, const std::string& path, const std::string& outputPath,
                       const CJobFileDef& file, const ColorOutput& output,
                       std::unique_ptr<ColorSheetWriter>& deviceJob) {
    const ColorFormat format = FormatOf(output, convertor.options.outputType);
    std::unique_ptr<ColorSheetWriter> own;
    std::unique_ptr<ColorSheetWriter>& writer = JoinsSheets(output.kind) ? deviceJob : own;
    if (!writer) {
        const _tagJobSettings* const settings = convertor.options.job;
        ColorJob job;
        if (settings) job = {.name = ReadField(settings->jobName), .roll = settings->roll};
        writer = CreateColorSheetWriter(format, job);
    }
    if (!writer) return Error{path + ": colour output for this printer is not available."};
    const int bits = format == ColorFormat::TiffGray8 || format == ColorFormat::TiffGray2 ? 8 : 24;
    if (convertor.RipToColorRaster(path, outputPath, file, bits, *writer) < 0) return Error{convertor.m_strError};
    return {};
}
